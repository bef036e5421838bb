/*
 * Turns the groups of the ENTITIES section into entity records and passes them to the reader's
 * callback. A record is filled value by value: codes with a special meaning for its kind are tried
 * first, then those that kinds share. It is complete when the next group 0 arrives, which is when
 * it is handed out. Names that are not in the table are collected, and their values are skipped.
 */
#include "import/vector/dxf/Reader.h"

#include <cmath>

namespace QV::DXF {

namespace {

// Indexed by EntityKind, so both lists must keep the same order. The assertion below compares
// their lengths and would not notice two swapped names.
constexpr std::string_view Names[] = {
    "3DFACE",    "3DSOLID",  "ACAD_PROXY_ENTITY",
    "ARC",       "ATTDEF",   "ATTRIB",
    "BODY",      "CIRCLE",   "DIMENSION",
    "ELLIPSE",   "HATCH",    "HELIX",
    "IMAGE",     "INSERT",   "LEADER",
    "LIGHT",     "LINE",     "LWPOLYLINE",
    "MESH",      "MLINE",    "MLEADERSTYLE",
    "MLEADER",   "MTEXT",    "OLEFRAME",
    "OLE2FRAME", "POINT",    "POLYLINE",
    "RAY",       "REGION",   "SECTION",
    "SEQEND",    "SHAPE",    "SOLID",
    "SPLINE",    "SUN",      "SURFACE",
    "TABLE",     "TEXT",     "TOLERANCE",
    "TRACE",     "UNDERLAY", "VERTEX",
    "VIEWPORT",  "WIPEOUT",  "XLINE",
};
static_assert(std::size(Names) == std::size_t(EntityKind::XLine) + 1);

/// False for what blocks don't keep.
bool SetBlockValue(SEntity::SBlock& block, const CGroupReader& groups)
{
    // Codes taken here never reach the shared ones in SetValue: 70 is the number of columns, so
    // the flags of an insert stay 0.
    switch (groups.GetCode()) {
    case 2: block.name = groups.GetText(); break;
    case 41: block.scale.x = groups.GetReal(); break;
    case 42: block.scale.y = groups.GetReal(); break;
    case 43: block.scale.z = groups.GetReal(); break;
    case 44: block.column_spacing = groups.GetReal(); break;
    case 45: block.row_spacing = groups.GetReal(); break;
    case 50: block.rotation = groups.GetReal(); break;
    case 70: block.columns = groups.GetInteger(); break;
    case 71: block.rows = groups.GetInteger(); break;
    default: return false;
    }
    return true;
}

/// Each corner begins with its x.
bool SetCornerValue(SEntity& entity, const CGroupReader& groups)
{
    const int code = groups.GetCode();
    if (code != 10 && code != 20 && code != 42) return false;
    // A bulge in front of the first corner belongs to that.
    if (code == 10) entity.corners.push_back({0, NAN, entity.corners.empty() ? entity.bulge : 0});
    // Taken after push_back, which may move the corners. It is null for a y in front of the first
    // x, and that y is dropped.
    SCorner* corner = entity.corners.empty() ? nullptr : &entity.corners.back();
    if (code == 42)
        (corner ? corner->bulge : entity.bulge) = groups.GetReal();
    else if (corner)
        (code == 10 ? corner->x : corner->y) = groups.GetReal();
    return true;
}

bool SetOwnValue(SEntity& entity, const CGroupReader& groups)
{
    const int code = groups.GetCode();
    // The comma makes the result true whatever the number is, so a 0 also counts as taken.
    const auto take = [&](double& value) { return value = groups.GetReal(), true; };
    switch (entity.kind) {
    case EntityKind::Insert: return SetBlockValue(entity.block, groups);
    case EntityKind::LWPolyline: return SetCornerValue(entity, groups);
    case EntityKind::Vertex: return code == 42 && take(entity.bulge);
    case EntityKind::Line:
        return (code == 11 && take(entity.end.x)) || (code == 21 && take(entity.end.y)) ||
               (code == 31 && take(entity.end.z));
    case EntityKind::Arc:
        if (code == 50) return take(entity.start_angle);
        if (code == 51) return take(entity.end_angle);
        [[fallthrough]];
    case EntityKind::Circle: return code == 40 && take(entity.radius);
    default: return false;
    }
}

void SetValue(SEntity& entity, const CGroupReader& groups)
{
    // The kind goes first because codes overlap: 10 and 20 of a light polyline are corners and
    // must not end up in its point.
    if (SetOwnValue(entity, groups)) return;
    switch (groups.GetCode()) {
    case 10: entity.point.x = groups.GetReal(); break;
    case 20: entity.point.y = groups.GetReal(); break;
    case 30: entity.point.z = groups.GetReal(); break;
    case 60: entity.is_hidden = groups.GetInteger() == 1; break;
    case 67: entity.is_on_paper = groups.GetInteger() == 1; break;
    case 70: entity.flags = groups.GetInteger(); break;
    case 210: entity.direction.x = groups.GetReal(); break;
    case 220: entity.direction.y = groups.GetReal(); break;
    case 230: entity.direction.z = groups.GetReal(); break;
    }
}

} // namespace

std::string_view GetName(EntityKind kind)
{
    return Names[std::size_t(kind)];
}

void CDXFReader::ReadEntities()
{
    std::optional<SEntity> entity;
    while (true) {
        // A file that ends inside the section raises an error here, and the entity begun last is
        // not handed out.
        groups_.Require();
        if (groups_.GetCode() != 0) {
            if (entity) SetValue(*entity, groups_);
            continue;
        }
        if (entity) {
            // A corner starts with NAN as its y, so one that never got a group 20 is recognised
            // and removed here.
            std::erase_if(entity->corners, [](const SCorner& corner) { return std::isnan(corner.y); });
            on_entity_(*entity);
        }
        // Without an entity, the values behind an unknown name are passed over.
        entity.reset();
        const std::string name = groups_.GetText();
        if (name == "ENDSEC") return;
        // Set for unknown names too, so that the importer can tell an empty drawing from one with
        // nothing it can draw.
        has_entities_ = true;
        const auto known = std::ranges::find(Names, name);
        if (known != std::end(Names))
            entity.emplace().kind = EntityKind(known - std::begin(Names));
        else
            unknown_names_.insert(name);
    }
}

} // namespace QV::DXF
