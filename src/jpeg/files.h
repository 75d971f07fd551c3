// The files that the codec's streams read and write.
#pragma once

#include <cstdint>
#include <string>

#include "jpeg/codec.h"
#include "platform/file_ptr.h"

namespace nuv {

enum class FileAccess { read, write, read_write };  // an existing file keeps its contents

/// Null when the file can't be opened.
FilePtr complibOpenFile(const std::string& path, FileAccess access);
/// An existing file gives way.
FilePtr complibCreateFile(const std::string& path);
/// Reports data that were still to be written and could not be.
JpegStatus complibCloseFile(FilePtr file);

// Each answers the bytes read or written, or the new position; -1 on failure.
int64_t complibReadFile(std::FILE* file, void* buffer, size_t n);
int64_t complibWriteFile(std::FILE* file, const void* data, size_t n);
int64_t complibSeekFile(std::FILE* file, int64_t offset, int whence);  // SEEK_SET and so on
int64_t complibGetFileSize(const std::string& path);

JpegStatus complibDeleteFile(const std::string& path);
/// Gives a file another name in its folder, one that no file has yet. The path follows.
JpegStatus complibRenameFile(const std::string& name, std::string& path);

/// Puts a name that no file has yet in place of the path's last part.
void complibTmpnam(std::string& path);

}  // namespace nuv
