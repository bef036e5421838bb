/*
 * Finds or makes the measure of a dictionary and wraps it in the class for its type, beside
 * helpers for change numbers, path lengths and copying entries. GetMeasureOf looks under "Measure"
 * and passes what it finds or makes to WrapMeasure. That chooses the class and writes the subtype
 * where a type is given and the dictionary has none.
 */
#include "geo/MeasureGeospatial.h"
#include "geo/MeasureRectilinear.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/OwnParts.h"

namespace QV::PDF {

ISmartPtr<IMeasure> WrapMeasure(IDictionary* measure, IMeasureBBox* owner, MeasureType type)
{
    if (!measure || type > MeasureType::Geospatial) return nullptr;
    const std::string_view subtype = measure->GetNameValue("Subtype");
    // Whatever isn't GEO counts as rectilinear, a missing subtype too.
    if (type == MeasureType::Any)
        type = subtype == "GEO" ? MeasureType::Geospatial : MeasureType::Rectilinear;
    else if (subtype.empty())
        measure->Set("Subtype", measure->GetFactory().MakeName(type == MeasureType::Geospatial ? "GEO" : "RL"));
    if (type == MeasureType::Geospatial) return MakeRef<CMeasureGeospatial>(*measure, owner);
    return MakeRef<CMeasureRectilinear>(*measure, owner);
}

ISmartPtr<IMeasure> GetMeasureOf(IDictionary& dictionary, IMeasureBBox* owner, bool create, MeasureType type)
{
    IDictionary* measure = GetOwn<IDictionary>(dictionary, "Measure");
    // A measure that is there comes back as its own subtype says, whatever type was asked for.
    if (measure || !create) return WrapMeasure(measure, owner);
    if (type != MeasureType::Rectilinear && type != MeasureType::Geospatial) ThrowError(Error::InvalidParam);
    measure = &EnsureDictionary(dictionary, "Measure", true);
    NoteOwnPart(*measure);
    return WrapMeasure(measure, owner, type);
}

std::uint64_t GetLastMeasureChange(IDictionary& measure)
{
    std::uint64_t change = measure.GetLastChange();
    // Units are dictionaries with change numbers of their own, so asking the measure alone is not
    // enough.
    for (const std::string_view key : {"X", "Y", "D"}) {
        IArray* units = measure.GetArray(key);
        if (!units) continue;
        change = std::max(change, units->GetLastChange());
        for (std::uint32_t index = 0; index < units->GetCount(); ++index)
            if (IDictionary* unit = units->GetDictionary(index)) change = std::max(change, unit->GetLastChange());
    }
    return change;
}

double GetPathLength(std::span<const qv_point> points)
{
    double length = 0;
    // Starts at the second point, so one point or none gives 0; (0, 0), (3, 0), (3, 4) gives 7.
    for (std::size_t index = 1; index < points.size(); ++index)
        length += (points[index] - points[index - 1]).GetLength();
    return length;
}

void CopyValues(const IDictionary& source, IDictionary& target, std::initializer_list<std::string_view> keys)
{
    CObjectStorage& storage = target.GetFactory();
    for (const std::string_view key : keys) {
        IObject* value = source.Get(key);
        IArray* list = As<IArray>(value);
        // For a key that is skipped the target keeps what it had.
        if (!value || (value->IsContainer() && !list)) continue;
        if (list) {
            IArray* copies = storage.MakeArray();
            for (std::uint32_t index = 0; index < list->GetCount(); ++index) {
                IObject* element = list->Get(index);
                // Null takes the place of a nested container, so that the elements behind it keep
                // their index.
                copies->Add(element && !element->IsContainer() ? element->Clone(storage) : storage.MakeNull());
            }
            target.Set(key, copies);
        } else {
            target.Set(key, value->Clone(storage));
        }
    }
}

} // namespace QV::PDF
