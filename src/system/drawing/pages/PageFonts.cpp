#include "system/drawing/pages/PageFonts.h"

#include "base/Unicode.h"
#include "system/Module.h"
#include "system/drawing/pages/PageCanvas.h"

namespace QV::Drawing {

static const cairo_user_data_key_t font_key{};

PageFonts::~PageFonts()
{
    for (const auto& [number, font] : fonts_) cairo_.font_face_destroy(font->face);
}

/// Letters are cut where the font says that they end, and it says so once. Those who find much more room than they need
/// count as the same letter written twice when text is extracted, so larger ones have fonts of their own.
static double GetReach(const Geometry& outline)
{
    constexpr double usual = 1.25, largest = 1 << 16;
    const qv_rect bounds = outline.GetBounds();
    const double reach = std::max({-bounds.x, -bounds.y, bounds.GetMaxX(), bounds.GetMaxY()});
    return reach > usual ? std::exp2(std::ceil(std::log2(std::min(reach, largest)))) : usual;
}

cairo_font_face_t* PageFonts::Use(const GlyphId& id, const Geometry& outline)
{
    cairo_font_face_t*& face = faces_[id.font][id.glyph];
    if (face) return face;
    const double reach = GetReach(outline);
    std::unique_ptr<Font>& font = fonts_[{id.font, reach}];
    if (!font) {
        font.reset(new Font{cairo_.user_font_face_create(), reach, {}});
        cairo_.user_font_face_set_init_func(font->face, &StateExtents);
        cairo_.user_font_face_set_render_glyph_func(font->face, &DrawGlyph);
        cairo_.font_face_set_user_data(font->face, &font_key, font.get(), nullptr);
    }
    font->glyphs.emplace(id.glyph, Glyph{outline.Transformed({}), GetMeaning(id).advance});
    return face = font->face;
}

/// Unicode keeps U+FDD0 to U+FDEF and the last two of each plane for programs' own use. One of them in a text would end
/// all drawing on the page.
static bool IsCharacter(char32_t character)
{
    return (character < 0xFDD0 || character > 0xFDEF) && (character & 0xFFFE) != 0xFFFE;
}

void PageFonts::SetText(const GlyphId& id, std::u16string_view text, double advance)
{
    const auto [place, is_new] = meanings_[id.font].try_emplace(id.glyph);
    if (!is_new) return;
    place->second.advance = advance;
    std::u16string sound;
    for (std::size_t index = 0; index < text.size();)
        if (const char32_t character = NextCodePoint(text, index); IsCharacter(character))
            AppendCodePoint(sound, character);
    place->second.text = ToUtf8(sound);
}

const PageFonts::Meaning& PageFonts::GetMeaning(const GlyphId& id) const
{
    static const Meaning none;
    const auto font = meanings_.find(id.font);
    if (font == meanings_.end()) return none;
    const auto meaning = font->second.find(id.glyph);
    return meaning == font->second.end() ? none : meaning->second;
}

const PageFonts::Font& PageFonts::GetFont(const OS::SPagesModule& cairo, cairo_scaled_font_t* scaled)
{
    return *static_cast<const Font*>(cairo.font_face_get_user_data(cairo.scaled_font_get_font_face(scaled), &font_key));
}

cairo_status_t PageFonts::StateExtents(cairo_scaled_font_t* scaled, cairo_t*, cairo_font_extents_t* extents)
{
    extents->max_x_advance = GetFont(*OS::OpenModule<OS::SPagesModule>(), scaled).reach;
    return CAIRO_STATUS_SUCCESS;
}

/// Cairo calls this for each size of the font, at the latest when the file is finished.
cairo_status_t PageFonts::DrawGlyph(cairo_scaled_font_t* scaled, unsigned long glyph, cairo_t* target,
                                    cairo_text_extents_t* extents)
{
    constexpr double letter_height = 0.7;
    const OS::SPagesModule& cairo = *OS::OpenModule<OS::SPagesModule>();
    const Font& font = GetFont(cairo, scaled);
    const auto found = font.glyphs.find(std::uint32_t(glyph));
    if (found == font.glyphs.end()) return CAIRO_STATUS_SUCCESS;
    const auto& [outline, advance] = found->second;
    PageCanvas::AddPath(cairo, target, *outline);
    cairo.fill(target);
    if (advance > 0) extents->x_advance = advance;
    // By itself cairo finds too little room for letters that are turned and stretched, and cuts them.
    // Blanks that stand for something take the place of a letter, or extracting text passes them over.
    const qv_rect bounds = outline->IsEmpty() ? qv_rect(0, 0, advance, letter_height) : outline->GetBounds();
    extents->x_bearing = bounds.x;
    extents->y_bearing = bounds.y;
    extents->width = bounds.width;
    extents->height = bounds.height;
    return CAIRO_STATUS_SUCCESS;
}

} // namespace QV::Drawing
