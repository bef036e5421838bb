// The parts of a CAD drawing: lines, circles, texts and so on.
#pragma once

#include "import/vector/dxf/Tables.h"

namespace QV::DXF {

/// In the order of their names in files.
enum class EntityKind : std::uint8_t {
    Face3D,
    Solid3D,
    ProxyEntity,
    Arc,
    AttDef,
    Attrib,
    Body,
    Circle,
    Dimension,
    Ellipse,
    Hatch,
    Helix,
    Image,
    Insert,
    Leader,
    Light,
    Line,
    LWPolyline,
    Mesh,
    MLine,
    MLeaderStyle,
    MLeader,
    MText,
    OLEFrame,
    OLE2Frame,
    Point,
    Polyline,
    Ray,
    Region,
    Section,
    SeqEnd,
    Shape,
    Solid,
    Spline,
    Sun,
    Surface,
    Table,
    Text,
    Tolerance,
    Trace,
    Underlay,
    Vertex,
    Viewport,
    Wipeout,
    XLine
};
std::string_view GetName(EntityKind kind);

/// A corner of a polyline. A bulge bends the line from there to the next corner: it is the tangent of a quarter of the
/// arc's angle, positive to the left.
struct SCorner {
    double x = 0, y = 0, bulge = 0;
};

/// One record for all kinds: most need no more than their point.
struct SEntity {
    EntityKind kind = EntityKind::Point;
    /// Where it begins, stands or has its middle.
    SPoint point;
    /// Of the plane in which it lies; flat entities seen from below have z < 0.
    SPoint direction{0, 0, 1};
    /// What they mean depends on the kind.
    std::int32_t flags = 0;
    bool is_hidden = false;
    /// On a sheet around the drawing, not in it.
    bool is_on_paper = false;

    /// Circles and arcs.
    double radius = 0;
    /// In degrees, counter-clockwise.
    double start_angle = 0, end_angle = 360;
    /// Lines.
    SPoint end;
    /// Of a vertex.
    double bulge = 0;
    /// Light polylines, which have no vertices of their own.
    std::vector<SCorner> corners;

    /// Blocks that are inserted.
    struct SBlock {
        std::string name;
        SPoint scale{1, 1, 1};
        double rotation = 0;
        std::int32_t columns = 1, rows = 1;
        double column_spacing = 0, row_spacing = 0;
    } block;
};

} // namespace QV::DXF
