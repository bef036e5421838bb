#include "pdf/content/ContentBounds.h"

#include "pdf/content/ContentWalker.h"
#include "pdf/core/ValueConversions.h"

#include <limits>

namespace QV::PDF::Content {

namespace {

class CBounds {
public:
    void Add(const qv_point& point)
    {
        low_ = {std::min(low_.x, point.x), std::min(low_.y, point.y)};
        high_ = {std::max(high_.x, point.x), std::max(high_.y, point.y)};
    }
    void Add(const qv_rect& rect)
    {
        Add(rect.GetOrigin());
        Add(rect.GetTopRight());
    }
    bool IsEmpty() const { return high_.x < low_.x; }
    qv_rect GetRect() const { return {low_, high_}; }

private:
    static constexpr double Far = std::numeric_limits<double>::infinity();
    qv_point low_{Far, Far}, high_{-Far, -Far};
};

/// The ink of one glyph, in em.
class CInkBounds final : public CRefCounter<IGlyphBuilder> {
public:
    void BeginGlyph(std::uint16_t) override {}
    void MoveTo(double x, double y) override { bounds.Add(qv_point(x, y)); }
    void LineTo(double x, double y) override { MoveTo(x, y); }
    void QuadTo(double control_x, double control_y, double x, double y) override
    {
        MoveTo(control_x, control_y);
        MoveTo(x, y);
    }
    void CubicTo(double x1, double y1, double x2, double y2, double x, double y) override
    {
        MoveTo(x1, y1);
        MoveTo(x2, y2);
        MoveTo(x, y);
    }
    void ClosePath() override {}
    void EndGlyph() override {}

    CBounds bounds;
};

/// Measures each glyph once.
class CGlyphInk {
public:
    /// Empty for a blank. A font without a program answers with a box as high as its lines.
    qv_rect Get(const ShownGlyph& glyph)
    {
        Font& known = fonts_[&glyph.font];
        if (!known.font) {
            known.font = ISmartPtr<IFontEx>(&glyph.font);
            known.program = glyph.font.GetFontProgram(Substitutes::Allowed);
        }
        const auto [entry, is_new] = known.boxes.try_emplace(glyph.code);
        if (is_new)
            entry->second = known.program ? Measure(*known.program, glyph) : LineShape(glyph.font).GetCell(glyph.width);
        return entry->second;
    }

private:
    struct Font {
        /// Its address stays its own.
        ISmartPtr<IFontEx> font;
        ISmartPtr<IFontFile> program;
        std::unordered_map<std::uint32_t, qv_rect> boxes;
    };

    static qv_rect Measure(const IFontFile& program, const ShownGlyph& glyph)
    {
        const auto ink = MakeRef<CInkBounds>();
        program.GetGlyphOutline(glyph.font.GetEncoding().GetGlyphIndex(glyph.code), *ink, glyph.width);
        return ink->bounds.IsEmpty() ? qv_rect() : ink->bounds.GetRect();
    }

    std::unordered_map<const IFontEx*, Font> fonts_;
};

class CContentAnalyzer final : public IContentReceiver {
public:
    CContentAnalyzer(IDOMService& service, const qv_rect& box, std::uint32_t flags)
        : walker_(*this, service),
          service_(service),
          box_(box),
          flags_(flags)
    {}

    std::optional<qv_rect> Run(const ISmartPtr<CContentStream>& content, IDictionary* resources)
    {
        walker_.Begin(content, resources);
        walker_.Run();
        if (painted_.IsEmpty()) return std::nullopt;
        qv_rect bounds = painted_.GetRect();
        return flags_ & BoundsFlag::EnterForms ? bounds : bounds.Intersect(box_);
    }

private:
    const qv_matrix& GetMatrix() const { return walker_.GetState().matrix; }

    void SaveState() override { clips_.push_back(clips_.back()); }
    void RestoreState() override { clips_.pop_back(); }

