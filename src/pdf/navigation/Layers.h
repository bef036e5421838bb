// The wrappers of layers, and of the list that a document has of them.
#pragma once

#include "pdf/core/Layers.h"
#include "pdf/core/document/CollectionHolder.h"

#include <optional>
#include <unordered_map>

namespace QV::PDF {

/// Bound to the catalog's "OCProperties".
class CLayers final : public CDocObjectT<ILayersEx>, public ICatalogCollection {
public:
    explicit CLayers(IDictionary* properties) : CDocObjectT(properties) {}

    std::uint32_t GetKind() const override { return 0x1003; }

    std::uint32_t GetLayerCount() const override;
    ISmartPtr<INamedLayer> GetLayer(std::uint32_t index) override;
    std::int32_t FindLayer(std::u16string_view name) const override;
    ISmartPtr<INamedLayer> CreateLayer(std::u16string_view) override { ThrowError(Error::NotImplemented); }
    void RemoveLayer(std::uint32_t) override { ThrowError(Error::NotImplemented); }
    ISmartPtr<ILayer> GetLayerOf(IDictionary& dictionary) override;
    void TakeLayer(IDictionary& dictionary, bool is_visible, bool is_locked) override;

    bool IsEmpty() const override { return GetLayerCount() == 0; }

    struct SState {
        bool is_on = true;
        bool is_locked = false;
    };
    /// What the default configuration says; nothing for what is no layer of this document.
    std::optional<SState> GetState(const IDictionary& group);

private:
    void ReadStates();

    std::unordered_map<const IDictionary*, SState> states_;
    /// The document's change number when they were read.
    std::optional<std::uint64_t> states_stamp_;
};

class CNamedLayer final : public CDocObjectT<INamedLayer> {
public:
    CNamedLayer(IDictionary* group, CLayers& layers) : CDocObjectT(group), layers_(&layers) {}

    std::uint32_t GetKind() const override { return 17; }
    bool IsVisible() override { return layers_->GetState(GetObject()).value_or(CLayers::SState{}).is_on; }
    bool IsNamed() const override { return true; }
    std::u16string GetName() const override;
    std::u16string GetIntent() const override;
    bool IsLocked() const override { return layers_->GetState(GetObject()).value_or(CLayers::SState{}).is_locked; }

private:
    ISmartPtr<CLayers> layers_;
};

/// Visible or not by the state of other layers.
class CMembershipLayer final : public CDocObjectT<ILayer> {
public:
    CMembershipLayer(IDictionary* rule, CLayers& layers) : CDocObjectT(rule), layers_(&layers) {}

    std::uint32_t GetKind() const override { return 17; }
    bool IsVisible() override;
    bool IsNamed() const override { return false; }

private:
    bool EvaluatePolicy();

    ISmartPtr<CLayers> layers_;
    bool is_visible_ = true;
    std::optional<std::uint64_t> stamp_;
};

} // namespace QV::PDF
