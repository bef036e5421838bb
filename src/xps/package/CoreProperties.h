/*
 * Declares the core properties object, which works directly on the XML of its package part and
 * keeps no values of its own.
 */
#pragma once

#include "codecs/packages/OpcPackage.h"
#include "xps/Properties.h"

namespace QV::XPS {

class CCoreProps final : public ICoreProperties {
public:
    explicit CCoreProps(const ISmartPtr<OPC::XmlPart>& part);

    std::optional<std::u16string> GetText(CoreProperty property) const override;
    void SetText(CoreProperty property, std::u16string_view text) override;
    bool GetDate(CoreProperty property, qv_datetime& time) const override;
    void SetDate(CoreProperty property, const qv_datetime& time) override;

private:
    XML::Node* Find(CoreProperty property) const;
    // Creates the element if needed and returns it, so that SetDate can add a type.
    XML::Node& Write(CoreProperty property, std::u16string_view text);

    ISmartPtr<OPC::XmlPart> part_;
};

} // namespace QV::XPS
