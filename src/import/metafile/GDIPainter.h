// Paints with the brush and the pen of a device context.
#pragma once

#include "import/metafile/DeviceContext.h"
#include "import/metafile/FormCanvas.h"

#include <functional>
#include <tuple>

namespace QV::GDI {

using Metafile::CFormCanvas;

class CGDIPainter {
public:
    /// `flags` are those of the import, see `MetafileFlag`.
    CGDIPainter(CFormCanvas& canvas, CDeviceContext& context, std::uint32_t flags)
        : canvas_(canvas),
          context_(context),
          flags_(flags)
    {}

    CFormCanvas& GetCanvas() const { return canvas_; }
    CDeviceContext& GetContext() const { return context_; }
    std::uint32_t GetFlags() const { return flags_; }
    qv_matrix GetLogicalToPdf() const { return context_.GetLogicalToDevice() * canvas_.GetDeviceMatrix(); }
    /// A pixel of the device, in points.
    double GetPixel() const { return 72 / context_.GetDevice().resolution.x; }

    /// Drawing in logical units, or under another matrix to the form's points. False when nothing would show.
    bool Begin() { return Begin(GetLogicalToPdf()); }
    bool Begin(const qv_matrix& matrix);
    /// False for one that paints nothing.
    bool SetBrush(const CBrush& brush, bool stroking = false);
    void SetColor(ColorRef color, bool stroking = false);

    enum class Parts : std::uint8_t { Area = 1, Line = 2, Both = 3 };
    /// A shape in logical units, with whichever of brush and pen there is.
    void Paint(const Drawing::Geometry& shape, Parts parts);
    void FillArea(const Drawing::Geometry& shape, const CBrush& brush);
    /// The area that `paint` would have painted, in pixels of the device; null for none.
    Drawing::GeometryPtr Capture(const std::function<void()>& paint);
    /// Shapes show within an area of the device alone, until another one is set; the default is everything.
    void SetFrame(const Metafile::CArea& frame)
    {
        frame_ = frame;
        framed_clip_ = {};
    }

private:
    /// What makes two patterns look different.
    using PatternKey = std::tuple<const void*, std::uint32_t, ColorRef, ColorRef, bool, double, double>;

    const Metafile::CArea& GetClip();
    void SetPen(const CPen& pen);
    std::shared_ptr<const std::vector<float>> GetDashes(const CPen& pen) const;
    PDF::IObject* FindPattern(const CBrush& brush);
    PDF::IObject* MakeHatch(std::uint32_t hatch, ColorRef color);
    PDF::IObject* MakeBitmapPattern(const CBrush& brush);

    CFormCanvas& canvas_;
    CDeviceContext& context_;
    std::uint32_t flags_;
    Drawing::GeometryPtr* captured_ = nullptr;
    /// `framed_clip_` is what the frame leaves of `framed_`.
    Metafile::CArea frame_, framed_, framed_clip_;
    /// With the picture, whose address must stay its own.
    std::map<PatternKey, std::pair<PDF::IObject*, ISmartPtr<Graphics::IBitmapDataEx>>> patterns_;
};

} // namespace QV::GDI
