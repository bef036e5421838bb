#include "codecs/fax/FaxEncoder.h"

#include <bit>

namespace QV::Filters {

static bool IsBlack(const std::uint8_t* row, std::uint32_t column)
{
    return row[column / 8] >> (7 - column % 8) & 1;
}

/// The first pixel from `column` on that has not this colour; `columns` when there is none.
static std::uint32_t FindEnd(const std::uint8_t* row, std::uint32_t column, std::uint32_t columns, bool black)
{
    const std::uint8_t same = black ? 0xFF : 0;
    while (column < columns) {
        const std::uint8_t others = std::uint8_t((row[column / 8] ^ same) << (column % 8));
        if (others) return std::min(column + unsigned(std::countl_zero(others)), columns);
        column = (column / 8 + 1) * 8;
    }
    return columns;
}

CG4Encoder::CG4Encoder(std::uint32_t columns, IStream& output)
    : columns_(columns),
      above_((columns + 7) / 8),
      writer_(output, unlimited_)
{}

void CG4Encoder::Put(FaxCode code)
{
    bits_ = bits_ << code.length | code.bits;
    held_ += code.length;
    while (held_ >= 8) {
        held_ -= 8;
        writer_.WriteByte(std::uint8_t(bits_ >> held_));
    }
}

void CG4Encoder::PutRun(std::uint32_t run, bool black)
{
    const auto& codes = black ? BlackRunCodes : WhiteRunCodes;
    constexpr std::uint32_t longest = GetFaxRun(FaxRunCodes - 1);
    for (; run >= longest + 64; run -= longest) Put(codes.back());
    if (run >= 64) Put(codes[63 + run / 64]);
    Put(codes[run % 64]);
}

void CG4Encoder::EncodeRow(const std::uint8_t* row)
{
    const std::uint8_t* above = above_.data();
    std::uint32_t position = 0;
    bool black = false;
    bool is_start = true;
    while (position < columns_) {
        const std::uint32_t edge = FindEnd(row, position, columns_, black);
        // The edge above that turns to the other colour, behind the position; at the start a black pixel counts too.
        std::uint32_t edge_above = position;
        if (!is_start || !IsBlack(above, 0)) {
            if (IsBlack(above, position) != black) edge_above = FindEnd(above, position, columns_, !black);
            edge_above = FindEnd(above, edge_above, columns_, black);
        }
        const std::uint32_t next_above = FindEnd(above, edge_above, columns_, !black);
        is_start = false;
        if (next_above < edge) {
            Put(PassCode);
            position = next_above;
            continue;
        }
        const std::int64_t shift = std::int64_t(edge) - edge_above;
        if (shift >= -3 && shift <= 3) {
            Put(VerticalCodes[shift + 3]);
            position = edge;
            black = !black;
            continue;
        }
        const std::uint32_t second = FindEnd(row, edge, columns_, !black);
        Put(HorizontalCode);
        PutRun(edge - position, black);
        PutRun(second - edge, !black);
        position = second;
    }
    std::memcpy(above_.data(), row, above_.size());
}

void CG4Encoder::EncodeRows(const StreamPtr& rows)
{
    std::vector<std::uint8_t> row(above_.size());
    rows->Rewind();
    while (rows->Read(row.data(), std::uint32_t(row.size())) == row.size()) EncodeRow(row.data());
}

void CG4Encoder::Finish()
{
    Put(EndOfLineCode);
    Put(EndOfLineCode);
    if (held_) Put({0, std::uint8_t(8 - held_)});
    writer_.Flush();
}

} // namespace QV::Filters
