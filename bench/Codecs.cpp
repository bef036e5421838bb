// Our filters beside the plain libraries, on the same data. All write into memory that was used before: the first touch
// of fresh memory takes longer than the decoding.
#include "codecs/Filter.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <jpeglib.h>
#include <random>
#include <tiffio.h>
#include <vector>
#include <zlib.h>

using namespace QV;

namespace {

// With three bytes for each pixel a picture has 36,000,000 bytes and a row 12,000.
constexpr int Width = 4000, Height = 3000;

/// Something between a photograph and a drawing.
const std::string& GetPicture()
{
    // Built at the first call and kept, as are the encoded streams below. The fixed seed makes the
    // same data in each run.
    static const std::string picture = [] {
        std::mt19937 random(1);
        std::string data;
        data.reserve(std::size_t(Width) * Height * 3);
        // Each component has a wave of its own frequency across the row, and the random part adds
        // up to 7, so that the codecs don't get a perfectly smooth picture.
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x)
                for (int component = 0; component < 3; ++component)
                    data.push_back(char(128 + 90 * std::sin(x * 0.01 * (component + 1)) * std::cos(y * 0.013) +
                                        double(random() % 8)));
        return data;
    }();
    return picture;
}

// Only integers can be given. An empty list leaves the filter with its own defaults.
Filters::CFilterParams MakeParams(std::initializer_list<std::pair<const char*, int>> values)
{
    Filters::CFilterParams params;
    for (const auto& [name, value] : values) params.SetInteger(name, value);
    return params;
}

// Prepares input for the decoders. It is called before their loops, so encoding is never part of a
// measured time.
StreamPtr Encode(const char* name, const std::string& data, const Filters::CFilterParams& params)
{
    const auto filter = Filters::CreateFilter(name);
    filter->SetParams(&params);
    const StreamPtr output = CreateMemoryStream();
    filter->Encode(CreateMemoryStream(data.data(), data.size()), *output);
    return output;
}

// Measures one filter through the stream interface. The size is looked at once after the loop, and
// the content isn't compared, so this tells that a decoder wrote the expected amount and not that
// each byte is right.
void Decode(benchmark::State& state, const char* name, const StreamPtr& data, const Filters::CFilterParams& params,
            std::size_t size)
{
    const StreamPtr output = CreateMemoryStream();
    // A new filter for each pass, so creating it and setting its parameters count as part of
    // decoding. The runs of zlib and libjpeg also set up their decoder each time.
    const auto decode = [&] {
        const auto filter = Filters::CreateFilter(name);
        filter->SetParams(&params);
        // Going back to the start lets each pass write over the result of the last one. Without it
        // the output would grow with each pass and the size check would fail.
        output->Rewind();
        filter->Decode(data, *output);
    };
    // This pass isn't timed. It brings the output to its full size before the loop.
    decode();
    for (auto _ : state) decode();
    if (output->GetSize() != size) state.SkipWithError("wrong size");
    state.SetBytesProcessed(std::int64_t(state.iterations() * size));
}

const StreamPtr& GetFlate()
{
    static const StreamPtr data = Encode("FlateDecode", GetPicture(), {});
    return data;
}

void InflateOurs(benchmark::State& state)
{
    Decode(state, "FlateDecode", GetFlate(), {}, GetPicture().size());
}

void InflateZlib(benchmark::State& state)
{
    // GetDirectBuffer fills this in with the length of the compressed data. The stream is static,
    // so the pointer holds for the whole loop.
    std::uint32_t size;
    const std::uint8_t* data = GetFlate()->GetDirectBuffer(size, 0);
    // The vector fills itself with zeros, which touches all its memory before the loop.
    std::vector<Bytef> out(GetPicture().size());
    for (auto _ : state) {
        // Goes in as the room in the buffer and comes out as the length written, so it has to be
        // set again for each pass.
        uLongf out_size = out.size();
        uncompress(out.data(), &out_size, data, size);
        benchmark::DoNotOptimize(out.data());
    }
    state.SetBytesProcessed(std::int64_t(state.iterations() * GetPicture().size()));
}

// The picture's bytes are taken as if they were already predicted, so the decoder yields other
// bytes than the picture, but as many. For the speed of undoing a predictor that is enough.
void PredictorOurs(benchmark::State& state)
{
    // Rows of the kind that the benchmark asks for, over the same bytes as above.
    std::string rows;
    for (int y = 0; y < Height; ++y) {
        // PNG puts the kind of prediction before each row: 0 none, 1 left, 2 up, 3 average, 4
        // Paeth. A row becomes 12,001 bytes, and the decoder drops the first, so 36,003,000 bytes
        // turn into 36,000,000.
        rows.push_back(char(state.range(0)));
        rows.append(GetPicture(), std::size_t(y) * Width * 3, Width * 3);
    }
    // Encoded without a predictor, so that the kinds written above reach the decoder as they are.
    // Only the decoder is told of the predictor, where 15 means that each row names its own.
    const StreamPtr data = Encode("FlateDecode", rows, {});
    Decode(state, "FlateDecode", data, MakeParams({{"Predictor", 15}, {"Columns", Width}, {"Colors", 3}}),
           GetPicture().size());
}

const StreamPtr& GetJpeg()
{
    // Raw bytes don't tell their shape, so the encoder has to be given width and height.
    static const StreamPtr data =
        Encode("DCTDecode", GetPicture(), MakeParams({{"Width", Width}, {"Height", Height}, {"Quality", 85}}));
    return data;
}

