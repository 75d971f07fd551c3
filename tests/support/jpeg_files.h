// The small JPEG files that several tests read (tests/jpeg/data).
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "support/folders.h"

namespace nuv::test {

using Bytes = std::vector<uint8_t>;

inline Bytes load_jpeg(const std::string& name) {
    const std::filesystem::path tests = kTestFolder;
    std::ifstream file(tests / "jpeg" / "data" / (name + ".jpg"), std::ios::binary);
    Bytes data{std::istreambuf_iterator<char>(file), {}};
    // A missing file reads as empty. EXPECT marks the test as failed but does not stop it, so the
    // caller still gets the empty vector and must cope with it.
    EXPECT_FALSE(data.empty()) << name;
    return data;
}

}  // namespace nuv::test
