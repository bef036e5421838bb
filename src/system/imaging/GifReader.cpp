/*
 * Reads GIF files with giflib, which can only go forward through a file. `GifFile` steps from
 * frame to frame and remembers the transparency and disposal of the last one found. `GifDecoder`
 * opens the file anew to go back, and gives out frames in one of two ways: as stored, through
 * `GifFrame`, or drawn over those before, through `GifCanvas` and a copy in `GifPicture`. A
 * `GifFrame` takes its pixels from the shared `GifFile`, so it must be read before the decoder
 * moves on.
 */
#include "base/Exception.h"
#include "system/imaging/Formats.h"
#include "system/imaging/Limits.h"

#include <gif_lib.h>

#include <algorithm>
#include <optional>

namespace QV::Imaging {

namespace {

// The same number that giflib gives for a frame without transparency, so its field can be copied
// as it is.
constexpr int NoColor = -1;

/// A file that is read from its start, frame by frame.
class GifFile {
public:
    explicit GifFile(IByteSource& source) : source_(source), file_(DGifOpen(this, &Read, nullptr))
    {
        if (!file_) ThrowError(Error::InvalidFormat);
    }
    ~GifFile() { DGifCloseFile(file_, nullptr); }
    // giflib holds a pointer to this object for its calls of `Read`, and the destructor closes the
    // file, so there can be no copies.
    GifFile(const GifFile&) = delete;
    GifFile& operator=(const GifFile&) = delete;

    GifFileType* operator->() const { return file_; }
    GifFileType* Get() const { return file_; }
    /// Colour that shows what lies behind, in the frame that was found last.
    int GetTransparentColor() const { return transparent_color_; }
    /// What becomes of that frame before the next one.
    int GetDisposal() const { return disposal_; }

    /// Goes to the next frame's pixels; false at the end of the file.
    bool FindFrame()
    {
        // Reset for each frame, or one without a control block would take over the values of the
        // frame before.
        transparent_color_ = NoColor;
        disposal_ = DISPOSAL_UNSPECIFIED;
        // Set before the search and left so if that fails, which makes `GifDecoder` open the file
        // anew next time.
        is_in_frame_ = true;
        for (GifRecordType record; DGifGetRecordType(file_, &record) == GIF_OK;) {
            if (record == IMAGE_DESC_RECORD_TYPE) return DGifGetImageDesc(file_) == GIF_OK;
            // Extensions stand before the frame that they belong to. The record that ends the file
            // also leads out here.
            if (record != EXTENSION_RECORD_TYPE || !ReadExtension()) return false;
        }
        return false;
    }
    // Passes over the packed blocks without unpacking them; a null block marks the end. After an
    // error the file still counts as being within a frame.
    bool SkipFrame()
    {
        int code_size = 0;
        GifByteType* block = nullptr;
        bool is_sound = DGifGetCode(file_, &code_size, &block) == GIF_OK;
        while (is_sound && block) is_sound = DGifGetCodeNext(file_, &block) == GIF_OK;
        is_in_frame_ = !is_sound;
        return is_sound;
    }
    /// Whether the pixels of a frame come next.
    bool IsInFrame() const { return is_in_frame_; }
    void SetFrameRead() { is_in_frame_ = false; }

private:
    // giflib calls this for more bytes. It is C code that exceptions must not pass through, so a
    // failed read becomes 0 bytes, which giflib takes as an error.
    static int Read(GifFileType* file, GifByteType* data, int count)
    {
        auto& self = *static_cast<GifFile*>(file->UserData);
        try {
            const std::size_t read = self.source_.ReadAt(self.position_, data, std::size_t(count));
            self.position_ += read;
            return int(read);
        } catch (...) {
            return 0;
        }
    }
    bool ReadExtension()
    {
        int kind = 0;
        GifByteType* block = nullptr;
        if (DGifGetExtension(file_, &kind, &block) != GIF_OK) return false;
        while (block) {
            GraphicsControlBlock control;
            // The first byte of a block is its length, and the data follow it.
            if (kind == GRAPHICS_EXT_FUNC_CODE && DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK) {
                transparent_color_ = control.TransparentColor;
                disposal_ = control.DisposalMode;
            }
            if (DGifGetExtensionNext(file_, &block) != GIF_OK) return false;
        }
        return true;
    }

