#include "html/source/Entity.h"

#include "base/Unicode.h"
#include "css/ValueReader.h"
#include "fonts/SymbolCharacters.h"
#include "html/Limits.h"
#include "html/source/Attributes.h"
#include "html/source/Provider.h"
#include "platform/text/TextHelpers.h"
#include "system/CodePages.h"

namespace QV::XHTML {

namespace {

constexpr char16_t LineEnd = u'\r';

/// To the next column of eight, as programs show their text.
std::u16string ExpandTabs(std::u16string_view text)
{
    constexpr std::size_t columns = 8;
    std::u16string expanded;
    std::size_t line_start = 0;
    for (const char16_t unit : text) {
        if (unit == u'\t')
            expanded.append(columns - (expanded.size() - line_start) % columns, u' ');
        else
            expanded += unit;
        if (unit == LineEnd) line_start = expanded.size();
    }
    return expanded;
}

/// No-break spaces stay.
std::u16string CollapseBlanks(std::u16string_view text)
{
    std::u16string collapsed;
    collapsed.reserve(text.size());
    for (const char16_t unit : text) {
        const bool is_blank = unit == u' ' || unit == u'\t' || unit == u'\n' || unit == u'\r' || unit == u'\f';
        if (!is_blank)
            collapsed += unit;
        else if (!collapsed.ends_with(u' '))
            collapsed += u' ';
    }
    return collapsed;
}

/// Letters behind it count as the first of a word; those behind an apostrophe or an opening bracket don't.
bool EndsWord(char16_t unit)
{
    constexpr std::u16string_view separators = u" \t\r\u00A0\u3000)]}>+-,./:";
    return separators.find(unit) != std::u16string_view::npos || (unit >= 0x2000 && unit <= 0x200B);
}

void Capitalize(std::u16string& text)
{
    bool begins_word = true;
    for (std::size_t index = 0; index < text.size();) {
        const std::size_t first = index;
        const char32_t character = NextCodePoint(text, index);
        if (begins_word && OS::GetCharacterKind(character) != OS::CharacterKind::Other) {
            std::u16string letter = text.substr(first, index - first);
            OS::ChangeCase(letter, true);
            text.replace(first, index - first, letter);
        }
        begins_word = EndsWord(text[index - 1]);
    }
}

/// The rules of a style element.
std::u16string GetDirectText(const XML::Node& element)
{
    std::u16string text;
    for (const XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Text || child->GetType() == XML::NodeType::CDATA)
            text += child->GetValue();
    return text;
}

} // namespace

CEntity::CEntity(XML::Node& node, CXHTMLProvider& provider, const EntityPtr& parent) : node_(node), parent_(parent)
{
    if (node.GetType() == XML::NodeType::Element) {
        if (parent) child_number_ = ++parent->met_children_;
        TakeElement(provider);
    } else if (node.GetType() == XML::NodeType::Text || node.GetType() == XML::NodeType::CDATA) {
        kind_ = ElementKind::Text;
        style_ = parent ? parent->GetTextStyle() : provider.GetRootStyle().CreateStyle();
        TakeText(node.GetValue());
    }
}

CEntity::CEntity(CEntity& owner, ElementKind pseudo)
    : node_(owner.node_),
      style_(owner.style_->CreateStyle()),
      kind_(pseudo)
{}

const StylePtr& CEntity::GetTextStyle()
{
    if (!text_style_) text_style_ = style_->CreateStyle();
    return text_style_;
}

void CEntity::TakeElement(CXHTMLProvider& provider)
{
    const SElementType type = provider.FindElement(GetElementName(node_));
    kind_ = type.kind;
    if (kind_ == ElementKind::Dropped) return;
    style_ = (parent_ ? *parent_->style_ : provider.GetRootStyle()).CreateStyle();
    provider.ApplyDefaultStyles(*this);
    ApplyAttributes(*this, provider);
    switch (kind_) {
    case ElementKind::Html:
    case ElementKind::Head: return;
    case ElementKind::Style: text_ = GetDirectText(node_); return;
    case ElementKind::Link: text_ = GetAddress(u"href"); return;
    case ElementKind::Font: kind_ = ElementKind::Generic; return;
    case ElementKind::WordBreak:
        kind_ = ElementKind::Text;
        text_ = u"\u200B";
        return;
    default: break;
    }
    if (type.has_author_styles) provider.ApplyAuthorStyles(*this);
}

void CEntity::TakeText(std::u16string_view text)
{
    if (style_->GetWhiteSpace() == WhiteSpace::Pre)
        text_ = ExpandTabs(ReplaceLineEnds(text, std::u16string_view(&LineEnd, 1)));
    else
        text_ = CollapseBlanks(text);
    // The bullets of office and mail programs are letters of symbol fonts.
    const std::u16string& family = style_->GetFontFamily();
    if (!style_->GetFontObject() && GetSymbolCharacter(family, u' ')) {
        for (char16_t& unit : text_)
            if ((unit > u' ' && unit < 0x100 && unit != 0xA0) || (unit >= 0xF000 && unit < 0xF100))
                unit = GetSymbolCharacter(family, unit).value_or(unit);
    }
    switch (style_->GetTextTransform()) {
    case TextTransform::None: break;
    case TextTransform::Capitalize: Capitalize(text_); break;
    case TextTransform::Uppercase: OS::ChangeCase(text_, true); break;
    case TextTransform::Lowercase: OS::ChangeCase(text_, false); break;
    }
}

bool CEntity::IsBlockDisplay() const
{
    return style_->GetDisplay() == Display::Block || style_->GetDisplay() == Display::ListItem;
}

std::u16string CEntity::GetAttributeW(std::u16string_view name) const
{
    return std::u16string(node_.GetAttributeValue(name));
}

std::u16string CEntity::GetAddress(std::u16string_view name) const
{
    return ReadAddress(node_.GetAttributeValue(name));
}

// For style sheets

std::string CEntity::GetTagName()
{
    return ToUtf8(GetElementName(node_));
}

std::string CEntity::GetAttribute(std::u16string_view name)
{
    if (const XML::Attribute* found = node_.FindAttribute(name)) return ToUtf8(found->GetValue());
    // Links of books are those of XLink, under any prefix.
    if (name != u"href") return {};
    for (const XML::Attribute* one = node_.GetFirstAttribute(); one; one = one->GetNextAttribute())
        if (one->GetLocalName() == name) return ToUtf8(one->GetValue());
    return {};
}

void CEntity::SetProperty(std::string_view name, std::string_view value)
{
    if (name != "content") return style_->SetProperty(name, value);
    if (kind_ != ElementKind::Pseudo) return;
    // Counters and attributes aren't words: "counter(chapter)" is nothing to read.
    std::u16string text;
    CSS::CValueReader reader(value);
    for (; reader.IsString() && reader.GetRest().find_first_of("\"'") == 0; reader.Next())
        text += reader.GetWideString();
    if (reader.GetKind() == CSS::ValueKind::End) text_ = text.substr(0, Limits::AddedTextOfElement);
}

std::uint32_t CEntity::GetChildIndex(std::uint32_t* count)
{
    if (count) *count = parent_ ? parent_->CountChildren() : 0;
    return child_number_;
}

std::uint32_t CEntity::CountChildren()
{
    if (!child_count_)
        for (const XML::Node* child = node_.GetFirstChild(); child; child = child->GetNextSibling())
            child_count_ += child->GetType() == XML::NodeType::Element;
    return child_count_;
}

CSS::INodeStyler* CEntity::GetPseudoElement(CSS::PseudoElement which)
{
    if (which == CSS::PseudoElement::None) return this;
    EntityPtr& pseudo = which == CSS::PseudoElement::Before ? before_ : after_;
    if (!pseudo) pseudo = MakeRef<CEntity>(*this, ElementKind::Pseudo);
    return pseudo.Get();
}

} // namespace QV::XHTML
