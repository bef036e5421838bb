// The kinds of resources, as a loader makes them.
#pragma once

#include "media/scenes/SceneResources.h"

namespace QV::U3D {

template<class I>
class CNamedResource : public CRefCounter<I> {
public:
    // The name is fixed here for good; no setter exists, so what a palette lists under a name and
    // what the object says of itself can't drift apart through this class.
    explicit CNamedResource(std::u16string_view name) : name_(name) {}
    std::uint32_t GetKind() const override { return I::Kind; }
    std::u16string GetName() const override { return name_; }

private:
    std::u16string name_;
};

template<class I>
class CResource : public CNamedResource<I> {
public:
    using CNamedResource<I>::CNamedResource;
    using Properties = typename I::Properties;

    const Properties& GetProperties() const override { return properties_; }
    void SetProperties(const Properties& properties) override { properties_ = properties; }
    /// For those who fill them bit by bit.
    Properties& Change() { return properties_; }

protected:
    // Open to derived classes so that they can correct a value after it is stored, as the shader
    // below does.
    Properties properties_;
};

using CTextureResource = CNamedResource<ITextureResource>;
using CLightResource = CResource<ILightResource>;
using CViewResource = CResource<IViewResource>;
using CMaterialResource = CResource<IMaterialResource>;
using CLineSetResource = CResource<ILineSetResource>;

class CLitTextureShader final : public CResource<ILitTextureShader> {
public:
    using CResource::CResource;
    void SetProperties(const SLitTexture& properties) override
    {
        CResource::SetProperties(properties);
        float& reference = properties_.alpha_test_reference;
        // Keeps the reference from 0 to 1: 1.5 becomes 1 and -0.2 becomes 0. NaN fails the
        // comparison and becomes 0, too. Values written through `Change` don't pass here.
        reference = reference > 0 ? std::min(reference, 1.0f) : 0;
    }
};

} // namespace QV::U3D
