// Pixels of photographs, which stay the JPEG files that they were until somebody changes them.
#pragma once

#include "base/Matrix.h"
#include "base/RefObject.h"
#include "codecs/images/StreamBitmap.h"

#include <functional>

namespace QV::Graphics {

/// A JPEG file that shows just what a picture does.
struct SPhotograph {
    /// Null for pictures that have none, or have changed since.
    StreamPtr file;
    /// As cameras number them: from 2 on the file shows it turned or mirrored.
    std::uint32_t orientation = 1;
    /// Greys, or colours for screens. Others have inks, or a profile that readers must follow.
    bool has_usual_colors = true;

    /// From the file's pixels to those of the picture; y points down, or up.
    qv_matrix GetTurn(bool is_y_up) const;
};

/// The rows of a picture. They are decoded when somebody reads them, and go again once all were read in their order: a
/// dozen photographs would fill the memory.
class CPhotographRows final : public CRefCounter<IStream> {
public:
    /// `decode` answers a stream with all rows, `size` bytes.
    CPhotographRows(SPhotograph photograph, std::uint64_t size, std::function<StreamPtr()> decode);

    const SPhotograph& GetPhotograph() const { return photograph_; }
    /// For those who change them unseen. This stream is of no use afterwards.
    StreamPtr TakePixels();

    std::uint64_t GetSize() override { return pixels_ ? pixels_->GetSize() : size_; }
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override;
    std::uint32_t Write(const void* data, std::uint32_t count) override;
    std::uint64_t GetPosition() override { return position_; }
    void Seek(std::uint64_t distance, SeekOrigin origin) override;
    void SetSize(std::uint64_t size) override;
    void CopyTo(IStream& target, std::uint64_t count) override;
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override;
    const std::uint64_t* GetMemoryVersion() override { return &version_; }

private:
    IStream& GetPixels();
    IStream& Change();

    SPhotograph photograph_;
    const std::uint64_t size_;
    std::function<StreamPtr()> decode_;
    StreamPtr pixels_;
    std::uint64_t position_ = 0;
    /// How far reading has come without a gap.
    std::uint64_t read_ = 0;
    std::uint64_t version_ = 0;
};

SPhotograph GetPhotograph(IBitmapDataEx& picture);

} // namespace QV::Graphics
