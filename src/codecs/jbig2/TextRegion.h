// Text as JBIG2 writes it: which symbol stands where.
#pragma once

#include "codecs/jbig2/Regions.h"

namespace QV::Jbig2 {

enum class Corner : std::uint8_t { BottomLeft = 0, TopLeft = 1, BottomRight = 2, TopRight = 3 };

struct TextParams {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t instances = 0;
    /// Two to this power are the rows of a strip.
    std::uint32_t strip_bits = 0;
    Corner corner = Corner::TopLeft;
    bool is_transposed = false;
    Combine operation = Combine::Or;
    bool is_black = false;
    std::int32_t spacing = 0;
    bool has_refinement = false;
    std::uint8_t refinement_kind = 0;
    std::array<Neighbour, 2> refinement_neighbours{{{-1, -1}, {-1, -1}}};
    std::vector<BitmapPtr> symbols;
};

/// Numbers of one text region, in the order of their use.
enum class TextNumber : std::uint8_t {
    Strip,
    First,
    Next,
    Row,
    IsRefined,
    RefinedWidth,
    RefinedHeight,
    RefinedX,
    RefinedY,
    RefinedSize,
    Count
};

/// Where the numbers come from: arithmetic or prefix codes.
class ITextSource {
public:
    virtual ~ITextSource() = default;
    virtual std::optional<std::int32_t> Read(TextNumber which) = 0;
    virtual std::uint32_t ReadSymbol() = 0;
    virtual std::uint32_t ReadRow(std::uint32_t bits) = 0;
    virtual CBitmap ReadRefined(const RefinementParams& params, CStepBudget& pixels) = 0;
};

/// What arithmetic text decoding learns; a dictionary that is made of text keeps it from symbol to symbol.
struct TextContexts {
    IntegerContexts numbers[std::size_t(TextNumber::Count)]{};
    Contexts symbols;
};

class CArithmeticText final : public ITextSource {
public:
    CArithmeticText(CArithmeticDecoder& decoder, TextContexts& contexts, Contexts& refinement,
                    std::uint32_t symbol_bits)
        : decoder_(decoder),
          contexts_(contexts),
          refinement_(refinement),
          symbol_bits_(symbol_bits)
    {}
    std::optional<std::int32_t> Read(TextNumber which) override
    {
        return ReadInteger(decoder_, contexts_.numbers[std::size_t(which)]);
    }
    std::uint32_t ReadSymbol() override { return ReadSymbolId(decoder_, contexts_.symbols, symbol_bits_); }
    std::uint32_t ReadRow(std::uint32_t) override { return std::uint32_t(Read(TextNumber::Row).value_or(0)); }
    CBitmap ReadRefined(const RefinementParams& params, CStepBudget& pixels) override
    {
        return ReadRefinement(params, decoder_, refinement_, pixels);
    }

private:
    CArithmeticDecoder& decoder_;
    TextContexts& contexts_;
    Contexts& refinement_;
    std::uint32_t symbol_bits_;
};

struct TextTables {
    const CHuffmanTable* numbers[std::size_t(TextNumber::Count)]{};
    /// Null when all symbols have numbers of the same length.
    const CHuffmanTable* symbols = nullptr;
    std::uint32_t symbol_bits = 0;
};

class CHuffmanText final : public ITextSource {
public:
    CHuffmanText(CBits& bits, const TextTables& tables, Contexts& refinement)
        : bits_(bits),
          tables_(tables),
          refinement_(refinement)
    {}
    std::optional<std::int32_t> Read(TextNumber which) override;
    std::uint32_t ReadSymbol() override;
    std::uint32_t ReadRow(std::uint32_t bits) override { return bits_.Read(bits); }
    CBitmap ReadRefined(const RefinementParams& params, CStepBudget& pixels) override;

private:
    CBits& bits_;
    const TextTables& tables_;
    Contexts& refinement_;
};

CBitmap ReadText(const TextParams& params, ITextSource& source, CStepBudget& pixels);

} // namespace QV::Jbig2
