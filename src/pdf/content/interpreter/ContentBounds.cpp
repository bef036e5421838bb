/*
 * Walks a content stream and unites the boxes of what it paints, each cut to the clip box then in
 * force. The walker drives the analyzer through callbacks: paths, glyphs, images, shadings and
 * forms turn into rectangles that end in `Paint`, which drops hidden ones and adds the rest to
 * `painted_`. Clips, layers and nesting depth are shared state that paired begin and end calls
 * must keep in balance. The search for blending is the same walk with one more filter, and it
 * starts only if the resources hold something that can blend.
 */
#include "pdf/content/interpreter/ContentBounds.h"

#include "pdf/content/interpreter/GlyphOutlines.h"
#include "pdf/content/interpreter/PathReceiver.h"
#include "pdf/content/interpreter/StrokePen.h"
#include "pdf/content/operators/ResourceWalker.h"
#include "pdf/core/LayerUse.h"
#include "pdf/core/objects/ValueConversions.h"
#include "system/drawing/Shapes.h"

#include <unordered_map>

namespace QV::PDF::Content {

namespace {

/// For `FindBlending`, beside those that callers know.
constexpr std::uint32_t OnlyBlending = 0x100;

bool HasSoftMask(const IDictionary& image)
{
    return image.Get("SMask") || image.GetNumber("SMaskInData", 0) != 0;
}

class CContentAnalyzer final : public CPathReceiver<IContentReceiver> {
public:
    CContentAnalyzer(IDOMService& service, const qv_rect& box, std::uint32_t flags)
        : walker_(*this, service),
          service_(service),
          box_(box),
          flags_(flags),
          outlines_(service.GetCache<CGlyphOutlines>())
    {
        // What lies beside the page must not stretch the box around what shows.
        if (!(flags & BoundsFlag::EnterForms)) clips_.back() = box;
    }

    // Good for one run: `painted_` and the nesting counters are not reset. The walker needs
    // `Begin` before `Run`.
    std::optional<qv_rect> Run(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources)
    {
        walker_.Begin(content, resources, &owner);
        walker_.Run();
        if (painted_.IsEmpty()) return std::nullopt;
        return painted_;
    }
    // Meaningful only after `Run`; 0 when nothing was painted.
    std::uint32_t GetLastOperator() const { return last_operator_; }

private:
    const qv_matrix& GetMatrix() const { return walker_.GetState().matrix; }

    // The copy on top lets `Clip` narrow its box in place, and dropping it brings back the outer
    // one.
    void SaveState() override { clips_.push_back(clips_.back()); }
    void RestoreState() override { clips_.pop_back(); }
    // Takes the path out of `path_` first, so that the next one starts empty even on an early
    // return. Painting comes before clipping because a path's own clip applies only to what
    // follows it.
    void PaintPath(const PathPaint& paint) override
    {
        const Drawing::GeometryPtr path = std::exchange(path_, {}).Finish();
        if (path->IsEmpty()) return;
        const GraphicsState& state = walker_.GetState();
        const bool is_stroked = paint.stroke && CanPaint(state.stroke_color);
        if (is_stroked || (paint.fill && CanPaint(state.fill_color))) PaintShape(*path, is_stroked);
        if (paint.clip) Clip(path->GetBounds(GetMatrix()));
    }

    // Glyphs that are content are measured as such.
    void ShowGlyph(const ShownGlyph& glyph) override
    {
        const TextState& text = walker_.GetState().text;
        if (glyph.font.GetFontType() == FontType::Type3) return;
        const GlyphOutline known = outlines_.Get(glyph.font, glyph.code, glyph.width);
        Drawing::GeometryPtr outline = known.geometry;
        // Without a program its line tells how high it is.
        if (!outline) outline = Drawing::Geometry::CreateRectangle(LineShape(glyph.font).GetCell(glyph.width));
        if (outline->IsEmpty()) return;
        outline = outline->Transformed(GetOutlineMatrix(glyph, known.leans));
        if (text.IsFilled() || text.IsStroked()) PaintShape(*outline, text.IsStroked());
        if (text.IsClip()) text_clip_.UnionNonEmpty(outline->GetBounds(GetMatrix()));
    }
    bool WantsGlyphContent() const override { return true; }
    // Glyphs that clip do so together, so their boxes are united first and applied once here.
    // Clipping by each in turn would leave nothing of two letters side by side.
    void EndText() override
    {
        const qv_rect clip = std::exchange(text_clip_, {});
        if (!clip.IsEmpty()) Clip(clip);
    }

