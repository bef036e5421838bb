// Brushes, pens and further settings of page content, for the objects that are painted with them.
#pragma once

#include "content/objects/ExtState.h"
#include "content/paint/Brushes.h"
#include "content/paint/Pen.h"
#include "pdf/content/operators/GraphicsState.h"

#include <map>

namespace QV::Content {

/// Objects share brush and pen as long as the content doesn't change them.
class CPaintReader {
public:
    CPaintReader(CRichContent& target, PDF::IDOMService& service) : target_(target), service_(service) {}

    /// Null for a pattern that can't be painted.
    CBaseBrush* GetBrush(const PDF::Content::GraphicsState& state, bool stroking);
    CRichPen* GetPen(const PDF::Content::StrokeState& stroke);
    /// For an axial or radial shading that covers an area by itself. Null for all others.
    CBaseBrush* GetShadingBrush(PDF::IDictionary& shading, const PDF::Content::GraphicsState& state);

    /// What `previous` becomes by a graphics state dictionary. Null when nothing is left that the state of PDF content
    /// doesn't begin with; in forms that isn't known.
    const CRichExtState* Apply(PDF::IDictionary& settings, const CRichExtState* previous);

private:
    struct Last {
        PDF::Content::ColorState color;
        PDF::RenderingIntent intent;
        float alpha;
        CBaseBrush* brush = nullptr;
        bool is_known = false;
    };

    CBaseBrush* MakeBrush(const PDF::Content::ColorState& color, PDF::RenderingIntent intent, float alpha);
    CSolidBrush& MakeSolidBrush(const PDF::Content::ColorState& color, PDF::RenderingIntent intent);
    CBaseBrush* MakePatternBrush(const PDF::Content::ColorState& color, PDF::RenderingIntent intent);
    CBaseBrush* MakeTilingBrush(PDF::IDictionary& pattern, const PDF::Content::ColorState& color,
                                PDF::RenderingIntent intent);
    PDF::IDictionary& ResolveSpace(PDF::IDictionary& shading) const;
    CBaseBrush& MakeGradientBrush(PDF::IDictionary& given, PDF::IDictionary* pattern, PDF::RenderingIntent intent);

    CRichContent& target_;
    PDF::IDOMService& service_;
    Last last_[2];
    CRichPen* pen_ = nullptr;
    PDF::Content::StrokeState stroke_;
    /// Those that bring their own colours.
    std::map<std::pair<PDF::IDictionary*, float>, CBaseBrush*> patterns_;
    /// Drawings fill areas stripe by stripe with one shading.
    std::map<PDF::IDictionary*, CColorStops*> stops_;
    std::map<std::pair<PDF::IDictionary*, const CRichExtState*>, const CRichExtState*> settings_;
};

} // namespace QV::Content
