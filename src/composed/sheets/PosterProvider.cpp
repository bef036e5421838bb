/*
 * Spreads one scaled page of the source over a grid of sheets that are glued together afterwards.
 * The setters and VisitSettings only fill fields; the grid is worked out when sheets or counts are
 * asked for. GetTiling derives it from the page's size, with Divide giving the count along either
 * side. GetParts then cuts a side into strips, and MakeSheets pairs the strips of both sides into
 * sheets, over which DrawMarks lays glue zones and lines. Since the grid isn't stored, the counts
 * follow the settings and the source of the moment.
 */
#include "composed/sheets/PosterProvider.h"

#include "composed/sheets/DecoElement.h"
#include "content/Objects.h"

namespace QV::Layout {

// Lengths up to this count as nothing, for glue zones in GetParts and for line widths in
// DrawMarks.
constexpr double Least = 0.001;

void CPosterProvider::SetPage(std::uint32_t page, double scale, Alignment horizontal, Alignment vertical)
{
    // The negated comparison refuses a scale that is NaN, too. It runs before the first
    // assignment, so a refused call leaves the old settings.
    if (page >= 0xFFFF || !(scale > 0.1)) ThrowError(Error::InvalidParam);
    page_ = page;
    scale_ = scale;
    horizontal_ = horizontal;
    vertical_ = vertical;
}

void CPosterProvider::SetSheet(const qv_size& size, const SMargins& margins, bool rotates)
{
    CheckSheet(size, margins);
    size_ = size;
    margins_ = margins;
    rotates_ = rotates;
}

void CPosterProvider::SetGlueZone(double width, const CColorValue& color, bool crops)
{
    // A negative width becomes 0, and so does NaN, as std::max answers its first argument when the
    // comparison fails.
    glue_width_ = std::max(0.0, width);
    glue_color_ = color;
    crops_ = crops;
}

void CPosterProvider::SetGlueLine(double width, const CColorValue& color, std::uint32_t style)
{
    glue_line_ = {std::max(0.0, width), color, style};
}

void CPosterProvider::SetCutLine(double width, const CColorValue& color, std::uint32_t style)
{
    cut_line_ = {std::max(0.0, width), color, style};
}

void CPosterProvider::SetNumLabel(double height, const CColorValue& color, std::u16string_view family,
                                  std::uint32_t weight, bool italic, std::uint32_t stretch)
{
    constexpr std::uint32_t usual_weight = 400, usual_stretch = 5;
    // Starts from the usual values and takes over only what is in range, so a wrong height, weight
    // or stretch is replaced, not refused: a weight of 50 gives 400.
    label_ = {1, color, std::u16string(family), usual_weight, italic, usual_stretch};
    if (family.empty()) return;
    if (height > 1) label_.height = height;
    if (weight >= 100 && weight <= 1000) label_.weight = weight;
    if (stretch >= 1 && stretch <= 10) label_.stretch = stretch;
}

void CPosterProvider::VisitSettings(CSettings& settings)
{
    settings.Visit(u"PageIndex", page_);
    settings.Visit(u"PageScale", scale_);
    settings.Visit(u"PageHA", horizontal_);
    settings.Visit(u"PageVA", vertical_);
    settings.Visit(u"PagePadding", padding_);
    // Files have this name.
    settings.VisitSheet(u"ShitSize", size_, margins_);
    settings.Visit(u"SheetAR", rotates_);
    settings.Visit(u"GlueZoneWidth", glue_width_);
    settings.Visit(u"GlueZoneColor", glue_color_);
    settings.Visit(u"GlueZoneCropImg", crops_);
    settings.Visit(u"GlueLineWidth", glue_line_.width);
    settings.Visit(u"GlueLineColor", glue_line_.color);
    settings.Visit(u"GlueLineStyle", glue_line_.style);
    settings.Visit(u"CutLineWidth", cut_line_.width);
    settings.Visit(u"CutLineColor", cut_line_.color);
    settings.Visit(u"CutLineStyle", cut_line_.style);
    settings.Visit(u"NumLabelHeight", label_.height);
    settings.Visit(u"NumLabelColor", label_.color);
    settings.Visit(u"NumLabelFamily", label_.family);
    settings.Visit(u"NumLabelWeight", label_.weight);
    settings.Visit(u"NumLabelStretch", label_.stretch);
    settings.Visit(u"NumLabelItalic", label_.is_italic);
    if (!settings.IsLoading()) return;
    // Loading wrote straight into the fields, past the setters, so their rules are applied here. A
    // scale that the file lacks was read as 0 and makes SetPage throw.
    CheckSheet(size_, margins_);
    SetPage(page_, scale_, horizontal_, vertical_);
    for (double* width : {&glue_width_, &glue_line_.width, &cut_line_.width}) *width = std::max(0.0, *width);
    // SetNumLabel gets the family as a view and still reads it after it has overwritten label_.
    // The copy keeps that text alive.
    const Label label = label_;
    SetNumLabel(label.height, label.color, label.family, label.weight, label.is_italic, label.stretch);
}

// Neighbours overlap by the glue, so the sheets cover count * step + glue. With 500 printable and
// 20 of glue the step is 480: a poster of 1000 gives 979 / 480, rounded up to 3 sheets, while one
// of 981 gives exactly 2.
CPosterProvider::Axis CPosterProvider::Divide(double poster, double printable, double glue)
{
    const double step = printable - glue;
    if (!(step >= 1)) ThrowError(Error::InvalidParam);
    // Nobody misses less than a point at the edge, and nobody wants a sheet for it.
    const double count = std::max(1.0, std::ceil((poster - glue - 1) / step));
    // Checked while it is still a double, since converting one that is too large for the integer
    // is undefined.
    CheckSheetCount(count, 0);
    return {poster, printable, glue, std::uint32_t(count)};
}

CPosterProvider::Tiling CPosterProvider::GetTiling(const CSourcePages& source) const
{
    constexpr double smallest_poster = 100;
    if (page_ >= source.GetCount()) ThrowError(Error::InvalidUse);
    const qv_size page = source.GetSize(page_);
    const double width = page.width * scale_ + padding_.left + padding_.right;
    const double height = page.height * scale_ + padding_.top + padding_.bottom;
    if (!(width > smallest_poster) || !(height > smallest_poster)) ThrowError(Error::InvalidUse);

    const double room_x = size_.width - margins_.left - margins_.right;
    const double room_y = size_.height - margins_.top - margins_.bottom;
    Tiling tiling{
        size_, {margins_.left, margins_.top}, Divide(width, room_x, glue_width_), Divide(height, room_y, glue_width_)};
    if (rotates_ && !IsNearZero(room_x - room_y)) {
        // A clockwise turn brings the bottom margin to the left and the left one to the top. The
        // turned sheet wins only with strictly fewer sheets: a poster of 800 by 500 without glue
        // needs two with room for 500 by 800, but one when turned.
        const Tiling turned{{size_.height, size_.width},
                            {margins_.bottom, margins_.left},
                            Divide(width, room_y, glue_width_),
                            Divide(height, room_x, glue_width_)};
        const auto count = [](const Tiling& one) { return std::uint64_t(one.x.count) * one.y.count; };
        if (count(turned) < count(tiling)) tiling = turned;
    }
    // Three sheets with 500 printable and 20 of glue cover 1460, so a poster of 1000 leaves 460:
    // centred, 230 go to either end. The space would be negative where Divide dropped the last
    // point, hence the lower bound of 0. An unknown alignment leaves both ends at 0.
    const auto share = [](Axis& axis, Alignment alignment) {
        const double free_space =
            std::max(0.0, (axis.printable - axis.glue) * (axis.count - 1) + axis.printable - axis.poster);
        axis.before = alignment == Alignment::Center ? free_space / 2 : alignment == Alignment::End ? free_space : 0;
        const bool is_known = alignment >= Alignment::Start && alignment <= Alignment::End;
        axis.after = is_known ? free_space - axis.before : 0;
    };
    share(tiling.x, horizontal_);
    share(tiling.y, vertical_);
    return tiling;
}

std::uint32_t CPosterProvider::GetColumnCount()
{
    return GetTiling(CSourcePages(GetDocument().GetSourceViewable())).x.count;
}

std::uint32_t CPosterProvider::GetRowCount()
{
    return GetTiling(CSourcePages(GetDocument().GetSourceViewable())).y.count;
}

// Follows the poster from its start. For that centred poster of 1000 with cropping, the strips
// start at 0, 250 and 730 and are 250, 480 and 270 long, which ends at 1000 again.
std::vector<CPosterProvider::Part> CPosterProvider::GetParts(const Axis& axis, double corner, bool crops)
{
    std::vector<Part> parts;
    double source = 0;
    for (std::uint32_t index = 0; index < axis.count; ++index) {
        const bool is_last = index + 1 == axis.count;
        const double before = index == 0 ? axis.before : 0;
        const double visible = axis.printable - before - (is_last ? axis.after : 0);
        // With cropping the shared strip is taken off the length and left for the neighbour, which
        // shows it. Without cropping the length keeps it, both sheets show it, and DrawMarks finds
        // no zone to mark.
        const double glue = !is_last && crops && axis.glue > Least ? axis.glue : 0;
        parts.push_back({corner + before, source, visible - glue, glue});
        source += visible - axis.glue;
    }
    return parts;
}

Sheets CPosterProvider::MakeSheets(const CSourcePages& source)
{
    const Tiling tiling = GetTiling(source);
    // Multiplied as doubles, because the product of two 32-bit counts could wrap before it is
    // checked.
    CheckSheetCount(double(tiling.x.count) * tiling.y.count, source.GetCount());
    const std::vector<Part> columns = GetParts(tiling.x, tiling.corner.x, crops_);
    const double scale = scale_ * source.GetScale();
    Sheets sheets;
    for (const Part& y : GetParts(tiling.y, tiling.corner.y, crops_))
        for (const Part& x : columns) {
            const ISmartPtr<CPage>& sheet = sheets.emplace_back(MakeSheet(tiling.sheet));
            // Moves the page back by what earlier sheets have shown. The place on the sheet isn't
            // part of the matrix but goes in with the rectangle.
            const qv_matrix matrix = qv_matrix::Translation(padding_.left - x.source, padding_.top - y.source);
            PlacePage(*sheet, page_, scale, matrix, {x.start, y.start, x.length, y.length});
            sheet->SetDecoOver(DrawMarks(x, y));
        }
    return sheets;
}

/// Where the sheet is cut, and where the next one is glued on.
DecoPtr CPosterProvider::DrawMarks(const Part& x, const Part& y) const
{
    const DecoPtr decoration = GetDocument().CreateDecoElement();
    const ISmartPtr<Content::IRichContent> content = decoration->GetContent();
    const auto add = [&](Content::IPath& path) -> Content::IRichVector& {
        Content::IRichCollection& objects = content->GetObjects();
        auto& object =
            dynamic_cast<Content::IRichVector&>(objects.CreateObject(objects.GetCount(), Content::ObjectType::Vector));
        object.SetPath(path);
        return object;
    };
    const auto fill = [&](const qv_rect& rect) {
        Content::IPath& path = content->CreatePath();
        path.AddRectangle(rect, false, true);
        add(path).SetFillBrush(&content->CreateSolidBrush(glue_color_));
    };
    const auto stroke = [&](Content::IPath& path, const Line& line) {
        Content::IRichVector& object = add(path);
        object.SetPen(&content->CreatePen(line.width));
        object.SetStrokeBrush(&content->CreateSolidBrush(line.color));
    };
    const auto is_shown = [](const Line& line) {
        return line.color.GetKind() != ColorKind::None && line.width > Least;
    };
    const double width = x.length + x.glue, height = y.length + y.glue;
    const double right = x.start + x.length, bottom = y.start + y.length;
    if (glue_color_.GetKind() != ColorKind::None) {
        // Either strip includes the corner where both meet, so a sheet with a neighbour on one
        // side only is still marked over its whole edge.
        if (y.glue > 0) fill({x.start, bottom, width, y.glue});
        if (x.glue > 0) fill({right, y.start, x.glue, height});
    }
    if (is_shown(glue_line_)) {
        // The line lies inside the glue zone and touches the picture without covering it: 2 wide
        // at an edge of 500, it is centred on 501 and reaches from 500 to 502.
        const double half = glue_line_.width / 2;
        const auto draw = [&](const qv_point& from, const qv_point& to) {
            Content::IPath& path = content->CreatePath();
            path.AddLine(from, to);
            stroke(path, glue_line_);
        };
        if (y.glue > 0) draw({x.start, bottom + half}, {x.start + width, bottom + half});
        if (x.glue > 0) draw({right + half, y.start}, {right + half, y.start + height});
    }
    if (is_shown(cut_line_)) {
        // Grown by half the line's width on all four sides, so that its inner edge, not its
        // middle, falls on the border of picture and glue zone.
        const double half = cut_line_.width / 2;
        Content::IPath& path = content->CreatePath();
        path.AddRectangle({x.start - half, y.start - half, width + 2 * half, height + 2 * half}, true, false);
        stroke(path, cut_line_);
    }
    return decoration;
}

} // namespace QV::Layout
