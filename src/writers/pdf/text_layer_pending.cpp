// Stands in for the text layer, which is still to come: pages are written without their text.
#include "writers/pdf/writer_state.h"

namespace nuv {

int PDF_WriteTextObject(PdfWriter&, PdfPageRecord&, const uint8_t*, uint32_t) {
    return 0;
}

}  // namespace nuv
