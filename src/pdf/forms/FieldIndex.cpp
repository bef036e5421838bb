/*
 * Walks a form's field tree once and keeps the fields in order, the place of each, and nodes by
 * full name. Get and GetNames compare the stored form and tree number with the present ones and
 * read again when they differ. Add updates only the names, so Get also reads again after it, while
 * GetNames doesn't. CKnownTreeEdits carries the stored number across edits that leave the index
 * true.
 */
#include "pdf/forms/FieldIndex.h"

#include "pdf/forms/FieldTree.h"
#include "pdf/forms/Limits.h"

namespace QV::PDF {

class CFieldIndex::CReader {
public:
    explicit CReader(CFieldIndex& index) : index_(index) {}

    void Read(const IArray* nodes, const std::u16string* group)
    {
        // What lies deeper is left out without an error; the guard below isn't reached at the
        // limit.
        if (depth_ == Limits::FieldDepth) return;
        const CDepthGuard guard(depth_, Limits::FieldDepth);
        for (std::uint32_t position = 0; nodes && position < nodes->GetCount(); ++position) {
            IDictionary* node = nodes->GetDictionary(position);
            // Entering a node just once ends the walk when "Kids" leads back to an ancestor.
            if (node && visited_.Enter(node)) ReadNode(*node, group);
        }
    }

private:
    /// `group` is null below a node without a name.
    void ReadNode(IDictionary& node, const std::u16string* group)
    {
        std::optional<std::u16string> name = group ? GetPartialName(node) : std::nullopt;
        // In group "a" a node "b" becomes "a.b", and one with an empty name becomes "a". At the
        // top the group is empty and the node's own name stands alone.
        if (name && !group->empty()) name = name->empty() ? *group : *group + u"." + *name;
        if (name && name->size() > Limits::FieldName) name.reset();
        const bool is_group = IsFieldGroup(node);
        const bool is_used = is_group || GetFieldType(node) != FieldType::None;
        // A node with an empty name has its group's full name by now, and would push the group out
        // of the map.
        if (name && !GetPartialName(node)->empty()) {
            IDictionary*& known = index_.names_[*name];
            // A later field or group replaces an earlier node, but one that is neither only fills
            // a gap.
            if (is_used || !known) known = &node;
        }
        if (!is_used) return;
        if (is_group) return Read(node.GetArray("Kids"), name && !name->empty() ? &*name : nullptr);
        index_.places_.emplace(&node, std::uint32_t(index_.fields_.size()));
        index_.fields_.push_back(&node);
    }

    CFieldIndex& index_;
    CVisitedSet<const IDictionary*> visited_;
    std::uint32_t depth_ = 0;
};

const CFieldIndex& CFieldIndex::Get(IDictionary& form)
{
    CFieldIndex& index = form.GetOwner().GetCache<CFieldIndex>();
    if (!index.IsCurrent(form) || index.is_order_old_) index.Read(form);
    return index;
}

CFieldIndex& CFieldIndex::GetNames(IDictionary& form)
{
    CFieldIndex& index = form.GetOwner().GetCache<CFieldIndex>();
    if (!index.IsCurrent(form)) index.Read(form);
    return index;
}

bool CFieldIndex::IsCurrent(const IDictionary& form) const
{
    return form_ == &form && tree_number_ == form.GetFactory().GetTreeNumber();
}

void CFieldIndex::Read(IDictionary& form)
{
    fields_.clear();
    places_.clear();
    names_.clear();
    known_fields_.clear();
    const std::u16string top;
    CReader(*this).Read(form.GetArray("Fields"), &top);
    form_ = &form;
    // Without this number the next question would read the whole tree again.
    tree_number_ = form.GetFactory().GetTreeNumber();
    is_order_old_ = false;
}

void CFieldIndex::Add(std::u16string_view full_name, IDictionary& node)
{
    names_.insert_or_assign(std::u16string(full_name), &node);
    is_order_old_ = true;
}

IDictionary* CFieldIndex::Find(std::u16string_view full_name) const
{
    std::u16string name;
    // ".a..b." becomes "a.b": a dot is taken only after a letter, and the last one is dropped
    // below.
    for (const char16_t letter : full_name)
        if (letter != '.' || (!name.empty() && name.back() != '.')) name += letter;
    if (name.ends_with(u'.')) name.pop_back();
    const auto found = names_.find(name);
    return found != names_.end() ? found->second : nullptr;
}

bool CFieldIndex::IsField(IDictionary& node)
{
    if (known_fields_.contains(&node)) return true;
    const bool is_field = PDF::IsField(node);
    // Only a yes is remembered, since a node that is no field yet may become one.
    if (is_field) known_fields_.insert(&node);
    return is_field;
}

std::int32_t CFieldIndex::IndexOf(const IDictionary& field) const
{
    const auto found = places_.find(&field);
    return found != places_.end() ? std::int32_t(found->second) : -1;
}

CKnownTreeEdits::CKnownTreeEdits(IDOMService& service)
    : index_(service.GetCache<CFieldIndex>()),
      storage_(service.GetObjectStorage()),
      is_current_(index_.tree_number_ == storage_.GetTreeNumber())
{}

CKnownTreeEdits::~CKnownTreeEdits()
{
    // If the number was 7 at the start and edits made it 9, the index now counts as read at 9. An
    // index that was old before stays old, as its number is left alone.
    if (is_current_) index_.tree_number_ = storage_.GetTreeNumber();
}

} // namespace QV::PDF