    void PaintShading(IDictionary& shading) override
    {
        // A box of the shading's own is in its coordinates and needs the matrix; `box_` is used as
        // it stands.
        IArray* own = shading.GetArray("BBox");
        qv_rect area = own ? ArrayToRect(own) : box_;
        if (own) area.Transform(GetMatrix());
        Paint(area);
    }
    void DrawImage(IStreamObject& image) override
    {
        // Set only around this one image, so that `Blends` counts its mask and later painting is
        // not affected.
        has_soft_mask_ = HasSoftMask(image);
        if (ShowsLayer(image.GetDictionary("OC"))) PaintUnitSquare();
        has_soft_mask_ = false;
    }
    void DrawInlineImage(const Operator_BI&, IDictionary*) override { PaintUnitSquare(); }
    bool BeginForm(IStreamObject& form) override
    {
        if (!ShowsLayer(form.GetDictionary("OC"))) return false;
        qv_rect box = ArrayToRect(form.GetArray("BBox"));
        box.Transform(GetMatrix());
        if (flags_ & BoundsFlag::EnterForms)
            Clip(box);
        else
            Paint(box);
        if (!(flags_ & BoundsFlag::EnterForms)) return false;
        // Numbers inside a form belong to its own content, so what is painted there is reported
        // under the operator that drew the outermost form.
        if (depth_++ == 0) operator_ = walker_.GetOperatorNumber();
        // A group blends as a whole, whatever is set inside.
        if (form.GetDictionary("Group") && Blends() && !blending_depth_) blending_depth_ = depth_;
        return true;
    }
    void EndForm(IStreamObject&) override
    {
        // Compares before counting down. If a group at depth 2 set the mark, a form ending at
        // depth 3 leaves it and the one ending at depth 2 clears it.
        if (depth_-- == blending_depth_) blending_depth_ = 0;
    }
    void BeginGlyph(const CContentStream&) override
    {
        if (depth_++ == 0) operator_ = walker_.GetOperatorNumber();
    }
    void EndGlyph() override { --depth_; }

    void BeginMarkedContent(std::string_view tag, IDictionary* properties) override
    {
        // Inside a hidden section each further one counts too, whatever its tag, so that the ends
        // match: a hidden layer with a span in it goes 1, 2, 1, 0.
        if (hidden_depth_ || (tag == "OC" && !ShowsLayer(properties))) ++hidden_depth_;
    }
    void EndMarkedContent() override
    {
        if (hidden_depth_) --hidden_depth_;
    }
    bool IsVisible() const override { return hidden_depth_ == 0; }

    bool ShowsLayer(IDictionary* layer) const
    {
        if (!layer || !(flags_ & ~BoundsFlag::SkipLostPatterns)) return true;
        return !(flags_ & BoundsFlag::SkipLayers) && IsContentShown(service_, layer, OnScreen);
    }

    bool CanPaint(const ColorState& color) const
    {
        // A pattern color space without a pattern means that the pattern is lost. Without the flag
        // such paint counts like any other.
        return !(flags_ & BoundsFlag::SkipLostPatterns) || color.pattern || !color.space ||
               color.space->GetFamily() != ColorSpaceFamily::Pattern;
    }

