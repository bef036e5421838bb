#include "pdf/transform/combining/PageCombiner.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "graphics/pages/ViewablePDF.h"
#include "pdf/content/copying/PageCopy.h"
#include "pdf/content/links/Destination.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/pages/UsedResources.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/Dom.h"
#include "pdf/core/Limits.h"
#include "pdf/core/document/ActionChain.h"
#include "pdf/core/text/TextString.h"
#include "pdf/forms/FieldIndex.h"
#include "pdf/transform/combining/LayerCombiner.h"
#include "platform/Log.h"
#include "platform/web/Uri.h"

namespace QV::PDF {

CPDFCombiner::CPDFCombiner(const ISmartPtr<IDocumentEx>& source, IDocumentEx& target, std::uint32_t flags)
    : source_(source),
      source_catalog_(&source->GetCollections().GetCatalog()),
      target_catalog_(&target.GetCollections().GetCatalog()),
      storage_(target_catalog_->GetFactory()),
      source_pages_(source->GetPages()->GetPageList()),
      target_pages_(target.GetPages()),
      flags_(flags),
      cloner_(storage_),
      choice_([this](CTreeCloner&, IDictionary& owner, std::string_view key, IObject* value) {
          return MakeEntry(owner, key, value);
      }),
      fonts_(source_catalog_->GetOwner(), target_catalog_->GetOwner())
{
    IObject* nothing = storage_.MakeNull();
    for (IDictionary* page : source_pages_) cloner_.AddMapping(page, nothing);
    for (IStreamObject* erased : source_catalog_->GetOwner().ListErasedObjects()) cloner_.AddMapping(erased, nothing);
    Log::WriteLine(3, "Init combine");
}

CPDFCombiner::Documents CPDFCombiner::HoldDocuments() const
{
    return {source_catalog_->GetOwner().Keep(), target_catalog_->GetOwner().Keep()};
}

// Choosing

void CPDFCombiner::Choose(IDictionary& source, IDictionary& target, std::uint32_t annotation_mask)
{
    // What was changed in the source may wait to be written.
    if (auto* wrapper = QueryInterface<IDocObject>(source.GetDocObject())) wrapper->Flush();
    chosen_.push_back({CObjectHandle(&source), CObjectHandle(&target), annotation_mask});
    chosen_sources_.insert(&source);
    cloner_.AddMapping(&source, &target);
}

void CPDFCombiner::AddPages(std::uint32_t insert_index, std::uint32_t annotation_mask, ICombineProgress* progress)
{
    const Documents held = HoldDocuments();
    if (source_pages_.empty() || !chosen_.empty()) ThrowError(Error::InvalidUse);
    // New pages don't change the form, which would otherwise be read again for each document.
    const CKnownTreeEdits edits(target_catalog_->GetOwner());
    const std::vector<IDictionary*> pages =
        target_pages_->InsertPages(insert_index, std::uint32_t(source_pages_.size()), progress);
    for (std::size_t page = 0; page < pages.size(); ++page) Choose(*source_pages_[page], *pages[page], annotation_mask);
}

void CPDFCombiner::AddPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask)
{
    const Documents held = HoldDocuments();
    if (source_index >= source_pages_.size()) ThrowError(Error::OutOfRange);
    IDictionary& page = *source_pages_[source_index];
    if (chosen_sources_.contains(&page)) ThrowError(Error::InvalidParam);
    const CKnownTreeEdits edits(target_catalog_->GetOwner());
    Choose(page, target_pages_->InsertPage(target_index)->GetDictionary(), annotation_mask);
}

void CPDFCombiner::LeadTo(const ICombiner& other)
{
    const auto* combiner = dynamic_cast<const CPDFCombiner*>(&other);
    if (!combiner) return;
    for (const SPage& page : combiner->chosen_)
        if (chosen_sources_.insert(&*page.source).second) cloner_.AddMapping(&*page.source, &*page.target);
}

/// Calls `action` for each annotation of a page.
template<class Action>
static void ForEachAnnotation(const IDictionary& page, Action action)
{
    const IArray* annotations = page.GetArray("Annots");
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
        if (IDictionary* annotation = annotations->GetDictionary(index)) action(*annotation);
}

