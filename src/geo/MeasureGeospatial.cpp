/*
 * Reads and writes the dictionary of a map: its control points, the units asked for and its
 * coordinate systems. Points and systems are handed out as new small objects over the same
 * dictionary, so two of them for one map work on the same entries. Control points stand in two
 * lists, LPTS for the page and GPTS for the earth, which are joined by index and must grow and
 * shrink together. Units are names in the array PDU, found by patterns in tables whose order is
 * that of the public enumerations.
 */
#include "geo/MeasureGeospatial.h"

#include "geo/NumberLists.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/OwnParts.h"

namespace QV::PDF {

static constexpr CIntegerEntry<std::int32_t> RegisterNumber{"EPSG"};
static constexpr CTextEntry WellKnownText{"WKT"};

namespace {

class CGeoPoints final : public CRefCounter<IGeoPoints> {
public:
    explicit CGeoPoints(IDictionary& measure) : positions_(&measure, "LPTS"), places_(&measure, "GPTS") {}

    // The places decide the count, and a number without its partner isn't counted: nine numbers
    // make four points.
    std::uint32_t GetCount() const override { return places_.GetCount() / 2; }
    qv_point GetPoint(std::uint32_t index) const override { return positions_.GetPair(Check(index, GetCount())); }
    void SetPoint(std::uint32_t index, const qv_point& point) override
    {
        positions_.SetPair(Check(index, GetCount()), point);
    }
    void InsertPoint(std::uint32_t index, const qv_point& point) override;
    void RemovePoint(std::uint32_t index) override;
    // The file has the latitude first.
    double GetLatitude(std::uint32_t index) const override { return places_.GetPair(Check(index, GetCount())).x; }
    void SetLatitude(std::uint32_t index, double latitude) override
    {
        // `GetLongitude` checks the index before anything is written, and keeps the other half of
        // the pair.
        places_.SetPair(index, {latitude, GetLongitude(index)});
    }
    double GetLongitude(std::uint32_t index) const override { return places_.GetPair(Check(index, GetCount())).y; }
    void SetLongitude(std::uint32_t index, double longitude) override
    {
        places_.SetPair(index, {GetLatitude(index), longitude});
    }

private:
    CNumberList positions_, places_;
};

class CGeoCoordSystem final : public CRefCounter<IGeoCoordSystem> {
public:
    explicit CGeoCoordSystem(IDictionary* system) : system_(system) {}

