// What a CAD drawing says of itself in front of its entities: variables, and views by name.
#pragma once

#include "import/vector/dxf/Groups.h"

#include <map>
#include <vector>

namespace QV::DXF {

struct SPoint {
    double x = 0, y = 0, z = 0;
};

/// By names with their "$". Each has one kind of value; points in the plane have z 0. Variables that are not in
/// `HeaderVariables.inc` are left out.
struct SHeader {
    std::map<std::string, std::string> texts;
    std::map<std::string, double> reals;
    std::map<std::string, std::int32_t> integers;
    std::map<std::string, SPoint> points;
};

/// A coordinate system that users have named.
struct UCSRecord {
    std::string name;
    std::int32_t flags = 0;
    /// Origin, directions of the x and of the y axis, orthographic origin.
    SPoint points[4];
    double elevation = 0;
    std::int32_t orthographic_type = 0;
};

struct ViewRecord {
    std::string name;
    std::int32_t flags = 0;
    /// Middle, direction, target.
    SPoint points[3];
    double width = 0, height = 0, lens_length = 0, front_plane = 0, back_plane = 0, twist = 0;
    std::int32_t view_mode = 0, render_mode = 0;
    bool has_ucs = false, has_camera = false;
};

struct VPortRecord {
    std::string name;
    std::int32_t flags = 0;
    /// Lower left and upper right corner, middle, base and spacing of the snap grid, spacing of the grid, direction,
    /// target.
    SPoint points[8];
    double lens_length = 0, front_plane = 0, back_plane = 0, height = 0, snap_rotation = 0, twist = 0;
    std::int32_t circle_sides = 0;
};

struct STables {
    std::vector<UCSRecord> coordinate_systems;
    std::vector<ViewRecord> views;
    std::vector<VPortRecord> ports;
};

/// Both begin behind the section's name and end with "ENDSEC".
void ReadHeaderSection(CGroupReader& groups, SHeader& header);
void ReadTablesSection(CGroupReader& groups, STables& tables);

} // namespace QV::DXF
