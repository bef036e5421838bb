/*
 * Writes form values and comments as an XFDF document and reads them back. On export, WriteFields
 * turns the flat list of fields into nested elements through CXfdfFields, which remembers the
 * elements it has made. On import, CXfdfValues goes down the same nesting, joins the names with
 * dots and hands the values to CImportedValues, whose Finish has to be called once they are all
 * in. Comments follow after the fields in both directions and are left to the functions from
 * XfdfAnnots.h.
 */
#include "pdf/forms/data/XfdfData.h"

#include "base/Guards.h"
#include "pdf/core/DocProps.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/Limits.h"
#include "pdf/forms/Widget.h"
#include "pdf/forms/data/XfdfAnnots.h"
#include "platform/xml/XmlFunctions.h"

#include <map>

namespace QV::PDF {

namespace {

class CXfdfFields {
public:
    explicit CXfdfFields(XML::Node& fields) : fields_(fields) {}
    XML::Node& GetElement(IDictionary& field);

private:
    // The caller's tree owns the elements; the map below just points into it, so none may be
    // removed while this object is in use.
    XML::Node& fields_;
    /// By the element around them, and their own name.
    std::map<std::pair<const XML::Node*, std::u16string>, XML::Node*> elements_;
};

// Walks down from the outermost name and makes what is missing. After "a.b", a call for "a.c"
// finds the element for `a` and adds only `c` to it.
XML::Node& CXfdfFields::GetElement(IDictionary& field)
{
    XML::Node* element = &fields_;
    for (const IDictionary* node : ListNamedNodes(field)) {
        const std::u16string name = GetPartialName(*node).value_or(u"");
        // A new entry holds null until the lines below fill it in.
        const auto [place, is_new] = elements_.try_emplace({element, name});
        if (is_new) {
            place->second = element->AddChild(u"field");
            place->second->SetAttribute(u"name", name);
        }
        element = place->second;
    }
    return *element;
}

void WriteFields(CDocProps& document, IFieldsList* list, const SFormDataOptions& options, XML::Node& fields)
{
    CXfdfFields elements(fields);
    for (IDictionary* field : ListExportedFields(document, list, options.flags)) {
        // A node without a name of its own has no element of its own either; its values would end
        // up in that of a named node above it.
        if (!GetPartialName(*field)) continue;
        XML::Node& element = elements.GetElement(*field);
        for (const std::u16string& value : ReadExportedValues(*field))
            element.AddChild(u"value")->AppendText(ToXmlLines(value));
    }
    // The named field gets its element even if the list above left it out, then without values.
    const ISmartPtr<IFormNode> named = document.GetFormFields()->FindNode(options.named_field);
    if (named && named->IsField()) elements.GetElement(QueryInterface<IFormFieldEx>(named.Get())->GetFieldDictionary());
}

/// Gives fields what their elements say. Names grow from group to group.
class CXfdfValues {
public:
    CXfdfValues(CImportedValues& values, CObjectStorage& storage) : values_(values), storage_(storage) {}
    void Import(const XML::Node& parent, const std::u16string& group);

private:
    IObject* ReadValue(const XML::Node& field);

