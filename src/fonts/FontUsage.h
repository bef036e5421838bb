// Which glyphs of its fonts a document shows.
#pragma once

#include "base/Guards.h"
#include "pdf/content/ContentWalker.h"
#include "pdf/core/Font.h"

#include <map>
#include <vector>

namespace QV::PDF {

/// Goes through whatever a document can show: pages, forms, patterns, masks, glyphs that are content, and all
/// appearances of annotations.
class CFontUsageCollector final : private Content::IContentReceiver {
public:
    struct Usage {
        ISmartPtr<IFontEx> font;
        /// By the numbers of the font's program.
        GlyphSet glyphs;
        /// Anything may be typed with it later.
        bool needs_all_glyphs = false;
    };

    /// With a font only that one counts.
    explicit CFontUsageCollector(IDOMService& service, IDictionary* only = nullptr);

    void CollectDocument();
    /// False when something could not be read: more glyphs may be in use then than were found.
    bool IsComplete() const { return is_complete_; }
    /// In the order in which the fonts were met.
    const std::vector<Usage>& GetUsages() const { return usages_; }

private:
    struct PendingContent {
        IStreamObject* stream;
        IDictionary* resources;
    };

    void ShowGlyph(const Content::ShownGlyph& glyph) override;
    bool BeginForm(IStreamObject& form) override;
    bool WantsGlyphContent() const override { return true; }

    void CollectPage(IDictionary& page);
    void CollectFormFonts();
    void CollectResources(IDictionary* resources);
    void AddAppearances(IDictionary& annotation);
    void AddContent(IObject* object, IDictionary* resources);
    void CollectPending();
    Usage* FindUsage(IFontEx& font);

    IDOMService& service_;
    IDictionary* only_;
    std::vector<Usage> usages_;
    std::map<const IFontEx*, std::size_t> numbers_;
    std::vector<PendingContent> pending_;
    CVisitedSet<const IObject*> visited_;
    bool is_complete_ = true;
};

} // namespace QV::PDF
