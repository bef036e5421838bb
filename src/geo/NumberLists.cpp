/*
 * Reads and writes numbers in arrays that may hold them as strings, singly or as pairs of x and y.
 * Values from callers pass through MakeNumber, which refuses what isn't finite, and ReadNumber
 * takes either form back. Pair n is at elements 2n and 2n + 1 of the array, which is looked up
 * under its key on each call.
 */
#include "geo/NumberLists.h"

#include "base/Numbers.h"
#include "pdf/core/objects/OwnParts.h"

namespace QV::PDF {

double ReadNumber(IObject* object)
{
    if (const INumeric* number = As<INumeric>(object)) return number->GetValue();
    const IString* text = As<IString>(object);
    if (!text) return 0;
    const std::string_view bytes = text->GetBytes();
    // For blank text the search gives npos, at which substr would throw; the end of the text leads
    // to 0 instead.
    const std::size_t start = std::min(bytes.find_first_not_of(" \t\r\n"), bytes.size());
    return ParseNumber<double>(bytes.substr(start)).value_or(0);
}

/// Twelve digits without zeros at their end, but always with a point: "1.", "0.25", "1.e-04".
static std::string FormatNumber(double value)
{
    // Without a sign the first digit is at 0 and the others start at 2, so they can be cut out by
    // position: 0.25 gives "25" with exponent -1.
    const std::string text = FormatExponent(std::fabs(value), 11);
    const std::size_t end = text.find('e');
    std::string digits = text[0] + text.substr(2, end - 2);
    while (digits.size() > 1 && digits.ends_with('0')) digits.pop_back();
    const int exponent = ParseNumber<int>(std::string_view(text).substr(end + 1)).value_or(0);
    const std::string sign = value < 0 ? "-" : "";
    if (exponent == -1) return sign + "0." + digits;
    // Twelve digits reach up to exponent 11; larger ones, and those below -1, stay written as
    // exponents.
    if (exponent < 0 || exponent > 11) return sign + digits.insert(1, ".") + text.substr(end);
    const std::size_t whole = std::size_t(exponent) + 1;
    // The digits "15" with exponent 3 are padded to "1500" before the point goes behind them.
    if (digits.size() < whole) digits.resize(whole, '0');
    return sign + digits.insert(whole, ".");
}

IObject* MakeNumber(CObjectStorage& storage, double value, bool as_text)
{
    if (!std::isfinite(value)) ThrowError(Error::InvalidParam);
    if (as_text) return storage.MakeString(FormatNumber(value));
    return storage.MakeNumber(value);
}

double GetNumberAt(const IArray* array, std::uint32_t index)
{
    return array && index < array->GetCount() ? ReadNumber(array->Get(index)) : 0;
}

static void FillUpTo(IArray& array, std::uint32_t count)
{
    while (array.GetCount() < count) array.Add(array.GetFactory().MakeNumber(0));
}

void SetNumberAt(IArray& array, std::uint32_t index, double value, bool as_text)
{
    // Made first, so that a value that isn't finite leaves the array unchanged.
    IObject* number = MakeNumber(array.GetFactory(), value, as_text);
    FillUpTo(array, index);
    if (index < array.GetCount())
        array.Set(index, number);
    else
        array.Add(number);
}

qv_point CNumberList::GetPair(std::uint32_t index) const
{
    return {GetNumberAt(GetArray(), 2 * index), GetNumberAt(GetArray(), 2 * index + 1)};
}

void CNumberList::SetPair(std::uint32_t index, const qv_point& pair)
{
    IArray& array = EnsureOwnArray(*owner_, key_);
    SetNumberAt(array, 2 * index, pair.x, as_text_);
    SetNumberAt(array, 2 * index + 1, pair.y, as_text_);
}

void CNumberList::InsertPair(std::uint32_t index, const qv_point& pair)
{
    CObjectStorage& storage = owner_->GetFactory();
    // Both are made before the array is touched, so a y that is refused can't leave half a pair.
    IObject *x = MakeNumber(storage, pair.x, as_text_), *y = MakeNumber(storage, pair.y, as_text_);
    IArray& array = EnsureOwnArray(*owner_, key_);
    FillUpTo(array, 2 * index);
    array.Insert(x, 2 * index);
    array.Insert(y, 2 * index + 1);
}

void CNumberList::RemovePair(std::uint32_t index)
{
    // Goes from y to x, since removing x first would move y. In an array of odd length the last
    // pair has no y to remove.
    for (std::uint32_t place = 2 * index + 2; place-- > 2 * index;)
        if (place < GetCount()) GetOwn<IArray>(*owner_, key_)->Remove(place);
}

} // namespace QV::PDF
