/*
 * Keeps the nodes of a document as doubly linked children with singly linked attributes, all made
 * by the document. One field holds the name of a node or, for text, comments and CDATA, its value.
 * Searches by index remember their last hit, so that going through the children in order doesn't
 * start over each time; whatever shifts or renames children must forget those hits. Namespaces
 * depend on ancestors too, so the document counts changes to them, and a namespace search doesn't
 * reuse a hit found under another count.
 */
#include "platform/xml/XmlDocument.h"

#include "base/Numbers.h"
#include "platform/Limits.h"

#include <algorithm>
#include <vector>

namespace QV::XML {

namespace {

struct CharacterRange {
    char16_t first, last;
};

// Compared by UTF-16 unit. Surrogates lie in none of the ranges, so a name with a character beyond
// 0xFFFF is refused.
constexpr CharacterRange NameStart[] = {{':', ':'},       {'A', 'Z'},       {'_', '_'},       {'a', 'z'},
                                        {0xC0, 0xD6},     {0xD8, 0xF6},     {0xF8, 0x2FF},    {0x370, 0x37D},
                                        {0x37F, 0x1FFF},  {0x200C, 0x200D}, {0x2070, 0x218F}, {0x2C00, 0x2FEF},
                                        {0x3001, 0xD7FF}, {0xF900, 0xFDCF}, {0xFDF0, 0xFFFD}};
constexpr CharacterRange NameRest[] = {{'-', '.'}, {'0', '9'}, {0xB7, 0xB7}, {0x300, 0x36F}, {0x203F, 0x2040}};

template<std::size_t Count>
bool IsInside(const CharacterRange (&ranges)[Count], char16_t character)
{
    return std::any_of(std::begin(ranges), std::end(ranges), [&](const CharacterRange& range) {
        return character >= range.first && character <= range.last;
    });
}

void CheckName(std::u16string_view name)
{
    if (!IsName(name)) ThrowError(Error::InvalidFormat);
}

std::u16string_view GetLocalPart(std::u16string_view name)
{
    const std::size_t colon = name.find(u':');
    return colon == name.npos ? name : name.substr(colon + 1);
}

std::optional<std::u16string_view> GetPrefixPart(std::u16string_view name)
{
    const std::size_t colon = name.find(u':');
    if (colon == name.npos) return std::nullopt;
    return name.substr(0, colon);
}

/// A number at the start of the text, behind blanks.
template<class Number>
std::optional<Number> ReadNumber(std::u16string_view text)
{
    const std::size_t start = text.find_first_not_of(u" \t\r\n");
    if (start == text.npos) return std::nullopt;
    std::string digits;
    // At most 64 units are taken, and the first one above 126 ends them, so each fits a char.
    for (const char16_t unit : text.substr(start, 64)) {
        if (unit > 126) break;
        digits += char(unit);
    }
    return ParseNumber<Number>(digits);
}

} // namespace

bool IsName(std::u16string_view text)
{
    return !text.empty() && IsInside(NameStart, text.front()) &&
           std::all_of(text.begin(), text.end(),
                       [](char16_t unit) { return IsInside(NameStart, unit) || IsInside(NameRest, unit); });
}

// Attribute

std::int32_t Attribute::GetValueInt() const
{
    // Read in 64 bits and then clamped, so that "3000000000" gives 2147483647. Blank or unreadable
    // text gives 0.
    return ClampTo<std::int32_t>(double(ReadNumber<std::int64_t>(value_).value_or(0)));
}

double Attribute::GetValueDouble() const
{
    return ReadNumber<double>(value_).value_or(0);
}

std::u16string_view Attribute::GetLocalName() const
{
    return GetLocalPart(name_);
}

std::optional<std::u16string_view> Attribute::GetPrefix() const
{
    return GetPrefixPart(name_);
}

// Name and value

bool Node::HasName() const
{
    // Decides what `text_` means: the name for these types, the value for the other three. GetName
    // and GetValue each return an empty text for the wrong kind.
    return type_ != NodeType::Text && type_ != NodeType::Comment && type_ != NodeType::CDATA;
}

std::u16string_view Node::GetName() const
{
    return HasName() ? text_ : std::u16string_view();
}

std::u16string_view Node::GetValue() const
{
    return HasName() ? std::u16string_view() : text_;
}

void Node::SetValue(std::u16string_view text)
{
    if (HasName()) ThrowError(Error::InvalidUse);
    text_ = document_->Store(text);
    document_->MarkModified();
}

void Node::SetName(std::u16string_view name)
{
    if (!HasName()) ThrowError(Error::InvalidUse);
    CheckName(name);
    text_ = document_->Store(name);
    // The hits of the parent were found by the old name. Those of this node concern its children
    // and still hold.
    if (parent_) parent_->ForgetHits();
    document_->MarkModified();
}

std::optional<std::u16string_view> Node::GetPrefix() const
{
    return GetPrefixPart(GetName());
}

std::u16string_view Node::GetLocalName() const
{
    return GetLocalPart(GetName());
}

// Children

Node::SearchHits& Node::GetHits() const
{
    if (!hits_) hits_ = document_->heap_->New<SearchHits>();
    return *hits_;
}

Node* Node::GetChild(std::uint32_t index) const
{
    if (index >= child_count_) return nullptr;
    SearchHits& hits = GetHits();
    // Goes on from the last child asked for, in either direction, unless that is too far. After
    // child 10, child 6 takes four steps back, while child 4 is below 5 and is counted from the
    // first child.
    if (!hits.child || index < hits.child_index / 2) hits.child = first_child_, hits.child_index = 0;
    for (; hits.child_index < index; ++hits.child_index) hits.child = hits.child->next_;
    for (; hits.child_index > index; --hits.child_index) hits.child = hits.child->previous_;
    return hits.child;
}

Node* Node::FindChild(std::u16string_view name, std::uint32_t count) const
{
    for (Node* child = first_child_; child && count; child = child->next_, --count)
        if (child->type_ == NodeType::Element && child->text_ == name) return child;
    return nullptr;
}

Node* Node::FindElement(std::u16string_view name, std::optional<std::u16string_view> uri, std::uint32_t index,
                        std::uint32_t& count) const
{
    const auto fits = [&](const Node& child) {
        if (child.type_ != NodeType::Element) return false;
        if (!uri) return child.text_ == name;
        if (!name.empty() && child.GetLocalName() != name) return false;
        return child.LookupNamespace(child.GetPrefix().value_or(u"")) == *uri;
    };
    // The hit is reused only by a search that asks the same. It must fit the hit, but that isn't
    // enough: an empty name fits every element of the namespace and counts differently from "p",
    // so whether a name and a namespace were given is compared too. A change of namespaces matters
    // only where `uri` is given.
    SearchHits& hits = GetHits();
    // What fits the last hit is the same search.
    const bool goes_on = hits.element && index >= hits.element_index / 2 && hits.has_uri == uri.has_value() &&
                         hits.has_name != name.empty() &&
                         (!uri || hits.namespace_changes == document_->namespace_changes_) && fits(*hits.element);
    if (!goes_on) {
        hits.element = nullptr;
        hits.element_index = 0;
        hits.has_uri = uri.has_value();
        hits.has_name = !name.empty();
        hits.namespace_changes = document_->namespace_changes_;
    }
    while (hits.element && hits.element_index > index) {
        do hits.element = hits.element->previous_;
        while (hits.element && !fits(*hits.element));
        --hits.element_index;
    }
    // The loop starts with the hit itself and counts it again, so `count` starts at its index.
    // When null is returned, it is the number of all matches, and the last of them stays as the
    // hit; a child appended next is then found from there.
    count = hits.element ? hits.element_index : 0;
    for (Node* child = hits.element ? hits.element : first_child_; child; child = child->next_) {
        if (!fits(*child)) continue;
        hits.element = child;
        hits.element_index = count++;
        if (hits.element_index == index) return child;
    }
    return nullptr;
}

Node* Node::FindByPath(std::u16string_view path)
{
    Node* node = this;
    while (node && !path.empty()) {
        const std::u16string_view name = path.substr(0, path.find(u'/'));
        // The last part has no slash behind it, hence the limit. Empty parts are skipped: "a//b"
        // and "/a/b" mean "a/b".
        path.remove_prefix(std::min(path.size(), name.size() + 1));
        if (!name.empty()) node = node->FindChild(name);
    }
    return node;
}

void Node::LinkBefore(Node& child, Node* before)
{
    // Appending shifts no index, so the hits stay good and a growing list isn't searched from its
    // start each time. The callers see to it that `child` is free and `before` is a child of this
    // node.
    if (before) ForgetHits();
    child.parent_ = this;
    child.next_ = before;
    child.previous_ = before ? before->previous_ : last_child_;
    (child.previous_ ? child.previous_->next_ : first_child_) = &child;
    (before ? before->previous_ : last_child_) = &child;
    ++child_count_;
}

/// Leaves the child's own links alone.
void Node::Unlink(Node& child)
{
    // A child's links can be stale, since ClearChildren and UnlinkChild leave them. It is still a
    // child only if its neighbour, or the start of the list, points to it; otherwise the lists
    // must not be touched.
    const bool is_child = child.parent_ == this && (child.previous_ ? child.previous_->next_ : first_child_) == &child;
    if (!is_child) return;
    ForgetHits();
    (child.previous_ ? child.previous_->next_ : first_child_) = child.next_;
    (child.next_ ? child.next_->previous_ : last_child_) = child.previous_;
    --child_count_;
    document_->MarkModified();
}

void Node::AppendText(std::u16string_view text)
{
    Node* child = document_->NewNode(NodeType::Text);
    child->text_ = document_->Store(text);
    LinkBefore(*child, nullptr);
    document_->MarkModified();
}

Node* Node::AddChild(std::u16string_view name, NodeType type)
{
    return InsertChild(last_child_, name, type);
}

Node* Node::InsertChild(Node* after, std::u16string_view name, NodeType type)
{
    // Both checks come before a node is made, so that a failure changes nothing. Null for `after`
    // means the first place.
    CheckName(name);
    if (after && after->parent_ != this) ThrowError(Error::InvalidUse);
    Node* child = document_->NewNode(type);
    child->text_ = document_->Store(name);
    LinkBefore(*child, after ? after->next_ : first_child_);
    document_->MarkModified();
    return child;
}

void Node::CopyFrom(const Node& source, bool deep)
{
    if (parent_) parent_->ForgetHits();
    ++document_->namespace_changes_;
    // What is copied into itself must not grow while it is read.
    std::vector<std::pair<Node*, const Node*>> open{{this, &source}};
    for (std::size_t index = 0; index < open.size(); ++index) {
        // A copy, not a reference: emplace_back below may move the elements of `open`.
        const auto [target, from] = open[index];
        target->type_ = from->type_;
        target->text_ = document_->Store(from->text_);
        if (from->first_attribute_) target->CopyAttributes(*from);
        if (!deep || !from->first_child_) continue;
        // The children are noted before the target is cleared, as source and target may be the
        // same node. Leaving out this node keeps the copy of an ancestor finite.
        std::vector<const Node*> children;
        for (const Node* child = from->first_child_; child; child = child->next_)
            if (child != this) children.push_back(child);
        target->ClearChildren();
        for (const Node* child : children) {
            Node* copy = document_->NewNode(child->type_);
            target->LinkBefore(*copy, nullptr);
            open.emplace_back(copy, child);
        }
    }
    document_->MarkModified();
}

void Node::RemoveChild(Node& child)
{
    Unlink(child);
    child.parent_ = child.next_ = child.previous_ = nullptr;
    // Hits below the child may rest on declarations above it, which it no longer sees. A child
    // without children has no such hits.
    if (child.first_child_) ++document_->namespace_changes_;
}

void Node::UnlinkChild(Node& child)
{
    // The child keeps its parent and neighbours, so a loop can still step on from it, but
    // AttachChild refuses it. RemoveChild is the one that frees it.
    Unlink(child);
}

void Node::AttachChild(Node& child, Node* before)
{
    const bool is_free = !child.parent_ && !child.next_ && child.document_ == document_;
    if (!is_free || (before && before->parent_ != this)) ThrowError(Error::InvalidUse);
    for (const Node* node = this; node; node = node->parent_)
        if (node == &child) ThrowError(Error::InvalidUse);
    LinkBefore(child, before);
    if (child.first_child_) ++document_->namespace_changes_;
    document_->MarkModified();
}

void Node::ClearChildren()
{
    if (!first_child_) return;
    // The children keep their own links; SortChildren and CopyFrom hold them in a list of their
    // own and go on using them.
    first_child_ = last_child_ = nullptr;
    child_count_ = 0;
    ForgetHits();
    document_->MarkModified();
}

void Node::MoveChild(std::uint32_t from, std::uint32_t to)
{
    if (std::max(from, to) >= child_count_) ThrowError(Error::InvalidParam);
    if (from == to) return;
    Node* child = GetChild(from);
    Unlink(*child);
    // `to` is counted without the moved child. In A B C, moving 0 to 2 leaves B C, where child 2
    // is null, and A goes to the end; moving 2 to 0 puts C before A.
    LinkBefore(*child, GetChild(to));
}

void Node::MoveAfter(Node* after, Node& child)
{
    if (child.parent_ != this || (after && after->parent_ != this)) ThrowError(Error::InvalidUse);
    if (after == &child || after == child.previous_) return;
    Unlink(child);
    LinkBefore(child, after ? after->next_ : first_child_);
}

void Node::SortChildren(std::u16string_view attribute)
{
    std::vector<Node*> children;
    for (Node* child = first_child_; child; child = child->next_) children.push_back(child);
    std::stable_sort(children.begin(), children.end(), [&](const Node* left, const Node* right) {
        // Compared as text, by unit: "10" stands before "2". Children without the attribute count
        // as empty and come first, and equal ones keep their order.
        return left->GetAttributeValue(attribute) < right->GetAttributeValue(attribute);
    });
    ClearChildren();
    for (Node* child : children) LinkBefore(*child, nullptr);
}

// Namespaces

std::u16string_view Node::LookupNamespace(std::u16string_view prefix, bool local_only) const
{
    const std::u16string name = prefix.empty() ? u"xmlns" : u"xmlns:" + std::u16string(prefix);
    // The nearest declaration wins, even an empty one, which takes the default namespace away for
    // what lies below it.
    for (const Node* node = this; node; node = local_only ? nullptr : node->parent_)
        if (const Attribute* declaration = node->FindAttribute(name)) return declaration->value_;
    return {};
}

std::optional<std::u16string_view> Node::LookupPrefix(std::u16string_view uri, bool local_only) const
{
    // A missing attribute reads as empty too, so for an empty `uri` the second test tells whether
    // `xmlns` is there.
    if (GetAttributeValue(u"xmlns") == uri && FindAttribute(u"xmlns")) return u"";
    for (const Attribute* attribute = first_attribute_; attribute; attribute = attribute->next_)
        if (attribute->value_ == uri && attribute->GetPrefix() == u"xmlns") return attribute->GetLocalName();
    return local_only || !parent_ ? std::nullopt : parent_->LookupPrefix(uri, true);
}

bool Node::MatchesName(std::u16string_view uri, std::u16string_view local_name) const
{
    if (!local_name.empty() && GetLocalName() != local_name) return false;
    return uri.empty() || LookupNamespace(GetPrefix().value_or(u"")) == uri;
}

// Attributes

Attribute* Node::FindAttribute(std::u16string_view name) const
{
    if (type_ != NodeType::Element && type_ != NodeType::Declaration) return nullptr;
    Attribute* attribute = first_attribute_;
    while (attribute && attribute->name_ != name) attribute = attribute->next_;
    return attribute;
}

std::u16string_view Node::GetAttributeValue(std::u16string_view name) const
{
    // An instruction has no named attributes: its data is the value of the first one, whatever
    // `name` is asked for.
    const Attribute* attribute = type_ == NodeType::Instruction ? first_attribute_ : FindAttribute(name);
    return attribute ? attribute->value_ : std::u16string_view();
}

std::int32_t Node::GetAttributeInt(std::u16string_view name) const
{
    const Attribute* attribute = FindAttribute(name);
    return attribute ? attribute->GetValueInt() : 0;
}

double Node::GetAttributeDouble(std::u16string_view name) const
{
    const Attribute* attribute = FindAttribute(name);
    return attribute ? attribute->GetValueDouble() : 0;
}

Attribute& Node::AppendAttribute(std::u16string_view name, std::u16string_view value)
{
    Attribute** end = &first_attribute_;
    while (*end) end = &(*end)->next_;
    *end = document_->NewAttribute();
    (*end)->name_ = name;
    (*end)->value_ = value;
    return **end;
}

void Node::CopyAttributes(const Node& source)
{
    // The new list is built aside and put in place at the end, so a node can be copied from
    // itself.
    const Attribute* next = source.first_attribute_;
    Attribute* first = nullptr;
    for (Attribute** end = &first; next; next = next->next_, end = &(*end)->next_) {
        *end = document_->NewAttribute();
        (*end)->name_ = document_->Store(next->name_);
        (*end)->value_ = document_->Store(next->value_);
    }
    first_attribute_ = first;
}

void Node::SetAttribute(std::u16string_view name, std::u16string_view value)
{
    if (type_ == NodeType::Instruction) {
        Attribute& data = first_attribute_ ? *first_attribute_ : AppendAttribute({}, {});
        data.value_ = document_->Store(value);
    } else if (type_ != NodeType::Element && type_ != NodeType::Declaration) {
        ThrowError(Error::InvalidUse);
    } else if (Attribute* attribute = FindAttribute(name)) {
        attribute->value_ = document_->Store(value);
        // Makes the hits of earlier namespace searches void throughout the document. Any name that
        // begins like this counts, which at worst costs a search.
        if (name.starts_with(u"xmlns")) ++document_->namespace_changes_;
    } else {
        CheckName(name);
        if (name.starts_with(u"xmlns")) ++document_->namespace_changes_;
        AppendAttribute(document_->Store(name), document_->Store(value));
    }
    document_->MarkModified();
}

void Node::ReplaceAttributes(const std::map<std::u16string, std::u16string>& attributes)
{
    if (type_ != NodeType::Element) ThrowError(Error::InvalidUse);
    // All names are checked first: a bad one throws while the old attributes are still in place.
    for (const auto& [name, value] : attributes) CheckName(name);
    Attribute** end = &first_attribute_;
    for (const auto& [name, value] : attributes) {
        *end = document_->NewAttribute();
        (*end)->name_ = document_->Store(name);
        (*end)->value_ = document_->Store(value);
        end = &(*end)->next_;
    }
    *end = nullptr;
    ++document_->namespace_changes_;
    document_->MarkModified();
}

void Node::SetAttributeInt(std::u16string_view name, std::int32_t value)
{
    if (type_ == NodeType::Instruction) ThrowError(Error::InvalidUse);
    const std::string digits = std::to_string(value);
    SetAttribute(name, std::u16string(digits.begin(), digits.end()));
}

void Node::SetAttributeDouble(std::u16string_view name, double value)
{
    if (type_ == NodeType::Instruction) ThrowError(Error::InvalidUse);
    const std::string digits = FormatFixed(value, document_->decimals_);
    SetAttribute(name, std::u16string(digits.begin(), digits.end()));
}

void Node::RemoveAttribute(std::u16string_view name)
{
    // `place` is the link that leads to the attribute, so the first one needs no case of its own.
    // A missing attribute is no error and leaves the document unmodified.
    for (Attribute** place = &first_attribute_; *place; place = &(*place)->next_) {
        if ((*place)->name_ != name) continue;
        *place = (*place)->next_;
        if (name.starts_with(u"xmlns")) ++document_->namespace_changes_;
        document_->MarkModified();
        return;
    }
}

void Node::SortAttributes()
{
    std::vector<Attribute*> attributes;
    for (Attribute* attribute = first_attribute_; attribute; attribute = attribute->next_)
        attributes.push_back(attribute);
    const auto key = [](const Attribute* attribute) {
        // False sorts before true, so declarations of namespaces come first: b, xmlns:x, a become
        // xmlns:x, a, b.
        return std::pair(!attribute->name_.starts_with(u"xmlns"), attribute->name_);
    };
    std::stable_sort(attributes.begin(), attributes.end(),
                     [&](const Attribute* left, const Attribute* right) { return key(left) < key(right); });
    Attribute** end = &first_attribute_;
    for (Attribute* attribute : attributes) {
        *end = attribute;
        end = &attribute->next_;
    }
    *end = nullptr;
    if (!attributes.empty()) document_->MarkModified();
}

} // namespace QV::XML
