// Makes a form of an SVG drawing.
#pragma once

#include "import/vector/Limits.h"
#include "import/vector/svg/Outlines.h"
#include "import/vector/svg/Surface.h"
#include "import/vector/svg/Vertices.h"
#include "pdf/content/xoforms/FormPatterns.h"
#include "platform/documents/ConversionBudget.h"

#include <functional>
#include <map>
#include <set>
#include <unordered_map>

namespace QV {
class ILoadProvider;
}

namespace QV::SVG {
struct SPlacedText;
}

namespace QV::PDF {

/// What an element gets from the place where it is drawn.
struct SElementContext {
    CSurface& surface;
    /// Of the nearest drawing around it: percentages refer to it.
    qv_size viewport;
    /// Of all groups around it: each element is painted by itself, not the group as one.
    double opacity = 1;
    /// That of its parent.
    SVG::StylePtr style;

    Content::CPDFGraphics& GetGraphics() const { return *surface; }
};

/// What all imports into one document have in common.
struct SDrawingImports final : CBaseMemObject {
    /// Drawings show others as pictures, perhaps themselves.
    std::uint32_t depth = 0;
    /// Digests of those that come from files and are being read.
    std::vector<std::string> files;
    /// Of pixels, by digests of their files: a hundred drawings may have one logo. Null for what isn't one.
    std::unordered_map<std::string, ISmartPtr<IXOImage>> pictures;
};

/// What the caller of an import says.
struct SImportOptions {
    /// Units of the drawing in an inch.
    double resolution = 72;
    /// For drawings without a size of their own, and what percentages refer to.
    qv_size size;
    std::uint32_t image_options = 0;
    ILoadProvider* loader = nullptr;
};

/// Serves one import. Each element becomes operators at once; what refers to others follows them while it is drawn.
class CSVGImporter {
public:
    /// Takes its steps from `budget`, which has more by then for each element. Code 0x4005 for a root that is no SVG.
    CSVGImporter(IDOMService& document, XML::Node& root, const SImportOptions& options, SConversionBudget& budget);

    ISmartPtr<IXOForm> Import();

private:
    using Draw = std::function<void(const SElementContext& context)>;
    /// How a nested drawing lies in its place; texts from "use" come first.
    struct SGivenSize {
        std::string width, height;
    };
    /// An element while it is drawn. What leads back to itself is not drawn again, and neither is what lies too deep.
    class CEntry {
    public:
        CEntry(CSVGImporter& importer, const XML::Node& element) : importer_(importer), element_(element)
        {
            // Circles and towers of references lead deep, drawings that mean them don't.
            importer_.budget_.drawing.Take(1 + importer_.entered_.GetCount() / 10);
            is_new_ = importer_.entered_.GetCount() < SVG::Limits::DrawingDepth && importer_.entered_.Enter(&element_);
        }
        ~CEntry()
        {
            if (is_new_) importer_.entered_.Leave(&element_);
        }
        CEntry(const CEntry&) = delete;
        CEntry& operator=(const CEntry&) = delete;
        explicit operator bool() const { return is_new_; }

    private:
        CSVGImporter& importer_;
        const XML::Node& element_;
        bool is_new_;
    };

    SVG::SLengths GetLengths(const SElementContext& context, const SVG::CStyle& style) const
    {
        return {options_.resolution, context.viewport, style.GetFontSize()};
    }

    /// Before an outline is written.
    void TakePoints(const Drawing::Geometry& outline)
    {
        budget_.drawing.Take(outline.GetPath().points.size() / SVG::Limits::PointsOfElement);
    }

    /// Of the whole drawing; nothing for one that doesn't say it.
    std::optional<qv_size> FindSize(const SVG::CStyle& style, const std::optional<qv_rect>& view_box) const;

    // Structure.cpp

    void DrawElement(XML::Node& element, const SElementContext& context);
    void DrawChildren(XML::Node& element, const SElementContext& context);
    void DrawGroup(XML::Node& element, const SElementContext& context);
    void DrawSwitch(XML::Node& element, const SElementContext& context);
    void DrawUse(XML::Node& element, const SElementContext& context);
    void DrawNestedSvg(XML::Node& element, const SElementContext& context) { DrawSvg(element, context, {}); }
    void DrawSvg(XML::Node& element, const SElementContext& context, const SGivenSize& given);
    /// The content in a place that begins at (0, 0). Without a size it stands as it is.
    void DrawViewBox(XML::Node& element, const SElementContext& context, const std::optional<qv_size>& size,
                     const SVG::StylePtr& style);
    /// What has a transformation, a clip, a mask and opacity, but paints nothing itself. Some are moved by x and y.
    void DrawGrouped(XML::Node& element, const SElementContext& context, const Draw& draw, bool has_place = false);

