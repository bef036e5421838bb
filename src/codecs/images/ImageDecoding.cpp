#include "base/Guards.h"
#include "base/Numbers.h"
#include "codecs/Limits.h"
#include "codecs/images/ColorProfile.h"
#include "codecs/images/ImageFiles.h"
#include "codecs/images/PhotographRows.h"
#include "codecs/images/Samples.h"
#include "platform/Log.h"
#include "platform/graphics/FrameChain.h"
#include "platform/streams/ByteStreams.h"
#include "platform/streams/SharedBytes.h"
#include "system/imaging/Jpeg.h"

namespace QV::Graphics {

namespace {

using Encoders::CColorProfile;
using Encoders::CColorTransform;

/// From the samples of a picture to those of the screen.
class CScreenColors {
public:
    CScreenColors(PixelFormat format, PixelFormat shown, const ISmartPtr<CColorProfile>& own)
        : format_(format),
          shown_(shown)
    {
        if (!own || IsIndexed(format) || GetBitsPerChannel(format) != 8) return;
        if (own->IsLab() || own->GetChannelCount() != GetColorCount()) return;
        transform_ = CColorTransform::Create(*own, *CColorProfile::GetSRGB(),
                                             Encoders::RenderingIntent::RelativeColorimetric, false);
    }

    explicit operator bool() const { return bool(transform_); }

    PixelFormat GetFormat() const { return shown_; }
    /// Writes grey, RGB or RGBA, as is to be shown.
    void Convert(const std::uint8_t* row, std::uint8_t* out, std::uint32_t width)
    {
        const std::size_t channels = GetChannels(format_), colors = GetColorCount(), shown = GetChannels(shown_);
        colors_.resize(width * colors);
        for (std::size_t x = 0; x < width; ++x) std::copy_n(row + x * channels, colors, colors_.data() + x * colors);
        converted_.resize(std::size_t(width) * 3);
        transform_->Convert(colors_.data(), converted_.data(), width);
        for (std::size_t x = 0; x < width; ++x) {
            std::copy_n(converted_.data() + x * 3, std::min<std::size_t>(shown, 3), out + x * shown);
            if (shown == 4) out[x * 4 + 3] = format_ == PixelRGBA32 ? row[x * 4 + 3] : 255;
        }
    }

private:
    std::uint32_t GetColorCount() const { return format_ == PixelRGBA32 ? 3 : GetChannels(format_); }

