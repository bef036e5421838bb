/*
 * Decodes a whole JPEG 2000 picture with OpenJPEG and hands out its rows as packed samples. The
 * constructor reads the header, checks the size, lets the library decode through callbacks on the
 * source, and then corrects the header to what really came out. For each row the components are
 * brought to one size and depth, interleaved in a shared buffer, converted from luma and chroma if
 * needed, and packed.
 */
#include "base/Exception.h"
#include "system/imaging/Jpeg2000.h"
#include "system/imaging/Jpeg2000Library.h"
#include "system/imaging/Limits.h"

#include <algorithm>
#include <exception>
#include <vector>

namespace QV::Imaging {

namespace {

/// No exception may cross the library's frames, so it waits here.
struct Input {
    IByteSource& source;
    std::uint64_t position = 0;
    // Set by the read callback and looked at once decoding has returned.
    std::exception_ptr thrown = {};
};

OPJ_SIZE_T ReadInput(void* buffer, OPJ_SIZE_T count, void* data)
{
    Input& input = *static_cast<Input*>(data);
    try {
        const std::size_t read = input.source.ReadAt(input.position, buffer, count);
        input.position += read;
        // The library takes -1 for the end of the data, so a read of 0 bytes has to become that.
        return read ? read : OPJ_SIZE_T(-1);
    } catch (...) {
        input.thrown = std::current_exception();
        // Looks like the end of the data to the library; the waiting exception tells the
        // difference later.
        return OPJ_SIZE_T(-1);
    }
}

OPJ_OFF_T SkipInput(OPJ_OFF_T count, void* data)
{
    static_cast<Input*>(data)->position += std::uint64_t(count);
    return count;
}

OPJ_BOOL SeekInput(OPJ_OFF_T position, void* data)
{
    static_cast<Input*>(data)->position = std::uint64_t(position);
    return OPJ_TRUE;
}

/// Every codestream says how many smaller versions it holds.
bool Decode(opj_codec_t* codec, opj_stream_t* stream, Jpeg2000Image& image, std::uint32_t reduction,
            Jpeg2000Reader::Samples samples)
{
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    // The library then delivers the stored indices and doesn't replace them by the file's own
    // palette.
    if (samples == Jpeg2000Reader::Samples::Entries) parameters.flags |= OPJ_DPARAMETERS_IGNORE_PCLR_CMAP_CDEF_FLAG;
    if (!opj_setup_decoder(codec, &parameters)) return false;
    // Lets a file that breaks off give the part that could be decoded.
    opj_decoder_set_strict_mode(codec, OPJ_FALSE);
    opj_image_t* read = nullptr;
    const bool has_header = opj_read_header(stream, codec, &read);
    // Takes ownership before the result is checked, so that the image is freed on each way out.
    image.reset(read);
    if (!has_header || !image) return false;
    if (reduction) {
        opj_codestream_info_v2_t* info = opj_get_cstr_info(codec);
        if (!info) return false;
        // The full size is one of these versions, so six of them allow a reduction of 5 at most,
        // and a request for 7 becomes 5.
        const std::uint32_t versions = std::max(info->m_default_tile_info.tccp_info[0].numresolutions, 1u);
        opj_destroy_cstr_info(&info);
        opj_set_decoded_resolution_factor(codec, std::min(reduction, versions - 1));
    }
    // Four zeros choose the whole picture. Success without samples counts as failure.
    return opj_set_decode_area(codec, image.get(), 0, 0, 0, 0) && opj_decode(codec, stream, image.get()) &&
           image->numcomps && image->comps[0].data;
}

std::uint32_t GetMaximum(std::uint32_t depth)
{
    // 8 bits give 255. A shift by 32 would be undefined, so that depth is handled apart.
    return depth >= 32 ? 0xFFFFFFFF : (1u << depth) - 1;
}

/// One component's samples, brought to the depth of all.
class Component {
public:
    /// Entries of a palette are only cut, never spread.
    Component(const opj_image_comp_t& from, std::uint32_t width, std::uint32_t height, std::uint32_t depth,
              Jpeg2000Reader::Samples samples)
        : from_(from),
          width_(width),
          height_(height),
          depth_(samples == Jpeg2000Reader::Samples::Entries ? std::min(depth, from.prec) : depth),
          offset_(from.sgnd ? std::int64_t(1) << (from.prec - 1) : 0),
          maximum_(GetMaximum(from.prec))
    {}

    // Writes every step-th number from `out` on, which leaves the places between to the other
    // components. Without data its places stay as they are.
    void GetRow(std::uint32_t y, std::uint32_t* out, std::uint32_t step) const
    {
        if (!from_.data || !from_.w || !from_.h) return;
        // Components may be stored smaller than the first one; samples are then repeated. With 50
        // rows for 100, row 5 comes from row 2.
        const std::uint64_t row = from_.h == height_ ? y : std::uint64_t(y) * from_.h / height_;
        const OPJ_INT32* samples = from_.data + row * from_.w;
        for (std::uint32_t x = 0; x < width_; ++x, out += step)
            *out = Scale(samples[from_.w == width_ ? x : std::uint64_t(x) * from_.w / width_]);
    }

private:
    std::uint32_t Scale(std::int64_t sample) const
    {
        // Signed samples are moved up to start at 0: with 8 bits, -128 becomes 0 and 127 becomes
        // 255. The scaling below relies on the clamped range.
        const std::uint32_t value = std::uint32_t(std::clamp<std::int64_t>(sample + offset_, 0, maximum_));
        if (from_.prec == depth_) return value;
        if (from_.prec > depth_) return value >> (from_.prec - depth_);
        // Spreads with rounding so that the largest value stays the largest: from 5 to 8 bits, 31
        // becomes 255 and 16 becomes 132.
        return std::uint32_t((std::uint64_t(value) * GetMaximum(depth_) + maximum_ / 2) / maximum_);
    }