    // Shapes.cpp

    void DrawShape(XML::Node& element, const SElementContext& context, const SVG::SShape& shape);

    // Paint.cpp

    /// How the next path is to be painted: colours, patterns, lines and opacity are set.
    struct SPainting {
        Graphics::PathEnd mode = Graphics::PathEnd::Discard;
        bool is_even_odd = false;
        /// PDF paints both at once with the line on top, and without the area below it. Otherwise this comes second.
        Graphics::PathEnd second = Graphics::PathEnd::Discard;
    };
    /// `box` is that of the shape without its stroke.
    SPainting ApplyPaint(const SElementContext& context, const SVG::CStyle& style, const qv_rect& box,
                         bool is_filled = true);
    struct SShapeBox {
        /// Without the stroke: gradients and patterns may count from it.
        qv_rect shape;
        /// All that is painted.
        qv_rect painted;
    };
    struct SPaint {
        std::string text;
        /// What "currentColor" means in it.
        SVG::SColor color = {};
        auto operator<=>(const SPaint&) const = default;
    };
    /// For areas and for lines.
    using Paints = std::array<SPaint, 2>;
    /// While it lives, "context-fill" and "context-stroke" mean the paints of this style.
    class CContextPaints {
    public:
        CContextPaints(CSVGImporter& importer, const SVG::CStyle& style)
            : importer_(importer),
              outer_(std::exchange(importer.context_paints_,
                                   Paints{importer.FindPaint(style, false), importer.FindPaint(style, true)}))
        {}
        ~CContextPaints() { importer_.context_paints_ = std::move(outer_); }
        CContextPaints(const CContextPaints&) = delete;
        CContextPaints& operator=(const CContextPaints&) = delete;

    private:
        CSVGImporter& importer_;
        Paints outer_;
    };
    SPaint FindPaint(const SVG::CStyle& style, bool stroking);
    /// Answers how opaque the paint is; 0 when there is none.
    double SetPaint(const SElementContext& context, const SVG::CStyle& style, const SShapeBox& box, bool stroking);
    void SetPen(const SElementContext& context, const SVG::CStyle& style);

    // Gradients.cpp

    // Both answer how opaque the paint is, and nothing when it can't be used here.

    std::optional<double> ApplyGradient(XML::Node& element, const SElementContext& context, const SShapeBox& box,
                                        bool stroking);
    std::optional<double> ApplyPattern(XML::Node& element, const SElementContext& context, const SShapeBox& box,
                                       bool stroking);
    struct SGradient {
        /// The element with the stops.
        const XML::Node* source;
        GradientStops stops;
        /// "repeat", "reflect" or nothing.
        std::string spread = {};
        /// Two points, or two circles.
        std::vector<double> coords = {};
        /// How often it runs.
        double end = 1;

        /// Lets it run as often as its place shows, which is in its own units. False when the periods are too narrow to
        /// be told apart.
        bool Repeat(const qv_rect& place);
        /// Drops colours that would only show before or behind it, where its place ends sooner: viewers draw a line.
        void DropHiddenEnds(const qv_rect& place);
    };
    const SGradientFunctions& GetGradientFunctions(const SGradient& gradient);
    /// At least one; if there are more, from 0 to 1.
    const GradientStops& GetGradientStops(XML::Node& gradient);
    GradientStops CollectGradientStops(XML::Node& gradient);

    // Markers.cpp

    void DrawMarkers(const std::vector<SVG::SVertex>& vertices, const SElementContext& context,
                     const SVG::CStyle& style);
    /// What a marker shows, and the way from its units to the place where it points along the x axis.
    struct SMarker {
        IStreamObject* form = nullptr;
        qv_rect painted;
        qv_matrix matrix;
        bool is_scaled = true;
        /// Along the line; otherwise always by this angle.
        bool is_auto = false, is_reversed_at_start = false;
        double angle = 0;
    };
    /// Made once for all lines that show it so opaque. Its percentages refer to their viewport.
    SMarker GetMarker(XML::Node& element, double opacity, const qv_size& viewport);
    SMarker MakeMarker(XML::Node& element, double opacity, const qv_size& around);

    // Texts.cpp

