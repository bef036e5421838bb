// The widths of simple and of composite fonts.
#pragma once

#include "base/Guards.h"
#include "fonts/Font.h"
#include "fonts/FontTables.h"

namespace QV::PDF {

// The constructor of CCompositeGlyphMetrics keeps a pointer to one, so the bare name is enough
// here.
class CCompositeFontEncoding;

class CGlyphMetrics : public IGlyphMetrics {
public:
    double GetDescentRatio() const override { return descent_ratio_; }

protected:
    explicit CGlyphMetrics(CFont& font);

private:
    double descent_ratio_ = 0;
};

class CSimpleGlyphMetrics final : public CGlyphMetrics {
public:
    explicit CSimpleGlyphMetrics(CFont& font);

    bool IsVertical() const override { return false; }
    // Codes above 255 answer 0 and so never index the array.
    double GetWidth(std::uint32_t code) const override { return code < 256 ? widths_[code] : 0; }
    double GetAverageWidth() const override;
    qv_point GetVerticalMetrics(std::uint32_t) const override { return {}; }

private:
    void UseDefaults(CFont& font);
    void UseStandardWidths(CFont& font, const FontTables::StandardFontMetrics& standard, double missing);
    void ReadWidths(const IDictionary& font);

    // Has no initializer, so the constructor has to fill all 256 entries before GetWidth may read
    // one.
    std::array<double, 256> widths_;
};

class CCompositeGlyphMetrics final : public CGlyphMetrics {
public:
    explicit CCompositeGlyphMetrics(CFont& font);

    bool IsVertical() const override { return is_vertical_; }
    // Takes a character code, while GetWidthOfCID takes a CID; the two may be different numbers
    // for the same character.
    double GetWidth(std::uint32_t code) const override;
    double GetAverageWidth() const override;
    qv_point GetVerticalMetrics(std::uint32_t code) const override;

    double GetDefaultWidth() const { return default_width_; }
    /// Of vertical fonts, too.
    double GetWidthOfCID(std::uint16_t cid) const { return widths_.Get(cid, default_width_); }

private:
    /// Values by CID; what isn't set answers the default.
    class CValues {
    public:
        void Set(std::uint16_t cid, double value);
        double Get(std::uint16_t cid, double otherwise) const;
        /// Nothing is set from here on.
        std::size_t GetSize() const { return values_.size(); }

    private:
        std::vector<double> values_;
    };

    void ReadWidths(const IArray& list);
    void ReadVerticalWidths(const IArray& list);

    /// Never null.
    const CCompositeFontEncoding* encoding_;
    bool is_vertical_;
    // This and the next two are in em: the defaults that PDF gives for DW and DW2, 1000, 880 and
    // -1000, divided by 1000. The advance is negative because vertical text runs downwards.
    double default_width_ = 1;
    double default_origin_ = 0.88;
    double default_advance_ = -1;
    CValues widths_;
    CValues advances_;
    CValues origins_x_, origins_y_;
    CStepBudget budget_;
    // An empty optional can be told from an average of 0, and mutable lets a const method fill it
    // in.
    mutable std::optional<double> average_width_;
};

} // namespace QV::PDF
