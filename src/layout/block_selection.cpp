// The driver of the layout analysis.
//
// The first level finds the page's blocks and classifies them, sectioning groups them to text with
// lines, titles and pictures, and the reading order numbers the result. Any stage may give up from
// any depth; the way out ends here.
#include "layout/block_selection.h"

#include <new>

#include "layout/backgrounds/colour_groups.h"
#include "layout/blocks/first_level.h"
#include "layout/lines/text_lines.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/settings.h"
#include "layout/order/reading_order.h"
#include "layout/sections/sections.h"
#include "layout/tables/tables.h"
#include "layout/trace/map.h"

namespace nuv::layout {
namespace {

int check(const PageTask& task) {
    const AreaRect& area = task.area;
    // The room is found by subtraction, so a huge width can't overflow a sum: in an image 1000
    // wide, an area at x 900 may be at most 100 wide.
    const bool inside = area.x >= 0 && area.y >= 0 && area.width > 0 && area.height > 0 &&
                        area.width <= task.image.width - area.x &&
                        area.height <= task.image.height - area.y;
    if (!inside || task.image.kind != kKindBilevel) return kBadArea;
    if (task.image.resolution < kLowestDpi || task.image.resolution > kHighestDpi)
        return kBadResolution;
    return kAnalysed;
}

void finish_tree(SectionBlock* root) {
    if (rearrange_ignored_text(root)) clean_dummy_node(root, 1);
    check_nt_of_pic(root);
    clean_pnoise_dummynode(root);
    // Numbers the children it finds, so it has to follow the steps that drop or dissolve nodes.
    reorder_tree(root);
    kumi_test(settings.scimg, root, settings.DOCUMENT_T);
    finalize_xframe_objects(root);
    check_tree(root);
}

// *code is written here only by the reading order. The two early returns leave the kAnalysed that
// check put there, so their unordered trees count as success.
SectionBlock* analyse(const PageTask& task, int* code) {
    open_page(task);
    const ReducedMap& map = settings.reduce_image;
    settings.firstblock = block_circulate(map.rows, map.width, map.height);
    if (spec_mode(Stage::kBackgrounds)) apply_bin_groups(settings.firstblock);
    bm_free_rimg();

    SectionBlock* root = settings.firstsectionblock = bm_sectionblock();
    if (spec_mode(Stage::kBlocksOnly)) {
        root->block_head = root->block_tail = settings.firstblock;
        return root;
    }
    ini_section_block(root, settings.firstblock, 1);
    if (spec_mode(Stage::kCellText)) ftable_break_txcel(root);
    b6_set_text_property(root);
    if (spec_mode(Stage::kBackgrounds)) assign_bgroups(root);
    if (spec_mode(Stage::kMapPixels)) return root;
    all_axis_conversion(root);

    *code = ocrRorder(&settings.scimg, settings.trect, root, settings.DOCUMENT_T, task.order_mode);
    if (*code == kAnalysed) finish_tree(root);
    // With nothing to order, the tree is handed out as it stood, without finish_tree. Any other
    // failing code gives null, which makes BlockSelection drop the arena.
    return *code == kAnalysed || *code == kNothingToOrder ? root : nullptr;
}

}  // namespace

void open_page(const PageTask& task) {
    // Clears what an earlier page left in the shared settings, so it has to come before the
    // assignments below.
    settings = {};
    settings.scimg = ocr_image(task.image);
    settings.trect = task.area;
    settings.spm_flag = task.spec_mode;
    settings.COLUMN_STYLE = task.column_style;
    settings.DOCUMENT_T = task.document_type >= 0 && task.document_type <= kAutomatic
                              ? task.document_type
                              : kDecidedPerSection;
    bm_init(task.memory, task.memory_size, task.map_limit);
    reduction_analysis(task.image.resolution);
    make_reduced_map();
}

SectionBlock* BlockSelection(const PageTask& task, int* code) {
    *code = check(task);
    // The arena isn't opened yet, so there is nothing to drop on this way out.
    if (*code != kAnalysed) return nullptr;
    SectionBlock* root = nullptr;
    try {
        root = analyse(task, code);
    } catch (const LayoutAbort& abort) {
        *code = abort.code;
    } catch (const std::bad_alloc&) {
        *code = kArenaFull;
    }
    // Covers both an exception and a null from analyse: root is assigned only when analyse
    // returns, so a tree cut off half-way is never handed out.
    if (root == nullptr) bm_free_allmem();
    return root;
}

SectionBlock* BlockSelectionWithBGroup(const PageTask& task, BGroup* groups, int* code) {
    constexpr uint32_t kStages = 1U << Stage::kBackgrounds | 1U << Stage::kSolidPictures;
    PageTask with_groups = task;
    // Both stage bits are cleared first, so groups alone decides them, whatever the task asked
    // for.
    with_groups.spec_mode &= ~kStages;
    if (groups != nullptr) with_groups.spec_mode |= kStages;
    bgroup_init(groups);
    SectionBlock* root = BlockSelection(with_groups, code);
    // Reached after a LayoutAbort or a full arena too, since BlockSelection turns those into
    // codes.
    bgroup_init(nullptr);
    return root;
}

}  // namespace nuv::layout
