// What the head of a page says: its title and its style sheets.
#include "base/Ascii.h"
#include "base/Unicode.h"
#include "html/source/Provider.h"
#include "platform/web/Uri.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XHTML {

namespace {

/// References of the page count from here; an empty one for sources that have no places.
CUri GetDocumentFolder(ILoadProvider* loader)
{
    const auto* document = dynamic_cast<IDocLoader*>(loader);
    return document ? CUri(document->GetDocumentPath()).GetParent() : CUri();
}

CUri Resolve(std::u16string_view address, const CUri& folder)
{
    return CUri(address, folder.IsEmpty() ? nullptr : &folder);
}

} // namespace

CXHTMLProvider::SStart CXHTMLProvider::Start(ILoadProvider* loader)
{
    SStart start;
    EntityPtr entity = NextEntity();
    while (entity && (entity->GetElementKind() <= ElementKind::Dropped || !start.body)) {
        if (entity->GetElementKind() == ElementKind::Body && entity->IsOpenContainer()) start.body = entity;
        if (entity->GetElementKind() == ElementKind::Head && entity->IsOpenContainer()) ReadHead(loader, start.title);
        entity = NextEntity();
    }
    start.first = entity;
    return start;
}

bool CXHTMLProvider::MayHavePositions(const XML::Node& root) const
{
    constexpr std::string_view words[] = {"absolute", "fixed"};
    if (std::ranges::any_of(words, [&](auto word) { return rules_.HasDeclaration("position", word); })) return true;
    const auto says_so = [&](std::u16string_view rules) {
        if (rules.empty()) return false;
        const std::string text = Ascii::ToLower(ToUtf8(rules));
        return std::ranges::any_of(words, [&](auto word) { return text.find(word) != text.npos; });
    };
    for (const XML::Node* node = &root; node; node = XML::GetNextNode(*node, &root)) {
        if (node->GetType() != XML::NodeType::Element) continue;
        if (says_so(node->GetAttributeValue(u"style"))) return true;
        // Sheets among the text are read when the walk comes to them.
        if (node->GetLocalName() == u"style" && says_so(XML::GetInnerText(node))) return true;
    }
    return false;
}

void CXHTMLProvider::ReadHead(ILoadProvider* loader, std::u16string& title)
{
    const CUri folder = GetDocumentFolder(loader);
    bool is_title = false;
    while (const EntityPtr entity = NextEntity()) {
        switch (entity->GetElementKind()) {
        case ElementKind::Head: return;
        case ElementKind::Title: is_title = entity->IsOpenContainer(); break;
        case ElementKind::Text:
            if (is_title) title = entity->GetText();
            break;
        case ElementKind::Style: AddSheet(MakeRef<CSS::CStylesheet>(ToUtf8(entity->GetText())), loader); break;
        case ElementKind::Link:
            if (loader && Ascii::ToLower(entity->GetAttribute(u"rel")) == "stylesheet")
                LoadStyleSheet(Resolve(entity->GetText(), folder), *loader);
            break;
        default: break;
        }
    }
}

void CXHTMLProvider::AddSheet(const ISmartPtr<CSS::CStylesheet>& sheet, ILoadProvider* loader)
{
    if (loader) LoadImports(*sheet, GetDocumentFolder(loader), *loader);
    const auto* document = dynamic_cast<IDocLoader*>(loader);
    rules_.AddStylesheet(sheet, document ? document->GetDocumentPath() : std::u16string());
}

void CXHTMLProvider::LoadImports(const CSS::CStylesheet& sheet, const CUri& folder, ILoadProvider& loader)
{
    for (const std::string& address : sheet.GetImports()) LoadStyleSheet(Resolve(FromUtf8(address), folder), loader);
}

void CXHTMLProvider::LoadStyleSheet(const CUri& address, ILoadProvider& loader)
{
    const std::u16string path = address.ToString(true);
    if (path.empty() || !sheets_.insert(path).second) return;
    const StreamPtr stream = loader.OpenFile(path, u"text/css");
    // Books keep what they have read once.
    auto* known = dynamic_cast<ILoadProviderCss*>(loader.FindFile(path));
    ISmartPtr<CSS::CStylesheet> sheet = known ? known->GetStyleSheet() : nullptr;
    if (!sheet && stream) sheet = CSS::CreateStylesheetFromStream(*stream);
    if (!sheet) return;
    LoadImports(*sheet, address.GetParent(), loader);
    rules_.AddStylesheet(sheet, path);
}

} // namespace QV::XHTML
