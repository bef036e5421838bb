/*
 * Keeps a picture as rows in a stream and hands them out by pointer: straight from the stream
 * where it offers a buffer, otherwise through one row buffer that the caller changes and then
 * commits. Palette, colour key and similar attributes lie beside the rows and are copied apart
 * from them. On request the picture gets a number under which a cache can know it; a noted change
 * drops that number. Once the whole buffer or the stream has been handed out, changes can't be
 * noticed and the number given is 0.
 */
#include "codecs/images/StreamBitmap.h"

#include "base/Guards.h"
#include "codecs/images/PhotographRows.h"
#include "codecs/images/PictureCache.h"
#include "platform/Kinds.h"
#include "platform/Memory.h"

namespace QV::Graphics {

ISmartPtr<ISmartStream> CreatePixelStream(std::uint64_t size)
{
    constexpr std::uint64_t least = 8 << 20, most = 512 << 20;
    // A cluster size of 256 gives 16777216. Below 128 the lower bound holds, above 8192 the upper
    // one, which also keeps the value within the 32 bits of the cast.
    const std::uint64_t limit = std::uint64_t(65536) * OS::CMemory::Instance().GetClusterSizeKB();
    ISmartPtr<ISmartStream> stream = CreateMemoryStream();
    stream->SetMemoryLimit(std::uint32_t(std::clamp(limit, least, most)));
    if (size) stream->SetSize(size);
    return stream;
}

CStreamBitmap::CStreamBitmap(StreamPtr rows, std::uint32_t width, std::uint32_t height, PixelFormat format,
                             std::int32_t rendering_intent, double resolution)
    : rows_(std::move(rows)),
      width_(width),
      height_(height),
      format_(format),
      rendering_intent_(rendering_intent),
      resolution_(resolution)
{}

CStreamBitmap::~CStreamBitmap()
{
    // The number ends with the picture, so the cache has to forget it here.
    NoteChange();
    // The frames of a long animation hang on each other: one by one, or their destructors would nest.
    ISmartPtr<IRefObject> next = std::move(attachment_);
    while (next) {
        auto* frame = QueryInterface<CStreamBitmap>(next.Get());
        // A frame that somebody else holds as well keeps its own chain, so the walk ends there.
        // Otherwise the attachment is moved out before the frame is released, and the frame's
        // destructor finds nothing to follow.
        if (!frame || frame->GetRefCount() != 1) break;
        next = std::move(frame->attachment_);
    }
}

ISmartPtr<CStreamBitmap> CStreamBitmap::Create(std::uint32_t width, std::uint32_t height, PixelFormat format)
{
    const std::uint64_t size = MultiplySizes(GetStride(width, format), height);
    return MakeRef<CStreamBitmap>(CreatePixelStream(size), width, height, format);
}

ISmartPtr<CStreamBitmap> CStreamBitmap::CreateBlank(PixelFormat format) const
{
    return Create(width_, height_, format);
}

ISmartPtr<CStreamBitmap> CStreamBitmap::Clone(bool with_pixels) const
{
    const StreamPtr pixels = CreatePixelStream();
    if (with_pixels) CopyStreamData(*rows_, *pixels);
    auto clone = MakeRef<CStreamBitmap>(pixels, width_, height_, format_);
    CopyAttributes(*clone);
    return clone;
}

ISmartPtr<CStreamBitmap> CStreamBitmap::CloneAs(PixelFormat format) const
{
    ISmartPtr<CStreamBitmap> clone = Clone(true);
    // Rows are located by the stride of the format, so the new format needs the same stride for
    // the rows to stay where they are.
    clone->format_ = format;
    return clone;
}

// Notes no change in the target, so it suits new pictures whose number nobody has asked for.
void CStreamBitmap::CopyAttributes(CStreamBitmap& target) const
{
    target.rendering_intent_ = rendering_intent_;
    target.palette_kind_ = palette_kind_;
    target.palette_ = palette_;
    target.alternative_palette_ = alternative_palette_;
    target.mask_inverted_ = mask_inverted_;
    target.color_key_ = color_key_;
    target.color_key_ranges_ = color_key_ranges_;
    target.resolution_ = resolution_;
    target.color_converter_ = color_converter_;
}

std::uint32_t CStreamBitmap::GetKind() const
{
    return KindBitmap;
}

void CStreamBitmap::SetResolution(double dots_per_inch)
{
    // Values up to 20, and NaN, leave the old resolution standing; `SetResolutionFrom` takes any
    // value.
    if (dots_per_inch > 20) resolution_ = dots_per_inch;
}

std::uint64_t CStreamBitmap::GetPixelsNumber()
{
    if (changes_unseen_) return 0;
    if (!pixels_number_) pixels_number_ = CPictureCache::GetNextNumber();
    return pixels_number_;
}

void CStreamBitmap::NoteChange()
{
    // 0 means that no number was given out, so there is nothing to forget. The next request draws
    // a new one.
    if (const std::uint64_t old = std::exchange(pixels_number_, 0)) CPictureCache::Instance().Forget(old);
}

std::uint8_t* CStreamBitmap::GetPixelBuffer()
{
    // The caller may write through the pointer at any later time, so from now on no number can
    // stand for these pixels.
    changes_unseen_ = true;
    if (auto* photograph = dynamic_cast<CPhotographRows*>(rows_.Get())) rows_ = photograph->TakePixels();
    std::uint32_t length;
    // The length is dropped, and a stream without a direct buffer gives null; `GetRow` copes with
    // such streams.
    return rows_->GetDirectBuffer(length, 0);
}

std::uint32_t CStreamBitmap::LocateRow(std::uint32_t row, std::uint64_t& start) const
{
    if (row >= height_) ThrowError(Error::InvalidParam);
    const std::uint64_t stride = GetStride(width_, format_);
    // The upper bound makes the cast to 32 bits below lossless.
    if (stride == 0 || stride > 0x7FFFFFFF) ThrowError(Error::InvalidUse);
    start = stride * row;
    return std::uint32_t(stride);
}

void CStreamBitmap::RequireAllRows() const
{
    const std::uint64_t size = MultiplySizes(GetStride(width_, format_), height_, Error::InvalidUse);
    if (rows_->GetSize() < size) ThrowError(Error::InvalidUse);
}

std::uint8_t* CStreamBitmap::GetRow(std::uint32_t row)
{
    // Has to come before `LocateRow`, which would refuse this value as a row.
    if (row == ReleaseRow) {
        row_buffer_ = {};
        return nullptr;
    }
    std::uint64_t start;
    const std::uint32_t stride = LocateRow(row, start);
    std::uint32_t length;
    if (std::uint8_t* direct = rows_->GetDirectBuffer(length, start)) {
        if (length < stride) ThrowError(Error::InvalidUse);
        return direct;
    }
    // One buffer serves every row read this way: the next call overwrites it, so changes must be
    // committed first.
    row_buffer_.resize(stride);
    rows_->Seek(start);
    if (rows_->GetPosition() != start || rows_->Read(row_buffer_.data(), stride) != stride)
        ThrowError(Error::InvalidUse);
    return row_buffer_.data();
}

bool CStreamBitmap::CommitRow(std::uint32_t row)
{
    // Comes before the test below because rows changed through a direct pointer are changes, too.
    NoteChange();
    // An empty buffer means that no row was copied out; what was written through a direct pointer
    // is in the stream already.
    if (row_buffer_.empty()) return false;
    std::uint64_t start;
    // Must be the row that `GetRow` fetched last, or its samples land in another place.
    const std::uint32_t stride = LocateRow(row, start);
    rows_->Seek(start);
    rows_->Write(row_buffer_.data(), stride);
    return true;
}

void CStreamBitmap::SetColorKeyRanges(std::span<const std::uint8_t> ranges)
{
    NoteChange();
    // Two values a channel, so six for three channels. Another count leaves the old ranges as they
    // are.
    if (ranges.size() == 2 * GetChannels(format_)) color_key_ranges_.assign(ranges.begin(), ranges.end());
}

std::uint32_t CStreamBitmap::GetPaletteCount() const
{
    const std::size_t size = GetEffectivePalette().size();
    // Grey entries take one byte, the others four: 1024 bytes are 256 colours.
    if (palette_kind_ == PixelGrey8) return std::uint32_t(size);
    return palette_kind_ == PixelBGRA32 || palette_kind_ == PixelCMYK32 ? std::uint32_t(size / 4) : 0;
}

const std::uint8_t* CStreamBitmap::GetPaletteData() const
{
    const std::vector<std::uint8_t>& palette = GetEffectivePalette();
    return palette.empty() ? nullptr : palette.data();
}

void CStreamBitmap::SetPalette(PixelFormat kind, std::uint32_t count, const std::uint8_t* entries)
{
    if (count < 2 || count > 256) ThrowError(Error::InvalidParam);
    if (kind != PixelGrey8 && kind != PixelBGRA32 && kind != PixelCMYK32) ThrowError(Error::InvalidParam);
    // Without entries a grey ramp is made: a count of 4 gives 0, 85, 170 and 255. All checks stand
    // before the first assignment, so a refused call keeps the old palette.
    const bool can_be_ramp = kind == PixelGrey8 && (count == 2 || count == 4 || count == 16 || count == 256);
    if (!entries && !can_be_ramp) ThrowError(Error::InvalidParam);
    NoteChange();
    palette_kind_ = kind;
    // `GetEffectivePalette` prefers this one, so it would hide the new palette if it stayed.
    alternative_palette_.clear();
    palette_.resize(kind == PixelGrey8 ? count : 4 * count);
    if (entries)
        std::copy_n(entries, palette_.size(), palette_.begin());
    else
        for (std::uint32_t entry = 0; entry < count; ++entry) palette_[entry] = std::uint8_t(entry * 255 / (count - 1));
}

} // namespace QV::Graphics