    CImportedValues& values_;
    CObjectStorage& storage_;
    // Shared by the nested calls of Import, which count their levels here.
    std::uint32_t depth_ = 0;
};

void CXfdfValues::Import(const XML::Node& parent, const std::u16string& group)
{
    // Fields nested deeper than this are dropped quietly, and the rest of the import goes on.
    if (depth_ >= Limits::FieldDepth) return;
    const CDepthGuard deeper(depth_, Limits::FieldDepth);
    for (const XML::Node* field = parent.GetFirstChild(); field; field = field->GetNextSibling()) {
        const std::u16string_view own_name = field->GetAttributeValue(u"name");
        if (field->GetType() != XML::NodeType::Element || field->GetLocalName() != u"field" || own_name.empty())
            continue;
        // Built anew from the group for each child, so siblings don't see each other's names:
        // group "a" and child "b" give "a.b".
        std::u16string name = group;
        if (!name.empty()) name += u'.';
        name += own_name;
        // Skips the fields below it too, since their names would be longer still.
        if (name.size() > Limits::FieldName) continue;
        IDictionary& data = *storage_.MakeDictionary();
        data.Set("V", ReadValue(*field));
        values_.Set(name, data);
        Import(*field, name);
    }
}

/// Several values are those of a list.
IObject* CXfdfValues::ReadValue(const XML::Node& field)
{
    IArray* values = storage_.MakeArray();
    for (const XML::Node* node = field.GetFirstChild(); node; node = node->GetNextSibling())
        if (node->GetType() == XML::NodeType::Element && node->GetLocalName() == u"value")
            values->Add(storage_.MakeTextString(FromXmlLines(XML::GetInnerText(node))));
    if (values->GetCount() > 1) return values;
    // A single value is handed over as a plain string, not as a list of one.
    if (values->GetCount() == 1) return values->GetString(0);
    // The formatted value counts only when there is no plain one.
    const XML::Node* formatted = FindXfdfChild(field, u"value-richtext");
    const XML::Node* body = formatted ? FindElement(*formatted) : nullptr;
    return storage_.MakeTextString(body ? GetPlainText(*body) : XML::GetInnerText(formatted));
}

} // namespace

void WriteXFDF(CDocProps& document, IFieldsList* list, const SFormDataOptions& options, const StreamPtr& output)
{
    const XML::DocumentPtr xml = MakeRef<XML::Document>();
    XML::Node& declaration = *xml->GetPrologNode()->AddChild(u"xml", XML::NodeType::Declaration);
    declaration.SetAttribute(u"version", u"1.0");
    declaration.SetAttribute(u"encoding", u"UTF-8");
    XML::Node& root = *xml->GetRoot(u"xfdf");
    root.SetAttribute(u"xmlns", u"http://ns.adobe.com/xfdf/");
    root.SetAttribute(u"xml:space", u"preserve");

    // Added even when the document has no IDs; only the attributes depend on them.
    XML::Node& ids = *root.AddChild(u"ids");
    if (const std::u16string id = document.GetFirstID(); !id.empty()) ids.SetAttribute(u"original", id);
    if (const std::u16string id = document.GetSecondID(); !id.empty()) ids.SetAttribute(u"modified", id);
    if (!options.file_name.empty() && !(options.flags & FormDataFlag::ExclFKey))
        root.AddChild(u"f")->SetAttribute(u"href", options.file_name);
    WriteFields(document, list, options, *root.AddChild(u"fields"));
    if (options.flags & FormDataFlag::IncludeAnnotations) WriteXfdfAnnots(document, options, *root.AddChild(u"annots"));
    output->Rewind();
    // Line breaks for the eye would become blanks in formatted texts.
    xml->Save(*output);
    // The output may have held something longer before, whose end would otherwise remain after the
    // new text.
    output->SetSize(output->GetPosition());
}

void ImportXFDF(CDocProps& document, const StreamPtr& data, std::uint32_t flags)
{
    const XML::DocumentPtr xml = MakeRef<XML::Document>();
    // Has to be set before loading. Blanks in values and formatted texts are content here.
    xml->SetLoadOptions(XML::LoadOption::WhiteSpace);
    xml->Load(*data);
    const XML::Node* root = xml->GetRoot();
    if (!root) ThrowError(Error::InvalidFormat);
    if (const XML::Node* fields = FindXfdfChild(*root, u"fields")) {
        CImportedValues values(*document.GetFormFields());
        CXfdfValues(values, document.GetCatalog().GetFactory()).Import(*fields, {});
        values.Finish();
    }
    if (const XML::Node* annotations = FindXfdfChild(*root, u"annots")) ImportXfdfAnnots(document, *annotations, flags);
}

} // namespace QV::PDF