    IByteSource& source_;
    std::uint64_t position_ = 0;
    int transparent_color_ = NoColor;
    int disposal_ = DISPOSAL_UNSPECIFIED;
    bool is_in_frame_ = false;
    // Must stay the last member: `DGifOpen` already calls `Read` for the file's header, and that
    // uses `source_` and `position_`.
    GifFileType* file_;
};

/// What one frame holds, with alpha where it needs that or is asked for it.
class GifFrame final : public Source {
public:
    explicit GifFrame(GifFile& file, bool with_alpha = false)
        : file_(file),
          transparent_color_(file.GetTransparentColor())
    {
        const GifImageDesc& description = file->Image;
        header_.width = std::uint32_t(description.Width);
        header_.height = std::uint32_t(description.Height);
        // A transparent colour can't be told in a palette format here, as the palette below is
        // opaque throughout; such frames are given out as RGBA.
        with_alpha |= transparent_color_ != NoColor;
        header_.format = with_alpha ? Graphics::PixelRGBA32 : Graphics::PixelIndexed8;
        if (description.Width <= 0 || description.Height <= 0) ThrowError(Error::InvalidFormat);
        // A frame's own colours go before those of the whole file. With neither, the palette stays
        // empty.
        const ColorMapObject* colors = description.ColorMap ? description.ColorMap : file->SColorMap;
        for (int index = 0; colors && index < colors->ColorCount; ++index) {
            const GifColorType& color = colors->Colors[index];
            header_.palette.insert(header_.palette.end(), {color.Blue, color.Green, color.Red, 255});
        }
    }

    void ReadRow(std::uint8_t* row) override
    {
        // The first call unpacks the whole frame, since interlaced rows don't come from the top
        // down.
        if (pixels_.empty()) ReadPixels();
        const std::uint8_t* pixels = pixels_.data() + std::size_t(next_row_++) * header_.width;
        if (header_.format == Graphics::PixelIndexed8) {
            std::copy_n(pixels, header_.width, row);
            return;
        }
        for (std::uint32_t x = 0; x < header_.width; ++x, row += 4) {
            // Pixels may name colours that the file has not.
            static constexpr std::uint8_t black[4] = {};
            const std::size_t place = std::size_t(pixels[x]) * 4;
            const std::uint8_t* color = place < header_.palette.size() ? header_.palette.data() + place : black;
            row[0] = color[2], row[1] = color[1], row[2] = color[0];
            row[3] = pixels[x] == transparent_color_ ? 0 : 255;
        }
    }

private:
    /// Interlaced frames come in four passes: every eighth row, those between, and so on.
    void ReadPixels()
    {
        pixels_ = AllocatePicture(header_.width, header_.height, Graphics::PixelIndexed8);
        // With a height of 10 the passes bring rows 0 and 8, then 4, then 2 and 6, then 1, 3, 5, 7
        // and 9.
        static constexpr std::uint32_t starts[] = {0, 4, 2, 1}, steps[] = {8, 8, 4, 2};
        const bool is_interlaced = file_->Image.Interlace;
        for (int pass = 0; pass < (is_interlaced ? 4 : 1); ++pass)
            for (std::uint32_t y = is_interlaced ? starts[pass] : 0; y < header_.height;
                 y += is_interlaced ? steps[pass] : 1)
                if (DGifGetLine(file_.Get(), pixels_.data() + std::size_t(y) * header_.width, int(header_.width)) !=
                    GIF_OK)
                    ThrowError(Error::InvalidFormat);
        // Only now is the file at the end of the frame. A frame that was opened but not read to
        // here makes the decoder start over.
        file_.SetFrameRead();
    }

    GifFile& file_;
    int transparent_color_;
    std::vector<std::uint8_t> pixels_;
    std::uint32_t next_row_ = 0;
};

/// Frames of an animation only hold what changes. Here is the whole picture.
class GifCanvas {
public:
    /// There are files that state no size, or one that is too small for their first frame.
    explicit GifCanvas(const GifFileType& file)
        : width(std::uint32_t(std::max(file.SWidth, file.Image.Left + file.Image.Width))),
          height(std::uint32_t(std::max(file.SHeight, file.Image.Top + file.Image.Height))),
          pixels(AllocatePicture(width, height, Graphics::PixelRGBA32))
    {}

    /// The frame that was found last.
    void Draw(GifFile& file)
    {
        // Disposal belongs to the time between two frames, so the last frame's is done here, while
        // `place_` and `disposal_` are still those of that frame.
        if (disposal_ == DISPOSE_BACKGROUND) Erase();
        if (disposal_ == DISPOSE_PREVIOUS) pixels = before_;
        disposal_ = file.GetDisposal();
        // Kept before the new frame is drawn, for the next call to bring back.
        if (disposal_ == DISPOSE_PREVIOUS) before_ = pixels;
        GifFrame frame(file, true);
        place_ = file->Image;
        std::vector<std::uint8_t> row(std::size_t(frame.GetHeader().width) * 4);
        for (int y = 0; y < place_.Height; ++y) {
            frame.ReadRow(row.data());
            VisitRow(y, [&](std::uint8_t* pixel, int x) {
                // Transparent pixels leave what earlier frames have drawn.
                if (row[std::size_t(x) * 4 + 3]) std::copy_n(row.data() + std::size_t(x) * 4, 4, pixel);
            });
        }
    }

