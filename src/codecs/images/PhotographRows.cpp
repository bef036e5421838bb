/*
 * Serves a picture's rows from a stream that is decoded on first use. Reading from start to end
 * without a gap drops that stream again, as long as the JPEG file is there to decode it from.
 * Writing, resizing and taking the rows go through `Change`, which gives up the file, so the
 * decoded rows then stay. `GetPhotograph` hands out the file only while nothing else shapes what
 * the picture shows.
 */
#include "codecs/images/PhotographRows.h"

namespace QV::Graphics {

qv_matrix SPhotograph::GetTurn(bool is_y_up) const
{
    constexpr qv_matrix turns[] = {{1, 0, 0, 1, 0, 0}, {-1, 0, 0, 1, 0, 0}, {-1, 0, 0, -1, 0, 0}, {1, 0, 0, -1, 0, 0},
                                   {0, 1, 1, 0, 0, 0}, {0, 1, -1, 0, 0, 0}, {0, -1, -1, 0, 0, 0}, {0, -1, 1, 0, 0, 0}};
    // `orientation` must lie from 1 to 8. For 6 the entry is {0, 1, -1, 0}; with y up it becomes
    // {0, -1, 1, 0}, since flipping y on both sides negates just b and c.
    qv_matrix turn = turns[orientation - 1];
    if (is_y_up) turn.b = -turn.b, turn.c = -turn.c;
    return turn;
}

CPhotographRows::CPhotographRows(SPhotograph photograph, std::uint64_t size, std::function<StreamPtr()> decode)
    : photograph_(std::move(photograph)),
      size_(size),
      decode_(std::move(decode))
{}

IStream& CPhotographRows::GetPixels()
{
    if (!pixels_) pixels_ = decode_();
    return *pixels_;
}

IStream& CPhotographRows::Change()
{
    // Decoding comes first: if it throws, the photograph is still unchanged.
    IStream& pixels = GetPixels();
    photograph_ = {};
    ++version_;
    return pixels;
}

StreamPtr CPhotographRows::TakePixels()
{
    Change();
    return pixels_;
}

std::uint32_t CPhotographRows::Read(void* buffer, std::uint32_t count)
{
    const std::uint32_t done = GetPixels().ReadAt(position_, buffer, count);
    // Of 300 bytes, reads of 100 at 0, 100 and 200 bring `read_` to 300, and the rows go. A read
    // elsewhere sets it to 0, and counting starts again only from position 0.
    read_ = position_ == read_ || position_ == 0 ? position_ + done : 0;
    position_ += done;
    if (photograph_.file && read_ == size_) {
        pixels_ = nullptr;
        read_ = 0;
    }
    return done;
}

std::uint32_t CPhotographRows::Write(const void* data, std::uint32_t count)
{
    IStream& pixels = Change();
    pixels.Seek(position_);
    const std::uint32_t done = pixels.Write(data, count);
    position_ += done;
    return done;
}

void CPhotographRows::Seek(std::uint64_t distance, SeekOrigin origin)
{
    position_ = ResolveSeek(position_, GetSize(), distance, origin);
}

void CPhotographRows::SetSize(std::uint64_t size)
{
    Change().SetSize(size);
    position_ = std::min(position_, size);
}

void CPhotographRows::CopyTo(IStream& target, std::uint64_t count)
{
    // Neither `position_` nor `read_` moves here, so copying does not release the rows.
    IStream& pixels = GetPixels();
    pixels.Seek(position_);
    pixels.CopyTo(target, count);
}

/// Whoever got them might write there.
std::uint8_t* CPhotographRows::GetDirectBuffer(std::uint32_t& length, std::uint64_t)
{
    length = 0;
    return nullptr;
}

SPhotograph GetPhotograph(IBitmapDataEx& picture)
{
    const auto* bitmap = dynamic_cast<const CStreamBitmap*>(&picture);
    const auto* rows = bitmap ? dynamic_cast<const CPhotographRows*>(&bitmap->GetRows()) : nullptr;
    // A mask or colour key changes what shows, and the file alone would not tell.
    const bool is_plain = !picture.IsMaskInverted() && !picture.GetColorKey() && picture.GetColorKeyRanges().empty();
    if (!rows || !is_plain || !rows->GetPhotograph().file) return {};
    SPhotograph photograph = rows->GetPhotograph();
    // Whoever keeps it may do so longer than the cache of pictures, which any thread empties.
    photograph.file = CreateStreamView(*photograph.file);
    return photograph;
}

} // namespace QV::Graphics
