// The rows of one cross-reference section, in both forms.
#include "base/Guards.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/Limits.h"
#include "pdf/core/reading/XRefTable.h"

namespace QV::PDF {

static std::uint32_t CheckRange(std::uint64_t first, std::uint64_t count)
{
    if (first + count > Limits::ObjectNumber) ThrowError(Error::InvalidFormat);
    return std::uint32_t(first + count);
}

static XRefEntry ReadClassicRow(CStreamReader& reader)
{
    std::uint64_t place;
    std::uint32_t generation;
    if (!reader.ReadUnsigned64(place) || !reader.ReadUnsigned(generation)) ThrowError(Error::InvalidFormat);
    reader.SkipWhitespace();
    const std::uint8_t kind = reader.PeekByte();
    if (kind != 'f' && kind != 'n') ThrowError(Error::InvalidFormat);
    reader.Next();
    XRefEntry entry;
    entry.kind = kind == 'n' ? XRefKind::InUse : XRefKind::Free;
    entry.generation = std::uint16_t(generation);
    entry.place = place;
    return entry;
}

std::uint32_t ReadClassicSection(CStreamReader& reader, XRefRevision& revision, CStepBudget& rows)
{
    std::uint32_t end = 0;
    while (!reader.ExpectKeyword("trailer")) {
        std::uint32_t first, count;
        if (!reader.ReadUnsigned(first) || !reader.ReadUnsigned(count)) ThrowError(Error::InvalidFormat);
        end = std::max(end, CheckRange(first, count));
        if (count == 0) continue;
        // The rows grow as they are read: the count may promise more than the file has.
        XRefSubsection subsection{first, {}};
        subsection.entries.reserve(std::min(count, 4096u));
        for (std::uint32_t row = 0; row < count; ++row) {
            rows.Take();
            subsection.entries.push_back(ReadClassicRow(reader));
        }
        revision.subsections.push_back(std::move(subsection));
    }
    revision.trailer = As<IDictionary>(reader.ParseObject());
    if (!revision.trailer) ThrowError(Error::InvalidFormat);

    // Some writers begin their table with object 1 but list object 0, the head of the free ones.
    if (!revision.subsections.empty()) {
        XRefSubsection& first = revision.subsections.front();
        const XRefEntry& head = first.entries.front();
        if (first.first == 1 && head.kind == XRefKind::Free && head.generation == 65535) first.first = 0;
    }
    return end;
}

namespace {

struct FieldWidths {
    std::uint32_t widths[3];
    std::uint32_t GetRowSize() const { return widths[0] + widths[1] + widths[2]; }
};

FieldWidths ReadWidths(IStreamObject& stream)
{
    IArray* array = stream.GetArray("W");
    if (!array || array->GetCount() < 3) ThrowError(Error::InvalidFormat);
    FieldWidths fields{};
    for (std::uint32_t index = 0; index < 3; ++index) {
        const INumeric* width = array->GetNumeric(index);
        fields.widths[index] = width ? std::uint32_t(std::clamp(width->GetInteger(), 0, 64)) : 0;
    }
    if (fields.GetRowSize() == 0) ThrowError(Error::InvalidFormat);
    return fields;
}

std::uint64_t ReadField(const std::uint8_t*& bytes, std::uint32_t width)
{
    std::uint64_t value = 0;
    for (; width; --width) value = value << 8 | *bytes++;
    return value;
}

XRefEntry ReadStreamRow(const std::uint8_t* bytes, const FieldWidths& fields)
{
    const std::uint64_t kind = fields.widths[0] ? ReadField(bytes, fields.widths[0]) : 1;
    const std::uint64_t second = ReadField(bytes, fields.widths[1]);
    const std::uint64_t third = ReadField(bytes, fields.widths[2]);
    XRefEntry entry;
    if (kind > 2) return entry;
    entry.kind = XRefKind(kind);
    entry.place = second;
    if (entry.kind == XRefKind::Compressed)
        entry.index = std::uint32_t(third);
    else
        entry.generation = std::uint16_t(third);
    return entry;
}

/// The decoded rows, read once from front to back.
class CRows {
public:
    CRows(const StreamPtr& data, const FieldWidths& fields) : fields_(fields)
    {
        bytes_.resize(data->GetSize());
        data->Rewind();
        if (!bytes_.empty()) bytes_.resize(data->Read(bytes_.data(), std::uint32_t(bytes_.size())));
    }

    XRefSubsection ReadSubsection(std::uint32_t first, std::uint32_t count)
    {
        const std::uint64_t needed = std::uint64_t(count) * fields_.GetRowSize();
        if (needed > bytes_.size() - position_) ThrowError(Error::OutOfRange);
        XRefSubsection subsection{first, {}};
        subsection.entries.reserve(count);
        for (std::uint32_t row = 0; row < count; ++row) {
            subsection.entries.push_back(ReadStreamRow(bytes_.data() + position_, fields_));
            position_ += fields_.GetRowSize();
        }
        return subsection;
    }

private:
    FieldWidths fields_;
    std::vector<std::uint8_t> bytes_;
    std::size_t position_ = 0;
};

std::uint32_t GetIndexNumber(IArray& array, std::uint32_t index)
{
    const INumeric* number = As<INumeric>(array.GetRaw(index));
    return number ? std::uint32_t(std::max(number->GetInteger(), 0)) : 0;
}

} // namespace

std::uint32_t ReadStreamSection(IStreamObject& stream, XRefRevision& revision, CStepBudget& budget)
{
    const FieldWidths fields = ReadWidths(stream);
    const INumeric* size = stream.GetNumeric("Size");
    if (!size) ThrowError(Error::InvalidFormat);
    struct SRange {
        std::uint32_t first;
        std::uint32_t count;
    };
    std::vector<SRange> ranges;
    if (IArray* index = stream.GetArray("Index")) {
        for (std::uint32_t pair = 0; pair < index->GetCount(); pair += 2)
            ranges.push_back({GetIndexNumber(*index, pair), GetIndexNumber(*index, pair + 1)});
    } else {
        ranges.push_back({0, std::uint32_t(std::max(size->GetInteger(), 0))});
    }

    std::uint32_t end = 0;
    std::uint64_t bytes = 0;
    for (const SRange& range : ranges) {
        end = std::max(end, CheckRange(range.first, range.count));
        budget.Take(range.count);
        bytes += std::uint64_t(range.count) * fields.GetRowSize();
    }
    // Some writers have more rows than they list.
    constexpr std::uint64_t surplus = 1 << 20;
    COutputBudget output(2 * bytes + surplus);
    CRows rows(stream.GetOwner().DecodeStream(stream, false, &output), fields);
    for (const SRange& range : ranges) revision.subsections.push_back(rows.ReadSubsection(range.first, range.count));
    if (!revision.trailer) revision.trailer = &stream;
    stream.GetDataSlot() = nullptr;
    return end;
}

} // namespace QV::PDF
