/*
 * Drives the library's calls the way a host does and checks both what they answer and what they
 * leave in the globals `setup`, `nuvcv2_mode` and `bsctrl`. Those globals outlive a test, so the
 * fixture sets a mode before each test body and closes an output still open after it. The usual
 * path is a mode, then options, an open and a close, and a call that comes at the wrong point of
 * it is refused. One test forces the states and runs a table of calls against them; the others
 * follow single rules through real opens.
 */
#include "front/setup.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <functional>
#include <string>

#include "front/outputs.h"
#include "layout/page_layout.h"
#include "nuv.h"
#include "support/stored_pages.h"

namespace nuv {
namespace {

constexpr uint32_t kJapanese = 1, kEnglish = 2, kFrench = 8;

// The second field is the record's size, 8 for one value and 12 for two. A size that doesn't fit
// the id is refused, as when `two` is sent to id 0.
NuvSubValues one(uint32_t value) {
    return {1, 8, {value, 0, 0}};
}
NuvSubValues two(uint32_t first, uint32_t second) {
    return {1, 12, {first, second, 0}};
}
int sub(int32_t id, const NuvSubValues& record) {
    return NUVC_submodeset(id, &record);
}

class Setup : public testing::Test {
  protected:
    void SetUp() override {
        std::filesystem::create_directories(folder);
        NUVC_modeset(0, 0);
    }
    void TearDown() override {
        // Closing comes before the folder is deleted, so that a writer finishes its file while the
        // file is still there.
        if (setup.NUV_setupFlg >= kStateContainer) NUVC_close();
        std::filesystem::remove_all(folder);
    }

    std::string file(const char* name) const { return folder + "/" + name; }

    /// Through the calls of a host where a writer for the state exists.
    void enter(uint32_t state) {
        NUVC_modeset(0, 0);
        const char* const names[] = {nullptr, nullptr, "a.nuv", "a.pdf", nullptr, "a.txt", nullptr};
        if (state == kStateMemory) {
            NUVC_open(nullptr);
        } else if (names[state]) {
            NUVC_open(file(names[state]).c_str());
        }
        // Written directly for the states that no name above leads to. It also hides an open that
        // failed, so the table test looks at `setup.pdfmain` before it expects anything of the PDF
        // and text states.
        setup.NUV_setupFlg = state;
    }

