// What laying out and converting one document may cost, all its parts together.
#pragma once

#include "base/Guards.h"
#include "platform/Limits.h"

#include <memory>

namespace QV {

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
    /// Letters that style sheets put before and behind elements; labels of lists, and dots up to tab stops.
    CStepBudget added_text{Limits::AddedText};
    CStepBudget pages{Limits::LaidOutPages};
    /// Letters and the like in headers and footers, on each page again.
    CStepBudget margins{Limits::MarginLetters};
    /// Bytes of drawings that are texts, which take many times the room once they are read.
    CStepBudget drawn_text{Limits::DrawnText};
    /// Cells and rows of workbooks, which stay in memory as long as their pages.
    CStepBudget cells{Limits::SheetCells};
    /// Of lines on pages that stay in memory: letters beside each other in one look and font.
    CStepBudget text_parts{Limits::TextParts};
    /// Set by those who read archives, which refuse texts themselves.
    bool lacks_texts = false;

    /// The packed file that all sources and pictures come from, before they do. These add no pixels, pages or letters:
    /// a text may be a thousand times as large as it is packed, and what is packed twice a million times.
    void AddPackage(std::uint64_t bytes)
    {
        is_packed = false;
        AddPicture(bytes);
        is_packed = true;
        pages.Add(Limits::PackedPages + bytes / Limits::PackedBytesOfPage);
        added_text.Add(bytes * Limits::AddedTextOfPackedByte);
        margins.Add(bytes * Limits::MarginLettersOfByte);
        drawn_text.Add(bytes * Limits::DrawnTextOfByte);
        cells.Add(bytes * Limits::SheetCellsOfByte);
        text_parts.Add(bytes / Limits::PackedBytesOfTextPart);
    }
    /// A picture in a file of its own.
    void AddPicture(std::uint64_t bytes)
    {
        if (is_packed) return;
        pixels.Add(bytes * Limits::PixelBytesOfByte);
        drawn_text.Add(bytes);
    }
    /// A text that becomes pages, unpacked. It may hold pictures, too.
    void AddSource(std::uint64_t bytes)
    {
        AddPicture(bytes);
        table_places.Add(bytes * Limits::TablePlacesOfByte);
        if (is_packed) return;
        added_text.Add(bytes * Limits::AddedTextOfByte);
        pages.Add(bytes / Limits::BytesOfPage);
        text_parts.Add(bytes / Limits::BytesOfTextPart);
    }
    /// Whether something was left out or refused.
    bool HasRefused() const { return lacks_texts || CountRefusals() > 0; }
    /// See `CStepBudget`.
    std::uint64_t CountRefusals() const
    {
        const auto count = [](const auto&... budgets) { return (budgets.CountRefusals() + ...); };
        return count(drawing, steps_around, styles, pixels, table_places, added_text, pages, margins, drawn_text, cells,
                     text_parts);
    }

    bool is_packed = false;
};

using ConversionBudgetPtr = std::shared_ptr<SConversionBudget>;

} // namespace QV
