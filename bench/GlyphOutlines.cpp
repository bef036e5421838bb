// Glyph outlines, ours and FreeType's without hinting.
#include "fonts/programs/FontFile.h"

#include <benchmark/benchmark.h>
#include <fstream>
#include <ft2build.h>

#include FT_FREETYPE_H
#include FT_OUTLINE_H

using namespace QV;

namespace {

// Adds up the end points of all segments, which gives the outlines a use and costs next to nothing
// itself. Control points are left out, and the callbacks for FreeType below do the same, so both
// sides have equal work.
class CPointCounter final : public CRefCounter<IGlyphBuilder> {
public:
    double sum = 0;
    void BeginGlyph(std::uint16_t) override {}
    void MoveTo(double x, double y) override { sum += x + y; }
    void LineTo(double x, double y) override { sum += x + y; }
    void QuadTo(double, double, double x, double y) override { sum += x + y; }
    void CubicTo(double, double, double, double, double x, double y) override { sum += x + y; }
    void ClosePath() override {}
    void EndGlyph() override {}
};

// The numbers stand for a TrueType font, an OpenType font and a Type 1 font. A file that isn't
// there gives an empty string and no error at this place.
std::string ReadFont(int number)
{
    static constexpr const char* fonts[] = {"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
                                            "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Regular.otf",
                                            "/usr/share/fonts/type1/urw-base35/NimbusRoman-Regular.t1"};
    std::ifstream file(fonts[number], std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void OurOutlines(benchmark::State& state)
{
    const std::string data = ReadFont(int(state.range(0)));
    const auto font = CFontFile::Create(CreateMemoryStream(data.data(), data.size()));
    CPointCounter counter;
    // One pass goes through all glyphs of the font. The items are therefore passes times glyphs,
    // and the rate reads as glyphs per second.
    for (auto _ : state)
        for (std::uint16_t glyph = 0; glyph < font->GetGlyphCount(); ++glyph) font->GetGlyphOutline(glyph, counter);
    benchmark::DoNotOptimize(counter.sum);
    state.SetItemsProcessed(state.iterations() * font->GetGlyphCount());
}
BENCHMARK(OurOutlines)->DenseRange(0, 2);

void FreeTypeOutlines(benchmark::State& state)
{
    const std::string data = ReadFont(int(state.range(0)));
    FT_Library library;
    FT_Face face;
    FT_Init_FreeType(&library);
    // FreeType doesn't copy the data, so the string must live until the library is closed at the
    // end.
    FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(data.data()), FT_Long(data.size()), 0, &face);
    double sum = 0;
    // Zeros for shift and delta leave the coordinates as they are.
    FT_Outline_Funcs functions{};
    // The comma adds the point first and then returns 0, since any other value would make
    // FT_Outline_Decompose stop. The second parameter is the pointer handed to that function, here
    // the address of the outer sum.
    functions.move_to = functions.line_to = [](const FT_Vector* p, void* sum) {
        return *static_cast<double*>(sum) += double(p->x + p->y), 0;
    };
    // Control points come first and the end point last, so only the last one is named and added.
    functions.conic_to = [](const FT_Vector*, const FT_Vector* p, void* sum) {
        return *static_cast<double*>(sum) += double(p->x + p->y), 0;
    };
    functions.cubic_to = [](const FT_Vector*, const FT_Vector*, const FT_Vector* p, void* sum) {
        return *static_cast<double*>(sum) += double(p->x + p->y), 0;
    };
    for (auto _ : state)
        for (FT_Long glyph = 0; glyph < face->num_glyphs; ++glyph) {
            // FT_LOAD_NO_SCALE gives the outline in units of the font, so no size has to be set
            // for the face before.
            FT_Load_Glyph(face, FT_UInt(glyph), FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING);
            FT_Outline_Decompose(&face->glyph->outline, &functions, &sum);
        }
    benchmark::DoNotOptimize(sum);
    state.SetItemsProcessed(state.iterations() * face->num_glyphs);
    // Closes the face too, so it needs no call of its own.
    FT_Done_FreeType(library);
}
BENCHMARK(FreeTypeOutlines)->DenseRange(0, 2);

} // namespace
