// What the head of a page says: its title and its style sheets.
#include "base/Ascii.h"
#include "base/Unicode.h"
#include "html/source/Provider.h"
#include "platform/web/DataUrl.h"
#include "platform/web/Uri.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XHTML {

namespace {

/// References of the page count from here; empty for sources that have no places.
std::u16string GetBase(ILoadProvider* loader)
{
    const auto* document = dynamic_cast<IDocLoader*>(loader);
    return document ? document->GetBase() : std::u16string();
}

} // namespace

CXHTMLProvider::SStart CXHTMLProvider::Start(ILoadProvider* loader)
{
    SStart start;
    EntityPtr entity = NextEntity();
    while (entity && (entity->GetElementKind() <= ElementKind::Dropped || !start.body)) {
        if (entity->GetElementKind() == ElementKind::Body && entity->IsOpenContainer()) start.body = entity;
        if (entity->GetElementKind() == ElementKind::Head && entity->IsOpenContainer()) {
            ReadHead(loader, start.title);
            // The root gets no other styles of the page, but colours of texts and their grounds may have names there.
            if (CSS::INodeStyler* root = entity->GetParentStyler()) rules_.ApplyVariables(*root);
        }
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
    const CUri folder = CUri(GetBase(loader)).GetParent();
    bool is_title = false;
    while (const EntityPtr entity = NextEntity()) {
        switch (entity->GetElementKind()) {
        case ElementKind::Head: return;
        case ElementKind::Title: is_title = entity->IsOpenContainer(); break;
        case ElementKind::Text:
            if (is_title) title = entity->GetText();
            break;
        case ElementKind::Style: AddStyleElement(*entity, loader); break;
        case ElementKind::Link:
            if (Ascii::ToLower(entity->GetAttribute(u"rel")) == "stylesheet" &&
                CSS::IsForPages(entity->GetAttribute(u"media")))
                LoadStyleSheet(entity->GetText(), folder, loader);
            break;
        default: break;
        }
    }
}

void CXHTMLProvider::AddStyleElement(CEntity& element, ILoadProvider* loader)
{
    if (!CSS::IsForPages(element.GetAttribute(u"media"))) return;
    const std::u16string base = GetBase(loader);
    AddSheet(MakeRef<CSS::CStylesheet>(ToUtf8(element.GetText()), base), CUri(base).GetParent(), loader);
}

void CXHTMLProvider::AddSheet(const ISmartPtr<CSS::CStylesheet>& sheet, const CUri& folder, ILoadProvider* loader)
{
    if (!sheet) return;
    for (const std::string& address : sheet->GetImports()) LoadStyleSheet(FromUtf8(address), folder, loader);
    rules_.AddStylesheet(sheet);
}

void CXHTMLProvider::LoadStyleSheet(std::u16string_view reference, const CUri& folder, ILoadProvider* loader)
{
    if (const StreamPtr stream = OpenDataUrl(reference))
        return AddSheet(CSS::CreateStylesheetFromStream(*stream), folder, loader);
    const CUri address(reference, folder.IsEmpty() ? nullptr : &folder);
    const std::u16string path = address.ToString(true);
    if (!loader || path.empty() || !sheets_.insert(path).second) return;
    const StreamPtr stream = loader->OpenFile(path, u"text/css");
    // Books keep what they have read once.
    auto* known = dynamic_cast<ILoadProviderCss*>(loader->FindFile(path));
    ISmartPtr<CSS::CStylesheet> sheet = known ? known->GetStyleSheet() : nullptr;
    if (!sheet && stream) sheet = CSS::CreateStylesheetFromStream(*stream, path);
    AddSheet(sheet, address.GetParent(), loader);
}

} // namespace QV::XHTML
