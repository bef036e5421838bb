#include "system/imaging/Jpeg.h"
#include "system/imaging/JpegErrors.h"

#include <algorithm>

namespace QV::Imaging {

constexpr std::size_t BufferSize = 65536;

struct JpegWriter::State {
    explicit State(IByteSink& output) : output(output)
    {
        info.err = &errors;
        errors.Run([this] { jpeg_create_compress(&info); });
        info.client_data = this;
        info.dest = &destination;
        destination.init_destination = [](j_compress_ptr info) { Get(info).StartBuffer(); };
        destination.empty_output_buffer = [](j_compress_ptr info) -> boolean {
            Get(info).Flush(BufferSize);
            return TRUE;
        };
        destination.term_destination = [](j_compress_ptr info) {
            State& state = Get(info);
            state.Flush(BufferSize - state.destination.free_in_buffer);
        };
    }
    ~State() { jpeg_destroy_compress(&info); }

    static State& Get(j_compress_ptr info) { return *static_cast<State*>(info->client_data); }

    void StartBuffer()
    {
        destination.next_output_byte = buffer;
        destination.free_in_buffer = BufferSize;
    }
    void Flush(std::size_t count)
    {
        JpegErrors::Shield(reinterpret_cast<j_common_ptr>(&info), [&] { output.Write(buffer, count); });
        StartBuffer();
    }

    IByteSink& output;
    JpegErrors errors;
    jpeg_compress_struct info{};
    jpeg_destination_mgr destination{};
    std::uint8_t buffer[BufferSize];
};

static J_COLOR_SPACE GetColorSpace(std::uint32_t components)
{
    return components == 3 ? JCS_RGB : components == 4 ? JCS_CMYK : JCS_GRAYSCALE;
}

JpegWriter::JpegWriter(IByteSink& sink, const JpegOptions& options) : state_(new State(sink))
{
    jpeg_compress_struct& info = state_->info;
    info.image_width = options.width;
    info.image_height = options.height;
    info.input_components = int(options.components);
    info.in_color_space = GetColorSpace(options.components);
    state_->errors.Run([&] {
        jpeg_set_defaults(&info);
        jpeg_set_quality(&info, int(std::min(options.quality, 100u)), TRUE);
        if (options.resolution) {
            // Nothing else in the file can name it.
            info.write_JFIF_header = TRUE;
            info.density_unit = 1;
            info.X_density = info.Y_density = UINT16(std::clamp(*options.resolution + 0.5, 1.0, 65535.0));
        }
        jpeg_start_compress(&info, TRUE);
    });
}

JpegWriter::~JpegWriter() = default;

void JpegWriter::WriteRow(const std::uint8_t* row)
{
    JSAMPROW rows = const_cast<JSAMPROW>(row);
    state_->errors.Run([&] { jpeg_write_scanlines(&state_->info, &rows, 1); });
}

void JpegWriter::Finish()
{
    state_->errors.Run([&] { jpeg_finish_compress(&state_->info); });
}

} // namespace QV::Imaging
