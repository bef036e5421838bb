// Places for fields on pages.
#include "pdf/annots/AnnotsList.h"
#include "pdf/annots/Widgets.h"
#include "pdf/forms/FieldIndex.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/FormFields.h"

namespace QV::PDF {

// Without `before` this is the place behind the last annotation. One that isn't in this page's
// list is an error, not the end.
static std::uint32_t GetPosition(const CAnnotsEx& list, const IAnnot* before, const IDictionary& page)
{
    if (!before) return list.GetCount();
    const std::int32_t index = list.IndexOf(GetDictionaryOf(*before, page));
    if (index < 0) ThrowError(Error::InvalidParam);
    return std::uint32_t(index);
}

static void MarkAsWidget(IDictionary& widget)
{
    widget.Set("Type", widget.GetFactory().MakeName("Annot"));
    widget.Set("Subtype", widget.GetFactory().MakeName("Widget"));
}

// Whatever can be refused is checked before the first change, so an error leaves field and page as
// they were. A signature that has a widget already is refused.
ISmartPtr<IWidget> CAnnotsList::CreateWidget(IFormField& object, const IAnnot* before)
{
    IDictionary& page = page_->GetDictionary();
    IDictionary& field = GetFieldOf(GetDictionaryOf(object, page));
    const std::uint32_t position = GetPosition(GetList(), before, page);
    const bool is_signature = GetFieldType(field) == FieldType::Signature;
    if (is_signature && GetWidgetCount(field)) ThrowError(Error::InvalidUse);
    std::optional<CKnownTreeEdits> edits;
    // A field that is one with its widget gets split below, which changes the tree itself, so the
    // edits are not announced as known ones.
    if (!IsMergedWithWidget(field)) edits.emplace(page.GetOwner());
    // A signature is one with its only place, where all programs look for it.
    IDictionary& widget = is_signature ? field : *page.GetFactory().MakeDictionary();
    // A field that was its own widget is divided first, so that the old place and the new one
    // become kids side by side.
    if (!is_signature) AttachWidget(SeparateFieldFromWidget(field), widget);
    MarkAsWidget(widget);
    GetList().InsertDictionary(widget, position, true);
    InitWidgetDefaults(widget);
    return CreateWidgetObject(&widget);
}

// Copies the looks and settings of a widget for a field of the same type, which may be another
// field than the source's. Signatures are refused, since they have a single place.
ISmartPtr<IWidget> CAnnotsList::CopyWidget(IWidget& source_object, IFormField& object, const IAnnot* before)
{
    IDictionary& page = page_->GetDictionary();
    IDictionary& source = GetDictionaryOf(source_object, page);
    IDictionary& field = GetFieldOf(GetDictionaryOf(object, page));
    const std::uint32_t position = GetPosition(GetList(), before, page);
    const FieldType type = GetFieldType(field);
    if (type == FieldType::Signature || GetFieldType(source) != type) ThrowError(Error::InvalidParam);
    CObjectStorage& storage = page.GetFactory();
    IDictionary& copy = *storage.MakeDictionary();
    // Left out is what ties the source to its page, its kids and the structure tree, and what
    // belongs to the field: the copy gets that from its new one.
    for (const auto& [key, value] : source.GetEntries())
        if (key != "P" && key != "Kids" && key != "StructParent" && !IsFieldKey(key))
            copy.Set(key, value->Clone(storage));
    // In a widget that is one with its field, AA also holds the field's actions, which must not
    // come along.
    if (IDictionary* actions = GetOwn<IDictionary>(copy, "AA"))
        for (const std::string_view key : FieldActionKeys) actions->Remove(key);
    GetList().PlaceCopy(copy, source);
    AttachWidget(SeparateFieldFromWidget(field), copy);
    GetList().InsertDictionary(copy, position, true);
    InvalidateButtonAppearance(copy);
    return CreateWidgetObject(&copy);
}

} // namespace QV::PDF
