/*
 * Measures how fast CContentReader turns the text of a page's content, held in memory, into a list
 * of operators; the text is made once before the loop, and each pass reads all of it.
 */
#include "pdf/content/operators/ContentReader.h"

#include <benchmark/benchmark.h>
#include <random>

using namespace QV;

/// A million operators as drawings have them.
static std::string MakeContent()
{
    std::mt19937 random(1);
    std::string content;
    const auto number = [&] { return std::to_string(random() % 1000) + "." + std::to_string(random() % 1000) + " "; };
    // Each round adds four operators, m, l, c and S, so 250,000 rounds make the million.
    for (int index = 0; index < 250'000; ++index)
        content += number() + number() + "m\n" + number() + number() + "l\n" + number() + number() + number() + number() +
                   number() + number() + "c\nS\n";
    return content;
}

static void ReadMillionOperators(benchmark::State& state)
{
    const std::string content = MakeContent();
    const StreamPtr stream = CreateMemoryStream(content.data(), content.size());
    for (auto _ : state) {
        // Heap and list are new in each pass, so nothing piles up, and releasing them is timed
        // too.
        OS::CClusterHeap heap;
        std::vector<PDF::Content::IOperator*> operators;
        PDF::Content::CContentReader(stream, heap, nullptr).ReadOperators(operators);
        benchmark::DoNotOptimize(operators.data());
    }
    state.SetBytesProcessed(std::int64_t(state.iterations() * content.size()));
}
BENCHMARK(ReadMillionOperators)->Unit(benchmark::kMillisecond);
