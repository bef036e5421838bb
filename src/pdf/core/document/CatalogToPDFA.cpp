/*
 * Brings the catalog, the information dictionary and the tags of a document in line with the PDF/A
 * level that the context names. One pass goes through protection, version, identifier, dates,
 * texts, actions, names, permissions, tags and output intent. Changes go straight into the
 * document's objects, and most of them are reported to the context as warnings; what can't be
 * mended is reported as an error. The tests for actions, ICC profiles and structure elements are
 * free functions, so that other conversions can call them for parts of a document outside the
 * catalog.
 */
#include "pdf/core/document/CatalogToPDFA.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "codecs/images/ColorProfile.h"
#include "pdf/core/Dom.h"
#include "pdf/core/document/ActionChain.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/security/DocSecurity.h"
#include "platform/App.h"
#include "platform/text/DateText.h"
#include "platform/text/TextBuilder.h"
#include "system/Random.h"

namespace QV::PDF {

namespace {

// Stands in the catalog when the document names no language, and is what FixStructElement hands
// down if the catalog has none.
constexpr std::string_view UnknownLanguage = "x-unknown";

// Keeps references to the properties and the context, so both must outlive it.
// ConvertCatalogToPDFA uses it as a temporary for a single Run.
class CCatalogConversion {
public:
    CCatalogConversion(CDocProps& properties, IPDFAContext& context)
        : properties_(properties),
          context_(context),
          catalog_(properties.GetCatalog()),
          storage_(catalog_.GetFactory()),
          part_(context.GetLevel() >> 4)
    {}

    void Run()
    {
        // Refuse only reports. Nothing here returns after it, so the steps below still run unless
        // the context itself stops them.
        if (properties_.GetSecurity().GetSecurityKind() != SecurityKind::None) Refuse(PDFASubject::Encryption);
        if (properties_.GetXFAState() == 2) Refuse(PDFASubject::XMLForm);
        if (part_ == 1 && catalog_.GetDictionary("Collection")) Refuse(PDFASubject::Portfolio);
        LowerVersion();
        CompleteIdentifier();
        CompleteDates();
        MendTexts();
        RemoveDisallowedActions(catalog_, "OpenAction", context_);
        Remove(catalog_, "AA", PDFASubject::DocumentActions);
        ConvertNames();
        for (const std::string_view key : {"Extensions", "Requirements", "ReaderRequirements", "NeedsRendering", "DSS",
                                           "Legal", "SpiderInfo", "PieceInfo"})
            catalog_.Remove(key);
        // Some attachments are listed nowhere else.
        if (part_ != 3) catalog_.Remove("AF");
        ConvertPermissions();
        ConvertTags();
        ConvertOutputIntent();
    }

private:
    void Warn(std::uint32_t message) { context_.ReportError(PDFAMessage::Warning | message); }
    void Refuse(std::uint32_t message) { context_.ReportError(PDFAMessage::Error | message); }
    // Warns only if there was something to remove, so a document that lacks the key gets no
    // message.
    void Remove(IDictionary& dictionary, std::string_view key, std::uint32_t message)
    {
        if (dictionary.Remove(key)) Warn(message);
    }

    /// The later one of header and catalog counts.
    void LowerVersion()
    {
        const std::string_view highest = part_ == 1 ? "1.4" : "1.7";
        // Versions are compared as text, which works for the form "1.x". With "1.3" in the save
        // options and "1.6" in the catalog the later one is "1.6"; for part 1 that is above "1.4"
        // and gets lowered, for part 2 it is below "1.7" and stays.
        const std::string version =
            std::max(properties_.GetSaveOptions().version, std::string(catalog_.GetNameValue("Version")));
        if (version <= highest) return;
        properties_.SetVersion(FromUtf8(highest));
        Warn(PDFASubject::Version);
    }

    void CompleteIdentifier()
    {
        // An identifier that exists is kept, since it tells which file this is. A missing one is
        // made of 16 random bytes, written as hex digits.
        if (!properties_.GetSecondID().empty()) return;
        properties_.SetSecondID(ToHexWString(OS::UniqueBytes(16)));
        Warn(PDFASubject::FileIdentifier);
    }

