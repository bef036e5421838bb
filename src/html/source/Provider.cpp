#include "html/source/Provider.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "fonts/SymbolCharacters.h"
#include "html/source/DrawingStyles.h"
#include "platform/App.h"
#include "platform/text/TextHelpers.h"

namespace QV::XHTML {

CXHTMLProvider::CXHTMLProvider(XML::Node* root, const StylePtr& root_style, CSS::CManager& default_rules,
                               ICssFontFinder* fonts)
    : root_style_(root_style),
      default_rules_(default_rules),
      fonts_(fonts),
      open_{{nullptr, root}}
{}

void CXHTMLProvider::ApplyAuthorStyles(CEntity& element)
{
    rules_.ApplyStyles(element, element.GetAttribute(u"style"));
}

// The walk

EntityPtr CXHTMLProvider::AdvanceWalk()
{
    while (!open_.empty()) {
        Level& level = open_.back();
        if (!level.next) {
            const EntityPtr element = level.element;
            open_.pop_back();
            if (element) {
                element->SetClosed(true);
                element->ForgetNames();
            }
            return element;
        }
        XML::Node& node = *level.next;
        level.next = node.GetNextSibling();
        const auto entity = MakeRef<CEntity>(node, *this, level.element);
        if (entity->GetElementKind() == ElementKind::Dropped) continue;
        // Newsletters have sheets among their text. Those of the head are read with it.
        const bool is_in_head = level.element && level.element->GetElementKind() == ElementKind::Head;
        if (entity->GetElementKind() == ElementKind::Style && !is_in_head &&
            CSS::IsForPages(entity->GetAttribute(u"media")))
            rules_.AddStylesheetText(ToUtf8(entity->GetText()));
        // Hidden ones, too: they hold the icons that others show.
        if (entity->GetElementKind() == ElementKind::Drawing && node.GetLocalName() == u"svg")
            ApplyPageStyles(rules_, *entity);
        if (entity->GetStyle()->GetDisplay() == Display::None) continue;
        if (IsContainerKind(entity->GetElementKind())) open_.push_back({entity, node.GetFirstChild()});
        return entity;
    }
    return nullptr;
}

EntityPtr CXHTMLProvider::NextEntity()
{
    if (queued_) return std::exchange(queued_, nullptr);
    const EntityPtr entity = AdvanceWalk();
    if (!entity) return nullptr;
    const auto is_shown = [](const EntityPtr& pseudo) {
        return pseudo && !pseudo->GetText().empty() && pseudo->GetStyle()->GetDisplay() != Display::None;
    };
    if (entity->IsClosedContainer()) {
        if (!is_shown(entity->GetAfter())) return entity;
        ResolveFont(*entity->GetAfter()->GetStyle());
        queued_ = entity;
        return entity->GetAfter();
    }
    ResolveFont(*entity->GetStyle());
    if (entity->IsOpenContainer() && is_shown(entity->GetBefore())) {
        ResolveFont(*entity->GetBefore()->GetStyle());
        queued_ = entity->GetBefore();
    }
    return entity;
}

// Fonts

void CXHTMLProvider::ResolveFont(IStyle& style)
{
    const StyleWord word = MakeStyleWord(style.GetFontWeight(), style.GetFontStretch(), style.GetFontStyle());
    const auto [known, is_new] = font_cache_.try_emplace(SFontChoice{style.GetFontFamily(), word});
    if (is_new) known->second = FindFont(known->first.family, word);
    const Font& found = known->second;
    if (found.font != style.GetFontObject() || found.family != style.GetFontFamily())
        style.SetFont(found.family, found.font);
    style.Settle();
}

/// The first family of the list that there is.
CXHTMLProvider::Font CXHTMLProvider::FindFont(std::u16string_view families, StyleWord style)
{
    while (!families.empty()) {
        const std::size_t end = std::min(families.find(u','), families.size());
        const std::u16string family(TrimLeft(TrimRight(families.substr(0, end))));
        families.remove_prefix(std::min(end + 1, families.size()));
        if (family.empty()) continue;
        if (auto font = FindFamily(family, style)) return *font;
    }
    const std::u16string& usual = root_style_->GetFontFamily();
    return {usual.empty() ? u"Arial" : usual, nullptr};
}

std::optional<CXHTMLProvider::Font> CXHTMLProvider::FindFamily(const std::u16string& family, StyleWord style)
{
    // Few machines have these; see `CEntity::TakeText`.
    if (GetSymbolCharacter(family, u' ') && !rules_.FindFontFile(family, style)) return Font{family, nullptr};
    SFontChoice face{family, style};
    const std::uint32_t method =
        CApp::Instance().FindFontWithArialFallback(face, FontMethod::System | FontMethod::Custom);
    // A font of the page comes before one that merely looks like what it asks for.
    const bool is_stand_in = method == FontMethod::System && Ascii::ToLower(face.family) != Ascii::ToLower(family);
    if (method == FontMethod::System && !is_stand_in) return Font{family, nullptr};
    if (method == FontMethod::Custom && fonts_) {
        const std::u16string name = family + u"-" + WidenString(std::to_string(style));
        Content::TextFontPtr font = fonts_->RegisterFont(name, nullptr);
        if (!font) font = fonts_->RegisterFont(name, CApp::Instance().GetCustomFontStream(face));
        if (font) return Font{family, font};
    }
    if (const std::u16string* file = rules_.FindFontFile(family, style); file && fonts_)
        if (const Content::TextFontPtr font = fonts_->FindFont(*file)) return Font{family, font};
    if (is_stand_in) return Font{family, nullptr};
    return std::nullopt;
}

} // namespace QV::XHTML
