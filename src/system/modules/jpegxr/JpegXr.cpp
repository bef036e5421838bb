/*
 * Reads and writes JPEG XR pictures through jxrlib and offers both as a table of functions.
 * Reading runs apart: ReadApart calls ReadPicture in a copied process, where the file is opened, a
 * pixel format chosen and the pixels converted straight into memory from the allocator it is
 * given. Writing runs in the calling process and collects the file in an Output, a stream of the
 * library's kind backed by a vector. Failure shows as false when reading and as an empty vector
 * when writing.
 */
#include "system/JpegXrModule.h"

#include "ReadApart.h"
#include "system/imaging/Limits.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// The library's header defines macros of these names.
#include <JXRGlue.h>
#undef min
#undef max

namespace QV::Imaging {

namespace {

// Value for the library's uAlphaMode, used both for decoding and encoding; 0 leaves alpha out.
constexpr std::uint8_t ColorsAndAlpha = 2;

// The library's release functions take the address of a pointer so that they can clear it. Here
// they get the address of the parameter, so only that copy is cleared, and unique_ptr needs no
// more.
template<class T, ERR (*Free)(T**)>
struct Release {
    void operator()(T* object) const { Free(&object); }
};
using DecoderPtr = std::unique_ptr<struct tagPKImageDecode, Release<struct tagPKImageDecode, &PKImageDecode_Release>>;
using ConverterPtr =
    std::unique_ptr<struct tagPKFormatConverter, Release<struct tagPKFormatConverter, &PKFormatConverter_Release>>;
using EncoderPtr = std::unique_ptr<struct tagPKImageEncode, Release<struct tagPKImageEncode, &PKImageEncode_Release>>;

struct Format {
    Graphics::PixelFormat format = 0;
    // What the converter is asked for. Null means that the stored format is unknown to the
    // library, and ReadPicture then gives up.
    const PKPixelFormatGUID* id = nullptr;
    /// Bits of a pixel in the file.
    std::uint32_t stored_bits = 0;
};

// Maps the many stored formats to the five that are handed on. Deeper samples become 8 bits:
// 16-bit grey gives PixelGrey8 with stored_bits 16, which CopyPixels needs to size its rows.
Format ChooseFormat(const PKPixelFormatGUID& stored)
{
    PKPixelInfo info{};
    info.pGUIDPixFmt = &stored;
    if (PixelFormatLookup(&info, LOOKUP_FORWARD) != WMP_errSuccess) return {};
    const std::uint32_t bits = std::uint32_t(info.cbitUnit);
    // Must come before the test for Y_ONLY, which black and white would pass as well and so become
    // 8-bit grey.
    if (IsEqualGUID(stored, GUID_PKPixelFormatBlackWhite))
        return {Graphics::PixelGrey1, &GUID_PKPixelFormatBlackWhite, bits};
    if (info.cfColorFormat == Y_ONLY) return {Graphics::PixelGrey8, &GUID_PKPixelFormat8bppGray, bits};
    // Stands before the test for alpha, so CMYK with alpha becomes plain PixelCMYK32.
    if (info.cfColorFormat == CMYK) return {Graphics::PixelCMYK32, &GUID_PKPixelFormat32bppCMYK, bits};
    if (info.grBit & PK_pixfmtHasAlpha) return {Graphics::PixelRGBA32, &GUID_PKPixelFormat32bppRGBA, bits};
    return {Graphics::PixelRGB24, &GUID_PKPixelFormat24bppRGB, bits};
}

/// The library converts in place, so rows must have room for the stored pixels, too; and it converts between neighbours
/// only: RGB may have to come as BGR.
bool CopyPixels(DecoderPtr& decoder, const Format& format, PKRect& area, std::uint8_t* result, std::uint32_t stride)
{
    // Rounded up to whole bytes: 10 pixels of 1 bit give (10 + 7) / 8 = 2. The 64 bits keep a wide
    // row of deep pixels from overflowing.
    const std::uint64_t stored_stride = (std::uint64_t(area.Width) * format.stored_bits + 7) / 8;
    std::vector<std::uint8_t> wide;
    std::uint8_t* pixels = result;
    const std::uint32_t result_stride = stride;
    // Only when stored rows are longer than the result's does the work go through a buffer of its
    // own. With 100 pixels of 128 bits a stored row takes 1600 bytes, but only 400 as RGBA32. From
    // here on, stride belongs to pixels and result_stride to result.
    if (stored_stride > stride) {
        if (stored_stride * std::uint64_t(area.Height) > Limits::CodecMemory) return false;
        wide.resize(std::size_t(stored_stride) * std::size_t(area.Height));
        pixels = wide.data();
        stride = std::uint32_t(stored_stride);
    }
    // Brings the rows from the wide buffer to the result, leaving out the spare room at the end of
    // each. Without that buffer the pixels are in place already and the loop doesn't run.
    const auto finish = [&] {
        for (std::int32_t y = 0; !wide.empty() && y < area.Height; ++y)
            std::memcpy(result + std::size_t(y) * result_stride, pixels + std::size_t(y) * stride, result_stride);
        return true;
    };
    // Each try makes a converter of its own, so the second one doesn't inherit the state of a
    // failed first. Success means that the pixels lie in `pixels`, in the format asked for.
    const auto try_format = [&](const PKPixelFormatGUID& id) {
        struct tagPKFormatConverter* made = nullptr;
        if (PKCodecFactory_CreateFormatConverter(&made) != WMP_errSuccess) return false;
        const ConverterPtr converter(made);
        return converter->Initialize(made, decoder.get(), nullptr, id) == WMP_errSuccess &&
               converter->Copy(made, &area, pixels, stride) == WMP_errSuccess;
    };
    if (try_format(*format.id)) return finish();
    const bool has_alpha = format.format == Graphics::PixelRGBA32;
    // Only RGB and RGBA have a twin with red and blue exchanged; for grey and CMYK the first
    // failure is final.
    if (!has_alpha && format.format != Graphics::PixelRGB24) return false;
    if (!try_format(has_alpha ? GUID_PKPixelFormat32bppBGRA : GUID_PKPixelFormat24bppBGR)) return false;
    // Turns BGR into RGB in place, before finish copies the rows. Bytes 0 and 2 of each pixel
    // change places, while green and alpha stay. The test of x + 2 keeps the swap within the row.
    for (std::int32_t y = 0; y < area.Height; ++y)
        for (std::uint32_t x = 0; x + 2 < result_stride; x += has_alpha ? 4 : 3)
            std::swap(pixels[std::size_t(y) * stride + x], pixels[std::size_t(y) * stride + x + 2]);
    return finish();
}

// Runs in the copied process. The order matters: size and format must be known before allocate is
// called, and the memory must be there before pixels are decoded. False after allocate leaves a
// picture that ReadApart doesn't hand over.
bool ReadPicture(std::span<const std::uint8_t> file, const AllocatePixels& allocate)
{
    struct WMPStream* stream = nullptr;
    if (CreateWS_Memory(&stream, const_cast<std::uint8_t*>(file.data()), file.size()) != WMP_errSuccess) return false;
    // Declared before the decoder, so it is closed after the decoder that reads from it has been
    // released.
    const std::unique_ptr<struct WMPStream, Release<struct WMPStream, &CloseWS_Memory>> open_stream(stream);
    struct tagPKImageDecode* made = nullptr;
    if (PKImageDecode_Create_WMP(&made) != WMP_errSuccess) return false;
    DecoderPtr decoder(made);
    if (decoder->Initialize(made, stream) != WMP_errSuccess) return false;

    PictureHeader header;
    PKRect area{};
    PKPixelFormatGUID stored;
    float x = 0, y = 0;
    if (decoder->GetPixelFormat(made, &stored) != WMP_errSuccess ||
        decoder->GetSize(made, &area.Width, &area.Height) != WMP_errSuccess || area.Width <= 0 || area.Height <= 0)
        return false;
    // The resolution is optional: when it is missing or not positive, the header keeps its
    // defaults and reading goes on.
    if (decoder->GetResolution(made, &x, &y) == WMP_errSuccess && x > 0 && y > 0) {
        header.resolution_x = x;
        header.resolution_y = y;
    }
    const Format format = ChooseFormat(stored);
    if (!format.id) return false;
    header.width = std::uint32_t(area.Width);
    header.height = std::uint32_t(area.Height);
    header.format = format.format;
    // Has to be set before CopyPixels starts decoding, so that alpha is decoded along with the
    // colours.
    if (format.format == Graphics::PixelRGBA32) decoder->WMP.wmiSCP.uAlphaMode = ColorsAndAlpha;
    std::uint8_t* pixels = allocate(header);
    return CopyPixels(decoder, format, area, pixels, std::uint32_t(Graphics::GetStride(header.width, header.format)));
}

bool Read(std::span<const std::uint8_t> file, const AllocatePixels& allocate)
{
    // Two allocators are at work: allocate_apart gives shared memory in the copied process, while
    // allocate is called in this one, once a whole picture has come back.
    return ReadApart([file](const AllocatePixels& allocate_apart) { return ReadPicture(file, allocate_apart); },
                     allocate);
}

/// A file that grows as it is written.
class Output {
public:
    // The library knows only the C struct, so pvObj leads its callbacks back to this object. An
    // Output must therefore stay where it was made: the stream of a copy would still write into
    // the first one.
    Output()
    {
        stream_.state.pvObj = this;
        // The stream is a member and ends with the Output, so there is nothing to release.
        stream_.Close = [](struct WMPStream**) -> ERR { return WMP_errSuccess; };
        stream_.EOS = [](struct WMPStream* me) -> Bool { return Get(me).position_ >= Get(me).file.size(); };
        stream_.Read = [](struct WMPStream* me, void* data, std::size_t count) -> ERR {
            Output& self = Get(me);
            // Comparing count first keeps the subtraction from wrapping. With 10 bytes and a count
            // of 4, position 6 is the last that works; beyond it the read fails as a whole and the
            // position stays.
            if (count > self.file.size() || self.position_ > self.file.size() - count) return WMP_errFileIO;
            std::memcpy(data, self.file.data() + self.position_, count);
            self.position_ += count;
            return WMP_errSuccess;
        };
        stream_.Write = [](struct WMPStream* me, const void* data, std::size_t count) -> ERR {
            Output& self = Get(me);
            // Grows the file only when writing past its end, so the library can go back and fill
            // in earlier bytes. A gap left by SetPos is filled with zeros.
            if (self.position_ + count > self.file.size()) self.file.resize(self.position_ + count);
            std::memcpy(self.file.data() + self.position_, data, count);
            self.position_ += count;
            return WMP_errSuccess;
        };
        // Any position is taken, even behind the end; Read and Write deal with that.
        stream_.SetPos = [](struct WMPStream* me, std::size_t position) -> ERR {
            Get(me).position_ = position;
            return WMP_errSuccess;
        };
        stream_.GetPos = [](struct WMPStream* me, std::size_t* position) -> ERR {
            *position = Get(me).position_;
            return WMP_errSuccess;
        };
    }
    struct WMPStream* GetStream() { return &stream_; }

