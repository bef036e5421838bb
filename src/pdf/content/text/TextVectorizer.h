// Draws shown text as outlines.
#pragma once

#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/text/VectorizerContext.h"

namespace QV::PDF::Content {

/// The operators that chose the colour in which areas are filled; both null when nobody did.
struct SFillColor {
    const Operator_cs* space = nullptr;
    const IOperator* color = nullptr;
};

/// Writes paths in the place of glyphs, in the colours and with the pen that the content has set.
class TextVectorizer {
public:
    /// `owner` has the resources, or borrows those given.
    TextVectorizer(VectorizerContext& context, const ISmartPtr<CContentStream>& target, IDictionary& owner,
                   IDictionary* resources);

    /// The glyphs of one string. Where the colour is not known, bold letters without a bold face stay thin.
    void Draw(const TextState& text, std::span<const ShownGlyph> glyphs, const SFillColor& fill);
    /// Text that was shown for clipping counts from here on.
    void EndText();

private:
    void FillGlyphs(const TextState& text, std::span<const ShownGlyph> glyphs, const SFillColor& fill);
    void StrokeGlyphs(const TextState& text, std::span<const ShownGlyph> glyphs);
    void DrawGlyphContent(std::span<const ShownGlyph> glyphs, const SFillColor& fill);
    void MoveTo(const qv_matrix& place);

    VectorizerContext& context_;
    IDictionary& owner_;
    IDictionary* resources_;
    ISmartPtr<CPDFGraphics> graphics_;
    /// Waits for the end of the text object.
    ISmartPtr<CPDFGraphics> clip_;
    bool has_clip_ = false;
};

} // namespace QV::PDF::Content