void CPDFCombiner::ChooseFields()
{
    const IDictionary* source = source_catalog_->GetDictionary("AcroForm");
    if (!(flags_ & CombineFlag::Form)) {
        // An action may lead to a field, and with it to the whole form.
        const IArray* fields = source ? source->GetArray("Fields") : nullptr;
        for (std::uint32_t index = 0; fields && index < fields->GetCount(); ++index)
            if (IDictionary* field = fields->GetDictionary(index)) cloner_.AddMapping(field, storage_.MakeNull());
        return;
    }
    std::unordered_set<const IDictionary*> shown;
    for (const SPage& page : chosen_)
        ForEachAnnotation(*page.source, [&](IDictionary& annotation) {
            if (GetAnnotTypeBit(annotation) == AnnotationType::Widget) shown.insert(&annotation);
        });
    if (!source && shown.empty()) return;
    // Opening the form brings in the widgets that only pages know.
    form_.emplace(source_catalog_->GetOwner(), target_catalog_->GetOwner(), cloner_, choice_);
    form_->Choose(shown);
}

// Copying

void CPDFCombiner::Finish()
{
    if (std::exchange(is_finished_, true)) return;
    const Documents held = HoldDocuments();
    Log::WriteLine(3, "Begin combine");
    // Whatever is copied may lead to layers and fields, and to places by their names.
    CLayerCombiner layers(source_catalog_->GetOwner(), target_catalog_->GetOwner(), cloner_);
    {
        const CKnownTreeEdits edits(target_catalog_->GetOwner());
        layers.Join(flags_ & CombineFlag::Layers, !(flags_ & CombineFlag::NewLayers));
    }
    ChooseFields();
    // From here on the form gets no more fields.
    const CKnownTreeEdits edits(target_catalog_->GetOwner());
    if (flags_ & CombineFlag::Destinations) CopyDestinations();
    if (flags_ & CombineFlag::Outline) CopyOutline();
    if (form_) form_->Copy();
    for (const SPage& page : chosen_) CopyPage(page);
    if (form_) form_->FinishAppearances();
    RemoveLostActions();
    if (has_layer_rules_) layers.TakeCopied();
    storage_.GetOwner().SetModified();
    Log::WriteLine(3, "End combine");
}

/// Tags span the pages of their own document, and so does whatever leads to its trees.
static bool LeadsThroughDocument(const IDictionary& owner, std::string_view key, IObject* value)
{
    if (key == "StructParent" || key == "StructParents" || key == "SE") return true;
    if (key == "SD" && owner.GetNameValue("S") == "GoTo") return true;
    const IDictionary* dictionary = As<IDictionary>(ResolveObject(value));
    const std::string_view type = dictionary ? dictionary->GetNameValue("Type") : std::string_view();
    return type == "Pages" || type == "Catalog" || type == "StructElem" || type == "StructTreeRoot";
}

IObject* CPDFCombiner::MakeEntry(IDictionary& owner, std::string_view key, IObject* value)
{
    if (LeadsThroughDocument(owner, key, value)) return nullptr;
    has_layer_rules_ |= key == "OCGs" && owner.GetNameValue("Type") == "OCMD";
    if (key == "A") acting_.push_back(&owner);
    // "D" of other actions is about other files.
    if (key == (owner.GetNameValue("S") == "GoTo" ? "D" : "Dest")) return CopyPlace(value);
    if (key == "URI" && owner.GetNameValue("S") == "URI") return CopyAddress(value);
    if (const IString* appearance = key == "DA" ? As<IString>(ResolveObject(value)) : nullptr)
        return storage_.MakeString(fonts_.Take(appearance->GetBytes(), cloner_));
    IObject* renamed = form_ ? form_->GetNewNames().CopyEntry(cloner_, storage_, owner, key, value) : nullptr;
    return renamed ? renamed : cloner_.CloneValue(value);
}

