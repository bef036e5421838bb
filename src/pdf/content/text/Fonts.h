// The fonts that a page, a whole document or its form can use, as a list.
#pragma once

#include "pdf/content/operators/ResourceWalker.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/core/text/Font.h"

namespace QV::PDF {

class IFonts : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// The same object each time; null when the dictionary is in use as something else. Code 0x4007 beyond the last
    /// one.
    virtual ISmartPtr<IFontEx> GetItem(std::uint32_t index) const = 0;

protected:
    ~IFonts() = default;
};

/// Filled by a resource walk whose callback it is, in the order of the walk.
class CFonts final : public CRefCounter<IFonts>, public IResourceCallback {
public:
    std::uint32_t GetCount() const override { return std::uint32_t(fonts_.size()); }
    ISmartPtr<IFontEx> GetItem(std::uint32_t index) const override
    {
        if (index >= fonts_.size()) ThrowError(Error::InvalidParam);
        return IFontEx::FromObject(fonts_[index].Get());
    }

    bool OnFont(IDictionary& font) override
    {
        fonts_.emplace_back(&font);
        return true;
    }

private:
    std::vector<CObjectHandle<IDictionary>> fonts_;
};

} // namespace QV::PDF
