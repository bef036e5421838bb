/*
 * Compares two object graphs with a work list instead of recursion. Two containers of one kind
 * count as equal when first met and are queued, and a mismatch found later in any queued pair
 * makes the whole answer false. Other values are settled at once by `CompareAlone`. Each public
 * call builds its own `CComparison`, so neither the visited pairs nor the step budget carry over
 * to the next call.
 */
#include "pdf/core/objects/ObjectComparison.h"

#include "base/Guards.h"
#include "pdf/core/Limits.h"

#include <set>

namespace QV::PDF {

std::optional<bool> CompareAlone(IObject* first, IObject* second)
{
    const bool has_first = first && first->GetType() != ObjectType::Null;
    const bool has_second = second && second->GetType() != ObjectType::Null;
    // Two missing values are equal, one missing value differs from anything present. Past this
    // line both pointers can be used.
    if (!has_first || !has_second) return has_first == has_second;
    if (first->GetType() != second->GetType()) return false;
    switch (first->GetType()) {
    case ObjectType::Boolean: return As<IBoolean>(first)->GetValue() == As<IBoolean>(second)->GetValue();
    case ObjectType::Numeric: return As<INumeric>(first)->GetValue() == As<INumeric>(second)->GetValue();
    case ObjectType::Name: return As<IName>(first)->GetName() == As<IName>(second)->GetName();
    case ObjectType::String: return As<IString>(first)->GetBytes() == As<IString>(second)->GetBytes();
    default: return std::nullopt;
    }
}

static bool HaveSameBytes(const StreamPtr& data, const StreamPtr& other_data)
{
    // Missing data equal only missing data, not a stream of zero bytes.
    if (!data || !other_data) return !data && !other_data;
    if (data->GetSize() != other_data->GetSize()) return false;
    std::string piece(65536, '\0'), other_piece = piece;
    data->Rewind();
    other_data->Rewind();
    // The first stream sets the length of each piece, and the second must deliver as much. With
    // full reads, 150000 bytes come as 65536, 65536 and 18928. Only `read` bytes are compared,
    // since the rest of the buffers is left from the piece before.
    while (const std::uint32_t read = data->Read(piece.data(), std::uint32_t(piece.size())))
        if (other_data->Read(other_piece.data(), read) != read || other_piece.compare(0, read, piece, 0, read) != 0)
            return false;
    return true;
}

bool HaveSameData(IStreamObject& first, IStreamObject& second)
{
    return HaveSameBytes(first.GetRawData(), second.GetRawData());
}

namespace {

class CComparison {
public:
    explicit CComparison(bool unpacks) : unpacks_(unpacks) {}

    bool AreEqual(IObject* first, IObject* second)
    {
        if (!IsSame(first, second)) return false;
        while (!pending_.empty()) {
            // A copy, because the entry is popped and `HaveSameContent` pushes new ones.
            const auto [one, other] = pending_.back();
            pending_.pop_back();
            if (!steps_.TryTake() || !HaveSameContent(*one, *other)) return false;
        }
        return true;
    }

private:
    using Pair = std::pair<IObject*, IObject*>;

    /// Containers are compared later: files have chains of any length.
    bool IsSame(IObject* first, IObject* second)
    {
        const Pair pair(ResolveObject(first), ResolveObject(second));
        if (pair.first == pair.second) return true;
        if (const std::optional<bool> result = CompareAlone(pair.first, pair.second)) return *result;
        // Marked before its content is compared, so cycles end: if A and B each lead back to
        // themselves, the pair (A, B) turns up again but is not queued twice.
        if (visited_.insert(pair).second) pending_.push_back(pair);
        return true;
    }

    // `CompareAlone` has already refused pairs of different types, so casts that fit `first` fit
    // `second`, too.
    bool HaveSameContent(IObject& first, IObject& second)
    {
        if (const IArray* list = As<IArray>(&first)) {
            const IArray& other = *As<IArray>(&second);
            if (list->GetCount() != other.GetCount()) return false;
            for (std::uint32_t index = 0; index < list->GetCount(); ++index)
                if (!IsSame(list->GetRaw(index), other.GetRaw(index))) return false;
            return true;
        }
        IDictionary &one = *AsDictionary(&first), &other = *AsDictionary(&second);
        IStreamObject *stream = As<IStreamObject>(&first), *other_stream = As<IStreamObject>(&second);
        const bool is_unpacked = stream && unpacks_;
        for (const auto& entry : one.GetEntries())
            if (!(is_unpacked && IsPacking(entry.key)) && !IsSame(entry.value, other.GetRaw(entry.key))) return false;
        // The first loop has compared the keys of `one`. What is left are keys that only `other`
        // has, and these may only lead to null.
        for (const auto& entry : other.GetEntries())
            if (!(is_unpacked && IsPacking(entry.key)) && !one.GetRaw(entry.key) && !IsSame(nullptr, entry.value))
                return false;
        if (is_unpacked) return HaveSameBytes(stream->GetDecodedData(), other_stream->GetDecodedData());
        return !stream || HaveSameData(*stream, *other_stream);
    }
    // These entries may differ although the decoded data agree. They are passed over in streams
    // only; a plain dictionary with such a key is still compared by it.
    static bool IsPacking(std::string_view key)
    {
        return key == "Length" || key == "Filter" || key == "DecodeParms" || key == "DL";
    }

    const bool unpacks_;
    std::vector<Pair> pending_;
    std::set<Pair> visited_;
    CStepBudget steps_{Limits::ComparisonSteps};
};

} // namespace

bool AreEqual(IObject* first, IObject* second)
{
    return CComparison(false).AreEqual(first, second);
}

bool AreEqualUnpacked(IObject* first, IObject* second)
{
    return CComparison(true).AreEqual(first, second);
}

} // namespace QV::PDF
