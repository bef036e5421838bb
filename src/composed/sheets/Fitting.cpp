/*
 * Computes matrices that place a page or a drawing in a cell, counted from the cell's corner.
 * FitPage may lay a page on its side, while FitContent never turns. Both replace unusable lengths
 * first and then let Fit combine scale, turn and alignment.
 */
#include "composed/sheets/Fitting.h"

namespace QV::Layout {

namespace {

qv_size GetUsable(const qv_size& size)
{
    constexpr double least = 0.001;
    // Keeps the divisions by these lengths finite; NaN becomes 1 too.
    return {size.width >= least ? size.width : 1, size.height >= least ? size.height : 1};
}

qv_point GetScale(const qv_size& box, const qv_size& cell, FitMode mode)
{
    // A box of 200 by 100 in a cell of 300 by 300 gives 1.5 and 3: Fit takes 1.5, Shrink 1, and
    // FitHeight 3, which overhangs in width.
    const double x = cell.width / box.width, y = cell.height / box.height;
    const auto both = [](double scale) { return qv_point(scale, scale); };
    switch (mode) {
    case FitMode::Fit: return both(std::min(x, y));
    case FitMode::Shrink: return both(std::min({x, y, 1.0}));
    case FitMode::FitWidth: return both(x);
    case FitMode::ShrinkToWidth: return both(std::min(x, 1.0));
    case FitMode::FitHeight: return both(y);
    case FitMode::ShrinkToHeight: return both(std::min(y, 1.0));
    case FitMode::Stretch: return {x, y};
    default: return both(1);
    }
}

double Align(double free_space, Alignment alignment)
{
    // Free space is negative for an overhang: Center then spreads it over both ends, End puts it
    // at the start.
    return alignment == Alignment::Center ? free_space / 2 : alignment == Alignment::End ? free_space : 0;
}

/// `turned`: the page lies on its side.
qv_matrix Fit(const qv_size& size, const qv_size& cell, const SFit& fit, bool turned)
{
    const qv_size box = turned ? qv_size(size.height, size.width) : size;
    const qv_point scale = GetScale(box, cell, fit.mode);
    const qv_size shown(box.width * scale.x, box.height * scale.y);
    const qv_point center(shown.width / 2 + Align(cell.width - shown.width, fit.horizontal),
                          shown.height / 2 + Align(cell.height - shown.height, fit.vertical));
    // Turning about the page's center comes before scaling, because the scales belong to the
    // cell's axes.
    return qv_matrix::Translation(-size.width / 2, -size.height / 2) * qv_matrix::Rotation(turned ? 270 : 0) *
           qv_matrix::Scaling(scale.x, scale.y) * qv_matrix::Translation(center.x, center.y);
}

} // namespace

qv_matrix FitPage(const qv_size& page, const qv_size& cell, const SFit& fit)
{
    const qv_size size = GetUsable(page);
    const double page_ratio = size.width / size.height, cell_ratio = cell.width / cell.height;
    // Square ones fit either way.
    const bool is_square = IsNearZero(page_ratio - 1) || IsNearZero(cell_ratio - 1);
    // Turns when one is upright and the other wide. A page of 200 by 300 in a cell of 400 by 300
    // then fits at 1.33 instead of 1.
    return Fit(size, cell, fit, !is_square && (page_ratio < 1) != (cell_ratio < 1));
}

qv_matrix FitContent(const qv_rect& content, const qv_size& cell, const SFit& fit)
{
    // What starts away from the corner may keep that distance as its margin.
    const auto get_corner = [&](double corner, Alignment alignment) {
        // Unscaled content that starts at 30 stays 30 from the edge; otherwise its corner is moved
        // to the origin before fitting.
        const bool is_margin = fit.mode == FitMode::None && alignment == Alignment::Start;
        return is_margin ? 0 : std::max(0.0, corner);
    };
    return qv_matrix::Translation(-get_corner(content.x, fit.horizontal), -get_corner(content.y, fit.vertical)) *
           Fit(GetUsable(content.GetSize()), cell, fit, false);
}

} // namespace QV::Layout
