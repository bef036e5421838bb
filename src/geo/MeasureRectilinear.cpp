/*
 * Measures on drawings with a scale and writes the results as text. A provider holds points in
 * page coordinates and a reference to its measure; for each result it asks the measure for a
 * matrix, brings a copy of the points into the drawing's units and computes there. The matrix
 * comes from the origin, the first units of X and Y and the factor between the axes, all read from
 * the dictionary at that time, so a provider follows later changes. Formatting is a separate step,
 * which takes a value and the list of units for its quantity.
 */
#include "geo/MeasureRectilinear.h"

#include "geo/MeasureUnits.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/graphics/GeometryFunctions.h"

namespace QV::PDF {

static constexpr CTextEntry Ratio{"R"};
// The standard has the second name, older programs the first.
static constexpr CNumberEntry FactorOfY{"CXY"}, StandardFactorOfY{"CYX"};

namespace {

class CRectilinearProvider final : public CMeasurePoints<IRectilinearProvider> {
public:
    explicit CRectilinearProvider(CMeasureRectilinear& measure) : measure_(&measure) {}

    bool CanMeasure(Quantity quantity) const override;
    double Measure(Quantity quantity) const override;
    bool CanFormat(Quantity quantity) const override
    {
        // Needs enough points as well as a list of units, while `Format` itself looks only for the
        // list.
        return CanMeasure(quantity) && measure_->GetFormatsOf(quantity);
    }
    std::u16string Format(Quantity quantity, double value) const override;

private:
    // Keeps the measure alive for as long as the provider is.
    ISmartPtr<CMeasureRectilinear> measure_;
};

} // namespace

// The fewest points that each quantity needs. `Measure` relies on this before it takes points by
// index.
bool CRectilinearProvider::CanMeasure(Quantity quantity) const
{
    switch (quantity) {
    case Quantity::X:
    case Quantity::Y: return GetCount() >= 1;
    case Quantity::Distance:
    case Quantity::Length:
    case Quantity::Slope: return GetCount() >= 2;
    case Quantity::Area:
    case Quantity::Angle: return GetCount() >= 3;
    default: return false;
    }
}

double CRectilinearProvider::Measure(Quantity quantity) const
{
    if (!CanMeasure(quantity)) ThrowError(Error::InvalidUse);
    // These three take each axis in its own unit. The others combine x and y, so y must first be
    // brought to the unit of x.
    const bool mixes_axes = quantity != Quantity::X && quantity != Quantity::Y && quantity != Quantity::Slope;
    // A copy, since the points kept must stay in page coordinates for the next measurement.
    std::vector<qv_point> points = GetPoints();
    measure_->GetMatrix(mixes_axes).TransformPoints(points.data(), points.size());
    switch (quantity) {
    case Quantity::X: return points.back().x;
    case Quantity::Y: return points.back().y;
    // Straight from the first point to the last, whatever lies between: (0, 0), (3, 0) and (3, 4)
    // have the distance 5, but the length 7.
    case Quantity::Distance: return (points.back() - points.front()).GetLength();
    case Quantity::Area: return Graphics::GetPolygonArea(points);
    case Quantity::Angle: return Graphics::GetUnsignedAngle(points[2] - points[1], points[1] - points[0]);
    case Quantity::Slope: return Graphics::GetSlope(points.front(), points.back());
    default: return GetPathLength(points);
    }
}

std::u16string CRectilinearProvider::Format(Quantity quantity, double value) const
{
    const ISmartPtr<IMeasureFormatter> formats = measure_->GetFormatsOf(quantity);
    if (!formats) ThrowError(Error::InvalidParam);
    // Lengths along an axis have the first unit's factor in them.
    return FormatMeasured(*formats, value, quantity == Quantity::X || quantity == Quantity::Y);
}

ISmartPtr<IMeasureProvider> CMeasureRectilinear::CreateProvider()
{
    return MakeRef<CRectilinearProvider>(*this);
}

std::optional<std::u16string> CMeasureRectilinear::GetRatio() const
{
    return Ratio.Get(&GetObject());
}

void CMeasureRectilinear::SetRatio(std::u16string_view ratio)
{
    Ratio.Write(GetObject(), ratio);
}

double CMeasureRectilinear::GetCXY() const
{
    // CXY wins when both are there, and a CXY that is no number is passed over.
    return (GetObject().GetNumeric("CXY") ? FactorOfY : StandardFactorOfY).Get(&GetObject());
}

void CMeasureRectilinear::SetCXY(double factor)
{
    // Writing the same value again would add the second name to a file that has only one.
    if (factor == GetCXY()) return;
    FactorOfY.Write(GetObject(), factor);
    StandardFactorOfY.Write(GetObject(), factor);
}

bool CMeasureRectilinear::GetOrigin(qv_point& origin) const
{
    IArray* numbers = GetObject().GetArray("O");
    // `origin` is left as it was unless the array starts with two numbers; `GetMatrix` then turns
    // to the owner's box.
    if (!numbers || numbers->GetCount() < 2 || !numbers->GetNumeric(0) || !numbers->GetNumeric(1)) return false;
    origin = ArrayToPoints(numbers)[0];
    return true;
}

void CMeasureRectilinear::SetOrigin(const qv_point& origin)
{
    GetObject().Set("O", PointsToArray(GetObject().GetFactory(), {&origin, 1}));
}

ISmartPtr<IMeasureFormatter> CMeasureRectilinear::GetFormats(std::string_view key, bool create)
{
    // A new list is empty, so `GetFirstFactor` finds nothing in it until a unit is added.
    if (create) EnsureArray(GetObject(), key);
    if (!GetObject().GetArray(key)) return nullptr;
    return MakeRef<CMeasureFormatter>(&GetObject(), key);
}

ISmartPtr<IMeasureFormatter> CMeasureRectilinear::GetFormatsOf(Quantity quantity)
{
    switch (quantity) {
    case Quantity::X: return GetFormats("X", false);
    // Without Y, both axes share the units of X, as they do in `GetMatrix`.
    case Quantity::Y: return GetFormats(GetObject().GetArray("Y") ? "Y" : "X", false);
    case Quantity::Distance:
    case Quantity::Length: return GetFormats("D", false);
    case Quantity::Area: return GetFormats("A", false);
    case Quantity::Angle: return GetFormats("T", false);
    case Quantity::Slope: return GetFormats("S", false);
    default: return nullptr;
    }
}

// Empty when the list is missing, has no entries or gives no unit for its first one, so that the
// caller can choose what to use instead.
std::optional<double> CMeasureRectilinear::GetFirstFactor(std::string_view key)
{
    const ISmartPtr<IMeasureFormatter> formats = GetFormats(key, false);
    const ISmartPtr<IMeasureUnit> unit = formats && formats->GetCount() ? formats->GetUnit(0) : nullptr;
    return unit ? std::optional(unit->GetFactor()) : std::nullopt;
}

qv_matrix CMeasureRectilinear::GetMatrix(bool mixes_axes)
{
    qv_point origin;
    // The origin in the file comes first, then the corner of the owner's box, then 0, 0.
    if (qv_rect box; !GetOrigin(origin) && GetOwnerBox(box)) origin = box.GetOrigin();
    const double x = GetFirstFactor("X").value_or(1);
    const std::optional<double> y = GetFirstFactor("Y");
    // Without a Y of its own, y is already in the unit of X and needs no factor. One of 0 is
    // ignored, as it would flatten every shape.
    const double factor = mixes_axes && y && GetCXY() != 0 ? GetCXY() : 1;
    // With the origin (100, 100), X .5, Y 2 and CXY .25, the point (300, 200) becomes (100, 200),
    // or (100, 50) when the axes are mixed.
    return qv_matrix::Translation(-origin.x, -origin.y) * qv_matrix::Scaling(x, y.value_or(x) * factor);
}

static IArray* CopyUnits(IArray& units, CObjectStorage& storage)
{
    IArray* copies = storage.MakeArray();
    for (std::uint32_t index = 0; index < units.GetCount(); ++index) {
        const IDictionary* unit = units.GetDictionary(index);
        // What is no dictionary is dropped, and the units after it move up.
        if (!unit) continue;
        IDictionary* copy = storage.MakeDictionary();
        CopyValues(*unit, *copy, {"U", "C", "F", "D", "FD", "RD", "RT", "PS", "SS"});
        copies->Add(copy);
    }
    return copies;
}

void CMeasureRectilinear::CopyTo(IMeasure& target) const
{
    IDictionary& copy = GetTarget<CMeasureRectilinear>(target);
    CopyValues(GetObject(), copy, {"R", "CXY", "CYX", "O"});
    // Lists are copied unit by unit into new objects from the target's factory. Where the source
    // has no list, the target keeps its own.
    for (const std::string_view key : {"X", "Y", "D", "A", "T", "S"})
        if (IArray* units = GetObject().GetArray(key)) copy.Set(key, CopyUnits(*units, copy.GetFactory()));
}

} // namespace QV::PDF
