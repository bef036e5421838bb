/*
 * Places symbols on a bitmap to decode a JBIG2 text region. The reader asks an ITextSource for
 * numbers and so does not depend on the coding; the prefix source is implemented here. Instances
 * come in strips, and one running position along the strip is shared by the loop and by the
 * drawing of each instance. The sequence of calls to the source must match the data, as each call
 * consumes some of it.
 */
#include "codecs/jbig2/TextRegion.h"

namespace QV::Jbig2 {

// Needs a table for every number asked for here except IsRefined, which is a single bit.
std::optional<std::int32_t> CHuffmanText::Read(TextNumber which)
{
    if (which == TextNumber::IsRefined) return std::int32_t(bits_.Read(1));
    return tables_.numbers[std::size_t(which)]->ReadValue(bits_);
}

std::uint32_t CHuffmanText::ReadSymbol()
{
    if (!tables_.symbols) return bits_.Read(tables_.symbol_bits);
    // A missing value becomes 0xFFFFFFFF, which the callers' check against the number of symbols
    // refuses.
    return std::uint32_t(tables_.symbols->ReadValue(bits_).value_or(-1));
}

CBitmap CHuffmanText::ReadRefined(const RefinementParams& params, CStepBudget& pixels)
{
    const std::int32_t size = Read(TextNumber::RefinedSize).value_or(0);
    bits_.AlignToByte();
    // Every refined bitmap gets a new decoder at a byte boundary, while the contexts go on
    // learning across bitmaps.
    CArithmeticDecoder decoder(bits_.GetRest());
    CBitmap bitmap = ReadRefinement(params, decoder, refinement_, pixels);
    // The next number is found by the stated size, not by how far the decoder has read.
    bits_.SkipBytes(std::uint32_t(std::max(size, 0)));
    return bitmap;
}

namespace {

class CTextReader {
public:
    CTextReader(const TextParams& params, ITextSource& source, CStepBudget& pixels)
        : params_(params),
          source_(source),
          pixels_(pixels),
          bitmap_(params.width, params.height, params.is_black)
    {}

    CBitmap Read()
    {
        // The first strip value is negated, then each strip adds its own: with strip_bits 2,
        // values 1 and 3 give -4 + 12 = 8.
        std::int64_t strip = -(Get(TextNumber::Strip) << params_.strip_bits), first = 0;
        for (std::uint32_t done = 0; done < params_.instances;) {
            strip += Get(TextNumber::Strip) << params_.strip_bits;
            // Relative to the start of the previous strip, not to where its last symbol ended.
            first += Get(TextNumber::First);
            position_ = first;
            while (true) {
                // One that is still to come begins with its distance; the end of the strip is no distance.
                ReadInstance(strip);
                ++done;
                // Read even after the last instance, so that the end mark of the strip is
                // consumed.
                const std::optional<std::int32_t> distance = source_.Read(TextNumber::Next);
                if (!distance || done >= params_.instances) break;
                position_ += std::int64_t(*distance) + params_.spacing;
            }
        }
        return std::move(bitmap_);
    }

private:
    std::int64_t Get(TextNumber which)
    {
        const std::optional<std::int32_t> value = source_.Read(which);
        if (!value) ThrowError(Error::InvalidFormat);
        return *value;
    }

    BitmapPtr ReadSymbol()
    {
        const std::uint32_t id = source_.ReadSymbol();
        if (id >= params_.symbols.size()) ThrowError(Error::InvalidFormat);
        const BitmapPtr symbol = params_.symbols[id];
        // Without refinement the dictionary's own bitmap is shared, not copied.
        if (!params_.has_refinement || !Get(TextNumber::IsRefined)) return symbol;
        const std::int64_t width = Get(TextNumber::RefinedWidth), height = Get(TextNumber::RefinedHeight);
        const std::int64_t x = Get(TextNumber::RefinedX), y = Get(TextNumber::RefinedY);
        RefinementParams refined;
        refined.kind = params_.refinement_kind;
        refined.neighbours = params_.refinement_neighbours;
        refined.reference = symbol.get();
        refined.width = GetSide(symbol->GetWidth() + width);
        refined.height = GetSide(symbol->GetHeight() + height);
        // Half of the growth is added to the offset, rounded down: a width change of 3 with x 1
        // gives 2, a change of -3 gives -1.
        refined.x = std::int32_t((width >> 1) + x);
        refined.y = std::int32_t((height >> 1) + y);
        return std::make_shared<CBitmap>(source_.ReadRefined(refined, pixels_));
    }
    static std::uint32_t GetSide(std::int64_t size)
    {
        if (size < 0 || size > 0x7FFFFFFF) ThrowError(Error::InvalidFormat);
        return std::uint32_t(size);
    }

    void ReadInstance(std::int64_t strip)
    {
        const std::int64_t row = strip + (params_.strip_bits ? source_.ReadRow(params_.strip_bits) : 0);
        const BitmapPtr symbol = ReadSymbol();
        const std::int64_t width = symbol->GetWidth(), height = symbol->GetHeight();
        const bool is_right = params_.corner == Corner::BottomRight || params_.corner == Corner::TopRight;
        const bool is_bottom = params_.corner == Corner::BottomLeft || params_.corner == Corner::BottomRight;
        // Charged before drawing, by the symbol's bytes, since a few bits of data can call for a
        // large symbol.
        pixels_.Take(StepPixels + std::uint64_t(symbol->GetStride()) * symbol->GetHeight());
        // The position moves on by the symbol's length, before or behind it.
        const std::int64_t length = params_.is_transposed ? height - 1 : width - 1;
        // With width 8 and position 10, a left corner draws at 10 and then moves to 17. A right
        // corner moves to 17 first and draws back from there, covering the same pixels.
        const bool moves_before = params_.is_transposed ? is_bottom : is_right;
        if (moves_before) position_ += length;
        std::int64_t x = params_.is_transposed ? row : position_, y = params_.is_transposed ? position_ : row;
        if (is_right) x -= width - 1;
        if (is_bottom) y -= height - 1;
        bitmap_.Draw(*symbol, x, y, params_.operation);
        if (!moves_before) position_ += length;
    }

    const TextParams& params_;
    ITextSource& source_;
    CStepBudget& pixels_;
    CBitmap bitmap_;
    std::int64_t position_ = 0;
};

} // namespace

CBitmap ReadText(const TextParams& params, ITextSource& source, CStepBudget& pixels)
{
    // Paid before the reader creates the bitmap: 100 by 20 pixels cost (256 + 116 * 24) / 8 = 380.
    pixels.Take(GetCost(params.width, params.height) / 8);
    return CTextReader(params, source, pixels).Read();
}

} // namespace QV::Jbig2
