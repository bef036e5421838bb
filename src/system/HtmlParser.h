// Web pages as browsers read them, whatever their markup is like.
#pragma once

#include <cstdint>
#include <string_view>

namespace QV::OS {

enum class MarkupLanguage : std::uint8_t { Html, Svg, MathML };

/// Gets the elements in the order of the page. Texts are UTF-8 and valid during the call.
class IHtmlReceiver {
public:
    /// `offset`: of its start tag, 0 for elements that the page only implies. Names are in small letters, but for some
    /// of SVG.
    virtual void OpenElement(MarkupLanguage language, std::string_view name, std::uint32_t offset) = 0;
    /// Of the element that was opened last. `prefix` is empty, or "xlink", "xml" or "xmlns".
    virtual void AddAttribute(std::string_view prefix, std::string_view name, std::string_view value) = 0;
    virtual void AddText(std::string_view text) = 0;
    virtual void CloseElement() = 0;

protected:
    ~IHtmlReceiver() = default;
};

/// Hands out `text`, which is UTF-8. There always is an "html" element with "head" and "body"; comments and templates
/// are left out. Code 0x4005 for a page that takes more than `memory` bytes, as some do that never close what they
/// open.
void ParseHtml(std::string_view text, std::uint64_t memory, IHtmlReceiver& receiver);

} // namespace QV::OS
