// What stands in a line.
#pragma once

#include "content/text/MeasuredText.h"
#include "html/flow/Anchor.h"
#include "html/flow/ContentFragment.h"
#include "html/flow/Picture.h"
#include "html/flow/PlacedObject.h"
#include "html/style/Style.h"

#include <memory>

namespace QV::XHTML {

/// Lengths of paragraphs that lines share until all of it is on pages.
using MeasuredTextPtr = std::shared_ptr<const Content::CMeasuredText>;

class CXHTMLItem : public CBoxObject {
public:
    CXHTMLItem(const StylePtr& style, const AnchorPtr& anchor) : style_(style), anchor_(anchor) {}

    IStyle* GetStyle() const override { return style_.Get(); }
    const StylePtr& GetStylePtr() const { return style_; }
    const AnchorPtr& GetAnchor() const { return anchor_; }
    bool IsFloating() const { return style_->GetFloat() != FloatSide::None; }
    /// What of its height stands above the baseline.
    virtual double GetBaseline() const { return GetRect().height; }

private:
    StylePtr style_;
    AnchorPtr anchor_;
};

/// A part of a paragraph in one style, or the edge of an inline element.
class CXHTMLTextItem final : public CXHTMLItem {
public:
    struct Part {
        MeasuredTextPtr text;
        std::uint32_t first = 0, end = 0;
        /// Blanks, which grow in lines that fill their room; those of markers don't.
        std::uint32_t gaps = 0;
        /// The gaps are those between all letters.
        bool is_rule = false;
        /// Without the insets.
        double width = 0;
        double leading = 0, trailing = 0;
        /// `FragmentFlag`
        std::uint32_t flags = 0;

        double GetFullWidth() const { return leading + width + trailing; }
        bool IsEmpty() const { return first == end; }
    };

    CXHTMLTextItem(const Part& part, const StylePtr& style, const AnchorPtr& anchor)
        : CXHTMLItem(style, anchor),
          part_(part)
    {}

    ObjectType GetObjectType() const override { return ObjectType::Text; }
    const Part& GetPart() const { return part_; }
    /// Without moving what follows.
    void MoveLeft(double distance)
    {
        part_.leading -= distance;
        part_.trailing += distance;
    }

private:
    Part part_;
};

class CXHTMLImageItem final : public CXHTMLItem {
public:
    /// The size is that of the box, with margins and borders.
    CXHTMLImageItem(const ImagePtr& image, const StylePtr& style, const AnchorPtr& anchor, const qv_size& size)
        : CXHTMLItem(style, anchor),
          image_(image)
    {
        SetRect({0, 0, size});
    }

    ObjectType GetObjectType() const override { return ObjectType::Image; }
    double GetBaseline() const override { return GetRect().height * (1 - image_->GetDepthShare()); }
    const CXHTMLImage& GetImage() const { return *image_; }

private:
    ImagePtr image_;
};

/// A horizontal rule.
class CHRItem final : public CXHTMLItem {
public:
    explicit CHRItem(const StylePtr& style) : CXHTMLItem(style, nullptr) {}
    ObjectType GetObjectType() const override { return ObjectType::Rule; }
};

/// A region with a flow of its own, or a table.
class CContextItem final : public CXHTMLItem {
public:
    CContextItem(const PlacedObjectPtr& object, const StylePtr& style, const AnchorPtr& anchor, const qv_size& size)
        : CXHTMLItem(style, anchor),
          object_(object)
    {
        SetRect({0, 0, size});
    }

    ObjectType GetObjectType() const override { return object_->GetObjectType(); }
    double GetBaseline() const override { return object_->GetBaseline(); }
    CPlacedObject& GetObject() const { return *object_; }

private:
    PlacedObjectPtr object_;
};

} // namespace QV::XHTML
