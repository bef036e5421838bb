#include "html/ImportProps.h"

#include "content/richtext/XHTMLTextStyle.h"
#include "platform/App.h"

namespace QV::XHTML {

CImportProps::CImportProps() : letters_(MakeRef<CXHTMLTextStyle>())
{
    letters_->SetFontFamily(u"Arial");
}

void CImportProps::Prepare()
{
    letters_ = letters_->Clone();
    IRichTextStyle& style = *letters_;
    if (style.GetFontFamily().empty() || style.GetWeight() < 100 || style.GetWeight() > 950 ||
        !(style.GetFontSize() > 0))
        ThrowError(Error::InvalidParam);
    SFontChoice face = GetFaceOf(style);
    CApp::Instance().FindFontWithArialFallback(face, FontMethod::System | FontMethod::Arial);
    style.SetFontFamily(face.family);
    style.SetWeight(QV::GetWeight(face.style));
    style.SetStretch(QV::GetStretch(face.style));
    style.SetItalic(GetSlant(face.style) != 0);
    // Lines begin at the right edge, whatever the alignment of other texts.
    if (IsRightToLeft()) style.SetAlign(TextAlignment::Left);
    if (style.GetLineHeight().value == 0) style.SetLineHeight({1.0});
}

void CImportProps::SetPageSetup(const SPageSetup& setup, double column_gap)
{
    constexpr double narrowest = 20, lowest = 10;
    const double width = setup.width - setup.left - setup.right - std::max(column_gap, 0.0);
    const double height = setup.height - setup.top - setup.bottom;
    const bool has_margins = setup.left >= 0 && setup.right >= 0 && setup.top >= 0 && setup.bottom >= 0;
    if (!has_margins || !(width > narrowest) || !(height > lowest)) ThrowError(Error::InvalidParam);
    setup_ = setup;
    column_gap_ = column_gap;
    is_first_column_ = true;
}

double CImportProps::GetColumnWidth() const
{
    const double width = setup_.width - setup_.left - setup_.right;
    return HasTwoColumns() ? (width - column_gap_) / 2 : width;
}

qv_rect CImportProps::GetColumnRect(bool is_first) const
{
    const double width = GetColumnWidth();
    return {setup_.left + (is_first ? 0 : width + column_gap_), setup_.top, width, GetContentHeight()};
}

} // namespace QV::XHTML
