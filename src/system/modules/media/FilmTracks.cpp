#include "FilmTracks.h"

#include "Boxes.h"

#include <algorithm>

namespace QV::Films {

/// A whole day has as many. Each takes some bytes of its file.
static constexpr std::uint64_t MostSamples = 8'000'000, LeastBytes = 4;
static constexpr std::size_t MostTracks = 100;

static std::uint32_t GetWord(std::string_view data, std::uint64_t place)
{
    return std::uint32_t(GetNumber(data, place, 4));
}

static bool IsKey(std::uint32_t flags)
{
    constexpr std::uint32_t needs_others = 0x10000;
    return !(flags & needs_others);
}

CFilmTracks::CFilmTracks(std::string_view movie, std::uint64_t file_size) : file_size_(file_size)
{
    const std::string_view film = FindBox(movie, "mvhd");
    const double film_units = std::max(double(GetWord(film, GetNumber(film, 0, 1) ? 20 : 12)), 1.0);
    for (const SBox& box : ListBoxes(movie)) {
        if (box.name != "trak" || tracks_.size() == MostTracks) continue;
        const std::string_view media = FindBox(box.content, "mdia"), times = FindBox(media, "mdhd"),
                               header = FindBox(box.content, "tkhd");
        SFilmTrack& track = tracks_.emplace_back();
        // The first byte is a version, which makes the dates before these longer.
        track.number = GetWord(header, GetNumber(header, 0, 1) ? 20 : 12);
        track.units_per_second = std::max(GetWord(times, GetNumber(times, 0, 1) ? 20 : 12), 1u);
        ReadEdits(track, FindBox(FindBox(box.content, "edts"), "elst"), film_units);
        ReadTables(track, FindBox(FindBox(media, "minf"), "stbl"));
    }
    for (const SBox& box : ListBoxes(FindBox(movie, "mvex"))) {
        if (box.name != "trex") continue;
        for (SFilmTrack& track : tracks_)
            if (track.number == GetWord(box.content, 4))
                track.usual = {GetWord(box.content, 8), GetWord(box.content, 12), GetWord(box.content, 16),
                               GetWord(box.content, 20)};
    }
}

/// Up to the first part that shows something.
void CFilmTracks::ReadEdits(SFilmTrack& track, std::string_view edits, double units_per_second)
{
    const int size = GetNumber(edits, 0, 1) ? 8 : 4;
    const std::uint64_t time_size = std::uint64_t(size), nothing = size == 8 ? ~0ull : 0xFFFFFFFF;
    const std::uint64_t row_size = time_size * 2 + 4;
    for (std::uint64_t row = 8; row + row_size <= edits.size(); row += row_size) {
        const std::uint64_t start = GetNumber(edits, row + time_size, size);
        if (start != nothing) {
            track.first_shown = start;
            return;
        }
        track.pause += double(GetNumber(edits, row, size)) / units_per_second;
    }
}

bool CFilmTracks::Add(SFilmTrack& track, const SFilmSample& sample)
{
    if (++sample_count_ > std::min(MostSamples, file_size_ / LeastBytes)) return false;
    if (sample.offset > file_size_ || sample.size > file_size_ - sample.offset) return true;
    track.samples.push_back(sample);
    track.end += sample.duration;
    return true;
}

/// Goes through a table whose rows each stand for so many samples.
class CRepeatedRows {
public:
    CRepeatedRows(std::string_view table, std::uint32_t row_size) : table_(table), row_size_(row_size) {}
    /// Where the row of the next sample begins; behind the end when there is none.
    std::uint64_t GetNext()
    {
        while (left_ == 0 && next_ < table_.size()) {
            row_ = next_;
            next_ += row_size_;
            left_ = GetWord(table_, row_);
        }
        if (left_ == 0) return table_.size();
        --left_;
        return row_;
    }

private:
    std::string_view table_;
    std::uint32_t row_size_;
    std::uint64_t row_ = 0, next_ = 8;
    std::uint32_t left_ = 0;
};

bool CFilmTracks::ReadTables(SFilmTrack& track, std::string_view tables)
{
    const std::string_view sizes = FindBox(tables, "stsz"), chunks = FindBox(tables, "stsc"),
                           keys = FindBox(tables, "stss"), long_places = FindBox(tables, "co64"),
                           places = long_places.empty() ? FindBox(tables, "stco") : long_places;
    const int place_size = long_places.empty() ? 4 : 8;
    CRepeatedRows durations(FindBox(tables, "stts"), 8), delays(FindBox(tables, "ctts"), 8);
    const std::string_view duration_table = FindBox(tables, "stts"), delay_table = FindBox(tables, "ctts");
    const std::uint32_t common_size = GetWord(sizes, 4), count = GetWord(sizes, 8), chunk_count = GetWord(places, 4);
    std::uint64_t row = 8, key = 8;
    std::uint32_t sample = 0;
    for (std::uint32_t chunk = 0; chunk < chunk_count && sample < count; ++chunk) {
        const std::uint64_t place = 8 + std::uint64_t(chunk) * std::uint64_t(place_size);
        if (place >= places.size()) break;
        // A row holds up to the first chunk of the next one.
        while (row + 12 < chunks.size() && GetWord(chunks, row + 12) <= chunk + 1) row += 12;
        std::uint64_t offset = GetNumber(places, place, place_size);
        for (std::uint32_t left = GetWord(chunks, row + 4); left > 0 && sample < count; --left, ++sample) {
            const std::uint32_t size = common_size ? common_size : GetWord(sizes, 12 + std::uint64_t(sample) * 4);
            while (key < keys.size() && GetWord(keys, key) < sample + 1) key += 4;
            const bool is_key = keys.empty() || (key < keys.size() && GetWord(keys, key) == sample + 1);
            if (!Add(track,
                     {offset, size, GetWord(duration_table, durations.GetNext() + 4),
                      std::int32_t(GetWord(delay_table, delays.GetNext() + 4)), GetWord(chunks, row + 8), is_key}))
                return false;
            offset += size;
        }
    }
    return true;
}

bool CFilmTracks::AddFragment(std::string_view fragment, std::uint64_t place)
{
    std::uint64_t data_place = place;
    for (const SBox& box : ListBoxes(fragment)) {
        if (box.name != "traf") continue;
        const auto end = AddRuns(box.content, place, data_place);
        if (!end) return false;
        data_place = *end;
    }
    return true;
}

std::optional<std::uint64_t> CFilmTracks::AddRuns(std::string_view part, std::uint64_t fragment_place,
                                                  std::uint64_t data_place)
{
    const std::string_view header = FindBox(part, "tfhd"), time = FindBox(part, "tfdt");
    const auto track = std::ranges::find(tracks_, GetWord(header, 4), &SFilmTrack::number);
    if (track == tracks_.end()) return data_place;
    const std::uint32_t flags = GetWord(header, 0);
    std::uint64_t next = 8;
    const auto take = [&](std::uint32_t flag, int size, std::uint64_t otherwise) {
        if (!(flags & flag)) return otherwise;
        next += std::uint64_t(size);
        return GetNumber(header, next - std::uint64_t(size), size);
    };
    constexpr std::uint32_t counts_from_fragment = 0x20000;
    const std::uint64_t base = take(1, 8, flags & counts_from_fragment ? fragment_place : data_place);
    const auto usual = track->usual;
    track->usual.description = std::uint32_t(take(2, 4, usual.description));
    track->usual.duration = std::uint32_t(take(8, 4, usual.duration));
    track->usual.size = std::uint32_t(take(0x10, 4, usual.size));
    track->usual.flags = std::uint32_t(take(0x20, 4, usual.flags));

    if (!time.empty()) {
        // Sums of later times must not overflow.
        constexpr std::uint64_t latest = std::uint64_t(1) << 52;
        const std::uint64_t start = std::min(GetNumber(time, 4, GetNumber(time, 0, 1) ? 8 : 4), latest);
        if (track->samples.empty()) track->start = track->end = start;
        // Where nothing was recorded, the last picture stays.
        if (!track->samples.empty() && start > track->end && start - track->end < 0x7FFFFFFF) {
            track->samples.back().duration += std::uint32_t(start - track->end);
            track->end = start;
        }
    }
    std::uint64_t place = base;
    bool is_done = true;
    for (const SBox& box : ListBoxes(part))
        if (box.name == "trun") is_done = is_done && AddRun(*track, box.content, base, place);
    track->usual = usual;
    return is_done ? std::optional(place) : std::nullopt;
}

bool CFilmTracks::AddRun(SFilmTrack& track, std::string_view run, std::uint64_t base, std::uint64_t& place)
{
    const std::uint32_t flags = GetWord(run, 0), count = GetWord(run, 4);
    std::uint64_t next = 8;
    const auto take = [&](std::uint32_t flag, std::uint32_t otherwise) {
        if (!(flags & flag)) return otherwise;
        next += 4;
        return GetWord(run, next - 4);
    };
    if (flags & 1) place = base + std::uint64_t(std::int64_t(std::int32_t(take(1, 0))));
    const std::uint32_t first_flags = take(4, track.usual.flags);
    for (std::uint32_t sample = 0; sample < count; ++sample) {
        const std::uint32_t duration = take(0x100, track.usual.duration), size = take(0x200, track.usual.size);
        const std::uint32_t own_flags = take(0x400, sample == 0 ? first_flags : track.usual.flags);
        const auto delay = std::int32_t(take(0x800, 0));
        if (next > run.size()) return true;
        if (!Add(track, {place, size, duration, delay, track.usual.description, IsKey(own_flags)})) return false;
        place += size;
    }
    return true;
}

} // namespace QV::Films
