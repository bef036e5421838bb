// Fast compression for filtered rows of pictures.
#pragma once

#include "system/ByteStream.h"

#include <memory>

namespace QV::Imaging {

/// Writes a zlib stream, as PNG files hold it. Made for rows that were filtered, so that most bytes are zeros: these
/// cost next to nothing. Anything else comes out right, too, about as small as zlib's fastest level makes it.
class PictureDeflater {
public:
    /// The sink must outlive the deflater. It gets the stream in parts of up to 64 KB.
    explicit PictureDeflater(IByteSink& sink);
    ~PictureDeflater();
    PictureDeflater(const PictureDeflater&) = delete;
    PictureDeflater& operator=(const PictureDeflater&) = delete;

    void Write(const std::uint8_t* data, std::size_t size);
    /// After the last row.
    void Finish();

private:
    struct State;
    std::unique_ptr<State> state_;
};

} // namespace QV::Imaging
