// Beginning an analysis record, and growing it: room at its end, the end of a block's item chain.
#include "common/daof.h"

#include "common/results.h"

namespace nuv {

void begin_daof(uint8_t* record, uint32_t entries, int width, int height, int resolution) {
    const uint32_t size = kDaofHeaderSize + kDaofEntrySize * entries;
    std::memset(record, 0, size);
    put_u32(record, size);
    put_u16(record + 4, entries);
    put_u16(record + 6, static_cast<uint32_t>(width));
    put_u16(record + 8, static_cast<uint32_t>(height));
    put_u16(record + 10, static_cast<uint32_t>(resolution));
}

uint8_t* daof_chain_end(uint8_t* record, uint8_t* entry) {
    uint8_t* link = entry + 24;
    while (const uint32_t next = get_u32(link))
        link = record + next + 8;
    return link;
}

uint8_t* incDAOF(uint8_t* record, uint32_t capacity, int32_t n, uint8_t* offset, bool zero) {
    put_u32(offset, 0);
    if (n < 1) return nullptr;

    const uint32_t used = daof_used(record);
    const uint32_t size = round_up4(static_cast<uint32_t>(n));
    if (uint64_t{used} + size > capacity) return nullptr;

    put_u32(offset, used);
    put_u32(record, used + size);
    if (zero) std::memset(record + used, 0, size);
    return record + used;
}

int KZ_spmakedummyDAOF(const TBM& image, uint8_t* record, uint32_t capacity) {
    if (image.x_res != image.y_res) return kBadArgument;
    if (capacity < kDaofHeaderSize + kDaofEntrySize) return kBufferTooSmall;
    begin_daof(record, 1, image.width, image.height, image.x_res);
    return 0;
}

uint32_t recognition_character_count(const uint8_t* text) {
    uint32_t count = 0;
    for (uint32_t i = 0; i < recognition_line_count(text); ++i)
        count += line_length(recognition_line(text, i));
    return count;
}

}  // namespace nuv
