// The wrapper of the catalog's "AcroForm": the form itself, and the top of its tree.
#pragma once

#include "pdf/core/document/CollectionHolder.h"
#include "pdf/forms/FieldIndex.h"
#include "pdf/forms/FormNodes.h"
#include "pdf/forms/Forms.h"
#include "pdf/forms/Limits.h"
#include "pdf/forms/xfa/XFAPackets.h"

namespace QV::PDF {

class CFormFields final : public CFormGroupT<IFormFieldsEx, IFormGroupNode>, public ICatalogCollection {
public:
    explicit CFormFields(IDictionary* form) : CFormGroupT(form), xfa_(*form) {}

    std::uint32_t GetKind() const override { return 0x1004; }
    /// Once, before anybody else gets the form.
    void Repair();

    // IFormFields

    std::uint32_t GetFieldCount() override { return std::uint32_t(GetFieldDictionaries().size()); }
    ISmartPtr<IFormField> GetField(std::uint32_t index) override;
    std::int32_t IndexOfField(std::u16string_view name) override;
    ISmartPtr<IFormNode> FindNode(std::u16string_view name) override;
    ISmartPtr<IFormGroupNode> GetRoot() override { return ISmartPtr<IFormGroupNode>(this); }
    ISmartPtr<IFormField> CreateField(FieldType type, std::u16string_view name) override;
    ISmartPtr<IFormField> CopyField(std::u16string_view source, std::u16string_view name) override;
    void RemoveField(std::u16string_view name) override;
    void RenameNode(std::u16string_view name, std::u16string_view partial_name) override;
    std::u16string MakeUniqueFieldName() override;
    bool GetNeedAppearances() const override;
    void SetNeedAppearances(bool on) override;
    void BuildAppearances(bool clear) override;
    void ResetFields(IFieldsList* list, bool excludes) override;
    ISmartPtr<ICalculationOrder> GetCalculationOrder() override;
    ISmartPtr<IFonts> GetDefaultFonts() override;
    std::uint32_t GetSignatureFlags() const override;
    void SetSignatureFlags(std::uint32_t flags) override;
    ISmartPtr<IFormField> GetNextSignatureField(const IFormField* previous) override;
    bool AreFieldEventsOn() const override { return are_events_on_; }
    void SetFieldEventsOn(bool on) override { are_events_on_ = on; }
    bool IsAutoCalculateOn() const override { return is_auto_calculate_on_; }
    void SetAutoCalculateOn(bool on) override { is_auto_calculate_on_ = on; }
    void RunCalculations() override;
    CStepBudget& GetCalculationSteps() override;
    bool ReadXFAPacket(std::uint32_t index, IStream& target) override { return xfa_.Read(index, target); }
    void WriteXFAPacket(std::uint32_t index, const StreamPtr& data) override { xfa_.Write(index, data); }
    std::uint32_t GetXFAOptions() const override { return xfa_options_; }
    void SetXFAOptions(std::uint32_t options) override;
    PDFXFA::IDocument* GetXFADocument() override { return xfa_options_ ? xfa_.GetDocument() : nullptr; }
    std::uint64_t GetXFANumber() const override { return xfa_.GetNumber(); }
    const std::vector<IDictionary*>& GetFieldDictionaries() override { return GetIndex().GetFields(); }
    void ConvertToPDFA(IPDFAContext& context) override;
    bool IsNameFree(std::u16string_view name) override;
    void RebuildOldAppearances() override;

    /// Signatures that nobody has given yet show what other programs have for them, not an empty picture.
    void Flush() override;

    // IFormGroupNode

    std::optional<std::u16string> GetPartialName() const override { return {}; }
    std::optional<std::u16string> GetFullName() const override { return {}; }
    ISmartPtr<IFormNode> GetParent() override { return nullptr; }

    // ICatalogCollection

    bool IsEmpty() const override;

private:
    const CFieldIndex& GetIndex() const { return CFieldIndex::Get(GetObject()); }
    CFieldIndex& GetNames() const { return CFieldIndex::GetNames(GetObject()); }
    IDictionary& GetFieldNamed(std::u16string_view name) const;
    /// Those of a group, or the one field, when an XML form has their values, too.
    std::vector<ISmartPtr<IFormField>> GetBoundFields(IDictionary& node);
    /// Code 0x4007 for a name that isn't free.
    IDictionary& MakeNode(std::u16string_view name);

    PDFXFA::CPackets xfa_;
    std::uint32_t xfa_options_ = 0;
    bool is_repaired_ = false;
    bool are_events_on_ = false;
    bool is_auto_calculate_on_ = false;
    /// Values that a calculation sets start no other one.
    std::uint32_t calculation_depth_ = 0;
    CStepBudget calculation_steps_{Limits::CalculationSteps};
};

/// The fonts and the look of text that fields have where they say nothing.
void EnsureFormDefaults(IDictionary& form);
/// What a new widget begins with.
void InitWidgetDefaults(IDictionary& widget);

} // namespace QV::PDF
