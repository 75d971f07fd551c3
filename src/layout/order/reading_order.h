// The reading order of a page.
#pragma once

#include "common/image.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Writes the reading order of all sections; 0 or the code of the stage that failed.
int ocrRorder(OcrImage* image, const AreaRect& area, SectionBlock* root, int document_type,
              int order_mode);
/// Settles the writing direction of every text section.
void kumi_test(const OcrImage& image, SectionBlock* section, int document_type);

}  // namespace nuv::layout
