// Clips and masks.
#include "graphics/shapes/PathHelper.h"
#include "import/vector/svg/Importer.h"
#include "system/drawing/PolygonClipper.h"

namespace QV::PDF {

using Drawing::FillRule;
using Drawing::GeometryPtr;
using Drawing::PolygonClipper;
using SVG::Axis;

namespace {

/// Collects the figures of a shape as polygons.
class CPolygonSink final : public Drawing::LineSink {
public:
    void BeginFigure(const qv_point& start, bool) override { polygons.push_back({start}); }
    // Needs a figure that has begun, since it extends the last polygon.
    void AddLine(const qv_point& end) override { polygons.back().push_back(end); }
    // Nothing to do for open figures either: a polygon joins its last point to its first, as
    // filling an area does.
    void EndFigure(bool) override {}

    std::vector<Drawing::Polygon> polygons;
};

/// Shapes of one clip, in its units. How fine they are cut follows from its size.
class CClipShapes {
public:
    /// `steps` pays for crossings of their outlines.
    explicit CClipShapes(CStepBudget& steps) : steps_(steps) {}

    // The largest side of any shape sets the precision for all of them, so every shape has to be
    // added before the first is cut.
    void Add(const GeometryPtr& shape)
    {
        const qv_rect box = shape->GetBounds();
        size_ = std::max({size_, box.width, box.height});
        shapes_.push_back(shape);
    }

    /// What any of them covers.
    GeometryPtr Unite() const
    {
        // A single shape keeps its curves and its own fill rule and costs no steps.
        if (shapes_.size() == 1) return shapes_.front();
        // One after the other first: where they run in different directions they would cancel out.
        PolygonClipper all(GetScale());
        for (const GeometryPtr& shape : shapes_)
            for (const Drawing::Polygon& polygon : Combine(*shape, nullptr)) all.AddSubject(polygon);
        // Each shape has been resolved by its own rule before, so NonZero fits here for all.
        // Without any shape the result is an empty geometry and not null: BuildClipPath transforms
        // it unchecked, and Clip reads it as nothing left to see.
        return MakeShape(all.Execute(PolygonClipper::Operation::Union, PolygonClipper::Rule::NonZero,
                                     PolygonClipper::Rule::NonZero, &steps_)
                             .areas);
    }

    /// What the one shape has in common with another one.
    static GeometryPtr Intersect(const GeometryPtr& shape, const Drawing::Geometry& other, CStepBudget& steps)
    {
        // Only the first shape sets the precision. The other may be far larger, but what lies
        // outside the first is cut away anyway.
        CClipShapes shapes(steps);
        shapes.Add(shape);
        return MakeShape(shapes.Combine(*shape, &other));
    }

private:
    // Brings the longest side to 1e7 units of the clipper: a size of 200 gives a scale of 50000.
    // Shapes without any extent get 1 instead of a division by zero.
    double GetScale() const { return size_ > 0 ? 1e7 / size_ : 1; }

    static PolygonClipper::Rule GetRule(const Drawing::Geometry& shape)
    {
        return shape.GetFillRule() == FillRule::EvenOdd ? PolygonClipper::Rule::EvenOdd : PolygonClipper::Rule::NonZero;
    }

    std::vector<Drawing::Polygon> GetPolygons(const Drawing::Geometry& shape) const
    {
        CPolygonSink sink;
        // Curves may deviate by a thousandth of the size, 0.2 for a size of 200.
        Drawing::Flatten(shape, {}, size_ / 1000, sink);
        // A member of a local object isn't moved by itself on return; without this the polygons
        // would be copied.
        return std::move(sink.polygons);
    }

