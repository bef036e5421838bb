// The pictures that a page or a whole document can show, as a list.
#pragma once

#include "pdf/content/images/XObject.h"
#include "pdf/content/operators/ResourceWalker.h"

namespace QV::PDF {

/// Filled by a resource walk whose callback it is, in the order of the walk.
class CImages final : public CRefCounter<IImages>, public IResourceCallback {
public:
    /// With `forms` too.
    explicit CImages(bool forms) : takes_forms_(forms) {}

    std::uint32_t GetKind() const override { return 14; }
    std::uint32_t GetCount() const override { return std::uint32_t(images_.size()); }
    ISmartPtr<IImageObject> GetItem(std::uint32_t index) const override
    {
        if (index >= images_.size()) ThrowError(Error::OutOfRange);
        return GetXObject(images_[index].Get());
    }

    bool OnXObject(IStreamObject& object) override
    {
        const std::string_view type = object.GetNameValue("Subtype");
        const bool is_image = type.empty() ? object.Get("Width") != nullptr : type == "Image";
        if (is_image || takes_forms_) images_.emplace_back(&object);
        return true;
    }

private:
    std::vector<CObjectHandle<IStreamObject>> images_;
    bool takes_forms_;
};

} // namespace QV::PDF
