// Makes a form of a CAD drawing.
#pragma once

#include "import/vector/dxf/Reader.h"
#include "pdf/content/xoforms/FormDrawing.h"
#include "system/drawing/Geometry.h"

#include <set>

namespace QV::PDF {

/// Lines, circles, arcs and polylines, in thin black lines. Serves one import.
class CDXFImporter {
public:
    CDXFImporter(IDOMService& document, const StreamPtr& source);

    /// Code 0x4005 for a file that is malformed, or that has nothing but what isn't drawn. An empty drawing is a blank
    /// page.
    const ISmartPtr<IXOFormEx>& Import();

private:
    void OnEntity(const DXF::SEntity& entity);
    void DrawLine(const DXF::SEntity& line);
    void DrawArc(const DXF::SEntity& arc);
    void AddVertex(const DXF::SEntity& vertex);
    void FinishPolyline();
    void DrawPolyline(std::vector<DXF::SCorner> corners, bool is_closed, bool is_mirrored);
    /// Strokes what was built, unless a number in it has no place in a file.
    void Draw(Drawing::GeometryBuilder& figure);
    /// As the form counts it.
    qv_point Place(double x, double y);
    void WriteContent(double line_width);

    CFormDrawing form_;
    DXF::CDXFReader reader_;
    /// While its vertices are read.
    std::optional<DXF::SEntity> polyline_;
    /// Plans may lie millions of units from zero, where the numbers of a file are coarse.
    std::optional<qv_point> origin_;
    std::optional<qv_rect> box_;
    std::set<DXF::EntityKind> left_out_;
};

} // namespace QV::PDF
