// The strongest packing of MOBI books: codes of different lengths for phrases that the book brings along.
#pragma once

#include "base/Guards.h"
#include "ebooks/Bytes.h"
#include "ebooks/Limits.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

namespace QV::PALM {

/// Gets the record with the codes, then those with the phrases in their order; after that it unpacks any number of
/// texts. Code 0x4005 for damaged ones.
class HuffDecoder {
public:
    void LoadHuff(std::string_view record);
    void LoadCdic(std::string_view record);
    /// Phrases may be made of others, so that little can become much: `budget` counts what comes out.
    std::string Decompress(std::string_view packed, COutputBudget& budget);

private:
    struct Limit {
        std::uint32_t least = 0, most = 0;
    };
    struct Phrase {
        std::string_view bytes;
        enum : std::uint8_t { Packed, Unpacking, Plain } state = Packed;
    };

    void Decode(std::string_view packed, std::string& text, std::uint32_t depth, COutputBudget& budget);
    std::string_view GetPhrase(std::uint64_t number, std::uint32_t depth, COutputBudget& budget);

    std::array<std::uint32_t, 256> codes_{};
    /// By the length of a code.
    std::array<Limit, 33> limits_{};
    /// Phrases lie in them: they never move.
    std::vector<std::unique_ptr<const std::string>> texts_;
    std::vector<Phrase> phrases_;
    std::uint32_t phrase_count_ = 0;
    std::uint32_t bits_ = 0;
    COutputBudget phrase_memory_{Limits::PhraseMemory};
};

} // namespace QV::PALM