/// A relative one starts from the address that its own document names.
IObject* CPDFCombiner::CopyAddress(IObject* value)
{
    const IString* address = As<IString>(ResolveObject(value));
    const std::u16string base = address ? source_->GetProperties().GetBaseURI() : std::u16string();
    if (base.empty()) return cloner_.CloneValue(value);
    const std::u16string text = DecodeName(address->GetBytes());
    if (CUri(text).HasScheme()) return cloner_.CloneValue(value);
    const CUri folder = CUri(base).GetParent();
    return storage_.MakeString(EncodeName(CUri(text, &folder).ToString()));
}

/// Null for a place on a page that stays behind. Some files name pages by their number.
IDictionary* CPDFCombiner::FindChosenPage(const IArray& place) const
{
    IObject* page = place.GetCount() ? place.Get(0) : nullptr;
    if (const INumeric* number = As<INumeric>(page)) {
        const double index = number->GetValue();
        page = index >= 0 && index < double(source_pages_.size()) ? source_pages_[std::size_t(index)] : nullptr;
    }
    return chosen_sources_.contains(page) ? As<IDictionary>(page) : nullptr;
}

IArray* CPDFCombiner::CopyPlaceArray(const IArray& place)
{
    IDictionary* page = FindChosenPage(place);
    if (!page) return nullptr;
    IArray* copy = storage_.MakeArray();
    copy->Add(storage_.MakeReference(cloner_.FindCopy(page)));
    for (std::uint32_t index = 1; index < place.GetCount(); ++index) copy->Add(cloner_.CloneValue(place.Get(index)));
    return copy;
}

/// Where the name means another place in the target, or none, the place itself has to stand. Null for what would lead
/// nowhere.
IObject* CPDFCombiner::CopyPlace(IObject* place)
{
    IObject* name = ResolveObject(place);
    IArray* array = FindDestinationArray(*source_catalog_, name);
    if (!array) return nullptr;
    if (!As<IArray>(name)) {
        const auto known =
            named_.find(As<IName>(name) ? DecodeName(As<IName>(name)->GetName()) : As<IString>(name)->GetText());
        if (known != named_.end() && known->second == array) return cloner_.CloneValue(place);
    }
    return CopyPlaceArray(*array);
}

/// Actions that have lost their place in `CopyPlace` go from what was copied since the last call.
void CPDFCombiner::RemoveLostActions()
{
    for (IDictionary* owner : std::exchange(acting_, {}))
        if (IDictionary* copy = AsDictionary(cloner_.FindCopy(owner)))
            FilterActions(*copy, "A", [](const IDictionary& action) {
                return action.GetNameValue("S") != "GoTo" || action.Get("D");
            });
}

void CPDFCombiner::CopyDestinations()
{
    const std::vector<SNamedDestination> destinations = ListNamedDestinations(*source_catalog_);
    // Common readers look at one kind only, so no document gets both.
    const IDictionary* names = target_catalog_->GetDictionary("Names");
    const bool is_old =
        !(names && names->GetDictionary("Dests")) &&
        (target_catalog_->GetDictionary("Dests") || std::ranges::all_of(destinations, &SNamedDestination::is_old));
    for (const SNamedDestination& one : destinations) {
        if (one.array->GetCount() < 2) continue;
        const std::u16string name = GetText(one);
        if (FindNamedDestination(*target_catalog_, name)) continue;
        IArray* copy = CopyPlaceArray(*one.array);
        if (!copy) continue;
        if (one.is_old == is_old) {
            AddNamedDestination(*target_catalog_, {one.name, copy, is_old});
            named_.emplace(name, one.array);
        } else {
            AddNamedDestination(*target_catalog_, {is_old ? EncodeName(name) : EncodeTextString(name), copy, is_old});
        }
    }
}

/// Some programs write no "Last", others an item that lies deeper.
static IDictionary* FindLastItem(const IDictionary& outline)
{
    IDictionary* last = outline.GetDictionary("Last");
    if (last && last->GetDictionary("Parent") == &outline && !last->GetDictionary("Next")) return last;
    last = nullptr;
    CVisitedSet<const IDictionary*> visited;
    for (IDictionary* item = outline.GetDictionary("First"); item && visited.Enter(item);
         item = item->GetDictionary("Next"))
        last = item;
    return last;
}

