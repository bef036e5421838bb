// How the picture of a brush covers its plane.
#pragma once

#include "content/paint/Brushes.h"

#include <optional>

namespace QV::Content {

struct SImageTiles {
    /// Of a cell, in the space of the brush. Its copies follow each other without gaps.
    qv_rect box;
    bool repeats = false;
    /// The part of the picture's unit square, with y up, that shows.
    qv_rect shown;
    /// From that square to the brush: once, or mirrored beside itself.
    std::vector<qv_matrix> copies;
};

/// Nothing for a brush without a picture, or without a part or a place of it.
std::optional<SImageTiles> PlaceImageTiles(const CImageBrush& brush);

} // namespace QV::Content
