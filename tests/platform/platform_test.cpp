#include "platform/platform.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdlib>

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

}  // namespace
}  // namespace nuv
