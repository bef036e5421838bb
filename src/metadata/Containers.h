// Lists in a packet, and their items.
#pragma once

#include "metadata/Schemes.h"
#include "platform/xml/XmlDocument.h"

#include <map>
#include <memory>

namespace QV::XMP {

class CRdfProperty final : public IRdfProperty {
public:
    CRdfProperty(XML::Node& element, SchemeType type) : element_(element), type_(type) {}

    OptionalText GetValue() override;
    void SetValue(std::u16string_view text) override;
    OptionalText GetLanguage() override;
    void SetLanguage(OptionalView language) override;
    ISmartPtr<IScheme> GetCustomStructure(std::u16string_view uri) override;
    ISmartPtr<IScheme> GetStructure() override;

private:
    XML::Node& element_;
    SchemeType type_;
    ISmartPtr<IScheme> structure_;
};

/// What a container is by its element; `None` for all others.
ContainerKind GetContainerKind(const XML::Node* element);

class CRdfContainer final : public IRdfContainer {
public:
    CRdfContainer(XML::Node& element, SchemeType items) : element_(element), items_type_(items) {}

    ContainerKind GetKind() override { return GetContainerKind(&element_); }
    std::uint32_t GetCount() override { return element_.GetChildCount(); }
    IRdfProperty* GetItem(std::uint32_t index) override;
    IRdfProperty* AddItem() override;
    void MoveItem(std::uint32_t from, std::uint32_t to) override { element_.MoveChild(from, to); }
    bool RemoveItem(std::uint32_t index) override;
    /// Takes all items out, too.
    void SetKind(ContainerKind kind);

private:
    CRdfProperty* GetItemOf(XML::Node& node);

    XML::Node& element_;
    SchemeType items_type_;
    /// Those whose nodes were taken out by `SetKind` stay: somebody may still hold them.
    std::map<const XML::Node*, std::unique_ptr<CRdfProperty>> items_;
};

/// Adds an empty one to a property.
XML::Node& AddContainerElement(XML::Node& property, ContainerKind kind);

} // namespace QV::XMP
