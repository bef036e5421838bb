#include "html/source/HtmlDocument.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "html/Limits.h"
#include "html/source/MarkupFilter.h"
#include "platform/text/TextHelpers.h"
#include "platform/xml/XmlFunctions.h"
#include "system/CodePages.h"
#include "system/HtmlParser.h"

#include <algorithm>

namespace QV::XHTML {

namespace {

constexpr std::u16string_view SvgNamespace = u"http://www.w3.org/2000/svg";
constexpr std::u16string_view MathNamespace = u"http://www.w3.org/1998/Math/MathML";

/// Names that XML doesn't know, such as `o"p`, keep their letters.
std::u16string MakeElementName(std::string_view name)
{
    std::u16string wide = FromUtf8(name);
    if (XML::IsName(wide)) return wide;
    std::erase_if(wide, [](char16_t unit) { return !Ascii::IsLetter(unit) && !Ascii::IsDigit(unit); });
    return XML::IsName(wide) ? wide : u"unknown";
}

class CTreeBuilder final : public OS::IHtmlReceiver {
public:
    CTreeBuilder(XML::Document& document, bool keep_offsets) : document_(document), keeps_offsets_(keep_offsets) {}

    void OpenElement(OS::MarkupLanguage language, std::string_view name, std::uint32_t offset) override
    {
        const std::u16string wide = MakeElementName(name);
        element_ = element_ ? element_->AddChild(wide) : document_.GetRoot(wide);
        if (keeps_offsets_) offsets.emplace_back(element_, offset);
        if (wide == u"svg" && language == OS::MarkupLanguage::Svg) {
            element_->SetAttribute(u"xmlns", SvgNamespace);
            element_->SetAttribute(u"xmlns:xlink", XML::LinkNamespace);
        } else if (wide == u"math" && language == OS::MarkupLanguage::MathML) {
            element_->SetAttribute(u"xmlns", MathNamespace);
        }
    }
    void AddAttribute(std::string_view prefix, std::string_view name, std::string_view value) override
    {
        std::u16string wide = FromUtf8(name);
        if (!prefix.empty()) wide = FromUtf8(prefix) + u":" + wide;
        if (XML::IsName(wide)) element_->SetAttribute(wide, FromUtf8(value));
    }
    void AddText(std::string_view text) override { element_->AppendText(FromUtf8(text)); }
    void CloseElement() override { element_ = element_->GetParent(); }

    std::vector<std::pair<const XML::Node*, std::uint32_t>> offsets;

private:
    XML::Document& document_;
    bool keeps_offsets_;
    XML::Node* element_ = nullptr;
};

/// Whether a page that calls itself UTF-8 is that, but for a broken letter here and there.
bool IsMostlyUtf8(std::string_view bytes)
{
    if (OS::HasShiftedLetters(bytes)) return false;
    if (IsValidUtf8(bytes)) return true;
    const std::u16string text = FromUtf8(bytes);
    const auto broken = std::ranges::count(text, u'\uFFFD');
    const auto foreign = std::ranges::count_if(text, [](char16_t unit) { return unit >= 0x80; });
    return foreign > 10 * broken;
}

/// The value of "charset" or "encoding" in a tag; empty without one.
std::string_view FindEncodingName(std::string_view tag, std::string_view attribute)
{
    const std::string lower = Ascii::ToLower(std::string(tag));
    for (std::size_t found = lower.find(attribute); found != std::string::npos;
         found = lower.find(attribute, found + 1)) {
        const std::size_t sign = lower.find_first_not_of(" \t\r\n\f", found + attribute.size());
        if (sign == std::string::npos || lower[sign] != '=') continue;
        const std::size_t first = std::min(lower.find_first_not_of(" \t\r\n\f\"'=", sign), lower.size());
        const std::size_t end = std::min(lower.find_first_of(" \t\r\n\f\"';/>?", first), lower.size());
        if (end > first) return tag.substr(first, end - first);
    }
    return {};
}

} // namespace

std::uint32_t FindDeclaredCodePage(std::string_view bytes)
{
    const std::string_view start = bytes.substr(0, Limits::Prolog);
    for (std::size_t next = start.find('<'); next != std::string_view::npos; next = start.find('<', next + 1)) {
        const std::string_view rest = start.substr(next);
        const bool is_comment = rest.starts_with("<!--");
        const std::string name = Ascii::ToLower(std::string(rest.substr(0, 5)));
        if (!is_comment && name != "<meta" && name != "<?xml") continue;
        const std::size_t end = is_comment ? rest.find("-->") : rest.find('>');
        if (end == std::string_view::npos) break;
        if (!is_comment) {
            const std::string_view encoding =
                FindEncodingName(rest.substr(0, end), name == "<meta" ? "charset" : "encoding");
            const std::uint32_t code_page = OS::FindCodePage(encoding);
            // Whoever could read this far sees single bytes.
            const bool is_wide = code_page == OS::Utf16LittleEndian || code_page == OS::Utf16BigEndian;
            if (code_page) return is_wide ? OS::Utf8 : code_page;
        }
        next += end;
    }
    return 0;
}

std::string ReadPageText(IStream& stream, std::uint32_t code_page)
{
    std::string bytes = ReadWholeStream(stream);
    if (const std::uint32_t marked = GetCodePageFromBOM(bytes)) {
        bytes.erase(0, marked == OS::Utf8 ? 3 : 2);
        code_page = marked;
    } else {
        // Servers often call all of their pages UTF-8.
        if (code_page == OS::Utf8 && !IsMostlyUtf8(bytes)) code_page = 0;
        if (!code_page) code_page = FindDeclaredCodePage(bytes);
        if (code_page == OS::Utf8 && !IsMostlyUtf8(bytes)) code_page = 0;
        if (!code_page) code_page = OS::DetectCodePage(bytes);
    }
    return code_page == OS::Utf8 ? bytes : ToUtf8(OS::MultiByteToWide(bytes, code_page));
}

void CHTMLDocument::ParseStream(IStream& stream, std::uint32_t code_page, bool keep_offsets)
{
    ParseText(ReadPageText(stream, code_page), keep_offsets);
}

void CHTMLDocument::ParseText(std::string_view text, bool keep_offsets)
{
    document_ = nullptr;
    offsets_.clear();
    const CMarkupFilter filter(text);
    const auto document = MakeRef<XML::Document>();
    CTreeBuilder builder(*document, keep_offsets);
    const std::uint64_t memory = Limits::ParserBase + Limits::ParserShare * text.size();
    OS::ParseHtml(filter.GetText(), std::min(memory, Limits::ParserMost), builder);
    document_ = document;
    if (!keep_offsets) return;
    offsets_ = std::move(builder.offsets);
    for (auto& [node, offset] : offsets_) offset = filter.GetSourceOffset(offset);
    std::ranges::sort(offsets_);
}

std::uint32_t CHTMLDocument::GetSourceOffset(const XML::Node& element) const
{
    const auto found = std::ranges::lower_bound(offsets_, &element, {}, [](const auto& entry) { return entry.first; });
    return found != offsets_.end() && found->first == &element ? found->second : 0;
}

} // namespace QV::XHTML
