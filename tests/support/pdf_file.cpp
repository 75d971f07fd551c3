/*
 * Takes a PDF apart from its last lines back to its objects, and puts documents before outside
 * programs for a second opinion. The PdfFile constructor follows the cross-reference sections from
 * the newest to the oldest and fills the offset table through which the other methods find
 * objects. The free functions write a document to a scratch folder, run a tool on it through the
 * shell and parse what it leaves there. Where the tool isn't installed they give no answer or skip
 * the comparison instead of failing.
 */
#include "support/pdf_file.h"

#include <gtest/gtest.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

namespace nuv::test {
namespace {

namespace fs = std::filesystem;

/// A folder that is removed with everything in it.
struct ScratchFolder {
    // mkdtemp puts the real name in place of the X's, inside the string itself, so afterwards
    // `name` is the folder that exists. On failure the path stays empty and the test is marked as
    // failed, but it runs on.
    ScratchFolder() {
        std::string name = ::testing::TempDir() + "nuv_XXXXXX";
        path = mkdtemp(name.data()) ? name : std::string();
        EXPECT_FALSE(path.empty());
    }
    ~ScratchFolder() { fs::remove_all(path); }
    fs::path path;
};

/// A word as pdftotext lists it; the edges are in points.
struct PdfWord {
    std::string text;
    double left, top, right, bottom;
};

// Takes the text between the tag's '>' and the next '<' as it stands. Entities aren't decoded: an
// "&amp;" stays five characters long.
std::vector<PdfWord> pdf_words(const std::string& bbox) {
    std::vector<PdfWord> words;
    for (size_t at = 0; (at = bbox.find("<word ", at)) != std::string::npos; ++at) {
        PdfWord word;
        // sscanf stops at the first thing that doesn't match, so anything but 4 means that the
        // attributes are missing or in another order.
        EXPECT_EQ(
            std::sscanf(&bbox[at], "<word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"",
                        &word.left, &word.top, &word.right, &word.bottom),
            4);
        const size_t begin = bbox.find('>', at) + 1;
        word.text = bbox.substr(begin, bbox.find('<', begin) - begin);
        words.push_back(word);
    }
    return words;
}

bool installed(const std::string& program) {
    return std::system(("command -v " + program + " >/dev/null").c_str()) == 0;
}

// What qpdf prints, errors included, goes to a file so that it can be shown with the failure. Its
// status is nonzero for mere warnings too, so these also fail the test.
void check_with_qpdf(const Bytes& file) {
    if (!installed("qpdf")) return;
    const ScratchFolder folder;
    const std::string pdf = folder.path / "a.pdf", said = folder.path / "said";
    write_file(pdf, file);
    const int result = std::system(("qpdf --check " + pdf + " >" + said + " 2>&1").c_str());
    const Bytes text = read_file(said);
    EXPECT_EQ(result, 0) << std::string(text.begin(), text.end());
}

std::string inflated(const std::string& data) {
    std::string out;
    z_stream stream{};
    inflateInit(&stream);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = static_cast<uInt>(data.size());
    int result = Z_OK;
    // Every round empties one piece into the result: 5000 bytes come as 4096 and then 904. Data
    // that break off end the loop as well, because inflate reports an error once it can't get any
    // further.
    while (result == Z_OK) {
        char piece[4096];
        stream.next_out = reinterpret_cast<Bytef*>(piece);
        stream.avail_out = sizeof piece;
        result = inflate(&stream, Z_NO_FLUSH);
        out.append(piece, sizeof piece - stream.avail_out);
    }
    EXPECT_EQ(result, Z_STREAM_END);
    // Nothing may follow the end of the compressed data within the stream.
    EXPECT_EQ(stream.avail_in, 0u);
    inflateEnd(&stream);
    return out;
}

// Leaves `at` on the character behind the last digit, which the caller has to step over. Running
// off the end of the file throws, since at() checks the index.
int next_pnm_number(const Bytes& file, size_t& at) {
    while (std::isspace(file.at(at)))
        ++at;
    int value = 0;
    for (; std::isdigit(file.at(at)); ++at)
        value = value * 10 + file[at] - '0';
    return value;
}

}  // namespace

PdfFile::PdfFile(const Bytes& file, bool sound_images) : text_(file.begin(), file.end()) {
    EXPECT_EQ(text_.rfind("%PDF-1.", 0), 0u);
    // Each update of a PDF appends an end of its own, so the last "startxref" belongs to the
    // newest section. The number stands 10 characters further on, behind the word and its line
    // break.
    const size_t last = text_.rfind("startxref\n");
    if (last == std::string::npos || !text_.ends_with("%%EOF\n")) {
        ADD_FAILURE() << "a PDF without its end";
        return;
    }
    // Has to come before the loop, which goes through the offsets collected here.
    read_section(number_at(last + 10));
    for (const auto& [number, offset] : offsets_) {
        // The offset must hit the object's number exactly. For object 12 the nine characters "12 0
        // obj\n" are compared: two digits and the seven that follow.
        EXPECT_EQ(text_.compare(offset, std::to_string(number).size() + 7,
                                std::to_string(number) + " 0 obj\n"),
                  0)
            << "object " << number;
        // Called for its checks alone: the stream's length must lead exactly to its end. An object
        // without a stream passes.
        raw_stream(number);
    }
    if (sound_images) check_with_qpdf(file);
}

size_t PdfFile::number_at(size_t position) const {
    // Stops at the first character that isn't a digit. Base 10 is given because offsets have
    // leading zeros: "0000000017" is 17.
    return std::strtoul(text_.c_str() + position, nullptr, 10);
}

/// A section and those before it. An object's newest place counts.
void PdfFile::read_section(size_t position) {
    ++sections_;
    if (text_.compare(position, 5, "xref\n") != 0) {
        ADD_FAILURE() << "no cross-reference section at " << position;
        return;
    }
    position += 5;
    // Subsections follow one another until the 't' of "trailer".
    while (text_[position] != 't') {
        int first = 0, count = 0;
        ASSERT_EQ(std::sscanf(text_.c_str() + position, "%d %d", &first, &count), 2);
        position = text_.find('\n', position) + 1;
        // An entry has a fixed 20 bytes: ten digits of offset, a blank, five digits of generation,
        // a blank, a letter and a line end of two bytes.
        for (int i = 0; i < count; ++i, position += 20) {
            // Object 0 heads the list of free objects and has generation 65535; the others must
            // have generation 0.
            ASSERT_EQ(text_.compare(position + 10, 7, first + i ? " 00000 " : " 65535 "), 0);
            // emplace leaves an existing entry alone. Sections are read from the newest back, so
            // an older place of the same object is ignored.
            if (first + i) offsets_.emplace(first + i, number_at(position));
        }
    }
    const std::string trailer =
        text_.substr(position, text_.find("startxref", position) - position);
    // The first trailer read is the newest, and pages() takes the document's root from it.
    if (trailer_.empty()) trailer_ = trailer;
    const size_t previous = trailer.find("/Prev ");
    if (previous != std::string::npos) read_section(number_at(position + previous + 6));
}

std::string PdfFile::object(int number) const {
    const auto place = offsets_.find(number);
    if (place == offsets_.end()) {
        ADD_FAILURE() << "no object " << number;
        return "";
    }
    const size_t begin = text_.find('\n', place->second) + 1;
    const size_t end = text_.find("endobj", begin);
    // The nearer end counts. Without a stream of its own, the object ends at "endobj", even if the
    // search has found the stream of a later object.
    return text_.substr(begin, std::min(end, text_.find("stream\n", begin)) - begin);
}

std::string PdfFile::raw_stream(int number) const {
    const std::string dictionary = object(number);
    // object() stops right before "stream\n", so the data begin seven characters behind the
    // dictionary.
    const size_t begin = text_.find('\n', offsets_.at(number)) + 1 + dictionary.size() + 7;
    if (text_.compare(begin - 7, 7, "stream\n") != 0) return "";
    // The length may stand in an object of its own. "/Length 12 0 R" gives 12, and object 12 holds
    // the number; for "/Length 345" reference() gives 0 and the number is read on the spot.
    const int length_object = reference(number, "/Length ");
    const size_t length = length_object
                              ? std::stoul(object(length_object))
                              : std::stoul(dictionary.substr(dictionary.find("/Length ") + 8));
    EXPECT_EQ(text_.compare(begin + length, 18, "\nendstream\nendobj\n"), 0) << "object " << number;
    return text_.substr(begin, length);
}

std::string PdfFile::stream(int number) const {
    const std::string data = raw_stream(number);
    return object(number).find("/Filter /FlateDecode") == std::string::npos ? data : inflated(data);
}

int PdfFile::reference(int number, const std::string& key) const {
    const std::string text = object(number);
    const size_t at = text.find(key);
    int target = 0, generation = 1;
    char r = 0;
    // Only two numbers and an R make a reference: "/Pages 3 0 R" gives 3, while a plain number
    // leaves `r` unset and gives 0.
    if (at != std::string::npos)
        std::sscanf(text.c_str() + at + key.size(), "%d %d %c", &target, &generation, &r);
    return r == 'R' ? target : 0;
}

// Expects a flat tree, whose kids are all pages. From "4 0 R 7 0 R ]" it takes 4 and 7; the blank
// behind each R matters, as the step of two must land on the next number or on the bracket.
std::vector<int> PdfFile::pages() const {
    int root = 0;
    std::sscanf(trailer_.c_str() + trailer_.find("/Root"), "/Root %d", &root);
    const std::string tree = object(reference(root, "/Pages "));
    std::vector<int> pages;
    size_t at = tree.find("/Kids [ ") + 8;
    while (tree[at] != ']') {
        pages.push_back(std::atoi(tree.c_str() + at));
        at = tree.find("R ", at) + 2;
    }
    EXPECT_NE(tree.find("/Count " + std::to_string(pages.size()) + " "), std::string::npos);
    return pages;
}

std::optional<std::vector<Picture>> render(const Bytes& pdf, int dpi) {
    if (!installed("pdftoppm")) return std::nullopt;
    const ScratchFolder folder;
    const std::string file = folder.path / "a.pdf", pages = folder.path / "pages";
    write_file(file, pdf);
    fs::create_directory(pages);
    const std::string command =
        "pdftoppm -r " + std::to_string(dpi) + " " + file + " " + pages + "/p 2>&1";
    EXPECT_EQ(std::system(command.c_str()), 0);

    std::vector<fs::path> names;
    for (const auto& entry : fs::directory_iterator(pages))
        names.push_back(entry.path());
    // A folder is listed in no certain order. pdftoppm pads page numbers to equal width, so the
    // order of names is that of the pages.
    std::sort(names.begin(), names.end());
    std::vector<Picture> pictures;
    for (const fs::path& name : names) {
        const Bytes ppm = read_file(name);
        // Starts behind the two characters of the format's mark.
        size_t at = 2;
        Picture picture;
        picture.width = next_pnm_number(ppm, at);
        picture.height = next_pnm_number(ppm, at);
        // The highest colour value, read only to get past it.
        next_pnm_number(ppm, at);
        // Exactly one blank character separates the header from the pixels. Skipping more would
        // swallow pixels that happen to have the value of a blank.
        picture.pixels.assign(ppm.begin() + static_cast<ptrdiff_t>(at) + 1, ppm.end());
        pictures.push_back(std::move(picture));
    }
    return pictures;
}

std::optional<std::string> ask_about(const Bytes& pdf, const std::string& command) {
    if (!installed(command.substr(0, command.find(' ')))) return std::nullopt;
    const ScratchFolder folder;
    const std::string file = folder.path / "a.pdf", answer = folder.path / "answer";
    write_file(file, pdf);
    // The shell puts the file's name in for $PDF. In a pipeline only the output of the last
    // program reaches the answer.
    EXPECT_EQ(std::system(("PDF=" + file + "; " + command + " >" + answer).c_str()), 0);
    const Bytes text = read_file(answer);
    return std::string(text.begin(), text.end());
}

void expect_words(const Bytes& pdf, const std::vector<OcrWord>& expected, double drop) {
    // Points per pixel: 0.24 at 300 dpi, so x = 100 is expected at 24 points.
    constexpr double kPoint = 72.0 / kOcrPageResolution;
    const auto answer = ask_about(pdf, "pdftotext -bbox $PDF -");
    if (!answer) return;
    const std::vector<PdfWord> words = pdf_words(*answer);
    // Below, each expected word is looked for among those found; this count is what brings surplus
    // words to light.
    EXPECT_EQ(words.size(), expected.size());
    for (const OcrWord& e : expected) {
        // Of vertical text pdftotext has the place of the first character wrong: it takes the
        // middle of the top edge for the lower left corner.
        const bool vertical = e.height > 1.5 * e.width;
        const double right = vertical ? 6 : 0, up = vertical ? 12 : 0;
        const auto is_there = [&](const PdfWord& word) {
            return word.text == e.text && std::abs(word.left - right - e.x * kPoint) < 2 &&
                   std::abs(word.bottom + up - (e.y + e.height) * kPoint) < drop &&
                   std::abs(word.right - right - (e.x + e.width) * kPoint) < 3;
        };
        EXPECT_TRUE(std::any_of(words.begin(), words.end(), is_there)) << e.text;
    }
}

// Few machines have a language with a decimal comma installed, so this makes one of its own.
DecimalComma::DecimalComma() {
    const ScratchFolder folder;
    const std::string source =
        "LC_NUMERIC\ndecimal_point \"<U002C>\"\nthousands_sep \"\"\n"
        "grouping -1\nEND LC_NUMERIC\n";
    write_file(folder.path / "source", Bytes(source.begin(), source.end()));
    const std::string in = folder.path;
    const std::string command = "localedef -c -i " + in + "/source " + in + "/comma 2>/dev/null";
    // Its result is no help: it also minds the categories that are left out.
    if (std::system(command.c_str()) < 0) ADD_FAILURE() << "no shell";
    // LOCPATH is needed only while setlocale loads the new locale, which then stays in memory. So
    // the variable and the folder can both go before the constructor ends.
    setenv("LOCPATH", in.c_str(), 1);
    std::setlocale(LC_NUMERIC, "comma");
    unsetenv("LOCPATH");
    // The results of localedef and setlocale aren't looked at; this shows whether the comma has
    // really taken effect.
    EXPECT_STREQ(std::localeconv()->decimal_point, ",");
}

DecimalComma::~DecimalComma() {
    // Goes back to "C", in which every program starts, and not to a locale noted beforehand.
    std::setlocale(LC_NUMERIC, "C");
}

}  // namespace nuv::test
