/*
 * Cleans forms using a map from widgets to the pages whose Annots list them, built once at
 * construction. Removing broken parts first settles which fields the form knows, then drops stray
 * widgets from the pages, then judges each field by the widgets left, and finally takes out
 * everything noted in one go. Merging folds a lone widget into its field after references have
 * been redirected. Flattening gives widgets an appearance, draws them into the pages and empties
 * the form.
 */
#include "pdf/transform/cleaning/FormCleaner.h"

#include "pdf/annots/Widgets.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/transform/cleaning/ObjectList.h"

namespace QV::PDF {

CFormCleaner::CFormCleaner(CDocProps& properties)
    : properties_(properties),
      form_(properties.GetFormFields()),
      pages_(properties.GetPageList())
{
    ReadPages();
}

// The page comes from the list that holds the widget, not from its P entry, which may be absent or
// wrong. If several pages list the same widget, the last one counts.
void CFormCleaner::ReadPages()
{
    for (IDictionary* page : pages_) {
        const IArray* annotations = page->GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
            if (IDictionary* annotation = annotations->GetDictionary(index))
                if (GetAnnotTypeBit(*annotation) == AnnotationType::Widget) widgets_[annotation] = page;
    }
}

IDictionary* CFormCleaner::FindPage(const IDictionary& widget) const
{
    const auto found = widgets_.find(&widget);
    return found == widgets_.end() ? nullptr : found->second;
}

// Needs fields_ to be filled already, or every widget would look stray. Widgets that stay get a P
// entry that agrees with the page listing them.
void CFormCleaner::CleanWidgets(IDictionary& page)
{
    const IArray* annotations = page.GetArray("Annots");
    AnnotSet broken;
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* widget = annotations->GetDictionary(index);
        if (!widget || !widgets_.contains(widget)) continue;
        if (!fields_.contains(&GetFieldOf(*widget)))
            broken.insert(widget);
        else if (widget->Get("P") != &page)
            widget->Set("P", page.GetFactory().MakeReference(&page));
    }
    // Must come before the set is moved away below. CheckField then no longer takes these widgets
    // for visible ones.
    for (const IDictionary* widget : broken) widgets_.erase(widget);
    if (!broken.empty()) RemoveAnnotations(page, std::move(broken));
}

/// They need not be seen, but other programs look for them on a page.
void CFormCleaner::PlaceSignature(IDictionary& field)
{
    IDictionary* widget = GetWidget(field, 0);
    // A signature that some page already lists needs nothing, and without pages there is nowhere
    // to put it.
    if (!widget || pages_.empty() || widgets_.contains(widget)) return;
    IDictionary* page = widget->GetDictionary("P");
    // The widget's own P is used if it is a page of this document; otherwise the first page takes
    // it.
    if (!page || std::ranges::find(pages_, page) == pages_.end()) page = pages_[0];
    CObjectStorage& storage = field.GetFactory();
    EnsureOwnArray(*page, "Annots").Add(storage.MakeReference(widget));
    widget->Set("P", storage.MakeReference(page));
}

static bool HasArea(const IDictionary& widget)
{
    const IArray* rect = widget.GetArray("Rect");
    // Entries that are not numbers count as 0. The lambda reads the array without a check, so it
    // may run only after the test for null and length below.
    const auto get = [&](std::uint32_t index) {
        const INumeric* number = rect->GetNumeric(index);
        return number ? number->GetValue() : 0;
    };
    // Corners may come in any order, as only their difference counts: [10 10 10 50] has no width
    // and fails, [90 50 10 10] passes.
    return rect && rect->GetCount() >= 4 && get(0) != get(2) && get(1) != get(3);
}

// Signatures are placed rather than judged. Of two widgets, one visible and one with an empty
// rectangle, just the second is noted; if neither can be seen, or the field has no widget at all,
// the field is noted as well.
void CFormCleaner::CheckField(IDictionary& field)
{
    if (GetFieldType(field) == FieldType::Signature) return PlaceSignature(field);
    bool is_seen = false;
    for (IDictionary* widget : GetWidgets(field))
        if (widgets_.contains(widget) && HasArea(*widget))
            is_seen = true;
        else
            broken_.insert(widget);
    if (!is_seen) broken_.insert(&field);
}

