// Holds an invoice against its tables and against the schema, and tells each finding.
#pragma once

#include "metadata/invoices/ElementTables.h"
#include "metadata/invoices/Invoice.h"
#include "platform/xml/XmlDocument.h"

namespace QV::ZUGFeRD {

class CInvoiceCheck {
public:
    /// For an invoice of that profile. See `IInvoice::Validate` for the rest.
    CInvoiceCheck(std::uint32_t profile, std::uint32_t options, IValidationStatus* status)
        : profile_(profile),
          options_(options),
          status_(status)
    {}

    /// All below an element that has children.
    void CheckChildren(XML::Node& node, ElementType type);
    bool CheckSchema(std::string_view text);

    void ReportError(std::uint32_t number, std::u16string_view text) { Report(true, number, text); }

private:
    void Report(bool is_error, std::uint32_t number, std::u16string_view text);
    void ReportValue(const std::u16string& path);
    void ReportProfile(const std::u16string& path);

    void CheckChild(XML::Node& node, ElementType type, std::u16string_view name);
    void CheckElement(XML::Node& node, ElementType type);
    void CheckIndicator(XML::Node& node);
    void CheckDate(XML::Node& node);
    void CheckText(XML::Node& node, ElementType type);
    void CheckCode(XML::Node& node, ElementType type);
    void CheckAttributes(XML::Node& node, ElementType type);
    void CheckUnit(XML::Node& node, ElementType type);

    std::uint32_t profile_;
    std::uint32_t options_;
    IValidationStatus* status_;
};

} // namespace QV::ZUGFeRD
