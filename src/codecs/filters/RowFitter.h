// Pictures inside PDF files have a size of their own, but readers count on the size that the file states.
#pragma once

#include "codecs/FilterWriter.h"

#include <vector>

namespace QV::Filters {

/// Cuts decoded rows to the stated size, or fills them up.
class CRowFitter {
public:
    struct Size {
        std::uint64_t width = 0;
        std::uint64_t height = 0;
    };
    /// Sides of `wanted` that are 0 stay as they are in the picture.
    CRowFitter(IStream& output, COutputBudget& budget, Size picture, Size wanted, std::uint32_t bits_per_pixel,
               std::uint8_t filling = 0)
        : output_(output),
          budget_(budget),
          writer_(output, budget),
          filling_(filling),
          row_size_((picture.width * bits_per_pixel + 7) / 8),
          wanted_row_size_(((wanted.width ? wanted.width : picture.width) * bits_per_pixel + 7) / 8),
          rows_left_(wanted.height ? wanted.height : picture.height)
    {
        // An impossible size fails here, before its rows are made one by one.
        const std::uint64_t size = MultiplySizes(wanted_row_size_, rows_left_, Error::InvalidFormat);
        if (size > budget.GetLeft()) ThrowError(Error::InvalidFormat);
        // Growing by and by would cost more than decoding.
        output.SetSize(output.GetPosition() + size);
        std::uint32_t room = 0;
        std::uint8_t* memory = output.GetDirectBuffer(room, output.GetPosition());
        if (memory && room >= size && row_size_ == wanted_row_size_) direct_ = memory;
    }
    ~CRowFitter()
    {
        // A decoder failed: what it did not write is not there.
        if (rows_left_) output_.SetSize(output_.GetPosition() + direct_size_);
    }
    CRowFitter(const CRowFitter&) = delete;
    CRowFitter& operator=(const CRowFitter&) = delete;

    /// No further row is wanted.
    bool IsFull() const { return rows_left_ == 0; }
    /// Where to decode the next row to: its own place when the output has it in memory, else `buffer`. Hand the answer
    /// to `WriteRow`.
    std::uint8_t* GetRoom(std::uint8_t* buffer) const { return direct_ && !IsFull() ? direct_ + direct_size_ : buffer; }
    void WriteRow(const std::uint8_t* row)
    {
        if (IsFull()) return;
        --rows_left_;
        if (direct_) {
            if (row != direct_ + direct_size_) std::memcpy(direct_ + direct_size_, row, row_size_);
            direct_size_ += row_size_;
            return;
        }
        const std::uint64_t size = std::min(row_size_, wanted_row_size_);
        writer_.Write(row, size);
        writer_.Repeat(filling_, wanted_row_size_ - size);
    }
    void Finish()
    {
        budget_.Take(direct_size_);
        output_.Seek(direct_size_, SeekOrigin::Forward);
        direct_size_ = 0;
        writer_.Repeat(filling_, wanted_row_size_ * rows_left_);
        rows_left_ = 0;
        writer_.Flush();
    }

private:
    IStream& output_;
    COutputBudget& budget_;
    CFilterWriter writer_;
    std::uint8_t filling_;
    std::uint64_t row_size_;
    std::uint64_t wanted_row_size_;
    std::uint64_t rows_left_;
    /// The output's memory, and how much of it has been written without moving the position.
    std::uint8_t* direct_ = nullptr;
    std::uint64_t direct_size_ = 0;
};

} // namespace QV::Filters
