/*
 * Decodes one JBIG2 symbol dictionary. The constructor reads the header and fixes how the rest is
 * coded, with prefix or with arithmetic codes. Then the new symbols come in classes of equal
 * height, and runs at the end say which symbols are handed on. Input symbols and new ones share
 * one list, so a refined symbol can be built from any that stands before it. All parts advance the
 * same bit reader or arithmetic decoder, so the order of the reads is the order of the data.
 */
#include "codecs/jbig2/SymbolDictionary.h"

#include "codecs/Limits.h"

#include <bit>

namespace QV::Jbig2 {

// Takes the width of the highest number, which is count - 1: five things are numbered 0 to 4 and
// need 3 bits, four need 2. One thing or none needs no bits.
std::uint32_t GetNumberBits(std::uint64_t count)
{
    return count <= 1 ? 0 : std::uint32_t(std::bit_width(count - 1));
}

// The caller keeps `next` from call to call, so the order of the calls decides which table serves
// which purpose.
const CHuffmanTable& TakeTable(const std::vector<const CHuffmanTable*>& tables, std::size_t& next)
{
    if (next >= tables.size()) ThrowError(Error::InvalidFormat);
    return *tables[next++];
}

namespace {

// Good for one segment: Read extends the symbol list and moves the learnt contexts away.
class CSymbolReader {
public:
    CSymbolReader(std::span<const std::uint8_t> data, const SymbolInputs& inputs, CStepBudget& pixels)
        : bits_(data),
          pixels_(pixels),
          symbols_(inputs.symbols)
    {
        // Bits 0 and 1 choose the coding and refinement, 2 to 7 the tables, 8 and 9 whether
        // contexts are taken over and kept, 10 to 12 the kinds of prediction.
        const std::uint32_t flags = bits_.Read(16);
        is_huffman_ = flags & 1;
        is_refined_ = flags & 2;
        ChooseTables(flags, inputs);
        generic_.kind = flags >> 10 & 3;
        refinement_kind_ = flags >> 12 & 1;
        // Neighbours are in the data for arithmetic coding alone: four pairs for kind 0, one pair
        // for the others.
        if (!is_huffman_) ReadNeighbours(bits_, generic_.neighbours, generic_.kind == 0 ? 4 : 1);
        if (is_refined_ && refinement_kind_ == 0) ReadNeighbours(bits_, refinement_neighbours_);
        exported_ = bits_.Read(32);
        new_ = bits_.Read(32);
        // Bounding the new symbols here also bounds the context table that is sized from their
        // number below.
        if (new_ > Limits::Jbig2Symbols || exported_ > new_ + symbols_.size()) ThrowError(Error::InvalidFormat);
        input_count_ = symbols_.size();
        const bool goes_on = flags >> 8 & 1;
        if (goes_on && inputs.learnt) learnt_ = *inputs.learnt;
        learnt_.generic.resize(GetGenericContextCount());
        learnt_.refinement.resize(GetRefinementContextCount());
        keeps_learnt_ = flags >> 9 & 1;
        // The width of an id counts symbols still to be read and stays the same throughout. With 3
        // inputs and 2 new ones it is 3 bits, so ids can name symbols that do not exist yet, and
        // users of an id must check it.
        symbol_bits_ = GetNumberBits(input_count_ + new_);
        // Prefix coding spends a bit on the id even when there is a single symbol.
        if (is_huffman_) symbol_bits_ = std::max(symbol_bits_, 1u);
        text_.symbols.resize(std::size_t(1) << symbol_bits_);
        // The decoder starts at the bytes behind the header, so every header field must have been
        // read by now.
        if (!is_huffman_) decoder_.emplace(bits_.GetRest());
    }

    SymbolDictionary Read()
    {
        // Heights are coded as differences from class to class. In 64 bits the sum cannot overflow
        // before it is checked.
        std::int64_t height = 0;
        while (symbols_.size() < input_count_ + new_) {
            height += Get(height_, height_contexts_);
            if (height < 0 || height > 0x7FFFFFFF) ThrowError(Error::InvalidFormat);
            ReadClass(std::uint32_t(height));
        }
        // The export runs follow the last class in the data, so they can be read only after the
        // loop.
        SymbolDictionary dictionary{ReadExported(), nullptr};
        if (keeps_learnt_) dictionary.learnt = std::make_shared<LearntContexts>(std::move(learnt_));
        return dictionary;
    }

private:
    // Own tables are taken in the order height, width, size, instances; another order here would
    // hand them to the wrong numbers.
    void ChooseTables(std::uint32_t flags, const SymbolInputs& inputs)
    {
        std::size_t next = 0;
        // A choice equal to `own` takes a table of the file, another one counts on from
        // `standard`: for heights 0 is standard table 4, 1 is table 5 and 3 is an own table.
        const auto choose = [&](std::uint32_t choice, std::uint32_t own, std::size_t standard) {
            return choice == own ? &TakeTable(inputs.tables, next) : &CHuffmanTable::GetStandard(standard + choice);
        };
        if (!is_huffman_) return;
        height_ = choose(flags >> 2 & 3, 3, 4);
        width_ = choose(flags >> 4 & 3, 3, 2);
        size_ = choose(flags >> 6 & 1, 1, 1);
        instances_ = choose(flags >> 7 & 1, 1, 1);
    }

