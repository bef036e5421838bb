// Outlines as fonts of a printed file.
#pragma once

#include "system/PagesModule.h"
#include "system/drawing/Target.h"

#include <map>
#include <unordered_map>

namespace QV::Drawing {

/// Each glyph stands once in the file. They are read when it is finished.
class PageFonts {
public:
    explicit PageFonts(const OS::SPagesModule& cairo) : cairo_(cairo) {}
    ~PageFonts();
    PageFonts(const PageFonts&) = delete;
    PageFonts& operator=(const PageFonts&) = delete;

    cairo_font_face_t* Use(const GlyphId& id, const Geometry& outline);
    /// The first answer counts. Characters that are none are left out.
    void SetText(const GlyphId& id, std::u16string_view text, double advance);
    bool IsNamed(const GlyphId& id) const
    {
        const auto font = meanings_.find(id.font);
        return font != meanings_.end() && font->second.contains(id.glyph);
    }
    /// In UTF-8; empty when nobody said it.
    const std::string& GetText(const GlyphId& id) const { return GetMeaning(id).text; }

private:
    struct Glyph {
        GeometryPtr outline;
        double advance;
    };
    /// What somebody said of a glyph.
    struct Meaning {
        std::string text;
        double advance = 0;
    };
    struct Font {
        cairo_font_face_t* face = nullptr;
        /// How far glyphs may reach from their origin.
        double reach = 1;
        std::unordered_map<std::uint32_t, Glyph> glyphs;
    };
    const Meaning& GetMeaning(const GlyphId& id) const;
    static const Font& GetFont(const OS::SPagesModule& cairo, cairo_scaled_font_t* scaled);
    static cairo_status_t StateExtents(cairo_scaled_font_t* scaled, cairo_t* target, cairo_font_extents_t* extents);
    static cairo_status_t DrawGlyph(cairo_scaled_font_t* scaled, unsigned long glyph, cairo_t* target,
                                    cairo_text_extents_t* extents);

    const OS::SPagesModule& cairo_;
    /// By number and reach.
    std::map<std::pair<std::uint64_t, double>, std::unique_ptr<Font>> fonts_;
    /// Where each glyph is.
    std::unordered_map<std::uint64_t, std::unordered_map<std::uint32_t, cairo_font_face_t*>> faces_;
    std::unordered_map<std::uint64_t, std::unordered_map<std::uint32_t, Meaning>> meanings_;
};

} // namespace QV::Drawing
