// Actions on the whole form, and on layers.
#pragma once

#include "pdf/core/Layers.h"
#include "pdf/forms/FieldsList.h"
#include "pdf/forms/actions/ActionBase.h"

namespace QV::PDF {

class CActionSubmitForm final : public CFileAction<IActionSubmitForm, ActionType::SubmitForm> {
public:
    using CFileAction::CFileAction;
    FormDataFormat GetFormat() const override;
    void SetFormat(FormDataFormat format) override;
    std::uint32_t GetOptions() const override;
    void SetOptions(std::uint32_t options) override;
    ISmartPtr<IFieldsList> GetFields() override { return MakeRef<CFieldsList>(GetObject()); }
};

class CActionResetForm final : public CAction<IActionResetForm, ActionType::ResetForm> {
public:
    using CAction::CAction;
    ISmartPtr<IFieldsList> GetFields() override { return MakeRef<CFieldsList>(GetObject()); }
    bool GetExclude() const override;
    void SetExclude(bool exclude) override;
};

class CActionImportForm final : public CFileAction<IActionImportForm, ActionType::ImportData> {
public:
    using CFileAction::CFileAction;
};

class CActionLayerState final : public CAction<IActionLayerState, ActionType::LayerState> {
public:
    using CAction::CAction;
    bool GetPreserveRB() const override { return PreserveRB.Get(&GetObject()); }
    void SetPreserveRB(bool on) override { PreserveRB.Set(GetObject(), on); }
    std::uint32_t GetLayerCount() const override { return std::uint32_t(ListLayers().size()); }
    ISmartPtr<ILayer> GetLayer(std::uint32_t index) const override;
    LayerStateValue GetLayerState(const ILayer& layer) const override;
    void AddLayer(const ILayer& layer, LayerStateValue state) override;
    void RemoveStateEntry(std::uint32_t position) override;

private:
    static constexpr CFlagEntry PreserveRB{"PreserveRB", true};

    struct SLayer {
        IDictionary* layer;
        LayerStateValue state;
    };
    std::vector<SLayer> ListLayers() const;
};

} // namespace QV::PDF