    /// The metadata name a zone, and have to say the same. Some readers don't understand "Z00'00'".
    void CompleteDates()
    {
        // That is 16 characters, so index 16 is where the zone begins.
        constexpr std::size_t without_zone = std::string_view("D:YYYYMMDDHHMMSS").size();
        IDictionary& info = properties_.GetInfo();
        for (const std::string_view key : {"CreationDate", "ModDate"}) {
            const IString* entry = info.GetString(key);
            // A missing entry becomes an empty text, which passes none of the tests below, so no
            // date is made up for it.
            std::string date(entry ? entry->GetBytes() : std::string_view());
            // Others read dates without this sign as texts.
            if (qv_datetime time; entry && !date.starts_with("D:") && ParsePDFDate(time, date)) {
                date = FormatDateTime(time, true);
                info.Set(key, storage_.MakeString(date));
            }
            // "D:20240131120000" has 16 characters and gets a "Z". "D:20240131120000Z00'00'" has
            // 23 and a "Z" at index 16, so it is cut to the same result. One that ends in a lone
            // "Z" has 17 and stays, as does one with an offset such as "+01'00'".
            if (date.size() == without_zone || (date.size() > without_zone + 1 && date[without_zone] == 'Z'))
                info.Set(key, storage_.MakeString(date.substr(0, without_zone) + 'Z'));
        }
    }

    /// Some characters can't stand in the metadata, which have to say the same.
    void MendTexts()
    {
        // XML 1.0, in which the metadata are written, takes no control characters below the space
        // but tab, carriage return and line feed. U+FFFD is what decoders put in place of
        // something they could not read.
        const auto is_unreadable = [](char16_t character) {
            return character == u'\uFFFD' ||
                   (character < u' ' && character != u'\t' && character != u'\r' && character != u'\n');
        };
        IDictionary& info = properties_.GetInfo();
        for (const std::string_view key : {"Title", "Author", "Subject", "Keywords", "Creator", "Producer"}) {
            const IString* entry = info.GetString(key);
            // What is no text says nothing to the metadata.
            if (!entry) info.Remove(key);
            std::u16string text = entry ? entry->GetText() : std::u16string();
            // The number of erased characters decides: a text that lost nothing is not written
            // again, and an entry removed above does not come back as an empty one.
            if (std::erase_if(text, is_unreadable)) info.Set(key, storage_.MakeTextString(text));
        }
    }

    void ConvertNames()
    {
        IDictionary* names = catalog_.GetDictionary("Names");
        if (!names) return;
        Remove(*names, "JavaScript", PDFASubject::NamedScripts);
        // Only scripts show these, and nobody looks after them any more.
        for (const std::string_view key : {"AP", "Templates", "Pages"}) Remove(*names, key, PDFASubject::NamedScripts);
        Remove(*names, "AlternatePresentations", PDFASubject::AlternatePresentations);
        // The later parts keep embedded files and renditions in the name trees; part 1 loses both.
        if (part_ != 1) return;
        Remove(*names, "EmbeddedFiles", PDFASubject::ForbiddenFile);
        Remove(*names, "Renditions", PDFASubject::Renditions);
    }

    void ConvertPermissions()
    {
        IDictionary* permissions = catalog_.GetDictionary("Perms");
        if (!permissions) return;
        if (part_ == 1) {
            Remove(catalog_, "Perms", PDFASubject::Permissions);
            return;
        }
        // The keys are copied out first, so that nothing is removed from the dictionary while its
        // entries are walked.
        std::vector<std::string> others;
        for (const auto& entry : permissions->GetEntries())
            if (entry.key != "DocMDP" && entry.key != "UR3") others.emplace_back(entry.key);
        for (const std::string& key : others) permissions->Remove(key);
        // RemoveDigests has to stand on the left of the "or". On the right it would be skipped
        // whenever other entries had been removed, and the digests would stay.
        if (RemoveDigests(permissions->GetDictionary("DocMDP")) || !others.empty()) Warn(PDFASubject::Permissions);
    }

