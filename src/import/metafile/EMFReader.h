// Metafiles (EMF) record by record.
#pragma once

#include "import/metafile/RecordData.h"

#include <optional>

namespace QV::GDI {

using Metafile::CRecordData;

/// Numbers of records that others than their own handler ask for.
namespace Record {
constexpr std::uint32_t Header = 1;
constexpr std::uint32_t EndOfFile = 14;
constexpr std::uint32_t Comment = 70;
} // namespace Record

struct SRecord {
    std::uint32_t type = 0;
    /// With type and size at its start.
    CRecordData data;
};

/// Walks over the records of a file in memory. A copy goes on from the same place, for those who look ahead.
class CEMFReader {
public:
    explicit CEMFReader(const CRecordData& file) : rest_(file) {}

    /// The first record; nothing when the file doesn't begin with a header. Code 0x4005 for one without the signature.
    std::optional<CRecordData> ReadHeader();
    /// Nothing behind the last record, and from a record on whose size can't be true.
    std::optional<SRecord> ReadNext();

private:
    CRecordData rest_;
};

/// What a comment record is for.
enum class CommentKind : std::uint8_t { Other, EMFPlus, SpooledFonts };
CommentKind GetCommentKind(const CRecordData& comment);
/// The EMF+ records in a comment; empty when it claims more than it holds.
CRecordData GetEMFPlusData(const CRecordData& comment);

struct SSpooledFont {
    CRecordData program;
    /// Of a package of glyphs that others add to; 0 for whole fonts.
    std::uint32_t package_key = 0;
    bool is_delta = false;
};
/// Hands over each font in turn; code 0x4005 for one that isn't whole.
template<class Receiver>
void ReadSpooledFonts(const CRecordData& comment, Receiver receive)
{
    enum : std::uint32_t { EngineFont = 2, Type1Font = 4, SubsetFont = 7, DeltaFont = 8 };
    const auto type = comment.Get<std::uint32_t>(20);
    if (type == EngineFont || type == Type1Font) {
        const auto count = comment.Get<std::uint32_t>(32);
        comment.Require(36, count, 4);
        std::uint64_t place = 36 + (std::uint64_t(count) * 4 + 7) / 8 * 8;
        for (std::uint32_t index = 0; index < count; ++index) {
            const auto size = comment.Get<std::uint32_t>(36 + std::uint64_t(index) * 4);
            receive(SSpooledFont{comment.GetPart(place, size)});
            place += (std::uint64_t(size) + 3) / 4 * 4;
        }
    } else if (type == SubsetFont || type == DeltaFont) {
        const auto size = comment.Get<std::uint32_t>(24);
        if (size < 8) ThrowError(Error::InvalidFormat);
        receive(SSpooledFont{comment.GetPart(36, size - 8), comment.Get<std::uint32_t>(28), type == DeltaFont});
    }
}

} // namespace QV::GDI
