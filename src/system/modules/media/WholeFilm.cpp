#include "WholeFilm.h"

#include "Boxes.h"
#include "FilmTracks.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

namespace QV::Films {

namespace {

/// Writes the "moov" of a film anew.
class CMovieWriter {
public:
    CMovieWriter(std::string_view movie, std::vector<SFilmTrack>& tracks) : movie_(movie), tracks_(tracks)
    {
        const std::string_view header = FindBox(movie, "mvhd");
        units_per_second_ = std::max(double(GetNumber(header, GetNumber(header, 0, 1) ? 20 : 12, 4)), 1.0);
        // Films cut out of longer ones go on counting. The first picture or sound is the beginning.
        std::optional<double> first;
        for (const SFilmTrack& track : tracks_)
            if (!track.samples.empty())
                first = std::min(first.value_or(GetShownTime(track).first), GetShownTime(track).first);
        first_second_ = std::max(first.value_or(0), 0.0);
        for (const SFilmTrack& track : tracks_) seconds_ = std::max(seconds_, GetSeconds(track));
    }

    /// The data lie behind so many more bytes.
    std::string Write(std::uint64_t shift)
    {
        shift_ = shift;
        track_ = nullptr;
        next_track_ = 0;
        return MakeBox("moov", WriteInner(movie_, 0));
    }

private:
    /// Where the film begins, in the track's units.
    std::uint64_t GetBegin(const SFilmTrack& track) const
    {
        return std::uint64_t(std::max(std::floor(first_second_ * track.units_per_second + 0.5), 0.0));
    }
    /// When its first picture comes and its last one goes, in seconds of the whole film.
    static std::pair<double, double> GetShownTime(const SFilmTrack& track)
    {
        auto time = std::int64_t(track.start);
        std::int64_t start = std::numeric_limits<std::int64_t>::max(), end = 0;
        for (const SFilmSample& sample : track.samples) {
            start = std::min(start, time + sample.delay);
            end = std::max(end, time + sample.delay + sample.duration);
            time += sample.duration;
        }
        const double first_shown = double(track.first_shown);
        return {(double(start) - first_shown) / track.units_per_second,
                (double(end) - first_shown) / track.units_per_second};
    }
    double GetSeconds(const SFilmTrack& track) const
    {
        return track.samples.empty() ? 0 : std::max(GetShownTime(track).second - first_second_, 0.0) + track.pause;
    }

    bool BeginTrack()
    {
        if (next_track_ == tracks_.size()) return false;
        track_ = &tracks_[next_track_++];
        track_seconds_ = GetSeconds(*track_);
        has_tables_ = false;
        return true;
    }

    std::string WriteInner(std::string_view content, int depth)
    {
        constexpr std::string_view levels[] = {"trak", "mdia", "minf"};
        std::string result;
        for (const SBox& box : ListBoxes(content)) {
            // Says that there are fragments.
            if (box.name == "mvex" || (box.name == "stbl" && std::exchange(has_tables_, true))) continue;
            if (depth < 3 && box.name == levels[depth]) {
                if (depth == 0 && !BeginTrack()) continue;
                result += MakeBox(box.name, WriteInner(box.content, depth + 1));
            } else {
                result += MakeBox(box.name, WriteContent(box));
            }
        }
        return result;
    }

    std::string WriteContent(const SBox& box) const
    {
        if (box.name == "mvhd") return SetDuration(box.content, 16, seconds_ * units_per_second_);
        if (!track_) return std::string(box.content);
        if (box.name == "tkhd") return SetDuration(box.content, 20, track_seconds_ * units_per_second_);
        // The rate of frames is counted from this one.
        if (box.name == "mdhd") return SetDuration(box.content, 16, double(track_->end - track_->start));
        if (box.name == "edts") return MakeBox("elst", WriteEdits(FindBox(box.content, "elst")));
        if (box.name == "stbl") return MakeBox("stsd", FindBox(box.content, "stsd")) + WriteTables();
        return std::string(box.content);
    }

    /// `place` holds for the first version; in the other one dates and durations have eight bytes.
    static std::string SetDuration(std::string_view header, std::size_t place, double duration)
    {
        const bool is_long = GetNumber(header, 0, 1) != 0;
        if (is_long) place += 8;
        const std::size_t size = is_long ? 8 : 4;
        if (header.size() < place + size) return std::string(header);
        std::string result(header.substr(0, place));
        PutNumber(result, std::uint64_t(is_long ? duration : std::min(duration, 4294967295.0)), int(size));
        return result.append(header.substr(place + size));
    }

    /// Which part of a track shows. Those of fragments leave its length open as 0.
    std::string WriteEdits(std::string_view edits) const
    {
        const int size = GetNumber(edits, 0, 1) ? 8 : 4;
        const std::uint64_t time_size = std::uint64_t(size), row_size = time_size * 2 + 4;
        const std::uint64_t nothing = size == 8 ? ~0ull : 0xFFFFFFFF;
        std::string result(edits.substr(0, 8));
        for (std::uint64_t row = 8; row + row_size <= edits.size(); row += row_size) {
            std::uint64_t length = GetNumber(edits, row, size);
            const std::uint64_t start = GetNumber(edits, row + time_size, size);
            if (start != nothing && length == 0)
                length = std::uint64_t(std::max(track_seconds_ - track_->pause, 0.0) * units_per_second_);
            PutNumber(result, length, size);
            PutNumber(result, start, size);
            result += edits.substr(row + time_size * 2, 4);
        }
        return result;
    }

