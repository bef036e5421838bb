// Brushes, pens and shapes of markup as those of editable objects.
#pragma once

#include "content/objects/BaseObject.h"
#include "content/paint/Brushes.h"
#include "content/paint/Path.h"
#include "content/paint/Pen.h"
#include "system/drawing/Geometry.h"
#include "xps/convert/KnownVisuals.h"
#include "xps/convert/PackageParts.h"
#include "xps/markup/Brushes.h"
#include "xps/markup/Pens.h"

#include <functional>

namespace QV::XPS {

/// What the objects of one page share, with those in its brushes.
struct SObjectReading {
    CPackageParts& parts;
    std::uint32_t options;

    CKnownVisuals<ISmartPtr<Content::CRichContent>> visuals{};
};

/// Gives a content that something on a page shows its objects, as soon as it is made.
class CVisualBrushProvider final : public Content::CRCProvider {
public:
    using Fill = std::function<void(Content::CRichContent&)>;

    static ISmartPtr<Content::CRichContent> Create(SObjectReading& reading, const qv_rect& box, const Fill& fill);
    using CRCProvider::CRCProvider;

    void ConvertContent(Content::IRichContentEx& content) override;

private:
    /// None once the content is made: markup doesn't last as long as this.
    Fill fill_;
};

/// The matrices lead from the painted element to the content, where brushes lie.
class CPaintToObjects {
public:
    CPaintToObjects(SObjectReading& reading, const CResourceStack& scope, Content::CRichContent& target)
        : reading_(reading),
          scope_(scope),
          target_(target)
    {}

    /// `bounds`, in the element's units, is all that is painted. Null for a brush that shows nothing.
    Content::CBaseBrush* MakeBrush(const SBrush& brush, double opacity, const qv_matrix& matrix, const qv_rect& bounds);
    Content::CRichPen& MakePen(const SPen& pen);
    /// What a visual brush shows, in its own units; null for what shows itself.
    ISmartPtr<Content::CRichContent> GetVisual(const SBrush& brush);

private:
    Content::CBaseBrush& MakeSolid(const SColor& color);
    Content::CBaseBrush* MakeGradient(const SBrush& brush, const qv_matrix& matrix, const qv_rect& bounds);
    Content::CBaseBrush* MakeImage(const SBrush& brush, const qv_matrix& matrix);
    Content::CBaseBrush* MakePattern(const SBrush& brush, const qv_matrix& matrix);

    SObjectReading& reading_;
    const CResourceStack& scope_;
    Content::CRichContent& target_;
};

/// Which figures of a shape a path gets.
enum class Figures { All, Filled };
Content::CPath& MakePath(Content::CRichContent& target, const Drawing::Geometry& geometry, const qv_matrix& matrix = {},
                         Figures figures = Figures::All);

} // namespace QV::XPS
