/*
 * Encodes rows of 8-bit samples as a JP2 file with OpenJPEG. All rows are first collected into the
 * library's image, one plane for each component. The encoder then writes through callbacks into a
 * growing buffer, and the finished file goes to the sink in one piece, so a failure before that
 * leaves the sink untouched.
 */
#include "base/Exception.h"
#include "system/imaging/Jpeg2000.h"
#include "system/imaging/Jpeg2000Library.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <vector>

namespace QV::Imaging {

namespace {

/// The library goes back to write lengths, so the file grows in memory.
struct Output {
    std::vector<std::uint8_t> bytes;
    std::size_t position = 0;

    // Grows the buffer with zeros when needed and never shrinks it, so going back to fill in a
    // length keeps what stands behind. When memory runs out, the position stays and the callbacks
    // report failure, since no exception may reach the library.
    bool MoveTo(std::size_t target) noexcept
    {
        try {
            if (target > bytes.size()) bytes.resize(target);
        } catch (const std::exception&) {
            return false;
        }
        position = target;
        return true;
    }
};

OPJ_SIZE_T WriteOutput(void* buffer, OPJ_SIZE_T count, void* data)
{
    Output& output = *static_cast<Output*>(data);
    // Kept because the move already sets the position behind the new bytes: 4 bytes at 10 leave it
    // at 14.
    const std::size_t start = output.position;
    if (!output.MoveTo(start + count)) return OPJ_SIZE_T(-1);
    std::memcpy(output.bytes.data() + start, buffer, count);
    return count;
}

OPJ_OFF_T SkipOutput(OPJ_OFF_T count, void* data)
{
    Output& output = *static_cast<Output*>(data);
    return output.MoveTo(output.position + std::size_t(count)) ? count : -1;
}

OPJ_BOOL SeekOutput(OPJ_OFF_T position, void* data)
{
    return static_cast<Output*>(data)->MoveTo(std::size_t(position));
}

Jpeg2000Image MakeImage(const Jpeg2000Options& options, const std::function<const std::uint8_t*()>& next_row)
{
    // Starts with zeros, so samples are unsigned and offsets are 0.
    std::vector<opj_image_cmptparm_t> components(options.components);
    for (opj_image_cmptparm_t& component : components) {
        component.dx = component.dy = 1;
        component.w = options.width;
        component.h = options.height;
        component.prec = 8;
    }
    const OPJ_COLOR_SPACE colors = options.components == 1   ? OPJ_CLRSPC_GRAY
                                   : options.components == 4 ? OPJ_CLRSPC_CMYK
                                                             : OPJ_CLRSPC_SRGB;
    Jpeg2000Image image(opj_image_create(options.components, components.data(), colors));
    if (!image) ThrowError(Error::OutOfMemory);
    // The encoder takes the picture's area from these edges, which creating the image doesn't set.
    image->x1 = options.width;
    image->y1 = options.height;
    // Runs on across the rows, since each plane is one block of width × height samples.
    std::size_t index = 0;
    for (std::uint32_t y = 0; y < options.height; ++y) {
        // Called once for each row, from the top; a row holds width × components interleaved
        // bytes.
        const std::uint8_t* row = next_row();
        for (std::uint32_t x = 0; x < options.width; ++x, ++index)
            for (std::uint32_t component = 0; component < options.components; ++component)
                image->comps[component].data[index] = *row++;
    }
    return image;
}

/// The library has no number for CMYK and leaves 0 in its place.
void StateCMYK(std::vector<std::uint8_t>& file)
{
    // A colour box with method 1 and the number 0 in its last four bytes.
    constexpr std::uint8_t box[] = {'c', 'o', 'l', 'r', 1, 0, 0, 0, 0, 0, 0};
    const auto found = std::search(file.begin(), file.end(), std::begin(box), std::end(box));
    // Only the lowest byte of the number changes; 12 is what the header reader takes for CMYK.
    // Without such a box the file stays as it is.
    if (found != file.end()) found[sizeof box - 1] = 12;
}

opj_cparameters_t MakeParameters(const Jpeg2000Options& options)
{
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.tcp_numlayers = 1;
    // The rate says how many times smaller the file gets: quality 75 gives 6.25, quality 0 gives
    // 25. A rate of 0 means no loss.
    parameters.tcp_rates[0] = options.quality < 100 ? float(100 - options.quality) / 4 : 0;
    parameters.cp_disto_alloc = 1;
    // The colour transform works on red, green and blue, so grey and CMYK go without.
    parameters.tcp_mct = options.components == 3;
    // Each further version halves the sides, so the smaller one limits their number: a side of 5
    // allows three versions, 5, 3 and 2.
    const int halvings = std::bit_width(std::min(options.width, options.height));
    parameters.numresolution = std::min(parameters.numresolution, halvings);
    return parameters;
}

} // namespace

void WriteJpeg2000(IByteSink& sink, const Jpeg2000Options& options,
                   const std::function<const std::uint8_t*()>& next_row)
{
    // Checked before the first row is asked for.
    if (!options.width || !options.height) ThrowError(Error::InvalidParam);
    if (options.components != 1 && options.components != 3 && options.components != 4) ThrowError(Error::InvalidParam);
    const Jpeg2000Image image = MakeImage(options, next_row);
    opj_cparameters_t parameters = MakeParameters(options);
    const Jpeg2000Codec codec(opj_create_compress(OPJ_CODEC_JP2));
    const Jpeg2000Stream stream(false);
    if (!codec || !stream.Get()) ThrowError(Error::OutOfMemory);
    ReportJpeg2000Messages(codec.get());
    Output output;
    opj_stream_set_user_data(stream.Get(), &output, nullptr);
    opj_stream_set_write_function(stream.Get(), WriteOutput);
    opj_stream_set_skip_function(stream.Get(), SkipOutput);
    opj_stream_set_seek_function(stream.Get(), SeekOutput);
    // The steps depend on each other in this order, and the first that fails stops the rest.
    if (!opj_setup_encoder(codec.get(), &parameters, image.get()) ||
        !opj_start_compress(codec.get(), image.get(), stream.Get()) || !opj_encode(codec.get(), stream.Get()) ||
        !opj_end_compress(codec.get(), stream.Get()))
        ThrowError(Error::Library);
    // The buffer is complete only now, after the encoder has ended.
    if (options.components == 4) StateCMYK(output.bytes);
    sink.Write(output.bytes.data(), output.bytes.size());
}

} // namespace QV::Imaging
