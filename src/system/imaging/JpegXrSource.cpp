#include "base/Exception.h"
#include "system/JpegXrModule.h"
#include "system/Module.h"
#include "system/imaging/Formats.h"
#include "system/imaging/Limits.h"

namespace QV::Imaging {

namespace {

class JpegXrSource final : public Source {
public:
    explicit JpegXrSource(IByteSource& file)
    {
        const auto* module = OS::OpenModule<JpegXrModule>();
        if (!module || file.GetSize() > Limits::CodecMemory) ThrowError(Error::InvalidFormat);
        std::vector<std::uint8_t> data(std::size_t(file.GetSize()));
        data.resize(file.ReadAt(0, data.data(), data.size()));
        const auto allocate = [this](const PictureHeader& header) {
            header_ = header;
            pixels_ = AllocatePicture(header.width, header.height, header.format);
            return pixels_.data();
        };
        if (!module->read(data, allocate)) ThrowError(Error::InvalidFormat);
    }
    void ReadRow(std::uint8_t* row) override
    {
        const std::size_t stride = std::size_t(Graphics::GetStride(header_.width, header_.format));
        std::copy_n(pixels_.data() + stride * next_row_++, stride, row);
    }

private:
    std::vector<std::uint8_t> pixels_;
    std::size_t next_row_ = 0;
};

} // namespace

std::unique_ptr<Source> OpenJpegXr(IByteSource& file)
{
    return std::make_unique<JpegXrSource>(file);
}

} // namespace QV::Imaging
