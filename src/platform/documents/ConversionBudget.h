// What laying out and converting one document may cost, all its parts together.
#pragma once

#include "base/Guards.h"
#include "platform/Limits.h"

#include <algorithm>
#include <limits>
#include <memory>

namespace QV {

/// For budgets that grow with the work that there is.
template<class Budget>
void Grow(Budget& budget, std::uint64_t more)
{
    const std::uint64_t left = budget.GetLeft();
    budget = Budget(left + std::min(more, std::numeric_limits<std::uint64_t>::max() - left));
}

/// Belongs to the document that is being converted. Whoever reads one of its parts takes from here, never from a budget
/// of the part's own: a file of a few kilobytes can name a thousand parts that are each just within their bounds.
///
/// All of it grows with what there is to read, so that large files have as much room as they need. A picture or a
/// drawing that goes beyond is left out; where the rest makes no sense without it, code 0x4005 ends the work.
struct SConversionBudget {
    /// Elements of drawings, each time that they are drawn; points of metafiles; crossings of shapes that are combined.
    CStepBudget drawing{Limits::DrawingSteps};
    /// Elements around drawings that are looked through for what these refer to.
    CStepBudget steps_around{Limits::StepsAround};
    /// Comparisons of style sheets with elements, see `CSS::CManager`.
    CStepBudget styles{Limits::StyleSteps};
    /// Bytes of the pixels that pictures unpack to. Photographs that stay packed take none.
    COutputBudget pixels{Limits::PixelBytes};
    /// Of tables, as cells and gaps fill them.
    CStepBudget table_places{Limits::TablePlaces};
    /// Letters that style sheets put before and behind elements.
    CStepBudget added_text{Limits::AddedText};
    CStepBudget pages{Limits::LaidOutPages};

    /// The packed file that all sources and pictures come from, before they do. They add no pixels then: what is packed
    /// twice may be a million times as large as its file.
    void AddPackage(std::uint64_t bytes)
    {
        is_packed = false;
        AddPicture(bytes);
        is_packed = true;
    }
    /// A picture in a file of its own.
    void AddPicture(std::uint64_t bytes)
    {
        if (!is_packed) Grow(pixels, bytes * Limits::PixelBytesOfByte);
    }
    /// A text that becomes pages, unpacked. It may hold pictures, too.
    void AddSource(std::uint64_t bytes)
    {
        AddPicture(bytes);
        Grow(table_places, bytes * Limits::TablePlacesOfByte);
        Grow(added_text, bytes * Limits::AddedTextOfByte);
        Grow(pages, bytes / Limits::BytesOfPage);
    }

    bool is_packed = false;
};

using ConversionBudgetPtr = std::shared_ptr<SConversionBudget>;

} // namespace QV
