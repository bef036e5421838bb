// Text in lines, with any number of fonts, scripts and directions.
#pragma once

#include "base/FontChoice.h"
#include "system/text/Analysis.h"
#include "system/text/GlyphRun.h"

#include <cmath>
#include <optional>
#include <string>

namespace QV::Text {

/// What one face shows, up to this unit.
struct FaceStretch {
    std::uint32_t end = 0;
    FacePtr face;
};

/// How far the letters of a font reach above and below the baseline, in em.
struct FontExtent {
    double ascent = 0;
    double descent = 0;
};

/// Where layouts get their fonts: the one look-up of the system, which stands further down, or the fonts of a document.
class FaceSource : public IRefObject {
public:
    /// Another family when this one is missing; null only where there is no font at all.
    virtual FacePtr GetFace(const SFontChoice& wanted) = 0;
    /// The same for the units from `first` to `end` of a text: the wanted face for all that it has, others for the
    /// rest.
    virtual std::vector<FaceStretch> GetFaces(std::u16string_view text, std::span<const Boundary> boundaries,
                                              std::uint32_t first, std::uint32_t end, const SFontChoice& wanted) = 0;
    virtual FontExtent GetExtent(const SFontChoice& wanted, const Face& face);
    /// For a document whose own font shows the text: its letters may be wider than those of the face that stands for
    /// it. The glyphs belong to the units up to `end`.
    virtual void FitAdvances(const SFontChoice& /*wanted*/, const Face&, std::u16string_view /*text*/,
                             std::uint32_t /*end*/, std::span<ShapedGlyph>)
    {}
};

enum class Alignment : std::uint8_t { Leading, Center, Trailing };
enum class VerticalAlignment : std::uint8_t { Top, Center, Bottom };

struct LineSpacing {
    double height = 0;
    /// From the top of the line.
    double baseline = 0;
};

/// Each character stands in the middle of a cell of its own.
struct Comb {
    double cell = 0;
    /// From one cell to the next.
    double pitch = 0;
};

struct Format {
    SFontChoice font;
    /// Takes the place of `font` where it has the characters.
    FacePtr face;
    double size = 12;
    Alignment alignment = Alignment::Leading;
    VerticalAlignment vertical_alignment = VerticalAlignment::Top;
    bool is_right_to_left = false;
    bool wraps = true;
    /// Lines that are too long end in "…".
    bool has_ellipsis = false;
    /// The same for all lines, instead of that of their fonts.
    std::optional<LineSpacing> line_spacing{};
    std::optional<Comb> comb{};
    /// Text of forms and notes: letters of European scripts are never joined, since a document has a code for each, and
    /// a tab is as wide as four blanks.
    bool is_for_documents = false;
};

struct Paragraph {
    /// With its line break.
    std::uint32_t end = 0;
    Alignment alignment = Alignment::Leading;
    bool is_right_to_left = false;

    bool operator==(const Paragraph&) const = default;
};

/// What a part of the text has differently. What isn't set stays as it is.
struct StyleChange {
    std::optional<SFontChoice> font{};
    std::optional<double> size{};
    std::optional<bool> underline{};
    std::optional<bool> strikethrough{};
    /// Behind each character.
    std::optional<double> letter_spacing{};
    /// Above the baseline.
    std::optional<double> rise{};
    /// From the baseline before it to that of its own line, where the greatest one counts. 0 is what the font wants.
    std::optional<double> line_height{};
    /// Handed back when the text is drawn; a null pointer takes it away.
    std::optional<ISmartPtr<IRefObject>> effect{};
};

struct StyledRange {
    std::uint32_t first = 0;
    std::uint32_t end = 0;
    StyleChange change;
};

/// Gets what `Layout::Draw` has to show, from left to right and from top to bottom.
class LayoutSink {
public:
    virtual void DrawRun(const qv_point& origin, const GlyphRun& run, IRefObject* effect) = 0;
    /// Underlines and strike-throughs.
    virtual void DrawLine(const qv_rect& line, IRefObject* effect) = 0;

protected:
    ~LayoutSink() = default;
};

/// A part of a layout from top to bottom, in its own space.
struct Stretch {
    double top = -INFINITY;
    double bottom = INFINITY;
};

struct LayoutResult;

/// Positions count UTF-16 units; lengths are those of the format. Nothing is laid out before the first question.
class Layout final : public CRefCounter<IRefObject> {
public:
    Layout(std::u16string text, Format format, double width, double height, ISmartPtr<FaceSource> faces);
    ~Layout() override;

    const std::u16string& GetText() const { return text_; }
    /// The last call wins.
    void SetStyle(std::uint32_t first, std::uint32_t end, const StyleChange& change);
    /// In their order, instead of what the format says for all.
    void SetParagraphs(std::vector<Paragraph> paragraphs);
    void SetSize(double width, double height);
    void SetLineSpacing(const std::optional<LineSpacing>& spacing);

    struct Metrics {
        /// Of the widest line, without the blanks at its end and with them.
        double width = 0;
        double full_width = 0;
        double height = 0;
        /// An empty text has one; so has what follows a line break at the end.
        std::uint32_t line_count = 0;
    };
    Metrics GetMetrics();

    struct Line {
        std::uint32_t first = 0;
        /// All its units, of these blanks at the end (with the line break), and those of the line break.
        std::uint32_t length = 0;
        std::uint32_t trailing_length = 0;
        std::uint32_t break_length = 0;
        double top = 0;
        double height = 0;
        /// From the top of the line.
        double baseline = 0;
        /// How far the letters may reach above and below the baseline.
        FontExtent extent;
        bool is_right_to_left = false;
        /// Left end and width of what is shown, without blanks at the end.
        double x = 0;
        double width = 0;
    };
    const std::vector<Line>& GetLines();
    /// The line that holds a position, or that lies at a height: the first or the last one for what is outside.
    std::uint32_t FindLine(std::uint32_t position);
    std::uint32_t FindLineAt(double y);

    /// A character as readers see it, where carets stop. Behind the last one it has no width.
    struct Cell {
        qv_rect box;
        std::uint32_t bidi_level = 0;
        std::uint32_t first = 0;
        std::uint32_t length = 0;
    };
    struct Hit {
        Cell cell;
        /// On the half where reading goes on.
        bool is_trailing = false;
        /// On the text, not only beside it.
        bool is_inside = false;
    };
    Hit HitTestPoint(const qv_point& point);
    Cell HitTestPosition(std::uint32_t position);
    /// Those of a line in the order of reading, without its line break.
    std::vector<Cell> GetCells(std::uint32_t line);

    // What lies outside of the stretch costs nothing.

    /// One for each line and direction.
    std::vector<qv_rect> GetRangeRectangles(std::uint32_t first, std::uint32_t end, const Stretch& stretch = {});
    /// `origin` is the top left corner.
    void Draw(LayoutSink& sink, const qv_point& origin, const Stretch& stretch = {});

private:
    const LayoutResult& GetResult();

    std::u16string text_;
    Format format_;
    double width_, height_;
    ISmartPtr<FaceSource> faces_;
    std::vector<StyledRange> changes_;
    std::vector<Paragraph> paragraphs_;
    std::unique_ptr<const LayoutResult> result_;
};

void DrawLayout(Drawing::Target& target, const qv_point& origin, Layout& layout, const Drawing::Brush& brush);

} // namespace QV::Text
