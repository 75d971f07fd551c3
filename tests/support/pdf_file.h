// Reads a PDF document as a viewer does, from its end: cross-reference sections, then the objects
// they point to. Whatever doesn't fit together is a test failure. Where qpdf is installed, it must
// have nothing to say either.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "support/ocr_page.h"
#include "support/stored_pages.h"

namespace nuv::test {

class PdfFile {
  public:
    /// `sound_images` false: the test has put in images that no decoder takes; qpdf isn't asked.
    explicit PdfFile(const Bytes& file, bool sound_images = true);

    int sections() const { return sections_; }
    size_t object_count() const { return offsets_.size(); }
    /// What stands between "obj" and "endobj", or up to the stream.
    std::string object(int number) const;
    /// The data of a stream object; inflated when it has that filter alone.
    std::string stream(int number) const;
    /// The object numbers of the pages.
    std::vector<int> pages() const;
    /// The number of the object that `key` refers to in an object; 0 when there is none. The key
    /// may be followed by the opening of an array.
    int reference(int number, const std::string& key) const;

  private:
    void read_section(size_t position);
    size_t number_at(size_t position) const;
    std::string raw_stream(int number) const;

    std::string text_;
    std::map<int, size_t> offsets_;
    std::string trailer_;
    int sections_ = 0;
};

struct Picture {
    int width = 0, height = 0;
    Bytes pixels;  // red, green, blue
};
/// Each page as pdftoppm shows it; nothing when that program isn't installed.
std::optional<std::vector<Picture>> render(const Bytes& pdf, int dpi);

/// What a shell command prints about a document, whose name is in $PDF; nothing when the program
/// isn't installed.
std::optional<std::string> ask_about(const Bytes& pdf, const std::string& command);

/// Whether pdftotext finds these words where they are, on a page of 300 dpi, and no others.
/// Upper edges aren't compared: they depend on the font that pdftotext takes for one that it lacks.
/// Right edges may be a little further off, as fonts have whole half points.
/// `drop`: how far, in points, lower edges may be off. Words in wide letters get a larger font.
void expect_words(const Bytes& pdf, const std::vector<OcrWord>& expected, double drop = 2);

/// Numbers are printed with a decimal comma while this lives.
class DecimalComma {
  public:
    DecimalComma();
    ~DecimalComma();
};

}  // namespace nuv::test
