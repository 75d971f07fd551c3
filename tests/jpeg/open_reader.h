// Opens JPEG data that a test knows to be sound.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <vector>

#include "jpeg/decoder.h"

namespace nuv {

inline JpegReaderPtr open_reader(const std::vector<uint8_t>& data, int mode = kJpegNeedsEnd) {
    JpegReaderPtr reader;
    EXPECT_EQ(
        jpgReadPrologFromMemory(data.data(), static_cast<uint32_t>(data.size()), mode, reader),
        kJpegOk);
    return reader;
}

}  // namespace nuv
