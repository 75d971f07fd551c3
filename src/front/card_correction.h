// Pages that hold a business card, corrected by a plug-in that knows how cards are laid out.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Loads the plug-in; its table file lies in a directory that ends in '/'. Mode bit 0 or bit 1
/// chooses the language. -1 for a bad argument, -1008 when the plug-in is missing.
int NC_MeishiOpen(const char* directory, uint32_t mode);
int NC_MeishiClose();

/// Layout, layout correction, recognition and text correction of a 1-bit page. A correction that
/// fails changes nothing.
int KZ_NC_BSandOCR(const TBM& page, uint8_t* record, uint32_t capacity);

}  // namespace nuv
