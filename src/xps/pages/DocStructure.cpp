/*
 * Presents a document's outline as a tree and keeps that tree in step with its XML. The XML is a
 * flat list of entries whose nesting follows from their levels and order alone, so each insertion,
 * removal or move changes both the list and the children. An entry with all its descendants is one
 * unbroken run of elements, which is what lets it be moved or removed as a whole. `GetOutline`
 * reads the tree once and keeps it. Entries point back at the structure, which detaches them when
 * it goes.
 */
#include "xps/pages/DocStructure.h"

#include "xps/Document.h"
#include "xps/Limits.h"
#include "xps/Package.h"
#include "xps/package/Elements.h"
#include "xps/pages/Links.h"

#include <functional>

namespace QV::XPS {

constexpr std::u16string_view OutlineName = u"DocumentStructure.Outline";

// Entries

void COutlineItem::Detach()
{
    // Callers may still hold the entry. Without a structure its methods answer with nothing or
    // throw, so each must check this before it touches `element_`, which is left as it was.
    structure_ = nullptr;
    parent_ = nullptr;
    for (const ISmartPtr<COutlineItem>& child : children_) child->Detach();
    children_.clear();
}

void COutlineItem::RequireEntry() const
{
    // The root has no parent and is refused too: it stands for the whole outline and has neither
    // description nor target of its own.
    if (!structure_ || !parent_) ThrowError(Error::InvalidUse);
}

/// Entries without a level stand at the top.
static std::int32_t ReadLevel(const XML::Node& element)
{
    return element.FindAttribute(u"OutlineLevel") ? std::max(element.GetAttributeInt(u"OutlineLevel"), 1) : 1;
}

std::int32_t COutlineItem::GetLevel() const
{
    return parent_ ? ReadLevel(*element_) : 0;
}

void COutlineItem::ReadChildren()
{
    // The chain of entries that can still get children, with the root at its bottom. Levels 1, 3,
    // 2 put both the 3 and the 2 under the 1: the 2 closes the 3, but not the 1.
    std::vector<COutlineItem*> open{this};
    for (XML::Node* entry = element_->GetFirstChild(); entry; entry = entry->GetNextSibling()) {
        if (entry->GetType() != XML::NodeType::Element) continue;
        const std::int32_t level = ReadLevel(*entry);
        // The root is never popped. The second condition closes entries that lie too deep, so
        // deeper ones become siblings instead of nesting without end.
        while (open.size() > 1 && (open.back()->GetLevel() >= level || open.size() > Limits::OutlineDepth))
            open.pop_back();
        COutlineItem& parent = *open.back();
        parent.children_.push_back(MakeRef<COutlineItem>(*structure_, *entry, &parent));
        open.push_back(parent.children_.back().Get());
    }
}

std::u16string COutlineItem::GetDescription() const
{
    return structure_ ? std::u16string(element_->GetAttributeValue(u"Description")) : std::u16string();
}

void COutlineItem::SetDescription(std::u16string_view text)
{
    RequireEntry();
    if (text.empty()) ThrowError(Error::InvalidParam);
    element_->SetAttribute(u"Description", text);
}

// Targets

SLinkTarget COutlineItem::Resolve() const
{
    if (!structure_ || !IsLocalTarget()) return {};
    CDocument& document = structure_->GetDocument();
    return document.GetOwner().ResolveLinkUri(GetUri(), structure_->GetFolder(), &document);
}

std::int32_t COutlineItem::GetDestination(qv_point& point) const
{
    return GetPlace(Resolve(), point);
}

bool COutlineItem::IsLocalTarget() const
{
    // A colon is taken as the end of a scheme and so as a target outside. An empty target isn't
    // local either, and `GetExternalTarget` gives an empty string for it.
    return structure_ && !GetUri().empty() && GetUri().find(u':') == std::u16string_view::npos;
}

std::u16string COutlineItem::GetTargetName() const
{
    return IsLocalTarget() ? GetFragmentName(GetUri()) : std::u16string();
}

std::u16string COutlineItem::GetExternalTarget() const
{
    return structure_ && !IsLocalTarget() ? std::u16string(GetUri()) : std::u16string();
}

void COutlineItem::SetTargetName(std::u16string_view name, IDocumentEx& document)
{
    RequireEntry();
    SetTarget(structure_->GetDocument().GetOwner().MakeLinkUri(name, document, structure_->GetFolder()));
}

void COutlineItem::SetTarget(std::u16string_view uri)
{
    RequireEntry();
    if (uri.empty()) ThrowError(Error::InvalidParam);
    element_->SetAttribute(u"OutlineTarget", uri);
}

// The tree

std::size_t COutlineItem::FindChild(const IOutlineItem* child) const
{
    const auto found = std::find_if(children_.begin(), children_.end(),
                                    [&](const ISmartPtr<COutlineItem>& own) { return own.Get() == child; });
    // Throws for entries that aren't direct children, so callers can use the place without
    // checking it.
    if (found == children_.end()) ThrowError(Error::InvalidParam);
    return std::size_t(found - children_.begin());
}

ISmartPtr<IOutlineItem> COutlineItem::GetFirstChild()
{
    return children_.empty() ? nullptr : children_.front();
}

ISmartPtr<IOutlineItem> COutlineItem::GetNextChild(const IOutlineItem& child)
{
    const std::size_t next = FindChild(&child) + 1;
    return next < children_.size() ? children_[next] : nullptr;
}

// Its neighbours must not become its children when the list is read again, nor their children its own.
std::int32_t COutlineItem::GetChildLevel(std::size_t place) const
{
    // With children at levels 3 and 2, an entry put before the first gets 3. With 2 it would take
    // the 3 as its child when the list is read again.
    if (place < children_.size()) return children_[place]->GetLevel();
    return place ? children_[place - 1]->GetLevel() : GetLevel() + 1;
}

XML::Node* COutlineItem::GetLastElement() const
{
    // Follows the last children down to the end of the run. A root without children has no entry
    // at all and gives null.
    const COutlineItem* last = this;
    while (!last->children_.empty()) last = last->children_.back().Get();
    return last->parent_ ? last->element_ : nullptr;
}

XML::Node* COutlineItem::GetElementBefore(std::size_t place) const
{
    // A new entry must stand behind all descendants of the one before it, not just behind that
    // one, or it would cut their run in two.
    if (place) return children_[place - 1]->GetLastElement();
    return parent_ ? element_ : nullptr;
}

std::vector<XML::Node*> COutlineItem::ListElements() const
{
    // Collected before anything is changed, since moving or removing an element would break the
    // chain of siblings that is followed here.
    std::vector<XML::Node*> elements;
    const XML::Node* last = GetLastElement();
    for (XML::Node* element = element_; element; element = element->GetNextSibling()) {
        elements.push_back(element);
        if (element == last) break;
    }
    return elements;
}

ISmartPtr<IOutlineItem> COutlineItem::InsertChild(std::u16string_view description, const IOutlineItem* before)
{
    if (!structure_) ThrowError(Error::InvalidUse);
    const std::size_t place = before ? FindChild(before) : children_.size();
    // The level and the element before are worked out from the old children, so both must come
    // before the new entry joins them.
    const std::int32_t level = GetChildLevel(place);
    XML::Node& outline = *structure_->GetOutlineElement();
    XML::Node& entry = *outline.InsertChild(GetElementBefore(place), GetNameIn(outline, u"OutlineEntry"));
    entry.SetAttributeInt(u"OutlineLevel", level);
    entry.SetAttribute(u"Description", description);
    const ISmartPtr<COutlineItem> item = MakeRef<COutlineItem>(*structure_, entry, this);
    children_.insert(children_.begin() + std::ptrdiff_t(place), item);
    return item;
}

void COutlineItem::RemoveChild(IOutlineItem& child)
{
    const std::size_t place = FindChild(&child);
    // Keeps the entry alive after the erase, until it is detached. Its elements are removed first,
    // because listing them needs the children that `Detach` clears.
    const ISmartPtr<COutlineItem> item = children_[place];
    for (XML::Node* element : item->ListElements()) structure_->GetOutlineElement()->RemoveChild(*element);
    children_.erase(children_.begin() + std::ptrdiff_t(place));
    item->Detach();
}

void COutlineItem::MoveTo(IOutlineItem& new_parent, const IOutlineItem* before)
{
    RequireEntry();
    auto* parent = dynamic_cast<COutlineItem*>(&new_parent);
    // A detached parent has no structure and fails here as well.
    if (!parent || parent->structure_ != structure_) ThrowError(Error::InvalidParam);
    // An entry can't go into itself or one of its descendants, which would cut that part of the
    // tree off from the root.
    for (const COutlineItem* item = parent; item; item = item->parent_)
        if (item == this) ThrowError(Error::InvalidUse);
    const std::size_t old_place = parent_->FindChild(this);
    std::size_t place = before ? parent->FindChild(before) : parent->children_.size();
    // Both places mean no move: before itself, or before the one that follows it already. For the
    // entry at 1, these are 1 and 2.
    if (parent == parent_ && (place == old_place || place == old_place + 1)) ThrowError(Error::InvalidParam);

    const std::vector<XML::Node*> elements = ListElements();
    // The erase below may drop the last other reference to this entry.
    const ISmartPtr<COutlineItem> self(this);
    parent_->children_.erase(parent_->children_.begin() + std::ptrdiff_t(old_place));
    // The erase moved later siblings down by one: going from 0 to before the child at 3 now means
    // place 2.
    if (parent == parent_ && old_place < place) --place;
    // Descendants shift by as much as the entry, so their nesting stays: levels 3 and 4 moved to
    // where 1 is needed shift by -2 and become 1 and 2.
    const std::int32_t shift = parent->GetChildLevel(place) - GetLevel();
    // Asked after the erase, so that it can't be one of the elements that are about to move. Each
    // moved element then becomes the one to follow, which keeps their order.
    XML::Node* after = parent->GetElementBefore(place);
    for (XML::Node* element : elements) {
        if (shift) element->SetAttributeInt(u"OutlineLevel", ReadLevel(*element) + shift);
        structure_->GetOutlineElement()->MoveAfter(after, *element);
        after = element;
    }
    parent->children_.insert(parent->children_.begin() + std::ptrdiff_t(place), self);
    parent_ = parent;
}

// The document

CDocStructure::~CDocStructure()
{
    if (outline_) outline_->Detach();
}

XML::Node* CDocStructure::GetOutlineElement() const
{
    XML::Node* root = part_->GetXmlDocument()->GetRoot();
    XML::Node* outline = root ? FindElement(*root, OutlineName) : nullptr;
    return outline ? outline->GetFirstChild() : nullptr;
}

ISmartPtr<IOutlineItem> CDocStructure::GetOutline(std::u16string_view language)
{
    XML::Node* element = GetOutlineElement();
    // A language is for making an outline that isn't there yet. Without one, a missing outline
    // gives null and the part stays as it is.
    if (element && !language.empty()) ThrowError(Error::InvalidParam);
    if (outline_) return outline_;
    if (!element) {
        if (language.empty()) return nullptr;
        XML::Node* root = part_->GetXmlDocument()->GetRoot();
        if (!root) {
            root = part_->GetXmlDocument()->GetRoot(u"DocumentStructure");
            // The new root gets the namespace of the package's format before anything is put into
            // it.
            ConvertFlavour(document_.GetOwner().GetFormat());
        }
        XML::Node* outline = FindElement(*root, OutlineName);
        if (!outline) outline = root->InsertChild(nullptr, GetNameIn(*root, OutlineName));
        element = outline->AddChild(GetNameIn(*root, u"DocumentOutline"));
        element->SetAttribute(u"xml:lang", language);
    }
    outline_ = MakeRef<COutlineItem>(*this, *element, nullptr);
    outline_->ReadChildren();
    return outline_;
}

std::u16string CDocStructure::GetLanguage() const
{
    const XML::Node* element = GetOutlineElement();
    return element ? std::u16string(element->GetAttributeValue(u"xml:lang")) : std::u16string();
}

ISmartPtr<IOutlineItem> CDocStructure::FindItemForPage(std::uint32_t page)
{
    // Also makes sure that `outline_` is read, which is used below.
    if (!GetOutline({})) return nullptr;
    // Each turn of a page asks.
    const std::pair state(part_->GetXmlDocument()->GetChangeNumber(),
                          document_.GetPart()->GetXmlDocument()->GetChangeNumber());
    // The list is kept until the XML of the outline or of the document changes, as either can
    // change where entries lead.
    if (page_items_state_ != state) {
        page_items_.clear();
        const std::function<void(const COutlineItem&)> add = [&](const COutlineItem& parent) {
            for (const ISmartPtr<COutlineItem>& item : parent.GetChildren()) {
                const SLinkTarget target = item->Resolve();
                if (target.document.Get() == &document_) page_items_.push_back({target.page, item});
                add(*item);
            }
        };
        add(*outline_);
        page_items_state_ = state;
    }
    const SPageItem* best = nullptr;
    // Takes the nearest page at or before the one asked for, and the first entry among equals.
    // With entries at 0, 4, 4 and 9, page 6 gets the first one at 4.
    for (const SPageItem& item : page_items_)
        if (item.page >= 0 && std::uint32_t(item.page) <= page && (!best || item.page > best->page)) best = &item;
    return best ? best->item : nullptr;
}

void CDocStructure::ConvertFlavour(Format format)
{
    if (XML::Node* root = part_->GetXmlDocument()->GetRoot())
        root->SetAttribute(u"xmlns", GetNamespace(format, Word::DocumentStructure));
}

} // namespace QV::XPS