    // Points into the decoded image, which must therefore live as long as this object.
    const opj_image_comp_t& from_;
    std::uint32_t width_, height_, depth_;
    std::int64_t offset_;
    std::uint32_t maximum_;
};

// Changes the first three samples of each pixel in place and leaves an alpha behind them alone.
// With 8 bits, luma 100, blue 128 and red 228 become 240, 29 and 100.
void ConvertToRGB(std::uint32_t* pixels, std::uint32_t width, std::uint32_t step, std::uint32_t depth)
{
    const float middle = float(1u << (depth - 1)), maximum = float(GetMaximum(depth));
    for (; width; --width, pixels += step) {
        const float luma = float(pixels[0]), blue = float(pixels[1]) - middle, red = float(pixels[2]) - middle;
        const auto store = [&](float value) { return std::uint32_t(std::clamp(value + 0.5f, 0.0f, maximum)); };
        pixels[0] = store(luma + 1.402f * red);
        pixels[1] = store(luma - 0.344136f * blue - 0.714136f * red);
        pixels[2] = store(luma + 1.772f * blue);
    }
}

} // namespace

struct Jpeg2000Reader::State {
    Jpeg2000Image image;
    std::vector<Component> components;
    // One interleaved row, used again by each `GetRow`, so calls on one reader must not overlap.
    mutable std::vector<std::uint32_t> samples;
    bool is_luma_and_chroma = false;
};

Jpeg2000Reader::Jpeg2000Reader(IByteSource& source, std::uint32_t reduction, Samples samples) : state_(new State)
{
    const std::optional<Jpeg2000Header> header = ReadJpeg2000Header(source);
    if (!header) ThrowError(Error::InvalidFormat);
    header_ = *header;
    const std::uint64_t pixels = std::uint64_t(header_.width) * header_.height;
    // Checked before the library allocates anything. Dividing the limit avoids an overflow of the
    // product, and the header reader has ruled out 0 components.
    if (pixels > Limits::Jpeg2000Samples / header_.components) ThrowError(Error::InvalidFormat);

    std::uint8_t first = 0;
    source.ReadAt(0, &first, 1);
    // A bare codestream begins with 0xFF, a file of boxes with the length of the first one.
    const Jpeg2000Codec codec(opj_create_decompress(first == 0xFF ? OPJ_CODEC_J2K : OPJ_CODEC_JP2));
    Input input{source};
    const Jpeg2000Stream stream(true);
    if (!codec || !stream.Get()) ThrowError(Error::OutOfMemory);
    ReportJpeg2000Messages(codec.get());
    opj_stream_set_user_data(stream.Get(), &input, nullptr);
    opj_stream_set_user_data_length(stream.Get(), source.GetSize());
    opj_stream_set_read_function(stream.Get(), ReadInput);
    opj_stream_set_skip_function(stream.Get(), SkipInput);
    opj_stream_set_seek_function(stream.Get(), SeekInput);
    const bool is_decoded = Decode(codec.get(), stream.Get(), state_->image, reduction, samples);
    // Checked even after success, since the tolerant mode may take a failed read for a file that
    // breaks off.
    if (input.thrown) std::rethrow_exception(input.thrown);
    if (!is_decoded) ThrowError(Error::InvalidFormat);

    const opj_image_t& image = *state_->image;
    // The decoded size counts, as a reduction changes it: 1001 columns halved are 501.
    header_.width = image.comps[0].w;
    header_.height = image.comps[0].h;
    header_.components = image.numcomps;
    if (samples == Samples::Entries) {
        // Indices are delivered one to a byte, whatever their stored depth.
        header_.depth = 8;
        header_.alpha.reset();
    }
    for (std::uint32_t index = 0; index < image.numcomps; ++index)
        state_->components.emplace_back(image.comps[index], header_.width, header_.height, header_.depth, samples);
    state_->samples.resize(std::size_t(header_.width) * image.numcomps);
    state_->is_luma_and_chroma = image.color_space == OPJ_CLRSPC_SYCC && image.numcomps >= 3;
}

Jpeg2000Reader::~Jpeg2000Reader() = default;

std::size_t Jpeg2000Reader::GetRowSize() const
{
    // Rows end on whole bytes: ten samples of 1 bit take 2 bytes.
    return (std::size_t(header_.width) * header_.components * header_.depth + 7) / 8;
}

// The row must lie within the height, which is not checked here, and the buffer must hold
// `GetRowSize` bytes.
void Jpeg2000Reader::GetRow(std::uint32_t y, std::uint8_t* row) const
{
    std::vector<std::uint32_t>& samples = state_->samples;
    for (std::uint32_t index = 0; index < header_.components; ++index)
        state_->components[index].GetRow(y, samples.data() + index, header_.components);
    if (state_->is_luma_and_chroma) ConvertToRGB(samples.data(), header_.width, header_.components, header_.depth);
    if (header_.depth == 8) {
        for (std::size_t index = 0; index < samples.size(); ++index) row[index] = std::uint8_t(samples[index]);
        return;
    }
    std::uint32_t bits = 0, held = 0;
    for (const std::uint32_t sample : samples) {
        bits = bits << header_.depth | sample;
        // Puts out whole bytes from the top: two samples of 4 bits, 0xA and 0xB, make 0xAB, while
        // one of 16 bits makes two bytes.
        for (held += header_.depth; held >= 8; *row++ = std::uint8_t(bits >> held)) held -= 8;
    }
    // Fills the last byte with zeros from below: the bits 1, 0, 1 give 0xA0.
    if (held) *row = std::uint8_t(bits << (8 - held));
}

} // namespace QV::Imaging
