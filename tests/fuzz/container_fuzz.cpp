// Any bytes as a container file: reading ends, and every page that passes the check can be
// followed, written again, and turned into documents.
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "support/stored_pages.h"
#include "writers/container.h"
#include "writers/pdf/pdf_writer.h"
#include "writers/text_writer.h"

using namespace nuv;

/// Writers may refuse a page, but must survive it.
static void write_documents(uint8_t* page) {
    static std::vector<uint8_t> output(1 << 22);
    const uint32_t room = static_cast<uint32_t>(output.size());
    int status = 0;
    uint32_t size = 0;
    TextWriter* text = KZ_TXTinit(nullptr, kTextUtf8, &status);
    KZ_TXTsetmem(text, output.data(), room);
    KZ_TXToutput(text, page);
    KZ_TXTend(&text, &size);

    PdfWriter* pdf = PDF_Write_StartEX(nullptr, 0, 0, &status);
    PDF_SetVersion(pdf, 4);
    PDF_Write_SetBuffer(pdf, output.data(), room);
    PDF_Write_NUVwSize(pdf, page, 0);
    PDF_Write_exEnd(&pdf, &size);
}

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
        write_documents(page.get());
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
