// The parts of a composite TrueType glyph.
#pragma once

#include "base/FontData.h"
#include "base/Matrix.h"

namespace QV {

/// Walks the parts in a glyph's data; a simple glyph has none.
class CComponentReader {
public:
    explicit CComponentReader(const CFontData& glyph) : data_(glyph), has_more_(glyph.GetSigned16(0) < 0) {}

    /// False behind the last one, and where the data end.
    bool Next()
    {
        if (!has_more_ || !data_.Has(next_, 6)) return false;
        start_ = next_;
        const std::uint16_t flags = data_.Get16(start_);
        gives_metrics_ = flags & GivesMetrics;
        next_ += 4;
        ReadOffset(flags & WordArguments);
        ReadScale(flags);
        has_more_ = flags & MoreComponents;
        return true;
    }

    std::uint16_t GetGlyph() const { return data_.Get16(start_ + 2); }
    /// Where the glyph's number stands in the data.
    std::size_t GetGlyphOffset() const { return start_ + 2; }
    /// The whole glyph stands as this part does alone.
    bool GivesMetricsToAll() const { return gives_metrics_; }
    /// In the font's units.
    const qv_matrix& GetMatrix() const { return matrix_; }

private:
    enum Flag : std::uint16_t {
        WordArguments = 1,
        OneScale = 8,
        MoreComponents = 0x20,
        TwoScales = 0x40,
        FullMatrix = 0x80,
        GivesMetrics = 0x200
    };

    void ReadOffset(bool has_words)
    {
        matrix_ = {};
        matrix_.e = has_words ? data_.GetSigned16(next_) : std::int8_t(data_.Get8(next_));
        matrix_.f = has_words ? data_.GetSigned16(next_ + 2) : std::int8_t(data_.Get8(next_ + 1));
        next_ += has_words ? 4 : 2;
    }
    void ReadScale(std::uint16_t flags)
    {
        if (flags & OneScale) {
            matrix_.a = matrix_.d = ReadFraction();
        } else if (flags & TwoScales) {
            matrix_.a = ReadFraction();
            matrix_.d = ReadFraction();
        } else if (flags & FullMatrix) {
            matrix_.a = ReadFraction();
            matrix_.b = ReadFraction();
            matrix_.c = ReadFraction();
            matrix_.d = ReadFraction();
        }
    }
    double ReadFraction()
    {
        next_ += 2;
        return data_.GetSigned16(next_ - 2) / 16384.0;
    }

    CFontData data_;
    std::size_t start_ = 0;
    /// Behind the glyph's header.
    std::size_t next_ = 10;
    bool has_more_;
    bool gives_metrics_ = false;
    qv_matrix matrix_;
};

} // namespace QV