    void PaintUnitSquare()
    {
        qv_rect square(0, 0, 1, 1);
        square.Transform(GetMatrix());
        Paint(square);
    }
    void PaintShape(const Drawing::Geometry& shape, bool has_pen)
    {
        qv_rect area = shape.GetBounds(GetMatrix());
        const StrokeState& stroke = walker_.GetState().stroke;
        // The exact widening is skipped when a generous box is already covered. A miter reaches at
        // most half the width times the limit: with width 2, scale 3 and limit 10 that is 30,
        // while `reach` is 60.
        if (has_pen && stroke.width > 0) {
            // Drawings have a million lines, and few of them lie at the edge.
            const double reach = stroke.width * GetMatrix().GetMaxScale() * std::max(stroke.miter_limit, 1.0);
            qv_rect most = area;
            most.InflateXY(reach, reach);
            if (painted_.ContainsRect(most)) return;
            area = Drawing::GetWidenedBounds(shape, stroke.width, MakeSolidPen(stroke), GetMatrix());
        }
        // What is only long shows as a hairline.
        if (area.IsEmpty() && area.width + area.height > GeometryTolerance)
            area.InflateXY(GeometryTolerance, GeometryTolerance);
        Paint(area);
    }
    void Paint(qv_rect area)
    {
        // An empty optional on top means no clip, which differs from an empty clip box, where
        // nothing gets through.
        if (hidden_depth_ || (flags_ & OnlyBlending && !Blends())) return;
        if (clips_.back()) area.Intersect(*clips_.back());
        if (area.IsEmpty()) return;
        painted_.UnionNonEmpty(area);
        last_operator_ = depth_ ? operator_ : walker_.GetOperatorNumber();
    }
    bool Blends()
    {
        const GraphicsState& state = walker_.GetState();
        return blending_depth_ || has_soft_mask_ || state.fill_alpha != 1 || state.stroke_alpha != 1 ||
               state.blend_mode != -1 || state.soft_mask || BlendsIn(state.fill_color.pattern) ||
               BlendsIn(state.stroke_color.pattern);
    }
    // The map keeps the answer by address, so a pattern's resources are walked once per analyzer,
    // however often it paints.
    bool BlendsIn(IDictionary* pattern)
    {
        if (!pattern) return false;
        const auto [known, is_new] = patterns_.try_emplace(pattern, false);
        if (is_new) known->second = CanBlend(pattern->GetDictionary("Resources"));
        return known->second;
    }
    // Clips are kept as bounding boxes, so a slanted or round one lets through more than it really
    // shows. The first clip is taken as it is, later ones only narrow it.
    void Clip(const qv_rect& area)
    {
        if (flags_ & BoundsFlag::IgnoreClips) return;
        std::optional<qv_rect>& clip = clips_.back();
        clip = clip ? clip->Intersect(area) : area;
    }

    // Gets `*this` before the members below exist, so it must not call back until they are built.
    CContentWalker walker_;
    IDOMService& service_;
    qv_rect box_;
    std::uint32_t flags_;
    CGlyphOutlines& outlines_;
    qv_rect text_clip_, painted_;
    // Never empty while saves and restores match; the first entry is the level outside of them.
    std::vector<std::optional<qv_rect>> clips_{std::nullopt};
    std::uint32_t hidden_depth_ = 0;
    /// Forms and glyphs around what is painted, and what draws the outermost.
    std::uint32_t depth_ = 0;
    std::uint32_t operator_ = 0;
    /// The outermost of them that blends with what lies below it; 0 for none.
    std::uint32_t blending_depth_ = 0;
    std::uint32_t last_operator_ = 0;
    bool has_soft_mask_ = false;
    std::unordered_map<const IDictionary*, bool> patterns_;
};

} // namespace

std::optional<qv_rect> FindContentBounds(const ISmartPtr<CContentStream>& content, IDictionary& owner,
                                         IDictionary* resources, const qv_rect& box, std::uint32_t flags)
{
    return CContentAnalyzer(owner.GetOwner(), box, flags).Run(content, owner, resources);
}

std::optional<SBlending> FindBlending(const ISmartPtr<CContentStream>& content, IDictionary& owner,
                                      IDictionary* resources, const qv_rect& box)
{
    if (!CanBlend(resources)) return std::nullopt;
    CContentAnalyzer analyzer(owner.GetOwner(), box, BoundsFlag::EnterForms | OnlyBlending);
    const std::optional<qv_rect> area = analyzer.Run(content, owner, resources);
    // With `EnterForms` no clip to `box` is set at the start, so the cut happens here. `Intersect`
    // changes its rectangle, hence the copies.
    if (!area || qv_rect(*area).Intersect(box).IsEmpty()) return std::nullopt;
    return SBlending{qv_rect(*area).Intersect(box), analyzer.GetLastOperator()};
}

bool CanBlend(IDictionary* resources)
{
    class CFinder final : public IResourceCallback {
        bool OnExtGState(IDictionary& settings) override
        {
            // True means go on, so one setting that blends ends the walk. Missing alphas count as
            // 1, and an `SMask` that is the name `None` is no dictionary and passes.
            return !settings.GetDictionary("SMask") && settings.GetNumber("ca", 1) == 1 &&
                   settings.GetNumber("CA", 1) == 1 && ReadBlendMode(settings.Get("BM")) == -1;
        }
        bool OnXObject(IStreamObject& object) override { return !HasSoftMask(object); }
    };
    CFinder finder;
    // The walk yields false when a callback stopped it, which is when something can blend.
    return !CResourceWalker(finder, ResourceKind::All).WalkResources(resources);
}

} // namespace QV::PDF::Content
