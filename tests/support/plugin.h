// A test engine (tests/engines), loaded as hosts load plug-ins.
#pragma once

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <string>

#include "engines/record.h"
#include "support/folders.h"

namespace nuv::test {

class Plugin {
  public:
    /// `name`: of the engine's target.
    explicit Plugin(const std::string& name)
        : handle_(dlopen((kEngineFolder + "/" + name + ".so").c_str(), RTLD_NOW | RTLD_LOCAL)) {
        EXPECT_TRUE(handle_) << dlerror();
        if (handle_) control_ = static_cast<TestEngine*>(dlsym(handle_, "test_engine"));
    }
    ~Plugin() {
        if (handle_) dlclose(handle_);
    }
    Plugin(const Plugin&) = delete;
    Plugin& operator=(const Plugin&) = delete;

    TestEngine* operator->() const { return control_; }

  private:
    void* handle_;
    TestEngine* control_ = nullptr;
};

}  // namespace nuv::test
