// Finding the objects of a file whose cross-reference data are damaged.
#include "pdf/core/Limits.h"
#include "pdf/core/reading/ObjectStreamReader.h"
#include "pdf/core/reading/XRefTable.h"
#include "platform/Log.h"

#include <ranges>

namespace QV::PDF {

/// Reads object after object; where that fails, looks for the next header byte by byte. The last definition in the file
/// counts, and an object inside an object stream stands where its stream stands.
class CRepairScan {
public:
    CRepairScan(CXRefTable& table, CStreamReader& reader)
        : table_(table),
          reader_(reader),
          forgiving_(reader, Limits::RepeatedScanFactor * reader.GetStreamSize())
    {}

    bool Run(std::uint64_t start)
    {
        reader_.SetPosition(start);
        while (ReadObjects() && FindNext()) {
        }
        OpenObjectStreams();
        for (const auto& [key, found] : found_) table_.scanned_[key] = found.object;
        TakeBackPages();
        ChooseTrailer();
        if (table_.scanned_trailer_ && table_.scanned_trailer_->GetDictionary("Encrypt")) KeepPlaces();
        Log::WriteLine(3, "ScanObjects: Recovered ", found_.size(), " objects. Trailer ",
                       table_.scanned_trailer_ ? "found." : "not found.");
        return !found_.empty() && table_.scanned_trailer_;
    }

private:
    using Key = std::pair<std::uint32_t, std::uint32_t>;
    struct Found {
        std::uint64_t position;
        IObject* object;
    };
    struct Place {
        std::uint64_t position;
        Key key;
        auto operator<=>(const Place&) const = default;
    };

    bool IsAtEnd() { return reader_.GetPosition() >= reader_.GetStreamSize(); }

    static bool IsFatal(const CException& error)
    {
        return error.GetCode() == Error::OutOfMemory || error.GetCode() == Error::DocSecurity;
    }

    /// False at the end of the file; true where something else than an object follows.
    bool ReadObjects()
    {
        for (;;) {
            reader_.SkipWhitespace();
            if (IsAtEnd()) return false;
            const std::uint64_t start = reader_.GetPosition();
            try {
                std::uint32_t number, generation;
                IObject* object = reader_.ReadIndirectObject(number, generation);
                const bool is_closed = reader_.ExpectKeyword("endobj");
                // The end of the file may have cut it off: then one that is whole counts.
                if (is_closed || !IsAtEnd() || !found_.contains({number, generation}))
                    Note(number, generation, object, start);
                if (!is_closed) return true;
            } catch (const CException& error) {
                if (IsFatal(error)) throw;
                GoOnBehind(start);
                return true;
            }
        }
    }

    /// One unterminated string would swallow all objects behind it: what it has read is read again, within a limit.
    void GoOnBehind(std::uint64_t start)
    {
        const std::uint64_t stopped = std::min(reader_.GetPosition(), reader_.GetStreamSize());
        const std::uint64_t repeated = stopped > start ? stopped - start : 0;
        read_again_ += repeated;
        if (read_again_ > Limits::RepeatedScanFactor * reader_.GetStreamSize()) {
            reader_.SetPosition(stopped);
            return;
        }
        reader_.SetPosition(start);
        std::uint32_t number;
        if (!reader_.ReadUnsigned(number) || !reader_.ReadUnsigned(number) || !reader_.ExpectKeyword("obj"))
            reader_.SetPosition(start);
    }

    void Note(std::uint32_t number, std::uint32_t generation, IObject* object, std::uint64_t position)
    {
        Found& found = found_[{number, generation}];
        if (IDictionary* page = As<IDictionary>(found.object); page && LooksLikePage(*page))
            replaced_pages_.push_back({{number, generation}, found});
        found = {position, object};
        IStreamObject* stream = As<IStreamObject>(object);
        if (!stream) return;
        const std::string_view type = stream->GetNameValue("Type");
        if (type == "ObjStm") object_streams_.push_back({position, stream});
        if (type == "XRef" && stream->GetRaw("Root")) trailers_.push_back(stream);
    }