    /// Rows of a value and how many samples have it, the number first.
    template<class Get>
    std::string WriteRepeated(std::string_view name, std::uint8_t version, Get get) const
    {
        std::string rows;
        std::uint32_t count = 0;
        const std::vector<SFilmSample>& samples = track_->samples;
        for (std::size_t first = 0, end = 0; first < samples.size(); first = end, ++count) {
            while (end < samples.size() && get(samples[end]) == get(samples[first])) ++end;
            PutNumber(rows, end - first, 4);
            PutNumber(rows, std::uint64_t(get(samples[first])), 4);
        }
        return WriteTable(name, count, rows, version);
    }
    static std::string WriteTable(std::string_view name, std::uint64_t count, std::string_view rows,
                                  std::uint8_t version = 0)
    {
        std::string table{char(version), 0, 0, 0};
        PutNumber(table, count, 4);
        return MakeBox(name, table.append(rows));
    }

    /// Each sample is a chunk of its own.
    std::string WriteTables() const
    {
        const std::vector<SFilmSample>& samples = track_->samples;
        const auto delay = std::int64_t(track_->start) - std::int64_t(GetBegin(*track_));
        std::string chunks, keys, sizes, places;
        std::uint32_t chunk_rows = 0, key_count = 0;
        for (std::size_t index = 0; index < samples.size(); ++index) {
            const SFilmSample& sample = samples[index];
            PutNumber(places, sample.offset + shift_, 8);
            PutNumber(sizes, sample.size, 4);
            if (sample.is_key) PutNumber(keys, index + 1, 4), ++key_count;
            if (index != 0 && sample.description == samples[index - 1].description) continue;
            for (const std::uint64_t value :
                 {std::uint64_t(index + 1), std::uint64_t(1), std::uint64_t(sample.description)})
                PutNumber(chunks, value, 4);
            ++chunk_rows;
        }
        std::string tables = WriteRepeated("stts", 0, [](const SFilmSample& sample) { return sample.duration; });
        tables += WriteRepeated("ctts", 1, [delay](const SFilmSample& sample) { return sample.delay + delay; });
        // Without this table, all are keys.
        if (key_count != 0 && key_count != samples.size()) tables += WriteTable("stss", key_count, keys);
        tables += WriteTable("stsc", chunk_rows, chunks);
        // A size for all comes first there.
        std::string size_rows;
        PutNumber(size_rows, samples.size(), 4);
        tables += WriteTable("stsz", 0, size_rows + sizes);
        return tables + WriteTable("co64", samples.size(), places);
    }

    std::string_view movie_;
    std::vector<SFilmTrack>& tracks_;
    /// The one that is written.
    const SFilmTrack* track_ = nullptr;
    std::size_t next_track_ = 0;
    double track_seconds_ = 0;
    bool has_tables_ = false;
    double units_per_second_ = 1;
    double first_second_ = 0, seconds_ = 0;
    std::uint64_t shift_ = 0;
};

/// Empty when it is longer than `most` bytes, or can't be read.
std::string ReadPart(IByteSource& clip, std::uint64_t place, std::uint64_t size, std::uint64_t most)
{
    if (size > most) return {};
    std::string data(size, '\0');
    std::size_t done = 0;
    while (done < size) {
        const std::size_t read = clip.ReadAt(place + done, data.data() + done, size - done);
        if (read == 0) return {};
        done += read;
    }
    return data;
}

/// What is to stand in front of the clip; nothing when it has no fragments.
std::string JoinFragments(IByteSource& clip)
{
    constexpr std::uint64_t longest_header = 16, most_bytes = 32 << 20;
    const std::uint64_t size = clip.GetSize();
    std::string kind, movie;
    std::optional<CFilmTracks> tracks;
    bool has_fragments = false;
    std::uint64_t place = 0;
    for (int count = 0; count < MostBoxes && place + 8 <= size; ++count) {
        const std::string start = ReadPart(clip, place, std::min(longest_header, size - place), longest_header);
        const auto box = ReadBoxSize(start, size - place);
        const std::string name = start.substr(std::min<std::size_t>(start.size(), 4), 4);
        if (place == 0 && name != "ftyp") return {};
        // The last one may have been cut off.
        if (!box) break;
        const auto read = [&] { return ReadPart(clip, place + box->header, box->whole - box->header, most_bytes); };
        if (place == 0) kind = read();
        if (name == "moov" && !tracks) {
            movie = read();
            if (FindBox(movie, "mvex").empty()) return {};
            tracks.emplace(movie, size);
        }
        if (name == "moof" && tracks) {
            has_fragments = true;
            if (!tracks->AddFragment(read(), place)) return {};
        }
        place += box->whole;
    }
    if (!has_fragments) return {};
    CMovieWriter writer(movie, tracks->GetList());
    const std::string first = MakeBox("ftyp", kind);
    const std::uint64_t length = first.size() + writer.Write(0).size() + longest_header;
    std::string result = first + writer.Write(length);
    PutNumber(result, 1, 4);
    result += "mdat";
    PutNumber(result, size + longest_header, 8);
    return result;
}

} // namespace

std::unique_ptr<CWholeFilm> CWholeFilm::Create(IByteSource& clip)
{
    try {
        std::string start = JoinFragments(clip);
        if (!start.empty()) return std::unique_ptr<CWholeFilm>(new CWholeFilm(clip, std::move(start)));
    } catch (...) {
        // GStreamer tells what is wrong with it.
    }
    return nullptr;
}

std::size_t CWholeFilm::ReadAt(std::uint64_t position, void* buffer, std::size_t count)
{
    if (position >= start_.size()) return clip_.ReadAt(position - start_.size(), buffer, count);
    const std::size_t done = std::min<std::uint64_t>(count, start_.size() - position);
    std::memcpy(buffer, start_.data() + position, done);
    return done;
}

} // namespace QV::Films
