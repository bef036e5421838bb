// Where the pictures and sounds of an MP4 file lie, and when each of them is due.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace QV::Films {

struct SFilmSample {
    std::uint64_t offset;
    std::uint32_t size;
    std::uint32_t duration;
    /// From when it is decoded to when it shows.
    std::int32_t delay;
    std::uint32_t description;
    /// Decoding may begin here.
    bool is_key;
};

/// Times are in its own units.
struct SFilmTrack {
    std::uint32_t number = 0;
    std::uint32_t units_per_second = 1;
    std::vector<SFilmSample> samples;
    /// Of the first sample, and behind the last one.
    std::uint64_t start = 0, end = 0;
    /// The film shows the track from here on, as coders begin before the first picture; and how many seconds it waits
    /// for that.
    std::uint64_t first_shown = 0;
    double pause = 0;
    struct {
        std::uint32_t description = 1, duration = 0, size = 0, flags = 0;
    } usual;
};

class CFilmTracks {
public:
    /// From the content of "moov", with what its own tables have. What lies behind the end of the file is left out.
    CFilmTracks(std::string_view movie, std::uint64_t file_size);

    /// Adds what the content of a "moof" has, which lies at `place`. False when it is too much.
    bool AddFragment(std::string_view fragment, std::uint64_t place);
    std::vector<SFilmTrack>& GetList() { return tracks_; }

private:
    static void ReadEdits(SFilmTrack& track, std::string_view edits, double units_per_second);
    bool ReadTables(SFilmTrack& track, std::string_view tables);
    /// Answers where the data end.
    std::optional<std::uint64_t> AddRuns(std::string_view part, std::uint64_t fragment_place, std::uint64_t data_place);
    bool AddRun(SFilmTrack& track, std::string_view run, std::uint64_t base, std::uint64_t& place);
    bool Add(SFilmTrack& track, const SFilmSample& sample);

    std::vector<SFilmTrack> tracks_;
    const std::uint64_t file_size_;
    std::uint64_t sample_count_ = 0;
};

} // namespace QV::Films
