#include "geo/GeoDescriptions.h"

#include "geo/NumberLists.h"
#include "pdf/core/objects/Entries.h"

namespace QV::OGC {

namespace {

enum class EntryKind { Text, Number, Integer };

struct SEntry {
    GeoEntry entry;
    /// Which dictionaries have it.
    std::uint32_t parts;
    EntryKind kind;
    std::string_view key;
    /// Another spelling, in files of others.
    std::string_view other_key = {};
    /// What it leads to when it is no name.
    std::uint32_t inner_part = 0;
    double otherwise = 0;
};

constexpr SEntry Entries[] = {
    {GeoEntry::Units, GeoPart::System, EntryKind::Text, "Units"},
    {GeoEntry::Datum, GeoPart::System, EntryKind::Text, "Datum", {}, GeoPart::Datum},
    {GeoEntry::ProjectionType, GeoPart::System, EntryKind::Text, "ProjectionType"},
    {GeoEntry::Hemisphere, GeoPart::System, EntryKind::Text, "Hemisphere"},
    {GeoEntry::CentralMeridian, GeoPart::System, EntryKind::Number, "CentralMeridian"},
    {GeoEntry::FalseEasting, GeoPart::System, EntryKind::Number, "FalseEasting"},
    {GeoEntry::FalseNorthing, GeoPart::System, EntryKind::Number, "FalseNording", "FalseNorthing"},
    {GeoEntry::Height, GeoPart::System, EntryKind::Number, "Height"},
    {GeoEntry::LatitudeOne, GeoPart::System, EntryKind::Number, "LatitudeOne"},
    {GeoEntry::LatitudeTwo, GeoPart::System, EntryKind::Number, "LatitudeTwo"},
    {GeoEntry::LatitudeOfTrueScale, GeoPart::System, EntryKind::Number, "LatitudeOfTrueScale"},
    {GeoEntry::LongitudeOne, GeoPart::System, EntryKind::Number, "LongitudeOne"},
    {GeoEntry::LongitudeTwo, GeoPart::System, EntryKind::Number, "LongitudeTwo"},
    {GeoEntry::LongitudeDownFromPole, GeoPart::System, EntryKind::Number, "LongitudeDownFromPole"},
    {GeoEntry::Orientation, GeoPart::System, EntryKind::Number, "Orientation"},
    {GeoEntry::OriginHeight, GeoPart::System, EntryKind::Number, "OriginHeight"},
    {GeoEntry::OriginLatitude, GeoPart::System, EntryKind::Number, "OriginLatitude"},
    {GeoEntry::OriginLongitude, GeoPart::System, EntryKind::Number, "OriginLongitude"},
    {GeoEntry::ScaleFactor, GeoPart::System, EntryKind::Number, "ScaleFactor"},
    {GeoEntry::StandardParallel, GeoPart::System, EntryKind::Number, "StandardParallel"},
    {GeoEntry::StandardParallelOne, GeoPart::System, EntryKind::Number, "StandardParallelOne"},
    {GeoEntry::StandardParallelTwo, GeoPart::System, EntryKind::Number, "StandardParallelTwo"},
    {GeoEntry::Zone, GeoPart::System, EntryKind::Integer, "Zone"},
    {GeoEntry::Description, GeoPart::Datum | GeoPart::Ellipsoid | GeoPart::Shift, EntryKind::Text, "Description"},
    {GeoEntry::Ellipsoid, GeoPart::Datum, EntryKind::Text, "Ellipsoid", {}, GeoPart::Ellipsoid},
    {GeoEntry::ToWGS84, GeoPart::Datum, EntryKind::Text, "ToWGS84", {}, GeoPart::Shift},
    {GeoEntry::SemiMajorAxis, GeoPart::Ellipsoid, EntryKind::Number, "SemiMajorAxis"},
    {GeoEntry::SemiMinorAxis, GeoPart::Ellipsoid, EntryKind::Number, "SemiMinorAxis"},
    {GeoEntry::InvFlattening, GeoPart::Ellipsoid, EntryKind::Number, "InvFlattening"},
    {GeoEntry::ShiftX, GeoPart::Shift, EntryKind::Number, "dx"},
    {GeoEntry::ShiftY, GeoPart::Shift, EntryKind::Number, "dy"},
    {GeoEntry::ShiftZ, GeoPart::Shift, EntryKind::Number, "dz"},
    {GeoEntry::RotationX, GeoPart::Shift, EntryKind::Number, "rx"},
    {GeoEntry::RotationY, GeoPart::Shift, EntryKind::Number, "ry"},
    {GeoEntry::RotationZ, GeoPart::Shift, EntryKind::Number, "rz"},
    {GeoEntry::Scale, GeoPart::Shift, EntryKind::Number, "sf", {}, 0, 1},
};

} // namespace

static const SEntry& FindEntry(GeoEntry entry, std::uint32_t part, bool is_text)
{
    for (const SEntry& row : Entries)
        if (row.entry == entry && row.parts & part && (row.kind == EntryKind::Text) == is_text) return row;
    ThrowError(Error::InvalidParam);
}

std::optional<std::u16string> CGeoDescription::GetText(GeoEntry entry) const
{
    return PDF::CTextEntry(FindEntry(entry, part_, true).key).Get(&*dictionary_);
}

void CGeoDescription::SetText(GeoEntry entry, std::u16string_view text)
{
    PDF::CTextEntry(FindEntry(entry, part_, true).key).Write(*dictionary_, text);
}

double CGeoDescription::GetNumber(GeoEntry entry) const
{
    const SEntry& row = FindEntry(entry, part_, false);
    PDF::IObject* value = dictionary_->Get(row.key);
    if (!value && !row.other_key.empty()) value = dictionary_->Get(row.other_key);
    if (!value) return row.otherwise;
    const double number = PDF::ReadNumber(value);
    return row.kind == EntryKind::Integer ? std::trunc(number) : number;
}

void CGeoDescription::SetNumber(GeoEntry entry, double value)
{
    const SEntry& row = FindEntry(entry, part_, false);
    if (row.kind == EntryKind::Integer) value = std::trunc(value);
    for (const std::string_view key : {row.key, row.other_key})
        if (!key.empty()) PDF::CNumberEntry(key).Write(*dictionary_, value);
}

ISmartPtr<IGeoDescription> CGeoDescription::GetPart(GeoEntry entry, bool create)
{
    const SEntry& row = FindEntry(entry, part_, true);
    if (!row.inner_part) ThrowError(Error::InvalidParam);
    if (create && !dictionary_->GetDictionary(row.key))
        PDF::NoteOwnPart(PDF::EnsureDictionary(*dictionary_, row.key, true));
    PDF::IDictionary* part = PDF::GetOwn<PDF::IDictionary>(*dictionary_, row.key);
    return part ? MakeRef<CGeoDescription>(part, row.inner_part) : nullptr;
}

} // namespace QV::OGC
