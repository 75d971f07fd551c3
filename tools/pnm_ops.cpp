// Runs one operation of image preparation on a PNM file, so that its result can be looked at and
// compared with other programs: see usage() below.
//
// A PBM file (P4) holds exactly our 1-bit pixels, a PGM file (P5) our gray ones; a PPM file (P6)
// has red first where we have blue first.
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <limits>
#include <numbers>
#include <optional>
#include <string>
#include <vector>

#include "imageprep/binarise.h"
#include "imageprep/deskew.h"
#include "imageprep/rotate_right_angle.h"
#include "imageprep/skew.h"
#include "imageprep/specks.h"

namespace {

struct Image {
    uint32_t type = 0;
    int32_t width = 0, height = 0;
    std::vector<uint8_t> data;

    Image() = default;
    // The row size is worked out from `type` and `width`, so `data` has to be declared after them.
    // It starts as all zeros.
    Image(uint32_t type_, int32_t width_, int32_t height_)
        : type(type_),
          width(width_),
          height(height_),
          data(size_t(row_bytes()) * size_t(height_)) {}

    int32_t row_bytes() const {
        return int32_t(nuv::packed_row_bytes(width, nuv::bits_per_pixel(type)));
    }
    // Lends out a pointer to `data`, so operations on the record change this image in place. It
    // must not be used after the image is gone or its data replaced.
    TBM record(int dpi) {
        return {data.data(), row_bytes(), width, height, dpi, dpi, type, 0, nullptr};
    }
};

// Doing it twice gives the first order back, so reading and writing share it. It steps by 3
// through the whole buffer and so relies on rows without padding.
void swap_red_and_blue(Image& image) {
    if (image.type != nuv::kTypeColour) return;
    for (size_t i = 0; i + 2 < image.data.size(); i += 3)
        std::swap(image.data[i], image.data[i + 2]);
}

/// The next number of a header; comments run from # to the end of their line.
int32_t read_number(std::istream& in) {
    while ((in >> std::ws) && in.peek() == '#') {
        in.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
    }
    // Stays 0 when no number follows, and the size checks in read_pnm then refuse the file.
    int32_t number = 0;
    in >> number;
    return number;
}

std::optional<Image> read_pnm(const std::string& path) {
    std::ifstream in(path, std::ios::binary);
    char magic[2] = {};
    in.read(magic, 2);
    const uint32_t type = magic[1] == '4'   ? nuv::kTypeBilevel
                          : magic[1] == '5' ? nuv::kTypeGray
                          : magic[1] == '6' ? nuv::kTypeColour
                                            : 0;
    const int32_t width = read_number(in), height = read_number(in);
    // The || keeps a 1-bit file from having a highest value read, which its header lacks. For the
    // other types only 255 is accepted.
    const bool bytes = type == nuv::kTypeBilevel || read_number(in) == 255;
    in.get();  // the one white space before the pixels
    // The header is judged in one go, before any memory is taken for the pixels, so a failed read
    // or an odd size costs nothing.
    if (!in || magic[0] != 'P' || type == 0 || !bytes || width < 1 || height < 1 || width > 65535 ||
        height > 65535) {
        return std::nullopt;
    }
    Image image(type, width, height);
    in.read(reinterpret_cast<char*>(image.data.data()), std::streamsize(image.data.size()));
    if (!in) return std::nullopt;
    swap_red_and_blue(image);
    return image;
}

// Takes the image by value, because the swap for the file's colour order would otherwise change
// the caller's pixels.
bool write_pnm(const std::string& path, Image image) {
    swap_red_and_blue(image);
    const char kind = image.type == nuv::kTypeBilevel ? '4'
                      : image.type == nuv::kTypeGray  ? '5'
                                                      : '6';
    std::ofstream out(path, std::ios::binary);
    out << 'P' << kind << '\n' << image.width << ' ' << image.height << '\n';
    if (kind != '4') out << "255\n";
    out.write(reinterpret_cast<const char*>(image.data.data()), std::streamsize(image.data.size()));
    // Flushing first brings out write errors that would still be hidden in the stream's buffer.
    return bool(out.flush());
}

/// The page as 1-bit pixels, and the threshold used: 0 for a page that has them already.
Image binarised(Image& image, int* threshold) {
    *threshold = 0;
    // Returns a copy, so the result can be changed without touching `image`.
    if (image.type == nuv::kTypeBilevel) return image;
    Image bits(nuv::kTypeBilevel, image.width, image.height);
    // PNM files carry no resolution, so 300 dpi is filled in.
    nuv::KZ_nitbina(image.record(300), bits.data.data(), bits.row_bytes(), threshold);
    return bits;
}

Image rotated(Image& image, int angle) {
    // A quarter turn swaps the sides: 200 x 100 becomes 100 x 200 at 90 or 270 degrees and stays
    // as it is at 180.
    const bool upright = angle % 180 == 0;
    Image out(image.type, upright ? image.width : image.height,
              upright ? image.height : image.width);
    // The window starts at 0, 0 and spans the full page. The result goes to a buffer of its own,
    // as its rows can differ in length.
    const nuv::ImageWindow window{image.data.data(), image.row_bytes(), image.height, 0, 0,
                                  image.width,       image.height};
    nuv::img_rot(window, angle, nuv::bits_per_pixel(image.type), out.row_bytes(), out.data.data());
    return out;
}

/// Straightens a page in place by shearing; the uncovered corners become white.
int deskew(Image& image, double angle) {
    uint8_t* data = image.data.data();
    const int row = image.row_bytes(), width = image.width, height = image.height;
    // The angle is in radians. White is 0 in 1-bit pixels, where 1 is black, but 255 in each gray
    // or colour sample, hence the different fill values.
    switch (image.type) {
        case nuv::kTypeBilevel:
            return nuv::OCRDeskewRot_1(data, row, width, height, angle, 0);
        case nuv::kTypeGray:
            return nuv::OCRDeskewRot_8EX(data, row, width, height, angle, 255, 300, 300);
        default:
            return nuv::OCRDeskewRot_24EX(data, row, width, height, angle, 255, 255, 255, 300, 300);
    }
}

// Returns the exit status for a wrong command line, 2, while fail() gives 1 for work that went
// wrong.
int usage() {
    std::cerr << "usage: pnm_ops binarise IN OUT          prints the threshold\n"
                 "       pnm_ops rotate 90|180|270 IN OUT counterclockwise\n"
                 "       pnm_ops despeckle IN OUT         a 1-bit page\n"
                 "       pnm_ops skew DPI IN              prints the degrees, positive when the\n"
                 "                                        content is turned counterclockwise\n"
                 "       pnm_ops deskew DEGREES IN OUT    takes such a skew out\n";
    return 2;
}

int fail(const std::string& what) {
    std::cerr << "pnm_ops: " << what << '\n';
    return 1;
}

}  // namespace

