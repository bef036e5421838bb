// Soft masks that are one picture.
#pragma once

#include "pdf/content/interpreter/ContentWalker.h"

namespace QV::XPS {

struct SMaskPicture {
    PDF::IStreamObject* image;
    /// From its unit square to the space in which the mask was set.
    qv_matrix matrix;
};

/// What a mask lets through by its alpha, when that is a single whole picture, shown once: by itself, or as the fill of
/// one shape, whose edges are left to whoever uses the mask.
std::optional<SMaskPicture> FindMaskPicture(PDF::IDOMService& service, const PDF::IDictionary& mask);

} // namespace QV::XPS
