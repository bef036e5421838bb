// Embedding and trimming the fonts of a whole document.
#pragma once

namespace QV::PDF {

class IDOMService;
class IDictionary;

/// Fonts are cut to the glyphs that the document shows. Where that can't be told for certain, they stay whole.
class CFontEmbedder {
public:
    explicit CFontEmbedder(IDOMService& service) : service_(service) {}

    /// All fonts, or the one given. False when one of them could not be embedded; the others are.
    bool EmbedFonts(IDictionary* font = nullptr) { return Embed(font, true); }
    /// Without `embed_everything` fonts stay out that this machine has.
    bool EmbedAllFonts(bool embed_everything) { return Embed(nullptr, embed_everything); }
    /// Leaves out the widths of glyphs that are not shown.
    bool TrimFonts(IDictionary* font = nullptr);

private:
    bool Embed(IDictionary* font, bool embed_everything);

    IDOMService& service_;
};

} // namespace QV::PDF