    // No value is the mark that ends a class. The contexts matter for arithmetic coding only, the
    // table for prefix codes only.
    std::optional<std::int32_t> ReadNumber(const CHuffmanTable* table, IntegerContexts& contexts)
    {
        return is_huffman_ ? table->ReadValue(bits_) : ReadInteger(*decoder_, contexts);
    }
    // For places where the end mark makes no sense and counts as an error.
    std::int32_t Get(const CHuffmanTable* table, IntegerContexts& contexts)
    {
        const std::optional<std::int32_t> value = ReadNumber(table, contexts);
        if (!value) ThrowError(Error::InvalidFormat);
        return *value;
    }

    /// Symbols of one height.
    void ReadClass(std::uint32_t height)
    {
        // Even a class without symbols costs something, so a long row of them uses up the budget.
        pixels_.Take(StepPixels);
        // Widths start from zero in each class: changes of 10, -2 and 3 give widths 10, 8 and 11
        // and a total of 29.
        std::int64_t width = 0, total = 0;
        std::vector<std::uint32_t> widths;
        while (const std::optional<std::int32_t> change = ReadNumber(width_, width_contexts_)) {
            // Widths that wait for their strip count too, as their symbols are not in the list
            // yet.
            if (symbols_.size() + widths.size() >= input_count_ + new_) ThrowError(Error::InvalidFormat);
            width += *change;
            if (width < 0 || width > 0x7FFFFFFF) ThrowError(Error::InvalidFormat);
            total += width;
            pixels_.Take(StepPixels);
            // Here only widths stand in the loop; the pixels of the whole class follow after the
            // end mark.
            if (is_huffman_ && !is_refined_) {
                widths.push_back(std::uint32_t(width));
                continue;
            }
            symbols_.push_back(std::make_shared<CBitmap>(ReadSymbol(std::uint32_t(width), height)));
        }
        if (!widths.empty()) ReadStrip(widths, total, height);
    }

    CBitmap ReadSymbol(std::uint32_t width, std::uint32_t height)
    {
        if (!is_refined_) {
            generic_.width = width;
            generic_.height = height;
            return ReadGeneric(generic_, *decoder_, learnt_.generic, pixels_);
        }
        const std::int32_t instances = Get(instances_, instance_contexts_);
        // A single instance has a shorter form with just an id and an offset; other counts are
        // decoded as a small text region.
        if (instances == 1) return ReadRefinedSymbol(width, height);
        TextParams params;
        params.width = width;
        params.height = height;
        params.instances = std::uint32_t(std::max(instances, 0));
        params.has_refinement = true;
        params.refinement_kind = refinement_kind_;
        params.refinement_neighbours = refinement_neighbours_;
        params.symbols = symbols_;
        return WithSource([&](ITextSource& source) { return ReadText(params, source, pixels_); });
    }

    CBitmap ReadRefinedSymbol(std::uint32_t width, std::uint32_t height)
    {
        return WithSource([&](ITextSource& source) {
            const std::uint32_t id = source.ReadSymbol();
            if (id >= symbols_.size()) ThrowError(Error::InvalidFormat);
            RefinementParams params;
            params.width = width;
            params.height = height;
            params.kind = refinement_kind_;
            params.neighbours = refinement_neighbours_;
            // The plain pointer stays valid, because the list does not change until this symbol
            // has been decoded.
            params.reference = symbols_[id].get();
            params.x = source.Read(TextNumber::RefinedX).value_or(0);
            params.y = source.Read(TextNumber::RefinedY).value_or(0);
            return source.ReadRefined(params, pixels_);
        });
    }

