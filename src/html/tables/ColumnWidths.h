// How the columns of a table share its width.
#pragma once

#include <cstdint>
#include <vector>

namespace QV::XHTML {

/// What a column has at least, in points, however little room there is.
constexpr double LeastColumnWidth = 10;

/// What the content of a cell needs, known before it is laid out.
struct SCellNeeds {
    void Add(const SCellNeeds& other);

    std::uint32_t characters = 0;
    /// Room for the words of its short texts, generously; 0 without any.
    double short_text = 0;
    /// Of the longest word, or of what can't be broken otherwise.
    double word = 0;
    /// Of pictures and boxes that say how wide they are. They can do with less.
    double box = 0;
};

struct SColumnWish {
    /// What styles say, in points and as a part of all; 0 when they don't.
    double width = 0, fraction = 0;
    SCellNeeds needs;
};

/// `room`: for all columns. With `by_text` those without a width get the more, the more text they have; else the same.
/// With `fill` columns grow until the room is used up, though all have a width.
///
/// Words stay whole as long as there is room for them anywhere. Only where columns would be narrower than
/// `LeastColumnWidth`, they take more than the room.
std::vector<double> ShareWidth(const std::vector<SColumnWish>& columns, double room, bool by_text, bool fill);

} // namespace QV::XHTML
