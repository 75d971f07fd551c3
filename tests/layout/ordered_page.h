// A section tree put together by a test, on a blank page.
#pragma once

#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/order/reading_order.h"

namespace nuv::layout::test {

// Holds a blank bitmap and the root of a section tree, and hands both to ocrRorder. Sections are
// attached by static methods that need just a parent, and they draw nothing: a test that wants ink
// fills the bitmap itself before asking for the order.
class OrderedPage : public Arena {
  public:
    OrderedPage(int width, int height, int dpi = 300)
        : drawn(width, height, dpi),
          image{drawn.bits.data(), drawn.row_bytes, width, height, dpi},
          area{0, 0, width, height},
          root(bm_sectionblock()) {}

    static SectionBlock* text(SectionBlock* parent, const Rect& box, int flags = 0) {
        return placed(parent, new_section(parent), kText, box, flags);
    }
    static SectionBlock* other(SectionBlock* parent, int kind, const Rect& box, int flags = 0) {
        return placed(parent, new_ntsection(parent), kind, box, flags);
    }
    int order() { return ocrRorder(&image, area, root, 2, 0); }

    // Must stay declared before image, which points into its bits, since members are initialised
    // in this order.
    DrawnPage drawn;
    OcrImage image;
    AreaRect area;
    SectionBlock* root;

  private:
    static SectionBlock* placed(SectionBlock* parent, SectionBlock* section, int kind,
                                const Rect& box, int flags) {
        section->parent = parent;
        section->kind = static_cast<uint16_t>(kind);
        section->sflags = static_cast<uint8_t>(flags);
        copy_rect_erect(box, *section);
        return section;
    }
};

}  // namespace nuv::layout::test
