// JPEG 2000 pictures, in JP2 files or as bare codestreams. The one door to OpenJPEG.
#pragma once

#include "system/ByteStream.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace QV::Imaging {

enum class Jpeg2000Colors : std::uint8_t { Unspecified, Grey, RGB, CMYK, Other };

/// As decoding delivers the picture, whatever is stored.
struct Jpeg2000Header {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t components = 0;
    /// Bits of one sample: 1, 2, 4, 8 or 16.
    std::uint32_t depth = 8;
    Jpeg2000Colors colors = Jpeg2000Colors::Unspecified;
    /// Which component is alpha; colours may be multiplied by it.
    std::optional<std::uint32_t> alpha;
    bool is_premultiplied = false;
    /// The ICC profile of the colours; empty without one.
    std::vector<std::uint8_t> profile;
};

/// Nothing for data that are no JPEG 2000 picture.
std::optional<Jpeg2000Header> ReadJpeg2000Header(IByteSource& source);

/// Code 0x4005 for what can't be read or is too large. A file that breaks off gives what it has.
class Jpeg2000Reader {
public:
    enum class Samples : std::uint8_t { Colors, /** Of a palette elsewhere; one in the file doesn't count. */ Entries };

    /// Decodes the whole picture. With a reduction of n each side comes out 2^n times smaller (rounded up), where the
    /// file has such a version.
    explicit Jpeg2000Reader(IByteSource& source, std::uint32_t reduction = 0, Samples samples = Samples::Colors);
    ~Jpeg2000Reader();
    Jpeg2000Reader(const Jpeg2000Reader&) = delete;
    Jpeg2000Reader& operator=(const Jpeg2000Reader&) = delete;

    const Jpeg2000Header& GetHeader() const { return header_; }
    /// Samples packed from the highest bit, those of 16 bits with the high byte first.
    std::size_t GetRowSize() const;
    void GetRow(std::uint32_t y, std::uint8_t* row) const;

private:
    struct State;
    std::unique_ptr<State> state_;
    Jpeg2000Header header_;
};

struct Jpeg2000Options {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    /// 1 grey, 3 RGB, 4 CMYK.
    std::uint32_t components = 3;
    /// From 100 on nothing is lost.
    std::uint32_t quality = 0;
};

/// `next_row` gives the rows from the top, 8 bits a sample. Code 0x4000 when the library fails; nothing is written
/// then.
void WriteJpeg2000(IByteSink& sink, const Jpeg2000Options& options,
                   const std::function<const std::uint8_t*()>& next_row);

} // namespace QV::Imaging
