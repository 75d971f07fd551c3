// Small pages in the stored form, laid out as the page makers do, and a reader that follows every
// offset in one as the writers do. Under the address sanitizer it finds what a check let through.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/daof.h"

namespace nuv::test {

using Bytes = std::vector<uint8_t>;

/// An analysis record of an 8 x 4 page at 300 dpi, with a block of each kind.
Bytes record_with_blocks(const std::vector<uint16_t>& kinds);
/// Chains an item behind a block's others. Returns its `size` bytes of data: 0 but for the size in
/// front, and good until the next item.
uint8_t* add_item(Bytes& record, uint32_t block, uint32_t kind, uint32_t size);

/// Page root, a text block with two recognised lines ("ab", "c"), a table with its grid.
Bytes recognised_record();
/// Page root with a JPEG background, a text block with a palette and two masks.
Bytes compact_record();
/// An 8 x 4 bilevel image, stored raw.
Bytes raw_bitmap();

struct Object {
    uint32_t kind, type;
    Bytes bytes;
};
/// A one-page container image.
Bytes stored_page(uint32_t page_type, const std::vector<Object>& objects);
/// A type-0 page of raw_bitmap and recognised_record.
Bytes searchable_page();

/// Reads all that a writer would; the sum keeps the compiler from leaving reads out.
uint64_t walk_record(const uint8_t* record);
uint64_t walk_page(const uint8_t* page);

void write_file(const std::string& path, const Bytes& bytes);
Bytes read_file(const std::string& path);

}  // namespace nuv::test
