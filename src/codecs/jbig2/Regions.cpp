/*
 * Decodes the bitmaps that other JBIG2 parts are made of: generic ones, fax-coded ones, and
 * refinements of an existing bitmap. Each entry function charges the budget first. The arithmetic
 * kinds then run a short-lived reader that predicts each pixel from ones already known and packs
 * each finished row into the bitmap. Decoder and contexts belong to the caller, so several bitmaps
 * can follow each other in one stream and share what was learned.
 */
#include "codecs/jbig2/Regions.h"

#include "codecs/fax/FaxDecoder.h"
#include "platform/streams/Stream.h"

namespace QV::Jbig2 {

namespace {

/// Zeros around a row, so that neighbours near its ends need no tests.
constexpr std::uint32_t Margin = 8;

/// The pixels that predict the next one: some of each of three rows, as one number with the nearest in the lowest bit.
struct Template {
    /// How many of the row itself, the one above, and the one above that; how far the latter two reach to the right.
    std::uint8_t here, above, second;
    // An `above_ahead` of 3 with seven pixels covers x - 3 to x + 3.
    std::uint8_t above_ahead, second_ahead;
    /// Bits of the pixels that can stand elsewhere.
    std::array<std::uint8_t, 4> free_bits;
    // Entries of `free_bits` and of the neighbour lists beyond this count are not used.
    std::uint8_t free_count;
    /// The context that tells whether a row repeats.
    std::uint16_t repeated;
};

// The three counts add up to the bits of a context: 16, 13, 10 and 10. In kind 0 the row itself
// fills bits 0 to 3, the row above bits 4 to 10, and the one above that bits 11 to 15.
constexpr Template Templates[4] = {{4, 7, 5, 3, 2, {4, 10, 11, 15}, 4, 0x9B25},
                                   {3, 6, 4, 3, 2, {3}, 1, 0x0795},
                                   {2, 5, 3, 2, 1, {2}, 1, 0x00E5},
                                   {4, 6, 0, 2, 0, {4}, 1, 0x0195}};

// Where the free pixels stand unless moved, in the order of `free_bits`. In kind 0, bit 10 is the
// leftmost of the seven above, hence {-3, -1}. The two tables must change together.
constexpr std::array<Neighbour, 4> UsualNeighbours[4] = {
    {{{3, -1}, {-3, -1}, {2, -2}, {-2, -2}}}, {{{3, -1}}}, {{{2, -1}}}, {{{2, -1}}}};

/// The last pixels of one row, moving to the right.
class CWindow {
public:
    // The row must hold one byte of 0 or 1 for each pixel. A count of 0 makes the mask 0, so the
    // window stays 0, as kind 3 needs for its missing third row.
    CWindow(const std::uint8_t* row, std::uint32_t count, std::uint32_t ahead)
        : next_(row + ahead),
          mask_((1u << count) - 1)
    {
        // Loads the pixels before `ahead`, and the first Move adds the one at `ahead` itself. The
        // window therefore fits column 0 after one Move and needs exactly one more for each
        // further column. At the last column it reads into the margin.
        for (std::uint32_t pixel = 0; pixel < ahead; ++pixel) bits_ = bits_ << 1 | row[pixel];
    }
    std::uint32_t Move() { return bits_ = (bits_ << 1 | *next_++) & mask_; }

private:
    const std::uint8_t* next_;
    std::uint32_t mask_;
    std::uint32_t bits_ = 0;
};

class CGenericReader {
public:
    // The kind must be 0 to 3, as it indexes the templates. The parameters are held by reference
    // and must outlive the reader.
    CGenericReader(const GenericParams& params, CArithmeticDecoder& decoder, Contexts& contexts)
        : params_(params),
          template_(Templates[params.kind]),
          decoder_(decoder),
          contexts_(contexts),
          bitmap_(params.width, params.height)
    {
        // Free pixels at their usual place are already in the windows. Just the others are listed,
        // so that the common case skips the slower lookup.
        for (std::size_t index = 0; index < template_.free_count; ++index) {
            const Neighbour usual = UsualNeighbours[params.kind][index], wanted = params.neighbours[index];
            if (usual.x != wanted.x || usual.y != wanted.y) moved_.push_back(index);
        }
        // Resizing fills with zeros, which makes the rows above the first one white.
        for (auto& row : rows_) row.resize(params.width + 2 * Margin);
    }

