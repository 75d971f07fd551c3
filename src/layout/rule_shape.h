// Angle and thickness of a rule, in page pixels.
#pragma once

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Angle in whole degrees; a rule falling to the left counts from 90 on.
int ComputeLineAngle(const SectionBlock* section);
int ComputeLineThickness(const SectionBlock* section, int angle);

}  // namespace nuv::layout