/// The items follow those that the target has.
void CPDFCombiner::CopyOutline()
{
    IDictionary* source = source_catalog_->GetDictionary("Outlines");
    IDictionary* first = source ? source->GetDictionary("First") : nullptr;
    if (!first) return;
    IDictionary* last = FindLastItem(*source);
    IDictionary& target = EnsureDictionary(*target_catalog_, "Outlines", true, "Outlines");
    cloner_.AddMapping(source, &target);
    IObject* first_copy = cloner_.Copy(first, choice_);
    IObject* last_copy = cloner_.Copy(last, choice_);
    if (IDictionary* previous = FindLastItem(target)) {
        previous->Set("Next", storage_.MakeReference(first_copy));
        AsDictionary(first_copy)->Set("Prev", storage_.MakeReference(previous));
    } else {
        target.Set("First", storage_.MakeReference(first_copy));
    }
    target.Set("Last", storage_.MakeReference(last_copy));
}

void CPDFCombiner::CopyPage(const SPage& page)
{
    const bool leaves_pages = chosen_.size() < source_pages_.size();
    CopyPageEntries(*page.source, *page.target, [&](std::string_view key, IObject* value) {
        if (key == "Resources" && leaves_pages) value = GetUsedResources(*page.source);
        return cloner_.CopyEntry(*page.source, key, value, choice_);
    });
    KeepFromInheriting(*page.target);
    CopyAnnotations(page);
}

/// An answer, and each part of a group, goes where the annotation goes that it belongs to.
static IDictionary& FindAnswered(IDictionary& annotation)
{
    IDictionary* answered = &annotation;
    for (std::uint32_t step = 0; step < Limits::ParentSteps; ++step) {
        IDictionary* next = answered->GetDictionary("IRT");
        if (!next) break;
        answered = next;
    }
    return *answered;
}

static bool HasLostItsPlace(const IDictionary& link, const IDictionary& copy)
{
    const auto has_any = [](const IDictionary& one) {
        return one.Get("Dest") || one.Get("A") || one.Get("PA") || one.Get("AA");
    };
    return has_any(link) && !has_any(copy);
}

void CPDFCombiner::CopyAnnotations(const SPage& page)
{
    // Windows come with the annotation that they belong to.
    std::uint32_t mask = page.annotation_mask & ~(AnnotationType::Popup | AnnotationType::Reply | AnnotationType::Link |
                                                  AnnotationType::Widget);
    if (flags_ & CombineFlag::Links) mask |= AnnotationType::Link;
    if (form_) mask |= AnnotationType::Widget;
    if (!mask) return;
    IArray* copies = storage_.MakeArray();
    ForEachAnnotation(*page.source, [&](IDictionary& annotation) {
        const std::uint32_t type = GetAnnotTypeBit(FindAnswered(annotation));
        if (!(type & mask)) return;
        const bool is_widget = GetAnnotTypeBit(annotation) == AnnotationType::Widget;
        // Damaged files list pages among them, which aren't copied here.
        IDictionary* copy =
            AsDictionary(is_widget ? form_->FindWidget(annotation) : cloner_.Copy(&annotation, choice_));
        RemoveLostActions();
        if (!copy || (type == AnnotationType::Link && HasLostItsPlace(annotation, *copy))) return;
        copies->Add(storage_.MakeReference(copy));
        if (IDictionary* popup = annotation.GetDictionary("Popup"))
            copies->Add(storage_.MakeReference(cloner_.Copy(popup, choice_)));
    });
    if (copies->GetCount()) page.target->Set("Annots", copies);
}

ISmartPtr<ICombiner> CViewablePDF::CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options)
{
    if (document_->GetCollections().GetCatalog().GetDictionary("Collection")) ThrowError(Error::InvalidUse);
    auto* document = dynamic_cast<IDocumentEx*>(&target);
    return document ? MakeRef<CPDFCombiner>(document_, *document, options) : nullptr;
}

} // namespace QV::PDF
