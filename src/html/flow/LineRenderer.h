// Makes objects of a page from one line.
#pragma once

#include "content/objects/RichText.h"
#include "html/flow/Decoration.h"
#include "html/flow/Line.h"

namespace QV::XHTML {

class CLineRenderer {
public:
    CLineRenderer(CXHTMLLine& line, Content::CRichCollection& target, const qv_point& origin, SPageArea& page);

    void Render();

private:
    /// Letters of an item in the line's text object.
    struct Stretch {
        const CXHTMLTextItem* item;
        std::uint32_t first, end;
        bool is_behind_gap;
    };

    std::uint32_t CountGaps() const;
    double GetX();
    /// Places in a line count from where it is read from. The left edge on the page of what is `width` wide there.
    double GetLeft(double x, double width) const { return is_right_to_left_ ? start_ + end_ - x - width : x; }
    /// From the top of the line to that of something in it.
    double GetTop(const CXHTMLItem& item) const;
    double GetItemWidth(const CXHTMLItem& item) const;

    void RenderText(CXHTMLTextItem& item);
    void AddLetters(const CXHTMLTextItem& item);
    void AddArea(const CXHTMLTextItem& item);
    void Decorate(bool underline);
    void DecorateStretch(std::uint32_t first, std::uint32_t end, const IStyle& style, bool underline);
    void RenderImage(CXHTMLImageItem& item);
    void RenderRule(const CHRItem& item);
    void RenderObject(CContextItem& item);

    CXHTMLLine& line_;
    Content::CRichCollection& target_;
    SPageArea& page_;
    /// Of the line, with its height.
    qv_rect place_;
    /// For each blank of a line that fills its room.
    double word_spacing_ = 0;
    /// Where the next item begins.
    double x_ = 0;
    bool is_right_to_left_ = false;
    /// Of what doesn't float.
    double start_ = 0, end_ = 0;

    /// Made for the first letter.
    Content::CRichText* text_ = nullptr;
    double text_end_ = 0;
    std::vector<Stretch> stretches_;
    std::vector<CDecorBox> boxes_;
    const std::uint32_t index_;
};

} // namespace QV::XHTML
