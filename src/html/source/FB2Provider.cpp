#include "html/source/FB2Provider.h"

#include "html/source/FB2Book.h"
#include "platform/text/TextHelpers.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XHTML {

namespace {

XML::Node* FindBody(const XML::Node& book)
{
    for (XML::Node* child = book.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element && child->GetLocalName() == u"body") return child;
    return nullptr;
}

} // namespace

CFB2Provider::CFB2Provider(XML::Node& book, const StylePtr& root_style, CSS::CManager& default_rules,
                           CRCOutline& outline)
    : CXHTMLProvider(FindBody(book), root_style, default_rules, nullptr)
{
    XML::Node* body = FindBody(book);
    if (body) FB::BuildOutline(*body, outline);
    for (XML::Node* child = book.GetFirstChild(); child; child = child->GetNextSibling()) {
        if (child->GetType() != XML::NodeType::Element) continue;
        const std::u16string_view id = child->GetAttributeValue(u"id");
        if (child->GetLocalName() == u"body" && child != body) child->SetName(u"bodyex");
        if (child->GetLocalName() == u"binary" && !id.empty()) binaries_[u"#" + std::u16string(id)] = child;
    }
}

StreamPtr CFB2Provider::OpenFile(std::u16string_view path, std::u16string_view mime_type)
{
    const auto found = binaries_.find(path);
    if (found == binaries_.end()) return nullptr;
    const std::u16string_view type = found->second->GetAttributeValue(u"content-type");
    if (!type.empty() && !MatchMimeType(mime_type, type)) return nullptr;
    return XML::GetTextAsStream(found->second);
}

} // namespace QV::XHTML
