// The symbols that text regions are made of.
#pragma once

#include "codecs/jbig2/TextRegion.h"

namespace QV::Jbig2 {

/// What one dictionary may hand on to the next.
struct LearntContexts {
    Contexts generic;
    Contexts refinement;
};

struct SymbolDictionary {
    std::vector<BitmapPtr> symbols;
    std::shared_ptr<const LearntContexts> learnt;
};

/// `symbols` and `tables` come from the segments that this one refers to, `learnt` from the last dictionary among them.
struct SymbolInputs {
    std::vector<BitmapPtr> symbols;
    std::vector<const CHuffmanTable*> tables;
    std::shared_ptr<const LearntContexts> learnt;
};

SymbolDictionary ReadSymbolDictionary(std::span<const std::uint8_t> data, const SymbolInputs& inputs,
                                      CStepBudget& pixels);

/// Bits that number so many things.
std::uint32_t GetNumberBits(std::uint64_t count);
/// The next of the tables that the file brings along. Code 0x4005 when there is none left.
const CHuffmanTable& TakeTable(const std::vector<const CHuffmanTable*>& tables, std::size_t& next);
/// Pairs of offsets as segments hold them.
template<std::size_t Count>
void ReadNeighbours(CBits& bits, std::array<Neighbour, Count>& neighbours, std::size_t count = Count)
{
    for (std::size_t index = 0; index < count; ++index) {
        neighbours[index].x = std::int8_t(bits.Read(8));
        neighbours[index].y = std::int8_t(bits.Read(8));
    }
}

} // namespace QV::Jbig2
