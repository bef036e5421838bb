/*
 * Divides a given room among the columns of a table. `ShareWidth` makes a `CColumnSharing` for one
 * call, and its `Share` runs the steps in a fixed order: columns with a wish first, then the free
 * ones from what is left, then raising each to what its content needs, and at last shrinking or
 * stretching to fit. The steps work on the same `widths_`, while `open_` lists the free columns
 * that still wait for a share.
 */
#include "html/tables/ColumnWidths.h"

#include <algorithm>
#include <numeric>

namespace QV::XHTML {

namespace {

class CColumnSharing {
public:
    CColumnSharing(const std::vector<SColumnWish>& columns, double room)
        : columns_(columns),
          room_(std::max(room, 0.0)),
          widths_(columns.size())
    {}
    std::vector<double> Share(bool by_text, bool fill);

private:
    bool IsFree(std::size_t column) const { return columns_[column].width <= 0 && columns_[column].fraction <= 0; }
    double GetLeast(std::size_t column) const { return columns_[column].needs.word; }
    double GetTotal() const { return std::accumulate(widths_.begin(), widths_.end(), 0.0); }

    void GiveWishes();
    void GiveShortTexts();
    void GiveRestByText();
    void GiveRestEvenly();
    void ShrinkTo(double total, bool only_elastic);
    void CutWidest();

    const std::vector<SColumnWish>& columns_;
    double room_;
    std::vector<double> widths_;
    /// Columns that nothing was given to yet.
    std::vector<std::size_t> open_;
};

void CColumnSharing::GiveWishes()
{
    for (std::size_t column = 0; column < columns_.size(); ++column) {
        if (IsFree(column))
            open_.push_back(column);
        else
            widths_[column] = std::max(columns_[column].width, columns_[column].fraction * room_);
    }
}

/// Columns of numbers, dates and names shall not give way to one with paragraphs.
void CColumnSharing::GiveShortTexts()
{
    double characters = 0;
    for (const std::size_t column : open_) characters += columns_[column].needs.characters;
    double rest = room_ - GetTotal();
    // A column has few characters if it has less than three quarters of the average. With a room
    // of 300, characters 10, 20 and 270 and short texts of 40, 50 and 60, the limit is 75: the
    // first two get 40 and 50, and 210 are left for the third.
    const double share = rest / double(open_.size()), few = characters * 0.75 / double(open_.size());
    std::size_t left = open_.size();
    std::erase_if(open_, [&](std::size_t column) {
        const SCellNeeds& needs = columns_[column].needs;
        const double width = std::min(needs.short_text, share);
        // One column always stays open to take the rest, so the steps after this never divide by
        // an empty list.
        if (left < 2 || width <= 0 || needs.characters >= few || width >= rest) return false;
        widths_[column] = width;
        rest -= width;
        --left;
        return true;
    });
}

void CColumnSharing::GiveRestByText()
{
    double characters = 0;
    for (const std::size_t column : open_) characters += columns_[column].needs.characters;
    // Without any text there is nothing to divide by.
    if (characters == 0) return GiveRestEvenly();
    const double rest = std::max(room_ - GetTotal(), 0.0);
    for (const std::size_t column : open_) widths_[column] = rest * columns_[column].needs.characters / characters;
}

void CColumnSharing::GiveRestEvenly()
{
    const double share = std::max(room_ - GetTotal(), 0.0) / double(open_.size());
    for (const std::size_t column : open_) widths_[column] = share;
}

/// Takes from each column the same part of what it can spare. Elastic ones have no width in points.
void CColumnSharing::ShrinkTo(double total, bool only_elastic)
{
    // Nothing shrinks below its longest word here.
    const auto get_spare = [&](std::size_t column) {
        if (only_elastic && columns_[column].width > 0) return 0.0;
        return std::max(widths_[column] - GetLeast(column), 0.0);
    };
    double spare = 0;
    for (std::size_t column = 0; column < widths_.size(); ++column) spare += get_spare(column);
    const double excess = GetTotal() - total;
    if (spare <= 0 || excess <= 0) return;
    // Widths of 200 and 100 with words of 50 each, shrunk to 240, have 60 too much and 200 to
    // spare. Each gives 0.3 of its spare, which leaves 155 and 85.
    const double part = std::min(excess / spare, 1.0);
    for (std::size_t column = 0; column < widths_.size(); ++column) widths_[column] -= get_spare(column) * part;
}

/// The widest give way, so that the words of all others stay whole.
void CColumnSharing::CutWidest()
{
    std::vector<double> sorted = widths_;
    std::ranges::sort(sorted);
    double rest = room_, most = 0;
    // Looks for the height at which to cut. With a room of 100 and widths of 20, 60 and 90, the 20
    // fits and leaves 80 for two, so both others become 40.
    for (std::size_t index = 0; index < sorted.size(); ++index) {
        most = rest / double(sorted.size() - index);
        if (sorted[index] > most) break;
        rest -= sorted[index];
    }
    // Three columns of 30 in a room of 20 get 10 each, so the sum may exceed the room.
    for (double& width : widths_) width = std::min(width, std::max(most, LeastColumnWidth));
}

std::vector<double> CColumnSharing::Share(bool by_text, bool fill)
{
    GiveWishes();
    const bool has_free = !open_.empty();
    if (by_text && open_.size() > 1) GiveShortTexts();
    if (has_free) by_text ? GiveRestByText() : GiveRestEvenly();
    for (std::size_t column = 0; column < widths_.size(); ++column)
        widths_[column] =
            std::max({widths_[column], GetLeast(column), IsFree(column) ? columns_[column].needs.box : 0});

    // Columns with a width in points are touched only if the others couldn't give enough.
    ShrinkTo(room_, true);
    ShrinkTo(room_, false);
    const double total = GetTotal();
    if (total > room_) CutWidest();
    // Free columns have used up the room by now, so this matters where all have a wish: 50 and 100
    // become 100 and 200 in a room of 300.
    if (total < room_ && fill && total > 0)
        for (double& width : widths_) width *= room_ / total;
    return widths_;
}

} // namespace

void SCellNeeds::Add(const SCellNeeds& other)
{
    // Texts add up, but all contents of a column share its width, so the widest decides.
    characters += other.characters;
    short_text = std::max(short_text, other.short_text);
    word = std::max(word, other.word);
    box = std::max(box, other.box);
}

std::vector<double> ShareWidth(const std::vector<SColumnWish>& columns, double room, bool by_text, bool fill)
{
    return CColumnSharing(columns, room).Share(by_text, fill);
}

} // namespace QV::XHTML
