#include "platform/platform.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "platform/input_device.h"

namespace nuv {
namespace {

/// Sets the zone for one test. The rule is spelled out, so no zone database is needed.
struct Zone {
    explicit Zone(const char* rule) { setenv("TZ", rule, 1), tzset(); }
    ~Zone() { unsetenv("TZ"), tzset(); }
};

TEST(Clock, DifferenceToUtcFollowsSummerTime) {
    constexpr time_t kJanuary = 1705312800, kJuly = 1721037600;
    struct {
        const char* zone;
        time_t when;
        int minutes;
    } const cases[] = {
        {"CET-1CEST,M3.5.0,M10.5.0/3", kJuly, -120},
        {"CET-1CEST,M3.5.0,M10.5.0/3", kJanuary, -60},
        {"JST-9", kJuly, -540},
        {"EST5", kJuly, 300},
        {"UTC0", kJuly, 0},
    };
    for (const auto& c : cases) {
        Zone zone(c.zone);
        int minutes = 1;
        EXPECT_EQ(nuv_timediff(c.when, &minutes), 0);
        EXPECT_EQ(minutes, c.minutes) << c.zone << " at " << c.when;
    }
}

TEST(Bundles, OnlyWhatTheHostHasLoadedIsFound) {
    // Part of every C library, but nothing here links it.
    const char* const name = "libanl.so.1";
    ASSERT_EQ(nuv_MacLoadFramework(name), nullptr);
    void* host = dlopen(name, RTLD_NOW);
    ASSERT_NE(host, nullptr);
    Bundle* bundle = nuv_MacLoadFramework(name);
    ASSERT_NE(bundle, nullptr);
    dlclose(host);  // our own reference keeps it
    EXPECT_NE(nuv_MacLoadFramework(name), nullptr);
    EXPECT_EQ(bundle_symbol(bundle, "no_such_entry_point"), nullptr);
    bundle_release(bundle);
    bundle_release(bundle);
    EXPECT_EQ(nuv_MacLoadFramework(name), nullptr);

    Bundle* maths = nuv_MacLoadFramework("libc.so.6");
    EXPECT_NE(bundle_symbol(maths, "qsort"), nullptr);
    bundle_release(maths);
    EXPECT_EQ(nuv_MacLoadFramework(nullptr), nullptr);
    EXPECT_EQ(nuv_MacLoadFramework(""), nullptr);
}

TEST(Files, HostFolderAndTypeMark) {
    const std::string folder = host_frameworks_dir();
    EXPECT_EQ(folder.front(), '/');
    EXPECT_EQ(folder.substr(folder.rfind('/')), "/Frameworks");
    EXPECT_EQ(nuvMac_SetPDFFileType("/proc/self/exe"), 0);
    EXPECT_EQ(nuvMac_SetPDFFileType("/no/such/file"), -1);
}

TEST(InputDevice, MemoryAndFileAreReadAlike) {
    const std::string path = testing::TempDir() + "nuv_input_device_test";
    const std::string digits = "0123456789";
    std::ofstream(path) << digits;
    for (const bool from_file : {true, false}) {
        InputDevice device;
        ASSERT_EQ(
            from_file ? KZIN_open(&device, path.c_str(), 0) : KZIN_open(&device, digits.data(), 10),
            0);
        char text[5] = {};
        int status;
        EXPECT_EQ(KZIN_read(&device, text, 4, &status), 4u);
        EXPECT_EQ(KZIN_read(&device, text, 4, &status), 4u);
        EXPECT_EQ(status, 0);
        EXPECT_EQ(KZIN_read(&device, text, 4, &status), 2u);
        EXPECT_EQ(status, kInputShort);
        EXPECT_STREQ(text, "8967");
        EXPECT_EQ(KZIN_seek(&device, 10, InputSeek::from_start), kInputRefused);
        EXPECT_EQ(KZIN_seek(&device, 4, InputSeek::backward), 0);
        EXPECT_EQ(KZIN_seek(&device, 1, InputSeek::forward), 0);
        EXPECT_EQ(KZIN_read(&device, text, 1, &status), 1u);
        EXPECT_EQ(text[0], '7');
        EXPECT_EQ(KZIN_seek(&device, 10, InputSeek::from_end), 0);
        EXPECT_EQ(KZIN_close(&device), 0);
        EXPECT_EQ(KZIN_close(&device), kInputRefused);
    }
    std::remove(path.c_str());
    InputDevice device;
    EXPECT_EQ(KZIN_open(&device, path.c_str(), 0), kInputFailed);
    EXPECT_EQ(KZIN_open(&device, testing::TempDir().c_str(), 0), kInputFailed);
}

TEST(WideText, GoesBothWays) {
    setenv("LC_ALL", "C.UTF-8", 1);
    const std::wstring wide = L"\u00FC\u6F22";
    char narrow[8];
    EXPECT_EQ(KZ_uni2mb(wide.c_str(), nullptr, 0), 6u);
    EXPECT_EQ(KZ_uni2mb(wide.c_str(), narrow, 5), 0u);
    ASSERT_EQ(KZ_uni2mb(wide.c_str(), narrow, 6), 6u);
    EXPECT_STREQ(narrow, "\u00FC\u6F22");
    wchar_t back[3];
    ASSERT_EQ(KZ_mb2uni(narrow, back, 3), 3u);
    EXPECT_EQ(back, wide);
    EXPECT_EQ(KZ_mb2uni("\xFF", back, 3), 0u);
    unsetenv("LC_ALL");
}

}  // namespace
}  // namespace nuv
