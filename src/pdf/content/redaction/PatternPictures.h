// What the cells of patterns show of pictures.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <map>
#include <span>
#include <vector>

namespace QV::PDF::Content {

/// A shape that is filled with the cell of a pattern.
struct SFilling {
    IStreamObject* cell;
    /// What the cell borrows without resources of its own.
    IDictionary* resources;
    /// What the shape shows of the cell, in the space of that.
    qv_rect part;
};

/// In the unit square that each picture fills.
using PictureParts = std::map<IStreamObject*, std::vector<qv_rect>>;
PictureParts FindShownPictures(std::span<const SFilling> fillings);

} // namespace QV::PDF::Content
