// The steps that build the logical tree, from the whole page down to paragraphs and from these up
// to articles again. Most work on one article area at a time: a region of the page between long
// rules.
//
// A step takes its tables and leaves from the arena, so it can't fail by itself. Class nodes over
// the leaves of a table, columns and groups alike, are made with ocrAddLeaf.
#pragma once

#include "layout/order/leaf.h"

namespace nuv::layout {

// ---- the page and its containers

/// Divides the page, and the frames laid out like a page, into article areas, and hangs a leaf for
/// every record below the area that holds it. Mode 1: nothing is divided.
void ocrMakeBigNewsTree(int order_mode);
/// Moves frames that read as part of the text around them to that text.
void ocrMoveFrame(Leaf& node, int order_mode);
/// Moves frames, pictures and tables to the children of the node that holds them.
void ocrMoveNonText(Leaf& node);
/// Takes the page numbers out of the text, to a branch of their own.
void ocrGetPageNum();

// ---- an article area, in this order

/// Makes paragraphs of its texts: one each, or one of several pieces on one line.
void ocrMakeDanrakuTree(Leaf& area);
/// Settles whether each title heads a paragraph, stands within the run of the text or by itself.
void ocrSetTitleAtt(Leaf& area);
/// Gathers paragraphs that follow one another in one column.
void ocrGetSameDangumiGRP(Leaf& area);
/// Gathers titles with what belongs to them.
void ocrGetTitleDang(Leaf& area);
/// Finds the body text of each title column and puts both into an article.
void ocrGetHonbunDang(Leaf& area);
/// Gathers column groups that stand side by side.
void ocrGetDangumi(Leaf& area);
/// Gathers columns that nothing separates into articles.
void ocrGetNews(Leaf& area);

}  // namespace nuv::layout