    std::string folder = testing::TempDir() + "nuv_setup_test" + std::to_string(getpid());
};

// Every call in every state. Arguments are missing where a call takes any: inside its states a call
// must answer that, outside them it must answer the state and change nothing.
TEST_F(Setup, CallsKeepToTheirStates) {
    // Bit n stands for state n: 0x7C is states 2 to 6, 0x3C is 2 to 5, and 0x28 is 3 and 5.
    constexpr unsigned kAll = 0x7F, kModeSet = 0x7E, kReady = 0x02, kOpen = 0x7C, kPdf = 0x08,
                       kWriters = 0x28, kSized = 0x3C, kMemory = 0x10;
    uint32_t value = 0;
    const NuvSubValues number = one(7), pair = two(1, 1);
    const NuvSubPath path = {1, sizeof path, 0, nullptr};
    const NuvSubPdf pdf = {1, sizeof pdf, 0, nullptr, nullptr};
    const struct {
        const char* name;
        unsigned states;
        int refusal;
        std::function<int()> call;
    } calls[] = {
        {"modeset", kAll, -1006, [&] { return NUVC_modeset(0, 0); }},
        {"exmodeset", kAll, -1006, [&] { return NUVC_exmodeset(0, 0, 0); }},
        {"setNUVTYPE", kModeSet, -1006, [&] { return NUVC_setNUVTYPE(0); }},
        {"submodeset 0", kAll, 1002, [&] { return NUVC_submodeset(0, &number); }},
        {"submodeset 2", kAll, 1002, [&] { return NUVC_submodeset(2, &pair); }},
        {"submodeset 3", kAll, 1002, [&] { return NUVC_submodeset(3, &number); }},
        {"submodeset 30", kAll, 1002, [&] { return NUVC_submodeset(30, &pair); }},
        {"submodeset 50", kAll, 1002, [&] { return NUVC_submodeset(50, &number); }},
        {"submodeset 98", kModeSet, 1002, [&] { return NUVC_submodeset(98, &number); }},
        {"submodeset 99", kModeSet, 1002, [&] { return NUVC_submodeset(99, &number); }},
        {"submodeset 100", kAll, 1002, [&] { return NUVC_submodeset(100, &path); }},
        {"submodeset 150", kPdf, 1002, [&] { return NUVC_submodeset(150, &pdf); }},
        {"submodeset 151", kModeSet, 1002, [&] { return NUVC_submodeset(151, &path); }},
        {"changepath", kAll, -1006, [&] { return NUVC_changepath(nullptr); }},
        {"getinfo", kModeSet, -1006, [&] { return NUVE_getinfo(0, &value); }},
        {"open", kReady, -1006, [&] { return NUVC_open(nullptr); }},
        {"exopen", kReady, -1006, [&] { return NUVC_exopen(nullptr, 0, 0); }},
        {"changeoption", kOpen, -1006, [&] { return NUVC_changeoption(0); }},
        {"exclose", kOpen, -1006, [&] { return NUVC_exclose(nullptr); }},
        {"close", kOpen, -1006, [&] { return NUVC_close(); }},
        {"setoutputfile", kWriters, -1006, [&] { return NUVC_setoutputfile(nullptr); }},
        {"setoutputmem", kWriters, -1006, [&] { return NUVC_setoutputmem(nullptr, 0); }},
        {"termoutput", kWriters, -1006, [&] { return NUVC_termoutput(nullptr, 0); }},
        {"PDFpassword", kPdf, -1006, [&] { return NUVC_PDFpassword("x", 0, 0, 0); }},
        {"PDFcreator", kPdf, -1006, [&] { return NUVC_PDFcreator(nullptr, nullptr); }},
        {"PDFthumbnail", kPdf, -1006, [&] { return NUVC_PDFthumbnail(nullptr, 0, 1, 1, 0, 0); }},
        {"make", kOpen, -1006, [&] { return NUVC_make(nullptr, nullptr); }},
        {"exmake", kOpen, -1006, [&] { return NUVC_exmake(nullptr); }},
        {"spmake", kOpen, -1006, [&] { return NUVC_spmake(nullptr, nullptr); }},
        {"addimage", kOpen, -1006, [&] { return NUVC_addimage(nullptr); }},
        {"addJPEGstream", kOpen, -1006, [&] { return NUVC_addJPEGstream(nullptr, 0); }},
        {"makemem", kMemory, -1006, [&] { return NUVC_makemem(nullptr, nullptr, nullptr, 0); }},
        {"getFileSize", kSized, -1006, [&] { return NUVC_getFileSize(&value); }},
        {"spdetect", kOpen, -1006, [&] { return NUVD_spdetect(nullptr, nullptr, nullptr); }},
        {"D_spcreateDAOF", kOpen, -1006,
         [&] { return NUVD_spcreateDAOF(nullptr, nullptr, nullptr, 0); }},
        {"E_spcreateDAOF", kOpen, -1006,
         [&] { return NUVE_spcreateDAOF(nullptr, nullptr, 0, nullptr, nullptr, 0); }},
        {"createFileID", kAll, -1006, [&] { return NUVE_createFileID(0, nullptr); }},
        {"spcorrect", kAll, -1006, [&] { return NUVF_spcorrect(nullptr, nullptr, 0, 0); }},
        {"spcorrectNF", kAll, -1006, [&] { return NUVF_spcorrectNF(nullptr, nullptr, 0, 0); }},
        {"JPEGencode", kAll, -1006,
         [&] { return NUVF_spJPEGencode(nullptr, nullptr, 0, nullptr); }},
        {"JPEGdecode", kAll, -1006, [&] { return NUVF_spJPEGdecode(nullptr, 0, nullptr); }},
        {"freeimage", kAll, -1006, [&] { return NUVF_spfreeimage(nullptr), 0; }},
    };
    for (uint32_t state = kStateNoMode; state <= kStateReserved; ++state) {
        for (const auto& c : calls) {
            SCOPED_TRACE(std::string(c.name) + " in state " + std::to_string(state));
            enter(state);
            const SetupState before = setup;
            const ModeTable mode = nuvcv2_mode;
            const int result = c.call();
            // Shifts first, then masks: 0x28 >> 3 is 5, whose lowest bit is set, so state 3 is
            // allowed; 0x28 >> 4 is 2, so state 4 must refuse.
            if (!(c.states >> state & 1)) {
                EXPECT_EQ(result, c.refusal);
                EXPECT_EQ(std::memcmp(&setup, &before, sizeof setup), 0);
                EXPECT_EQ(std::memcmp(&nuvcv2_mode, &mode, sizeof mode), 0);
            } else if (setup.pdfmain || (state != kStatePdf && state != kStateText)) {
                // A state without its writer refuses what only the writer can do.
                EXPECT_NE(result, c.refusal);
            }
        }
    }
    // The last round ends in a forced state with no output behind it. Going back to ready keeps
    // TearDown from closing one that was never opened.
    setup.NUV_setupFlg = kStateReady;
}

TEST_F(Setup, ModeSetEndsTheOutputAndResetsAllButTheDirectory) {
    ASSERT_EQ(NUVC_changepath("/dictionaries/"), 0);
    ASSERT_EQ(NUVC_exopen(file("a.nuv").c_str(), 0, 0), 0);
    sub(0, one(3));
    sub(99, one(1));
    // Only the type 25 is refused. The output is closed all the same, the options are reset and
    // the languages are taken, with English added: 8 comes back as 8 | 2 = 10.
    EXPECT_EQ(NUVC_exmodeset(25, kFrench, 0), -104);
    EXPECT_EQ(setup.NUV_setupFlg, kStateReady);
    EXPECT_EQ(setup.pdfmain, nullptr);
    EXPECT_EQ(setup.submode, -1);
    EXPECT_EQ(setup.rotfilter, 7u);
    EXPECT_EQ(setup.nuv_type, 0u);
    EXPECT_EQ(nuvcv2_mode[kModeCompression], 7u);
    EXPECT_STREQ(setup.nuvpath, "/dictionaries/");
    uint32_t language = 0;
    EXPECT_EQ(NUVE_getinfo(1, &language), 0);
    EXPECT_EQ(language, kFrench | kEnglish);
    EXPECT_EQ(NUVC_modeset(0, kJapanese | kFrench), 1001);
}

TEST_F(Setup, PageTypesAndTheirFlags) {
    // Types 20 to 22 are type 2 with one flag changed: 20 clears bit 1 (148), 21 clears bit 2
    // (146) and 22 adds bit 16. A refused type leaves type 0 and these flags.
    constexpr uint32_t kStart = 150;  // bits 1, 2, 4 and 7
    const struct {
        uint32_t type;
        int result;
        uint32_t page_type, flags;
    } cases[] = {
        {1, 0, 1, kStart},      {2, 0, 2, kStart},      {3, 0, 3, kStart},
        {20, 0, 2, kStart - 2}, {21, 0, 2, kStart - 4}, {22, 0, 2, kStart | 1 << 16},
        {4, -104, 0, kStart},   {19, -104, 0, kStart},  {24, -104, 0, kStart},
    };
    for (const auto& c : cases) {
        NUVC_modeset(0, 0);
        EXPECT_EQ(NUVC_setNUVTYPE(c.type), c.result) << c.type;
        EXPECT_EQ(setup.nuv_type, c.page_type) << c.type;
        EXPECT_EQ(nuvcv2_mode[kModeCompactFlags], c.flags) << c.type;
    }
}

TEST_F(Setup, AnOpenOutputKeepsToType23OrToTheOthers) {
    // A missing path alone isn't answered with 1002, as the table test shows, so the 1002 below
    // comes from the open type 23.
    const NuvSubPath no_file = {1, sizeof no_file, 0, nullptr};
    ASSERT_EQ(NUVC_modeset(23, kJapanese), 0);
    ASSERT_EQ(NUVC_exopen(nullptr, 0, 0), 0);
    EXPECT_EQ(NUVC_setNUVTYPE(0), -1006);
    EXPECT_EQ(NUVC_submodeset(151, &no_file), 1002);
    EXPECT_EQ(NUVC_setNUVTYPE(23), 0);

    // Answers 0 although the type gets no mark, so the output opened next belongs to the other
    // types: 23 is refused and 3 accepted.
    ASSERT_EQ(NUVC_modeset(23, kFrench), 0);  // the mark is for Japanese and English only
    ASSERT_EQ(NUVC_exopen(nullptr, 0, 0), 0);
    EXPECT_EQ(NUVC_setNUVTYPE(23), -1006);
    EXPECT_EQ(NUVC_setNUVTYPE(3), 0);
}

TEST_F(Setup, SubOptionsReachTheModeTable) {
    // The value is read as signed, since -5 is raised to 1 and not cut to 100. In type 0 the value
    // 40 gives 40 and 30, in type 2 it gives 60 and 40.
    const auto quality = [](uint32_t value) {
        EXPECT_EQ(sub(50, one(value)), 0);
        return std::pair(nuvcv2_mode[kModeJpegQuality], nuvcv2_mode[kModeBackgroundQuality]);
    };
    EXPECT_EQ(quality(40), std::pair(40u, 30u));
    EXPECT_EQ(quality(-5), std::pair(1u, 30u));
    NUVC_setNUVTYPE(2);
    EXPECT_EQ(quality(150), std::pair(100u, 100u));
    EXPECT_EQ(quality(40), std::pair(60u, 40u));

    // The pairs sit at the edges of the steps. The value 0 gets the same level as 6 to 10, and the
    // largest value shows that this option is read as unsigned.
    const uint32_t levels[][2] = {{0, 2}, {1, 0},  {2, 1},  {5, 1},
                                  {6, 2}, {10, 2}, {11, 3}, {~0u, 3}};
    for (const auto& [value, level] : levels) {
        EXPECT_EQ(sub(3, one(value)), 0);
        EXPECT_EQ(nuvcv2_mode[kModeLevel], level) << value;
    }
    EXPECT_EQ(sub(2, two(0, 1)), 0);
    EXPECT_EQ(nuvcv2_mode[kModeCompactFlags], 148u);

    // Memory is counted in units of 64 KiB and cut at 512 of them, so 600 gives 32 MiB. A 0 gives
    // 8 MiB rather than nothing.
    EXPECT_EQ(sub(30, two(600, 1)), 0);
    EXPECT_EQ(bsctrl.memory, 512u << 16);
    EXPECT_EQ(bsctrl.table_mode, kTableMode1);
    EXPECT_EQ(sub(30, two(0, 2)), 0);
    EXPECT_EQ(bsctrl.memory, 8u << 20);
    EXPECT_EQ(bsctrl.table_mode, kTableMode2);

    const ModeTable before = nuvcv2_mode;
    const NuvSubValues other_version = {2, 8, {1, 0, 0}};
    EXPECT_EQ(sub(0, two(1, 1)), 1002);
    EXPECT_EQ(sub(0, other_version), 1002);
    EXPECT_EQ(sub(1, one(1)), 1002);
    EXPECT_EQ(NUVC_submodeset(0, nullptr), 1002);
    EXPECT_EQ(std::memcmp(&before, &nuvcv2_mode, sizeof before), 0);
}

TEST_F(Setup, ProcessingFollowsSubmodeThenFocus) {
    const auto bits_at_open = [](uint32_t focus) {
        EXPECT_EQ(NUVC_exopen(nullptr, 0, focus), 0);
        const uint32_t bits = nuvcv2_mode[kModeProcessing];
        NUVC_close();
        return bits;
    };
    EXPECT_EQ(bits_at_open(0), 8u);
    EXPECT_EQ(bits_at_open(1), 9u);
    EXPECT_EQ(bits_at_open(4), 12u);
    // Until here the submode is unset and the focus decides: 8 + 1 for focus 1, 8 + 4 for focus 4.
    // Submode 1 then outweighs focus 4, giving 8 + 2 = 10.
    EXPECT_EQ(sub(99, one(1)), 0);
    EXPECT_EQ(setup.rotfilter, 6u);
    EXPECT_EQ(bits_at_open(4), 10u);

    ASSERT_EQ(NUVC_exopen(nullptr, 0, 1), 0);
    // With an output open, a new submode works at once: the table holds 8 + 4 + 1 = 13.
    EXPECT_EQ(sub(99, one(2)), 0);
    EXPECT_EQ(nuvcv2_mode[kModeProcessing], 13u);
    EXPECT_EQ(setup.rotfilter, 7u);
}

TEST_F(Setup, DirectoryForDictionaries) {
    const std::string longest(1023, 'd'), too_long(1024, 'd');
    EXPECT_EQ(NUVC_changepath(too_long.c_str()), -104);
    EXPECT_EQ(NUVC_changepath(longest.c_str()), 0);
    EXPECT_EQ(setup.nuvpath, longest);

    // The call keeps the part of a path up to its last slash or backslash. It answers 0 even when
    // the old directory stays, as for a name without a separator, with one only at the start, or
    // with too long a directory.
    const auto from_path = [](const std::string& path) {
        const NuvSubPath record = {1, sizeof record, 0, path.c_str()};
        EXPECT_EQ(NUVC_submodeset(100, &record), 0);
        return std::string(setup.nuvpath);
    };
    EXPECT_EQ(from_path("/usr/lib/plug"), "/usr/lib/");
    EXPECT_EQ(from_path("C:\\lib\\plug"), "C:\\lib\\");
    EXPECT_EQ(from_path("plug"), "C:\\lib\\");
    EXPECT_EQ(from_path("/plug"), "C:\\lib\\");
    EXPECT_EQ(from_path(too_long + "/plug"), "C:\\lib\\");
}

TEST_F(Setup, NamesChooseTheOutput) {
    const struct {
        const char* name;
        uint32_t options;
        int result;
    } cases[] = {
        {"A.NUV", 0, 0},
        {".nuv", 0, -104},
        {"a.tiff", 0, -104},
        {"nuv", 0, -104},
        {"a.nuv", 0x10, -104},
        {"no/such/folder.nuv", 0, -1903},
        {"no/such/folder.nuv", 8, -1001},
    };
    // The names are tested bare, so that ".nuv" is an ending without a name. The working directory
    // belongs to the whole process, so it is put back before TearDown deletes the folder.
    const auto here = std::filesystem::current_path();
    std::filesystem::current_path(folder);
    for (const auto& c : cases) {
        // Focus 4 is passed so that the 0 expected after a refusal proves a reset. A missing
        // folder gives -1903 without option 8 and -1001 with it, the reverse of a failed write at
        // the close.
        EXPECT_EQ(NUVC_exopen(c.name, c.options, 4), c.result) << c.name;
        EXPECT_EQ(setup.NUV_setupFlg, c.result ? kStateReady : kStateContainer) << c.name;
        if (c.result) {
            EXPECT_EQ(setup.nuvextoption | setup.nuvextfocus, 0u) << c.name;
        } else {
            NUVC_close();
        }
    }
    std::filesystem::current_path(here);
}

TEST_F(Setup, AMissingPluginOpensNothing) {
    // Without a language these options would be dropped with a warning, and no plug-in would be
    // asked for. The plug-in is looked for before the file is created, so a refusal leaves no
    // empty file.
    NUVC_modeset(0, kJapanese);
    for (const uint32_t option : {NUV_OPT_OCR, NUV_OPT_ROTATE}) {
        EXPECT_EQ(NUVC_exopen(file("a.nuv").c_str(), option, 0), -1008);
        EXPECT_EQ(setup.NUV_setupFlg, kStateReady);
        EXPECT_EQ(setup.nuvextoption, 0u);
        EXPECT_FALSE(std::filesystem::exists(file("a.nuv")));
    }
}

TEST_F(Setup, OptionsCanOnlyBeTurnedOff) {
    // Without a language there is nothing to recognise or to turn by.
    ASSERT_EQ(NUVC_exopen(nullptr, 7, 0), 1001);
    EXPECT_EQ(setup.nuvextoption, NUV_OPT_DESKEW);
    // Option 8 wasn't given at the open and can't be added. One that was given there may be asked
    // for again after it was turned off, as DESKEW is below.
    EXPECT_EQ(NUVC_changeoption(8), -104);
    EXPECT_EQ(NUVC_changeoption(0), 0);
    EXPECT_EQ(setup.nuvextoption, 0u);
    EXPECT_EQ(NUVC_changeoption(NUV_OPT_DESKEW), 0);
    uint32_t size = 7;
    EXPECT_EQ(NUVC_getFileSize(&size), 0);
    EXPECT_EQ(size, 0u);
    EXPECT_EQ(NUVC_close(), 0);

    ASSERT_EQ(NUVC_exopen(nullptr, 0x20, 0), 0);
    EXPECT_EQ(NUVC_changeoption(0), -104);  // the form of the text stays
}

TEST_F(Setup, ClosingReportsWhatWasLost) {
    // On Linux, /dev/full can be opened but fails each write for lack of space. The link gives it
    // a name that chooses the container.
    std::filesystem::create_symlink("/dev/full", file("x.nuv"));
    const struct {
        const char* name;
        uint32_t options;
        bool page;
        int result;
    } cases[] = {
        {"good.nuv", 0, true, 0},   {"x.nuv", 0, true, -1001},  {"x.nuv", 8, true, -1903},
        {"a.nuv", 0, false, -1001}, {"a.nuv", 8, false, -1915},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.name) + " with options " + std::to_string(c.options));
        ASSERT_EQ(NUVC_exopen(file(c.name).c_str(), c.options, 0), 0);
        test::Bytes page = test::searchable_page();
        if (c.page) {
            // The page call answers -1903 with or without option 8; the close makes -1001 of it
            // when the option is off. The size still counts the page that failed.
            EXPECT_EQ(KZ_nuvpageproc(page.data(), 0), c.result ? -1903 : 0);
        }
        uint32_t size = 0;
        EXPECT_EQ(NUVC_exclose(&size), c.result);
        EXPECT_EQ(size, c.page ? page.size() : 0);
        EXPECT_EQ(setup.NUV_setupFlg, kStateReady);
    }
}

TEST_F(Setup, AFatalWriterCodeClosesTheOutput) {
    ASSERT_EQ(NUVC_exopen(file("a.nuv").c_str(), 0, 0), 0);
    // -1005 is passed on and the output stays open, whereas -1904 closes it. Option 8 again
    // decides the code: -1001 without it, -1904 itself with it.
    EXPECT_EQ(KZ_errorproc(-1005, kStateContainer), -1005);
    EXPECT_EQ(setup.NUV_setupFlg, kStateContainer);
    EXPECT_EQ(KZ_errorproc(-1904, kStateContainer), -1001);
    EXPECT_EQ(setup.NUV_setupFlg, kStateReady);
    ASSERT_EQ(NUVC_exopen(file("a.nuv").c_str(), 8, 0), 0);
    EXPECT_EQ(KZ_errorproc(-1904, kStateContainer), -1904);
}

}  // namespace
}  // namespace nuv
