// Masks and pattern cells: pictures that are drawn on the way, to paint with them.
//
// What they show comes as a function, whatever it is.
#pragma once

#include "system/drawing/Target.h"

#include <array>
#include <functional>
#include <optional>

namespace QV::Graphics {

/// Draws itself on a target, to whose units the matrix leads.
using DrawContent = std::function<void(Drawing::Target& target, const qv_matrix& matrix)>;

struct MaskContent {
    /// From its own space to pixels of the target that is masked.
    qv_matrix matrix;
    /// The pixels that it may reach, where that is known.
    std::optional<Drawing::PixelRect> reach;
    /// By its lightness on the backdrop instead of by its alpha.
    bool by_luminosity = false;
    Drawing::Color backdrop{0, 0, 0, 0};
    /// What becomes of each alpha or luminosity.
    std::array<std::uint8_t, 256> transfer{};
};

/// The pixels that a box may touch.
Drawing::PixelRect GetPixels(qv_rect box, const qv_matrix& device);

/// What is drawn as a brush in the target's units, for these pixels of it. `matrix` leads to its pixels.
Drawing::BrushPtr MakePictureBrush(Drawing::Target& target, const Drawing::PixelRect& area, const qv_matrix& matrix,
                                   const DrawContent& draw);

/// A brush whose alpha is the mask, in the target's units, for these pixels of it.
Drawing::BrushPtr MakeMaskBrush(Drawing::Target& target, const Drawing::PixelRect& area, const MaskContent& content,
                                const DrawContent& draw);

/// A cell that repeats each way. Steps may be smaller than its box, so that cells overlap, or larger.
struct CellGrid {
    /// Steps as long as numbers go in PDF: there is one cell alone.
    static constexpr double Never = 2147483647;

    bool IsPainted() const { return step_x > 0 && step_y > 0 && !box.IsEmpty(); }

    qv_rect box;
    double step_x = 0, step_y = 0;
    /// To the target's units.
    qv_matrix matrix;
    /// Where they are mirrored, every other cell is the mirror image of its neighbours.
    Drawing::Extend extend_x = Drawing::Extend::Wrap, extend_y = Drawing::Extend::Wrap;
};

/// All cells as a picture that repeats, in the target's units. Null when nothing is drawn.
Drawing::BrushPtr MakeCellBrush(Drawing::Target& target, const CellGrid& grid, const DrawContent& draw);

/// The cells that meet an area in the target's units, to be drawn one by one: large ones stay sharp this way.
class CCellTiles {
public:
    CCellTiles(const CellGrid& grid, const qv_rect& area);
    double GetCount() const { return across_.GetCount() * along_.GetCount(); }
    void Draw(Drawing::Target& target, const DrawContent& draw) const;

private:
    /// Numbers of the cells in a row that a stretch of `length` from `start` on meets.
    struct Range {
        Range(double start, double length, double box_start, double box_length, double step);
        double GetCount() const { return std::max(last - first + 1, 0.0); }

        double first, last;
    };

    const CellGrid& grid_;
    /// In the space of the cells.
    qv_rect area_;
    Range across_, along_;
};

} // namespace QV::Graphics
