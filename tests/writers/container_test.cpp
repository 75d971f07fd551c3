/*
 * Writes page files through NUV_WriteStart, NUV_WriteNUV and NUV_WriteEnd, reads them back through
 * NUV_ReadStart and NUV_ReadNUV, and compares both the bytes and the result codes. The fixture's
 * write() and read() each make one whole pass and return the first failure. Single fields are
 * damaged with put_u32 on a copy of a sound page or file, at offsets that follow the layout: a
 * 32-byte file header, then for each page a 16-byte header, entries of 16 bytes and the objects.
 */
#include "writers/container.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "support/stored_pages.h"

namespace nuv {
namespace {

using test::Bytes;

class Container : public ::testing::Test {
  protected:
    // The process id keeps test processes that run at the same time off each other's files.
    std::string path(const char* name) {
        return ::testing::TempDir() + "container_" + std::to_string(getpid()) + "_" + name;
    }
    void TearDown() override {
        for (const char* name : {"a", "b"})
            std::remove(path(name).c_str());
    }

    // The first failed page stops the writing, but NUV_WriteEnd still runs, so the writer is
    // closed either way; the page's code wins over the one from the end. The pages arrive as a
    // copy, which leaves the shared constants alone whatever the writer does to its input.
    int write(const char* name, std::vector<Bytes> pages) {
        int status = 0;
        ContainerWriter* writer = NUV_WriteStart(path(name).c_str(), &status);
        for (Bytes& page : pages)
            if (status == 0) status = NUV_WriteNUV(writer, page.data());
        uint32_t size = 0;
        const int end = NUV_WriteEnd(&writer, &size);
        EXPECT_EQ(size, test::read_file(path(name)).size());
        return status ? status : end;
    }

