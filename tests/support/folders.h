// Where the tests find their files.
#pragma once

#include <string>

namespace nuv::test {

extern const std::string kTestFolder;    // tests/ of the sources
extern const std::string kEngineFolder;  // the test engines' shared objects

}  // namespace nuv::test