    // Goes through the signature's references and answers whether one of them had a digest entry.
    // The result is gathered with "|=", which still calls Remove after a first hit, so that all
    // three keys go. Null, or a signature without references, gives false.
    static bool RemoveDigests(const IDictionary* signature)
    {
        const IArray* references = signature ? signature->GetArray("Reference") : nullptr;
        bool has_removed = false;
        for (std::uint32_t index = 0; references && index < references->GetCount(); ++index)
            if (IDictionary* reference = references->GetDictionary(index))
                for (const std::string_view key : {"DigestLocation", "DigestMethod", "DigestValue"})
                    has_removed |= reference->Remove(key);
        return has_removed;
    }

    void ConvertTags()
    {
        // The lower hex digit of the level is the conformance: 0x2A has 0xA there and needs tags,
        // 0x2B does not. Without that need no tags are made, and the mark goes only when there is
        // no tree with content behind it.
        if ((context_.GetLevel() & 0xF) != 0xA) {
            // Without it screen readers take a tagged document for an untagged one.
            const IDictionary* tree = catalog_.GetDictionary("StructTreeRoot");
            if (!tree || !tree->Get("K")) Remove(catalog_, "MarkInfo", PDFASubject::TagMark);
            return;
        }
        IDictionary& mark = EnsureDictionary(catalog_, "MarkInfo", false);
        const IBoolean* is_marked = mark.GetBoolean("Marked");
        if (!is_marked || !is_marked->GetValue()) {
            mark.Set("Marked", storage_.MakeBoolean(true));
            Warn(PDFASubject::TagMark);
        }
        // Has to be there before the tags are walked, because FixStructElement starts with the
        // catalog's language.
        if (!catalog_.GetString("Lang")) {
            catalog_.Set("Lang", storage_.MakeString(UnknownLanguage));
            Warn(PDFASubject::Language);
        }
        IDictionary* root = catalog_.GetDictionary("StructTreeRoot");
        // Also false without a root, and then the branch below makes one. So the root is not null
        // when it is passed on.
        const bool has_type = root && root->GetNameValue("Type") == "StructTreeRoot";
        if (!has_type) {
            // A tree that only lacks its name stays.
            if (!root || !root->Get("K")) catalog_.Set("StructTreeRoot", root = storage_.MakeDictionary());
            root->Set("Type", storage_.MakeName("StructTreeRoot"));
            Warn(PDFASubject::TagTree);
        }
        // The type must be set by now: FixStructElement takes a dictionary without one for an
        // ordinary element, and would give the root a tag and a language.
        FixStructElement(*root, context_);
    }

    bool IsOutputIntent(const IDictionary* intent) const
    {
        IStreamObject* profile = intent ? intent->GetStream("DestOutputProfile") : nullptr;
        return profile && intent->GetNameValue("S") == "GTS_PDFA1" && IsArchiveProfile(*profile, part_, true);
    }

    /// The colours keep the meaning that they have; what other standards want beside it goes.
    bool KeepOutputIntent()
    {
        IArray* intents = catalog_.GetArray("OutputIntents");
        const std::uint32_t count = intents ? intents->GetCount() : 0;
        std::uint32_t kept = 0;
        while (kept < count && !IsOutputIntent(intents->GetDictionary(kept))) ++kept;
        // Covers a missing or empty array too, where both are 0.
        if (kept == count) return false;
        // A single intent that fits stays as it is, without a warning.
        if (count == 1) return true;
        IArray* single = storage_.MakeArray();
        // The first one that fits wins. If of three intents the second is the first to fit, the
        // new array holds that one alone, and the other two are dropped even if the third would
        // fit as well.
        single->Add(storage_.MakeReference(intents->GetDictionary(kept)));
        catalog_.Set("OutputIntents", single);
        Warn(PDFASubject::OutputIntent);
        return true;
    }

