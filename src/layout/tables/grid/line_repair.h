// Steps on whole lines of a table's grid. A line is one boundary of a list; its segments are
// counted from 1, and segment t runs from point t - 1 to point t, the boundaries of the crossing
// list.
#pragma once

#include "layout/tables/grid/grid.h"

namespace nuv::layout {

/// Finds the outermost ruling of grid column (row) `idx`, in a list of rows (columns): from its
/// near end, or from its far one.
void ebd_outfrm(const TableFormContext& form, const BoundaryList& lines, int idx, bool far_end);
/// Extends the ruled runs of a line to the lines that they nearly reach, or removes what dangles.
void ebd_expand(const TableFormContext& form, const BoundaryList& lines, int idx);
/// Of the lines idx and idx + 1, which nearly coincide, drops pieces of the table's frame beside
/// sides of cells.
void ebd_vnearl(const TableFormContext& form, const BoundaryList& lines, int idx);
/// Makes short dotted pieces between two crossings ruled.
void ebd_sdotl(const TableFormContext& form, const BoundaryList& lines, int idx);

}  // namespace nuv::layout
