// The host's folder and the type mark of output files.
#include <unistd.h>

#include <filesystem>

#include "platform/platform.h"

namespace nuv {

// For a host at /opt/app/bin/host this gives /opt/app/bin/Frameworks. The error code keeps an
// unreadable link from throwing; the answer is then empty.
std::string host_frameworks_dir() {
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    if (error) return {};
    return (program.parent_path() / "Frameworks").string();
}

// A null path answers -1 before access() is asked.
static int mark_file(const char* path) {
    return path && access(path, F_OK) == 0 ? 0 : -1;
}

int nuvMac_SetPDFFileType(const char* path) {
    return mark_file(path);
}
int nuvMac_SetTEXTFileType(const char* path) {
    return mark_file(path);
}
int nuvMac_SetUTF8FileType(const char* path) {
    return mark_file(path);
}

}  // namespace nuv
