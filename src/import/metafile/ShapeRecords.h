// Lines, arcs, shapes and areas of GDI.
#pragma once

#include "import/metafile/GDIPainter.h"

namespace QV::GDI {

/// Draws outlines, or adds them to the path that is being built.
class CShapeRecords {
public:
    explicit CShapeRecords(CGDIPainter& painter) : painter_(painter), context_(painter.GetContext()) {}

    /// False for records that draw no shape.
    bool Handle(const SRecord& record);
    /// Whether a record fills something with the brush.
    static bool FillsShape(std::uint32_t type);
    /// Whether one of these fills it in black.
    bool FillsBlack(const SRecord& record) const;

private:
    using Points = std::vector<qv_point>;
    using Parts = CGDIPainter::Parts;
    class CTrace;
    static const Metafile::SHandler<CShapeRecords> handlers[];

    /// `add` draws into a `CTrace` in logical units. With `from_position` it goes on from the pen.
    template<class Add>
    void Trace(Parts parts, bool from_position, Add add);

    void OnLines(const Points& points, bool from_position, bool closed);
    void OnCurves(Points points, bool from_position);
    void OnPolyFigures(const CRecordData& record, bool is_short, bool closed);
    void OnPolyDraw(const CRecordData& record, bool is_short);

    void OnRectangle(const qv_rect& box);
    void OnRoundRectangle(const CRecordData& record);
    void OnEllipse(const qv_rect& box, Parts parts);
    enum class ArcShape : std::uint8_t { Arc, ArcTo, Chord, Pie };
    void OnArc(const CRecordData& record, ArcShape shape);
    void OnAngleArc(const CRecordData& record);
    void OnSetPixel(const CRecordData& record);

    void PaintPath(Parts parts);
    void OnFillRegion(const CRecordData& record);
    void OnFrameRegion(const CRecordData& record);
    void OnGradientFill(const CRecordData& record);

    CGDIPainter& painter_;
    CDeviceContext& context_;
};

} // namespace QV::GDI
