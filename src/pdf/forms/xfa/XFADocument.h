// An XML form with its design ("template") and its data ("datasets").
#pragma once

#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/forms/xfa/XFAFields.h"
#include "platform/xml/XmlDocument.h"

#include <functional>
#include <unordered_map>

namespace QV::PDFXFA {

/// One step of a path such as "form1[0].#subform[1].name".
struct SPathStep {
    std::u16string_view name;
    /// Counts those that fit before it.
    std::uint32_t index = 0;
    /// Means elements of this name, whatever the form calls them.
    bool is_element = false;
};
/// Empty for a path with a step that can't be.
std::vector<SPathStep> SplitPath(std::u16string_view path);

/// All changes go through its operations, so that undo takes them back with those of the PDF document.
class CDocument final : public CRefCounter<IDocument> {
public:
    /// `form` is the dictionary that the XML comes from.
    CDocument(PDF::IDictionary& form, XML::DocumentPtr xml);

    ISmartPtr<OS::ILocale> GetLocale() override;
    ISmartPtr<IField> CreateField(std::u16string_view full_name) override;

    XML::Document& GetXML() const { return *xml_; }

    XML::Node* FindTemplateNode(std::u16string_view path);
    /// Null when nobody has set such a value yet, unless it is to be made.
    XML::Node* FindDataNode(std::u16string_view path, bool create);

    /// In place of all that the element holds.
    void SetText(XML::Node& element, std::u16string_view text);
    /// Nothing takes it away.
    void SetAttribute(XML::Node& element, std::u16string_view name, const OptionalText& value);
    XML::Node& AddElement(XML::Node& parent, std::u16string_view name);
    void RemoveChild(XML::Node& child);

private:
    using Action = std::function<void()>;
    void Apply(const Action& change, const Action& undo);
    XML::Node& AddNode(XML::Node& parent, std::u16string_view name, XML::NodeType type);
    const std::vector<XML::Node*>& GetNamedChildren(const XML::Node& parent, const SPathStep& step);

    using NamedNodes = std::unordered_map<std::u16string, std::vector<XML::Node*>>;

    PDF::CObjectHandle<PDF::IDictionary> form_;
    XML::DocumentPtr xml_;
    ISmartPtr<OS::ILocale> locale_;
    /// Of the design, which keeps its names: forms ask for thousands of fields.
    std::unordered_map<const XML::Node*, NamedNodes> named_children_;
};

/// Where the value of a field stands, or will.
struct SDataPlace {
    CDocument* document;
    std::u16string path;

    XML::Node* Find() const { return document->FindDataNode(path, false); }
    XML::Node& Make() const;
};

/// Null for an element that is no field of a known kind.
ISmartPtr<IField> CreateField(const ISmartPtr<CDocument>& document, XML::Node& design, std::u16string path);

} // namespace QV::PDFXFA
