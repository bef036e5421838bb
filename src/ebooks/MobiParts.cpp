// KF8 books keep each of their files as a frame and the fragments that belong into it.
#include "base/Guards.h"
#include "ebooks/MobiReader.h"
#include "platform/Log.h"

#include <algorithm>

namespace QV::PALM {

namespace {

/// A file being put together from pieces of the text.
class CPartBuilder {
public:
    // The pieces are views into the text, which has to outlive the builder. Inserting thus moves
    // views and no text; the bytes are copied once, in Join.
    CPartBuilder(std::string_view text, std::uint32_t start, std::uint32_t length)
        : text_(text),
          pieces_{text.substr(start, length)},
          size_(length)
    {}

    std::uint64_t GetSize() const { return size_; }

    /// In front of what stands at the place so far.
    void Insert(std::uint64_t place, std::string_view fragment, CStepBudget& steps)
    {
        // Fragments come in order, so the next one mostly goes behind the last.
        if (place < position_) position_ = next_ = 0;
        // Skips the pieces that end at or before the place. With the pieces "ab", "XY", "cdef" and
        // place 4, it stops in front of "cdef" with position_ at 4.
        while (next_ < pieces_.size() && position_ + pieces_[next_].size() <= place) {
            steps.Take();
            position_ += pieces_[next_++].size();
        }
        // The cost of the insert below, which shifts the pieces from next_ on. Without a budget, a
        // great many fragments at low places would take quadratic time.
        steps.Take(pieces_.size() - next_ + 1);
        const auto piece = pieces_.begin() + std::ptrdiff_t(next_);
        // The place is inside a piece, which has to be split: "abcdef" with "XY" at 2 becomes
        // "ab", "XY", "cdef". At a border, or behind the last piece, the fragment goes in whole.
        if (next_ < pieces_.size() && position_ < place) {
            // Copied, because the piece itself is shortened before its tail is taken.
            const std::string_view whole = *piece;
            const std::size_t cut = std::size_t(place - position_);
            *piece = whole.substr(0, cut);
            pieces_.insert(piece + 1, {fragment, whole.substr(cut)});
        } else {
            pieces_.insert(piece, fragment);
        }
        size_ += fragment.size();
    }

    std::string Join() const
    {
        std::string part;
        part.reserve(std::size_t(size_));
        for (const std::string_view piece : pieces_) part += piece;
        return part;
    }

private:
    std::string_view text_;
    std::vector<std::string_view> pieces_;
    std::uint64_t size_;
    /// Of the last search: a piece, and where it begins.
    std::size_t next_ = 0;
    // Equal to the summed sizes of the pieces in front of next_. Inserting keeps this true, as
    // nothing in front of next_ changes.
    std::uint64_t position_ = 0;
};

std::uint64_t ParsePlace(std::u16string_view label)
{
    std::uint64_t place = 0;
    for (const char16_t digit : label) {
        // The test before multiplying keeps the number far inside 64 bits. Leading zeros do no
        // harm, and an empty label gives 0.
        if (digit < u'0' || digit > u'9' || place > 0xFFFFFFFF) ThrowError(Error::InvalidFormat);
        place = place * 10 + (digit - u'0');
    }
    return place;
}

std::uint32_t GetValue(const IndexEntry& entry, std::uint8_t tag, std::size_t value)
{
    const auto found = entry.GetTagValue(tag, value);
    if (!found) ThrowError(Error::InvalidFormat);
    return *found;
}

} // namespace

// The text holds a frame, then its fragments one after another, then the next frame. Missing or
// unreadable indexes give empty parts, while tables that contradict each other or the text throw.
CMobiReader::SParts CMobiReader::GetParts(const StreamPtr& markup, bool kf8) const
{
    RequireBook();
    SParts parts;
    const Header& header = GetHeader(kf8);
    const auto frames_record = header.GetRecord(252), fragments_record = header.GetRecord(248);
    if (!frames_record || !fragments_record) return parts;
    Log::WriteLine(5, "mobi index: ", *frames_record, ": ", *fragments_record);
    const auto frames = LoadIndex(*frames_record), fragments = LoadIndex(*fragments_record);
    if (!frames || !fragments) return parts;
    Log::WriteLine(5, "mobi parts ", frames->GetEntries().size(), ": ", fragments->GetEntries().size());

    const std::string text = ReadWholeStream(*markup);
    const CBytes bytes(text);
    constexpr std::uint64_t most_steps = 500'000'000;
    CStepBudget steps(most_steps);
    // Runs on across all frames: each takes its count of fragments from where the one before
    // stopped.
    auto fragment = fragments->GetEntries().begin();
    // The places of fragments count from the start of the first file; those of the text must not come twice.
    std::uint64_t base = 0, used = 0;
    for (std::uint32_t number = 0; number < frames->GetEntries().size(); ++number) {
        const IndexEntry& frame = frames->GetEntries()[number];
        const std::uint32_t count = GetValue(frame, 1, 0), start = GetValue(frame, 6, 0),
                            length = GetValue(frame, 6, 1);
        // The first test keeps the iterator within the table; the second keeps a frame from
        // reusing text that earlier files took.
        if (count > std::size_t(fragments->GetEntries().end() - fragment) || start < used)
            ThrowError(Error::InvalidFormat);
        // Called for its check of the range, as the result is dropped: substr in the builder would
        // quietly shorten a length that is too long.
        bytes.GetPart(start, length);
        CPartBuilder part(text, start, length);
        used = std::uint64_t(start) + length;
        for (const auto end = fragment + count; fragment != end; ++fragment) {
            const std::uint64_t place = ParsePlace(fragment->label);
            if (place < base || GetValue(*fragment, 3, 0) != number) ThrowError(Error::InvalidFormat);
            // From a place in the whole book to one in this file: when the files before have 500
            // bytes together, place 560 is 60 here. Places behind the end are taken as the end.
            const std::uint64_t local = std::min(place - base, part.GetSize());
            const std::uint32_t size = GetValue(*fragment, 6, 1);
            part.Insert(local, bytes.GetPart(used, size), steps);
            used += size;
            // One for each fragment taken, in the order of the table, so the number of a fragment
            // is its index here.
            parts.fragments.push_back({number, std::uint32_t(local)});
        }
        // Added after the fragments, since places count finished files and not bare frames.
        base += part.GetSize();
        Log::WriteLine(5, "P ", count, " = ", part.GetSize());
        const std::string file = part.Join();
        parts.files.push_back(CreateMemoryStream(file.data(), file.size()));
    }
    return parts;
}

} // namespace QV::PALM