    // Gives `read` a source for the coding in use. The source lives for this call only, but works
    // on the reader's own decoder or bits and contexts, so position and learning carry over to the
    // next symbol.
    template<class Read>
    CBitmap WithSource(Read read)
    {
        if (!is_huffman_) {
            CArithmeticText source(*decoder_, text_, learnt_.refinement, symbol_bits_);
            return read(source);
        }
        TextTables tables;
        tables.symbol_bits = symbol_bits_;
        // Row and IsRefined are missing because CHuffmanText reads them as plain bits.
        static constexpr std::pair<TextNumber, std::size_t> standard[] = {
            {TextNumber::Strip, 11},        {TextNumber::First, 6},          {TextNumber::Next, 8},
            {TextNumber::RefinedWidth, 15}, {TextNumber::RefinedHeight, 15}, {TextNumber::RefinedX, 15},
            {TextNumber::RefinedY, 15},     {TextNumber::RefinedSize, 1}};
        for (const auto& [which, number] : standard)
            tables.numbers[std::size_t(which)] = &CHuffmanTable::GetStandard(number);
        CHuffmanText source(bits_, tables, learnt_.refinement);
        return read(source);
    }

    /// All symbols of a height side by side in one picture.
    void ReadStrip(const std::vector<std::uint32_t>& widths, std::int64_t total, std::uint32_t height)
    {
        if (total > 0x7FFFFFFF) ThrowError(Error::InvalidFormat);
        const std::uint32_t size = std::uint32_t(std::max(size_->ReadValue(bits_).value_or(0), 0));
        bits_.AlignToByte();
        const std::span<const std::uint8_t> rest = bits_.GetRest();
        // Size 0 means unpacked rows of whole bytes: a total width of 20 takes 3 bytes a row, so 5
        // rows take 15.
        const std::uint64_t used = size ? size : std::uint64_t(total + 7) / 8 * height;
        if (used > rest.size()) ThrowError(Error::InvalidFormat);
        const auto read = [&] {
            std::uint64_t ignored;
            if (size) return ReadFax(std::uint32_t(total), height, rest.first(size), ignored, pixels_);
            CBitmap plain(std::uint32_t(total), height);
            if (used) std::copy_n(rest.data(), used, plain.GetRow(0));
            return plain;
        };
        const CBitmap strip = read();
        // Moves on by the stated size, whatever number of bytes the fax decoder reports.
        bits_.SkipBytes(used);
        std::int64_t x = 0;
        for (const std::uint32_t width : widths) {
            symbols_.push_back(std::make_shared<CBitmap>(strip.Cut(x, 0, width, height)));
            x += width;
        }
    }

    /// Runs of symbols that are left out and handed on, in turn.
    std::vector<BitmapPtr> ReadExported()
    {
        std::vector<BitmapPtr> exported;
        // The first run is one of symbols left out: with five symbols, runs of 3 and 2 export the
        // last two.
        bool is_exported = false;
        for (std::size_t index = 0; index < symbols_.size(); is_exported = !is_exported) {
            const std::int32_t run = Get(&CHuffmanTable::GetStandard(1), export_contexts_);
            if (run < 0 || std::size_t(run) > symbols_.size() - index) ThrowError(Error::InvalidFormat);
            // A run of zero does not advance the index, so the charge is what limits a series of
            // them.
            pixels_.Take(StepPixels);
            for (std::int32_t left = run; left; --left, ++index)
                if (is_exported) exported.push_back(symbols_[index]);
        }
        return exported;
    }

    CBits bits_;
    CStepBudget& pixels_;
    /// Those of other dictionaries, then the new ones.
    std::vector<BitmapPtr> symbols_;
    std::size_t input_count_;
    std::uint32_t new_, exported_;
    bool is_huffman_, is_refined_, keeps_learnt_;
    const CHuffmanTable *height_ = nullptr, *width_ = nullptr, *size_ = nullptr, *instances_ = nullptr;
    GenericParams generic_;
    std::uint8_t refinement_kind_;
    std::array<Neighbour, 2> refinement_neighbours_{{{-1, -1}, {-1, -1}}};
    LearntContexts learnt_;
    std::optional<CArithmeticDecoder> decoder_;
    // These start anew in every dictionary; LearntContexts carries pixel contexts only.
    IntegerContexts height_contexts_{}, width_contexts_{}, instance_contexts_{}, export_contexts_{};
    TextContexts text_;
    std::uint32_t symbol_bits_;
};

} // namespace

SymbolDictionary ReadSymbolDictionary(std::span<const std::uint8_t> data, const SymbolInputs& inputs,
                                      CStepBudget& pixels)
{
    return CSymbolReader(data, inputs, pixels).Read();
}

} // namespace QV::Jbig2
