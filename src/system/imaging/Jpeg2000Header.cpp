/*
 * Finds out size, samples, colours and alpha of a JPEG 2000 picture without decoding it. A bare
 * codestream is read directly; otherwise the boxes of the file are walked until the codestream
 * turns up. What the header box says about palette, colours and alpha is gathered first, because
 * the codestream only fills in what is still open and ends the search.
 */
#include "system/imaging/Jpeg2000.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace QV::Imaging {

namespace {

// Packs four characters as the file stores them, so that types compare as numbers: "jp2h" is
// 0x6A703268.
constexpr std::uint32_t Tag(const char (&name)[5])
{
    return std::uint32_t(name[0]) << 24 | std::uint32_t(name[1]) << 16 | std::uint32_t(name[2]) << 8 |
           std::uint32_t(name[3]);
}

/// Big-endian numbers of a piece of the file; 0 behind its end.
class Piece {
public:
    // Holds at most 64 KiB, and less when the source ends earlier, so a huge size in a damaged
    // file costs little memory.
    Piece(IByteSource& source, std::uint64_t position, std::uint64_t size)
        : bytes_(std::size_t(std::min<std::uint64_t>(size, 65536)))
    {
        bytes_.resize(source.ReadAt(position, bytes_.data(), bytes_.size()));
    }
    std::size_t GetSize() const { return bytes_.size(); }
    std::uint32_t Get(std::size_t offset, unsigned bytes) const
    {
        std::uint32_t value = 0;
        // The two bytes 01 02 read as a number of four give 0x01020000.
        for (; bytes; --bytes, ++offset) value = value << 8 | (offset < bytes_.size() ? bytes_[offset] : 0);
        return value;
    }

private:
    std::vector<std::uint8_t> bytes_;
};

struct Box {
    std::uint32_t type = 0;
    std::uint64_t start = 0;
    std::uint64_t end = 0;
};

/// The box at a position; type 0 when none is there.
Box ReadBox(IByteSource& source, std::uint64_t position, std::uint64_t end)
{
    const Piece head(source, position, 16);
    if (head.GetSize() < 8 || position + 8 > end) return {};
    std::uint64_t size = head.Get(0, 4), head_size = 8;
    // Size 1 means that the real one follows the type in 64 bits, which makes the head 16 bytes
    // long.
    if (size == 1) {
        size = std::uint64_t(head.Get(8, 4)) << 32 | head.Get(12, 4);
        head_size = 16;
    }
    // Size 0 means up to the end. A box that claims more than there is gets cut to it.
    if (size == 0 || size > end - position) size = end - position;
    // Guarantees that a box ends behind its position, without which the loops over boxes would not
    // advance.
    if (size < head_size) return {};
    // A box of 20 bytes at position 100 has its contents from 108 to 120.
    return {head.Get(4, 4), position + head_size, position + size};
}

std::uint32_t GetDeliveredDepth(std::uint32_t stored)
{
    // Depths in between go up to the next one that is delivered: 3 becomes 8, and 12 becomes 16.
    return stored == 1 || stored == 2 || stored == 4 ? stored : stored <= 8 ? 8 : 16;
}

/// Size and samples, from the start of the codestream.
bool ReadCodestream(IByteSource& source, std::uint64_t position, Jpeg2000Header& header)
{
    const Piece size(source, position, 64);
    // The two markers that open a codestream. 43 bytes reach as far as the depth of the first
    // component.
    if (size.GetSize() < 43 || size.Get(0, 4) != 0xFF4FFF51) return false;
    const std::uint32_t right = size.Get(8, 4), bottom = size.Get(12, 4), left = size.Get(16, 4), top = size.Get(20, 4);
    if (right <= left || bottom <= top) return false;
    // The sampling steps of the first component; missing or zero ones count as 1.
    const std::uint32_t step_x = std::max(size.Get(43, 1), 1u), step_y = std::max(size.Get(44, 1), 1u);
    // Rounds up: a right edge of 101 with a step of 2 gives 51. The sum needs 64 bits, since an
    // edge may be close to the largest 32-bit number.
    const auto divide = [](std::uint64_t value, std::uint32_t by) { return std::uint32_t((value + by - 1) / by); };
    header.width = divide(right, step_x) - divide(left, step_x);
    header.height = divide(bottom, step_y) - divide(top, step_y);
    // A palette has said more already.
    if (header.components == 0) {
        header.components = size.Get(40, 2);
        // Stored is the depth less one, with the sign in the highest bit: 0x07 and 0x87 both mean
        // 8 bits.
        header.depth = GetDeliveredDepth((size.Get(42, 1) & 0x7F) + 1);
    }
    return header.width && header.height && header.components;
}

Jpeg2000Colors GetColors(const Piece& box)
{
    std::uint32_t profile_colors = 0;
    // The contents begin with three bytes, and an ICC profile names its colour space at its offset
    // 16.
    if (box.Get(0, 1) == 2) profile_colors = box.Get(3 + 16, 4);
    if (box.Get(0, 1) == 1) {
        switch (box.Get(3, 4)) {
        case 12: return Jpeg2000Colors::CMYK;
        case 16: // sRGB
        case 18: // its luma and chroma, which are converted
            return Jpeg2000Colors::RGB;
        case 17: return Jpeg2000Colors::Grey;
        default: return Jpeg2000Colors::Other;
        }
    }
    if (profile_colors == Tag("GRAY")) return Jpeg2000Colors::Grey;
    if (profile_colors == Tag("RGB ")) return Jpeg2000Colors::RGB;
    if (profile_colors == Tag("CMYK")) return Jpeg2000Colors::CMYK;
    return Jpeg2000Colors::Unspecified;
}

/// Of both kinds that a file may have.
std::vector<std::uint8_t> ReadProfile(IByteSource& source, const Box& box, const Piece& data)
{
    // The three bytes stand before the profile, so a box with contents of 3147 bytes holds one of
    // 3144.
    constexpr std::uint64_t head = 3, largest = 16 << 20;
    const std::uint32_t method = data.Get(0, 1);
    if ((method != 2 && method != 3) || box.end - box.start <= head || box.end - box.start > largest) return {};
    std::vector<std::uint8_t> profile(std::size_t(box.end - box.start - head));
    // Read from the source again, because the piece stops at 64 KiB. A profile that breaks off is
    // kept as far as it goes.
    profile.resize(source.ReadAt(box.start + head, profile.data(), profile.size()));
    return profile;
}

void ReadHeaderBox(IByteSource& source, const Box& box, Jpeg2000Header& header)
{
    bool has_colors = false;
    for (std::uint64_t position = box.start; position < box.end;) {
        const Box part = ReadBox(source, position, box.end);
        // What was found up to a damaged box stays.
        if (!part.type) return;
        position = part.end;
        const Piece data(source, part.start, part.end - part.start);
        // The first colour box counts; later ones are ignored.
        if (part.type == Tag("colr") && !has_colors) {
            header.colors = GetColors(data);
            header.profile = ReadProfile(source, part, data);
            has_colors = true;
        } else if (part.type == Tag("pclr")) {
            // A palette's columns become the components, and their depth replaces that of the
            // stored indices.
            header.components = data.Get(2, 1);
            header.depth = GetDeliveredDepth((data.Get(3, 1) & 0x7F) + 1);
        } else if (part.type == Tag("cdef")) {
            // Entries of 6 bytes follow the count: component, kind, and what it belongs to. The
            // limit of 64 bounds the work for a false count.
            for (std::uint32_t index = 0; index < std::min(data.Get(0, 2), 64u); ++index) {
                const std::uint32_t kind = data.Get(4 + 6 * index, 2);
                // Kind 1 is plain alpha, kind 2 alpha that the colours are multiplied by.
                if (kind != 1 && kind != 2) continue;
                header.alpha = data.Get(2 + 6 * index, 2);
                header.is_premultiplied = kind == 2;
            }
        }
    }
}

/// Not every program says what the component behind the colours is for.
void CheckAlpha(Jpeg2000Header& header)
{
    // Needs the final number of components, so this runs after the codestream was read.
    if (header.alpha && *header.alpha >= header.components) header.alpha.reset();
    const std::uint32_t colors = header.colors == Jpeg2000Colors::Grey  ? 1
                                 : header.colors == Jpeg2000Colors::RGB ? 3
                                                                        : 0;
    // RGB with four components gets alpha 3, grey with two gets alpha 1.
    if (colors && header.components == colors + 1 && !header.alpha) header.alpha = colors;
}

} // namespace

std::optional<Jpeg2000Header> ReadJpeg2000Header(IByteSource& source)
{
    Jpeg2000Header header;
    // No boxes here, so the colours stay unspecified.
    if (Piece(source, 0, 12).Get(0, 4) == 0xFF4FFF51)
        return ReadCodestream(source, 0, header) ? std::optional(header) : std::nullopt;
    const std::uint64_t size = source.GetSize();
    for (std::uint64_t position = 0; position < size;) {
        const Box box = ReadBox(source, position, size);
        if (!box.type) break;
        if (box.type == Tag("jp2h")) ReadHeaderBox(source, box, header);
        if (box.type == Tag("jp2c")) {
            if (!ReadCodestream(source, box.start, header)) break;
            CheckAlpha(header);
            return header;
        }
        position = box.end;
    }
    return std::nullopt;
}

} // namespace QV::Imaging