void CFormCleaner::RemoveBroken()
{
    // The order matters: the set of fields decides which widgets are stray, and CheckField relies
    // on widgets_ after the stray ones have left it.
    const std::vector<IDictionary*> fields = form_->GetFieldDictionaries();
    fields_.insert(fields.begin(), fields.end());
    for (IDictionary* page : pages_) CleanWidgets(*page);
    for (IDictionary* field : fields) CheckField(*field);
    // The form itself drops fields that no page shows, but still calculates them.
    const IDictionary* form = properties_.GetCatalog().GetDictionary("AcroForm");
    const IArray* calculated = form ? form->GetArray("CO") : nullptr;
    // An entry in the calculation order may belong to a field that the form's own list lacks, so
    // the loop over fields above never met it.
    for (std::uint32_t index = 0; calculated && index < calculated->GetCount(); ++index)
        if (IDictionary* field = calculated->GetDictionary(index); field && !fields_.contains(&GetFieldOf(*field)))
            broken_.insert(field);
    RemoveFromForm(broken_);
    // Grouped by page, so each page's annotations are rewritten once however many widgets it
    // loses. Noted fields that are not widgets themselves have no page here and are skipped.
    std::unordered_map<IDictionary*, AnnotSet> pages;
    for (IDictionary* broken : broken_)
        if (IDictionary* page = FindPage(*broken)) pages[page].insert(broken);
    for (auto& [page, widgets] : pages) RemoveAnnotations(*page, std::move(widgets));
}

/// Nothing of the field is lost: where both have actions, these are for different events.
static void TakeEntries(IDictionary& field, IDictionary& widget)
{
    // The widget's values replace the field's, except that additional actions are joined by event:
    // a field with K and a widget with E end up with both. Parent is skipped because it would make
    // the field its own parent.
    for (const auto& entry : widget.GetEntries()) {
        if (entry.key == "Parent") continue;
        IDictionary* own_actions = entry.key == "AA" ? GetOwn<IDictionary>(field, "AA") : nullptr;
        IDictionary* actions = own_actions ? widget.GetDictionary("AA") : nullptr;
        if (!actions)
            field.Set(entry.key, entry.value);
        else
            for (const auto& action : actions->GetEntries()) own_actions->Set(action.key, action.value);
    }
    // The field is now the widget itself and has no separate child any more.
    field.Remove("Kids");
}

void CFormCleaner::MergeFields()
{
    std::unordered_map<const IObject*, IObject*> fields;
    std::vector<std::pair<IDictionary*, IDictionary*>> pairs;
    for (IDictionary* field : form_->GetFieldDictionaries()) {
        // Without a Kids array the field and its widget are one dictionary already. The widget
        // must also be listed on a page and name this field as its parent.
        IDictionary* widget = field->GetArray("Kids") && GetWidgetCount(*field) == 1 ? GetWidget(*field, 0) : nullptr;
        if (!widget || !widgets_.contains(widget) || widget->GetDictionary("Parent") != field) continue;
        fields.emplace(widget, field);
        pairs.emplace_back(field, widget);
    }
    if (fields.empty()) return;
    // Pages, actions and the logical structure know the widget.
    ListObjects(properties_.GetObject());
    // References move to the field before it takes over the widget's entries, so pages list the
    // field as their annotation from then on.
    RedirectReferences(properties_.GetCatalog().GetFactory(), fields);
    for (const auto& [field, widget] : pairs) TakeEntries(*field, *widget);
}

void CFormCleaner::Flatten()
{
    form_->RebuildOldAppearances();
    // Read before the loop, since the flag is removed from the form at the end. When set,
    // appearances are built even for widgets that have one.
    const bool needs_all = form_->GetNeedAppearances();
    std::unordered_map<IDictionary*, AnnotSet> signatures;
    // Goes over a copy of the list, so the loop does not depend on the form's own list staying
    // unchanged while appearances are built.
    for (IDictionary* field : std::vector(form_->GetFieldDictionaries()))
        for (IDictionary* widget : GetWidgets(*field)) {
            IDictionary* page = FindPage(*widget);
            if (page && GetFieldType(*field) == FieldType::Signature)
                signatures[page].insert(widget);
            else if (const auto object =
                         page && (needs_all || !widget->Get("AP")) ? CreateWidgetObject(widget) : nullptr)
                object->BuildFieldAppearance(false);
        }
    // Signatures have to leave before the pages are flattened, or their appearance would be drawn
    // into the page.
    for (auto& [page, widgets] : signatures) RemoveAnnotations(*page, std::move(widgets));
    const ISmartPtr<IPagesEx> pages = properties_.GetPages();
    for (std::uint32_t index = 0; index < pages->GetCount(); ++index)
        if (const ISmartPtr<IPageEx> page = pages->GetPage(index)) page->Flatten(AnnotationType::Widget);
    IDictionary* form = properties_.GetCatalog().GetDictionary("AcroForm");
    if (!form) return;
    // The XFA data are cleared through the form object while the entry still exists; the key
    // itself goes in the next step.
    if (form->Get("XFA")) form_->WriteXFAPacket(0, nullptr);
    for (const std::string_view key : {"CO", "XFA", "SigFlags", "NeedAppearances"}) form->Remove(key);
    // The AcroForm dictionary stays, with an empty list of fields.
    if (IArray* fields = form->GetArray("Fields")) fields->Clear();
}

} // namespace QV::PDF
