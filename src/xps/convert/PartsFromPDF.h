// What the pages of a PDF document share on their way into a package.
#pragma once

#include "graphics/pages/ContentPainter.h"
#include "xps/convert/MarkupWriter.h"
#include "xps/pages/Page.h"

#include <map>

namespace QV::XPS {

/// Each font program, each picture and each drawing that shows often becomes one part, or one entry of the dictionary
/// that all pages share.
class CPartsFromPDF {
public:
    CPartsFromPDF(PDF::IDOMService& service, CResources& resources) : service_(service), resources_(resources) {}
    CPartsFromPDF(const CPartsFromPDF&) = delete;
    CPartsFromPDF& operator=(const CPartsFromPDF&) = delete;

    /// For a page whose markup is written anew, perhaps again and again: what its fonts, profiles and pictures hold
    /// needs no other parts, and new fonts are whole, since they serve the next edit, too. Its objects are content by
    /// now.
    void ContinuePage(CPage& page);

    PDF::IDOMService& GetService() const { return service_; }
    CResources& GetResources() const { return resources_; }

    // Fonts. Their parts come last, with the letters that were asked for.

    struct SLetter {
        /// Empty for a font without letters that others could read.
        const std::string& part;
        std::uint16_t glyph;
        /// Its em in that of the PDF font.
        double size = 1;
    };
    /// The width is in em.
    SLetter GetLetter(PDF::IFontEx& font, std::uint16_t glyph, double width);
    /// For a font whose letters are drawings: they only have to be found.
    SLetter GetClearLetter(PDF::IFontEx& font, std::u16string_view text, double width);
    void FinishFonts();

    // Pictures

    struct SImage {
        /// Empty for a stencil.
        std::string colors;
        /// Opaque where the picture shows; empty when it does so everywhere.
        std::string mask;
        /// See `SMarkupPicture`.
        std::string profile = {};
    };
    /// Answers the name of the part.
    std::string AddPicture(const ISmartPtr<Graphics::IBitmapData>& pixels);
    const SImage& GetImage(PDF::IStreamObject& image, const PDF::Content::GraphicsState& state);
    /// A mask that the package has as a picture already; nothing for others. Its matrix leads to where the mask was
    /// set.
    std::optional<SMarkupPicture> FindMask(const PDF::IDictionary& mask) const;
    /// The part of a colour space's profile. Only pages that are written anew keep theirs: for others, and for spaces
    /// without one, it is empty.
    const std::string& GetProfile(PDF::IObject* color_space);
    /// Draws what markup has no words for into a picture of this area, which lies on the page. It takes its pixels from
    /// the budget; nothing when there are too few.
    std::optional<SMarkupPicture> DrawPicture(const qv_rect& area, const qv_matrix& matrix, CStepBudget& pixels,
                                              const std::function<void(Graphics::CContentPainter&)>& draw);

    // Drawings

    struct SVisual : SMarkupVisual {
        /// Nothing that could be kept: it has to be written where it shows.
        bool is_usable = false;
        /// How often it was asked for.
        std::uint32_t uses = 0;
    };
    SVisual& GetVisual(const std::string& key) { return visuals_[key]; }
    /// How deep visuals that are being written lie in each other.
    std::uint32_t visual_depth = 0;

private:
    struct SFont {
        std::string part;
        /// Null for one that the package has already.
        StreamPtr program;
        GlyphSet glyphs;
        /// Others tell words apart by them.
        GlyphWidths widths;
    };
    void KeepPart(const std::string& name);
    SFont* AddFont(const IFontFile& program, const std::string& key, const GlyphWidths& widths,
                   const CharacterGlyphs& characters);
    SFont* FindFont(PDF::IFontEx& font);
    SImage WriteImage(PDF::IStreamObject& image, const PDF::Content::GraphicsState& state);
    SImage PaintImage(PDF::IStreamObject& image, const PDF::Content::GraphicsState& state, double magnification);
    std::string WriteMask(PDF::IStreamObject& mask);
    /// The same data are the same part.
    std::string AddPicture(const StreamPtr& data, Graphics::ImageContainer kind);

    PDF::IDOMService& service_;
    CResources& resources_;
    bool continues_page_ = false;
    /// By the digest of the program.
    std::map<std::string, SFont> fonts_;
    struct SFontOfDocument {
        /// Kept, so that no other font gets its address.
        ISmartPtr<PDF::IFontEx> font;
        /// Null without a program.
        SFont* written = nullptr;
        double size = 1;
    };
    std::map<PDF::IFontEx*, SFontOfDocument> fonts_of_document_;
    ISmartPtr<IFontFile> clear_program_;
    std::map<PDF::IStreamObject*, SImage> images_;
    /// Parts of pictures and profiles by the digests of their data.
    std::map<std::string, std::string> data_parts_;
    std::map<PDF::IObject*, std::string> profiles_;
    std::map<std::string, SVisual> visuals_;
};

} // namespace QV::XPS
