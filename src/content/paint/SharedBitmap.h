// A picture that many objects show.
#pragma once

#include "base/Guards.h"
#include "content/Paint.h"

namespace QV::Content {

/// Encoded pictures stay as they are, and are decoded when somebody needs pixels; those are kept in the cache of the
/// process only. The number answered by `GetId` is what caches of written pictures go by.
class CSharedBitmap final : public CRefCounter<ISharedBitmap> {
public:
    ~CSharedBitmap();

    void SetBitmap(const ISmartPtr<Graphics::IBitmapData>& bitmap) override;
    void SetEncodedStream(const StreamPtr& stream) override;
    StreamPtr GetEncodedStream() const override { return encoded_; }
    ISmartPtr<Graphics::IBitmapData> GetBitmap() override;
    std::uint64_t GetId() const override { return id_; }
    std::uint32_t GetWidth() const override { return width_; }
    std::uint32_t GetHeight() const override { return height_; }
    void Load(const StreamPtr& stream) override { Load(stream, nullptr); }
    /// `pixels`: see `Graphics::DecodeImage`.
    void Load(const StreamPtr& stream, COutputBudget* pixels);

    /// By others than the one who asks.
    bool IsInUse() const { return GetRefCount() > 1; }

private:
    void CheckSize(std::uint32_t width, std::uint32_t height) const;
    void Take(ISmartPtr<Graphics::IBitmapData> bitmap, StreamPtr encoded, std::uint32_t width, std::uint32_t height);

    ISmartPtr<Graphics::IBitmapData> bitmap_;
    StreamPtr encoded_;
    std::uint64_t id_ = 0;
    std::uint32_t width_ = 0, height_ = 0;
    /// The encoded picture can't be decoded; nobody tries again.
    bool is_broken_ = false;
};

} // namespace QV::Content
