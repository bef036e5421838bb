// Text that becomes the outlines of its glyphs, so that it needs no fonts any more.
#pragma once

#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/core/text/Font.h"

#include <map>
#include <unordered_set>

namespace QV::PDF::Content {

/// Which fonts a request means. The lowest bits are those of `FontType`.
namespace FontSelection {
constexpr std::uint32_t Embedded = 0x1000;
/// Neither embedded nor known to the machine.
constexpr std::uint32_t Missing = 0x2000;
constexpr std::uint32_t Installed = 0x4000;
} // namespace FontSelection

/// A glyph that is content itself, as a form in the glyph's units.
struct GlyphForm {
    /// Null when there is no such glyph.
    IStreamObject* form = nullptr;
    /// Lines, too, have the colour in which the text is filled.
    bool has_text_color = false;
};

/// One request, over as much content as it takes. Call `Finish` at its end: fonts leave the resources only when it is
/// known that no text needs them.
class VectorizerContext {
public:
    /// `font`, which may be null, counts whatever the selection says.
    VectorizerContext(std::uint32_t selection, IFont* font) : selection_(selection), font_(font) {}

    /// False for a font without outlines: its text stays text.
    bool IsChosen(IFontEx& font);
    bool IsChosen(IDictionary* font);

    /// The content of a page or form, complete and without its forms. `owner` has the resources, or borrows those
    /// given. False when nothing changed.
    bool Vectorize(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources);
    /// Everything that is drawn from these resources, at any depth: forms, cells of patterns, groups of masks.
    void VectorizeNested(IDictionary* resources);
    void VectorizeAppearances(IDictionary& annotation);
    void Finish();

    /// A copy: other text may still need the glyph.
    const GlyphForm& GetGlyphForm(IFontEx& font, std::uint32_t code, IDictionary* resources);

private:
    bool IsSelected(IFontEx& font) const;
    void VectorizeStream(IStreamObject& stream, IDictionary* resources);
    void RemoveFonts(IDictionary& owner);

    std::uint32_t selection_;
    IFont* font_;
    std::map<IFontEx*, bool> choices_;
    /// Whose text is done, in that order.
    std::vector<IDictionary*> owners_;
    std::unordered_set<const IObject*> done_;
    /// By the glyphs' own streams.
    std::map<const IStreamObject*, GlyphForm> glyph_forms_;
    std::uint32_t glyph_depth_ = 0;
};

} // namespace QV::PDF::Content
