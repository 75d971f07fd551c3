/*
 * Wraps stdio streams and std::filesystem for the codec and turns their failures into null, -1 or
 * a status. A FilePtr owns the stream: reading, writing and seeking borrow the raw pointer, while
 * closing takes the owner and ends it. Calls on paths pass an error_code, so a disk error becomes
 * a result, not an exception.
 */
#include "jpeg/files.h"

#include <sys/types.h>

#include <filesystem>

namespace nuv {
namespace fs = std::filesystem;

FilePtr complibOpenFile(const std::string& path, FileAccess access) {
    // The mode that writes without emptying the file reads as well.
    return FilePtr(std::fopen(path.c_str(), access == FileAccess::read ? "rb" : "r+b"));
}

FilePtr complibCreateFile(const std::string& path) {
    return FilePtr(std::fopen(path.c_str(), "wb"));
}

JpegStatus complibCloseFile(FilePtr file) {
    // Without the release, the FilePtr would close the same stream again.
    return file && std::fclose(file.release()) == 0 ? kJpegOk : kJpegFailure;
}

int64_t complibReadFile(std::FILE* file, void* buffer, size_t n) {
    const size_t count = std::fread(buffer, 1, n, file);
    // A short count fails only with the error flag set: when 100 bytes are wanted and 40 are left,
    // the answer is 40.
    return count < n && std::ferror(file) ? -1 : static_cast<int64_t>(count);
}

int64_t complibWriteFile(std::FILE* file, const void* data, size_t n) {
    return std::fwrite(data, 1, n, file) == n ? static_cast<int64_t>(n) : -1;
}

int64_t complibSeekFile(std::FILE* file, int64_t offset, int whence) {
    return fseeko(file, static_cast<off_t>(offset), whence) == 0 ? ftello(file) : -1;
}

int64_t complibGetFileSize(const std::string& path) {
    std::error_code error;
    const auto size = fs::file_size(path, error);
    return error ? -1 : static_cast<int64_t>(size);
}

JpegStatus complibDeleteFile(const std::string& path) {
    std::error_code error;
    // remove would also take an empty folder, so only regular files get that far.
    if (fs::is_regular_file(path, error) && fs::remove(path, error)) return kJpegOk;
    if (error == std::errc::read_only_file_system) return kJpegWriteProtected;
    // For a bare file name the parent is empty, and this tests ".", the current folder.
    if (!fs::exists(fs::path(path).parent_path() / ".", error)) return kJpegNoFolder;
    return fs::exists(path, error) ? kJpegFailure : kJpegNoFile;
}

JpegStatus complibRenameFile(const std::string& name, std::string& path) {
    const fs::path renamed = fs::path(path).replace_filename(fs::path(name).filename());
    std::error_code error;
    // On POSIX the rename would silently replace an existing file.
    if (fs::exists(renamed, error)) return kJpegFailure;
    fs::rename(path, renamed, error);
    if (error) return kJpegFailure;
    path = renamed.string();
    return kJpegOk;
}

void complibTmpnam(std::string& path) {
    static uint32_t counter = 0;
    fs::path name(path);
    std::error_code error;
    do {
        char text[16];
        // The low four bits go into the extension: counter 18 gives c0000001.2mp.
        std::snprintf(text, sizeof text, "c%07X.%01Xmp", counter >> 4, counter & 15);
        ++counter;
        name.replace_filename(text);
    } while (fs::exists(name, error));
    path = name.string();
}

}  // namespace nuv
