// One page on many sheets.
#pragma once

#include "composed/sheets/BaseProvider.h"
#include "platform/graphics/ColorValue.h"

namespace QV::Layout {

class CPosterProvider final : public CProvider<IPosterProvider> {
public:
    explicit CPosterProvider(CLayoutDocument& document) : CProvider(document, ProviderType::Poster) {}

    void SetPage(std::uint32_t page, double scale, Alignment horizontal, Alignment vertical) override;
    void SetPagePadding(const SMargins& padding) override { padding_ = padding; }
    void SetSheet(const qv_size& size, const SMargins& margins, bool rotates) override;
    void SetGlueZone(double width, const CColorValue& color, bool crops) override;
    void SetGlueLine(double width, const CColorValue& color, std::uint32_t style) override;
    void SetCutLine(double width, const CColorValue& color, std::uint32_t style) override;
    void SetNumLabel(double height, const CColorValue& color, std::u16string_view family, std::uint32_t weight,
                     bool italic, std::uint32_t stretch) override;
    void VisitSettings(CSettings& settings) override;
    std::uint32_t GetColumnCount() override;
    std::uint32_t GetRowCount() override;

private:
    struct Line {
        double width = 0;
        CColorValue color;
        /// Kept for the host: all lines are drawn solid.
        std::uint32_t style = 1;
    };
    struct Label {
        double height = 1;
        CColorValue color;
        std::u16string family;
        std::uint32_t weight = 0;
        bool is_italic = false;
        std::uint32_t stretch = 0;
    };
    /// The tiles along one side of the poster.
    struct Axis {
        double poster = 0, printable = 0, glue = 0;
        std::uint32_t count = 1;
        /// Free space before the first tile and behind the last one.
        double before = 0, after = 0;
    };
    struct Tiling {
        qv_size sheet;
        qv_point corner;
        Axis x, y;
    };
    /// A part of the poster along one side.
    struct Part {
        /// On the sheet, and from the poster's start.
        double start = 0, source = 0;
        double length = 0;
        /// Behind it, for the neighbour; 0 where there is none.
        double glue = 0;
    };
    static Axis Divide(double poster, double printable, double glue);
    static std::vector<Part> GetParts(const Axis& axis, double corner, bool crops);
    Tiling GetTiling(const CSourcePages& source) const;
    Sheets MakeSheets(const CSourcePages& source) override;
    DecoPtr DrawMarks(const Part& x, const Part& y) const;

    std::uint32_t page_ = 0;
    double scale_ = 1;
    Alignment horizontal_ = Alignment::Start, vertical_ = Alignment::Start;
    SMargins padding_;
    qv_size size_ = UsualSheet;
    SMargins margins_;
    bool rotates_ = true;
    double glue_width_ = 0;
    CColorValue glue_color_;
    bool crops_ = true;
    Line glue_line_, cut_line_;
    Label label_;
};

} // namespace QV::Layout
