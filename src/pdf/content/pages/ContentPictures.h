// Where a page shows its pictures.
#pragma once

#include "pdf/content/images/Pictures.h"

#include <vector>

namespace QV::PDF {

/// In the order in which they are drawn, one for each place; a form comes before what is in it.
class CContentPictures final : public CRefCounter<IPictures> {
public:
    std::uint32_t GetCount() const override { return std::uint32_t(pictures_.size()); }
    ISmartPtr<IImageObject> GetItem(std::uint32_t index) const override { return Get(index).object; }
    qv_quad GetQuad(std::uint32_t index) const override { return Get(index).quad; }
    std::uint32_t FindAtPoint(const qv_point& point, std::uint32_t from) const override;
    std::uint32_t FindInRect(const qv_rect& rect, std::uint32_t from, bool whole) const override;

    void Add(const ISmartPtr<IImageObject>& object, const qv_quad& quad) { pictures_.push_back({object, quad}); }

private:
    struct Picture {
        ISmartPtr<IImageObject> object;
        qv_quad quad;
    };
    const Picture& Get(std::uint32_t index) const
    {
        if (index >= pictures_.size()) ThrowError(Error::OutOfRange);
        return pictures_[index];
    }

    std::vector<Picture> pictures_;
};

} // namespace QV::PDF