    void MoveTo(double x, double y) override { path_.Add(qv_point(x, y).Transformed(GetMatrix())); }
    void LineTo(double x, double y) override { MoveTo(x, y); }
    void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) override
    {
        MoveTo(x1, y1);
        MoveTo(x2, y2);
        MoveTo(x3, y3);
    }
    void PaintPath(const PathPaint& paint) override
    {
        const CBounds path = std::exchange(path_, {});
        if (path.IsEmpty()) return;
        if (paint.fill || paint.stroke) Paint(path.GetRect(), paint.stroke);
        if (paint.clip) Clip(path.GetRect());
    }

    // Glyphs that are content are measured as such.
    void ShowGlyph(const ShownGlyph& glyph) override
    {
        const TextState& text = walker_.GetState().text;
        if (glyph.font.GetFontType() == FontType::Type3) return;
        qv_rect box = ink_.Get(glyph);
        if (box.IsEmpty()) return;
        box.Transform(LineShape(glyph.font).slant * glyph.matrix * GetMatrix());
        if (text.IsFilled() || text.IsStroked()) Paint(box, text.IsStroked());
        if (text.IsClip()) text_clip_.Add(box);
    }
    bool WantsGlyphContent() const override { return true; }
    void EndText() override
    {
        const CBounds clip = std::exchange(text_clip_, {});
        if (!clip.IsEmpty()) Clip(clip.GetRect());
    }

    void PaintShading(IDictionary& shading) override
    {
        IArray* own = shading.GetArray("BBox");
        qv_rect area = own ? ArrayToRect(own) : box_;
        if (own) area.Transform(GetMatrix());
        Paint(area, false);
    }
    void DrawImage(IStreamObject& image) override
    {
        if (ShowsLayer(image.GetDictionary("OC"))) PaintUnitSquare();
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
            Paint(box, false);
        return flags_ & BoundsFlag::EnterForms;
    }

    void BeginMarkedContent(std::string_view tag, IDictionary* properties) override
    {
        if (hidden_depth_ || (tag == "OC" && !ShowsLayer(properties))) ++hidden_depth_;
    }
    void EndMarkedContent() override
    {
        if (hidden_depth_) --hidden_depth_;
    }
    bool IsVisible() const override { return hidden_depth_ == 0; }

    bool ShowsLayer(IDictionary* layer) const
    {
        if (!layer || !flags_) return true;
        return !(flags_ & BoundsFlag::SkipLayers) && service_.IsLayerVisible(layer);
    }

    void PaintUnitSquare()
    {
        qv_rect square(0, 0, 1, 1);
        square.Transform(GetMatrix());
        Paint(square, false);
    }
    void Paint(qv_rect area, bool stroke)
    {
        if (hidden_depth_) return;
        if (stroke) {
            const double half = walker_.GetState().stroke.width / 2;
            const qv_matrix& m = GetMatrix();
            area.InflateXY(half * std::hypot(m.a, m.c), half * std::hypot(m.b, m.d));
        }
        if (clips_.back()) area.Intersect(*clips_.back());
        if (!area.IsEmpty()) painted_.Add(area);
    }
    void Clip(const qv_rect& area)
    {
        if (flags_ & BoundsFlag::IgnoreClips) return;
        std::optional<qv_rect>& clip = clips_.back();
        clip = clip ? clip->Intersect(area) : area;
    }

    CContentWalker walker_;
    IDOMService& service_;
    qv_rect box_;
    std::uint32_t flags_;
    CBounds path_, text_clip_, painted_;
    CGlyphInk ink_;
    std::vector<std::optional<qv_rect>> clips_{std::nullopt};
    std::uint32_t hidden_depth_ = 0;
};

} // namespace

std::optional<qv_rect> FindContentBounds(const ISmartPtr<CContentStream>& content, IDictionary* resources,
                                         IDOMService& service, const qv_rect& box, std::uint32_t flags)
{
    return CContentAnalyzer(service, box, flags).Run(content, resources);
}

} // namespace QV::PDF::Content
