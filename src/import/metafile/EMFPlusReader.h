// The EMF+ records in the comments of a metafile.
#pragma once

#include "import/metafile/RecordData.h"

#include <list>
#include <optional>

namespace QV::GDIPlus {

using Metafile::CDataCursor;
using Metafile::CRecordData;

/// What the upper bits of the flags of records say.
namespace RecordFlag {
/// A colour stands where others have the number of a brush.
constexpr std::uint16_t IsColor = 0x8000;
/// An object that doesn't fit into one comment.
constexpr std::uint16_t Continues = 0x8000;
constexpr std::uint16_t ShortNumbers = 0x4000;
/// Closed lines, non-zero filling, transformations that are applied last.
constexpr std::uint16_t Special = 0x2000;
constexpr std::uint16_t RelativePoints = 0x0800;
} // namespace RecordFlag

constexpr std::uint64_t HeaderSize = 12;

inline std::uint16_t GetFlags(const CRecordData& record)
{
    return record.Get<std::uint16_t>(2);
}
/// Of an object, in the lower half of the flags.
inline std::uint32_t GetNumber(const CRecordData& record)
{
    return GetFlags(record) & 0xFF;
}

/// Takes the records out of one comment after the other, and joins objects that are spread over several.
class CEMFPlusReader {
public:
    enum RecordType : std::uint16_t { Header = 0x4001, GetDC = 0x4004, Object = 0x4008 };

    /// Whether the drawing is told by EMF+ records alone. Nothing for comments that have no header.
    static std::optional<bool> IsComplete(const CRecordData& comment);
    /// Whether a comment has a picture that is a metafile of the kind before EMF.
    static bool HasOldMetafile(const CRecordData& comment);

    /// Hands over type and data of each record. False when the records of GDI count again from there on.
    template<class Receiver>
    bool ParseRecords(const CRecordData& comment, Receiver receive)
    {
        CRecordData rest = comment;
        for (CRecordData record = TakeRecord(rest); !record.IsEmpty(); record = TakeRecord(rest)) {
            const auto type = record.Get<std::uint16_t>(0);
            if (type == Object && GetFlags(record) & RecordFlag::Continues) {
                if (const CRecordData object = AddPiece(record); !object.IsEmpty()) receive(type, object);
                continue;
            }
            receive(type, record);
            if (type == GetDC) return false;
        }
        return true;
    }

private:
    /// Empty at the end, and where a size can't be true.
    static CRecordData TakeRecord(CRecordData& rest);
    /// The whole object with its last piece, else nothing.
    CRecordData AddPiece(const CRecordData& record);

    /// Objects refer to their data as long as the drawing goes on.
    std::list<std::vector<std::uint8_t>> joined_;
    std::uint64_t missing_ = 0;
};

/// Points as the flags say that they are stored.
std::vector<qv_point> TakePoints(CDataCursor& cursor, std::uint64_t count, std::uint16_t flags);
/// Origin and extent, as floats or short.
qv_rect TakeRectangle(CDataCursor& cursor, std::uint16_t flags);

} // namespace QV::GDIPlus
