// Takes whole kinds of content out of pages.
#pragma once

#include "base/Geometry.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/Containers.h"

#include <unordered_set>

namespace QV::PDF::Content {

namespace ContentKind {
/// The first rectangle that is filled, or the first picture, if it covers most of the page.
constexpr std::uint32_t Background = 0x1;
constexpr std::uint32_t BackgroundImage = 0x2;
/// Filled rectangles below all text and pictures, and pictures below all text and drawings.
constexpr std::uint32_t LowestFills = 0x4;
constexpr std::uint32_t LowestImages = 0x8;
constexpr std::uint32_t Fills = 0x10;
constexpr std::uint32_t Strokes = 0x20;
constexpr std::uint32_t Images = 0x40;
constexpr std::uint32_t Text = 0x80;
/// As scanners put it under their pictures.
constexpr std::uint32_t InvisibleText = 0x100;
/// No content, but what it could be drawn with and isn't.
constexpr std::uint32_t UnusedFonts = 0x200;
constexpr std::uint32_t UnusedObjects = 0x400;
/// Everything outside of the visible box. Only pages know this one, the eraser here leaves it alone.
constexpr std::uint32_t Outside = 0x1000;

constexpr std::uint32_t Everything = Fills | Strokes | Images | Text;
} // namespace ContentKind

/// For one page with its forms, which are changed themselves, wherever else they are shown. What is "first" or "below"
/// follows from the order in which all of it is painted. Patterns and the appearances of annotations stay as they are.
class CKindEraser {
public:
    CKindEraser(std::uint32_t kinds, const qv_rect& page_box);

    /// False when the content, and that of all its forms, is as it was. Forms are written at once, the content itself
    /// is left to the caller. `owner` has the resources, or borrows those given; `matrix` leads to the page.
    bool RemoveContent(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources,
                       const qv_matrix& matrix = {});

    // For those who go through content.

    bool HasKind(std::uint32_t kinds) const { return kinds_ & kinds; }
    bool RemoveFromForm(IStreamObject& form, IDictionary* resources, const qv_matrix& matrix);
    /// These note what was painted and answer whether it goes. `shape` is in the space of the page.
    bool TakesFill(const qv_quad& shape, bool is_rectangle);
    bool TakesStroke();
    bool TakesImage(const qv_quad& shape);
    bool TakesText(bool is_invisible);

private:
    bool CoversPage(const qv_quad& shape) const;

    std::uint32_t kinds_;
    qv_rect page_box_;
    bool has_text_ = false;
    bool has_images_ = false;
    bool has_paths_ = false;
    std::unordered_set<const IObject*> forms_;
};

} // namespace QV::PDF::Content
