#pragma once

#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/forms/Forms.h"

namespace QV::PDF {

/// Stands for the "Fields" of a dictionary, which it reads anew at each call.
class CFieldsList final : public CRefCounter<IFieldsList> {
public:
    explicit CFieldsList(IDictionary& owner) : owner_(&owner) {}

    std::uint32_t GetCount() const override { return GetList() ? GetList()->GetCount() : 0; }
    ISmartPtr<IFormNode> GetField(std::uint32_t index) override;
    void AddField(const IFormNode& node) override;
    void RemoveField(std::uint32_t index) override;
    bool IsAllFields() const override { return !GetList(); }
    void SetAllFields(bool all) override;
    bool Contains(const IFormNode& node) const override;

private:
    IArray* GetList() const { return owner_->GetArray("Fields"); }

    CObjectHandle<IDictionary> owner_;
};

/// The fields that a list is about: those that it names, in its order, with all that is in groups; with `excludes` all
/// others. All without a list.
std::vector<IDictionary*> ChooseFields(IFormFieldsEx& form, IFieldsList* list, bool excludes);

} // namespace QV::PDF
