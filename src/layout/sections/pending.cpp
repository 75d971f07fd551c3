// Passes that are not built yet: they leave the sections as they are. Whoever builds one deletes it
// here; the file goes with the last of them.
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/sections.h"
#include "layout/sections/text/text.h"
#include "layout/sections/titles/titles.h"
#include "layout/tables/tables.h"

namespace nuv::layout {

// Tables that became frames.
void v4_t2f_conversion(SectionBlock*, RectBlock*) {}
void v4_indexing_xframe(SectionBlock*) {}

}  // namespace nuv::layout
