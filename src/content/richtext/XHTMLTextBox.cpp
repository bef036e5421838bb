/*
 * Makes the text of a box on demand and checks its border and margins. A border without color or
 * width also loses its style, and setting either again doesn't bring it back.
 */
#include "content/richtext/XHTMLTextBox.h"

#include "content/richtext/XHTMLText.h"

namespace QV::XHTML {

ISmartPtr<IRichTextEx> CXHTMLTextBox::GetRichText()
{
    if (!text_) text_ = MakeRef<CXHTMLText>();
    return text_;
}

void CXHTMLTextBox::SetBorderColor(const CColorValue& color)
{
    border_color_ = color;
    if (color.GetKind() == ColorKind::None) border_style_ = BoxBorder::None;
}

void CXHTMLTextBox::SetBorderWidth(double width)
{
    // Written this way round, the check refuses NaN too.
    if (!(width >= 0)) ThrowError(Error::InvalidUse);
    border_width_ = width;
    if (width < 0.001) border_style_ = BoxBorder::None;
}

void CXHTMLTextBox::SetMargins(const SBoxMargins& margins)
{
    // All four are checked before any is stored.
    for (const double margin : {margins.left, margins.bottom, margins.right, margins.top})
        if (!(margin >= 0)) ThrowError(Error::InvalidParam);
    margins_ = margins;
}

Content::IAutoTextPattern* CXHTMLTextBox::EnableAutoText(Content::IAutoText* source)
{
    const ISmartPtr<IRichTextEx> text = GetRichText();
    text->SetAutoTextSource(source);
    return text->GetAutoTextPattern();
}

} // namespace QV::XHTML
