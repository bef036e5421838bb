// One line of characters, and where a caret may stand in it.
#pragma once

#include "graphics/appearance/controls/TextLayout.h"

namespace QV::Controls {

/// Where directions change, two positions share a place and each has two of them. Here a caret stands beside the
/// character of the lower level, the paragraph's being that of both ends of the line. So each place belongs to one
/// position, and clicking there leads back to it.
class CaretLine {
public:
    /// In the order of reading, without the line break.
    std::vector<Text::Layout::Cell> cells;
    /// Before the first character, and behind the last one; before it, if it is the blank at which the line is broken.
    std::uint32_t first = 0;
    std::uint32_t end = 0;
    /// The next line begins at `end`.
    bool goes_on = false;
    bool is_right_to_left = false;
    /// The caret's place while there are no characters.
    qv_rect start;

    CaretPlace PlaceCaret(std::uint32_t position) const;
    /// The nearest place, from `first` to `end`.
    CaretPosition FindCaret(double x) const { return ToPosition(FindIndex(x)); }
    CaretPosition GetEnd() const { return ToPosition(end); }
    bool EndsAt(const CaretPosition& position) const { return goes_on && position == GetEnd(); }
    /// The nearest one. There has to be any.
    const Text::Layout::Cell& FindCell(double x) const;
    /// Those before and behind the position; null at the ends.
    const Text::Layout::Cell* FindCellBefore(std::uint32_t position) const;
    const Text::Layout::Cell* FindCellAt(std::uint32_t position) const;

private:
    CaretPosition ToPosition(std::uint32_t index) const { return {index, goes_on && index == end}; }
    std::uint32_t FindIndex(double x) const;
    std::uint32_t GetLevel(const Text::Layout::Cell* cell) const
    {
        return cell ? cell->bidi_level : is_right_to_left ? 1 : 0;
    }
    /// Left and right end of all characters.
    std::pair<double, double> GetExtent() const;
};

inline double GetCaretX(const CaretPlace& place)
{
    return place.is_at_right ? place.box.GetMaxX() : place.box.x;
}

} // namespace QV::Controls