    void ConvertOutputIntent()
    {
        if (KeepOutputIntent()) return;
        // Comes from the application's own storage. If it can't be opened, the document is left
        // without an intent, and that is an error and no warning.
        const StreamPtr profile = CApp::Instance().OpenMainStorageStream(u"icm/rgb.icm");
        if (!profile) {
            Refuse(PDFASubject::OutputIntent);
            return;
        }
        IStreamObject* stream = WriteStreamData(catalog_.GetOwner(), profile);
        // The number of colour components. IsArchiveProfile compares it with the profile's header,
        // where "RGB " stands for 3, so a later conversion finds this intent fit and keeps it.
        stream->Set("N", storage_.MakeNumber(3));
        IDictionary* intent = storage_.MakeDictionary();
        intent->Set("Type", storage_.MakeName("OutputIntent"));
        intent->Set("S", storage_.MakeName("GTS_PDFA1"));
        intent->Set("RegistryName", storage_.MakeString("http://www.color.org"));
        intent->Set("OutputConditionIdentifier", storage_.MakeString("IEC 61966-2.1 Default RGB colour space - sRGB"));
        intent->Set("Info", storage_.MakeString("sRGB IEC61966-2.1"));
        intent->Set("DestOutputProfile", storage_.MakeReference(stream));
        IArray* intents = storage_.MakeArray();
        intents->Add(intent);
        catalog_.Set("OutputIntents", intents);
        Warn(PDFASubject::OutputIntent);
    }

    CDocProps& properties_;
    IPDFAContext& context_;
    IDictionary& catalog_;
    CObjectStorage& storage_;
    // The upper hex digit of the level: 0x2A >> 4 is 2.
    const std::uint32_t part_;
};

// A list of what may stay, so an unknown type, or none, is refused. Named actions are limited to
// the four that turn pages. "GoToE" needs a level from 0x2A up, which leaves out part 1, as 0x1B
// is below that.
bool IsActionAllowed(const IDictionary& action, std::uint32_t level)
{
    const std::string_view type = action.GetNameValue("S"), name = action.GetNameValue("N");
    if (type == "Named") return name == "FirstPage" || name == "PrevPage" || name == "NextPage" || name == "LastPage";
    return type == "GoTo" || type == "GoToR" || type == "Thread" || type == "URI" || type == "SubmitForm" ||
           (type == "GoToE" && level >= 0x2A);
}

} // namespace

void ConvertCatalogToPDFA(CDocProps& properties, IPDFAContext& context)
{
    CCatalogConversion(properties, context).Run();
}

void RemoveDisallowedActions(IDictionary& owner, std::string_view key, IPDFAContext& context)
{
    const auto is_allowed = [&](const IDictionary& action) { return IsActionAllowed(action, context.GetLevel()); };
    // One warning for each action taken out, not one for the whole chain.
    for (std::size_t removed = FilterActions(owner, key, is_allowed); removed > 0; --removed)
        context.ReportError(PDFAMessage::Warning | PDFASubject::Action);
}

/// The first part of the standard knows version 2 of the format, the later ones 4.
bool IsArchiveProfile(IStreamObject& stream, std::uint32_t part, bool is_for_output)
{
    constexpr std::size_t header = 128;
    // Data that can't be had become an empty text, which fails the length test below.
    const StreamPtr data = stream.GetDecodedData();
    const std::string profile = data ? ReadWholeStream(*data) : std::string();
    // Byte 8 of an ICC header is the major version. The length is tested first, since this and the
    // fields below are read from the header.
    if (profile.size() < header || profile[8] > (part == 1 ? 2 : 4)) return false;
    // Signatures in the header are four characters long, padded with spaces: device class at 12,
    // colour space at 16.
    const std::string device = profile.substr(12, 4), colors = profile.substr(16, 4);
    const bool is_output = device == "mntr" || device == "prtr";
    // An output intent takes screens and printers only; other uses also take scanners and colour
    // space profiles.
    if (!is_output && (is_for_output || (device != "scnr" && device != "spac"))) return false;
    const int components = colors == "GRAY"                                           ? 1
                           : colors == "RGB " || (colors == "Lab " && !is_for_output) ? 3
                           : colors == "CMYK"                                         ? 4
                                                                                      : 0;
    // A stream without "N" counts as 0 here and fails, as does a colour space that isn't in the
    // list above.
    if (!components || stream.GetNumber("N", 0) != components) return false;
    // The tests so far saw only the header. The last word is with the profile reader, which gets
    // the whole data.
    return bool(
        Encoders::CColorProfile::Create({reinterpret_cast<const std::uint8_t*>(profile.data()), profile.size()}));
}

bool ClaimsPDFA(const StreamPtr& file)
{
    if (!file) return false;
    // A file that can't be loaded claims nothing. Running out of memory says nothing about the
    // file, so that error goes on to the caller.
    try {
        CDom dom;
        dom.Load(file);
        const std::optional<std::u16string> metadata = dom.GetDocProps().GetMetadata();
        // Looks for the namespace of the PDF/A identification; which part or level is named there
        // plays no role.
        return metadata && metadata->find(u"http://www.aiim.org/pdfa/ns/id/") != metadata->npos;
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory) throw;
        return false;
    }
}

