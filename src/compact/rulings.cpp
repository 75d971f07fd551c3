// Masks of table rulings.
//
// A table is cut out of the 1-bit page, and its cells with all that lies in them are cleared. Cells
// are the white insides between the rulings, so the rulings are what stays.
#include "compact/rulings.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "compact/block_tree.h"
#include "compact/items.h"
#include "compact/paper_colour.h"
#include "compact/raster.h"
#include "nuv.h"

namespace nuv {

namespace {

/// The rulings of one table, alone in their cut-out.
struct Rulings {
    OwnRaster image;
    AreaRect table;
};

AreaRect scaled(const AreaRect& r, int scale) {
    return {r.x * scale, r.y * scale, r.width * scale, r.height * scale};
}

/// Cuts a table's rulings out of a page of `scale` times the record's resolution.
OwnRaster cut_rulings(const RBM& page, const TreeLeaf& leaf, int scale, const NrObj* specks) {
    const AreaRect table =
        common_part(scaled(entry_rect(leaf.entry), scale), {0, 0, page.width, page.height});
    OwnRaster cut = rbm_duplicate(page, table, scale);
    if (!cut.pixels) return cut;

    // Blocks may reach out of their table.
    const auto clear = [&](const TreeLeaf* block) {
        AreaRect r = common_part(scaled(entry_rect(block->entry), scale), table);
        r.x -= cut.origin.x, r.y -= cut.origin.y;
        rbm_erasearea(cut.raster, r);
    };
    for (const TreeLeaf* cell = leaf.first_child; cell; cell = cell->next) {
        clear(cell);
        for (const TreeLeaf* block = cell->first_child; block; block = block->next)
            clear(block);
    }
    kznrNRinBlockImg(specks, cut.raster.data, cut.raster.bytes_per_line,
                     {table.x - cut.origin.x, table.y - cut.origin.y, table.width, table.height});
    return cut;
}

/// Writes the mask of one table and hands back its rulings, to be painted out.
int setFTableImage(uint8_t* record, uint32_t capacity, const RBM& page, const RBM* text_image,
                   const TreeLeaf& leaf, const NrObj* specks, const NrObj* text_specks,
                   Rulings* rulings) {
    constexpr int kTextImageScale = 2;
    rulings->table = entry_rect(leaf.entry);
    rulings->image = cut_rulings(page, leaf, 1, specks);
    if (!rulings->image.pixels) return kComposeNoMemory;
    OwnRaster large;
    if (text_image && text_specks) {
        large = cut_rulings(*text_image, leaf, kTextImageScale, text_specks);
        if (!large.pixels) return kComposeNoMemory;
    }

    ChainedItem item(record, capacity, leaf.entry);
    if (!item.header()) return NUV_ERR_BUFFER;
    const RBM& mask = large.pixels ? large.raster : rulings->image.raster;
    const int status = addImageMMR(record, capacity, rulings->table.x, item.header(),
                                   bilevel_tbm(ocr_image(mask)));
    if (status == 0) item.keep();
    return status;
}

}  // namespace

int extractFTableImages(uint8_t* record, uint32_t capacity, const RBM& colour, const RBM& page,
                        const RBM* text_image, const NrObj* text_specks, const CompMode& mode) {
    if (mode.table_image_scale != 2) text_specks = nullptr;
    const std::unique_ptr<DATREE> tree = DATREE_new(record);
    if (!tree) return kComposeNoMemory;
    const std::unique_ptr<NrObj> specks = kznrInitObj(page);
    if (!specks) return kComposeNoMemory;

    std::vector<Rulings> all;
    for (TreeLeaf* leaf = DATREE_getFTableBlockRev(*tree, nullptr); leaf;
         leaf = DATREE_getFTableBlockRev(*tree, leaf)) {
        const int status = setFTableImage(record, capacity, page, text_image, *leaf, specks.get(),
                                          text_specks, &all.emplace_back());
        if (status != 0) return status;
    }

    // Only now: when a mask fails, the record gets none at all, and its rulings have to stay in the
    // background.
    constexpr Rgb kWhite = {255, 255, 255};
    for (const Rulings& rulings : all)
        paint_out(colour, rulings.image.raster, {rulings.image.origin, page.width, page.height},
                  rulings.table, kWhite);
    return 0;
}

}  // namespace nuv
