#include "fonts/objects/GlyphMetrics.h"

#include "fonts/FontTables.h"
#include "fonts/encodings/CompositeFontEncoding.h"
#include "fonts/encodings/SimpleFontEncoding.h"
#include "pdf/content/interpreter/TextCodes.h"

#include <limits>

namespace QV::PDF {

CGlyphMetrics::CGlyphMetrics(CFont& font)
{
    double ascent = 0, descent = 0;
    const auto* standard = font.IsComposite() ? nullptr : FontTables::FindStandardFontMetrics(font.GetBaseFont());
    if (standard) ascent = standard->ascent, descent = standard->descent;
    if (const IDictionary* descriptor = font.GetDescriptor()) {
        if (const INumeric* value = descriptor->GetNumeric("Descent")) descent = -std::fabs(value->GetValue()) / 1000;
        if (const INumeric* value = descriptor->GetNumeric("Ascent")) ascent = value->GetValue() / 1000;
        if (ascent == 0) ascent = descent + 1;
    }
    const ISmartPtr<IFontFile> program = font.GetFontProgram(Substitutes::Refused);
    const FontKind kind = program ? program->GetFontKind() : FontKind::Unknown;
    if (kind == FontKind::TrueType || kind == FontKind::OpenTypeCFF) {
        ascent = program->GetAscent();
        descent = -std::fabs(program->GetDescent());
    }
    if (ascent - descent > 0.1) descent_ratio_ = descent / (ascent - descent);
}

CSimpleGlyphMetrics::CSimpleGlyphMetrics(CFont& font) : CGlyphMetrics(font)
{
    UseDefaults(font);
    ReadWidths(font.GetObject());
    const bool has_content = font.GetFontType() == FontType::Type3;
    const double scale = has_content ? Content::GetGlyphUnits(font.GetObject()).a : 0.001;
    for (double& width : widths_) width *= scale;
}

void CSimpleGlyphMetrics::UseDefaults(CFont& font)
{
    const IDictionary* descriptor = font.GetDescriptor();
    const double missing = descriptor ? descriptor->GetNumber("MissingWidth", 0) : 0;
    widths_.fill(missing);
    if (const auto* standard = FontTables::FindStandardFontMetrics(font.GetBaseFont())) {
        UseStandardWidths(font, *standard, missing);
        return;
    }
    if (font.GetObject().GetArray("Widths") || font.GetFontType() == FontType::Type3) return;
    // A font that tells nothing would pile its letters up: those of the face that stands in for it count then.
    const Substitutes substitutes = missing == 0 ? Substitutes::Allowed : Substitutes::Refused;
    if (const ISmartPtr<IFontFile> program = font.GetFontProgram(substitutes))
        for (std::uint32_t code = 0; code < 256; ++code)
            widths_[code] = program->GetAdvanceWidth(font.GetEncoding().GetGlyphIndex(code)) * 1000;
}

// As wide as what is drawn, or letters pile up: names that the list lacks may stand for glyphs that it has, and where
// nothing is drawn, these fonts leave a space.
void CSimpleGlyphMetrics::UseStandardWidths(CFont& font, const FontTables::StandardFontMetrics& standard,
                                            double missing)
{
    const bool has_widths = font.GetObject().GetArray("Widths");
    const double space = has_widths || missing != 0 ? missing : standard.GetWidth("space", 0);
    auto& encoding = static_cast<CSimpleFontEncoding&>(font.GetEncoding());
    for (std::uint32_t code = 0; code < 256; ++code) {
        const std::string_view name = encoding.GetGlyphName(code);
        widths_[code] = standard.GetWidth(name, -1);
        if (widths_[code] >= 0) continue;
        widths_[code] = space;
        if (has_widths || name.empty() || name == ".notdef") continue;
        const std::uint16_t glyph = encoding.GetGlyphIndex(code);
        const ISmartPtr<IFontFile> program = glyph ? font.GetFontProgram(Substitutes::Allowed) : nullptr;
        if (program) widths_[code] = program->GetAdvanceWidth(glyph) * 1000;
    }
}

void CSimpleGlyphMetrics::ReadWidths(const IDictionary& font)
{
    const IArray* widths = font.GetArray("Widths");
    const INumeric* last_code = font.GetNumeric("LastChar");
    const double first = font.GetNumber("FirstChar", 0);
    if (!widths || !last_code || !(first >= 0 && first < 256)) return;
    const std::uint32_t begin = std::uint32_t(first);
    for (std::uint32_t index = 0; index < widths->GetCount(); ++index) {
        const std::uint32_t code = begin + index;
        if (code > 255 || std::int32_t(code) > last_code->GetInteger()) return;
        if (const INumeric* width = widths->GetNumeric(index)) widths_[code] = width->GetValue();
    }
}

double CSimpleGlyphMetrics::GetAverageWidth() const
{
    double sum = 0;
    int count = 0;
    for (const double width : widths_)
        if (width > 0.001) sum += width, ++count;
    return count ? sum / count : 0;
}

void CCompositeGlyphMetrics::CValues::Set(std::uint16_t cid, double value)
{
    if (cid >= values_.size()) values_.resize(cid + 1u, std::numeric_limits<double>::quiet_NaN());
    values_[cid] = value;
}

double CCompositeGlyphMetrics::CValues::Get(std::uint16_t cid, double otherwise) const
{
    return cid < values_.size() && !std::isnan(values_[cid]) ? values_[cid] : otherwise;
}

CCompositeGlyphMetrics::CCompositeGlyphMetrics(CFont& font)
    : CGlyphMetrics(font),
      encoding_(static_cast<CCompositeFontEncoding*>(&font.GetEncoding())),
      is_vertical_(encoding_->IsVertical()),
      budget_(FontLimits::Widths)
{
    const IDictionary* descendant = font.GetDescendantFont();
    if (!descendant) return;
    default_width_ = descendant->GetNumber("DW", 1000) / 1000;
    if (const IArray* list = descendant->GetArray("W")) ReadWidths(*list);
    if (!is_vertical_) return;
    if (const IArray* defaults = descendant->GetArray("DW2"); defaults && defaults->GetCount() >= 2) {
        if (const INumeric* value = defaults->GetNumeric(0)) default_origin_ = value->GetValue() / 1000;
        if (const INumeric* value = defaults->GetNumeric(1)) default_advance_ = value->GetValue() / 1000;
    }
    if (const IArray* list = descendant->GetArray("W2")) ReadVerticalWidths(*list);
}

// "first last width", or "first [width width ...]".
void CCompositeGlyphMetrics::ReadWidths(const IArray& list)
{
    for (std::uint32_t index = 0; index + 1 < list.GetCount();) {
        const INumeric* first = list.GetNumeric(index);
        if (!first) return;
        const std::uint16_t cid = std::uint16_t(first->GetInteger());
        if (const IArray* widths = list.GetArray(index + 1)) {
            for (std::uint32_t i = 0; i < widths->GetCount() && budget_.TryTake(); ++i)
                if (const INumeric* width = widths->GetNumeric(i))
                    widths_.Set(std::uint16_t(cid + i), width->GetValue() / 1000);
            index += 2;
            continue;
        }
        const INumeric* last = list.GetNumeric(index + 1);
        if (!last || index + 2 >= list.GetCount()) return;
        if (const INumeric* width = list.GetNumeric(index + 2))
            for (std::uint32_t c = cid; c <= std::uint16_t(last->GetInteger()) && budget_.TryTake(); ++c)
                widths_.Set(std::uint16_t(c), width->GetValue() / 1000);
        index += 3;
    }
}

// As the list above, with three numbers in place of each width: advance, and the origin from the horizontal one.
void CCompositeGlyphMetrics::ReadVerticalWidths(const IArray& list)
{
    const auto set = [this](std::uint16_t cid, const INumeric* advance, const INumeric* x, const INumeric* y) {
        if (advance) advances_.Set(cid, advance->GetValue() / 1000);
        origins_x_.Set(cid, x ? x->GetValue() / 1000 : 0);
        origins_y_.Set(cid, y ? y->GetValue() / 1000 : 0);
    };
    const auto get = [](const IArray& array, std::uint32_t index) {
        return index < array.GetCount() ? array.GetNumeric(index) : nullptr;
    };
    for (std::uint32_t index = 0; index + 1 < list.GetCount();) {
        const INumeric* first = list.GetNumeric(index);
        if (!first) return;
        const std::uint16_t cid = std::uint16_t(first->GetInteger());
        if (const IArray* values = list.GetArray(index + 1)) {
            for (std::uint32_t i = 0; i < values->GetCount() && budget_.TryTake(); i += 3)
                set(std::uint16_t(cid + i / 3), get(*values, i), get(*values, i + 1), get(*values, i + 2));
            index += 2;
            continue;
        }
        const INumeric* last = list.GetNumeric(index + 1);
        if (!last || index + 4 >= list.GetCount()) return;
        const INumeric *advance = get(list, index + 2), *x = get(list, index + 3), *y = get(list, index + 4);
        if (advance && x && y)
            for (std::uint32_t c = cid; c <= std::uint16_t(last->GetInteger()) && budget_.TryTake(); ++c)
                set(std::uint16_t(c), advance, x, y);
        index += 5;
    }
}

double CCompositeGlyphMetrics::GetWidth(std::uint32_t code) const
{
    const std::uint16_t cid = encoding_->CodeToCID(code);
    return is_vertical_ ? advances_.Get(cid, default_advance_) : widths_.Get(cid, default_width_);
}

qv_point CCompositeGlyphMetrics::GetVerticalMetrics(std::uint32_t code) const
{
    const std::uint16_t cid = encoding_->CodeToCID(code);
    const double middle = widths_.Get(cid, default_width_) / 2;
    return {origins_x_.Get(cid, middle), origins_y_.Get(cid, default_origin_)};
}

// Of the first 128 widths that the font lists: enough to tell a wide font from a narrow one. The default is often that
// of glyphs which a cut font doesn't hold.
double CCompositeGlyphMetrics::GetAverageWidth() const
{
    if (average_width_) return *average_width_;
    const CValues& widths = is_vertical_ ? advances_ : widths_;
    const double otherwise = is_vertical_ ? default_advance_ : default_width_;
    double sum = 0;
    int count = 0;
    for (std::uint32_t cid = 0; cid < widths.GetSize() && count < 128; ++cid)
        if (const double width = widths.Get(std::uint16_t(cid), 0); width > 0.001) sum += width, ++count;
    average_width_ = count ? sum / count : std::max(otherwise, 0.0);
    return *average_width_;
}

} // namespace QV::PDF
