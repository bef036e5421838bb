// Leaving out the widths of what a document doesn't show.
#include "fonts/Font.h"
#include "fonts/embedding/FontEmbedder.h"
#include "fonts/encodings/CompositeFontEncoding.h"
#include "fonts/objects/FontBuilders.h"
#include "fonts/objects/GlyphMetrics.h"
#include "fonts/objects/LateFonts.h"
#include "fonts/objects/WidthList.h"
#include "pdf/core/objects/StreamData.h"

namespace QV::PDF {

bool CFont::WriteWidths(const GlyphSet* glyphs)
{
    if (!glyphs) return CFontEmbedder(GetService()).TrimFonts(&GetObject());
    // What new text needs has no others, and the builder goes by other numbers of glyphs than the file.
    if (builder_) return true;
    return IsComposite() ? TrimCompositeWidths(*glyphs) : TrimSimpleWidths(*glyphs);
}

void CFont::WriteSimpleWidths(std::uint32_t first, std::uint32_t last, const GlyphSet* glyphs)
{
    CObjectStorage& factory = GetFactory();
    IArray* widths = factory.MakeArray();
    for (std::uint32_t code = first; code <= last; ++code) {
        const bool is_used = !glyphs || glyphs->contains(GetEncoding().GetGlyphIndex(code));
        widths->Add(factory.MakeNumber(is_used ? GetGlyphMetrics().GetWidth(code) * 1000 : 0));
    }
    GetObject().Set("FirstChar", factory.MakeNumber(first));
    GetObject().Set("LastChar", factory.MakeNumber(last));
    GetObject().Set("Widths", widths);
}

bool CFont::HasWidthsOf(const std::bitset<256>& codes)
{
    const IDictionary& font = GetObject();
    const IArray* widths = font.GetArray("Widths");
    const double first = font.GetNumber("FirstChar", -1), last = font.GetNumber("LastChar", -1);
    if (!widths || first < 0 || last > 255 || widths->GetCount() != last - first + 1) return false;
    const IDictionary* descriptor = GetDescriptor();
    const double otherwise = descriptor ? descriptor->GetNumber("MissingWidth", 0) : 0;
    for (std::uint32_t code = 0; code < codes.size(); ++code) {
        if (!codes[code] || (code >= first && code <= last) || !GetEncoding().GetGlyphIndex(code)) continue;
        if (std::fabs(GetGlyphMetrics().GetWidth(code) * 1000 - otherwise) >= 1) return false;
    }
    return true;
}

void CFont::PrepareForText(std::string_view codes)
{
    if (IsComposite() || GetFontType() == FontType::Type3) return;
    if (is_made_for_new_text_) {
        static_cast<CSimpleFontBuilder&>(*GetFontBuilder()).KeepCodes(codes);
        GetService().GetCache<CLateFonts>().Complete(ISmartPtr<IFontEx>(this));
    }
    // Without any list the standard fonts have widths that everybody knows.
    if (!GetObject().GetArray("Widths")) return;
    std::bitset<256> shown;
    for (const char code : codes) shown.set(std::uint8_t(code));
    if (!HasWidthsOf(shown)) WriteSimpleWidths(0, 255, nullptr);
}

bool CFont::TrimSimpleWidths(const GlyphSet& glyphs)
{
    const IArray* widths = GetObject().GetArray("Widths");
    if (!widths || widths->GetCount() <= 256) return true;
    const double first = GetObject().GetNumber("FirstChar", -1), last = GetObject().GetNumber("LastChar", -1);
    if (!(first >= 0 && first <= last && last <= 255)) return false;
    WriteSimpleWidths(std::uint32_t(first), std::uint32_t(last), &glyphs);
    return true;
}

bool CFont::TrimCompositeWidths(const GlyphSet& glyphs)
{
    IDictionary* descendant = GetDescendantFont();
    const std::u16string base = GetBaseEncoding();
    if (!descendant || (base != u"Identity-H" && base != u"Identity-V")) return false;
    const IArray* old_list = descendant->GetArray("W");
    if (old_list && CountWidths(old_list) <= 256) return true;

    if (old_list) descendant->Set("W", ListWidths([&](std::uint16_t glyph) { return glyphs.contains(glyph); }));
    if (type_ != FontType::CIDFontType2 || !descendant->GetStream("CIDToGIDMap")) return true;
    // Where another font stands in, the map goes on telling of the one that is meant.
    if (!GetFontProgram(Substitutes::Refused)) return true;
    auto& encoding = static_cast<CCompositeFontEncoding&>(GetEncoding());
    CGlyphTable table;
    for (std::uint32_t cid = 0; cid <= 0xFFFF; ++cid) {
        const std::uint16_t glyph = encoding.GetGlyphOfCID(std::uint16_t(cid));
        if (glyphs.contains(glyph)) table.Set(cid, glyph);
    }
    descendant->Set("CIDToGIDMap", GetFactory().MakeReference(WriteStreamData(GetService(), table.MakeStream())));
    return true;
}

IArray* CFont::ListWidths(const std::function<bool(std::uint16_t glyph)>& is_used)
{
    auto& encoding = static_cast<CCompositeFontEncoding&>(GetEncoding());
    const auto& metrics = static_cast<const CCompositeGlyphMetrics&>(GetGlyphMetrics());
    CWidthList list(GetFactory());
    for (std::uint32_t cid = 0; cid <= 0xFFFF; ++cid) {
        const std::uint16_t glyph = encoding.GetGlyphOfCID(std::uint16_t(cid));
        if (!is_used(glyph)) continue;
        // Vertical fonts have their advances elsewhere; this list gives them the middle of each glyph.
        const std::uint32_t code = ToCodeOrder(cid, 2);
        const double width = metrics.IsVertical() ? 2 * metrics.GetVerticalMetrics(code).x : metrics.GetWidth(code);
        // What has no glyph may be a space.
        if (glyph || width != metrics.GetDefaultWidth()) list.Add(cid, width);
    }
    return list.GetArray();
}

} // namespace QV::PDF
