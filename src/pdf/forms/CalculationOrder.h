#pragma once

#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/forms/Forms.h"

namespace QV::PDF {

/// Stands for the form's "CO", which it reads anew at each call.
class CCalculationOrder final : public CRefCounter<ICalculationOrder> {
public:
    explicit CCalculationOrder(IDictionary& form) : form_(&form) {}

    ISmartPtr<IFormField> GetFirst() override { return GetFrom(0); }
    ISmartPtr<IFormField> GetNext(const IFormField& field) override;
    void Insert(IFormField& field, const IFormField* before) override;
    void Remove(const IFormField& field) override;
    /// Each field once.
    std::vector<ISmartPtr<IFormField>> GetAll() const;

private:
    IArray* GetList() const { return form_->GetArray("CO"); }
    /// Of its form, whichever widget stands for it.
    IDictionary& GetDictionary(const IFormField& field) const;
    ISmartPtr<IFormField> GetFrom(std::uint32_t index);

    CObjectHandle<IDictionary> form_;
};

} // namespace QV::PDF
