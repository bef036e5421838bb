/*
 * Decodes the segments of JBIG2 data into one page. `Read` takes the headers apart and cuts out
 * the data of each segment, and `ReadSegment` picks a decoder by kind. Dictionaries, tables and
 * kept regions are stored under their segment's number, where later segments find them through the
 * numbers they refer to; so segments must be handled in their order. Other regions are drawn on
 * the page at once, which therefore has to be started first. Damage ends the reading, but what was
 * drawn stays.
 */
#include "codecs/jbig2/Decoder.h"

#include "codecs/Limits.h"
#include "codecs/jbig2/Halftone.h"
#include "platform/Log.h"

namespace QV::Jbig2 {

namespace {

// Kinds of segments by their numbers in the format. The `Kept` ones are stored for later segments,
// while the other regions are drawn. Each `Lossless` number is the plain one plus 1, on which
// `is_one_of` relies.
enum Kind : std::uint8_t {
    Symbols = 0,
    TextKept = 4,
    Text = 6,
    TextLossless = 7,
    Patterns = 16,
    HalftoneKept = 20,
    Halftone = 22,
    HalftoneLossless = 23,
    GenericKept = 36,
    Generic = 38,
    GenericLossless = 39,
    RefinedKept = 40,
    Refined = 42,
    RefinedLossless = 43,
    PageStart = 48,
    PageEnd = 49,
    StripeEnd = 50,
    FileEnd = 51,
    Tables = 53
};

// Besides segment lengths, this value marks an open page height and is refused as the last row of
// a stripe.
constexpr std::uint32_t UnknownLength = 0xFFFFFFFF;
constexpr std::uint8_t Signature[] = {0x97, 'J', 'B', '2', '\r', '\n', 0x1A, '\n'};

} // namespace

// 0 stands for an unknown page size and takes the general limit instead.
CDecoder::CDecoder(std::uint64_t page_pixels)
    : pixels_((page_pixels ? page_pixels : Limits::Jbig2PagePixels) * Limits::Jbig2PixelFactor +
              Limits::Jbig2SparePixels)
{}

bool CDecoder::ReadHeader(CBits& bits, Segment& segment)
{
    if (bits.IsAtEnd()) return false;
    segment.number = bits.Read(32);
    const std::uint32_t flags = bits.Read(8);
    segment.kind = flags & 63;
    // Short form: three bits of count and five flag bits in one byte. A 7 announces the long form,
    // with 29 bits of count and then one flag bit for each reference and one more, in whole bytes:
    // 9 references need 10 bits, so two bytes.
    std::uint32_t count = bits.Read(3);
    if (count == 7) {
        count = bits.Read(29);
        bits.SkipBytes(count / 8 + 1);
    } else {
        bits.Read(5);
    }
    // Checked before the list is filled, so that a damaged count can't make it huge. To the caller
    // this looks like the end of the segments.
    if (count > Limits::Jbig2Symbols) return false;
    // References point to earlier segments, so the segment's own number tells how wide they are:
    // segment 300 has references of 16 bits.
    const std::uint32_t size = segment.number <= 256 ? 8 : segment.number <= 65536 ? 16 : 32;
    for (; count && !bits.IsAtEnd(); --count) segment.referred.push_back(bits.Read(size));
    // Bit 6 of the flags says that the page number takes four bytes instead of one.
    segment.page = bits.Read(flags & 64 ? 32 : 8);
    segment.length = bits.Read(32);
    return true;
}

/// A generic region may leave its length open: its data end with a mark, and the number of its rows behind that.
std::uint32_t CDecoder::FindLength(const Segment& segment, std::span<const std::uint8_t> data)
{
    // 17 bytes of region fields, as `ReadRegion` takes them, and the flags byte of the generic
    // region, whose lowest bit tells fax from arithmetic coding.
    constexpr std::size_t head = 18;
    if (segment.kind != Generic && segment.kind != GenericLossless) return std::uint32_t(data.size());
    if (data.size() < head) return std::uint32_t(data.size());
    const bool is_fax = data[head - 1] & 1;
    const std::uint8_t mark[2] = {std::uint8_t(is_fax ? 0 : 0xFF), std::uint8_t(is_fax ? 0 : 0xAC)};
    const auto found = std::search(data.begin() + head, data.end(), std::begin(mark), std::end(mark));
    // Two bytes of mark and four with the number of rows belong to the segment. Without a mark the
    // search ends at the end of the data, and the minimum takes everything.
    return std::uint32_t(std::min<std::ptrdiff_t>(found - data.begin() + 6, std::ptrdiff_t(data.size())));
}

void CDecoder::Read(std::span<const std::uint8_t> data)
{
    CBits bits(data);
    bool has_headers_first = false;
    // Data without the signature are taken as embedded: segments follow at once, each header
    // directly before its data.
    if (data.size() > sizeof Signature && std::equal(std::begin(Signature), std::end(Signature), data.begin())) {
        bits.SkipBytes(sizeof Signature);
        const std::uint32_t flags = bits.Read(8);
        // Bit 0 clear means that all headers stand together before the data. Bit 1 clear means
        // that a page count of four bytes follows.
        has_headers_first = !(flags & 1);
        if (!(flags & 2)) bits.Read(32);
    }
    std::vector<Segment> waiting;
    // Moves `bits` on, so it must run once for each segment, in the order of the headers. A length
    // beyond the end gives the bytes that are left.
    const auto take_data = [&](Segment& segment) {
        const std::span<const std::uint8_t> rest = bits.GetRest();
        if (segment.length == UnknownLength) segment.length = FindLength(segment, rest);
        segment.data = rest.first(std::min<std::size_t>(segment.length, rest.size()));
        bits.SkipBytes(segment.length);
    };
    try {
        // The reset matters: `ReadHeader` appends to `referred`, so old references would otherwise
        // pass to the next segment.
        for (Segment segment; !is_done_ && ReadHeader(bits, segment); segment = {}) {
            if (has_headers_first) {
                waiting.push_back(segment);
                // The data begin right behind this header, so reading on would take them for
                // headers.
                if (segment.kind == FileEnd) break;
                continue;
            }
            take_data(segment);
            ReadSegment(segment);
        }
        for (Segment& segment : waiting) {
            take_data(segment);
            ReadSegment(segment);
        }
    } catch (const CException& error) {
        // Broken data keep the page as far as it was drawn; other errors go to the caller.
        if (error.GetCode() != Error::InvalidFormat) throw;
        Log::WriteLine(5, "JBIG2 data are damaged.");
    }
}

void CDecoder::ReadSegment(const Segment& segment)
{
    // The loop over waiting segments doesn't look at `is_done_` itself.
    if (is_done_) return;
    CBits bits(segment.data);
    // For generic regions this accepts 36, 38 and 39.
    const auto is_one_of = [&](Kind kept, Kind plain) {
        return segment.kind == kept || segment.kind == plain || segment.kind == plain + 1;
    };
    if (segment.kind == PageStart) {
        // Embedded data have one page.
        if (page_) {
            is_done_ = true;
            return;
        }
        page_number_ = segment.page;
        ReadPage(bits);
    } else if (segment.kind == PageEnd) {
        // An end that comes before any page start doesn't stop the reading.
        is_done_ = page_.has_value();
    } else if (segment.kind == StripeEnd) {
        ReadStripeEnd(bits);
    } else if (segment.kind == Symbols) {
        results_[segment.number].symbols = ReadSymbolDictionary(segment.data, GetInputs(segment), pixels_);
    } else if (segment.kind == Patterns) {
        results_[segment.number].patterns = ReadPatternDictionary(segment.data, pixels_);
    } else if (segment.kind == Tables) {
        results_[segment.number].table = std::make_shared<CHuffmanTable>(CHuffmanTable::Read(segment.data));
    } else if (is_one_of(GenericKept, Generic)) {
        // Needs a statement of its own before the decoder is called: both read from `bits`, and
        // the region's fields come first.
        const Region region = ReadRegion(bits);
        FinishRegion(segment, region, ReadGenericRegion(region, bits));
    } else if (is_one_of(RefinedKept, Refined)) {
        const Region region = ReadRegion(bits);
        FinishRegion(segment, region, ReadRefinedRegion(region, bits, segment));
    } else if (is_one_of(TextKept, Text)) {
        const Region region = ReadRegion(bits);
        FinishRegion(segment, region, ReadTextRegion(region, bits, segment));
    } else if (is_one_of(HalftoneKept, Halftone)) {
        const Region region = ReadRegion(bits);
        FinishRegion(segment, region,
                     ReadHalftone(region.width, region.height, bits.GetRest(), GetPatterns(segment), pixels_));
    }
}

void CDecoder::ReadPage(CBits& bits)
{
    const std::uint32_t width = bits.Read(32), height = bits.Read(32);
    // The two resolutions, which aren't used.
    bits.SkipBytes(8);
    is_black_ = bits.Read(8) >> 2 & 1;
    grows_ = height == UnknownLength;
    // Such a page grows with what is drawn on it.
    page_.emplace(width, grows_ ? 0 : height, is_black_);
}

void CDecoder::ReadStripeEnd(CBits& bits)
{
    // The number of a row, not a count: 99 makes 100 rows. `Grow` ignores it when the page is
    // already that high.
    const std::uint32_t last_row = bits.Read(32);
    if (page_ && grows_ && last_row != UnknownLength) page_->Grow(last_row + 1, is_black_);
}

CDecoder::Region CDecoder::ReadRegion(CBits& bits)
{
    Region region{};
    region.width = bits.Read(32);
    region.height = bits.Read(32);
    region.x = bits.Read(32);
    region.y = bits.Read(32);
    // The values 5 to 7 fit the three bits but name no operation; they become `Replace`.
    region.operation = Combine(std::min(bits.Read(8) & 7, 4u));
    return region;
}

CBitmap CDecoder::ReadGenericRegion(const Region& region, CBits& bits)
{
    const std::uint32_t flags = bits.Read(8);
    if (flags & 1) {
        std::uint64_t used;
        return ReadFax(region.width, region.height, bits.GetRest(), used, pixels_);
    }
    GenericParams params;
    params.width = region.width;
    params.height = region.height;
    params.kind = flags >> 1 & 3;
    params.has_repeated_rows = flags >> 3 & 1;
    // Kind 0 has four movable neighbours, the others one. They must be read before the decoder is
    // made, as it starts where `bits` stands.
    ReadNeighbours(bits, params.neighbours, params.kind == 0 ? 4 : 1);
    CArithmeticDecoder decoder(bits.GetRest());
    // Fresh contexts, all 0: generic regions learn nothing from each other.
    Contexts contexts(GetGenericContextCount());
    return ReadGeneric(params, decoder, contexts, pixels_);
}

CBitmap CDecoder::ReadRefinedRegion(const Region& region, CBits& bits, const Segment& segment)
{
    const std::uint32_t flags = bits.Read(8);
    RefinementParams params;
    params.width = region.width;
    params.height = region.height;
    params.kind = flags & 1;
    params.has_predicted_rows = flags >> 1 & 1;
    if (params.kind == 0) ReadNeighbours(bits, params.neighbours);
    // What is refined is another region, or the page as it stands.
    BitmapPtr reference;
    // Doesn't stop at the first hit, so the last referred region wins.
    for (const std::uint32_t number : segment.referred)
        if (const auto found = results_.find(number); found != results_.end() && found->second.region)
            reference = found->second.region;
    if (!reference) {
        if (!page_) ThrowError(Error::InvalidFormat);
        // A copy of just the region's part of the page, so that its corner matches that of the new
        // bitmap.
        reference = std::make_shared<CBitmap>(page_->Cut(region.x, region.y, region.width, region.height));
    }
    // A bare pointer: `reference` has to live until `ReadRefinement` returns.
    params.reference = reference.get();
    CArithmeticDecoder decoder(bits.GetRest());
    Contexts contexts(GetRefinementContextCount());
    return ReadRefinement(params, decoder, contexts, pixels_);
}

/// Lengths of the codes of all symbols, themselves written with codes.
static CHuffmanTable ReadSymbolCodes(CBits& bits, std::size_t symbols)
{
    std::vector<HuffmanLine> lines;
    // First come 35 lengths of four bits each, for the codes in which the real lengths are
    // written.
    for (std::int32_t length = 0; length < 35; ++length) lines.push_back({std::uint8_t(bits.Read(4)), 0, length});
    const CHuffmanTable lengths(std::move(lines));
    std::vector<HuffmanLine> codes;
    std::uint8_t last = 0;
    while (codes.size() < symbols) {
        // Values below 32 are lengths. 32 repeats the last length 3 to 6 times, 33 writes 3 to 10
        // zeros and 34 writes 11 to 138.
        const std::int32_t value = lengths.ReadValue(bits).value_or(0);
        std::uint32_t repeat = 1;
        std::uint8_t length = std::uint8_t(value);
        if (value == 32) {
            repeat = bits.Read(2) + 3;
            length = last;
        } else if (value > 32) {
            repeat = value == 33 ? bits.Read(3) + 3 : bits.Read(7) + 11;
            length = 0;
        }
        // A run that goes beyond the last symbol is cut off.
        for (; repeat && codes.size() < symbols; --repeat) codes.push_back({length, 0, std::int32_t(codes.size())});
        // After a run of zeros this is 0, so a 32 behind it repeats zeros.
        last = length;
    }
    // The text data after the codes begin at a whole byte.
    bits.AlignToByte();
    return CHuffmanTable(std::move(codes));
}

static TextTables ChooseTextTables(std::uint32_t flags, const std::vector<const CHuffmanTable*>& own)
{
    // Each number has a field in the flags. The highest value of the field takes one of the
    // segment's own tables; smaller ones count up from `standard`, so 1 for `First` gives standard
    // table 7.
    static constexpr struct {
        TextNumber which;
        std::uint8_t shift, mask, standard;
    } choices[] = {{TextNumber::First, 0, 3, 6},          {TextNumber::Next, 2, 3, 8},
                   {TextNumber::Strip, 4, 3, 11},         {TextNumber::RefinedWidth, 6, 3, 14},
                   {TextNumber::RefinedHeight, 8, 3, 14}, {TextNumber::RefinedX, 10, 3, 14},
                   {TextNumber::RefinedY, 12, 3, 14},     {TextNumber::RefinedSize, 14, 1, 1}};
    TextTables tables;
    // Own tables are handed out one after another, so the rows of `choices` must keep their order.
    std::size_t next = 0;
    for (const auto& choice : choices) {
        const std::uint32_t value = flags >> choice.shift & choice.mask;
        tables.numbers[std::size_t(choice.which)] =
            value == choice.mask ? &TakeTable(own, next) : &CHuffmanTable::GetStandard(choice.standard + value);
    }
    return tables;
}

CBitmap CDecoder::ReadTextRegion(const Region& region, CBits& bits, const Segment& segment)
{
    const std::uint32_t flags = bits.Read(16);
    const bool is_huffman = flags & 1;
    // These flags are present in Huffman data alone; reading them otherwise would shift all that
    // follows.
    const std::uint32_t huffman_flags = is_huffman ? bits.Read(16) : 0;
    const SymbolInputs inputs = GetInputs(segment);
    TextParams params;
    params.width = region.width;
    params.height = region.height;
    params.has_refinement = flags >> 1 & 1;
    params.strip_bits = flags >> 2 & 3;
    params.corner = Corner(flags >> 4 & 3);
    params.is_transposed = flags >> 6 & 1;
    // Two bits, so `Replace` can't occur here.
    params.operation = Combine(flags >> 7 & 3);
    params.is_black = flags >> 9 & 1;
    // Five bits with a sign.
    params.spacing = std::int32_t(flags >> 10 & 31) - (flags >> 14 & 1 ? 32 : 0);
    params.refinement_kind = flags >> 15 & 1;
    if (params.has_refinement && params.refinement_kind == 0) ReadNeighbours(bits, params.refinement_neighbours);
    params.instances = bits.Read(32);
    params.symbols = inputs.symbols;

    Contexts refinement(GetRefinementContextCount());
    if (is_huffman) {
        TextTables tables = ChooseTextTables(huffman_flags, inputs.tables);
        const CHuffmanTable symbols = ReadSymbolCodes(bits, inputs.symbols.size());
        // `symbols` is a local table behind a pointer and must outlive the call of `ReadText`.
        tables.symbols = &symbols;
        CHuffmanText source(bits, tables, refinement);
        return ReadText(params, source, pixels_);
    }
    const std::uint32_t symbol_bits = GetNumberBits(inputs.symbols.size());
    TextContexts contexts;
    // `ReadSymbolId` needs room for 2 to the power of the length: five bits take 32 contexts.
    contexts.symbols.resize(std::size_t(1) << symbol_bits);
    CArithmeticDecoder decoder(bits.GetRest());
    CArithmeticText source(decoder, contexts, refinement, symbol_bits);
    return ReadText(params, source, pixels_);
}

void CDecoder::FinishRegion(const Segment& segment, const Region& region, CBitmap&& bitmap)
{
    // Kept regions don't touch the page; a later refinement or another reference fetches them by
    // number.
    if (segment.kind == GenericKept || segment.kind == RefinedKept || segment.kind == TextKept ||
        segment.kind == HalftoneKept) {
        results_[segment.number].region = std::make_shared<CBitmap>(std::move(bitmap));
        return;
    }
    if (!page_) return;
    // An open page first gets the rows that the region needs, since `Draw` cuts off what lies
    // below the edge. The sum is made in 64 bits and capped, so it can't wrap to a small height.
    if (grows_)
        page_->Grow(std::uint32_t(std::min<std::uint64_t>(std::uint64_t(region.y) + region.height, 0x7FFFFFFF)),
                    is_black_);
    page_->Draw(bitmap, region.x, region.y, region.operation);
}

SymbolInputs CDecoder::GetInputs(const Segment& segment) const
{
    SymbolInputs inputs;
    for (const std::uint32_t number : segment.referred) {
        const auto found = results_.find(number);
        // References to segments that left no result are passed over.
        if (found == results_.end()) continue;
        const Result& result = found->second;
        // Symbols are numbered in the order of the references, so this order decides which picture
        // a symbol number means.
        inputs.symbols.insert(inputs.symbols.end(), result.symbols.symbols.begin(), result.symbols.symbols.end());
        // With several dictionaries the last one that has learnt contexts counts.
        if (result.symbols.learnt) inputs.learnt = result.symbols.learnt;
        if (result.table) inputs.tables.push_back(result.table.get());
    }
    // Each dictionary may be small enough while their sum isn't.
    if (inputs.symbols.size() > Limits::Jbig2Symbols) ThrowError(Error::InvalidFormat);
    return inputs;
}

std::vector<BitmapPtr> CDecoder::GetPatterns(const Segment& segment) const
{
    // The first referred segment with patterns counts; without one the list is empty.
    for (const std::uint32_t number : segment.referred)
        if (const auto found = results_.find(number); found != results_.end() && !found->second.patterns.empty())
            return found->second.patterns;
    return {};
}

} // namespace QV::Jbig2
