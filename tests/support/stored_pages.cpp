/*
 * Builds small analysis records, bitmaps and container pages byte by byte, and walks through such
 * data as a consumer would. A record starts with its header and block entries, then gets items
 * chained to its blocks; stored_page packs finished objects behind a table of their offsets. The
 * walkers go by the sizes, counts and offsets stored in the data, so a wrong one leads them
 * outside the buffer.
 */
#include "support/stored_pages.h"

#include <fstream>
#include <iterator>

namespace nuv::test {

Bytes record_with_blocks(const std::vector<uint16_t>& kinds) {
    Bytes record(kDaofHeaderSize + kDaofEntrySize * kinds.size());
    put_u32(record.data(), record.size());
    put_u16(&record[4], kinds.size());
    put_u16(&record[6], 8);
    put_u16(&record[8], 4);
    put_u16(&record[10], 300);
    uint32_t i = 0;
    for (const uint16_t kind : kinds) {
        uint8_t* entry = daof_entry(record.data(), i++);
        // `i` has already moved on, so the entries are numbered from 1: entry 0 gets 1.
        put_u16(entry, i);
        put_u16(entry + 6, 8);
        put_u16(entry + 8, 4);
        put_u16(entry + 10, kind);
    }
    return record;
}

uint8_t* add_item(Bytes& record, uint32_t block, uint32_t kind, uint32_t size) {
    // Makes room for the item and its data, padded to a multiple of four: 10 bytes of data take
    // 12. This can move the whole record, so pointers from before are no longer good and the
    // chain's end is looked up afterwards.
    record.resize(record.size() + kDaofItemSize + round_up4(size));
    const uint32_t capacity = record.size();
    uint8_t* link = daof_chain_end(record.data(), daof_entry(record.data(), block));
    uint8_t* item = incDAOF(record.data(), capacity, kDaofItemSize, link, true);
    put_u32(item, kind);
    // The data hang on the field behind the item's kind, as the item itself hangs on the end of
    // the chain.
    uint8_t* data = incDAOF(record.data(), capacity, static_cast<int32_t>(size), item + 4, true);
    put_u32(data, size);
    return data;
}

namespace {

void add_mask(Bytes& record, uint32_t block) {
    uint8_t* mask = add_item(record, block, kItemMask, 48);
    put_u16(mask + 6, 1);
    put_u16(mask + 8, 4);
    put_u16(mask + 10, 129);
    put_u16(mask + 12, 300);
    put_u16(mask + 14, 1);
    // Two colours of 3 bytes take 6 of these 8 bytes. The pixels thus begin at 36 + 8 = 44, and
    // the last 4 of the 48 bytes are theirs.
    put_u32(mask + 20, 8);
    put_u16(mask + 24, 2);
    put_u16(mask + 26, 5);
    put_u16(mask + 28, 256);
}

/// Without spare room behind it, where a read too far would go unseen.
Bytes finished(Bytes record) {
    record.shrink_to_fit();
    return record;
}

}  // namespace

Bytes recognised_record() {
    Bytes record = record_with_blocks({14, kBlockText, 13});
    // Filled in before the next add_item, which may move the record. The item of block 2 also
    // comes to lie in front of that of block 1, so items don't follow the order of blocks.
    uint8_t* grid = add_item(record, 2, kItemGrid, 12);
    put_u16(grid + 6, 7);
    put_u16(grid + 10, 3);

    constexpr char letters[] = "abc";
    // 28 bytes in front, two lines of 16 and three characters of 28: 144 in all.
    uint8_t* text = add_item(record, 1, kItemRecognition, 28 + 2 * 16 + 3 * 28);
    put_u16(text + 6, 2);
    put_u16(text + 18, 1);
    // The lengths 2 and 1 must add up to the three characters below, which stand in one row
    // without a break between lines.
    put_u16(recognition_line(text, 0), 2);
    put_u16(recognition_line(text, 1), 1);
    uint8_t* character = recognition_characters(text);
    for (int i = 0; i < 3; ++i, character += recognition_character_size(text)) {
        put_u16(character, i);
        put_u16(character + 12, 20);
        put_u16(character + 24, letters[i]);
    }
    // Looked up only now, since add_item may have moved the record.
    uint8_t* entry = daof_entry(record.data(), 1);
    entry[36] = 1;
    entry[37] = 1;
    entry[38] = 2;
    return finished(record);
}

Bytes compact_record() {
    Bytes record = record_with_blocks({14, kBlockText});
    uint8_t* palette = add_item(record, 1, kItemPalette, 28);
    // The three values 8, 2 and 5 are those that add_mask stores at 20, 24 and 26.
    put_u32(palette + 4, 8);
    put_u16(palette + 8, 2);
    put_u16(palette + 10, 5);
    add_mask(record, 1);
    // A second mask in the same chain makes a reader go on from one item to the next of the same
    // kind.
    add_mask(record, 1);

    // walk_record takes the last 8 of these 24 bytes, all 0, as the data of the image.
    uint8_t* background = add_item(record, 0, kItemImage, 24);
    put_u16(background + 6, 12);
    put_u16(background + 8, 2);
    put_u16(background + 10, 3);
    put_u16(background + 12, 150);
    put_u16(background + 14, 40);
    return finished(record);
}

Bytes raw_bitmap() {
    Bytes bitmap(24);
    put_u32(&bitmap[0], 24);
    put_u16(&bitmap[4], 20);
    put_u16(&bitmap[6], 8);
    put_u16(&bitmap[8], 4);
    put_u16(&bitmap[10], 1);
    put_u16(&bitmap[12], 300);
    put_u16(&bitmap[16], 1);
    // At one bit a pixel, a row of 8 takes one byte. The four rows fill the 4 bytes behind the 20
    // of the header, 24 in all.
    put_u32(&bitmap[20], 0x817EFF01);
    return bitmap;
}

Bytes stored_page(uint32_t page_type, const std::vector<Object>& objects) {
    Bytes page(kNuvHeaderSize + kNuvPageRecordSize + kNuvEntrySize * objects.size());
    put_u32(&page[0], kNuvMagic);
    put_u32(&page[4], kNuvVersion);
    put_u32(&page[16], 1);
    put_u32(&page[32], objects.size());
    put_u16(&page[40], page_type);
    for (uint32_t i = 0; i < objects.size(); ++i) {
        // Looked up anew in each round and used up before the insertion, which may move the page.
        uint8_t* entry = nuvpage_object_entry(page.data(), i);
        put_u32(entry, objects[i].kind);
        put_u32(entry + 4, objects[i].type);
        // An empty object keeps its entry, with offset 0 and no bytes.
        if (objects[i].type == kObjectEmpty) continue;
        // The offset counts from the start of the page, and is the size reached so far. The
        // padding below keeps the next object on a multiple of four.
        put_u32(entry + 12, page.size());
        page.insert(page.end(), objects[i].bytes.begin(), objects[i].bytes.end());
        page.resize(round_up4(page.size()));
    }
    // The whole size is known only when all objects are in.
    put_u32(&page[8], page.size());
    page.shrink_to_fit();
    return page;
}

Bytes searchable_page() {
    return stored_page(0,
                       {{1, kObjectBitmap, raw_bitmap()}, {3, kObjectDaof, recognised_record()}});
}

uint64_t walk_record(const uint8_t* record) {
    const auto sum = [](const uint8_t* bytes, uint64_t size) {
        uint64_t total = 0;
        for (uint64_t i = 0; i < size; ++i)
            total += bytes[i];
        return total;
    };
    uint64_t total = 0;
    for (uint32_t i = 0; i < daof_entry_count(record); ++i) {
        const uint8_t* entry = daof_entry(record, i);
        total += entry_kind(entry);
        for (auto* item = first_item(record, entry); item; item = next_item(record, item)) {
            const uint8_t* data = item_data(record, item);
            switch (item_kind(item)) {
                case kItemRecognition: {
                    total += get_u32(data);
                    // Runs on through all lines without being set back, so the lengths of the
                    // lines together decide how far it reads.
                    const uint8_t* character = recognition_characters(data);
                    for (uint32_t line = 0; line < recognition_line_count(data); ++line) {
                        const uint32_t length = line_length(recognition_line(data, line));
                        for (uint32_t k = 0; k < length; ++k) {
                            total += character_code(character);
                            character += recognition_character_size(data);
                        }
                    }
                    break;
                }
                case kItemImage:
                case kItemImageOld:
                    // Unsigned as well: a size of 10 would wrap round to 4294967290 bytes and run
                    // out of the record.
                    total += sum(data + 16, get_u32(data) - 16);
                    break;
                case kItemMask:
                case kItemMaskOld: {
                    const uint32_t pixels = 36 + get_u32(data + 20);
                    // Bytes 39 and 41 are read whatever the number of colours, so even a mask with
                    // a single colour must reach that far.
                    total += sum(data + 36, 3 * get_u16(data + 24)) + data[39] + data[41];
                    total += sum(data + pixels, get_u32(data) - pixels);
                    break;
                }
                default:
                    break;
            }
        }
    }
    return total;
}

uint64_t walk_page(const uint8_t* page) {
    uint64_t total = 0;
    for (uint32_t i = 0; i < nuvpage_object_count(page); ++i) {
        const uint8_t* entry = nuvpage_object_entry(page, i);
        const uint8_t* object = page + get_u32(entry + 12);
        if (get_u32(entry + 4) == kObjectDaof) total += walk_record(object);
        if (get_u32(entry + 4) == kObjectBitmap) {
            const uint32_t bits = get_u16(object + 10);
            // A colour table counts only if the field at 16 is 2, and a count of 0 then stands for
            // a full one: at 8 bits 256 colours, or 1024 bytes. raw_bitmap has 1 there, so its
            // pixels begin right at 20.
            uint32_t count = get_u16(object + 18);
            if (get_u16(object + 16) != 2)
                count = 0;
            else if (count == 0)
                count = 1u << bits;
            const uint32_t pixels = get_u16(object + 4) + 4 * count;
            // Unsigned: a start behind the end would run far out of the page.
            for (uint32_t k = get_u32(object) - pixels; k > 0; --k)
                total += object[pixels + k - 1];
        }
    }
    return total;
}

void write_file(const std::string& path, const Bytes& bytes) {
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()),
               static_cast<std::streamsize>(bytes.size()));
}

Bytes read_file(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    // A file that can't be opened reads as empty, without an error.
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

}  // namespace nuv::test
