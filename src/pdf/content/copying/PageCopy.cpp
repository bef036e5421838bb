// Copies of pages, also of other documents.
#include "pdf/content/pages/Pages.h"
#include "platform/documents/Document.h"

namespace QV::PDF {

namespace {

/// The value for a page of another place. Content and resources are shared, since whoever changes them makes copies;
/// other streams, such as metadata, are changed as they stand.
IObject* MakeValueFor(IDOMService& service, std::string_view key, IObject* value)
{
    IObject* source = ResolveObject(value);
    if (!source) return nullptr;
    CObjectStorage& storage = service.GetObjectStorage();
    const bool is_indirect = source->IsContainer() && source->IsIndirect();
    const bool is_shared = is_indirect && (key == "Contents" || key == "Resources");
    IObject* own = service.Import(source);
    if (!is_shared) own = own->Clone(storage);
    return is_indirect ? storage.MakeReference(own) : own;
}

/// What a page has from the nodes above it, it needs itself elsewhere.
void CopyInherited(IDictionary& page, IDictionary& target)
{
    const std::pair<std::string_view, ObjectType> attributes[] = {{"Resources", ObjectType::Dictionary},
                                                                  {"MediaBox", ObjectType::Array},
                                                                  {"CropBox", ObjectType::Array},
                                                                  {"Rotate", ObjectType::Numeric}};
    for (const auto& [key, type] : attributes) {
        IObject* value = target.GetRaw(key) ? nullptr : GetInheritedValue(&page, key, type);
        if (value) target.Set(key, MakeValueFor(target.GetOwner(), key, value));
    }
}

/// Annotations, tags and article threads belong to the page itself.
bool IsCopied(std::string_view key, bool within_document)
{
    const auto is_one_of = [&](std::initializer_list<std::string_view> keys) {
        return std::find(keys.begin(), keys.end(), key) != keys.end();
    };
    if (!within_document)
        return is_one_of({"Contents", "Resources", "MediaBox", "CropBox", "Rotate", "UserUnit", "Group"});
    return !is_one_of({"Parent", "Annots", "StructParents", "B", "DPart"});
}

} // namespace

ISmartPtr<IPageEx> CPages::InsertPageCopy(IPageEx& source, std::uint32_t index)
{
    if (index > GetCount()) ThrowError(Error::OutOfRange);
    // What was changed in the source may wait to be written.
    if (IDocObject* wrapper = QueryInterface<IDocObject>(&source)) wrapper->Flush();
    IDictionary& original = source.GetDictionary();
    IDictionary* page = GetFactory().MakeDictionary();
    for (const auto& entry : original.GetEntries()) {
        if (!IsCopied(entry.key, &original.GetOwner() == &GetService())) continue;
        if (IObject* value = MakeValueFor(GetService(), entry.key, entry.value)) page->Set(entry.key, value);
    }
    CopyInherited(original, *page);
    page->Set("Type", GetFactory().MakeName("Page"));
    InsertPageDictionary(*page, index);
    FireEvent(DocEvent::PageInserted, *page);
    return CPage::FromObject(page);
}

} // namespace QV::PDF
