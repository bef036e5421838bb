// Finding the objects of a file whose cross-reference data are damaged.
#include "pdf/core/reading/DocumentRepair.h"
#include "pdf/core/reading/ObjectSearch.h"
#include "pdf/core/reading/ObjectStreamReader.h"
#include "platform/Log.h"

#include <ranges>

namespace QV::PDF {

/// Reads object after object; where that fails, goes on at the next header. The last definition in the file counts, and
/// an object inside an object stream stands where its stream stands.
class CRepairScan {
public:
    CRepairScan(CXRefTable& table, CStreamReader& reader)
        : table_(table),
          reader_(reader),
          search_(reader.GetStream()),
          trailer_places_(FindTrailers(reader)),
          forgiving_(std::in_place, reader, Limits::RepeatedScanFactor * reader.GetStreamSize())
    {}

    bool Run(std::uint64_t start)
    {
        FindNumbers();
        reader_.SetPosition(start);
        while (ReadObjects() && FindNext()) {
        }
        OpenObjectStreams();
        table_.scanned_.clear();
        for (const auto& [key, found] : found_) table_.scanned_[key] = found.object;
        TakeBackPages();
        table_.scanned_trailer_ = CDocumentRepair(reader_.GetStorage(), found_).MendTrailer(trailers_);
        if (table_.scanned_trailer_ && table_.scanned_trailer_->GetDictionary("Encrypt")) KeepPlaces();
        Log::WriteLine(3, "ScanObjects: Recovered ", found_.size(), " objects. Trailer ",
                       table_.scanned_trailer_ ? "found." : "not found.");
        return !found_.empty() && table_.scanned_trailer_;
    }

private:
    static std::vector<std::uint64_t> FindTrailers(CStreamReader& reader)
    {
        std::vector<std::uint64_t> places;
        reader.SetPosition(0);
        while (reader.FindKeyword(Trailer)) {
            places.push_back(reader.GetPosition());
            reader.SetPosition(places.back() + Trailer.size());
        }
        return places;
    }

    /// The lengths of streams may stand behind them. Without its length an attached PDF file would end with its first
    /// stream, and its other objects would take the places of the document's own.
    void FindNumbers()
    {
        for (const CObjectSearch::SHeader& header : search_.GetHeaders()) {
            reader_.SetPosition(header.keyword);
            std::uint32_t value;
            if (reader_.ExpectKeyword("obj") && reader_.ReadUnsigned(value) && reader_.ExpectKeyword("endobj"))
                table_.scanned_[{header.number, header.generation}] = reader_.GetStorage().MakeNumber(value, true);
        }
    }

    bool IsAtEnd() { return reader_.GetPosition() >= reader_.GetStreamSize(); }

    /// False at the end of the file; true where something else than an object follows.
    bool ReadObjects()
    {
        for (;;) {
            reader_.SkipWhitespace();
            if (IsAtEnd()) return false;
            const std::uint64_t start = reader_.GetPosition();
            const CNearerEnd end(reader_, ReadsInVain() ? FindNextHeader(start) : reader_.GetEnd());
            try {
                std::uint32_t number, generation;
                IObject* object = reader_.ReadIndirectObject(number, generation);
                const bool is_closed = reader_.ExpectKeyword("endobj");
                // The end of the file may have cut it off: then one that is whole counts.
                if (is_closed || !IsAtEnd() || !found_.contains({number, generation}))
                    Note(number, generation, object, start);
                if (!is_closed) return true;
            } catch (const CException& error) {
                if (!IsDamage(error)) throw;
                GoOnBehind(start);
                return true;
            }
        }
    }

    /// One unterminated string would swallow all objects behind it.
    void GoOnBehind(std::uint64_t start)
    {
        read_again_ += std::max(reader_.GetPosition(), start) - start;
        reader_.SetPosition(start);
        std::uint32_t number;
        if (!reader_.ReadUnsigned(number) || !reader_.ReadUnsigned(number) || !reader_.ExpectKeyword("obj"))
            reader_.SetPosition(start);
    }

    /// Once too much was read again and again, each object ends where the next one begins.
    bool ReadsInVain()
    {
        const std::uint64_t size = reader_.GetStreamSize();
        if (!has_nearer_ends_ && (forgiving_->GetLeft() < size || read_again_ > Limits::RepeatedScanFactor * size)) {
            has_nearer_ends_ = true;
            forgiving_.emplace(reader_, Limits::RepeatedScanFactor * size);
        }
        return has_nearer_ends_;
    }

    std::uint64_t FindNextHeader(std::uint64_t position) const
    {
        const auto next =
            std::ranges::upper_bound(search_.GetHeaders(), position, {}, &CObjectSearch::SHeader::position);
        return next == search_.GetHeaders().end() ? CStreamReader::NoEnd : next->position;
    }