    /// Pages up to the end or the first failure, checked as a copy to another output checks them.
    int read(const char* name, std::vector<Bytes>* pages) {
        ContainerReader reader;
        int status = NUV_ReadStart(path(name).c_str(), &reader);
        ByteBlock page;
        // An empty block with status 0 marks the end, so a sound file leaves the loop with 0.
        while (status == 0 && (status = NUV_ReadNUV(&reader, &page)) == 0 && page) {
            const uint32_t size = nuvpage_size(page.get());
            if (!nuvpage_valid(page.get(), size)) return -115;
            test::walk_page(page.get());
            pages->emplace_back(page.get(), page.get() + size);
        }
        return status;
    }
};

const Bytes kSearchable = test::searchable_page();
const Bytes kImageOnly =
    test::stored_page(0, {{1, kObjectBitmap, test::raw_bitmap()}, {0, kObjectEmpty, {}}});

TEST_F(Container, PagesComeBackAndCopyToTheSameBytes) {
    ASSERT_EQ(write("a", {kSearchable, kImageOnly}), 0);
    const Bytes file = test::read_file(path("a"));
    const uint32_t second = kSearchable.size();
    // The second page loses its own 32-byte file header when it is appended.
    ASSERT_EQ(file.size(), kSearchable.size() + kImageOnly.size() - 32);
    EXPECT_EQ(get_u32(&file[8]), file.size());
    EXPECT_EQ(get_u32(&file[16]), 2u);
    EXPECT_EQ(get_u32(&file[36]), second);
    EXPECT_EQ(get_u32(&file[second + 4]), 0u);
    // In a page of its own the bitmap lies at 32 + 16 + 2 * 16 = 80. Behind the first page it lies
    // at second + 48, so the stored offset grows by second - 32.
    EXPECT_EQ(get_u32(&file[second + 16 + 12]), 80 + second - 32);
    EXPECT_EQ(get_u32(&file[second + 32 + 12]), 0u) << "an empty entry has no object to move";

    std::vector<Bytes> pages;
    ASSERT_EQ(read("a", &pages), 0);
    ASSERT_EQ(pages.size(), 2u);
    // The reader undoes the move: the page is again one that stands alone, with its own header and
    // offsets.
    EXPECT_EQ(pages[1], kImageOnly);
    ASSERT_EQ(write("b", pages), 0);
    EXPECT_EQ(test::read_file(path("b")), file);

    // A copy that stops after the first page links to nothing.
    pages.resize(1);
    ASSERT_EQ(write("b", pages), 0);
    EXPECT_EQ(test::read_file(path("b")), kSearchable);
}

TEST_F(Container, RefusedPagesLeaveTheFileAsItWas) {
    int status = 0;
    ContainerWriter* writer = NUV_WriteStart(path("a").c_str(), &status);
    Bytes first = kSearchable;
    ASSERT_EQ(NUV_WriteNUV(writer, first.data()), 0);
    EXPECT_EQ(test::read_file(path("a")), kSearchable) << "stored before the file is closed";

    // Starts from a fresh copy each time, so exactly one field is wrong per call. One writer takes
    // all five pages, and the size and bytes checked afterwards show that none of them added
    // anything.
    const auto refused = [&](uint32_t place, uint32_t value) {
        Bytes page = kImageOnly;
        put_u32(&page[place], value);
        return NUV_WriteNUV(writer, page.data()) == -1910;
    };
    EXPECT_TRUE(refused(4, 2)) << "another version";
    EXPECT_TRUE(refused(8, 40)) << "shorter than its header";
    // The vector is far smaller than this size, so the refusal has to come before the body is
    // read.
    EXPECT_TRUE(refused(8, 0x7FFFFFFF)) << "file beyond 2 GB";
    EXPECT_TRUE(refused(16, 2)) << "two pages";
    // At 16 bytes per entry this count needs 2^32 + 16 bytes, which 32-bit arithmetic would turn
    // into 16.
    EXPECT_TRUE(refused(32, 0x10000001)) << "entries beyond the page";

    uint32_t size = 0;
    EXPECT_EQ(NUV_WriteCurSize(writer, &size), 0);
    EXPECT_EQ(size, kSearchable.size());
    EXPECT_EQ(NUV_WriteEnd(&writer, &size), 0);
    EXPECT_EQ(test::read_file(path("a")), kSearchable);
    EXPECT_EQ(NUV_WriteEnd(&writer, &size), -1907);

    EXPECT_EQ(write("b", {}), -1915);
}

TEST_F(Container, HostileFilesEndInTheirCode) {
    ASSERT_EQ(write("a", {kSearchable, kImageOnly}), 0);
    const Bytes sound = test::read_file(path("a"));
    const uint32_t second = kSearchable.size();
    struct Case {
        const char* fault;
        uint32_t place, value;
        int code;
        size_t pages;  // read before the fault
    };
    // A link of 32 leads back to the first page's own header. 0xFFFFFFFF rounded up to a multiple
    // of 4 wraps to 0. The object at second + 48 is the last in the file, so a length that is too
    // large runs past the end.
    for (const Case& c : {
             Case{"other byte order", 0, 0x0056554E, -115, 0},
             Case{"page that follows itself", 36, 32, -115, 1},
             Case{"page after the end", 36, 0x7FFFFFF0, -115, 1},
             Case{"endless page count", 16, 0xFFFFFFFF, -115, 2},
             Case{"no object", second, 0, -115, 1},
             Case{"five objects", second, 5, -112, 1},
             Case{"unknown object type", second + 20, 7, -115, 1},
             Case{"object outside the file", second + 28, 0xFFFFFFF0, -115, 1},
             Case{"object in another page", second + 28, 80, -115, 1},
             Case{"length that wraps when rounded", second + 48, 0xFFFFFFFF, -115, 1},
             Case{"length beyond the file", second + 48, 28, -115, 1},
             Case{"length below the object's header", second + 48, 19, -115, 1},
         }) {
        Bytes file = sound;
        put_u32(&file[c.place], c.value);
        test::write_file(path("b"), file);
        std::vector<Bytes> pages;
        EXPECT_EQ(read("b", &pages), c.code) << c.fault;
        EXPECT_EQ(pages.size(), c.pages) << c.fault;
    }
}

TEST_F(Container, AnyTruncationAndAnyChangedByteComesToAnEnd) {
    ASSERT_EQ(write("a", {kSearchable, kImageOnly}), 0);
    const Bytes sound = test::read_file(path("a"));
    // A cut exactly between the two pages must fail too, although the first page is then complete.
    for (size_t size = 0; size < sound.size(); ++size) {
        test::write_file(path("b"), Bytes(sound.begin(), sound.begin() + size));
        std::vector<Bytes> pages;
        const int code = read("b", &pages);
        EXPECT_TRUE(code == -111 || code == -115) << size << ": " << code;
    }
    std::fstream file(path("a"), std::ios::binary | std::ios::in | std::ios::out);
    // The flush is needed because read() opens the file on its own and would not see a byte still
    // held in this stream.
    const auto put = [&](size_t place, int byte) {
        file.seekp(static_cast<std::streamoff>(place)).put(static_cast<char>(byte)).flush();
    };
    for (size_t i = 0; i < sound.size(); ++i) {
        for (const int change : {0x01, 0x04, 0x80, 0xFF}) {
            put(i, sound[i] ^ change);
            std::vector<Bytes> pages;
            const int code = read("a", &pages);
            // Some changes only touch content such as pixels, so 0 is a valid outcome here.
            EXPECT_TRUE(code == 0 || code == -111 || code == -112 || code == -115) << i;
            EXPECT_LE(pages.size(), 2u);
        }
        put(i, sound[i]);
    }
    // Shows that each byte was put back; otherwise later rounds would have run on several changes
    // at once.
    ASSERT_EQ(test::read_file(path("a")), sound);
}

}  // namespace
}  // namespace nuv