    PixelFormat format_, shown_;
    ISmartPtr<CColorTransform> transform_;
    std::vector<std::uint8_t> colors_;
    std::vector<std::uint8_t> converted_;
};

/// Null for colours that need no conversion. Inks are meant for the printer, and stay.
ISmartPtr<CColorProfile> GetOwnProfile(const Imaging::PictureHeader& header)
{
    if (header.profile.empty() || header.format == PixelCMYK32) return nullptr;
    ISmartPtr<CColorProfile> profile = CColorProfile::Create(header.profile);
    const std::uint32_t colors = IsGrey(header.format) ? 1 : 3;
    const bool is_usable = profile && profile->GetChannelCount() == colors && !profile->IsLab();
    return is_usable && !profile->IsSRGB() ? profile : nullptr;
}

CScreenColors GetScreenColors(const Imaging::PictureHeader& header, const StreamPtr& profile)
{
    if (!profile) return {header.format, header.format, GetOwnProfile(header)};
    const std::string data = ReadWholeStream(*profile);
    return {header.format, PixelRGBA32,
            CColorProfile::Create({reinterpret_cast<const std::uint8_t*>(data.data()), data.size()})};
}

/// The colours of an indexed picture as the screen has them.
std::vector<std::uint8_t> GetScreenPalette(const Imaging::PictureHeader& header)
{
    std::vector<std::uint8_t> palette = header.palette;
    CScreenColors screen(PixelRGBA32, PixelRGBA32, GetOwnProfile(header));
    if (!screen) return palette;
    // Blue comes first there.
    const auto exchange_red_and_blue = [&] {
        for (std::size_t entry = 0; entry + 4 <= palette.size(); entry += 4)
            std::swap(palette[entry], palette[entry + 2]);
    };
    exchange_red_and_blue();
    screen.Convert(palette.data(), palette.data(), std::uint32_t(palette.size() / 4));
    exchange_red_and_blue();
    return palette;
}

ISmartPtr<CStreamBitmap> ReadPicture(Imaging::Source& source, const StreamPtr& profile, COutputBudget& budget)
{
    const Imaging::PictureHeader& header = source.GetHeader();
    if (header.width == 0 || header.height == 0) ThrowError(Error::InvalidFormat);
    CScreenColors screen = GetScreenColors(header, profile);
    const PixelFormat format = screen ? screen.GetFormat() : header.format;
    const std::uint64_t stride = GetStride(header.width, format);
    budget.Take(MultiplySizes(stride, header.height, Error::InvalidFormat));

    // The stream grows with the rows that are really there.
    const StreamPtr rows = CreatePixelStream();
    std::vector<std::uint8_t> row(std::size_t(GetStride(header.width, header.format))), converted;
    if (screen) converted.resize(std::size_t(stride));
    for (std::uint32_t y = 0; y < header.height; ++y) {
        source.ReadRow(row.data());
        if (screen) screen.Convert(row.data(), converted.data(), header.width);
        rows->Write((screen ? converted : row).data(), std::uint32_t(stride));
    }
    constexpr std::int32_t relative_colorimetric = 2;
    auto bitmap =
        MakeRef<CStreamBitmap>(rows, header.width, header.height, format, relative_colorimetric, header.resolution_x);
    if (IsIndexed(format)) {
        std::vector<std::uint8_t> palette = GetScreenPalette(header);
        // There are files with a single colour.
        if (palette.size() < 8) palette.resize(8, 255);
        bitmap->SetPalette(PixelBGRA32, std::uint32_t(palette.size() / 4), palette.data());
    } else if (IsGrey(format))
        bitmap->SetPalette(PixelGrey8, 1u << GetBitsPerChannel(format), nullptr);
    return bitmap;
}

/// With rows told twice where there are too few of them, and from right to left if `mirrors`.
ISmartPtr<CStreamBitmap> CopyRows(CStreamBitmap& picture, std::uint32_t height, bool mirrors)
{
    const std::uint32_t width = picture.GetWidth(), bits = picture.GetBitsPerComponent();
    const ISmartPtr<CStreamBitmap> copy = CStreamBitmap::Create(width, height, picture.GetPixelFormat());
    picture.CopyAttributes(*copy);
    const std::size_t pixel = bits < 8 ? 1 : GetChannels(picture.GetPixelFormat());
    std::vector<std::uint8_t> samples(mirrors ? width * pixel : 0), mirrored(samples.size());
    const CBitmapRows source_rows(picture), copy_rows(*copy);
    for (std::uint32_t y = 0; y < height; ++y) {
        const std::uint8_t* source = picture.GetRow(std::uint32_t(std::uint64_t(y) * picture.GetHeight() / height));
        std::uint8_t* target = copy->GetRow(y);
        if (!mirrors) {
            std::copy_n(source, std::size_t(GetStride(width, picture.GetPixelFormat())), target);
        } else {
            if (bits < 8) UnpackSamples(source, 0, width, bits, samples.data());
            const std::uint8_t* pixels = bits < 8 ? samples.data() : source;
            for (std::size_t x = 0; x < width; ++x)
                std::copy_n(pixels + x * pixel, pixel, mirrored.data() + (width - 1 - x) * pixel);
            if (bits < 8)
                PackSamples(mirrored.data(), width, bits, target);
            else
                std::copy(mirrored.begin(), mirrored.end(), target);
        }
        copy->CommitRow(y);
    }
    return copy;
}

/// As people see it. Faxes have fewer rows on an inch than columns, and cameras are held as they are.
ISmartPtr<IBitmapDataEx> Straighten(const ISmartPtr<CStreamBitmap>& picture, const Imaging::PictureHeader& header)
{
    constexpr struct {
        bool mirrors;
        std::int32_t degrees;
    } turns[] = {{false, 0}, {true, 0}, {false, 180}, {true, 180}, {true, 270}, {false, 90}, {true, 90}, {false, 270}};
    constexpr double least_stretch = 1.01, most_stretch = 4;
    const auto [mirrors, degrees] = turns[header.orientation - 1];
    double stretch = header.resolution_x / header.resolution_y;
    if (!(stretch >= least_stretch && stretch <= most_stretch)) stretch = 1;
    ISmartPtr<CStreamBitmap> straight = picture;
    if (mirrors || stretch != 1)
        straight = CopyRows(*picture, ClampTo<std::uint32_t>(std::round(header.height * stretch)), mirrors);
    return degrees ? QueryInterface<IBitmapDataEx>(straight->Rotate(degrees)) : straight;
}

/// A picture over the JPEG file as it is. Null for other files, and where the pixels aren't square.
ISmartPtr<CStreamBitmap> OpenPhotograph(const StreamPtr& file, COutputBudget& budget, bool as_stored)
{
    const std::string start = ReadStreamPart(*file, 0, 2);
    if (start != "\xFF\xD8") return nullptr;
    const std::string data = ReadWholeStream(*file);
    const StreamPtr kept = ShareStream(CreateMemoryStream(data.data(), data.size()));
    CStreamSource jpeg(kept);
    if (!Imaging::JpegReader(jpeg).GetHeader().is_plain) return nullptr;
    const auto decode = [kept](const auto& take) {
        CStreamSource source(kept);
        const auto decoder = Imaging::Decoder::Open(source);
        const auto frame = decoder ? decoder->OpenFrame(0) : nullptr;
        if (!frame) ThrowError(Error::InvalidFormat);
        return take(*frame);
    };
    return decode([&](Imaging::Source& frame) -> ISmartPtr<CStreamBitmap> {
        const Imaging::PictureHeader& header = frame.GetHeader();
        const bool has_inks = header.format == PixelCMYK32;
        const bool has_known_colors = has_inks || header.format == PixelRGB24 || header.format == PixelGrey8;
        if (!has_known_colors || header.resolution_x != header.resolution_y) return nullptr;
        const std::uint64_t stride = GetStride(header.width, header.format);
        const std::uint64_t size = MultiplySizes(stride, header.height, Error::InvalidFormat);
        budget.Take(size);
        // What can't be read at all is told at once.
        std::vector<std::uint8_t> row(static_cast<std::size_t>(stride));
        frame.ReadRow(row.data());
        const auto read_all = [decode, as_stored]() -> StreamPtr {
            return decode([as_stored](Imaging::Source& source) {
                COutputBudget output;
                const ISmartPtr<CStreamBitmap> stored = ReadPicture(source, nullptr, output);
                return as_stored ? stored->GetStream() : Straighten(stored, source.GetHeader())->GetStream();
            });
        };
        const SPhotograph photograph{kept, as_stored ? 1 : header.orientation, !has_inks && !GetOwnProfile(header)};
        constexpr std::uint32_t first_on_its_side = 5;
        const bool is_on_its_side = photograph.orientation >= first_on_its_side;
        constexpr std::int32_t relative_colorimetric = 2;
        auto bitmap = MakeRef<CStreamBitmap>(
            MakeRef<CPhotographRows>(photograph, size, read_all), is_on_its_side ? header.height : header.width,
            is_on_its_side ? header.width : header.height, header.format, relative_colorimetric, header.resolution_x);
        if (IsGrey(header.format)) bitmap->SetPalette(PixelGrey8, 256, nullptr);
        return bitmap;
    });
}

} // namespace

ISmartPtr<IBitmapDataEx> CreateBitmapFromSource(Imaging::Source& source, const StreamPtr& profile)
{
    COutputBudget budget;
    return ReadPicture(source, profile, budget);
}

/// What the frames behind the first one may take together. Many entries of a file can name the same few bytes.
static std::uint64_t GetFrameBytes(IStream& file)
{
    return std::min(COutputBudget::Default, QV::Limits::FrameBytes + file.GetSize() * QV::Limits::FrameBytesOfByte);
}

ISmartPtr<IBitmapDataEx> DecodeImage(const StreamPtr& file, const StreamPtr& profile, bool as_stored,
                                     COutputBudget* pixels)
{
    if (!file) ThrowError(Error::InvalidParam);
    COutputBudget own;
    if (!profile)
        if (const ISmartPtr<CStreamBitmap> photograph = OpenPhotograph(file, own, as_stored)) return photograph;
    COutputBudget& budget = pixels ? *pixels : own;
    CStreamSource source(file);
    const auto decoder = Imaging::Decoder::Open(source);
    const std::uint32_t count = decoder ? decoder->GetFrameCount() : 0;
    if (count == 0) ThrowError(Error::InvalidFormat);
    CFrameChain frames;
    COutputBudget further_frames(GetFrameBytes(*file));
    for (std::uint32_t index = 0; index < count; ++index) {
        const auto frame = decoder->OpenFrame(index);
        const Imaging::PictureHeader& header = frame->GetHeader();
        if (index > 0) further_frames.Take(GetStride(header.width, header.format) * header.height);
        const ISmartPtr<CStreamBitmap> picture = ReadPicture(*frame, profile, budget);
        frames.Add(as_stored ? picture : Straighten(picture, frame->GetHeader()));
    }
    return frames.GetFirst();
}

ISmartPtr<Drawing::Bitmap> LoadWICBitmap(const StreamPtr& file, const StreamPtr& profile)
{
    try {
        if (!file) return nullptr;
        CStreamSource source(file);
        const auto decoder = Imaging::Decoder::Open(source);
        if (!decoder) return nullptr;
        const auto frame = decoder->OpenFrame(0);
        const Imaging::PictureHeader& header = frame->GetHeader();
        constexpr std::uint32_t largest = Drawing::Bitmap::LargestSide;
        if (header.width > largest || header.height > largest) return nullptr;
        const ISmartPtr<IBitmapDataEx> picture = CreateBitmapFromSource(*frame, profile);
        const auto bitmap = Drawing::Bitmap::Create({std::int32_t(header.width), std::int32_t(header.height)}, false,
                                                    header.resolution_x, header.resolution_y);
        for (std::uint32_t y = 0; y < header.height; ++y)
            picture->ReadBGRA(0, y, header.width, 1, {bitmap->GetRow(std::int32_t(y)), std::size_t(header.width) * 4});
        return bitmap;
    } catch (const CException&) {
        return nullptr;
    }
}

bool HasOwnColors(const Imaging::PictureHeader& header)
{
    return bool(GetOwnProfile(header));
}

std::optional<Imaging::PictureHeader> GetImageInfo(const StreamPtr& file)
{
    try {
        if (!file) return std::nullopt;
        CStreamSource source(file);
        const auto decoder = Imaging::Decoder::Open(source);
        if (!decoder) return std::nullopt;
        return decoder->OpenFrame(0)->GetHeader();
    } catch (const CException&) {
        Log::WriteLine(2, "Unknown pixel format.");
        return std::nullopt;
    }
}

ISmartPtr<IBitmapDataEx> CreateBitmapFromPBGRA(const Drawing::Bitmap& drawn, bool without_alpha, bool keep_bgr)
{
    const auto [width, height] = drawn.GetSize();
    if (drawn.IsAlphaOnly()) ThrowError(Error::InvalidParam);
    const PixelFormat format = without_alpha ? (keep_bgr ? PixelBGR24 : PixelRGB24)
                               : keep_bgr    ? PixelBGRA32
                                             : PixelRGBA32;
    const auto picture = CStreamBitmap::Create(std::uint32_t(width), std::uint32_t(height), format);
    picture->SetResolutionFrom(drawn.GetDpiX());
    const int red = keep_bgr ? 2 : 0, blue = 2 - red;
    const CBitmapRows rows(*picture);
    for (std::int32_t y = 0; y < height; ++y) {
        const std::uint8_t* pixel = drawn.GetRow(y);
        std::uint8_t* out = picture->GetRow(std::uint32_t(y));
        for (std::int32_t x = 0; x < width; ++x, pixel += 4, out += GetChannels(format)) {
            const std::uint32_t alpha = pixel[3];
            const auto restore = [&](std::uint32_t color) {
                if (without_alpha || alpha == 255) return std::uint8_t(color);
                // What shows nothing is white, for programs that leave out alpha.
                return alpha == 0 ? std::uint8_t(255) : DivideByAlpha(color, alpha);
            };
            out[blue] = restore(pixel[0]);
            out[1] = restore(pixel[1]);
            out[red] = restore(pixel[2]);
            if (!without_alpha) out[3] = std::uint8_t(alpha);
        }
        picture->CommitRow(std::uint32_t(y));
    }
    return picture;
}

} // namespace QV::Graphics
