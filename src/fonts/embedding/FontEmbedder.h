// Embedding and trimming the fonts of a whole document.
#pragma once

#include <vector>

namespace QV::PDF {

class IDOMService;
class IDictionary;

/// Fonts are cut to the glyphs that the document shows. Where that can't be told for certain, they stay whole.
class CFontEmbedder {
public:
    explicit CFontEmbedder(IDOMService& service) : service_(service) {}

    using FontList = std::vector<IDictionary*>;
    /// These fonts, or all. All pages are gone through: ask once for as many as you need. False when one of them
    /// could not be embedded; the others are.
    bool EmbedFonts(const FontList& fonts = {}) { return Embed(fonts, true); }
    /// Without `embed_everything` fonts stay out that this machine has.
    bool EmbedAllFonts(bool embed_everything) { return Embed({}, embed_everything); }
    /// Leaves out the widths of glyphs that are not shown.
    bool TrimFonts(IDictionary* font = nullptr);

private:
    bool Embed(const FontList& fonts, bool embed_everything);

    IDOMService& service_;
};

} // namespace QV::PDF