void JpegOurs(benchmark::State& state)
{
    Decode(state, "DCTDecode", GetJpeg(), MakeParams({{"Width", Width}, {"Height", Height}}), GetPicture().size());
}

void JpegLibrary(benchmark::State& state)
{
    std::uint32_t size;
    const std::uint8_t* data = GetJpeg()->GetDirectBuffer(size, 0);
    std::vector<JSAMPLE> out(GetPicture().size());
    for (auto _ : state) {
        jpeg_decompress_struct info{};
        jpeg_error_mgr errors;
        // Also sets the count of warnings to zero, so the check below concerns this pass alone.
        info.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&info);
        jpeg_mem_src(&info, data, size);
        jpeg_read_header(&info, TRUE);
        jpeg_start_decompress(&info);
        // The library counts output_scanline up with each row read, and it also gives the place of
        // the next row. The step of Width * 3 fits because the picture has three components.
        while (info.output_scanline < info.output_height) {
            JSAMPROW row = out.data() + std::size_t(info.output_scanline) * Width * 3;
            jpeg_read_scanlines(&info, &row, 1);
        }
        // For damaged data libjpeg gives a warning and goes on with what it can make of it, so the
        // count is what tells a bad result from a good one.
        if (errors.num_warnings) state.SkipWithError("damaged");
        // Frees everything even though jpeg_finish_decompress wasn't called.
        jpeg_destroy_decompress(&info);
    }
    state.SetBytesProcessed(std::int64_t(state.iterations() * GetPicture().size()));
}

/// A page of text at 600 dots per inch, more or less.
const std::string& GetFaxPage()
{
    static const std::string page = [] {
        std::mt19937 random(3);
        // 620 bytes of eight pixels make a row of 4960, and there are 7000 rows. Zeros are the
        // background.
        std::string data(620 * 7000, '\0');
        // 56 lines of 90 letters, each 3 bytes wide and 70 rows high. The last row used is 6700 +
        // 69 = 6769 and the last byte in a row 574 + 2 = 576, so all stay inside the page. The
        // middle byte is filled only where y / 12 is 2 or 5, which leaves two uprights joined by
        // bars. The shift moves the edges by 0 to 4 pixels, changing every nine rows, so that rows
        // aren't all equal to the one above.
        for (int line = 100; line < 6800; line += 120)
            for (int letter = 40; letter < 580; letter += 6)
                for (int y = 0; y < 70; ++y)
                    for (int x = 0; x < 3; ++x)
                        data[std::size_t((line + y) * 620 + letter + x)] =
                            char(x == 1 && (y / 12 + letter) % 3 ? 0 : 0xFF << (unsigned(letter * 7 + y / 9) % 5));
        return data;
    }();
    return page;
}

Filters::CFilterParams GetFaxParams()
{
    // A negative K means Group 4, where rows are coded against the row above. The encoder, our
    // decoder and the TIFF tags below have to agree on these numbers.
    return MakeParams({{"Columns", 4960}, {"Rows", 7000}, {"K", -1}});
}

const StreamPtr& GetFax()
{
    static const StreamPtr data = Encode("CCITTFaxDecode", GetFaxPage(), GetFaxParams());
    return data;
}

void FaxOurs(benchmark::State& state)
{
    Decode(state, "CCITTFaxDecode", GetFax(), GetFaxParams(), GetFaxPage().size());
}

// Libtiff reads the fax data from a TIFF file, so the encoded bytes are first put into one
// unchanged. Opening and closing that file is part of each timed pass.
void FaxLibtiff(benchmark::State& state)
{
    std::uint32_t size;
    std::uint8_t* data = GetFax()->GetDirectBuffer(size, 0);
    const char* name = "/tmp/velantro-bench-fax.tif";
    TIFF* file = TIFFOpen(name, "w");
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, 4960);
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, 7000);
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, 1);
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, 1);
    // All rows in one strip, since the encoded data is a single run and can't be cut between rows.
    TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, 7000);
    TIFFSetField(file, TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFWriteRawStrip(file, 0, data, size);
    TIFFClose(file);
    std::vector<std::uint8_t> page(GetFaxPage().size());
    for (auto _ : state) {
        file = TIFFOpen(name, "r");
        // Returns the number of bytes decoded, or -1 on failure, so anything short of the whole
        // page counts as an error.
        if (TIFFReadEncodedStrip(file, 0, page.data(), tmsize_t(page.size())) != tmsize_t(page.size()))
            state.SkipWithError("not read");
        TIFFClose(file);
    }
    // Compared once after the loop, so that the check costs no measured time.
    if (std::memcmp(page.data(), GetFaxPage().data(), page.size())) state.SkipWithError("another picture");
    std::remove(name);
    state.SetBytesProcessed(std::int64_t(state.iterations() * page.size()));
}

BENCHMARK(InflateOurs)->Unit(benchmark::kMillisecond);
BENCHMARK(InflateZlib)->Unit(benchmark::kMillisecond);
BENCHMARK(PredictorOurs)->DenseRange(0, 4)->Unit(benchmark::kMillisecond);
BENCHMARK(JpegOurs)->Unit(benchmark::kMillisecond);
BENCHMARK(JpegLibrary)->Unit(benchmark::kMillisecond);
BENCHMARK(FaxOurs)->Unit(benchmark::kMillisecond);
BENCHMARK(FaxLibtiff)->Unit(benchmark::kMillisecond);

} // namespace
