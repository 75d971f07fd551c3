// A host that makes any calls in any order, with any settings and pages. Whatever it did, a plain
// page comes out as always once it has set a mode.
//
// Each call takes a byte that chooses it and then its arguments. Buffers are exactly as long as the
// host says, so that the sanitizer sees a step beside them.
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "common/image.h"
#include "support/stored_pages.h"

using namespace nuv;
namespace fs = std::filesystem;

namespace {

// Reads the fuzzer's bytes one after another without owning them. Once they run out, each further
// byte is 0, so a call begun on the last byte still gets all its arguments.
class Input {
  public:
    Input(const uint8_t* data, size_t size) : next_(data), end_(data + size) {}
    bool ended() const { return next_ == end_; }
    uint8_t byte() { return ended() ? 0 : *next_++; }
    template <class T, size_t n>
    T one_of(const std::array<T, n>& values) {
        return values[byte() % n];
    }
    /// Often small or one that is at the edge of something.
    int32_t number() {
        // Bytes from 200 up pick an edge by their remainder of 8: 200 gives -1, 201 gives
        // INT32_MAX and 255 gives 300.
        constexpr std::array kEdges{-1, INT32_MAX, INT32_MIN, 255, 256, 0xFFFF, 0x10000, 300};
        const int value = byte();
        return value < 200 ? value : kEdges[static_cast<size_t>(value) % kEdges.size()];
    }
    test::Bytes bytes(size_t most) {
        const size_t n = std::min(most, static_cast<size_t>(end_ - next_));
        const test::Bytes taken(next_, next_ + n);
        next_ += n;
        return taken;
    }

  private:
    const uint8_t *next_, *end_;
};

/// Where outputs go and inputs lie.
struct Folder {
    // The links throw the output away but keep an ending, which is what chooses the writer. Writes
    // through the one to /dev/full fail for lack of space. `path` is set before this body runs.
    Folder() {
        fs::create_directories(path);
        for (const char* name : {"out.pdf", "out.nuv", "out.txt"})
            fs::create_symlink("/dev/null", path / name);
        fs::create_symlink("/dev/full", path / "full.pdf");
    }
    ~Folder() { fs::remove_all(path); }
    const fs::path path = fs::temp_directory_path() / ("host_fuzz" + std::to_string(getpid()));
};

using Buffer = std::unique_ptr<uint8_t[]>;

// `record` points into the two buffers, so it is of use only while the page lives. Moving a page
// leaves the pointers valid, as the buffers themselves stay put.
struct Page {
    TBM record;
    Buffer pixels, palette;
};

Page page_of(Input& input) {
    constexpr std::array kTypes{kTypeBilevel, kTypeGray, kTypeColour, kTypePalette4, kTypePalette8};
    constexpr std::array kSides{1, 7, 64, 200, 333, 500, 20000};
    constexpr std::array kResolutions{0, 1, 75, 100, 150, 200, 301, 2400};
    const uint32_t type = input.one_of(kTypes);
    const int width = input.one_of(kSides), side = input.one_of(kSides);
    // Keeps the widest page to 1,280,000 pixels; two sides of 20000 would make 400 million and
    // stall the run.
    const int height = width > 1000 ? std::min(side, 64) : side;
    const int filler = input.byte() % 5, resolution = input.one_of(kResolutions);
    const int row = static_cast<int>(packed_row_bytes(width, bits_per_pixel(type))) + filler;
    const size_t size = static_cast<size_t>(row) * height;

    // Rows of marks, whose breadth and distance make them text, rules or dots.
    Page page{{}, Buffer(new uint8_t[size]), Buffer(new uint8_t[1024]())};
    const int mark = 1 + input.byte() % 64, gap = 1 + input.byte() % 64, ink = input.byte();
    const int paper = type == kTypeBilevel ? 0 : 255;
    // Here x counts bytes, filler included. With mark 4 and gap 5, bytes 0 to 3 of every 9 get
    // ink, in rows 4 to 11 of every 12, and the changing low four bits keep the ink from being
    // flat.
    for (int y = 0; y < height; y++)
        for (int x = 0; x < row; x++)
            page.pixels[static_cast<size_t>(y) * row + x] = static_cast<uint8_t>(
                x % (mark + gap) < mark && y / mark % 3 != 0 ? ink ^ (x * y / 7 & 15) : paper);
    const bool palette = type == kTypePalette4 || type == kTypePalette8;
    page.record = {page.pixels.get(),
                   row,
                   width,
                   height,
                   resolution,
                   resolution,
                   type,
                   0,
                   palette ? page.palette.get() : nullptr};
    return page;
}

AreaRect area_of(Input& input) {
    // Braces evaluate from left to right, so the same input gives the same area whatever the
    // compiler. The numbers may be negative or lie outside the page.
    return {input.number(), input.number(), input.number(), input.number()};
}

void set_sub_option(Input& input) {
    constexpr std::array kIds{0, 2, 3, 30, 50, 98, 99};
    const int id = input.one_of(kIds);
    // Ids 2 and 30 take two values. The right size gets the record past the size check, so that
    // the values themselves are tried.
    const uint16_t size = id == 2 || id == 30 ? 12 : 8;
    const NuvSubValues record{1, size, {static_cast<uint32_t>(input.number()), input.byte(), 0}};
    NUVC_submodeset(id, &record);
}

void set_pdf_option(Input& input) {
    // At most 299 characters, and none for a negative number. An opening bracket has a meaning
    // inside a PDF string, so a writer can't just copy it.
    const std::string text(static_cast<size_t>(std::max(input.number(), 0) % 300), '(');
    const NuvSubPdf record{1, sizeof record, input.byte() * 3u, text.c_str(), nullptr};
    NUVC_submodeset(NUV_SUB_PDF, &record);
}

class Host {
  public:
    void call(Input& input);

