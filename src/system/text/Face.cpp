#include "system/text/Face.h"

#include "system/Module.h"
#include "system/TextModule.h"
#include "system/drawing/Shapes.h"

#include <cmath>

namespace QV::Text {

namespace {

const TextModule* GetModule()
{
    return OS::OpenModule<TextModule>();
}

void* OpenFace(const FontData& data, std::uint32_t index)
{
    return GetModule() ? GetModule()->open_face(data.bytes, index) : nullptr;
}

class PathSink final : public OutlineSink {
public:
    explicit PathSink(double units_per_em) : scale_(1 / units_per_em) {}

    void MoveTo(float x, float y) override { path_.MoveTo(x * scale_, y * scale_); }
    void LineTo(float x, float y) override { path_.LineTo(x * scale_, y * scale_); }
    void QuadraticTo(float x1, float y1, float x2, float y2) override
    {
        path_.QuadraticTo(x1 * scale_, y1 * scale_, x2 * scale_, y2 * scale_);
    }
    void CubicTo(float x1, float y1, float x2, float y2, float x3, float y3) override
    {
        path_.CubicTo(x1 * scale_, y1 * scale_, x2 * scale_, y2 * scale_, x3 * scale_, y3 * scale_);
    }
    void Close() override { path_.Close(); }

    Drawing::GeometryPtr Finish() { return path_.Finish(); }

private:
    double scale_;
    Drawing::GeometryBuilder path_;
};

/// A pen of this width goes round the letters: 1 % of the em to each side.
constexpr double BoldWidth = 0.02;

Drawing::GeometryPtr Embolden(const Drawing::Geometry& outline)
{
    constexpr double tolerance = 0.0005;
    Drawing::StrokeStyle pen;
    pen.join = Drawing::Join::Round;
    return Drawing::Combine(outline, *Drawing::Widen(outline, BoldWidth, pen, tolerance), Drawing::CombineMode::Union,
                            tolerance);
}

} // namespace

FacePtr Face::Create(FontData data, std::uint32_t index, std::uint32_t simulations)
{
    std::optional<CFaceTables> tables = CFaceTables::Read(data.bytes, index);
    void* handle = tables ? nullptr : OpenFace(data, index);
    if (!tables && !handle) return nullptr;
    return MakeRef<Face>(handle, std::move(tables), std::move(data), index, simulations);
}

Face::Face(void* handle, std::optional<CFaceTables> tables, FontData data, std::uint32_t index,
           std::uint32_t simulations)
    : handle_(handle),
      tables_(std::move(tables)),
      data_(std::move(data)),
      index_(index),
      simulations_(simulations),
      number_(Drawing::GetNextFontNumber()),
      metrics_(tables_ ? tables_->GetMetrics() : GetModule()->get_metrics(handle))
{}

Face::~Face()
{
    if (handle_) GetModule()->close_face(handle_);
}

void* Face::GetHandle() const
{
    std::call_once(is_opened_, [&] {
        if (!handle_) handle_ = OpenFace(data_, index_);
    });
    return handle_;
}

std::uint16_t Face::GetGlyph(char32_t character) const
{
    return tables_ ? tables_->GetGlyph(character) : GetModule()->get_glyph(handle_, character);
}

std::int32_t Face::GetAdvance(std::uint16_t glyph) const
{
    return tables_ ? tables_->GetAdvance(glyph) : GetModule()->get_advance(handle_, glyph);
}

GlyphMetrics Face::GetGlyphMetrics(std::uint16_t glyph) const
{
    return GetHandle() ? GetModule()->get_glyph_metrics(handle_, glyph)
                       : GlyphMetrics{.advance_width = GetAdvance(glyph)};
}

std::uint16_t Face::GetVerticalGlyph(std::uint16_t glyph) const
{
    return GetHandle() ? GetModule()->get_vertical_glyph(handle_, glyph) : glyph;
}

const Drawing::Geometry& Face::GetOutline(std::uint16_t glyph)
{
    const std::lock_guard lock(lock_);
    Drawing::GeometryPtr& outline = outlines_[glyph];
    if (outline) return *outline;
    PathSink sink(metrics_.units_per_em);
    if (GetHandle()) GetModule()->draw_outline(handle_, glyph, sink);
    outline = sink.Finish();
    if (simulations_ & SimulatedBold && !outline->IsEmpty()) outline = Embolden(*outline);
    return *outline;
}

char32_t Face::FindCharacter(std::uint16_t glyph)
{
    constexpr char32_t last = 0x1ffff;
    const std::lock_guard lock(lock_);
    if (characters_.empty())
        for (char32_t character = ' '; character <= last; ++character)
            characters_.try_emplace(GetGlyph(character), character);
    const auto found = characters_.find(glyph);
    return glyph && found != characters_.end() ? found->second : 0;
}

} // namespace QV::Text
