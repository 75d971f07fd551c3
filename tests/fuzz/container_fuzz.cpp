// Any bytes as a container file: reading ends, and every page that passes the check can be followed
// and written again.
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <string>

#include "support/stored_pages.h"
#include "writers/container.h"

using namespace nuv;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const int input = memfd_create("input", 0);
    static const std::string path = "/proc/self/fd/" + std::to_string(input);
    if (ftruncate(input, 0) != 0 || pwrite(input, data, size, 0) != static_cast<ssize_t>(size))
        std::abort();

    int status = 0;
    ContainerWriter* writer = NUV_WriteStart("/dev/null", &status);
    ContainerReader reader;
    ByteBlock page;
    status = NUV_ReadStart(path.c_str(), &reader);
    while (status == 0 && (status = NUV_ReadNUV(&reader, &page)) == 0 && page) {
        if (!nuvpage_valid(page.get(), nuvpage_size(page.get()))) break;
        test::walk_page(page.get());
        if (NUV_WriteNUV(writer, page.get()) != 0) std::abort();
    }
    NUV_WriteEnd(&writer, nullptr);
    return 0;
}

/// Inputs too short for a header become a sound file, so that the fuzzer needs no corpus.
extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t max_size);
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t max_size, unsigned) {
    static const test::Bytes seed = test::searchable_page();
    if (size < kNuvHeaderSize && seed.size() <= max_size) {
        std::copy(seed.begin(), seed.end(), data);
        size = seed.size();
    }
    return LLVMFuzzerMutate(data, size, max_size);
}