int main(int argc, char** argv) {
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments.empty()) return usage();
    const std::string& operation = arguments[0];
    const bool has_value = operation == "rotate" || operation == "skew" || operation == "deskew";
    const bool has_output = operation != "skew";
    // The operation and IN always count, the value and OUT only where they apply: "rotate 90 IN
    // OUT" has 4 words, "skew 300 IN" has 3. An unknown operation with 3 words passes here and is
    // refused at the end of the chain.
    if (arguments.size() != size_t{2} + has_value + has_output) return usage();
    const double value = has_value ? std::atof(arguments[1].c_str()) : 0;
    const std::string& input = arguments[has_value ? 2 : 1];

    std::optional<Image> image = read_pnm(input);
    if (!image) return fail("can't read " + input);

    if (operation == "binarise") {
        int threshold;
        image = binarised(*image, &threshold);
        std::cout << threshold << '\n';
    } else if (operation == "rotate") {
        // Compared before the cast to int, so 90.5 is refused and not cut to 90. Words that aren't
        // numbers read as 0 and are refused too.
        if (value != 90 && value != 180 && value != 270) return usage();
        image = rotated(*image, int(value));
    } else if (operation == "despeckle") {
        if (nuv::KZ_spNReduction(image->record(300)) != 0) return fail("not a 1-bit page");
    } else if (operation == "skew") {
        int threshold;
        // Detection needs 1-bit pixels, so other pages are binarised first; the threshold isn't
        // shown.
        const Image bits = binarised(*image, &threshold);
        double angle = 0;
        const int result = nuv::OCRSkew_Detect(bits.data.data(), bits.row_bytes(), bits.width,
                                               bits.height, int(value), &angle);
        if (result != 0) return fail("no skew found: " + std::to_string(result));
        // The detector gives radians. This operation writes no image, so it returns before the
        // output step.
        std::cout << angle * 180 / std::numbers::pi << '\n';
        return 0;
    } else if (operation == "deskew") {
        // The minus turns the page against its skew: for 2 degrees the angle passed on is about
        // -0.035 radians.
        const int result = deskew(*image, -value * std::numbers::pi / 180);
        if (result != 0) return fail("not done: " + std::to_string(result));
    } else {
        return usage();
    }
    const std::string& output = arguments.back();
    return write_pnm(output, std::move(*image)) ? 0 : fail("can't write " + output);
}
