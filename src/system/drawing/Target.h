// Where drawing goes.
//
// Units are 1/96 inch with y down; a pixel is a point × transform × dpi / 96. Calls take effect in order. What can't be
// drawn (a singular matrix, a width that is no number, a missing shape) is left out and spoils nothing that follows.
#pragma once

#include "system/ByteStream.h"
#include "system/drawing/Blend.h"
#include "system/drawing/Brush.h"
#include "system/drawing/Geometry.h"
#include "system/drawing/Stroke.h"

#include <optional>
#include <span>

namespace QV::Drawing {

/// Names an outline for the whole process, so that its picture can be kept. The font's number comes from
/// `GetNextFontNumber`.
struct GlyphId {
    std::uint64_t font = 0;
    std::uint32_t glyph = 0;
    bool operator==(const GlyphId&) const = default;
};
std::uint64_t GetNextFontNumber();

/// Letters of one font that differ in nothing but their outline and place.
struct GlyphString {
    struct Letter {
        std::uint32_t glyph;
        const Geometry* outline;
        /// Where its origin lies, in units.
        qv_point place;
    };

    std::uint64_t font = 0;
    /// From the outlines to units; the places of the letters count instead of its own.
    qv_matrix matrix;
    std::span<const Letter> letters;
};

/// How things in a layer meet. Both make drawing slower.
struct LayerKind {
    /// What is blended looks at what lies below the layer, too.
    bool sees_below = false;
    /// Each thing takes the place of those drawn before, where it covers them.
    bool knocks_out = false;
};

class Target : public CRefCounter<IRefObject> {
public:
    /// Draws on the bitmap's own memory, or on a part of it, whose corner is the origin then, even outside of the
    /// bitmap. Code 0x4007 without colours, or when nothing of the part lies on it.
    static ISmartPtr<Target> CreateForBitmap(const ISmartPtr<Bitmap>& bitmap, const PixelRect* part = nullptr);

    /// Everything but clips and layers.
    struct State {
        qv_matrix transform;
        /// Edges follow pixel centres instead of being smooth.
        bool is_aliased = false;
        /// The same for glyphs, which don't ask the other one.
        bool is_text_aliased = false;
        BlendMode blend = BlendMode::Normal;
    };
    State& GetState() { return state_; }
    void SetTransform(const qv_matrix& transform) { state_.transform = transform; }
    const qv_matrix& GetTransform() const { return state_.transform; }

    virtual PixelSize GetPixelSize() const = 0;
    /// What clips leave of the pixels.
    virtual PixelRect GetClipBox() const = 0;
    /// Pixels a unit: dpi / 96.
    virtual qv_matrix GetScale() const = 0;
    /// From what is drawn now to pixels.
    qv_matrix GetDeviceMatrix() const { return state_.transform * GetScale(); }

    /// What was drawn on since the last call, without layers that are still open.
    virtual PixelRect TakeTouchedBox() = 0;
    /// Another target for the same pixels, within the clips that are in force now. Its own state, clips and layers
    /// don't disturb this one, so that two may draw by turns. It must be gone when the layer that is open now ends.
    virtual ISmartPtr<Target> CreateSibling() = 0;

    /// Replaces the pixels within the clips instead of blending.
    virtual void Clear(const Color& color) = 0;
    /// The opacity brush's alpha multiplies the fill.
    virtual void FillGeometry(const Geometry& geometry, const Brush& brush, const Brush* opacity_brush = nullptr) = 0;
    /// The transform shapes the pen, whose width counts in the geometry's units.
    virtual void DrawGeometry(const Geometry& geometry, const Brush& brush, double width,
                              const StrokeStyle& style = {}) = 0;
    /// Fills `destination` with the part `source` of the bitmap, or with all of it.
    void DrawBitmap(const ISmartPtr<Bitmap>& bitmap, const qv_rect& destination, float opacity, Sampling sampling,
                    const qv_rect* source = nullptr);
    /// Outlines that come again and again: their coverage is kept. They are painted one after the other.
    virtual void FillGlyphs(const GlyphString& text, const Brush& brush) = 0;
    /// One of them. `matrix` leads from the outline to units.
    void FillGlyph(const GlyphId& id, const Geometry& outline, const qv_matrix& matrix, const Brush& brush)
    {
        const GlyphString::Letter letter{id.glyph, &outline, {matrix.e, matrix.f}};
        FillGlyphs({id.font, matrix, {&letter, 1}}, brush);
    }

    /// Whether text can be searched there. Only such targets want to hear what glyphs say.
    virtual bool KeepsText() const { return false; }
    /// Somebody has said it already.
    virtual bool IsNamed(const GlyphId&) const { return true; }
    /// What the glyph says, to be told before it is drawn, and how far from it the next one stands in the units of its
    /// outline: words end where more room is left. 0 when that isn't known. The first answer counts.
    virtual void NameGlyph(const GlyphId&, std::u16string_view, double) {}

    /// What follows shows only inside the shape, until `PopClip`. However much is drawn under a smooth edge, it covers
    /// each pixel there once.
    virtual void PushClip(const Geometry& geometry) = 0;
    virtual void PopClip() = 0;
    /// The same for a rectangle: pages have thousands of them.
    virtual void PushClipBox(const qv_rect& box) { PushClip(*Geometry::CreateRectangle(box)); }

    /// What follows appears as one group at `PopLayer`, times `opacity` and the alpha of the brush (under the transform
    /// of the push), blended as the state says at the push. Inside it starts with normal blending.
    virtual void PushLayer(const qv_rect* bounds, float opacity, const BrushPtr& opacity_brush = nullptr,
                           LayerKind kind = {}) = 0;
    virtual void PopLayer() = 0;
    /// False where all layers are of the plain kind.
    virtual bool HasLayerKinds() const { return true; }

    /// Whether pictures may go on as the JPEG files that they were.
    virtual bool TakesPhotographs() const { return false; }
    /// Draws such a file, of greys or of colours for screens. `place` leads from its unit square, with y down, to
    /// units. Only for those who take them.
    virtual void DrawPhotograph(IByteSource&, const qv_matrix& /*place*/, float /*opacity*/) {}

protected:
    State state_;
};

using TargetPtr = ISmartPtr<Target>;

/// What is set in a target's state lasts as long as the guard.
class StateGuard {
public:
    explicit StateGuard(Target& target) : target_(target), state_(target.GetState()) {}
    ~StateGuard() { target_.GetState() = state_; }
    StateGuard(const StateGuard&) = delete;
    StateGuard& operator=(const StateGuard&) = delete;

private:
    Target& target_;
    const Target::State state_;
};

/// Keeps pushes balanced, whatever is thrown.
class ClipGuard {
public:
    ClipGuard(Target& target, const Geometry& geometry) : target_(target) { target.PushClip(geometry); }
    ~ClipGuard() { target_.PopClip(); }
    ClipGuard(const ClipGuard&) = delete;
    ClipGuard& operator=(const ClipGuard&) = delete;

private:
    Target& target_;
};

class LayerGuard {
public:
    LayerGuard(Target& target, const qv_rect* bounds, float opacity, const BrushPtr& opacity_brush = nullptr,
               LayerKind kind = {})
        : target_(target)
    {
        target.PushLayer(bounds, opacity, opacity_brush, kind);
    }
    ~LayerGuard() { target_.PopLayer(); }
    LayerGuard(const LayerGuard&) = delete;
    LayerGuard& operator=(const LayerGuard&) = delete;

private:
    Target& target_;
};

} // namespace QV::Drawing
