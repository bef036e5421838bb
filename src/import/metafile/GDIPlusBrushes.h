// Brushes of EMF+.
#pragma once

#include "import/metafile/FormCanvas.h"
#include "import/metafile/GDIPlusObjects.h"
#include "pdf/content/colors/Shading.h"

#include <array>
#include <map>

namespace QV::GDIPlus {

class CGDIPlusBrush {
public:
    virtual ~CGDIPlusBrush() = default;
    /// Makes it the colour or pattern of areas or lines, with its opacity. `matrix` leads from the drawing's units to
    /// the form's points. False when it would paint nothing.
    virtual bool Apply(Metafile::CFormCanvas& canvas, const qv_matrix& matrix, bool stroking) = 0;
};

/// False for one that is clear.
bool ApplyArgbColor(Metafile::CFormCanvas& canvas, ArgbColor color, bool stroking);

class CSolidBrush final : public CGDIPlusBrush {
public:
    explicit CSolidBrush(ArgbColor color) : color_(color) {}
    bool Apply(Metafile::CFormCanvas& canvas, const qv_matrix&, bool stroking) override
    {
        return ApplyArgbColor(canvas, color_, stroking);
    }

private:
    ArgbColor color_;
};

class CHatchBrush final : public CGDIPlusBrush {
public:
    CHatchBrush(std::uint32_t style, ArgbColor front, ArgbColor back) : style_(style), front_(front), back_(back) {}
    /// Hatches have the same size and direction, whatever the matrix is.
    bool Apply(Metafile::CFormCanvas& canvas, const qv_matrix& matrix, bool stroking) override;

private:
    std::uint32_t style_;
    ArgbColor front_, back_;
};

/// Brushes that stand in a place of the drawing: a pattern for each matrix.
class CPatternBrush : public CGDIPlusBrush {
public:
    bool Apply(Metafile::CFormCanvas& canvas, const qv_matrix& matrix, bool stroking) final;

protected:
    explicit CPatternBrush(const qv_matrix& transform) : transform_(transform) {}
    /// Of the whole pattern.
    float opacity_ = 1;
    /// Null for one that paints nothing. `matrix` leads from the brush to the form.
    virtual PDF::IDictionary* MakePattern(Metafile::CFormCanvas& canvas, const qv_matrix& matrix) = 0;

private:
    qv_matrix transform_;
    /// By the numbers of the matrix.
    std::map<std::array<double, 6>, PDF::IDictionary*> patterns_;
};

enum class WrapMode : std::uint32_t { Tile, FlipX, FlipY, FlipXY, Clamp };

class CTextureBrush final : public CPatternBrush {
public:
    CTextureBrush(Metafile::CImport& import, ImagePtr image, WrapMode wrap_mode, const qv_matrix& transform)
        : CPatternBrush(transform),
          import_(import),
          image_(std::move(image)),
          wrap_mode_(wrap_mode)
    {}

private:
    PDF::IDictionary* MakePattern(Metafile::CFormCanvas& canvas, const qv_matrix& matrix) override;

    Metafile::CImport& import_;
    ImagePtr image_;
    WrapMode wrap_mode_;
};

class CLinearGradientBrush final : public CPatternBrush {
public:
    /// The colours run over the width of the box, and repeat on both sides of it.
    CLinearGradientBrush(const qv_rect& box, PDF::GradientStops stops, WrapMode wrap_mode, const qv_matrix& transform);

private:
    PDF::IDictionary* MakePattern(Metafile::CFormCanvas& canvas, const qv_matrix& matrix) override;

    qv_rect box_;
    PDF::GradientStops stops_;
    WrapMode wrap_mode_;
};

/// Colours between an outline and a centre within.
class CPathGradientBrush final : public CPatternBrush {
public:
    /// A line around the centre, at some part of the way from the outline.
    struct SRing {
        float position = 0;
        /// How much there is of the centre's colour, unless the ring has one of its own.
        float share = 0;
        std::optional<ArgbColor> color;
    };
    struct SShape {
        ArgbColor center_color = 0;
        qv_point center;
        std::vector<qv_point> outline;
        /// Of the outline's points; the last one holds for all behind it.
        std::vector<ArgbColor> colors;
        /// At least two, from the outline to the centre.
        std::vector<SRing> rings;
        /// How large the part around the centre is that has its colour.
        qv_point focus;
    };
    CPathGradientBrush(SShape shape, const qv_matrix& transform) : CPatternBrush(transform), shape_(std::move(shape)) {}

private:
    PDF::IDictionary* MakePattern(Metafile::CFormCanvas& canvas, const qv_matrix& matrix) override;
    ArgbColor GetColor(std::size_t point, const SRing& ring) const;
    PDF::IStreamObject& WriteMesh(Metafile::CFormCanvas& canvas, const qv_rect& box, bool shows_alpha) const;

    SShape shape_;
};

} // namespace QV::GDIPlus
