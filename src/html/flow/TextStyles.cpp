/*
 * Gives styles of the flow their counterparts in the page content, and makes one for all texts
 * that look alike. `Get` asks `GetFont` first, since the font object is part of the key that a
 * text style is found by.
 */
#include "html/flow/TextStyles.h"

#include <algorithm>

namespace QV::XHTML {

const Content::TextFontPtr& CTextStyles::GetFont(const IStyle& style)
{
    if (style.GetFontObject()) return style.GetFontObject();
    // Any font style but 0 leads to the same word, and so to the same face.
    const StyleWord word = MakeStyleWord(style.GetFontWeight(), style.GetFontStretch(), style.GetFontStyle() ? 2 : 0);
    Content::TextFontPtr& font = faces_[{style.GetFontFamily(), word}];
    if (!font) font = Content::CTextFont::FromFace({style.GetFontFamily(), word});
    return font;
}

Content::CTextStyle& CTextStyles::Get(const IStyle& style)
{
    const CColorValue color = style.GetColor();
    Content::CTextStyle::State state;
    state.font = GetFont(style);
    state.size = style.GetFontSize();
    state.char_spacing = style.GetLetterSpacing();
    state.rise = style.GetBaselineShift();
    state.flags = style.IsRightToLeft();
    // A reference into the map: a new key starts with null, and the assignment below stores the
    // style for the next call.
    Content::CTextStyle*& made =
        styles_[{state.font.Get(), state.size, state.char_spacing, state.rise, color.Pack(), state.flags}];
    if (!made) {
        // One that can't be seen, too: such words are there to be found.
        auto& brush = Content::CSolidBrush::Create(content_, color.ToRGB());
        brush.SetOpacity(std::clamp(color.ToRGBA().GetFloats()[3], 0.f, 1.f));
        state.fill = &brush;
        made = &Content::CTextStyle::Create(content_, state);
    }
    return *made;
}

} // namespace QV::XHTML
