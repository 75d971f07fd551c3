// Calls on images apart from any page.
#include <cstdlib>

#include "nuv.h"

void NUVF_spfreeimage(TBM* image) {
    if (!image) return;
    std::free(image->data);
    image->data = nullptr;
    image->palette = nullptr;  // it lay in the same block
}
