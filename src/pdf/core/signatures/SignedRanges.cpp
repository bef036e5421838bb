#include "pdf/core/signatures/SignedRanges.h"

#include "base/Ascii.h"
#include "pdf/core/Limits.h"

#include <algorithm>

namespace QV::PDF {

namespace {

/// The bytes of one hexadecimal string; nothing when the text has anything else in it.
std::optional<std::string> ParseHexString(std::string_view text)
{
    while (!text.empty() && Ascii::IsBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && Ascii::IsBlank(text.back())) text.remove_suffix(1);
    if (text.size() < 2 || text.front() != '<' || text.back() != '>') return std::nullopt;
    std::string bytes;
    bytes.reserve(text.size() / 2);
    int high = -1;
    for (const char character : text.substr(1, text.size() - 2)) {
        if (Ascii::IsBlank(character)) continue;
        const int digit = Ascii::GetHexValue(character);
        if (digit < 0) return std::nullopt;
        if (high >= 0) bytes += char(high << 4 | digit);
        high = high < 0 ? digit : -1;
    }
    if (high >= 0) bytes += char(high << 4);
    return bytes;
}

} // namespace

bool CSignedRanges::ReachesEnd() const
{
    return end_ == file_->GetSize();
}

std::uint32_t CSignedRanges::Read(void* buffer, std::uint32_t count)
{
    const bool before_gap = position_ < gap_start_;
    const std::uint64_t start = before_gap ? position_ : position_ - gap_start_ + gap_end_;
    const std::uint64_t left = (before_gap ? gap_start_ : end_) - start;
    if (left == 0) return 0;
    file_->Seek(start);
    const std::uint32_t read = file_->Read(buffer, std::uint32_t(std::min<std::uint64_t>(count, left)));
    position_ += read;
    return read;
}

std::uint32_t CSignedRanges::Write(const void*, std::uint32_t)
{
    ThrowError(Error::InvalidUse);
}

ISmartPtr<CSignedRanges> ReadSignedRanges(const StreamPtr& file, const std::vector<std::int64_t>& numbers)
{
    if (!file) return nullptr;
    const std::int64_t size = std::int64_t(file->GetSize());
    std::vector<std::pair<std::int64_t, std::int64_t>> ranges;
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) {
        const std::int64_t start = numbers[i], length = numbers[i + 1];
        if (length == 0) continue;
        if (start < 0 || length < 0 || start > size || length > size - start || ranges.size() == 2) return nullptr;
        ranges.emplace_back(start, start + length);
    }
    if (ranges.size() != 2 || ranges[0].first != 0) return nullptr;
    const std::int64_t gap_start = ranges[0].second, gap_end = ranges[1].first;
    if (gap_end <= gap_start || std::uint64_t(gap_end - gap_start) > Limits::SignatureGap) return nullptr;
    auto contents = ParseHexString(ReadStreamPart(*file, std::uint64_t(gap_start), std::uint64_t(gap_end - gap_start)));
    if (!contents) return nullptr;
    return MakeRef<CSignedRanges>(file, std::uint64_t(gap_start), std::uint64_t(gap_end),
                                  std::uint64_t(ranges[1].second), std::move(*contents));
}

} // namespace QV::PDF