    // Gives the bitmap away, so a reader can be used once.
    CBitmap Read()
    {
        bool repeats = false;
        for (std::uint32_t y = 0; y < params_.height; ++y) {
            // The decoded bit switches the state rather than setting it: bits 1, 0, 1 mean repeat,
            // repeat again, then decode. It uses a context from the same array as the pixels.
            if (params_.has_repeated_rows) repeats ^= decoder_.ReadBit(contexts_[template_.repeated]);
            if (repeats) {
                // The row above the first one is white.
                if (y) std::copy_n(bitmap_.GetRow(y - 1), bitmap_.GetStride(), bitmap_.GetRow(y));
                // The next row will have two equal rows above it. rows_[1] already holds those
                // pixels, so just the farther one needs an update.
                rows_[2] = rows_[1];
                continue;
            }
            ReadRow(y);
            // Packing has to come before the next row starts, since moved neighbours in earlier
            // rows are looked up in the bitmap.
            bitmap_.PackRow(y, rows_[0].data() + Margin);
            // The two swaps turn the buffers round without copying: this row becomes the one
            // above, and the oldest buffer is written over next. Margins are not written, so they
            // stay zero.
            std::swap(rows_[2], rows_[1]);
            std::swap(rows_[1], rows_[0]);
        }
        return std::move(bitmap_);
    }

private:
    void ReadRow(std::uint32_t y)
    {
        std::uint8_t* row = rows_[0].data() + Margin;
        CWindow above(rows_[1].data() + Margin, template_.above, template_.above_ahead);
        CWindow second(rows_[2].data() + Margin, template_.second, template_.second_ahead);
        const std::uint32_t here_mask = (1u << template_.here) - 1;
        const std::uint32_t second_shift = template_.here + template_.above;
        std::uint32_t here = 0;
        for (std::uint32_t x = 0; x < params_.width; ++x) {
            // Both windows must move once for each column, skipped pixels included, or they would
            // fall out of step with x.
            std::uint32_t context = here | above.Move() << template_.here | second.Move() << second_shift;
            if (!moved_.empty()) context = MoveNeighbours(context, x, y);
            // A skipped pixel becomes 0 without taking a bit from the decoder, yet it still counts
            // as a neighbour of later pixels.
            const bool is_skipped = params_.skipped && params_.skipped->GetPixel(x, y);
            row[x] = !is_skipped && decoder_.ReadBit(contexts_[context]);
            here = (here << 1 | row[x]) & here_mask;
        }
    }

    // Overwrites the bits of moved free pixels in a context that the windows have filled with the
    // usual ones.
    std::uint32_t MoveNeighbours(std::uint32_t context, std::uint32_t x, std::uint32_t y) const
    {
        for (const std::size_t index : moved_) {
            const Neighbour at = params_.neighbours[index];
            const std::int64_t column = std::int64_t(x) + at.x;
            bool pixel;
            // The current row is not in the bitmap yet, so it is read from its buffer. From x
            // onwards that buffer still holds an older row, so those columns count as 0.
            if (at.y == 0)
                pixel = column >= 0 && column < std::int64_t(x) && rows_[0][std::size_t(column) + Margin];
            else
                pixel = bitmap_.GetPixel(column, std::int64_t(y) + at.y);
            // The bit must be cleared as well as set, because the usual pixel may have left a 1
            // there. The second free pixel of kind 0 owns bit 10, mask 0x400.
            const std::uint32_t bit = 1u << template_.free_bits[index];
            context = pixel ? context | bit : context & ~bit;
        }
        return context;
    }