    /// True at the next object header, or behind a trailer; false at the end.
    bool FindNext()
    {
        while (!IsAtEnd()) {
            const std::uint8_t byte = reader_.PeekByte();
            const std::uint64_t position = reader_.GetPosition();
            if (byte == 't' && reader_.ExpectKeyword("trailer")) {
                if (ReadTrailer()) return true;
                reader_.SetPosition(position + 7);
            } else if (byte == 'o' && reader_.ExpectKeyword("obj")) {
                reader_.SetPosition(position);
                if (reader_.StepBackOverNumber() && reader_.StepBackOverNumber() && !IsKnown(reader_.GetPosition())) {
                    Log::WriteLine(3, "ScanObjects: Continue scan, next object found at offset ", reader_.GetPosition(),
                                   ". Scanning continue...");
                    return true;
                }
                reader_.SetPosition(position + 3);
            } else {
                reader_.SetPosition(position + 1);
            }
        }
        return false;
    }

    /// A header that has led nowhere before.
    bool IsKnown(std::uint64_t position) { return !tried_.insert(position).second; }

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
            if (IsFatal(error)) throw;
            return false;
        }
    }

    void OpenObjectStreams()
    {
        for (const auto& [position, stream] : object_streams_) {
            try {
                CObjectStreamReader objects(*stream, table_.GetObjectStreamBudget());
                for (std::uint32_t index = 0; index < objects.GetCount(); ++index) {
                    Found& found = found_[{objects.GetNumber(index), 0}];
                    if (!found.object || found.position < position) found = {position, objects.TryGetObject(index)};
                }
            } catch (const CException& error) {
                if (error.GetCode() == Error::OutOfMemory) throw;
            }
        }
        std::erase_if(found_, [](const auto& entry) { return !entry.second.object; });
    }

    static bool HasItsContent(IDictionary& page)
    {
        IArray* parts = page.GetArray("Contents");
        if (!parts) return !page.GetRaw("Contents") || page.GetStream("Contents");
        for (std::uint32_t index = 0; index < parts->GetCount(); ++index)
            if (!parts->GetStream(index)) return false;
        return true;
    }

    /// Where the content of a changed page is cut off with the end of the file, the page is shown as it was before.
    void TakeBackPages()
    {
        for (const auto& [key, older] : replaced_pages_ | std::views::reverse) {
            Found& found = found_[key];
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
        table_.revisions_.push_back({table_.scanned_trailer_, {}});
        table_.AddRows(rows);
        for (const auto& [position, stream] : object_streams_)
            table_.sealed_streams_.push_back(stream->GetObjectNumber());
    }

    /// The last one whose catalog is there; that of a protected file may be sealed. The end of the file may be gone,
    /// and the only trailer with it.
    void ChooseTrailer()
    {
        protections_ = FindDictionaries(LooksLikeProtection);
        for (IDictionary* trailer : trailers_) {
            NameProtection(*trailer);
            if (trailer->GetDictionary("Root") || trailer->GetDictionary("Encrypt")) table_.scanned_trailer_ = trailer;
        }
        if (!table_.scanned_trailer_) MakeTrailer();
        if (table_.scanned_trailer_) MendPageTree();
    }

    /// What says that the file is protected may be cut off, too.
    void NameProtection(IDictionary& trailer)
    {
        if (!protections_.empty() && !trailer.GetDictionary("Encrypt"))
            trailer.GetEntries().Set(reader_.GetStorage(), "Encrypt", MakeReference(protections_.back()));
    }

    void MakeTrailer()
    {
        CObjectStorage& storage = reader_.GetStorage();
        const std::vector<Place> catalogs =
            FindDictionaries([](IDictionary& dictionary) { return dictionary.GetNameValue("Type") == "Catalog"; });
        IObject* root = catalogs.empty() ? MakeCatalog() : MakeReference(catalogs.back());
        if (!root) return;
        IDictionary* trailer = storage.MakeDictionary(true);
        // It may say that the file is protected.
        if (!trailers_.empty())
            for (const auto& entry : trailers_.back()->GetEntries())
                trailer->GetEntries().Set(storage, entry.key, entry.value);
        NameProtection(*trailer);
        trailer->GetEntries().Set(storage, "Root", root);
        table_.scanned_trailer_ = trailer;
    }

    /// For pages that are all that is left.
    IObject* MakeCatalog()
    {
        if (FindDictionaries(LooksLikePage).empty()) return nullptr;
        CObjectStorage& storage = reader_.GetStorage();
        IDictionary* catalog = storage.MakeDictionary(true);
        catalog->GetEntries().Set(storage, "Type", storage.MakeName("Catalog", true));
        return storage.MakeReference(catalog);
    }

    static bool LooksLikeProtection(IDictionary& dictionary)
    {
        return dictionary.GetNameValue("Filter") == "Standard" && dictionary.GetString("O") &&
               dictionary.GetString("U");
    }

    static bool LooksLikePage(IDictionary& dictionary)
    {
        const std::string_view type = dictionary.GetNameValue("Type");
        return type == "Page" || (type.empty() && dictionary.GetRaw("Parent") && dictionary.GetRaw("Contents"));
    }

    static bool IsPageTree(IDictionary& dictionary)
    {
        return dictionary.GetNameValue("Type") == "Pages" && !dictionary.GetRaw("Parent") &&
               CheckPageTree(&dictionary) == PageTreeState::HasPages;
    }

    void MendPageTree()
    {
        IDictionary* catalog = table_.scanned_trailer_->GetDictionary("Root");
        if (!catalog || CheckPageTree(catalog->GetDictionary("Pages")) == PageTreeState::HasPages) return;
        const std::vector<Place> trees = FindDictionaries(IsPageTree);
        IObject* pages = trees.empty() ? MakePageTree() : MakeReference(trees.back());
        if (pages) catalog->GetEntries().Set(reader_.GetStorage(), "Pages", pages);
    }

    /// Where the nodes above the pages are lost, all pages that are left follow each other as in the file.
    IObject* MakePageTree()
    {
        const std::vector<Place> pages = FindDictionaries(LooksLikePage);
        if (pages.empty()) return nullptr;
        Log::WriteLine(2, "ScanObjects: Page tree lost, pages found: ", pages.size());
        CObjectStorage& storage = reader_.GetStorage();
        IArray* kids = storage.MakeArray(true);
        for (const Place& page : pages) kids->GetElements().Add(storage.GetHeap(), MakeReference(page));
        IDictionary* root = storage.MakeDictionary(true);
        root->GetEntries().Set(storage, "Type", storage.MakeName("Pages", true));
        root->GetEntries().Set(storage, "Kids", kids);
        return storage.MakeReference(root);
    }

    /// In the order of the file.
    template<class Condition>
    std::vector<Place> FindDictionaries(Condition is_wanted) const
    {
        std::vector<Place> places;
        for (const auto& [key, found] : found_) {
            IDictionary* dictionary = As<IDictionary>(found.object);
            if (dictionary && is_wanted(*dictionary)) places.push_back({found.position, key});
        }
        std::sort(places.begin(), places.end());
        return places;
    }

    IObject* MakeReference(const Place& place)
    {
        return reader_.GetStorage().MakeReference(place.key.first, place.key.second);
    }

    CXRefTable& table_;
    CStreamReader& reader_;
    std::map<Key, Found> found_;
    std::vector<std::pair<std::uint64_t, IStreamObject*>> object_streams_;
    std::vector<std::pair<Key, Found>> replaced_pages_;
    std::vector<IDictionary*> trailers_;
    std::vector<Place> protections_;
    std::unordered_set<std::uint64_t> tried_;
    std::uint64_t read_again_ = 0;
    CForgivingReader forgiving_;
};

bool CXRefTable::ScanObjects(CStreamReader& reader, std::uint64_t start)
{
    ClearSections();
    scanned_.clear();
    scanned_trailer_ = nullptr;
    return CRepairScan(*this, reader).Run(start);
}

} // namespace QV::PDF