/// A document may have types of its own, and say which known ones these are.
static bool HasKnownType(const IDictionary& element, const IDictionary* roles, std::uint32_t level)
{
    std::string_view type = element.GetNameValue("S");
    // Follows the role map from name to name. If it maps "Chapter" to "Sect", the first round
    // tests "Chapter" and the second "Sect". A name that leads nowhere ends the loop, and the
    // limit of 32 ends it for names that map to each other in a circle.
    for (std::uint32_t steps = 0; steps < 32 && !type.empty(); ++steps) {
        if (IsStandardStructureType(level, type)) return true;
        type = roles ? roles->GetNameValue(type) : std::string_view();
    }
    return false;
}

// Walks the tree with a list of its own instead of calling itself, so deep nesting can't exhaust
// the stack. Each element is handled once, with the language of the element through which it was
// first reached.
void FixStructElement(IDictionary& element, IPDFAContext& context)
{
    struct SItem {
        IDictionary* element;
        /// That of the elements around it.
        std::string_view language;
    };
    CObjectStorage& storage = element.GetFactory();
    const IDictionary& catalog = element.GetOwner().GetDocProps().GetCatalog();
    const IString* language = catalog.GetString("Lang");
    const IDictionary* root = catalog.GetDictionary("StructTreeRoot");
    const IDictionary* roles = root ? root->GetDictionary("RoleMap") : nullptr;
    std::vector<SItem> pending{{&element, language ? language->GetBytes() : UnknownLanguage}};
    // The file decides how deep its tags go, and whether they come back to where they were.
    CVisitedSet<const IDictionary*> visited;
    while (!pending.empty()) {
        // A copy, since the kids pushed below may move the list's memory.
        SItem item = pending.back();
        pending.pop_back();
        if (!visited.Enter(item.element)) continue;
        const std::string_view type = item.element->GetNameValue("Type");
        // Anything else, such as the tree root or a reference to marked content, is left
        // unchanged, but its kids are still followed.
        if (type.empty() || type == "StructElem") {
            if (!HasKnownType(*item.element, roles, context.GetLevel())) {
                item.element->Set("S", storage.MakeName("NonStruct"));
                context.ReportError(PDFAMessage::Warning | PDFASubject::TagType);
            }
            if (const IString* own = item.element->GetString("Lang")) {
                // From here on the kids inherit this one: below an element in "de" inside a
                // document in "en", an element without a language gets "de".
                item.language = own->GetBytes();
            } else {
                item.element->Set("Lang", storage.MakeString(item.language));
                context.ReportError(PDFAMessage::Warning | PDFASubject::TagLanguage);
            }
        }
        // May be one kid, a list, or a plain number for marked content. Numbers match neither
        // case, and inside a list they are passed over too.
        IObject* kids = item.element->Get("K");
        if (auto* kid = As<IDictionary>(kids)) pending.push_back({kid, item.language});
        // The last one is taken first.
        if (const auto* list = As<IArray>(kids))
            for (std::uint32_t index = list->GetCount(); index-- > 0;)
                if (IDictionary* kid = list->GetDictionary(index)) pending.push_back({kid, item.language});
    }
}

} // namespace QV::PDF
