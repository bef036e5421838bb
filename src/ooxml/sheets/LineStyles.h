// Rows and columns that look alike as a whole: their fills and borders show where a sheet has no cell.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace QV::OOXML::Excel {

class CLineStyles {
public:
    /// Up to, but not with `end`.
    void SetColumns(std::uint32_t first, std::uint32_t end, std::uint32_t style)
    {
        if (columns_.size() < end) columns_.resize(end);
        for (std::uint32_t column = first; column < end; ++column) columns_[column] = style;
    }
    void SetRow(std::uint32_t row, std::uint32_t style) { rows_.insert_or_assign(row, style); }

    bool IsEmpty() const { return rows_.empty() && columns_.empty(); }
    /// That of the row, else of the column; nothing where neither says one.
    std::optional<std::uint32_t> Find(std::uint32_t column, std::uint32_t row) const
    {
        if (const auto found = rows_.find(row); found != rows_.end()) return found->second;
        return column < columns_.size() ? columns_[column] : std::nullopt;
    }

private:
    std::vector<std::optional<std::uint32_t>> columns_;
    std::map<std::uint32_t, std::uint32_t> rows_;
};

} // namespace QV::OOXML::Excel
