#include "import/metafile/EMFReader.h"

namespace QV::GDI {

std::optional<CRecordData> CEMFReader::ReadHeader()
{
    constexpr std::uint32_t least_size = 88, signature = 0x464D4520;
    const std::optional<SRecord> first = ReadNext();
    if (!first || first->type != Record::Header || first->data.GetSize() < least_size) return std::nullopt;
    if (first->data.Get<std::uint32_t>(40) != signature) ThrowError(Error::InvalidFormat);
    return first->data;
}

std::optional<SRecord> CEMFReader::ReadNext()
{
    constexpr std::uint32_t least_size = 8;
    if (rest_.GetSize() < least_size) return std::nullopt;
    const auto size = rest_.Get<std::uint32_t>(4);
    if (size < least_size || size > rest_.GetSize()) return std::nullopt;
    const SRecord record{rest_.Get<std::uint32_t>(0), rest_.GetPart(0, size)};
    rest_ = rest_.GetRest(size);
    return record;
}

CommentKind GetCommentKind(const CRecordData& comment)
{
    constexpr std::uint32_t emf_plus = 0x2B464D45, spool = 0, font = 0x544F4E46;
    if (comment.GetSize() < 28) return CommentKind::Other;
    const auto identifier = comment.Get<std::uint32_t>(12);
    if (identifier == emf_plus) return CommentKind::EMFPlus;
    return identifier == spool && comment.Get<std::uint32_t>(16) == font ? CommentKind::SpooledFonts
                                                                         : CommentKind::Other;
}

CRecordData GetEMFPlusData(const CRecordData& comment)
{
    const auto size = comment.Get<std::uint32_t>(8);
    return size < 4 || std::uint64_t(size) + 12 > comment.GetSize() ? CRecordData() : comment.GetPart(16, size - 4);
}

} // namespace QV::GDI
