// 3D artwork and its views, from their dictionaries.
#pragma once

#include "pdf/annots/Annot.h"
#include "pdf/annots/media/Artwork3D.h"
#include "pdf/core/objects/EntryTable.h"

namespace QV::PDF {

// The same object each time; null for no dictionary, and for one that is used as something else.
ISmartPtr<I3DView> Get3DViewOf(IDictionary* view);
ISmartPtr<I3DScene> Get3DSceneOf(IStreamObject* artwork);

/// Of an annotation: its own, or the one that it shares.
ISmartPtr<I3DScene> Find3DScene(const IDictionary& annotation);
/// The view that a number or a text stands for.
ISmartPtr<I3DView> Find3DView(const I3DScene& scene, IObject& key);

/// Rich media use the same names.
inline constexpr SChoiceName<Activation> Activations[] = {
    {"PO", Activation::PageOpened}, {"PV", Activation::PageVisible}, {"XA", Activation::Explicit}};
inline constexpr SChoiceName<Deactivation> Deactivations[] = {
    {"PC", Deactivation::PageClosed}, {"PI", Deactivation::PageInvisible}, {"XD", Deactivation::Explicit}};
inline constexpr SChoiceName<bool> WindowStyles[] = {{"Windowed", true}, {"Embedded", false}};

class C3DArtwork final : public CAnnot<I3DArtwork> {
public:
    explicit C3DArtwork(IDictionary* dictionary) : CAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Artwork3D; }

    ISmartPtr<I3DView> GetDefaultView() const override;
    void SetDefaultView(const I3DView& view) override;
    bool GetInteractive() const override { return Interactive.Get(&GetObject()); }
    void SetInteractive(bool interactive) override { Interactive.Set(GetObject(), interactive); }
    ISmartPtr<I3DScene> GetScene(bool create) override;
    ISmartPtr<I3DSharedScene> GetSharedScene(bool create) override;
    std::optional<SActivation3D> GetActivation() const override;
    void SetActivation(const SActivation3D& activation) override;
    ISmartPtr<IRawProps> GetWindow() const override;
    std::optional<qv_rect> Get3DBox() const override;
    void Set3DBox(const qv_rect& box) override;

private:
    static constexpr CFlagEntry Interactive{"3DI", true};
};

} // namespace QV::PDF