    const GenericParams& params_;
    const Template& template_;
    CArithmeticDecoder& decoder_;
    Contexts& contexts_;
    CBitmap bitmap_;
    /// This row and the two above, a byte a pixel.
    std::vector<std::uint8_t> rows_[3];
    // Indexes into `neighbours` and `free_bits` of the free pixels that do not stand at their
    // usual place.
    std::vector<std::size_t> moved_;
};

} // namespace

std::array<Neighbour, 4> GenericParams::GetUsualNeighbours(std::uint8_t kind)
{
    return UsualNeighbours[kind];
}

// Enough for the 16 bits of kind 0; the smaller kinds use the lower part.
std::size_t GetGenericContextCount()
{
    return 1 << 16;
}

// `contexts` needs GetGenericContextCount() entries. Passing the same ones again continues with
// their statistics, as the planes of a halftone do.
CBitmap ReadGeneric(const GenericParams& params, CArithmeticDecoder& decoder, Contexts& contexts, CStepBudget& pixels)
{
    pixels.Take(GetCost(params.width, params.height));
    return CGenericReader(params, decoder, contexts).Read();
}

// `used` tells the caller how far the data went, so that a following bitmap can start there.
CBitmap ReadFax(std::uint32_t width, std::uint32_t height, std::span<const std::uint8_t> data, std::uint64_t& used,
                CStepBudget& pixels)
{
    pixels.Take(GetCost(width, height) / 8);
    CBitmap bitmap(width, height);
    Filters::FaxParams params;
    // A negative k selects purely two-dimensional coding, known as Group 4.
    params.k = -1;
    params.columns = std::max(width, 1u);
    params.height = height;
    params.black_is_1 = true;
    const StreamPtr rows = CreateMemoryStream();
    // The decoder may write exactly the bytes the bitmap can hold.
    COutputBudget budget(std::uint64_t(bitmap.GetStride()) * height);
    used = Filters::CCCITTFaxDecoder(CreateMemoryStream(data.data(), data.size()), params).DecodeTo(*rows, budget);
    // The stream stands at its end after the writing and must go back before it is read.
    rows->Rewind();
    // An empty bitmap has no row 0 to point at. When the data yield too few rows, the others keep
    // what the bitmap was created with.
    if (height) rows->Read(bitmap.GetRow(0), std::uint32_t(bitmap.GetStride() * height));
    return bitmap;
}

// Covers the 13 bits of GetContext; GetSmallContext needs 10.
std::size_t GetRefinementContextCount()
{
    return 1 << 13;
}

namespace {

// Predicts each pixel from its decoded neighbours and from the 3 by 3 pixels around the matching
// place in the reference, which is shifted by `x` and `y` of the parameters.
class CRefinementReader {
public:
    CRefinementReader(const RefinementParams& params, CArithmeticDecoder& decoder, Contexts& contexts)
        : params_(params),
          decoder_(decoder),
          contexts_(contexts),
          bitmap_(params.width, params.height),
          row_(params.width + 2 * Margin),
          above_(row_.size())
    {
        for (auto& line : reference_) line.resize(row_.size());
        // One neighbour away from {-1, -1} is enough to send both through the slower lookups.
        for (const Neighbour& at : params.neighbours) has_moved_ = has_moved_ || at.x != -1 || at.y != -1;
    }

    CBitmap Read()
    {
        const bool is_small = params_.kind == 1;
        bool is_predicted = false;
        for (std::uint32_t y = 0; y < params_.height; ++y) {
            // Switches a state, as repeated rows do in the generic reader. Each of the two
            // contexts is the one where just the centre pixel of the reference, middle[0], is set.
            if (params_.has_predicted_rows) is_predicted ^= decoder_.ReadBit(contexts_[is_small ? 0x080 : 0x100]);
            // Loads the reference rows above, at and below this one, shifted so that the same
            // index fits both bitmaps. With a shift of 2, pixel 5 lies at index 13, which holds
            // reference column -10 + 13 = 3.
            for (std::int64_t line = 0; line < 3; ++line)
                params_.reference->UnpackRow(-std::int64_t(params_.x) - Margin, std::int64_t(y) - params_.y + line - 1,
                                             std::uint32_t(row_.size()), reference_[line].data());
            for (std::uint32_t x = 0; x < params_.width; ++x) {
                std::uint8_t& pixel = row_[x + Margin];
                // In a predicted row, a pixel whose reference surroundings have one colour is
                // copied and takes no bit from the decoder. The others are decoded as usual.
                if (is_predicted && IsFlat(x))
                    pixel = reference_[1][x + Margin];
                else
                    pixel = decoder_.ReadBit(contexts_[is_small ? GetSmallContext(x) : GetContext(x, y)]);
            }
            bitmap_.PackRow(y, row_.data() + Margin);
            // The finished row becomes the one above. The other buffer keeps old pixels until they
            // are overwritten, so contexts may look just to the left of x in it.
            std::swap(row_, above_);
        }
        return std::move(bitmap_);
    }

private:
    /// The reference around this pixel has one colour.
    bool IsFlat(std::uint32_t x) const
    {
        // Nine pixels of 0 or 1 are added up, so 0 and 9 are the sums of a single colour.
        int black = 0;
        for (const auto& line : reference_)
            for (std::size_t at = x + Margin - 1; at <= x + Margin + 1; ++at) black += line[at];
        return black == 0 || black == 9;
    }

