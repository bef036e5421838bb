// The lines of a text: where each character stands, what underlines it, and where lines that are too wide may end.
#pragma once

#include "content/paint/Path.h"
#include "content/text/TextWalk.h"

namespace QV::Content {

/// What carets and hit tests stop at, in the text's own space.
struct RCLineItem {
    std::u16string text;
    qv_rect rect;
    /// Of its first unit in the whole text.
    std::uint32_t index = 0;
    bool is_right_to_left = false;
};

/// Line feeds are items, too. What ends a line without one is an item without text.
struct RCLine {
    /// Units of the whole text.
    std::uint32_t first = 0;
    std::uint32_t count = 0;
    std::vector<RCLineItem> items;
};

/// A unit by itself; the first one of a character, or of a ligature, has all of its advance.
struct RCCharRecord {
    char16_t character = 0;
    double advance = 0;
    /// Above and below the baseline.
    double ascent = 0;
    double descent = 0;
};

struct RCWrapLine {
    std::uint32_t first = 0;
    /// With the line feed at its end, without blanks at which it was broken.
    std::uint32_t count = 0;
    /// Without blanks at its end.
    double width = 0;
    bool is_after_line_feed = false;
    double ascent = 0;
    double descent = 0;
};

class RCLineBuilder final : private ITextReceiver {
public:
    /// `is_y_up`: see `CRichText::IsYUp`. `quads` gets a quadrilateral for each unit: upper left, upper right, lower
    /// left, lower right. Both may be null.
    RCLineBuilder(const CRichContent& content, bool is_y_up, const TextBody& body, qv_quad_list* quads = nullptr,
                  std::vector<RCLine>* lines = nullptr);
    /// A body without a text object, as that of a new one in `content`.
    RCLineBuilder(const CRichContent& content, const TextBody& body);

    /// Without `finish` the end of the last line takes no room.
    void Layout(bool finish);
    /// Of all that `Layout` has placed.
    const qv_rect& GetBounds() const { return bounds_; }
    /// Adds lines along the units from `first` up to `end`.
    void LayoutDecorations(std::uint32_t first, std::uint32_t end, bool underline, CPath& path);

    /// One record for each unit. What moves runs about doesn't count.
    std::vector<RCCharRecord> MeasureAll();
    /// Lines end at line feeds, and where text may end them before it is as wide as `width`. Gaps within a line count
    /// for the letters before them.
    std::vector<RCWrapLine> WrapLines(double width);

private:
    struct Decoration {
        CPath* path = nullptr;
        std::uint32_t first = 0, end = 0;
        /// In em above the baseline.
        double height = 0;
        bool is_pending = false;
        bool is_right_to_left = false;
        qv_point from, to;
    };

    void BeginRun(const TextRun& run, const qv_matrix& end) override;
    void AddCluster(const TextRun& run, const TextCluster& cluster, const Text::FacePtr& face) override;
    void BreakLine(const TextRun& run, const TextCluster& cluster) override;

    void AddBounds(const TextCluster& cluster);
    void AddItem(const TextCluster& cluster, const qv_rect& cell, std::uint32_t first, std::uint32_t end);
    void AddMarker(const TextCluster& cluster, std::u16string_view text);
    void Decorate(const TextCluster& cluster);
    void FlushDecoration();
    RCLine& GetLine(std::uint32_t position);
    bool BeginsCharacter(std::uint32_t position);

    const TextBody& body_;
    const std::u16string text_;
    qv_quad_list* quads_;
    std::vector<RCLine>* lines_;
    std::vector<RCCharRecord>* records_ = nullptr;
    CTextWalk walk_;
    qv_rect bounds_;
    bool has_bounds_ = false;
    bool is_in_line_ = false;
    Decoration decoration_;
    /// Asked for when some character needs it.
    std::vector<Text::Boundary> boundaries_;
};

/// The lines that records break into; see `RCLineBuilder::WrapLines`.
std::vector<RCWrapLine> BreakLines(double width, const std::vector<RCCharRecord>& records);

} // namespace QV::Content