    /// The shape by its own rule, cut by another one if there is any.
    std::vector<Drawing::Polygon> Combine(const Drawing::Geometry& shape, const Drawing::Geometry* other) const
    {
        PolygonClipper clipper(GetScale());
        for (Drawing::Polygon& polygon : GetPolygons(shape)) clipper.AddSubject(std::move(polygon));
        // A union of the shape with nothing else resolves its crossings and its own fill rule into
        // plain areas, which Unite can then mix with others.
        if (!other)
            return clipper
                .Execute(PolygonClipper::Operation::Union, GetRule(shape), PolygonClipper::Rule::NonZero, &steps_)
                .areas;
        for (Drawing::Polygon& polygon : GetPolygons(*other)) clipper.AddClip(std::move(polygon));
        return clipper.Execute(PolygonClipper::Operation::Intersection, GetRule(shape), GetRule(*other), &steps_).areas;
    }

    static GeometryPtr MakeShape(const std::vector<Drawing::Polygon>& polygons)
    {
        // Every polygon needs at least one point, since its front is read unchecked.
        Drawing::GeometryBuilder builder;
        for (const Drawing::Polygon& polygon : polygons) {
            builder.MoveTo(polygon.front().x, polygon.front().y);
            for (std::size_t index = 1; index < polygon.size(); ++index)
                builder.LineTo(polygon[index].x, polygon[index].y);
            builder.Close();
        }
        return builder.Finish();
    }

