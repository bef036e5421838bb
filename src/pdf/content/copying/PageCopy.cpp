#include "pdf/content/copying/PageCopy.h"

#include "pdf/content/pages/Pages.h"
#include "pdf/content/pages/UsedResources.h"
#include "pdf/core/DocProps.h"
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

IObject* FindInheritedAttribute(IDictionary& page, std::string_view key)
{
    return GetInheritedValue(&page, key,
                             key == "Resources" ? ObjectType::Dictionary
                             : key == "Rotate"  ? ObjectType::Numeric
                                                : ObjectType::Array);
}

/// Other entries may lead through the whole document.
bool IsCopiedElsewhere(std::string_view key)
{
    constexpr std::string_view keys[] = {"Contents", "Resources", "MediaBox", "CropBox", "Rotate", "UserUnit", "Group"};
    return std::ranges::find(keys, key) != std::end(keys);
}

std::uint32_t& GetArchiveLevel(IDictionary& object)
{
    return object.GetOwner().GetDocProps().GetSaveOptions().pdfa_level;
}

/// The level is no object of the document, so that its undo knows nothing of it.
class CUndoArchiveLevel final : public CRefCounter<Viewer::IUndoOperation> {
public:
    explicit CUndoArchiveLevel(IDictionary& page) : page_(&page), other_level_(GetArchiveLevel(page)) {}

    void Undo() override { Exchange(); }
    void Redo() override { Exchange(); }
    bool Touches(const Viewer::RichContentSet&) override { return false; }
    bool IsEmpty() const override { return false; }

private:
    void Exchange()
    {
        if (page_.IsAlive()) std::swap(other_level_, GetArchiveLevel(*page_));
    }

    CObjectHandle<IDictionary> page_;
    std::uint32_t other_level_;
};

/// A document promises for archives what all its pages keep. Tags stay behind, and the levels with an "a" want them.
void LowerArchiveLevel(IDictionary& source, IDictionary& target)
{
    if (&source.GetOwner() == &target.GetOwner()) return;
    std::uint32_t& level = GetArchiveLevel(target);
    if (!level || (GetArchiveLevel(source) == level && (level & 0xF) != 0xA)) return;
    if (const auto operation = BeginUndoOperation(&target))
        operation->SetUndoOperation(MakeRef<CUndoArchiveLevel>(target));
    level = 0;
}

} // namespace

void CopyPageEntries(IDictionary& source, IDictionary& target, const PageValueMaker& make_value)
{
    LowerArchiveLevel(source, target);
    CopyInheritedAttributes(source);
    constexpr std::string_view left_out[] = {"Annots", "B", "DPart", "Parent", "StructParents", "Type"};
    const auto copy = [&](std::string_view key, IObject* value) {
        if (IObject* own = value ? make_value(key, value) : nullptr) target.Set(key, own);
    };
    for (const auto& entry : source.GetEntries())
        if (std::ranges::find(left_out, entry.key) == std::end(left_out)) copy(entry.key, entry.value);
    for (const std::string_view key : InheritedKeys)
        if (!target.GetRaw(key)) copy(key, FindInheritedAttribute(source, key));
}

ISmartPtr<IPageEx> CPages::InsertPageCopy(IPageEx& source, std::uint32_t index)
{
    if (index > GetCount()) ThrowError(Error::OutOfRange);
    // What was changed in the source may wait to be written.
    if (IDocObject* wrapper = QueryInterface<IDocObject>(&source)) wrapper->Flush();
    IDictionary& original = source.GetDictionary();
    IDictionary* page = GetFactory().MakeDictionary();
    const bool is_own = &original.GetOwner() == &GetService();
    CopyPageEntries(original, *page, [&](std::string_view key, IObject* value) {
        if (!is_own && key == "Resources") value = GetUsedResources(original);
        return is_own || IsCopiedElsewhere(key) ? MakeValueFor(GetService(), key, value) : nullptr;
    });
    page->Set("Type", GetFactory().MakeName("Page"));
    InsertPageDictionary(*page, index);
    FireEvent(DocEvent::PageInserted, *page);
    return CPage::FromObject(page);
}

} // namespace QV::PDF