  private:
    uint8_t* lend(size_t size) {
        lent_.emplace_back(new uint8_t[size]);
        return lent_.back().get();
    }
    void open(Input& input);
    void use_image(Input& input);

    std::vector<Buffer> lent_;  // until the output is closed
    uint32_t size_ = 0;
};

const Folder& folder() {
    static const Folder folder;
    return folder;
}

void Host::open(Input& input) {
    constexpr std::array kNames{"out.pdf", "out.nuv", "out.txt", "full.pdf", ".pdf", ".txt", ""};
    const std::string name = input.one_of(kNames);
    const uint32_t options = input.byte(), focus = input.byte() % 8;
    // Names longer than 4 characters are files in the folder. ".pdf" and ".txt" go in as they are,
    // with an ending but no file name, and the empty name becomes a null pointer, which opens
    // memory mode.
    const std::string path = name.size() > 4 ? (folder().path / name).string() : name;
    NUVC_exopen(name.empty() ? nullptr : path.c_str(), options, focus);
}

void Host::use_image(Input& input) {
    // The low three bits choose the call, bit 7 whether an area is offered, and the bits between
    // supply small arguments. So 145, which is 128 + 16 + 1, is call 1 with an area.
    const int choice = input.byte();
    const Page page = page_of(input);
    const TBM& image = page.record;
    const AreaRect area = area_of(input);
    const AreaRect* const part = choice & 128 ? &area : nullptr;
    constexpr std::array<uint32_t, 6> kRooms{0, 15, 64, 1000, 30000, 1 << 20};
    const uint32_t room = input.one_of(kRooms);
    int32_t direction;
    double skew;
    switch (choice % 8) {
        case 0:
            NUVD_spdetect(&image, &direction, &skew);
            break;
        case 1:
            NUVD_spcreateDAOF(&image, part, lend(room), room);
            break;
        case 2:
            NUVE_spcreateDAOF(&image, lend(room), room, &direction, &skew, choice / 8 & 1);
            break;
        case 3: {
            const MakeImage plain{image.data,   image.bytes_per_line, image.width,
                                  image.height, image.x_res,          choice / 8 % 4u};
            // A host must state a kind that its rows can bear. A colour kind with gray rows would
            // make the library read past a buffer of exact length, and that would be the host's
            // mistake.
            const bool fits = plain.kind != NUV_KIND_COLOUR || image.type == kTypeColour;
            if (fits && (plain.kind != NUV_KIND_GRAY || bits_per_pixel(image.type) >= 8))
                NUVC_makemem(&plain, nullptr, lend(room), room);
            break;
        }
        case 4: {
            // Zeroed, because it is freed whether the correction worked or not.
            TBM corrected{};
            const double angle = input.number() / 300.0;
            NUVF_spcorrect(&image, &corrected, choice / 8 % 4 * 90, angle);
            NUVF_spfreeimage(&corrected);
            break;
        }
        default:
            NUVC_spmake(&image, part);
    }
}

void Host::call(Input& input) {
    const int choice = input.byte();
    // Opening has two numbers and images have six, 14 to 19, so a run reaches them more often than
    // the other calls.
    switch (choice % 20) {
        case 0:
            NUVC_exmodeset(input.byte() % 25, 0, 0);
            break;
        case 1:
            NUVC_setNUVTYPE(input.byte() % 25);
            break;
        case 2:
        case 3:
            open(input);
            break;
        case 4:
            NUVC_exclose(&size_);
            break;
        case 5:
            set_sub_option(input);
            break;
        case 6:
            set_pdf_option(input);
            break;
        case 7:
            NUVC_changeoption(input.byte());
            break;
        case 8: {
            const uint32_t size = static_cast<uint32_t>(input.byte()) << (input.byte() % 14);
            NUVC_setoutputmem(lend(size), size);
            break;
        }
        case 9:
            NUVC_setoutputfile((folder().path / "out.pdf").c_str());
            break;
        case 10:
            NUVC_termoutput(&size_, input.byte());
            NUVC_getFileSize(&size_);
            break;
        case 11: {
            const int width = input.number(), height = input.number();
            const test::Bytes data = input.bytes(300);
            // What is left of `choice` above the remainder gives the flags: 31 sets the first and
            // 51 the second.
            NUVC_PDFthumbnail(data.data(), static_cast<uint32_t>(data.size()), width, height,
                              choice / 20 & 1, choice / 40 & 1);
            break;
        }
        case 12: {
            test::Bytes page = test::searchable_page();
            for (int changes = input.byte() % 4; changes > 0; changes--) {
                const int high = input.byte(), low = input.byte();
                page[static_cast<size_t>(high * 256 + low) % page.size()] = input.byte();
            }
            const std::string path = folder().path / "in.nuv";
            test::write_file(path, page);
            NUVC_addimage(path.c_str());
            break;
        }
        case 13: {
            const test::Bytes data = input.bytes(3000);
            NUVC_addJPEGstream(data.data(), static_cast<uint32_t>(data.size()));
            break;
        }
        default:
            use_image(input);
    }
}

/// A compact page from memory mode.
test::Bytes plain_page() {
    // These bytes read as a colour page of 200 by 200 at resolution 200 without filler, with marks
    // of 10 and gaps of 7 bytes. Nothing is left for the ink, which is therefore 0.
    constexpr std::array<uint8_t, 7> kChoices{2, 3, 3, 0, 5, 9, 6};
    Input input(kChoices.data(), kChoices.size());
    const Page page = page_of(input);
    const MakeImage image{page.pixels.get(),  page.record.bytes_per_line, page.record.width,
                          page.record.height, page.record.x_res,          NUV_KIND_COLOUR};
    test::Bytes stored(1 << 16);
    // The mode comes first because it ends any output and resets the options that a host left; the
    // open and the page depend on it.
    if (NUVC_modeset(NUV_PAGE_COMPACT, 0) != 0 || NUVC_exopen(nullptr, 0, 0) != 0 ||
        NUVC_makemem(&image, nullptr, stored.data(), 1 << 16) != 0 || NUVC_close() != 0)
        std::abort();
    return stored;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Made once, before the first host runs, so it can't carry traces of one.
    static const test::Bytes expected = plain_page();
    Input input(data, size);
    {
        Host host;
        constexpr int kMostCalls = 20;  // more only take longer
        for (int i = 0; i < kMostCalls && !input.ended(); i++)
            host.call(input);
        // Inside the block, so that an open output is done with the lent buffers before `host`
        // frees them.
        NUVC_close();
    }
    if (plain_page() != expected) std::abort();
    return 0;
}
