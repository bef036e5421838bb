#include "html/flow/TextStyles.h"

namespace QV::XHTML {

const Content::TextFontPtr& CTextStyles::GetFont(const IStyle& style)
{
    if (style.GetFontObject()) return style.GetFontObject();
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
    Content::CTextStyle*& made =
        styles_[{state.font.Get(), state.size, state.char_spacing, state.rise, color.Pack(), state.flags}];
    if (!made) {
        state.fill = &Content::CSolidBrush::Create(content_, color);
        made = &Content::CTextStyle::Create(content_, state);
    }
    return *made;
}

} // namespace QV::XHTML
