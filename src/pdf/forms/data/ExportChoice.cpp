#include "pdf/forms/data/ExportChoice.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/FieldValues.h"
#include "pdf/forms/Limits.h"
#include "pdf/forms/Widget.h"
#include "system/Random.h"

#include <algorithm>

namespace QV::PDF {

namespace {

IDictionary& GetNodeDictionary(IFormNode& node)
{
    return GetFieldOf(QueryInterface<IDocObject>(&node)->GetObject());
}

bool HasValue(IDictionary& field)
{
    const std::vector<std::u16string> values = ReadExportedValues(field);
    if (!values.empty()) return values.size() > 1 || !values[0].empty();
    const IDictionary* signature = AsDictionary(FindFieldValue(field, "V"));
    return signature && signature->GetCount();
}

/// Goes through the nodes that a list names, with all that is in them.
class CListedFields {
public:
    explicit CListedFields(bool with_empty) : with_empty_(with_empty) {}
    void Add(IFormNode& node);

    std::vector<IDictionary*> fields;

private:
    void AddField(IDictionary& field);

    bool with_empty_;
    std::uint32_t depth_ = 0;
    CVisitedSet<const IDictionary*> visited_;
};

void CListedFields::Add(IFormNode& node)
{
    IDictionary& dictionary = GetNodeDictionary(node);
    if (!visited_.Enter(&dictionary)) return;
    if (node.IsField()) return AddField(dictionary);
    auto* group = QueryInterface<IFormGroupNode>(&node);
    if (!group || depth_ >= Limits::FieldDepth) return;
    const CDepthGuard deeper(depth_, Limits::FieldDepth);
    for (std::uint32_t index = group->GetChildCount(); index > 0; --index)
        if (const ISmartPtr<IFormNode> child = group->GetChild(index - 1)) Add(*child);
}

void CListedFields::AddField(IDictionary& field)
{
    const std::uint32_t flags = GetFieldFlags(field);
    if (flags & FieldFlag::NoExport) return;
    const bool has_value = HasValue(field);
    if (!has_value && flags & FieldFlag::Required) ThrowError(Error::InvalidUse);
    if (has_value || with_empty_) fields.push_back(&field);
}

} // namespace

std::vector<IDictionary*> ListExportedFields(CDocProps& document, IFieldsList* list, std::uint32_t flags)
{
    const ISmartPtr<IFormFieldsEx> form = document.GetFormFields();
    const bool has_list = list && !list->IsAllFields();
    if (has_list && !(flags & FormDataFlag::Exclude)) {
        CListedFields listed(flags & FormDataFlag::IncludeNoValueFields);
        for (std::uint32_t index = list->GetCount(); index > 0; --index)
            if (const ISmartPtr<IFormNode> node = list->GetField(index - 1)) listed.Add(*node);
        return std::move(listed.fields);
    }
    CVisitedSet<const IDictionary*> excluded;
    for (std::uint32_t index = 0; has_list && index < list->GetCount(); ++index)
        if (const ISmartPtr<IFormNode> node = list->GetField(index)) (void)excluded.Enter(&GetNodeDictionary(*node));
    const auto is_excluded = [&](const IDictionary* node) {
        for (std::uint32_t step = 0; node && step < Limits::ParentSteps; ++step, node = node->GetDictionary("Parent"))
            if (excluded.Contains(node)) return true;
        return false;
    };
    std::vector<IDictionary*> fields;
    for (IDictionary* field : form->GetFieldDictionaries()) {
        const bool stays = GetFieldFlags(*field) & FieldFlag::NoExport || (!has_list && IsPushButton(*field));
        if (!stays && !is_excluded(field)) fields.push_back(field);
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
    if (const IName* name = As<IName>(value)) return {DecodeName(name->GetName())};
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
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
            IDictionary* annotation = annotations->GetDictionary(index);
            if (!annotation || !(GetAnnotTypeBit(*annotation) & mask)) continue;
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
    // All programs draw the other kinds alike, but not formatted text.
    if (GetAnnotTypeBit(annotation) != AnnotationType::FreeText || annotation.Get("AP")) return;
    if (const ISmartPtr<IAnnot> object = QueryInterface<IAnnot>(CreateAnnot(annotation))) object->UpdateAppearance();
}

} // namespace QV::PDF
