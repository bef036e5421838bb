// Points that a PDF array holds as numbers: x, y, x, y and so on.
#pragma once

#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/core/objects/OwnParts.h"
#include "platform/graphics/InkStrokes.h"

namespace QV::PDF {

/// Each change is one of the document. What is no number counts as 0, an odd last number is left alone. Code 0x4003 for
/// points that aren't there.
class CArrayPoints final : public Graphics::IPointsArray {
public:
    /// Null for an array that is to be made by somebody else: there are no points then.
    explicit CArrayPoints(IArray* array) : array_(array) {}
    const IArray* GetArray() const { return array_ ? &*array_ : nullptr; }

    std::uint32_t GetCount() const override { return array_ ? array_->GetCount() / 2 : 0; }
    qv_point GetPoint(std::uint32_t index) const override;
    void SetPoint(std::uint32_t index, const qv_point& point) override;
    void InsertPoint(std::uint32_t index, const qv_point& point) override;
    void RemovePoint(std::uint32_t index) override;

private:
    CObjectHandle<IArray> array_;
};

} // namespace QV::PDF
