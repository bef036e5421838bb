// One line of a paragraph.
#pragma once

#include "html/flow/LineItems.h"

namespace QV::XHTML {

class CXHTMLLine final : public CBoxObject {
public:
    /// `offset`: how far floats push it away from the left edge of its block. `width` is what they leave.
    CXHTMLLine(double offset, double width) : offset_(offset), available_(width) {}

    ObjectType GetObjectType() const override { return ObjectType::Line; }

    /// The edge of an inline element, or an anchor, takes no height.
    void AddText(const ISmartPtr<CXHTMLTextItem>& text);
    /// Pictures, regions and tables. What floats stands at the side and takes room there.
    void AddObject(const ISmartPtr<CXHTMLItem>& item);
    void AddRule(const StylePtr& style, double containing_width);

    /// Nothing but what floats.
    bool IsEmpty() const { return !has_content_; }
    bool HasItems() const { return !items_.empty(); }
    double GetOffset() const { return offset_; }
    double GetAvailableWidth() const { return available_; }
    double GetUsedWidth() const { return is_squeezed_ ? std::min(used_, available_) : used_; }
    double GetFloatWidth() const;
    double GetFloatHeight() const;
    double GetBaseline() const { return std::max(text_above_, above_); }
    /// Of a line with nothing but floats the height of these.
    double GetHeight() const;
    void SetMinHeight(double height) { least_height_ = std::max(least_height_, height); }
    /// It ended because it was full, so that it can be justified.
    void MarkWrapped() { is_wrapped_ = true; }
    /// Its first words may run the other way than `block` does, without turning it round.
    void KeepDirectionOf(const StylePtr& block) { block_style_ = block; }
    /// Its blanks give way to the rest.
    void MarkSqueezed() { is_squeezed_ = true; }
    /// What floats at the right moves along.
    void LimitWidth(double width);

    /// Nothing but the marker of a list item, which belongs in front of the next line.
    bool IsMarkerLine() const;
    void Prepend(CXHTMLLine& marker);
    /// Markers that take no room stay where they are when their line goes into a block further right.
    void MoveMarkers(double distance);

    /// Puts it where its rectangle is, moved by `origin`, or as much of it as fits.
    PlaceState Render(Content::CRichCollection& target, const qv_point& origin, SPageArea& page);

private:
    friend class CLineRenderer;

    bool MustWait(double top, const SPageArea& page) const;
    /// It tells where the line begins. There have to be items.
    const IStyle& GetLeadingStyle() const;

    std::vector<ISmartPtr<CXHTMLItem>> items_;
    StylePtr block_style_;
    double offset_;
    double available_;
    double used_ = 0;
    // Around the baseline: what the text takes, and what stands in it.
    double text_above_ = 0, text_height_ = 0;
    double above_ = 0, below_ = 0;
    double least_height_ = 0;
    /// Of the highest font.
    double text_ascent_ = 0;
    bool is_wrapped_ = false;
    bool is_squeezed_ = false;
    bool has_content_ = false;
};

using LinePtr = ISmartPtr<CXHTMLLine>;

} // namespace QV::XHTML
