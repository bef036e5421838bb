#include "codecs/filters/Predictor.h"

namespace QV::Filters {

bool PredictorParams::IsValid() const
{
    return bits >= 1 && bits <= 16 && colors >= 1 && colors <= 32 && columns >= 1 && columns < 0x7FFFFFFF / colors &&
           columns * colors < 2147483640 / bits;
}

namespace {

std::uint8_t Paeth(int left, int up, int corner)
{
    const int to_left = std::abs(up - corner), to_up = std::abs(left - corner),
              to_corner = std::abs(left + up - 2 * corner);
    const int nearer = to_up <= to_corner ? up : corner;
    return std::uint8_t(to_left <= to_up && to_left <= to_corner ? left : nearer);
}

struct AddLeft {
    static std::uint8_t Predict(std::uint8_t left, std::uint8_t, std::uint8_t) { return left; }
};
struct AddAverage {
    static std::uint8_t Predict(std::uint8_t left, std::uint8_t up, std::uint8_t)
    {
        return std::uint8_t((left + up) / 2);
    }
};
struct AddPaeth {
    static std::uint8_t Predict(std::uint8_t left, std::uint8_t up, std::uint8_t corner)
    {
        return Paeth(left, up, corner);
    }
};

/// With the pixel's size known the neighbours stay in registers.
template<class Kind, std::size_t Pixel>
void UndoPixels(const std::uint8_t* coded, const std::uint8_t* above, std::uint8_t* row, std::size_t size)
{
    std::uint8_t left[Pixel]{}, corner[Pixel]{};
    std::size_t index = 0;
    for (; index + Pixel <= size; index += Pixel)
#pragma GCC unroll 8
        for (std::size_t byte = 0; byte < Pixel; ++byte) {
            const std::uint8_t up = above[index + byte];
            left[byte] = std::uint8_t(coded[index + byte] + Kind::Predict(left[byte], up, corner[byte]));
            corner[byte] = up;
            row[index + byte] = left[byte];
        }
    for (std::size_t byte = 0; index < size; ++index, ++byte)
        row[index] = std::uint8_t(coded[index] + Kind::Predict(left[byte], above[index], corner[byte]));
}

template<class Kind>
void UndoRow(const std::uint8_t* coded, const std::uint8_t* above, std::uint8_t* row, std::size_t size,
             std::size_t pixel)
{
    switch (pixel) {
    case 1: return UndoPixels<Kind, 1>(coded, above, row, size);
    case 2: return UndoPixels<Kind, 2>(coded, above, row, size);
    case 3: return UndoPixels<Kind, 3>(coded, above, row, size);
    case 4: return UndoPixels<Kind, 4>(coded, above, row, size);
    case 6: return UndoPixels<Kind, 6>(coded, above, row, size);
    case 8: return UndoPixels<Kind, 8>(coded, above, row, size);
    }
    for (std::size_t index = 0; index < size; ++index) {
        const bool is_first = index < pixel;
        row[index] = std::uint8_t(coded[index] + Kind::Predict(is_first ? 0 : row[index - pixel], above[index],
                                                               is_first ? 0 : above[index - pixel]));
    }
}

void AddRowAbove(const std::uint8_t* coded, const std::uint8_t* above, std::uint8_t* row, std::size_t size)
{
    using Block = std::uint8_t __attribute__((vector_size(16)));
    std::size_t index = 0;
    for (; index + sizeof(Block) <= size; index += sizeof(Block)) {
        Block difference, up;
        std::memcpy(&difference, coded + index, sizeof(Block));
        std::memcpy(&up, above + index, sizeof(Block));
        difference += up;
        std::memcpy(row + index, &difference, sizeof(Block));
    }
    for (; index < size; ++index) row[index] = std::uint8_t(coded[index] + above[index]);
}

void UndoPng(int kind, const std::uint8_t* coded, const std::uint8_t* above, std::uint8_t* row, std::size_t size,
             std::size_t pixel)
{
    switch (kind) {
    case 1: return UndoRow<AddLeft>(coded, above, row, size, pixel);
    case 2: return AddRowAbove(coded, above, row, size);
    case 3: return UndoRow<AddAverage>(coded, above, row, size, pixel);
    case 4: return UndoRow<AddPaeth>(coded, above, row, size, pixel);
    default: std::memcpy(row, coded, size);
    }
}

void UndoTiff16(std::uint8_t* row, std::size_t size, std::size_t colors)
{
    for (std::size_t index = 2 * colors; index + 1 < size; index += 2) {
        const std::uint8_t* before = row + index - 2 * colors;
        const unsigned sum = (row[index] << 8 | row[index + 1]) + (before[0] << 8 | before[1]);
        row[index] = std::uint8_t(sum >> 8);
        row[index + 1] = std::uint8_t(sum);
    }
}

void UndoTiffPacked(std::uint8_t* row, std::size_t samples, std::size_t colors, unsigned bits)
{
    const unsigned mask = (1u << bits) - 1;
    std::vector<unsigned> sums(colors);
    for (std::size_t sample = 0; sample < samples; ++sample) {
        const std::size_t bit = sample * bits;
        // Samples of 3, 5, 6 or 7 bits, which no valid file has, may cross a byte: they are left alone.
        if (bit % 8 + bits > 8) return;
        const unsigned shift = unsigned(8 - bits - bit % 8);
        unsigned& sum = sums[sample % colors];
        sum = (sum + (row[bit / 8] >> shift)) & mask;
        row[bit / 8] = std::uint8_t((row[bit / 8] & ~(mask << shift)) | sum << shift);
    }
}

} // namespace

CPredictorSink::CPredictorSink(const PredictorParams& params, IStream& output)
    : params_(params),
      output_(output),
      is_png_(params.predictor >= 10)
{
    if (!params.IsValid()) return;
    pixel_ = std::size_t(params.bits * params.colors + 7) / 8;
    row_ = (std::size_t(params.bits) * std::size_t(params.columns) * std::size_t(params.colors) + 7) / 8;
    coded_row_ = row_ + is_png_;
}

void CPredictorSink::Write(const void* data, std::size_t count)
{
    if (row_ == 0) return;
    const std::uint8_t* bytes = static_cast<const std::uint8_t*>(data);
    if (!pending_.empty()) {
        const std::size_t part = std::min(count, coded_row_ - pending_.size());
        pending_.insert(pending_.end(), bytes, bytes + part);
        bytes += part;
        count -= part;
        if (pending_.size() < coded_row_) return;
        AddRow(pending_.data());
        pending_.clear();
    }
    for (; count >= coded_row_; bytes += coded_row_, count -= coded_row_) AddRow(bytes);
    pending_.assign(bytes, bytes + count);
}

void CPredictorSink::AddRow(const std::uint8_t* coded)
{
    if (rows_.empty()) {
        room_ = std::max<std::size_t>(65536 / row_, 1);
        rows_.resize((room_ + 1) * row_);
    }
    if (row_count_ == room_) Flush();
    const std::uint8_t* above = rows_.data() + row_count_ * row_;
    std::uint8_t* row = rows_.data() + ++row_count_ * row_;
    UndoPng(is_png_ ? coded[0] : 0, coded + is_png_, above, row, row_, pixel_);
    if (params_.predictor != 2) return;
    const std::size_t colors = std::size_t(params_.colors);
    if (params_.bits == 8) UndoRow<AddLeft>(coded, above, row, row_, colors);
    if (params_.bits == 16) UndoTiff16(row, row_, colors);
    if (params_.bits < 8) UndoTiffPacked(row, std::size_t(params_.columns) * colors, colors, unsigned(params_.bits));
}

void CPredictorSink::Flush()
{
    if (row_count_ == 0) return;
    output_.Write(rows_.data() + row_, std::uint32_t(row_count_ * row_));
    std::memcpy(rows_.data(), rows_.data() + row_count_ * row_, row_);
    row_count_ = 0;
}

void CPredictorSink::Finish()
{
    const std::size_t got = pending_.size();
    if (got > std::size_t(is_png_)) {
        // A row can be far longer than all data: only what is there counts, and the row above it if there is one.
        if (rows_.empty() && got < coded_row_) {
            row_ = got - is_png_;
            coded_row_ = got;
        }
        pending_.resize(coded_row_);
        AddRow(pending_.data());
        const std::size_t rest = coded_row_ - got;
        std::uint8_t* row = rows_.data() + row_count_ * row_;
        std::memcpy(row + row_ - rest, row - rest, rest);
    }
    if (!rows_.empty()) Flush();
}

} // namespace QV::Filters