    void DrawText(XML::Node& element, const SElementContext& context);
    /// `box` is that of the whole text.
    void PaintTexts(std::span<const SVG::SPlacedText> texts, const SElementContext& context, const qv_rect& box);
    void PaintText(const SVG::SPlacedText& text, const SElementContext& context, Graphics::PathEnd mode);
    /// The lines around the letters.
    void StrokeTexts(std::span<const SVG::SPlacedText> texts, const SElementContext& context);
    /// Null for a text without letters.
    Drawing::GeometryPtr OutlineText(XML::Node& element, const SVG::StylePtr& style, const SVG::SLengths& lengths);
    /// Puts the letters that were written into the document.
    void FinishFonts();

    // Images.cpp

    struct SPicture {
        /// Null when it can't be had.
        IStreamObject* object = nullptr;
        /// As it lies in the drawing, and the way there.
        qv_rect box;
        qv_matrix matrix;
    };
    void DrawImage(XML::Node& element, const SElementContext& context);
    SPicture LoadPicture(const std::string& address, const qv_size& size);
    /// Null for a file that isn't made of pixels.
    ISmartPtr<IXOImage> LoadPixels(const StreamPtr& file);

    // Clipping.cpp

    /// Whether what a clip leaves depends on how large the thing is that it clips.
    bool NeedsBox(XML::Node* clip);
    /// Draws what is to be clipped and masked as `style` says. Groups have no box before they are drawn.
    void ApplyClipAndMask(const SElementContext& context, const SVG::CStyle& style, const std::optional<qv_rect>& box,
                          const Draw& draw);

    /// False when nothing is left to be seen.
    bool Clip(const SElementContext& context, const SVG::CStyle& style, const qv_rect& box);
    /// What a style leaves to be seen of something with this box, in its units. Null when it clips nothing.
    Drawing::GeometryPtr BuildClipPath(const SVG::CStyle& style, const qv_size& viewport, const qv_rect& box);
    /// What all shapes of a clip cover, in its own units; made once.
    Drawing::GeometryPtr BuildClipShapes(XML::Node& clip, const qv_size& viewport);
    /// `is_used` when it is shown in the place of another child: it can't send on, then.
    Drawing::GeometryPtr BuildClipChild(XML::Node& child, const qv_size& viewport, const SVG::StylePtr& parent,
                                        bool is_used = false);
    /// Whether a filter makes light of how opaque the mask is. It is the only one that matters here: many programs
    /// write all their masks so, and what they mask would vanish without it.
    bool IsAlphaMask(const XML::Node& mask);
    /// Null when it hides everything.
    IDictionary* MakeMask(XML::Node& element, const SElementContext& context, const qv_rect& box);
    /// The element that "url(#id)" names, if it is one of these.
    XML::Node* FindReferred(std::string_view reference, std::u16string_view name);

    IDOMService& document_;
    XML::Node& root_;
    SImportOptions options_;
    SVG::CTree tree_;
    /// Of the elements that are being drawn.
    CVisitedSet<const XML::Node*> entered_;
    SConversionBudget& budget_;
    /// Those that show paints of their lines are kept for each of these; others have none there.
    std::map<std::tuple<const XML::Node*, double, double, double, Paints>, SMarker> markers_;
    /// Outside of markers and "use" they are the usual ones.
    Paints context_paints_{SPaint{"black"}, SPaint{"none"}};
    bool uses_context_paints_ = false;
    /// Those that were left out since they are being made themselves.
    std::set<const XML::Node*> missing_markers_;
    /// By their address, and the size that percentages in a drawing refer to.
    std::map<std::tuple<std::string, double, double>, SPicture> pictures_;
    std::unordered_map<const XML::Node*, GradientStops> stops_;
    /// By the element with the stops, how many these are, the spread, and how often it runs.
    std::map<std::tuple<const XML::Node*, std::size_t, std::string, double>, SGradientFunctions> gradient_functions_;
    /// By the element and the viewport that its lengths refer to.
    std::map<std::tuple<const XML::Node*, double, double>, Drawing::GeometryPtr> clips_;
    /// By the element, the tile, the units of its content and its place on the surface.
    std::map<std::tuple<const XML::Node*, std::array<double, 12>>, IStreamObject*> tiles_;
    bool lacks_pictures_ = false;
    std::map<IFontEx*, ISmartPtr<IFontEx>> fonts_;
};

/// From the units of a view box to those of the place where it is shown.
qv_matrix ViewBoxToMatrix(const qv_rect& place, const qv_rect& view_box, const SVG::SAspectRatio& ratio);
/// Where "x" and "y" move an element.
qv_matrix ReadPlace(const XML::Node& element, const SVG::SLengths& lengths);
/// From shares of a box to the units in which it stands.
inline qv_matrix BoxToMatrix(const qv_rect& box)
{
    return {box.width, 0, 0, box.height, box.x, box.y};
}

} // namespace QV::PDF
