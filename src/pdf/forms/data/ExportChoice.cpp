#include "pdf/forms/data/ExportChoice.h"

#include "base/Unicode.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/core/DocProps.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/FieldValues.h"
#include "pdf/forms/FieldsList.h"
#include "pdf/forms/Widget.h"
#include "system/Random.h"

#include <algorithm>

namespace QV::PDF {

namespace {

bool HasValue(IDictionary& field)
{
    const std::vector<std::u16string> values = ReadExportedValues(field);
    if (!values.empty()) return values.size() > 1 || !values[0].empty();
    const IDictionary* signature = AsDictionary(FindFieldValue(field, "V"));
    return signature && signature->GetCount();
}

} // namespace

std::vector<IDictionary*> ListExportedFields(CDocProps& document, IFieldsList* list, std::uint32_t flags)
{
    const bool has_list = list && !list->IsAllFields(), excludes = flags & FormDataFlag::Exclude;
    // Only who names a field says whether it may stay empty.
    const bool names_fields = has_list && !excludes;
    std::vector<IDictionary*> fields;
    for (IDictionary* field : ChooseFields(*document.GetFormFields(), list, excludes)) {
        const std::uint32_t field_flags = GetFieldFlags(*field);
        if (field_flags & FieldFlag::NoExport || (!has_list && IsPushButton(*field))) continue;
        const bool is_empty = names_fields && !HasValue(*field);
        if (is_empty && field_flags & FieldFlag::Required) ThrowError(Error::InvalidUse);
        if (!is_empty || flags & FormDataFlag::IncludeNoValueFields) fields.push_back(field);
    }
    std::ranges::reverse(fields);
    return fields;
}

std::vector<std::u16string> ReadExportedValues(IDictionary& field)
{
    const FieldType type = GetFieldType(field);
    if (type == FieldType::Text) {
        const std::optional<std::u16string> text = ReadFieldText(field);
        return text ? std::vector{*text} : std::vector<std::u16string>();
    }
    IObject* value = FindFieldValue(field, "V");
    if (const IName* name = As<IName>(value))
        return {type == FieldType::Button ? GetMeaning(field, name->GetName()) : DecodeName(name->GetName())};
    if (value || type != FieldType::Choice) return ReadTexts(value);
    // Some files keep only the places of what is selected.
    std::vector<std::u16string> texts;
    const CChoiceOptions options(field);
    const std::vector<bool> selection = options.GetSelection();
    for (std::uint32_t index = 0; index < selection.size(); ++index)
        if (selection[index]) texts.push_back(options.GetText(index, true).value_or(u""));
    return texts;
}

std::vector<IDictionary*> ListNamedNodes(IDictionary& field)
{
    std::vector<IDictionary*> nodes;
    CVisitedSet<const IDictionary*> visited;
    for (IDictionary* node = &field; node && visited.Enter(node); node = node->GetDictionary("Parent"))
        if (node->GetString("T")) nodes.push_back(node);
    std::ranges::reverse(nodes);
    return nodes;
}

std::vector<SExportedAnnot> ListExportedAnnots(CDocProps& document, const SFormDataOptions& options, std::uint32_t mask)
{
    std::vector<SExportedAnnot> found;
    const std::vector<IDictionary*> pages = document.GetPageList();
    for (std::uint32_t page = 0; page < pages.size(); ++page) {
        const IArray* annotations = pages[page]->GetArray("Annots");
        CVisitedSet<const IDictionary*> listed;
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
            IDictionary* annotation = annotations->GetDictionary(index);
            if (!annotation || !(GetAnnotTypeBit(*annotation) & mask) || !listed.Enter(annotation)) continue;
            const IString* author = annotation->GetString("T");
            const bool is_own = (author ? author->GetText() : std::u16string()) == options.author;
            if (is_own || !(options.flags & FormDataFlag::ExclNonUserAnnots)) found.push_back({annotation, page});
        }
    }
    return found;
}

CImportedValues::CImportedValues(IFormFieldsEx& form) : form_(&form), was_on_(form.IsAutoCalculateOn())
{
    form.SetAutoCalculateOn(false);
}

// A value may take other fields with it: each is looked for when its turn comes.
void CImportedValues::Set(std::u16string_view name, IDictionary& data)
{
    const ISmartPtr<IFormNode> node = form_->FindNode(name);
    if (auto* field = QueryInterface<IFormFieldEx>(node.Get())) field->ImportFromFDF(data);
}

void FinishImportedAnnot(IDictionary& annotation, std::uint32_t flags)
{
    if (flags & FormDataImportFlag::NewAnnotNames || !annotation.GetString("NM"))
        annotation.Set("NM", annotation.GetFactory().MakeString(OS::NewGuidText()));
    // Others draw comments without a look plainer than they are, or not at all.
    if (annotation.Get("AP")) return;
    const ISmartPtr<IAnnot> object = QueryInterface<IAnnot>(CreateAnnot(annotation));
    try {
        // A stamp that is drawn anew takes the size of its picture, but these data say how large it was.
        IObject* const place = annotation.GetNameValue("Subtype") == "Stamp" ? annotation.GetRaw("Rect") : nullptr;
        if (object) object->UpdateAppearance();
        if (place) annotation.Set("Rect", place);
    } catch (const CException& error) {
        // Stamps with a picture of their own can't be drawn from what form data say of them.
        if (error.GetCode() != Error::InvalidUse) throw;
    }
}

} // namespace QV::PDF