    bool IsProjected() const override { return system_->GetNameValue("Type") == "PROJCS"; }
    void SetProjected(bool is_projected) override
    {
        // A missing type reads as not projected, so setting false there writes nothing.
        if (is_projected != IsProjected())
            system_->Set("Type", system_->GetFactory().MakeName(is_projected ? "PROJCS" : "GEOGCS"));
    }
    std::int32_t GetEPSG() const override { return RegisterNumber.Get(&*system_); }
    void SetEPSG(std::int32_t number) override { RegisterNumber.Write(*system_, number); }
    std::optional<std::u16string> GetWKT() const override { return WellKnownText.Get(&*system_); }
    void SetWKT(std::optional<std::u16string_view> text) override { WellKnownText.Write(*system_, text); }

private:
    CObjectHandle<IDictionary> system_;
};

/// A name is known by its first letters: "?" stands for any letter, "*" for the rest.
struct SUnit {
    std::string_view pattern, name;
    // How many of the unit make one metre, square metre or degree: .001 for kilometres.
    double factor;
};
// The index in each table is the enumeration's value less one: `Foot` is 3 and stands at index 2.
// Another order here would change the meaning of the numbers that hosts store.
constexpr SUnit LinearUnits[] = {{"M", "M", 1},
                                 {"K*", "KM", .001},
                                 {"F*", "FT", 3.2808398950131},
                                 {"U*", "USFT", 3.2808334366796},
                                 {"MI*", "MI", .00062137119223733},
                                 {"N*", "NM", .00053995680345572}};
constexpr SUnit AreaUnits[] = {{"S?M", "SQM", 1},
                               {"H*", "HA", .0001},
                               {"S?K*", "SQKM", .000001},
                               {"S?F*", "SQFT", 10.7638673611111},
                               {"A*", "A", .00024710538146717},
                               {"S?MI*", "SQMI", .00000038610215854245}};
constexpr SUnit AngularUnits[] = {{"D*", "DEG", 1}, {"G*", "GRD", 10.0 / 9}};
// By the place in PDU: length, area, angle.
constexpr std::span<const SUnit> Units[] = {LinearUnits, AreaUnits, AngularUnits};

} // namespace

void CGeoPoints::InsertPoint(std::uint32_t index, const qv_point& point)
{
    const std::uint32_t count = GetCount();
    Check(index, count + 1);
    // Read before the lists change. With four points, index 1 takes the place of point 1, and
    // index 4, which appends, that of point 3. The first point of an empty list gets 0, 0.
    const qv_point place = count ? places_.GetPair(std::min(index, count - 1)) : qv_point();
    positions_.InsertPair(index, point);
    places_.InsertPair(index, place);
}

void CGeoPoints::RemovePoint(std::uint32_t index)
{
    Check(index, GetCount());
    // With the last point both lists are emptied whole, so that no odd number stays behind to be
    // paired with a later point.
    if (GetCount() == 1) {
        positions_.Clear();
        return places_.Clear();
    }
    positions_.RemovePair(index);
    places_.RemovePair(index);
}

// Letters must agree in case, too. Without a star the lengths must be equal, which keeps square
// metres and square miles apart: SQMI fits S?M for three letters but is one too long, and is left
// for S?MI*.
static bool Matches(std::string_view name, std::string_view pattern)
{
    for (std::size_t index = 0; index < pattern.size(); ++index) {
        if (pattern[index] == '*') return true;
        if (index >= name.size() || (pattern[index] != '?' && pattern[index] != name[index])) return false;
    }
    return name.size() == pattern.size();
}

// Gives the table index plus one, so that 0 is left for `None`: no array, too short a one, an
// entry that is no name, or a name that no pattern fits. KMT fits K* at index 1 and gives 2,
// `Kilometre`.
std::uint32_t CMeasureGeospatial::GetUnit(std::uint32_t place) const
{
    const IArray* names = GetObject().GetArray("PDU");
    const IName* name = names && place < names->GetCount() ? names->GetName(place) : nullptr;
    for (std::uint32_t index = 0; name && index < Units[place].size(); ++index)
        if (Matches(name->GetName(), Units[place][index].pattern)) return index + 1;
    return 0;
}

void CMeasureGeospatial::SetUnit(std::uint32_t place, std::uint32_t unit)
{
    if (unit == 0) ThrowError(Error::InvalidParam);
    // Numbers beyond the table are passed over without an error, and the old unit stays.
    if (unit > Units[place].size()) return;
    // Nulls fill the places before the one set, since its place alone tells what a unit is for.
    // Setting the angle in an empty array leaves null, null and DEG.
    IArray& names = EnsureOwnArray(GetObject(), "PDU");
    while (names.GetCount() <= place) names.Add(names.GetFactory().MakeNull());
    names.Set(place, names.GetFactory().MakeName(Units[place][unit - 1].name));
}

// 1 for a unit that isn't set or known, which leaves metres, square metres and degrees as they
// are.
double CMeasureGeospatial::GetUnitFactor(std::uint32_t place) const
{
    const std::uint32_t unit = GetUnit(place);
    return unit ? Units[place][unit - 1].factor : 1;
}

ISmartPtr<IPointsView> CMeasureGeospatial::GetBounds()
{
    return MakeRef<CPointsView>(CNumberList(&GetObject(), "Bounds"));
}

ISmartPtr<IGeoPoints> CMeasureGeospatial::GetGeoPoints()
{
    return MakeRef<CGeoPoints>(GetObject());
}

ISmartPtr<IGeoCoordSystem> CMeasureGeospatial::GetSystem(std::string_view key, bool create, bool is_projected)
{
    // `is_projected` counts for a new system only; one that is there keeps its type.
    if (create && !GetObject().GetDictionary(key))
        NoteOwnPart(EnsureDictionary(GetObject(), key, true, is_projected ? "PROJCS" : "GEOGCS"));
    IDictionary* system = GetOwn<IDictionary>(GetObject(), key);
    return system ? MakeRef<CGeoCoordSystem>(system) : nullptr;
}

void CMeasureGeospatial::CopyTo(IMeasure& target) const
{
    // Throws for a target of another type, before anything is copied.
    IDictionary& copy = GetTarget<CMeasureGeospatial>(target);
    CopyValues(GetObject(), copy, {"GPTS", "LPTS", "Bounds", "PDU"});
    for (const std::string_view key : {"GCS", "DCS"}) {
        const IDictionary* system = GetObject().GetDictionary(key);
        // A system that the source lacks stays as it is in the target.
        if (!system) continue;
        // A new dictionary, so that later changes to the system of one map don't reach the other.
        IDictionary* system_copy = copy.GetFactory().MakeDictionary();
        CopyValues(*system, *system_copy, {"Type", "EPSG", "WKT"});
        copy.Set(key, system_copy);
    }
}

} // namespace QV::PDF
