// How the letters of elements look, for texts that are measured and drawn.
#pragma once

#include "content/text/TextStyle.h"
#include "html/style/Style.h"

#include <map>
#include <tuple>

namespace QV::XHTML {

/// Thousands of elements look alike: they get the same text style.
class CTextStyles {
public:
    /// See `Content::CMeasuredText` for what the content has to be.
    explicit CTextStyles(Content::CRichContent& content) : content_(content) {}

    /// Valid as long as the content.
    Content::CTextStyle& Get(const IStyle& style);

private:
    /// Font, size, spacing, rise, colour and direction.
    using Look = std::tuple<const Content::CTextFont*, double, double, double, std::string, std::uint16_t>;

    const Content::TextFontPtr& GetFont(const IStyle& style);

    Content::CRichContent& content_;
    std::map<SFontChoice, Content::TextFontPtr> faces_;
    std::map<Look, Content::CTextStyle*> styles_;
};

} // namespace QV::XHTML
