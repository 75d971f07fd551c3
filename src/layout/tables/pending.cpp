// Entries of stages that are not built yet: they do nothing, or the simplest thing that lets a page
// run through. Whoever builds one deletes it here; the file goes with the last of them.
#include "layout/tables/tables.h"

namespace nuv::layout {

int mextract_tables(RectBlock*, RectBlock*, uint8_t**, const TraceTables&) {
    return {};
}

}  // namespace nuv::layout