    // Ten pixels, each with a fixed bit. The order of the bits must match the context 0x080 used
    // in Read. Kind 1 has no movable neighbours.
    std::uint32_t GetSmallContext(std::uint32_t x) const
    {
        const std::uint8_t *here = row_.data() + Margin + x, *up = above_.data() + Margin + x;
        const std::uint8_t *top = reference_[0].data() + Margin + x, *middle = reference_[1].data() + Margin + x,
                           *bottom = reference_[2].data() + Margin + x;
        return here[-1] | up[1] << 1 | up[0] << 2 | up[-1] << 3 | bottom[1] << 4 | bottom[0] << 5 | middle[1] << 6 |
               middle[0] << 7 | middle[-1] << 8 | top[0] << 9;
    }

    // Thirteen pixels, of which bits 3 and 12 can stand elsewhere. Unmoved, they are the upper
    // left pixel of this bitmap and of the reference.
    std::uint32_t GetContext(std::uint32_t x, std::uint32_t y) const
    {
        const std::uint8_t *here = row_.data() + Margin + x, *up = above_.data() + Margin + x;
        const std::uint8_t *top = reference_[0].data() + Margin + x, *middle = reference_[1].data() + Margin + x,
                           *bottom = reference_[2].data() + Margin + x;
        const std::uint32_t free_here = has_moved_ ? GetMovedPixel(x, y) : up[-1];
        const std::uint32_t free_reference = has_moved_ ? GetMovedReference(x, y) : top[-1];
        return here[-1] | up[1] << 1 | up[0] << 2 | free_here << 3 | bottom[1] << 4 | bottom[0] << 5 | bottom[-1] << 6 |
               middle[1] << 7 | middle[0] << 8 | middle[-1] << 9 | top[1] << 10 | top[0] << 11 | free_reference << 12;
    }
    bool GetMovedPixel(std::uint32_t x, std::uint32_t y) const
    {
        const Neighbour at = params_.neighbours[0];
        const std::int64_t column = std::int64_t(x) + at.x;
        // Earlier rows are already packed into the bitmap. The current one exists just in `row_`,
        // where columns from x onwards are not decoded yet and count as 0.
        if (at.y != 0) return bitmap_.GetPixel(column, std::int64_t(y) + at.y);
        return column >= 0 && column < std::int64_t(x) && row_[std::size_t(column) + Margin];
    }
    bool GetMovedReference(std::uint32_t x, std::uint32_t y) const
    {
        const Neighbour at = params_.neighbours[1];
        // Asks the reference itself, because a moved neighbour may lie outside the three unpacked
        // rows. The shift is the same as for those rows.
        return params_.reference->GetPixel(std::int64_t(x) - params_.x + at.x, std::int64_t(y) - params_.y + at.y);
    }

    const RefinementParams& params_;
    CArithmeticDecoder& decoder_;
    Contexts& contexts_;
    CBitmap bitmap_;
    /// A byte a pixel: this row, the one above, and three of the reference.
    std::vector<std::uint8_t> row_, above_, reference_[3];
    bool has_moved_ = false;
};

} // namespace

// The reference must be set and stay alive during the call. `contexts` needs
// GetRefinementContextCount() entries.
CBitmap ReadRefinement(const RefinementParams& params, CArithmeticDecoder& decoder, Contexts& contexts,
                       CStepBudget& pixels)
{
    pixels.Take(GetCost(params.width, params.height));
    return CRefinementReader(params, decoder, contexts).Read();
}

} // namespace QV::Jbig2
