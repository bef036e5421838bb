// Plain text as a document, in one font.
#pragma once

#include "html/RichTextDocument.h"

namespace QV {

/// Settings count from the next `LoadText` on. Before the first one there is nothing to show: code 0x4008.
class ITextDocument : public IBaseDocument {
public:
    /// Arial in 12 points at first. An empty family leaves it as it is. Weights are 50 to 1000, widths 1 to 9, both in
    /// the usual way when they are anything else; any `slant` but 0 is italic.
    virtual void SetFont(std::u16string_view family, std::uint32_t weight, std::uint32_t slant, std::uint32_t stretch,
                         double size) = 0;
    /// In the place of what was there. `is_markup`: a web page. Code page 0 is found out. Code 0x4007 when the margins
    /// leave no room.
    virtual void LoadText(const StreamPtr& stream, const XHTML::SPageSetup& setup, bool is_markup,
                          std::uint32_t code_page) = 0;
    virtual void SetTextColor(const CColorValue& color) = 0;

protected:
    ~ITextDocument() = default;
};

} // namespace QV
