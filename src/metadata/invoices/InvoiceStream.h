// An invoice as one text of XML, and the elements over it.
#pragma once

#include "metadata/invoices/Elements.h"
#include "metadata/invoices/Invoice.h"

#include <unordered_map>

namespace QV::ZUGFeRD {

class CInvoiceStream final : public CRefCounter<IInvoiceStream>, public IInvoice {
public:
    IInvoice* GetInvoice() override { return document_ ? this : nullptr; }
    void New() override;
    void Load(const StreamPtr& source) override;
    void Save(ISequentialStream& target) override;

    bool IsTest() override;
    void SetTest(bool is_test) override;
    IProfileElement* GetProfile(bool create) override;
    IHeader* GetHeader(bool create) override;
    ITradeTransaction* GetTradeTransaction(bool create) override;
    bool Validate(std::uint32_t options, IValidationStatus* status) override;

    // For the library

    /// 1 basic, 2 comfort, 3 extended.
    std::uint32_t GetProfileLevel() const { return profile_; }

    // For the elements

    /// The object of a node, which is of one type for good.
    IElement* GetElement(XML::Node& node, ElementType type);
    void SetProfile(std::uint32_t level) { profile_ = level; }
    /// The invoice's own, or EUR.
    Code GetCurrency();

private:
    void Replace(XML::DocumentPtr document);
    /// Code 0x4008 when there is none.
    XML::Node& GetRoot();
    template<class Element>
    Element* GetPart(std::u16string_view name, bool create);
    /// Whether this is an invoice of a known profile, which it notes.
    bool TakeProfile();

    XML::DocumentPtr document_;
    std::unordered_map<const XML::Node*, std::unique_ptr<CElementBase>> elements_;
    std::uint32_t profile_ = 0;
};

} // namespace QV::ZUGFeRD
