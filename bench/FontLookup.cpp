// What layouts ask for each run, and the maps of East Asian text.
#include "fonts/encodings/CMap.h"
#include "fonts/encodings/UnicodeMap.h"
#include "fonts/matching/SharedFace.h"
#include "platform/App.h"

#include <benchmark/benchmark.h>

using namespace QV;

namespace {

// A family alone, Latin text with umlauts, an ideograph, and an unknown family with a code point
// for private use. The range of the benchmark below must match their number.
constexpr std::pair<const char16_t*, const char16_t*> Questions[] = {
    {u"Times New Roman", u""}, {u"Arial", u"Grüße aus Köln"}, {u"Arial", u"語"}, {u"Unheard Of", u"\U0010FFFD"}};

void FindFaceAgain(benchmark::State& state)
{
    const auto& [family, text] = Questions[state.range(0)];
    for (auto _ : state) {
        // Made anew for each pass, so that no answer from the last one goes into the next
        // question.
        SFontChoice face{family};
        benchmark::DoNotOptimize(CApp::FindFace(face, text));
    }
}
BENCHMARK(FindFaceAgain)->DenseRange(0, 3);

void LoadPredefinedMap(benchmark::State& state)
{
    static constexpr const char16_t* names[] = {u"UniJIS-UTF16-H", u"GBK-EUC-H", u"UniCNS-UTF16-H"};
    for (auto _ : state) {
        // Opening the stored stream is timed together with reading the map, since a layout needs
        // both.
        const StreamPtr source = CApp::Instance().OpenStorageStream(ResourcePack::CJK, names[state.range(0)]);
        benchmark::DoNotOptimize(CCMap::Create(source.Get()));
    }
}
BENCHMARK(LoadPredefinedMap)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

void LoadUnicodeMap(benchmark::State& state)
{
    for (auto _ : state) {
        const StreamPtr source = CApp::Instance().OpenStorageStream(ResourcePack::CJK, u"Adobe-Japan1-UCS2");
        benchmark::DoNotOptimize(CUMap::Create(source.Get()));
    }
}
BENCHMARK(LoadUnicodeMap)->Unit(benchmark::kMillisecond);

} // namespace
