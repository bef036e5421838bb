/*
 * Reads the HEADER and TABLES sections into plain records. A header variable is a name in group 9
 * followed by its values; a table of known variables says which code holds the value, and so where
 * it is stored. Table records share one template for name, flags and points and leave the
 * remaining codes to the SetField overload of their type. Both section readers expect the group
 * with the section's name to have been read, and stop with ENDSEC as the current group.
 */
#include "import/vector/dxf/Tables.h"

#include "base/TableText.h"

namespace QV::DXF {

namespace {

/// In the place of a code: groups 10, 20 and perhaps 30.
constexpr int Point2D = -2, Point3D = -3;

// The code also picks the map of the header in which TakeValue stores the variable; the two
// negative codes stand for points.
struct SHeaderVariable {
    TableText<char, 20> name;
    /// Of the group that has the value.
    int code;
};

#include "import/vector/dxf/HeaderVariables.inc"

// A binary search, so the included table must be sorted by name in byte order.
const SHeaderVariable* FindVariable(std::string_view name)
{
    const auto found =
        std::ranges::lower_bound(HeaderVariables, name, std::less<std::string_view>(), &SHeaderVariable::name);
    return found != std::end(HeaderVariables) && found->name == name ? found : nullptr;
}

/// Codes 10, 20 and 30 are the coordinates of the first point, 11, 21 and 31 those of the second, and so on.
double* FindCoordinate(std::span<SPoint> points, int code)
{
    // The last digit picks the point and the tens pick the axis: 21 is the y of the second point.
    // Codes for points beyond the span give null, so callers can use them for something else.
    const std::size_t point = std::size_t(code % 10);
    if (code < 10 || code >= 40 || point >= points.size()) return nullptr;
    SPoint& place = points[point];
    return code < 20 ? &place.x : code < 30 ? &place.y : &place.z;
}

void TakeValue(SHeader& header, const SHeaderVariable& variable, const CGroupReader& groups)
{
    const std::string name(variable.name);
    const int code = groups.GetCode();
    if (variable.code == Point2D || variable.code == Point3D) {
        // The span holds a single point, so codes such as 11 are ignored. A third coordinate is
        // stored only for variables declared with three.
        if (double* coordinate = FindCoordinate({&header.points[name], 1}, code))
            if (code < 30 || variable.code == Point3D) *coordinate = groups.GetReal();
        return;
    }
    if (code != variable.code) return;
    // The variable's code sorts it: below 10 and from 300 on are texts, except 370 and 380, which
    // are integers. From 10 to 59 are reals, and the rest are integers.
    if (code < 10 || code >= 300)
        code == 370 || code == 380 ? void(header.integers[name] = groups.GetInteger())
                                   : void(header.texts[name] = groups.GetText());
    else if (code < 60)
        header.reals[name] = groups.GetReal();
    else
        header.integers[name] = groups.GetInteger();
}

void SetField(UCSRecord& record, const CGroupReader& groups)
{
    switch (groups.GetCode()) {
    case 71: record.orthographic_type = groups.GetInteger(); break;
    case 146: record.elevation = groups.GetReal(); break;
    }
}

void SetField(ViewRecord& record, const CGroupReader& groups)
{
    switch (groups.GetCode()) {
    case 40: record.height = groups.GetReal(); break;
    case 41: record.width = groups.GetReal(); break;
    case 42: record.lens_length = groups.GetReal(); break;
    case 43: record.front_plane = groups.GetReal(); break;
    case 44: record.back_plane = groups.GetReal(); break;
    case 50: record.twist = groups.GetReal(); break;
    case 71: record.view_mode = groups.GetInteger(); break;
    case 72: record.has_ucs = groups.GetInteger() != 0; break;
    case 73: record.has_camera = groups.GetInteger() != 0; break;
    case 281: record.render_mode = groups.GetInteger(); break;
    }
}

// Some codes differ from those of views: 50 is the snap rotation here and the twist there, and the
// height has code 45 instead of 40.
void SetField(VPortRecord& record, const CGroupReader& groups)
{
    switch (groups.GetCode()) {
    case 42: record.lens_length = groups.GetReal(); break;
    case 43: record.front_plane = groups.GetReal(); break;
    case 44: record.back_plane = groups.GetReal(); break;
    case 45: record.height = groups.GetReal(); break;
    case 50: record.snap_rotation = groups.GetReal(); break;
    case 51: record.twist = groups.GetReal(); break;
    case 72: record.circle_sides = groups.GetInteger(); break;
    }
}

/// Up to what comes next.
template<class Record>
void ReadRecord(CGroupReader& groups, std::vector<Record>& records)
{
    // The reference stays valid because the vector doesn't grow while this record is read.
    Record& record = records.emplace_back();
    // The group 0 that ends the record stays current, and the caller must look at it before
    // reading on.
    for (groups.Require(); groups.GetCode() != 0; groups.Require()) {
        // Coordinates come first, so a SetField never sees the codes of points that the record
        // has.
        if (double* coordinate = FindCoordinate(record.points, groups.GetCode()))
            *coordinate = groups.GetReal();
        else if (groups.GetCode() == 2)
            record.name = groups.GetText();
        else if (groups.GetCode() == 70)
            record.flags = groups.GetInteger();
        else
            SetField(record, groups);
    }
}

} // namespace

void ReadHeaderSection(CGroupReader& groups, SHeader& header)
{
    const SHeaderVariable* variable = nullptr;
    for (groups.Require(); !groups.Is(0, "ENDSEC"); groups.Require()) {
        if (groups.GetCode() == 0) {
            variable = nullptr;
        } else if (groups.GetCode() == 9) {
            // Null for an unknown name, which makes the loop skip the values up to the next name.
            variable = FindVariable(groups.GetText());
            // A point exists from its name on, even if no coordinates follow, and a repeated name
            // starts again from the default values.
            if (variable && variable->code < 0) header.points[std::string(variable->name)] = {};
        } else if (variable) {
            TakeValue(header, *variable, groups);
        }
    }
}

void ReadTablesSection(CGroupReader& groups, STables& tables)
{
    groups.Require();
    // ReadRecord already stands on the next group 0, so Require is called only for groups that
    // begin no known record. Calling it after a record as well would lose the one behind it.
    while (!groups.Is(0, "ENDSEC")) {
        if (groups.Is(0, "UCS"))
            ReadRecord(groups, tables.coordinate_systems);
        else if (groups.Is(0, "VIEW"))
            ReadRecord(groups, tables.views);
        else if (groups.Is(0, "VPORT"))
            ReadRecord(groups, tables.ports);
        else
            groups.Require();
    }
}

} // namespace QV::DXF
