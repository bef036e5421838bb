// Writes what a page shows as markup: shapes, letters and pictures, each within its clips.
#pragma once

#include "system/drawing/Geometry.h"
#include "system/drawing/Stroke.h"
#include "xps/pages/Page.h"

#include <set>

namespace QV::XPS {

/// Alpha first, each 0 to 1.
struct SMarkupColor {
    float alpha = 1;
    float rgb[3] = {};
    bool operator==(const SMarkupColor&) const = default;
};

/// One letter of a font part.
struct SMarkupGlyph {
    const std::string& font;
    std::uint16_t index;
    std::u16string_view text;
    /// In em.
    double advance;
    /// From em space, y up, to the page.
    qv_matrix matrix;
    SMarkupColor color;
    bool is_bold = false;
};

/// All shapes lie on the page, whose y axis points down.
class CPageMarkup {
public:
    explicit CPageMarkup(CPage& page);
    ~CPageMarkup() { EndText(); }
    CPageMarkup(const CPageMarkup&) = delete;
    CPageMarkup& operator=(const CPageMarkup&) = delete;

    // Clips last until the state is restored that was saved before them.
    void SaveState() { clips_.push_back(clips_.back()); }
    void RestoreState();
    void ResetState() { clips_.assign(1, {}); }
    void Clip(const Drawing::GeometryPtr& shape);
    /// What clips leave of the page.
    qv_rect GetVisibleArea() const;

    void Fill(const Drawing::Geometry& shape, const SMarkupColor& color);
    /// `matrix` leads from the space of the pen to the page.
    void Stroke(const Drawing::Geometry& shape, const qv_matrix& matrix, double width,
                const Drawing::StrokeStyle& style, const SMarkupColor& color);
    /// Letters that follow each other on a line become one element.
    void AddGlyph(const SMarkupGlyph& glyph);
    /// `matrix` leads from the unit square, with y up. Nothing shows outside of `shape`, where one is given.
    void AddImage(const std::string& part_name, const qv_matrix& matrix, double opacity,
                  const Drawing::Geometry* shape = nullptr);

private:
    /// Clips lie in each other, and those of many states share the outer ones.
    struct SClip {
        std::shared_ptr<const SClip> outer;
        Drawing::GeometryPtr shape;
        qv_rect bounds;
        std::size_t depth = 1;
    };
    using ClipPtr = std::shared_ptr<const SClip>;
    /// Letters that wait for the next one.
    struct SText {
        std::string font;
        qv_matrix matrix;
        SMarkupColor color;
        bool is_bold = false;
        ClipPtr clip;
        std::u16string text, indices;
        /// Of the last letter, in em from the first one.
        double last_origin = 0, last_advance = 0;
        std::u16string last_index;
    };

    /// Null where clips leave nothing.
    XML::Node* AddElement(std::u16string_view name, const ClipPtr& clip);
    void EndText();
    void NeedPart(const std::string& part_name);

    CPage& page_;
    ISmartPtr<OPC::XmlPart> part_;
    XML::Node& root_;
    std::vector<ClipPtr> clips_{nullptr};
    /// Canvases that stand open, from the outermost clip on.
    std::vector<std::pair<ClipPtr, XML::Node*>> open_;
    std::optional<SText> text_;
    std::set<std::string> needed_parts_;
};

} // namespace QV::XPS
