// What a text element says: one text, how each stretch of it looks, and where letters are told to stand.
#pragma once

#include "import/vector/svg/Lengths.h"
#include "system/drawing/Geometry.h"

namespace QV::SVG {

/// Letters of one look.
struct STextSpan {
    std::uint32_t first = 0, end = 0;
    StylePtr style;
    /// Of the elements around it, up to the whole text, but not its own.
    double opacity = 1;
    /// Upwards, in units of the drawing.
    double rise = 0;
    /// An index into the lines on which text runs; -1 for none.
    std::int32_t path = -1;
};

struct STextPath {
    std::shared_ptr<const CLineWalk> line;
    /// Where the text begins; with `is_share` as a share of the line's length.
    double offset = 0;
    bool is_share = false;
};

/// What a letter is told. It moves all that follow, too.
struct STextPlace {
    std::optional<double> x, y;
    double dx = 0, dy = 0;
    /// In degrees.
    double rotation = 0;
    /// Something stands here: the letter doesn't just follow the one before.
    bool IsPlaced() const { return x || y || dx != 0 || dy != 0; }
};

/// Blanks count over all elements together: where one ends with a blank, the next one's are left out.
class CTextSource {
public:
    CTextSource(CTree& tree, XML::Node& element, const StylePtr& style, const SLengths& lengths);

    const std::u16string& GetText() const { return text_; }
    const std::vector<STextSpan>& GetSpans() const { return spans_; }
    const std::vector<STextPath>& GetPaths() const { return paths_; }
    /// One for each unit of the text.
    const std::vector<STextPlace>& GetPlaces() const { return places_; }

private:
    /// Lists of an element, for the letters from `first` on.
    struct SLists {
        std::uint32_t first, end;
        std::vector<double> x, y, dx, dy, rotations;
    };

    /// Its letters will come next.
    void OpenLists(const XML::Node& element, const STextSpan& look);
    void ReadElement(XML::Node& element, const STextSpan& look);
    void ReadChild(XML::Node& child, const STextSpan& look);
    void AddText(std::u16string_view text, bool keeps_blanks, const STextSpan& look);
    void AddTextPath(XML::Node& element, STextSpan look);
    void RemoveLastBlank();
    void PlaceLetters();

    CTree& tree_;
    SLengths lengths_;
    std::u16string text_;
    std::vector<STextSpan> spans_;
    std::vector<STextPath> paths_;
    std::vector<SLists> lists_;
    std::vector<STextPlace> places_;
    /// Another blank would only be kept where all are.
    bool ends_with_blank_ = true;
    /// The last blank goes when the end follows.
    bool has_loose_end_ = false;
};

} // namespace QV::SVG
