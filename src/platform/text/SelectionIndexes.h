// Characters between two points of a text.
#pragma once

#include "platform/graphics/Region.h"
#include "platform/text/TextRegion.h"

#include <optional>

namespace QV::Graphics {

/// Holds the places of the characters and a range of them. Which characters lie above others is told with y down.
class CSelectionIndexes {
public:
    static constexpr std::int32_t None = -1;

    /// Takes the places of all characters, mapped through a matrix unless that is null; null for no text. The range
    /// stays.
    void ExtractBounds(const CTextRegion* text, const qv_matrix* matrix);

    enum class Ends { Both, Start, End };
    /// Selects what lies between two points, in whatever order they come; true when the range changed. Points beside a
    /// line belong to it, too, unless a handle of the selection is drawn (`by_handle`): then only the ends that it
    /// moves change, and they must be met.
    bool SelectBetweenPoints(const qv_point& point1, const qv_point& point2, bool by_handle, Ends ends = Ends::Both);

    /// The character under a point, or else the one whose middle is nearest and not as far away as `reach`.
    std::int32_t FindNearest(const qv_point& point, double reach) const;
    /// Glyphs may stand for several letters: those behind the first one have no place of their own.
    bool IsFurtherLetter(std::int32_t index) const { return further_letters_[std::size_t(index)]; }

    /// The characters' quadrilaterals, in place of what the region holds or behind it. Nothing for an empty or reversed
    /// range, and for the part of one that lies behind the text.
    void CopyQuads(IRegion& target, bool append) const;

    std::int32_t GetStart() const { return start_; }
    /// The first character behind the selection.
    std::int32_t GetEnd() const { return end_; }
    bool IsEmpty() const { return start_ == end_; }
    bool HasRange(std::int32_t start, std::int32_t end) const { return start_ == start && end_ == end; }
    void SetRange(std::int32_t start, std::int32_t end) { start_ = start, end_ = end; }
    void Reset();

private:
    bool IsOneLine(const qv_point& point1, const qv_point& point2) const;
    std::pair<std::int32_t, std::int32_t> GetLine(std::int32_t index) const;
    std::int32_t GetNeighbour(std::int32_t index, std::int32_t step) const;
    std::int32_t FindStart(const qv_point& point, double slack) const;
    std::int32_t FindEnd(const qv_point& point, double slack) const;

    qv_quad_list quads_;
    std::vector<qv_rect> boxes_;
    std::vector<bool> further_letters_;
    std::int32_t start_ = None;
    std::int32_t end_ = None;
};

} // namespace QV::Graphics
