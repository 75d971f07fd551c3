// The blocks of a section, and its outline.
//
// A section's profiles tell for each row (and column) how far its members' rectangles reach; rows
// between members hold a bridge. They describe the section's current rectangle, except between a
// plain move and the next rebuild. A text section with lines keeps its members in them.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

struct SectionProfile {
    uint16_t used, capacity;

    RunPair* entries() { return reinterpret_cast<RunPair*>(this + 1); }
    const RunPair* entries() const { return reinterpret_cast<const RunPair*>(this + 1); }
};

/// How far the section reaches on a row or column: its rectangle's extent where the profile is
/// missing or was made for another size.
RunPair row_span(const SectionBlock* section, int y);
RunPair col_span(const SectionBlock* section, int x);

// ---- outline set-up and growth

void initial_sectionblock(RectBlock* block, SectionBlock* section);
void initial_section_on_block(const RectBlock* block, SectionBlock* section);
void reset_sectionblock(RectBlock* block, SectionBlock* section);
/// Rebuild rectangle and profiles from the block list, or from the lines.
void reconfigure_section_of_block(SectionBlock* section);
void reconfigure_sec_of_line(SectionBlock* section);
/// Grows a's rectangle and profiles to cover b. Without profiles on both nothing changes.
void combine_secboundary(SectionBlock* a, const SectionBlock* b);
/// The rectangle alone.
void reset_secsize_of_block(SectionBlock* section);

// ---- moves. Those of the first group leave the profiles alone.

void block_into_section(RectBlock* block, SectionBlock* section);
void fadd_block_into_section(RectBlock* block, SectionBlock* section);
void back_block_into_section(RectBlock* block, SectionBlock* section);
void block_from_blk_to_blk(RectBlock* block, RectBlock* from, RectBlock* to);
void block_from_blk_to_sec(RectBlock* block, RectBlock* from, SectionBlock* section);
void block_from_ntblk_to_sec(RectBlock* block, RectBlock* from, SectionBlock* section);
void block_from_sec_to_sec(RectBlock* block, SectionBlock* from, SectionBlock* to);
void update_section(RectBlock* block, RectBlock* from, SectionBlock* section);
void update_ntsection(RectBlock* block, RectBlock* from, SectionBlock* section);
/// Make a text section a non-text one; the second leaves it where it stands.
void sec_to_ntsec(SectionBlock* section, SectionBlock* container);
void sec_to_ntsec2(SectionBlock* section);

// ---- queries

/// Vertical distance over the columns that two sections share, and horizontal over shared rows.
int dist_v_sec(const SectionBlock* a, const SectionBlock* b);
int dist_h_sec(const SectionBlock* a, const SectionBlock* b);
/// Whether a lies inside b by rectangle and by both profiles.
int section_inside_section(const SectionBlock* a, const SectionBlock* b);

}  // namespace nuv::layout
