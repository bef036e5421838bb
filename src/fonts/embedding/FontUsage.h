// Which glyphs of its fonts a document shows.
#pragma once

#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/operators/ResourceWalker.h"
#include "pdf/core/text/Font.h"

#include <unordered_map>
#include <vector>

namespace QV::PDF {

class IPDFAContext;

/// Goes through whatever a document can show: pages, forms, patterns, masks, glyphs that are content, and all
/// appearances of annotations.
///
/// With a reporter, which may end all with an exception, each code that has no glyph is reported once, and fonts that
/// are embedded count even where nothing shows text with them.
class CFontUsageCollector final : private Content::IContentReceiver, private IResourceCallback {
public:
    struct Usage : FontUsage {
        /// Several where they are made of one descendant font.
        std::vector<ISmartPtr<IFontEx>> fonts;
        /// Codes without a glyph, once they are reported.
        std::set<std::uint32_t> missing_codes;
    };

    using FontList = std::vector<IDictionary*>;
    /// With some fonts only these count, and others over the same descendant fonts.
    explicit CFontUsageCollector(IDOMService& service, FontList only = {}, IPDFAContext* reporter = nullptr);

    void CollectDocument();
    /// False when something could not be read: more glyphs may be in use then than were found.
    bool IsComplete() const { return is_complete_; }
    /// In the order in which the fonts were met.
    const std::vector<Usage>& GetUsages() const { return usages_; }

private:
    void ShowGlyph(const Content::ShownGlyph& glyph) override;
    bool BeginForm(IStreamObject& form) override;
    bool WantsGlyphContent() const override { return true; }

    bool OnFont(IDictionary& font) override;
    bool OnXObject(IStreamObject& object) override;

    void CollectPage(IDictionary& page);
    void CollectFieldFonts(const IDictionary& page);
    void KeepAllGlyphs(const IDictionary* resources, bool simple_fonts_only = false);
    /// Opening may fail too.
    using ContentSource = std::function<ISmartPtr<Content::CContentStream>()>;
    void Walk(const ContentSource& open, IDictionary* resources, IDictionary* owner);
    Usage* FindUsage(IFontEx& font);
    /// What could not be read may show any glyph; and fonts that have one program need but one copy.
    void Finish();
    void NoteMissingGlyph(const Content::ShownGlyph& glyph, Usage& usage);
    void Report();

    IDOMService& service_;
    const FontList only_;
    std::vector<Usage> usages_;
    std::unordered_map<const IFontEx*, std::size_t> numbers_;
    std::unordered_map<const IDictionary*, std::size_t> descendants_;
    CResourceWalker resources_{*this, ResourceKind::All};
    /// What forms without resources of their own draw with.
    IDictionary* page_resources_ = nullptr;
    CVisitedSet<const IStreamObject*> walked_;
    bool is_complete_ = true;

    IPDFAContext* reporter_;
    // For the reporter once the content is through: the walk passes over exceptions.
    std::vector<std::uint32_t> messages_;
};

} // namespace QV::PDF
