// An XML form with its design ("template") and its data ("datasets").
#pragma once

#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/forms/xfa/DataPlaces.h"
#include "pdf/forms/xfa/XFAFields.h"
#include "platform/xml/XmlDocument.h"

#include <functional>
#include <unordered_map>

namespace QV::PDFXFA {

/// All changes go through its operations, so that undo takes them back with those of the PDF document.
class CDocument final : public CRefCounter<IDocument> {
public:
    /// `form` is the dictionary that the XML comes from.
    CDocument(PDF::IDictionary& form, XML::DocumentPtr xml);

    ISmartPtr<OS::ILocale> GetLocale() override;
    ISmartPtr<IField> CreateField(std::u16string_view full_name) override;

    XML::Document& GetXML() const { return *xml_; }

    /// The value with this path. Null when nobody has set it yet, unless it is to be made, and without a path.
    XML::Node* FindDataNode(const std::vector<SPathStep>& path, bool create);

    /// In place of all that the element holds.
    void SetText(XML::Node& element, std::u16string_view text);
    /// Nothing takes it away.
    void SetAttribute(XML::Node& element, std::u16string_view name, const OptionalText& value);
    XML::Node& AddElement(XML::Node& parent, std::u16string_view name);
    void RemoveChild(XML::Node& child);
    /// After somebody else has added or removed elements.
    void ForgetNames() { named_children_.clear(); }

private:
    /// Without an element when there is none.
    SDesignPlace FindTemplateNode(std::u16string_view path);
    std::vector<SPathStep> FindDataPath(const SDesignPlace& design);

    using Action = std::function<void()>;
    void Apply(const Action& change, const Action& undo);
    XML::Node& AddNode(XML::Node& parent, std::u16string_view name, XML::NodeType type);
    const std::vector<XML::Node*>& GetNamedChildren(const XML::Node& parent, const SPathStep& step);

    using NamedNodes = std::unordered_map<std::u16string, std::vector<XML::Node*>>;

    PDF::CObjectHandle<PDF::IDictionary> form_;
    XML::DocumentPtr xml_;
    ISmartPtr<OS::ILocale> locale_;
    /// Forms ask for thousands of fields.
    std::unordered_map<const XML::Node*, NamedNodes> named_children_;
    std::optional<CDataPlaces> places_;
};

/// Null for an element that is no field of a known kind. A field without a path has no value in the data.
ISmartPtr<IField> CreateField(const ISmartPtr<CDocument>& document, XML::Node& design,
                              std::vector<SPathStep> data_path);

} // namespace QV::PDFXFA
