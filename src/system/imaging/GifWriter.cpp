/*
 * Writes a picture with a palette as a GIF of one image through giflib. The constructor puts out
 * all that stands before the pixels, rows then go to the encoder one by one, and finishing closes
 * the file. An exception of the sink waits in the shared state until the library has returned, and
 * the check that follows throws it again.
 */
#include "base/Exception.h"
#include "system/imaging/PictureWriter.h"

#include <exception>
#include <gif_lib.h>

namespace QV::Imaging {

struct GifWriter::State {
    explicit State(IByteSink& output) : output(output)
    {
        const auto write = [](GifFileType* file, const GifByteType* data, int count) {
            auto& self = *static_cast<State*>(file->UserData);
            try {
                self.output.Write(data, std::size_t(count));
                return count;
            } catch (...) {
                self.thrown = std::current_exception();
                // Fewer bytes than asked for tell the library that writing failed.
                return 0;
            }
        };
        file = EGifOpen(this, write, nullptr);
        if (!file) ThrowError(Error::OutOfMemory);
    }
    ~State()
    {
        // Still open only when the picture was not finished. The result is dropped, since a
        // destructor must not throw.
        if (file) EGifCloseFile(file, nullptr);
    }
    void Check(int result)
    {
        // Comes before the result, because the sink's own exception says more than the library's
        // failure.
        if (thrown) std::rethrow_exception(std::exchange(thrown, nullptr));
        if (result != GIF_OK) ThrowError(Error::InvalidFormat);
    }

    IByteSink& output;
    GifFileType* file;
    std::exception_ptr thrown;
    int width = 0;
    std::vector<GifPixelType> row;
};

GifWriter::GifWriter(IByteSink& sink, const PictureOptions& options) : state_(new State(sink))
{
    // GIF stores each side in 16 bits.
    if (options.width > 0xFFFF || options.height > 0xFFFF) ThrowError(Error::InvalidFormat);
    int transparent = NO_TRANSPARENT_COLOR;
    GifColorType colors[256] = {};
    // An incomplete last entry is left out: 10 bytes make two colours.
    for (std::size_t index = 0; index < 256 && index * 4 + 3 < options.palette.size(); ++index) {
        const std::uint8_t* color = options.palette.data() + index * 4;
        // Entries are stored as blue, green, red, alpha.
        colors[index] = {color[2], color[1], color[0]};
        // GIF has room for one transparent index, so the last entry with alpha 0 counts.
        if (color[3] == 0) transparent = int(index);
    }
    const std::unique_ptr<ColorMapObject, decltype(&GifFreeMapObject)> map(GifMakeMapObject(256, colors),
                                                                           &GifFreeMapObject);
    GifFileType* file = state_->file;
    state_->width = int(options.width);
    state_->row.resize(options.width);
    const int height = int(options.height);
    state_->Check(EGifPutScreenDesc(file, state_->width, height, 8, 0, map.get()));
    if (transparent != NO_TRANSPARENT_COLOR) {
        const GraphicsControlBlock control{DISPOSAL_UNSPECIFIED, false, 0, transparent};
        GifByteType block[4];
        EGifGCBToExtension(&control, block);
        // Has to precede the image, as it applies to the one that follows.
        state_->Check(EGifPutExtension(file, GRAPHICS_EXT_FUNC_CODE, sizeof block, block));
    }
    state_->Check(EGifPutImageDesc(file, 0, 0, state_->width, height, false, nullptr));
}

GifWriter::~GifWriter() = default;

void GifWriter::WriteRow(const std::uint8_t* row)
{
    // The library masks the pixels in place.
    std::copy_n(row, state_->row.size(), state_->row.data());
    state_->Check(EGifPutLine(state_->file, state_->row.data(), state_->width));
}

void GifWriter::Finish()
{
    // Cleared before the call, so that the destructor doesn't close the file a second time.
    state_->Check(EGifCloseFile(std::exchange(state_->file, nullptr), nullptr));
}

} // namespace QV::Imaging