    // Declared before `pixels`, whose size is worked out from them in the constructor.
    std::uint32_t width, height;
    std::vector<std::uint8_t> pixels;

private:
    void Erase()
    {
        // Clears to transparent, not to the file's background colour.
        for (int y = 0; y < place_.Height; ++y) VisitRow(y, [](std::uint8_t* pixel, int) { std::fill_n(pixel, 4, 0); });
    }
    /// What of a frame's row lies in the picture.
    template<class Visitor>
    void VisitRow(int y, Visitor visit)
    {
        const std::int64_t top = std::int64_t(place_.Top) + y;
        if (top < 0 || top >= height) return;
        // Later frames may reach over the edges: in a picture 100 wide, a frame of 20 at 90 shows
        // its pixels 0 to 9. A negative `Left` skips as many pixels at the start.
        for (int x = std::max(-place_.Left, 0); x < place_.Width && place_.Left + x < int(width); ++x)
            visit(pixels.data() + (std::size_t(top) * width + std::size_t(place_.Left + x)) * 4, x);
    }

    GifImageDesc place_{};
    int disposal_ = DISPOSAL_UNSPECIFIED;
    std::vector<std::uint8_t> before_;
};

class GifPicture final : public Source {
public:
    // Takes a copy, because the decoder goes on drawing on the same canvas for later frames.
    explicit GifPicture(const GifCanvas& canvas) : pixels_(canvas.pixels)
    {
        bool is_opaque = true;
        // One pixel that isn't opaque is enough to keep alpha for the picture.
        for (std::size_t alpha = 3; alpha < pixels_.size(); alpha += 4) is_opaque &= pixels_[alpha] == 255;
        header_.width = canvas.width;
        header_.height = canvas.height;
        header_.format = is_opaque ? Graphics::PixelRGB24 : Graphics::PixelRGBA32;
    }
    void ReadRow(std::uint8_t* row) override
    {
        const std::size_t channels = Graphics::GetChannels(header_.format);
        // The canvas has four bytes for each pixel; for RGB three are copied and the fourth is
        // stepped over. `next_pixel_` runs on from row to row.
        for (std::uint32_t x = 0; x < header_.width; ++x, next_pixel_ += 4)
            row = std::copy_n(pixels_.data() + next_pixel_, channels, row);
    }

private:
    const std::vector<std::uint8_t> pixels_;
    std::size_t next_pixel_ = 0;
};

class GifDecoder final : public Decoder {
public:
    explicit GifDecoder(IByteSource& source) : source_(source) {}

    std::uint32_t GetFrameCount() override
    {
        // Walks through a `GifFile` of its own, so the place in `file_` isn't lost. The count ends
        // at the first frame that can't be read and is kept for later calls.
        if (frame_count_ == 0)
            for (GifFile file(source_); file.FindFrame() && file.SkipFrame();) ++frame_count_;
        return frame_count_;
    }
    std::unique_ptr<Source> OpenFrame(std::uint32_t index) override
    {
        // `next_frame_` is the frame that `file_` comes to next, so asking for the same frame
        // twice also starts over. The canvas must go too, since it holds later frames.
        if (!file_ || index < next_frame_ || file_->IsInFrame()) {
            file_ = std::make_unique<GifFile>(source_);
            canvas_.reset();
            next_frame_ = 0;
        }
        // The count must come first: `HasRoomForWholePictures` divides by `frame_count_`, which is
        // above 1 by then.
        const bool is_animation = GetFrameCount() > 1 && HasRoomForWholePictures();
        // An animation draws each frame up to the wanted one, as they build on each other.
        // Otherwise earlier frames are skipped, and the file stops before the pixels of the wanted
        // one for `GifFrame` to read.
        for (; next_frame_ <= index; ++next_frame_) {
            if (!file_->FindFrame()) ThrowError(Error::InvalidFormat);
            if (is_animation) {
                // Made only after a frame was found, since its size depends on the first frame's
                // place.
                if (!canvas_) canvas_.emplace(*file_->Get());
                canvas_->Draw(*file_);
            } else if (next_frame_ < index && !file_->SkipFrame())
                ThrowError(Error::InvalidFormat);
        }
        if (is_animation) return std::make_unique<GifPicture>(*canvas_);
        return std::make_unique<GifFrame>(*file_);
    }

private:
    /// Long recordings of large screens stay in the parts that they were stored in.
    bool HasRoomForWholePictures() const
    {
        const std::uint64_t pixels = std::uint64_t((*file_)->SWidth) * std::uint64_t((*file_)->SHeight);
        // Asks for room for all frames at full size together: 10 frames of 1000 by 1000 pixels
        // count as 40,000,000 bytes. Dividing the limit avoids a product that could overflow.
        return pixels * Graphics::GetChannels(Graphics::PixelRGBA32) <= Limits::CodecMemory / frame_count_;
    }

    IByteSource& source_;
    std::uint32_t frame_count_ = 0;
    std::unique_ptr<GifFile> file_;
    std::optional<GifCanvas> canvas_;
    std::uint32_t next_frame_ = 0;
};

} // namespace

std::unique_ptr<Decoder> OpenGif(IByteSource& file)
{
    return std::make_unique<GifDecoder>(file);
}

} // namespace QV::Imaging
