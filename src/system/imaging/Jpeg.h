// JPEG pictures, row by row. The one door to libjpeg.
#pragma once

#include "system/ByteStream.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace QV::Imaging {

struct JpegHeader {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    /// 1 grey, 3 RGB, 4 CMYK as they are delivered; other numbers have no colours that are known.
    std::uint32_t components = 0;
    /// Dots per inch, when the file states them.
    std::optional<double> resolution_x;
    std::optional<double> resolution_y;
    /// As in `PictureHeader`.
    std::uint32_t orientation = 1;
    /// Programs that write this marker store inverted inks.
    bool has_adobe_marker = false;
    /// The file begins with the picture and states its size where every program looks for it.
    bool is_plain = false;
    /// As in `PictureHeader`.
    std::vector<std::uint8_t> profile;
};

/// Which colours the samples are taken for when the file itself does not say.
enum class JpegColors : std::uint8_t { Default, Plain, LumaAndChroma };

/// Bytes before the picture are skipped; a file that breaks off gives what it has and grey behind it. Code 0x4005 for
/// what can't be read.
class JpegReader {
public:
    /// Reads the header. The known height counts where the data have none. The source must outlive the reader.
    explicit JpegReader(IByteSource& source, std::uint32_t known_height = 0);
    ~JpegReader();
    JpegReader(const JpegReader&) = delete;
    JpegReader& operator=(const JpegReader&) = delete;

    const JpegHeader& GetHeader() const { return header_; }
    /// Call once, before the first row. With a reduction of 1, 2 or 3 the picture comes out at a half, a quarter or an
    /// eighth of its size (rounded up), in much less time; `GetHeader` tells the new one.
    void Start(JpegColors colors = JpegColors::Default, std::uint32_t reduction = 0);
    /// The next row, width × components bytes; false behind the last.
    bool ReadRow(std::uint8_t* row);

private:
    struct State;
    std::unique_ptr<State> state_;
    JpegHeader header_;
};

struct JpegOptions {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    /// 1 grey, 3 RGB, 4 CMYK.
    std::uint32_t components = 3;
    std::uint32_t quality = 75;
    std::optional<double> resolution;
};

/// Code 0x4005 for options that make no picture.
class JpegWriter {
public:
    /// The sink must outlive the writer.
    JpegWriter(IByteSink& sink, const JpegOptions& options);
    ~JpegWriter();
    JpegWriter(const JpegWriter&) = delete;
    JpegWriter& operator=(const JpegWriter&) = delete;

    void WriteRow(const std::uint8_t* row);
    /// After exactly as many rows as the picture has.
    void Finish();

private:
    struct State;
    std::unique_ptr<State> state_;
};

} // namespace QV::Imaging