    std::vector<std::uint8_t> file;

private:
    static Output& Get(struct WMPStream* me) { return *static_cast<Output*>(me->state.pvObj); }

    std::size_t position_ = 0;
    struct WMPStream stream_ {};
};

// The counterpart of ChooseFormat for writing. Null for other formats makes Write return an empty
// vector.
const PKPixelFormatGUID* GetStoredFormat(Graphics::PixelFormat format)
{
    switch (format) {
    case Graphics::PixelGrey1: return &GUID_PKPixelFormatBlackWhite;
    case Graphics::PixelGrey8: return &GUID_PKPixelFormat8bppGray;
    case Graphics::PixelRGB24: return &GUID_PKPixelFormat24bppRGB;
    case Graphics::PixelRGBA32: return &GUID_PKPixelFormat32bppRGBA;
    case Graphics::PixelCMYK32: return &GUID_PKPixelFormat32bppCMYK;
    default: return nullptr;
    }
}

/// Steps between the values that are kept: 1 loses nothing.
std::uint8_t GetStep(std::uint32_t quality)
{
    // Whole numbers only: quality 99 gives 2, 50 gives 2 + 49 * 5 / 4 = 63, and 0 gives 125. So
    // only 100 and above reach 1, and the result always fits a byte.
    return std::uint8_t(quality >= 100 ? 1 : 2 + (99 - quality) * 5 / 4);
}

// The pixels must be options.height rows, each as long as GetStride says for the format. They are
// only read, though the library takes no const pointer.
std::vector<std::uint8_t> Write(const PictureOptions& options, std::uint32_t quality, const std::uint8_t* pixels)
{
    const PKPixelFormatGUID* format = GetStoredFormat(options.format);
    struct tagPKImageEncode* made = nullptr;
    if (!format || PKImageEncode_Create_WMP(&made) != WMP_errSuccess) return {};
    // Declared before the encoder, so the encoder is released while its stream still exists.
    Output output;
    const EncoderPtr encoder(made);
    // Black and white leave no room for values in between.
    const std::uint8_t step = GetStep(options.format == Graphics::PixelGrey1 ? 100 : quality);
    CWMIStrCodecParam parameters{};
    parameters.bfBitstreamFormat = FREQUENCY;
    parameters.cfColorFormat = options.format == Graphics::PixelCMYK32 ? CMYK
                               : Graphics::IsGrey(options.format)      ? Y_ONLY
                                                                       : YUV_444;
    parameters.bdBitDepth = BD_LONG;
    // Overlap smooths the edges between blocks, which only show when values are lost.
    parameters.olOverlap = step == 1 ? OL_NONE : OL_ONE;
    parameters.sbSubband = SB_ALL;
    parameters.uAlphaMode = options.format == Graphics::PixelRGBA32 ? ColorsAndAlpha : 0;
    parameters.uiDefaultQPIndex = step;
    parameters.uiDefaultQPIndexAlpha = step;
    if (encoder->Initialize(made, output.GetStream(), &parameters, sizeof parameters) != WMP_errSuccess) return {};
    // Alpha has parameters of its own within the encoder. They are set after Initialize, which
    // could otherwise overwrite them.
    made->WMP.wmiSCP_Alpha.uiDefaultQPIndex = step;
    const auto stride = std::uint32_t(Graphics::GetStride(options.width, options.format));
    // Format, size and resolution must be set before the pixels are written. The first failure
    // skips the rest, and a file begun by then is dropped.
    const bool is_written =
        encoder->SetPixelFormat(made, *format) == WMP_errSuccess &&
        encoder->SetSize(made, std::int32_t(options.width), std::int32_t(options.height)) == WMP_errSuccess &&
        encoder->SetResolution(made, float(options.resolution), float(options.resolution)) == WMP_errSuccess &&
        encoder->WritePixels(made, options.height, const_cast<std::uint8_t*>(pixels), stride) == WMP_errSuccess;
    return is_written ? std::move(output.file) : std::vector<std::uint8_t>();
}

} // namespace

} // namespace QV::Imaging

// Exported under its plain C name, so that it can be looked up after loading. The table is static,
// so the pointer holds as long as the module stays loaded.
extern "C" __attribute__((visibility("default"))) const QV::Imaging::JpegXrModule* GetModuleTable()
{
    static constexpr QV::Imaging::JpegXrModule table{QV::Imaging::JpegXrModule::Version, &QV::Imaging::Read,
                                                     &QV::Imaging::Write};
    return &table;
}
