#include "pdf/content/copying/PageCombiner.h"

#include "pdf/content/links/Destination.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/Dom.h"
#include "platform/Log.h"

namespace QV::PDF {

static void RefuseWhatIsToCome(IDictionary& catalog, std::uint32_t flags)
{
    IDictionary* form = catalog.GetDictionary("AcroForm");
    IArray* fields = form ? form->GetArray("Fields") : nullptr;
    const bool has_fields = fields && fields->GetCount() != 0;
    const bool has_layers = catalog.GetDictionary("OCProperties");
    if ((flags & CombineFlag::Form && has_fields) || (flags & CombineFlag::Layers && has_layers))
        ThrowError(Error::NotImplemented);
}

CPDFCombiner::CPDFCombiner(const ISmartPtr<IDocumentEx>& source, IDocumentEx& target, std::uint32_t flags)
    : source_(source),
      source_catalog_(source->GetCollections().GetCatalog()),
      target_catalog_(target.GetCollections().GetCatalog()),
      storage_(target_catalog_.GetFactory()),
      source_pages_(source->GetPages()),
      target_pages_(target.GetPages()),
      flags_(flags),
      cloner_(storage_)
{
    RefuseWhatIsToCome(source_catalog_, flags);
    IObject* nothing = storage_.MakeNull();
    for (IDictionary* page : source_pages_->GetPageList()) cloner_.AddMapping(page, nothing);
    for (IStreamObject* erased : source_catalog_.GetOwner().ListErasedObjects()) cloner_.AddMapping(erased, nothing);
    Log::WriteLine(3, "Init combine");
}

const CPDFCombiner::SPage* CPDFCombiner::FindChosen(const IObject* page) const
{
    const auto found =
        std::find_if(chosen_.begin(), chosen_.end(), [&](const SPage& one) { return one.source.Get() == page; });
    return found == chosen_.end() ? nullptr : &*found;
}

void CPDFCombiner::Choose(IPageEx& page, std::uint32_t target_index, std::uint32_t annotation_mask)
{
    IDictionary& target = target_pages_->InsertPage(target_index)->GetDictionary();
    // What was changed in the source may wait to be written.
    if (auto* wrapper = QueryInterface<IDocObject>(&page)) wrapper->Flush();
    IDictionary& source = page.GetDictionary();
    chosen_.push_back({CObjectHandle(&source), CObjectHandle(&target), annotation_mask});
    cloner_.AddMapping(&source, &target);
}

void CPDFCombiner::AddPages(std::uint32_t insert_index, std::uint32_t annotation_mask, ICombineProgress* progress)
{
    const std::uint32_t count = source_pages_->GetCount();
    if (count == 0 || !chosen_.empty()) ThrowError(Error::InvalidUse);
    for (std::uint32_t page = 0; page < count; ++page) {
        if (progress && !progress->OnPage(page, count)) return;
        Choose(*source_pages_->GetPage(page), insert_index + page, annotation_mask);
    }
}

void CPDFCombiner::AddPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask)
{
    const ISmartPtr<IPageEx> page = source_pages_->GetPage(source_index);
    if (FindChosen(&page->GetDictionary())) ThrowError(Error::InvalidParam);
    Choose(*page, target_index, annotation_mask);
}

void CPDFCombiner::Finish()
{
    Log::WriteLine(3, "Begin combine");
    if (flags_ & CombineFlag::Destinations) CopyDestinations();
    if (flags_ & CombineFlag::Outline) CopyOutline();
    for (const SPage& page : chosen_) CopyPage(page);
    storage_.GetOwner().SetModified();
    Log::WriteLine(3, "End combine");
}

/// Tags span the pages of their own document.
static IObject* CloneWithoutTags(CTreeCloner& cloner, IDictionary&, std::string_view key, IObject* value)
{
    const bool is_tag = key == "StructParent" || key == "StructParents" || key == "SE";
    return is_tag ? nullptr : cloner.CloneValue(value);
}

IObject* CPDFCombiner::CopyValue(IObject* value)
{
    IObject* source = ResolveObject(value);
    IObject* copy = cloner_.Copy(source, CloneWithoutTags);
    return source && source->IsIndirect() ? storage_.MakeReference(copy) : copy;
}

void CPDFCombiner::CopyDestinations()
{
    for (const SNamedDestination& one : ListNamedDestinations(source_catalog_)) {
        if (one.array->GetCount() < 2 || !FindChosen(one.array->Get(0))) continue;
        auto* copy = static_cast<IArray*>(cloner_.Copy(one.array, CloneWithoutTags));
        AddNamedDestination(target_catalog_, {one.name, copy, one.is_old});
    }
}

/// The items follow those that the target has.
void CPDFCombiner::CopyOutline()
{
    IDictionary* source = source_catalog_.GetDictionary("Outlines");
    IDictionary* first = source ? source->GetDictionary("First") : nullptr;
    IDictionary* last = source ? source->GetDictionary("Last") : nullptr;
    if (!first || !last) return;
    IDictionary& target = EnsureDictionary(target_catalog_, "Outlines", true, "Outlines");
    cloner_.AddMapping(source, &target);
    IObject* first_copy = cloner_.Copy(first, CloneWithoutTags);
    IObject* last_copy = cloner_.Copy(last, CloneWithoutTags);
    if (IDictionary* previous = target.GetDictionary("Last")) {
        previous->Set("Next", storage_.MakeReference(first_copy));
        AsDictionary(first_copy)->Set("Prev", storage_.MakeReference(previous));
    } else {
        target.Set("First", storage_.MakeReference(first_copy));
    }
    target.Set("Last", storage_.MakeReference(last_copy));
}

void CPDFCombiner::CopyPage(const SPage& page)
{
    IDictionary &source = *page.source, &target = *page.target;
    // Tags and threads span several pages, annotations are chosen one by one.
    constexpr std::string_view left_out[] = {"Annots", "B", "DPart", "Parent", "StructParents", "Type"};
    for (const auto& entry : source.GetEntries())
        if (std::find(std::begin(left_out), std::end(left_out), entry.key) == std::end(left_out))
            target.Set(entry.key, CopyValue(entry.value));
    for (const std::string_view key : InheritedKeys) {
        if (target.GetRaw(key)) continue;
        const ObjectType type = key == "Resources" ? ObjectType::Dictionary
                                : key == "Rotate"  ? ObjectType::Numeric
                                                   : ObjectType::Array;
        if (IObject* value = GetInheritedValue(&source, key, type)) target.Set(key, CopyValue(value));
    }
    KeepFromInheriting(target);
    CopyAnnotations(page);
}

void CPDFCombiner::CopyAnnotations(const SPage& page)
{
    // Popups and answers go with the annotation that they belong to.
    std::uint32_t mask = page.annotation_mask & ~(AnnotationType::Popup | AnnotationType::Reply | AnnotationType::Link |
                                                  AnnotationType::Widget);
    if (flags_ & CombineFlag::Links) mask |= AnnotationType::Link;
    IArray* annotations = page.source->GetArray("Annots");
    if (!mask || !annotations) return;
    IArray* copies = storage_.MakeArray();
    for (std::uint32_t index = 0; index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (!annotation || !(GetAnnotTypeBit(*annotation) & mask)) continue;
        copies->Add(storage_.MakeReference(cloner_.Copy(annotation, CloneWithoutTags)));
        if (IDictionary* popup = annotation->GetDictionary("Popup"))
            copies->Add(storage_.MakeReference(cloner_.Copy(popup, CloneWithoutTags)));
    }
    if (copies->GetCount()) page.target->Set("Annots", copies);
}

} // namespace QV::PDF