    void Note(std::uint32_t number, std::uint32_t generation, IObject* object, std::uint64_t position)
    {
        const ScannedObjects::key_type key(number, generation);
        SScannedObject& found = found_[key];
        if (IDictionary* page = As<IDictionary>(found.object); page && LooksLikePage(*page))
            replaced_pages_.push_back({key, found});
        found = {position, object};
        IStreamObject* stream = As<IStreamObject>(object);
        if (!stream) return;
        const std::string_view type = stream->GetNameValue("Type");
        if (type == "ObjStm") object_streams_.push_back({position, stream});
        if (type == "XRef" && stream->GetRaw("Root")) trailers_.push_back(stream);
    }

    /// True at the next object header that has led nowhere before, or behind a trailer; false at the end.
    bool FindNext()
    {
        const std::vector<CObjectSearch::SHeader>& headers = search_.GetHeaders();
        for (;;) {
            const std::uint64_t position = reader_.GetPosition();
            const auto header = std::ranges::lower_bound(headers, position, {}, &CObjectSearch::SHeader::keyword);
            const auto trailer = std::ranges::lower_bound(trailer_places_, position);
            const bool has_trailer = trailer != trailer_places_.end();
            if (has_trailer && (header == headers.end() || *trailer < header->keyword)) {
                reader_.SetPosition(*trailer + Trailer.size());
                if (ReadTrailer()) return true;
                reader_.SetPosition(*trailer + Trailer.size());
                continue;
            }
            if (header == headers.end()) return false;
            if (tried_.Enter(header->position)) {
                reader_.SetPosition(header->position);
                Log::WriteLine(3, "ScanObjects: Continue scan, next object found at offset ", header->position,
                               ". Scanning continue...");
                return true;
            }
            reader_.SetPosition(header->keyword + 1);
        }
    }

    /// The word may stand in the text of a page as well.
    bool ReadTrailer()
    {
        Log::WriteLine(3, "ScanObjects: Trailer found at offset ", reader_.GetPosition());
        try {
            IDictionary* trailer = As<IDictionary>(reader_.ParseObject());
            if (!trailer) return false;
            if (trailer->GetRaw("Root")) trailers_.push_back(trailer);
            return true;
        } catch (const CException& error) {
            if (!IsDamage(error)) throw;
            return false;
        }
    }

    void OpenObjectStreams()
    {
        for (const auto& [position, stream] : object_streams_) {
            try {
                CObjectStreamReader objects(*stream, table_.GetObjectStreamBudget());
                for (std::uint32_t index = 0; index < objects.GetCount(); ++index) {
                    SScannedObject& found = found_[{objects.GetNumber(index), 0}];
                    if (!found.object || found.position < position) found = {position, objects.TryGetObject(index)};
                }
            } catch (const CException& error) {
                // Those of a protected file are opened with its key.
                if (!IsDamage(error) && error.GetCode() != Error::DocSecurity) throw;
            }
        }
        std::erase_if(found_, [](const auto& entry) { return !entry.second.object; });
    }

    /// Where the content of a changed page is cut off with the end of the file, the page is shown as it was before.
    void TakeBackPages()
    {
        for (const auto& [key, older] : replaced_pages_ | std::views::reverse) {
            SScannedObject& found = found_[key];
            IDictionary* page = As<IDictionary>(found.object);
            if (!page || HasItsContent(*page) || !HasItsContent(*As<IDictionary>(older.object))) continue;
            found = older;
            table_.scanned_[key] = older.object;
        }
    }

    /// What was read of a protected file is still enciphered, so its objects are read again with the key: all but the
    /// one that says how, which may be readable only here.
    void KeepPlaces()
    {
        IDictionary* protection = table_.scanned_trailer_->GetDictionary("Encrypt");
        std::map<std::uint32_t, XRefEntry> rows;
        for (const auto& [key, found] : found_) {
            XRefEntry& row = rows[key.first];
            const std::uint64_t place = found.position - reader_.GetBaseOffset();
            if (row.place > place) continue;
            row.kind = XRefKind::InUse;
            row.generation = std::uint16_t(key.second);
            row.place = place;
            row.object = found.object == protection ? protection : nullptr;
        }
        table_.revisions_.push_back({0, table_.scanned_trailer_, {}});
        table_.AddRows(rows);
        for (const auto& [position, stream] : object_streams_)
            table_.sealed_streams_.push_back(stream->GetObjectNumber());
    }

    static constexpr std::string_view Trailer = "trailer";

    CXRefTable& table_;
    CStreamReader& reader_;
    CObjectSearch search_;
    std::vector<std::uint64_t> trailer_places_;
    ScannedObjects found_;
    std::vector<std::pair<std::uint64_t, IStreamObject*>> object_streams_;
    std::vector<ScannedObjects::value_type> replaced_pages_;
    std::vector<IDictionary*> trailers_;
    CVisitedSet<std::uint64_t> tried_;
    std::uint64_t read_again_ = 0;
    bool has_nearer_ends_ = false;
    std::optional<CForgivingReader> forgiving_;
};

bool CXRefTable::ScanObjects(CStreamReader& reader, std::uint64_t start)
{
    ClearSections();
    scanned_.clear();
    scanned_trailer_ = nullptr;
    return CRepairScan(*this, reader).Run(start);
}

} // namespace QV::PDF
