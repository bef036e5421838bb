/*
 * Restores rows that were stored as differences from neighbouring samples, in the PNG or the TIFF
 * manner. Rows are read one at a time and undone in place, and the last one is kept because PNG
 * rows may build on it; they can therefore be read in order only. Both row buffers start with one
 * pixel of zeros, which stands for the missing neighbour at the left edge. Finished rows are
 * gathered into chunks for the output.
 */
#include "codecs/Predictor.h"

namespace QV::Filters {

// The order matters: `columns` is held below the limit for `colors` first, so that the product in
// the last test can't overflow.
bool PredictorParams::IsValid() const
{
    return bits >= 1 && bits <= 16 && colors >= 1 && colors <= 32 && columns >= 1 && columns < 0x7FFFFFFF / colors &&
           columns * colors < 2147483640 / bits;
}

CPredictorReader::CPredictorReader(const StreamPtr& source, const PredictorParams& params)
    : params_(params),
      source_(source)
{
    source_->Rewind();
    // The buffers stay empty then, and `DecodeTo` writes nothing.
    if (!params.IsValid()) return;
    // Distance in bytes to the left neighbour, at least 1: four colours of 8 bits give 4, one
    // colour of 1 bit gives 1. Rows are rounded up too, so ten columns of 1 bit take 2 bytes.
    pixel_ = std::size_t(params.bits * params.colors + 7) / 8;
    row_ = (std::size_t(params.bits) * std::size_t(params.columns) * std::size_t(params.colors) + 7) / 8;
    // A row can't be longer than what there is to read; the rest of a huge one would stay empty.
    if (row_ > source_->GetSize()) row_ = std::max<std::size_t>(source_->GetSize(), 1);
    current_.resize(pixel_ + row_);
    above_.resize(pixel_ + row_);
}

bool CPredictorReader::ReadRow()
{
    // From 10 on the exact number is irrelevant: a byte before each row names its type.
    const bool is_png = params_.predictor >= 10;
    std::uint8_t type = 0;
    if (is_png && source_->Read(&type, 1) == 0) return false;
    // The previous row becomes the one above. Before the first row both buffers are zero, as PNG
    // expects.
    std::swap(current_, above_);
    std::uint8_t* row = current_.data() + pixel_;
    const std::size_t got = source_->Read(row, std::uint32_t(row_));
    if (got == 0) return false;
    // What the data break off before keeps the bytes of the row above.
    const bool is_short = got < row_;
    // Clears what an older row left in this buffer, so that it can't enter the sums.
    if (is_short) std::fill(row + got, row + row_, 0);
    if (is_png) UndoPng(type);
    if (params_.predictor == 2) UndoTiff();
    // Has to follow the undoing, which would change the copied bytes. With 3 of 5 bytes read, the
    // last two come from above.
    if (is_short) std::copy(above_.begin() + std::ptrdiff_t(pixel_ + got), above_.end(), row + got);
    return true;
}

// On equal distances left wins over up, and up over corner, as PNG prescribes. For 10, 20 and 15
// the estimate is 15, so the corner is taken.
static std::uint8_t Paeth(int left, int up, int corner)
{
    const int estimate = left + up - corner;
    const int to_left = std::abs(estimate - left), to_up = std::abs(estimate - up),
              to_corner = std::abs(estimate - corner);
    if (to_left <= to_up && to_left <= to_corner) return std::uint8_t(left);
    return std::uint8_t(to_up <= to_corner ? up : corner);
}

void CPredictorReader::UndoPng(int type)
{
    std::uint8_t* row = current_.data() + pixel_;
    const std::uint8_t* above = above_.data() + pixel_;
    // Lies one pixel before `row` in the same buffer. Going upwards, each step thus finds its left
    // neighbour already restored.
    const std::uint8_t* left = current_.data();
    const std::uint8_t* corner = above_.data();
    switch (type) {
    case 1:
        for (std::size_t index = 0; index < row_; ++index) row[index] = std::uint8_t(row[index] + left[index]);
        break;
    case 2:
        for (std::size_t index = 0; index < row_; ++index) row[index] = std::uint8_t(row[index] + above[index]);
        break;
    case 3:
        for (std::size_t index = 0; index < row_; ++index)
            row[index] = std::uint8_t(row[index] + (left[index] + above[index]) / 2);
        break;
    case 4:
        for (std::size_t index = 0; index < row_; ++index)
            row[index] = std::uint8_t(row[index] + Paeth(left[index], above[index], corner[index]));
        break;
    // Type 0, like unknown types, leaves the row as read.
    default: break;
    }
}

void CPredictorReader::UndoTiff()
{
    std::uint8_t* row = current_.data() + pixel_;
    const std::size_t colors = std::size_t(params_.colors);
    if (params_.bits == 8) {
        for (std::size_t index = colors; index < row_; ++index)
            row[index] = std::uint8_t(row[index] + row[index - colors]);
        return;
    }
    if (params_.bits == 16) {
        for (std::size_t index = 2 * colors; index + 1 < row_; index += 2) {
            const std::uint8_t* before = row + index - 2 * colors;
            // High byte first, and the carry must reach it: 00 FF plus 00 02 gives 01 01.
            const unsigned sum = (row[index] << 8 | row[index + 1]) + (before[0] << 8 | before[1]);
            row[index] = std::uint8_t(sum >> 8);
            row[index + 1] = std::uint8_t(sum);
        }
        return;
    }
    if (params_.bits > 8) return;
    const unsigned bits = unsigned(params_.bits), mask = (1u << bits) - 1;
    std::vector<unsigned> sums(colors);
    // The row may have been shortened to the size of the source, so the columns alone are no
    // bound.
    const std::size_t samples = std::min(std::size_t(params_.columns) * colors, row_ * 8 / bits);
    for (std::size_t sample = 0; sample < samples; ++sample) {
        const std::size_t bit = sample * bits;
        // Samples of 3, 5, 6 or 7 bits, which no valid file has, may cross a byte: they are left alone.
        if (bit % 8 + bits > 8) return;
        const unsigned shift = unsigned(8 - bits - bit % 8);
        unsigned& sum = sums[sample % colors];
        // The mask drops the samples further left in the byte. With one colour of 4 bits, 0x12
        // gives the sums 1 and 3, so 0x13.
        sum = (sum + (row[bit / 8] >> shift)) & mask;
        row[bit / 8] = std::uint8_t((row[bit / 8] & ~(mask << shift)) | sum << shift);
    }
}

void CPredictorReader::DecodeTo(IStream& output, COutputBudget& budget)
{
    if (current_.empty()) return;
    std::vector<std::uint8_t> chunk;
    // Holds at least one whole row. Rows of 1000 bytes go out 65 at a time.
    const std::size_t chunk_size = std::max<std::size_t>(row_, 65536);
    chunk.reserve(chunk_size);
    const auto write = [&] {
        budget.Take(chunk.size());
        if (!chunk.empty()) output.Write(chunk.data(), std::uint32_t(chunk.size()));
        chunk.clear();
    };
    while (ReadRow()) {
        if (chunk.size() + row_ > chunk_size) write();
        chunk.insert(chunk.end(), current_.begin() + std::ptrdiff_t(pixel_), current_.end());
    }
    write();
}

} // namespace QV::Filters
