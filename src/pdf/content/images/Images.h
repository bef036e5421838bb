// The pictures that a page or a whole document can show, as a list.
#pragma once

#include "pdf/content/images/XObject.h"
#include "pdf/content/operators/ResourceWalker.h"

namespace QV::PDF {

class IXOImage;

class IImages : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// The same object each time; null when the stream is in use as something else. Code 0x4003 beyond the last one.
    virtual ISmartPtr<IImageObject> GetItem(std::uint32_t index) const = 0;

protected:
    ~IImages() = default;
};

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

/// Says what is to be shown in the place of each picture: the same again, another one, which may belong to another
/// document, or null for nothing.
class IImageReplacer {
public:
    virtual ISmartPtr<IXOImage> ReplaceImage(const ISmartPtr<IXOImage>& image) = 0;

protected:
    ~IImageReplacer() = default;
};

} // namespace QV::PDF