    // Not owned, and has to outlive this object. Being a reference, it can be charged from const
    // methods too.
    CStepBudget& steps_;
    std::vector<GeometryPtr> shapes_;
    // The longest side of the bounds so far. Both the scale and the flattening depend on it.
    double size_ = 0;
};

// `usually` is the answer for a missing attribute: box units for maskUnits, but not for
// clipPathUnits or maskContentUnits.
bool IsInBoxUnits(const XML::Node& element, std::u16string_view attribute, bool usually = false)
{
    return SVG::IsInBoxUnits(SVG::GetAttribute(element, attribute), usually);
}

} // namespace

// Null also for an element of another name, so that callers may take the result for what they
// asked for.
XML::Node* CSVGImporter::FindReferred(std::string_view reference, std::u16string_view name)
{
    XML::Node* element = tree_.ResolveUrlReference(reference);
    return element && element->GetLocalName() == name ? element : nullptr;
}

// The outline of one child in the units of the clip, or null if it adds nothing. A use hands over
// to its target once: with is_used set, a use found there isn't followed further, which also ends
// circles of them.
GeometryPtr CSVGImporter::BuildClipChild(XML::Node& child, const qv_size& viewport, const SVG::StylePtr& parent,
                                         bool is_used)
{
    const SVG::StylePtr style = tree_.MakeElementStyle(parent, child);
    if (!style->IsDisplayed()) return nullptr;
    const SVG::SLengths lengths{options_.resolution, viewport, style->GetFontSize()};
    qv_matrix matrix = SVG::ReadTransformAttribute(child);
    const std::u16string_view name = child.GetLocalName();
    const SVG::SShape* shape = SVG::FindShape(name);
    GeometryPtr outline;
    if (name == u"use" && !is_used) {
        XML::Node* target = tree_.FindTarget(child);
        if (target) outline = BuildClipChild(*target, viewport, style, true);
        // The place of the use applies first and its transform to the result. Visibility is asked
        // of the target, which may override what it inherits from the use.
        matrix = ReadPlace(child, lengths) * matrix;
    } else if (style->IsVisible()) {
        if (shape && shape->is_filled)
            outline = shape->build(child, lengths);
        else if (name == u"text")
            outline = OutlineText(child, style, lengths);
        // Clips follow clip-rule here, whatever rule the shape came with.
        if (outline) outline = outline->WithRule(style->IsClipEvenOdd() ? FillRule::EvenOdd : FillRule::NonZero);
    }
    if (!outline) return nullptr;
    // The child's own clip is applied before its transform, because that clip and the bounds it
    // may refer to are in the units of the child.
    if (const GeometryPtr clip = BuildClipPath(*style, viewport, outline->GetBounds()))
        outline = CClipShapes::Intersect(outline, *clip, budget_.drawing);
    return outline->Transformed(matrix);
}

// The union of the children without the transform and box of the clip, which BuildClipPath applies
// for each use. That way one result serves shapes of any size; only the viewport is in the key,
// since percentages depend on it.
GeometryPtr CSVGImporter::BuildClipShapes(XML::Node& clip, const qv_size& viewport)
{
    const std::tuple key(&clip, viewport.width, viewport.height);
    if (const auto known = clips_.find(key); known != clips_.end()) return known->second;
    const SVG::StylePtr style = tree_.GetStyle(clip);
    CClipShapes shapes(budget_.drawing);
    for (XML::Node* child = SVG::GetFirstSvgChild(clip); child; child = SVG::GetNextSvgSibling(*child)) {
        // Children that add nothing are paid for as well.
        budget_.drawing.Take();
        if (const GeometryPtr shape = BuildClipChild(*child, viewport, style)) shapes.Add(shape);
    }
    return clips_[key] = shapes.Unite();
}

// Null means that nothing is clipped, an empty geometry that nothing remains visible. The box only
// matters for clips in box units, here and in the clips of the clip itself.
GeometryPtr CSVGImporter::BuildClipPath(const SVG::CStyle& style, const qv_size& viewport, const qv_rect& box)
{
    XML::Node* element = FindReferred(style.GetClipPath(), u"clipPath");
    if (!element) return nullptr;
    // Has to live until the method returns, so that it spans the nested calls for the children and
    // the outer clip.
    const CEntry entry(*this, *element);
    if (!entry) return nullptr;
    qv_matrix matrix = SVG::ReadTransformAttribute(*element);
    // The content is first brought into the box; the transform of the clip then works on the
    // result.
    if (IsInBoxUnits(*element, u"clipPathUnits")) matrix = BoxToMatrix(box) * matrix;
    GeometryPtr clip = BuildClipShapes(*element, viewport)->Transformed(matrix);
    // A clip may be clipped itself. The outer one applies to the finished shape, so it comes after
    // the transform.
    if (const GeometryPtr outer = BuildClipPath(*tree_.GetStyle(*element), viewport, box))
        clip = CClipShapes::Intersect(clip, *outer, budget_.drawing);
    return clip;
}

// Detects masks that turn their content white by a filter and keep its opacity. Their luminosity
// equals the alpha of the content, so MakeMask can use that directly. Only the first child and the
// first step of its filter are looked at, and the numbers have to match exactly.
bool CSVGImporter::IsAlphaMask(const XML::Node& mask)
{
    const XML::Node* content = SVG::GetFirstSvgChild(mask);
    if (!content) return false;
    const XML::Node* filter = FindReferred(SVG::GetAttribute(*content, u"filter").value_or(""), u"filter");
    const XML::Node* step = filter ? SVG::GetFirstSvgChild(*filter) : nullptr;
    if (!step || step->GetLocalName() != u"feColorMatrix") return false;
    // Each group of five makes one of red, green, blue and alpha from these four and a constant:
    // the colours become 1, alpha stays.
    const std::vector<double> white_where_opaque{0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 1, 0};
    return SVG::ParseNumberList(SVG::GetAttribute(*step, u"values").value_or("")) == white_where_opaque;
}

// Null if the region has no area, upon which ApplyClipAndMask draws nothing at all.
IDictionary* CSVGImporter::MakeMask(XML::Node& element, const SElementContext& context, const qv_rect& box)
{
    const SVG::StylePtr style = tree_.GetStyle(element);
    const bool in_box = IsInBoxUnits(element, u"maskUnits", true);
    // In box units the viewport is 1 by 1, so that percentages and plain numbers both become
    // shares of the box. For a box at 50 that is 200 wide, the usual -10% and 120% give a region
    // from 30 that is 240 wide.
    const SVG::SLengths lengths{options_.resolution, in_box ? qv_size(1, 1) : context.viewport, style->GetFontSize()};
    const auto read = [&](std::u16string_view name, Axis axis, const char* usual) {
        // The usual value is read and dereferenced even if the attribute is there, so it has to be
        // a valid length.
        return lengths.Find(element, name, axis).value_or(*lengths.Read(usual, axis));
    };
    qv_rect region(read(u"x", Axis::X, "-10%"), read(u"y", Axis::Y, "-10%"), read(u"width", Axis::X, "120%"),
                   read(u"height", Axis::Y, "120%"));
    // Written as a negation so that NaN ends here too.
    if (!(region.width > 0 && region.height > 0)) return nullptr;
    if (in_box) region.Transform(BoxToMatrix(box));
    CSurface surface(document_);
    SElementContext inner{surface, context.viewport, 1, style};
    if (IsInBoxUnits(element, u"maskContentUnits")) {
        surface->ConcatTransform(BoxToMatrix(box));
        inner.viewport = {1, 1};
    }
    ApplyClipAndMask(inner, *style, box, [&](const SElementContext& content) { DrawChildren(element, content); });
    return &MakeMaskOfForm(*surface.FinishIn(region),
                           style->IsAlphaMask() || IsAlphaMask(element) ? "Alpha" : "Luminosity");
}

// False only if the clip leaves nothing, so that the caller can skip drawing. Otherwise the clip
// is in force for what is drawn on these graphics afterwards, and has to be set before it.
bool CSVGImporter::Clip(const SElementContext& context, const SVG::CStyle& style, const qv_rect& box)
{
    const GeometryPtr clip = BuildClipPath(style, context.viewport, box);
    if (!clip) return true;
    if (clip->IsEmpty()) return false;
    TakePoints(*clip);
    ReplayGeometry(*clip, {}, context.GetGraphics());
    context.GetGraphics().EndPath(Graphics::PathEnd::ClipAndDiscard);
    return true;
}

// Follows the clips of clips like BuildClipPath, up to a fixed depth so that circles end. Clips on
// the children don't matter, since these take the bounds of their own outlines.
bool CSVGImporter::NeedsBox(XML::Node* clip)
{
    for (std::uint32_t depth = 0; clip && depth < SVG::Limits::DrawingDepth; ++depth) {
        if (IsInBoxUnits(*clip, u"clipPathUnits")) return true;
        clip = FindReferred(tree_.GetStyle(*clip)->GetClipPath(), u"clipPath");
    }
    return false;
}

void CSVGImporter::ApplyClipAndMask(const SElementContext& context, const SVG::CStyle& style,
                                    const std::optional<qv_rect>& known_box, const Draw& draw)
{
    XML::Node* mask = FindReferred(style.GetMask(), u"mask");
    XML::Node* clip = FindReferred(style.GetClipPath(), u"clipPath");
    // PDF has one mask at a time, so what is masked gets a surface on which its parts may have their own.
    const bool needs_surface = mask || (!known_box && NeedsBox(clip));
    if (!needs_surface) {
        // No clip in the chain uses the box here, so an empty one will do if it isn't known.
        if (Clip(context, style, known_box.value_or(qv_rect()))) draw(context);
        return;
    }
    CSurface surface(document_);
    // Drawn first, because the box may only be known afterwards. The opacity is 1 here, as that of
    // the context is applied to the finished form below; otherwise it would count twice.
    draw({surface, context.viewport, 1, context.style});
    if (!surface.GetBox() || !surface.GetPaintedBox()) return;
    const qv_rect box = known_box.value_or(*surface.GetBox());
    if (!Clip(context, style, box)) return;
    IDictionary* soft_mask = nullptr;
    if (mask) {
        const CEntry entry(*this, *mask);
        // Without an entry the content is drawn unmasked, but a mask without a region hides it.
        if (entry && !(soft_mask = MakeMask(*mask, context, box))) return;
    }
    const ISmartPtr<IXOFormEx>& form = surface.FinishIn(*surface.GetPaintedBox());
    // As a group, the parts are composed among themselves before opacity and mask apply. Otherwise
    // overlapping parts would show through each other.
    MakeFormGroup(form->GetStream());
    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SetOpacity(float(context.opacity), float(context.opacity), soft_mask);
    graphics.DrawXObject(form->GetStream());
    // The surface around it didn't see the single parts, so it is told their extent.
    context.surface.AddBoxes(surface);
}

} // namespace QV::PDF
