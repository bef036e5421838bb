#include "import/metafile/DeviceContext.h"

#include "import/metafile/Dib.h"
#include "import/metafile/Limits.h"

#include <bit>

namespace QV::GDI {

using Drawing::GeometryBuilder;

namespace {

constexpr std::uint32_t StockObject = 0x80000000;
constexpr double ClipTolerance = 0.1;

std::uint32_t GetWord(const CRecordData& record, std::uint64_t offset = 8)
{
    return record.Get<std::uint32_t>(offset);
}

qv_rect GetCorners(const CRecordData& record)
{
    return {record.GetPoint<std::int32_t>(8), record.GetPoint<std::int32_t>(16)};
}

} // namespace

#define STATE(expression)                                                                                              \
    []([[maybe_unused]] CDeviceContext& dc, [[maybe_unused]] const CRecordData& record) { expression; }
const Metafile::SHandler<CDeviceContext> CDeviceContext::handlers[] = {
    /* SetWindowExtEx */ {9, 16, STATE(dc.SetExtent(record, dc.state_.window_extent))},
    /* SetWindowOrgEx */ {10, 16, STATE(dc.state_.window_origin = record.GetPoint<std::int32_t>(8))},
    /* SetViewportExtEx */ {11, 16, STATE(dc.SetExtent(record, dc.state_.viewport_extent))},
    /* SetViewportOrgEx */ {12, 16, STATE(dc.state_.viewport_origin = record.GetPoint<std::int32_t>(8))},
    /* SetBrushOrgEx */ {13, 16, STATE(dc.state_.brush_origin = record.GetPoint<std::int32_t>(8))},
    /* SetMapperFlags */ {16, 12, STATE()},
    /* SetMapMode */ {17, 12, STATE(dc.OnSetMapMode(record))},
    /* SetBkMode */ {18, 12, STATE(dc.state_.is_opaque = GetWord(record) == 2)},
    /* SetPolyFillMode */ {19, 12, STATE(dc.state_.is_even_odd = GetWord(record) == 1)},
    /* SetROP2 */ {20, 12, STATE(dc.state_.mix = GetWord(record))},
    /* SetStretchBltMode */ {21, 12, STATE()},
    /* SetTextAlign */ {22, 12, STATE(dc.state_.text_align = GetWord(record))},
    /* SetTextColor */ {24, 12, STATE(dc.state_.text_color = GetWord(record))},
    /* SetBkColor */ {25, 12, STATE(dc.state_.background = GetWord(record))},
    /* OffsetClipRgn */ {26, 16, STATE(dc.OnOffsetClipRegion(record))},
    /* SetMetaRgn */ {28, 0, STATE(dc.OnSetMetaRegion())},
    /* ExcludeClipRect */ {29, 24, STATE(dc.ClipRectangle(record, CArea::Mode::Exclude))},
    /* IntersectClipRect */ {30, 24, STATE(dc.ClipRectangle(record, CArea::Mode::Intersect))},
    /* ScaleViewportExtEx */ {31, 24, STATE(dc.ScaleExtent(record, dc.state_.viewport_extent))},
    /* ScaleWindowExtEx */ {32, 24, STATE(dc.ScaleExtent(record, dc.state_.window_extent))},
    /* SaveDC */ {33, 0, STATE(dc.OnSaveDC())},
    /* RestoreDC */ {34, 12, STATE(dc.OnRestoreDC(record))},
    /* SetWorldTransform */ {35, 32, STATE(dc.state_.world = ReadMatrix(record, 8))},
    /* ModifyWorldTransform */ {36, 36, STATE(dc.OnModifyWorldTransform(record))},
    /* SelectObject */ {37, 12, STATE(dc.OnSelectObject(record))},
    /* CreatePen */ {38, 28, STATE(dc.OnCreatePen(record))},
    /* CreateBrushIndirect */ {39, 24, STATE(dc.OnCreateBrushIndirect(record))},
    /* DeleteObject */ {40, 12, STATE(dc.objects_.erase(GetWord(record)))},
    /* SelectPalette */ {48, 12, STATE(dc.OnSelectObject(record))},
    /* CreatePalette */ {49, 16, STATE(dc.OnCreatePalette(record))},
    /* SetArcDirection */ {57, 12, STATE(dc.arc_direction_ = GetWord(record))},
    /* SetMiterLimit */ {58, 12, STATE(dc.OnSetMiterLimit(record))},
    /* BeginPath */ {59, 0, STATE(dc.OnBeginPath())},
    /* EndPath */ {60, 0, STATE(dc.OnEndPath())},
    /* CloseFigure */ {61, 0, STATE(dc.OnCloseFigure())},
    /* FlattenPath */ {65, 0, STATE()},
    /* WidenPath */ {66, 0, STATE()},
    /* SelectClipPath */ {67, 12, STATE(dc.OnSelectClipPath(record))},
    /* AbortPath */ {68, 0, STATE(dc.OnAbortPath())},
    /* ExtSelectClipRgn */ {75, 16, STATE(dc.OnExtSelectClipRegion(record))},
    /* ExtCreateFontIndirectW */ {82, 104, STATE(dc.OnExtCreateFontIndirect(record))},
    /* CreateMonoBrush */ {93, 32, STATE(dc.OnCreatePatternBrush(record, true))},
    /* CreateDIBPatternBrushPt */ {94, 32, STATE(dc.OnCreatePatternBrush(record, false))},
    /* ExtCreatePen */ {95, 52, STATE(dc.OnExtCreatePen(record))},
    /* SetLayout */ {115, 12, STATE(dc.is_mirrored_ = GetWord(record) & 1)},
    /* SetTextJustification */ {120, 16, STATE()},
};
#undef STATE

bool CDeviceContext::IsStateRecord(std::uint32_t type)
{
    return Metafile::FindHandler<CDeviceContext>(handlers, type);
}

bool CDeviceContext::Handle(const SRecord& record)
{
    return Metafile::HandleRecord<CDeviceContext>(handlers, *this, record.type, record.data);
}

// Objects

void CDeviceContext::StoreObject(const CRecordData& record, Object object)
{
    const std::uint32_t handle = GetWord(record);
    if (handle && !(handle & StockObject)) objects_[handle] = std::move(object);
}

void CDeviceContext::OnCreatePen(const CRecordData& record)
{
    CPen pen;
    pen.style = GetWord(record, 12) | CPen::Geometric;
    pen.width = std::uint32_t(std::abs(std::int64_t(record.Get<std::int32_t>(16))));
    pen.brush.color = GetWord(record, 24);
    StoreObject(record, pen);
}

void CDeviceContext::OnExtCreatePen(const CRecordData& record)
{
    CPen pen;
    pen.style = GetWord(record, 28);
    pen.width = GetWord(record, 32);
    pen.brush = {GetWord(record, 36), GetWord(record, 40), GetWord(record, 44), nullptr, false};
    pen.brush.pattern = DecodeDib(ReadDib(record, 12, SDib::Colors), state_.palette, false, pixels_).bitmap;
    if (const std::uint32_t count = GetWord(record, 48)) {
        record.Require(52, count, 4);
        std::vector<std::uint32_t> dashes;
        for (std::uint32_t index = 0; index < count; ++index) dashes.push_back(GetWord(record, 52 + 4ull * index));
        pen.dashes = std::make_shared<const std::vector<std::uint32_t>>(std::move(dashes));
    }
    StoreObject(record, pen);
}

void CDeviceContext::OnCreateBrushIndirect(const CRecordData& record)
{
    StoreObject(record, CBrush{GetWord(record, 12), GetWord(record, 16), GetWord(record, 20), nullptr, false});
}

void CDeviceContext::OnCreatePatternBrush(const CRecordData& record, bool is_monochrome)
{
    const SDib dib = ReadDib(record, 16, GetWord(record, 12));
    StoreObject(record,
                CBrush{CBrush::Pattern, 0, 0, DecodeDib(dib, state_.palette, false, pixels_).bitmap, is_monochrome});
}

void CDeviceContext::OnCreatePalette(const CRecordData& record)
{
    const auto count = record.Get<std::uint16_t>(14);
    record.Require(16, count, 4);
    std::vector<ColorRef> colors;
    for (std::uint32_t index = 0; index < count; ++index) colors.push_back(GetWord(record, 16 + 4ull * index));
    StoreObject(record, std::make_shared<const std::vector<ColorRef>>(std::move(colors)));
}

void CDeviceContext::OnExtCreateFontIndirect(const CRecordData& record)
{
    CFont font;
    font.height = record.Get<std::int32_t>(12);
    font.width = record.Get<std::int32_t>(16);
    font.escapement = record.Get<std::int32_t>(20);
    font.weight = GetWord(record, 28);
    font.is_italic = record.Get<std::uint8_t>(32);
    font.is_underlined = record.Get<std::uint8_t>(33);
    font.is_struck_out = record.Get<std::uint8_t>(34);
    font.character_set = record.Get<std::uint8_t>(35);
    font.face.clear();
    for (std::uint64_t index = 0; index < 32; ++index) {
        const auto unit = record.Get<char16_t>(40 + 2 * index);
        if (!unit) break;
        font.face += unit;
    }
    if (font.face.starts_with(u'@')) {
        font.is_vertical = true;
        font.face.erase(0, 1);
    }
    StoreObject(record, font);
}

static std::optional<CBrush> GetStockBrush(std::uint32_t index)
{
    constexpr ColorRef greys[] = {0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0};
    if (index < std::size(greys)) return CBrush{CBrush::Solid, greys[index], 0, nullptr, false};
    if (index == 5) return CBrush{CBrush::Null, 0, 0, nullptr, false};
    return std::nullopt;
}

void CDeviceContext::SelectStockObject(std::uint32_t index)
{
    constexpr std::uint32_t white_pen = 6, black_pen = 7, null_pen = 8;
    if (const std::optional<CBrush> brush = GetStockBrush(index)) state_.brush = *brush;
    if (index == white_pen || index == black_pen) state_.pen = {};
    if (index == white_pen) state_.pen.brush.color = White;
    if (index == null_pen) state_.pen.style = CPen::Null;
}

void CDeviceContext::OnSelectObject(const CRecordData& record)
{
    const std::uint32_t handle = GetWord(record);
    if (handle & StockObject) return SelectStockObject(handle & ~StockObject);
    const auto found = objects_.find(handle);
    if (found == objects_.end()) return;
    const Object& object = found->second;
    if (const auto* brush = std::get_if<CBrush>(&object)) state_.brush = *brush;
    if (const auto* pen = std::get_if<CPen>(&object)) state_.pen = *pen;
    if (const auto* font = std::get_if<CFont>(&object)) state_.font = *font;
    if (const auto* palette = std::get_if<PalettePtr>(&object)) state_.palette = *palette;
}

std::optional<CBrush> CDeviceContext::FindBrush(std::uint32_t handle) const
{
    if (handle & StockObject) return GetStockBrush(handle & ~StockObject);
    const auto found = objects_.find(handle);
    const auto* brush = found != objects_.end() ? std::get_if<CBrush>(&found->second) : nullptr;
    return brush ? std::optional(*brush) : std::nullopt;
}

ColorRef CDeviceContext::FindColor(ColorRef color) const
{
    const std::uint32_t number = color & 0xFFFFFF;
    const bool is_number = color >> 24 == 1 && state_.palette && number < state_.palette->size();
    return is_number ? (*state_.palette)[number] : color;
}

// Units

qv_matrix CDeviceContext::GetLogicalToDevice() const
{
    constexpr std::uint32_t isotropic = 7;
    double x = state_.viewport_extent.x / state_.window_extent.x;
    double y = state_.viewport_extent.y / state_.window_extent.y;
    if (state_.map_mode == isotropic) {
        const double smaller = std::min(std::fabs(x), std::fabs(y));
        x = std::copysign(smaller, x);
        y = std::copysign(smaller, y);
    }
    const qv_matrix mapping(x, 0, 0, y, state_.viewport_origin.x - state_.window_origin.x * x,
                            state_.viewport_origin.y - state_.window_origin.y * y);
    const qv_matrix matrix = state_.world * mapping;
    return is_mirrored_ ? matrix * qv_matrix(-1, 0, 0, 1, device_.size.width, 0) : matrix;
}

void CDeviceContext::OnSetMapMode(const CRecordData& record)
{
    // Units an inch. The first one is pixels, those behind the last choose their extents.
    constexpr double units[] = {254, 2540, 100, 1000, 1440};
    state_.map_mode = GetWord(record);
    const qv_size& size = device_.size;
    if (state_.map_mode == 1) state_.window_extent = state_.viewport_extent = {1, 1};
    if (state_.map_mode < 2 || state_.map_mode > 6) return;
    const double unit = units[state_.map_mode - 2];
    state_.window_extent = {std::trunc(size.width / device_.resolution.x * unit),
                            std::trunc(size.height / device_.resolution.y * unit)};
    state_.viewport_extent = {std::trunc(size.width), -std::trunc(size.height)};
}

static bool HasOwnExtents(std::uint32_t map_mode)
{
    return map_mode < 1 || map_mode > 6;
}

void CDeviceContext::SetExtent(const CRecordData& record, qv_point& extent)
{
    if (HasOwnExtents(state_.map_mode)) extent = record.GetPoint<std::int32_t>(8);
}

void CDeviceContext::ScaleExtent(const CRecordData& record, qv_point& extent)
{
    if (!HasOwnExtents(state_.map_mode)) return;
    const auto scale = [&](double& value, std::uint64_t offset) {
        const auto numerator = record.Get<std::int32_t>(offset), denominator = record.Get<std::int32_t>(offset + 4);
        if (denominator) value = std::trunc(value * numerator / denominator);
    };
    scale(extent.x, 8);
    scale(extent.y, 16);
}

void CDeviceContext::OnModifyWorldTransform(const CRecordData& record)
{
    const qv_matrix matrix = ReadMatrix(record, 8);
    switch (GetWord(record, 32)) {
    case 1: state_.world = {}; break;
    case 2: state_.world = matrix * state_.world; break;
    case 3: state_.world = state_.world * matrix; break;
    case 4: state_.world = matrix; break;
    }
}

void CDeviceContext::OnSetMiterLimit(const CRecordData& record)
{
    // Said to be a float, but programs write an integer.
    constexpr std::uint32_t least_float = 0x00800000;
    const std::uint32_t bits = GetWord(record);
    const float limit = bits < least_float ? float(bits) : std::bit_cast<float>(bits);
    state_.miter_limit = limit >= 1 && std::isfinite(limit) ? limit : 10;
}

void CDeviceContext::OnSaveDC()
{
    if (saved_.size() >= Metafile::Limits::SavedStates) ThrowError(Error::InvalidFormat);
    saved_.push_back(state_);
}

void CDeviceContext::OnRestoreDC(const CRecordData& record)
{
    // Below zero they count from the last one.
    std::int64_t number = record.Get<std::int32_t>(8);
    if (number < 0) number += std::int64_t(saved_.size()) + 1;
    if (number < 1 || number > std::int64_t(saved_.size())) return;
    state_ = saved_[std::size_t(number - 1)];
    saved_.resize(std::size_t(number - 1));
}

// Clips

void CDeviceContext::CombineClip(const CArea& area, std::uint32_t region_mode)
{
    constexpr std::uint32_t copy = 5;
    constexpr CArea::Mode modes[] = {CArea::Mode::Intersect, CArea::Mode::Union, CArea::Mode::ExclusiveOr,
                                     CArea::Mode::Exclude};
    if (region_mode == copy)
        state_.clip = area;
    else if (region_mode >= 1 && region_mode < copy)
        state_.clip = CArea::Combine(state_.clip, area, modes[region_mode - 1], points_, ClipTolerance);
}

void CDeviceContext::ClipRectangle(const CRecordData& record, CArea::Mode mode)
{
    const auto shape = Drawing::Geometry::CreateRectangle(GetCorners(record))->Transformed(GetLogicalToDevice());
    state_.clip = CArea::Combine(state_.clip, CArea(shape), mode, points_, ClipTolerance);
}

Drawing::GeometryPtr CDeviceContext::ReadRegion(const CRecordData& record, std::uint64_t offset) const
{
    constexpr std::uint32_t header_size = 32;
    const std::uint32_t count = GetWord(record, offset + 8);
    record.Require(offset + header_size, count, 16);
    GeometryBuilder builder;
    for (std::uint64_t index = 0; index < count; ++index) {
        const std::uint64_t place = offset + header_size + 16 * index;
        builder.AddRectangle({record.GetPoint<std::int32_t>(place), record.GetPoint<std::int32_t>(place + 8)});
    }
    return builder.Finish();
}

void CDeviceContext::OnExtSelectClipRegion(const CRecordData& record)
{
    constexpr std::uint32_t least_with_region = 48;
    if (record.GetSize() < least_with_region) {
        state_.clip = {};
        return;
    }
    Drawing::GeometryPtr region = ReadRegion(record, 16);
    // Its rows have no gaps between them then.
    if (merges_regions_ && region->GetPath().verbs.size() > 5) {
        points_.Take(region->GetPath().points.size());
        region = Drawing::Combine(*region, *GeometryBuilder().Finish(), Drawing::CombineMode::Union, ClipTolerance);
    }
    CombineClip(CArea(region), GetWord(record, 12));
}

void CDeviceContext::OnOffsetClipRegion(const CRecordData& record)
{
    qv_point offset = record.GetPoint<std::int32_t>(8);
    GetLogicalToDevice().TransformVector(offset);
    state_.clip = state_.clip.Transformed(qv_matrix::Translation(offset.x, offset.y));
}

void CDeviceContext::OnSelectClipPath(const CRecordData& record)
{
    if (!path_) return;
    const auto rule = state_.is_even_odd ? Drawing::FillRule::EvenOdd : Drawing::FillRule::NonZero;
    CombineClip(CArea(path_->WithRule(rule)), GetWord(record));
}

void CDeviceContext::OnSetMetaRegion()
{
    state_.meta_region =
        CArea::Combine(state_.meta_region, state_.clip, CArea::Mode::Intersect, points_, ClipTolerance);
    state_.clip = {};
}

// Paths

void CDeviceContext::OnBeginPath()
{
    OnAbortPath();
    is_path_open_ = begins_figure_ = true;
}

void CDeviceContext::OnEndPath()
{
    if (std::exchange(is_path_open_, false)) path_ = std::exchange(open_path_, {}).Finish();
}

void CDeviceContext::OnAbortPath()
{
    open_path_ = {};
    path_ = nullptr;
    is_path_open_ = false;
}

void CDeviceContext::OnCloseFigure()
{
    if (!is_path_open_) return;
    open_path_.Close();
    begins_figure_ = true;
}

void CDeviceContext::MoveTo(const qv_point& position)
{
    position_ = position;
    begins_figure_ = true;
}

GeometryBuilder& CDeviceContext::GetOpenPath(bool from_position)
{
    if (from_position && begins_figure_) {
        const qv_point start = position_.Transformed(GetLogicalToDevice());
        open_path_.MoveTo(start.x, start.y);
    }
    begins_figure_ = !from_position;
    return open_path_;
}

} // namespace QV::GDI
