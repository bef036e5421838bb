// A document's "Info" dictionary and its packet of metadata say the same twice. Before a save, the packet follows.
#include "base/Ascii.h"
#include "metadata/Document.h"
#include "metadata/KnownProperties.h"
#include "metadata/NamedSchemes.h"
#include "metadata/PacketComparison.h"
#include "metadata/Properties.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/Metadata.h"
#include "pdf/core/objects/Entries.h"
#include "platform/Log.h"
#include "platform/text/DateText.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::PDF {

namespace {

using XMP::ContainerKind;
using XMP::OptionalText;
using XMP::SchemeType;

// These have properties of their own, which the Update methods write. RemoveClaim takes them out
// of its entries, so that SetInfoProperties gets the other keys alone.
constexpr std::u16string_view StandardKeys[] = {u"Title",   u"Author",   u"Subject",      u"Keywords",
                                                u"Creator", u"Producer", u"CreationDate", u"ModDate"};

/// Namespaces that PDF/A knows without a description, from one of its parts on.
struct SStandardScheme {
    std::u16string_view uri;
    std::uint32_t first_part;
};
constexpr SStandardScheme StandardSchemes[] = {
    {u"http://ns.adobe.com/xap/1.0/bj/", 1},
    {u"http://ns.adobe.com/xap/1.0/t/pg/", 1},
    {u"http://ns.adobe.com/tiff/1.0/", 1},
    {u"http://ns.adobe.com/exif/1.0/", 1},
    {u"http://ns.adobe.com/exif/1.0/aux/", 2},
    {u"http://ns.adobe.com/camera-raw-settings/1.0/", 2},
    {u"http://ns.adobe.com/xmp/1.0/DynamicMedia/", 2},
};

// An item without a value still takes its place in the result, so an index here is the same in the
// container. Says relies on that when it asks for an item's language.
std::vector<std::u16string> GetTexts(XMP::IRdfContainer& container)
{
    std::vector<std::u16string> texts;
    for (std::uint32_t index = 0; index < container.GetCount(); ++index)
        texts.push_back(container.GetItem(index)->GetValue().value_or(u""));
    return texts;
}

std::u16string Join(const std::vector<std::u16string>& texts, std::u16string_view separator)
{
    std::u16string joined;
    for (const std::u16string& text : texts) {
        // Compares places, not texts: for the items "a" and "a", a comparison of texts would lose
        // the separator.
        if (&text != &texts.front()) joined += separator;
        joined += text;
    }
    return joined;
}

/// Whether a list, which may say more than one text can, already says it.
bool Says(XMP::IRdfContainer* container, std::u16string_view text)
{
    if (!container || container->GetCount() == 0) return false;
    const std::vector<std::u16string> texts = GetTexts(*container);
    // The items "Ann" and "Bob" say "Ann; Bob" as well as "Ann, Bob". The first item alone is
    // enough too, so a list that goes on after it counts as saying the text.
    if (texts.front() == text || Join(texts, u"; ") == text || Join(texts, u", ") == text) return true;
    // Of one text in several languages, any place may have the one for all others.
    for (std::uint32_t index = 0; container->GetKind() == ContainerKind::Alt && index < texts.size(); ++index)
        if (texts[index] == text && container->GetItem(index)->GetLanguage() == u"x-default") return true;
    return false;
}

void SplitKeywords(XMP::IDublinCoreScheme& scheme, std::u16string_view keywords)
{
    XMP::IRdfContainer* subject = scheme.GetSubjectContainer(true);
    while (!keywords.empty()) {
        // For "a;b", end is 1 and two characters go; then "b" is added, and min keeps
        // remove_prefix within the text. "a;" gives one item, "a;;b" an empty one in the middle.
        const std::size_t end = std::min(keywords.find(u';'), keywords.size());
        subject->AddItem()->SetValue(keywords.substr(0, end));
        keywords.remove_prefix(std::min(end + 1, keywords.size()));
    }
}

// Brings one packet in line with "Info" in a single Run. It holds references, so the properties,
// the removed keys and the packet must outlive it.
class CMetadataUpdate {
public:
    using RemovedKeys = std::set<std::u16string, std::less<>>;

    CMetadataUpdate(CDocProps& properties, const RemovedKeys& removed, XMP::CDocument& packet, std::uint32_t level)
        : properties_(properties),
          removed_(removed),
          packet_(packet),
          level_(level)
    {}

    void Run()
    {
        // Comes first, so that the methods after it compare "Info" with what may stay. A value
        // taken out for its kind can then be written anew from "Info".
        if (level_) KeepToPart();
        UpdateBasic();
        UpdatePDF();
        UpdateDublinCore();
        if (level_)
            ClaimPDFA();
        else
            RemoveClaim();
    }

private:
    /// What "Info" never had is the packet's own. `write` gets the text, or none when the host has removed it.
    template<class Write>
    void Follow(std::u16string_view key, Write write)
    {
        // A text in "Info" wins over a removal of the same key. With neither, write isn't called
        // and the packet keeps its value.
        const OptionalText text = properties_.GetInfoText(key);
        if (text || removed_.contains(key)) write(text);
    }

    template<class Read, class Write>
    void FollowDate(std::u16string_view key, const qv_datetime& date, std::u16string_view name, Read read, Write write)
    {
        // One moment can be written for any zone, but readers of archives miss one that isn't there. What is no date
        // says nothing.
        Follow(key, [&](const OptionalText& text) {
            if (text && !date.IsValid()) return;
            // Equal moments leave the packet's spelling alone, unless a level asks for an exact
            // one: "2024-05-31T08:30:15", without a zone, is then written again. After a removal
            // there is no text to check, so the date is compared and written as it stands.
            if (CompareSystemTime(read(), date) != 0 || (level_ && !IsExact(name))) write(date);
        });
    }

    /// As in "Info", which knows no parts of a second and has a zone.
    bool IsExact(std::u16string_view name)
    {
        XMP::CProperties basic(*packet_.GetRdf(), XMP::CProperties::Scope::Packet, u"http://ns.adobe.com/xap/1.0/",
                               u"xmp");
        const std::u16string text = basic.GetText(name).value_or(u"");
        // The zone is looked for after the "T", since the hyphens of the date would pass for its
        // sign. "2024-05-31T08:30:15+02:00" is exact; with ".5" after the seconds it isn't.
        const std::size_t time = text.find(u'T');
        return time != text.npos && text.find_first_of(u"Zz+-", time) != text.npos && text.find(u'.') == text.npos;
    }

    void UpdateBasic()
    {
        const auto scheme = packet_.Get<XMP::IXMPBasicScheme>(SchemeType::XMPBasic);
        if (level_) {
            scheme->SetDescription({});
            scheme->SetTitle({});
        }
        // Later parts know these.
        if (level_ >> 4 == 1) {
            // KeepKnownProperties lets Label and Rating pass in part 1 too, as its table has no
            // "^" on them, so they are cleared here.
            scheme->SetLabel({});
            scheme->SetRating({});
        }
        FollowDate(
            u"CreationDate", properties_.GetCreationDate(), u"CreateDate", [&] { return scheme->GetCreateDate(); },
            [&](const qv_datetime& date) { scheme->SetCreateDate(date); });
        FollowDate(
            u"ModDate", properties_.GetModDate(), u"ModifyDate", [&] { return scheme->GetModifyDate(); },
            [&](const qv_datetime& date) { scheme->SetModifyDate(date); });
        scheme->SetMetadataDate(GetCurrentLocalTime());
        Follow(u"Creator", [&](const OptionalText& text) { scheme->SetCreatorTool(text); });
    }

    void UpdatePDF()
    {
        const auto scheme = packet_.Get<XMP::IAdobePDFScheme>(SchemeType::AdobePDF);
        Follow(u"Producer", [&](const OptionalText& text) { scheme->SetProducer(text); });
        // Keywords have two places: here the text goes in whole, while UpdateDublinCore splits it
        // into items. A change to one has to keep the other in step.
        Follow(u"Keywords", [&](const OptionalText& text) { scheme->SetKeywords(text); });
        if (!level_) return;
        scheme->SetPDFVersion({});
        scheme->SetTrapped({});
    }

    void UpdateDublinCore()
    {
        const auto scheme = packet_.Get<XMP::IDublinCoreScheme>(SchemeType::DublinCore);
        scheme->SetFormat(u"application/pdf");
        Follow(u"Title", [&](const OptionalText& text) {
            if (!text || !Says(scheme->GetTitleContainer(false), *text)) scheme->SetTitle(text);
        });
        // "Subject" goes into the Dublin Core description; the property named subject takes the
        // keywords.
        Follow(u"Subject", [&](const OptionalText& text) {
            if (!text || !Says(scheme->GetDescriptionContainer(false), *text)) scheme->SetDescription(text);
        });
        Follow(u"Author", [&](const OptionalText& text) {
            XMP::IRdfContainer* authors = scheme->GetCreatorContainer(false);
            // Only the first part of PDF/A wants all of them in one item.
            const bool is_good = level_ >> 4 != 1 || (authors && authors->GetCount() == 1);
            // In part 1, the items "Ann" and "Bob" are written again as the one text "Ann; Bob",
            // although Says finds them equal, because is_good is false for two items. Otherwise a
            // list that says the same stays as it is.
            if (!text || !is_good || !Says(authors, *text)) scheme->SetCreator(text);
        });
        Follow(u"Keywords", [&](const OptionalText& text) {
            if (text.value_or(u"").empty())
                scheme->SetSubject({});
            else if (!Says(scheme->GetSubjectContainer(false), *text))
                SplitKeywords(*scheme, *text);
        });
    }

    void RemoveClaim()
    {
        for (const SchemeType type : {SchemeType::PDFAIdentification, SchemeType::PDFAExtension, SchemeType::Invoice})
            packet_.GetScheme(type)->Remove();
        std::map<std::u16string, OptionalText> entries;
        // Removed keys go in first, without a value, and texts from "Info" overwrite them. In the
        // other order, a key that was removed and set again would lose its text.
        for (const std::u16string& key : removed_) entries[key] = std::nullopt;
        const std::uint32_t count = properties_.GetInfoCount();
        for (std::uint32_t index = 0; index < count; ++index) {
            const std::u16string key = properties_.GetInfoKey(index);
            if (OptionalText text = properties_.GetInfoText(key)) entries[key] = std::move(text);
        }
        for (const std::u16string_view key : StandardKeys) entries.erase(std::u16string(key));
        XMP::SetInfoProperties(*packet_.GetRdf(), entries);
    }

    void ClaimPDFA()
    {
        packet_.Get<XMP::IXMPMMScheme>(SchemeType::MediaManagement)->SetManifest({});
        packet_.GetScheme(SchemeType::PDFExtension)->Remove();
        const std::uint32_t part = level_ >> 4, letter = level_ & 0xF;
        const auto claim = packet_.Get<XMP::IPDFAIdentScheme>(SchemeType::PDFAIdentification);
        // Has to be read before the claim is removed and written anew, or it would speak of the
        // new one. The part alone counts here, not the conformance.
        const bool was_claimed = claim->GetPart() == std::int32_t(part);
        // Part 1 has no "U", so 0xC is refused there. The test also keeps the index into "ABU"
        // between 0 and 2: 0xA gives "A", 0xC gives "U". For other levels, the claim stays as the
        // packet has it.
        if (part >= 1 && part <= 3 && letter >= 0xA && letter <= (part == 1 ? 0xBu : 0xCu)) {
            // Under the name that all programs give it.
            claim->Remove();
            claim->SetPart(std::int32_t(part));
            claim->SetConformance(std::u16string(1, u"ABU"[letter - 0xA]));
        }
        if (part < 3) packet_.GetScheme(SchemeType::Invoice)->Remove();
        RemoveForeignSchemes(was_claimed);
    }

    void KeepToPart()
    {
        RemoveLaterFields();
        XMP::DescribeOriginalDocument(packet_);
        XMP::CompleteDescriptions(packet_);
        // The descriptions are gathered only now, after the calls that may change them. From an
        // older list, a property described since then could be missing, and it would be taken out.
        XMP::KeepKnownProperties(*packet_.GetRdf(), level_ >> 4, XMP::GetDescribedProperties(packet_));
    }

    /// What a document was made from, and what was done to it, has got more entries since archives were thought of.
    void RemoveLaterFields()
    {
        struct SFields {
            std::u16string_view uri, first_part, later_parts;
        };
        // Names are looked up between two spaces, so a list needs one at both ends. That keeps
        // "manage" from matching inside "manager". "params" is allowed beside "parameters" because
        // NameParameters renames it later, within KeepKnownProperties.
        constexpr SFields known[] = {
            {u"http://ns.adobe.com/xap/1.0/sType/ResourceRef#",
             u" instanceID documentID versionID renditionClass renditionParams manager managerVariant manageTo "
             u"manageUI ",
             u" alternatePaths filePath fromPart lastModifyDate maskMarkers partMapping toPart "},
            {u"http://ns.adobe.com/xap/1.0/sType/ResourceEvent#",
             u" action instanceID params parameters softwareAgent when ", u""}};
        const auto is_known = [&](std::u16string_view uri, std::u16string_view name) {
            const auto* fields = std::ranges::find(known, uri, &SFields::uri);
            const std::u16string wanted = u' ' + std::u16string(name) + u' ';
            // A namespace outside the table passes whole. Within one of the two, a field that
            // neither list names goes in all parts.
            return fields == std::end(known) || fields->first_part.find(wanted) != wanted.npos ||
                   (level_ >> 4 != 1 && fields->later_parts.find(wanted) != wanted.npos);
        };
        // Noted here and taken out after the walk, because GetNextNode goes on from the node just
        // looked at.
        std::vector<XML::Node*> later;
        XML::Node* rdf = packet_.GetRdf();
        for (XML::Node* node = rdf; node; node = XML::GetNextNode(*node, rdf)) {
            if (node->GetType() != XML::NodeType::Element) continue;
            if (!is_known(node->LookupNamespace(node->GetPrefix().value_or(u"")), node->GetLocalName()))
                later.push_back(node);
            std::vector<std::u16string> names;
            for (const XML::Attribute* field = node->GetFirstAttribute(); field; field = field->GetNextAttribute())
                if (field->GetPrefix() && !is_known(node->LookupNamespace(*field->GetPrefix()), field->GetLocalName()))
                    names.emplace_back(field->GetName());
            for (const std::u16string& name : names) node->RemoveAttribute(name);
        }
        for (XML::Node* node : later)
            if (node->GetParent()) node->GetParent()->RemoveChild(*node);
    }

    /// What a file of this kind has brought with it may stay as far as the standard allows it. In one that only becomes
    /// such a file, nobody has looked at it.
    void RemoveForeignSchemes(bool was_claimed)
    {
        // Holds what is to go, so erasing a namespace from this set keeps it in the packet.
        std::set<std::u16string, std::less<>> uris;
        for (auto scheme = packet_.GetNextCustomScheme(nullptr); scheme;
             scheme = packet_.GetNextCustomScheme(scheme.Get()))
            uris.insert(scheme->GetNamespace());
        const std::uint32_t part = level_ >> 4;
        // In a file that already claimed part 1, the tiff namespace is erased and stays, while
        // exif/1.0/aux/, known from part 2 on, goes. Without an earlier claim, this loop spares
        // none.
        for (const SStandardScheme& scheme : StandardSchemes)
            if (was_claimed && part >= scheme.first_part) uris.erase(std::u16string(scheme.uri));
        // Part 3 spares described namespaces even in a file that is new to it.
        if (was_claimed || part == 3)
            for (const auto& [uri, names] : XMP::GetDescribedProperties(packet_)) uris.erase(uri);
        XMP::RemoveNamespaces(*packet_.GetRdf(), uris);
    }

    CDocProps& properties_;
    const RemovedKeys& removed_;
    XMP::CDocument& packet_;
    // Zero means no PDF/A. Otherwise the part is in the upper four bits and the conformance in the
    // lower: 0x1B is part 1 with "B", 0x2C part 2 with "U".
    std::uint32_t level_;
};

/// What is left of descriptions whose properties have moved to others. Each save would leave more of them.
void RemoveEmptyDescriptions(XML::Node& rdf)
{
    for (XML::Node* description = rdf.GetFirstChild(); description;) {
        XML::Node* const next = description->GetNextSibling();
        // Nodes other than elements count as saying something, so text between descriptions stays.
        // Inside a description, text doesn't count and neither does an attribute named "about";
        // any other child or attribute keeps it.
        bool says_something = description->GetType() != XML::NodeType::Element;
        for (const XML::Node* child = description->GetFirstChild(); child; child = child->GetNextSibling())
            says_something |= child->GetType() != XML::NodeType::Text;
        for (const XML::Attribute* field = description->GetFirstAttribute(); field; field = field->GetNextAttribute())
            says_something |= field->GetLocalName() != u"about";
        if (!says_something) rdf.RemoveChild(*description);
        description = next;
    }
}

/// Without a packet when there is none, or one that can't be read.
ISmartPtr<XMP::CDocument> ReadPacket(IDictionary& catalog)
{
    const auto packet = MakeRef<XMP::CDocument>();
    try {
        const StreamPtr stream = GetMetadataStream(catalog);
        // No stream counts as loaded, so a document without metadata isn't logged as a broken one.
        // Callers ask GetRdf whether there is content.
        const auto status = stream ? packet->Load(stream, XMP::Validation::None) : XMP::LoadStatus::Loaded;
        if (status != XMP::LoadStatus::Loaded) Log::WriteLine(2, "Invalid metadata format: ", std::uint32_t(status));
    } catch (const CException&) {
        Log::WriteLine(2, "Invalid metadata");
    }
    return packet;
}

/// Readers of archives compare "Info" with the packet. They know dates in full only, and those of the first part know
/// no UTF-8.
void KeepInfoToPart(IDictionary& info, std::uint32_t part)
{
    CObjectStorage& storage = info.GetFactory();
    for (const CDateEntry entry : {CDateEntry("CreationDate"), CDateEntry("ModDate")}) {
        const std::optional<qv_datetime> date = entry.Get(&info);
        if (!date || !date->IsValid()) {
            info.Remove(entry.key);
            continue;
        }
        const std::string_view text = info.GetString(entry.key)->GetBytes();
        constexpr std::size_t length = std::string_view("D:20240131235959").size();
        // "D:20240131" gives 10 and is written anew; "D:20240131235959+01'00'" gives 16, the full
        // length, and stays. Without min, digits up to the end of the text would give npos, and a
        // short date would pass for a full one.
        const std::size_t digits_end = std::min(text.find_first_not_of("0123456789", 2), text.size());
        if (!(text.starts_with("D:") && digits_end >= length))
            info.Set(entry.key, storage.MakeString(FormatDateTime(*date, true)));
    }
    if (part != 1) return;
    std::vector<std::string> keys;
    for (const auto& [key, value] : info.GetEntries())
        if (const IString* text = info.GetString(key); text && text->GetBytes().starts_with("\xEF\xBB\xBF"))
            keys.emplace_back(key);
    for (const std::string& key : keys) info.Set(key, storage.MakeTextString(info.GetString(key)->GetText()));
}

} // namespace

// Makes the packet without storing it: UpdateMetadata does that, while HasMetadataOf just
// compares.
ISmartPtr<XMP::CDocument> CDocProps::MakeUpdatedPacket()
{
    const auto packet = ReadPacket(GetCatalog());
    // The rest of this method uses the RDF node without asking for null, so one has to exist from
    // here on.
    if (!packet->GetRdf()) packet->CreateEmpty();
    const std::uint32_t level = GetSaveOptions().pdfa_level;
    if (level) packet->GatherDeclarations();
    CMetadataUpdate(*this, removed_info_, *packet, level).Run();
    RemoveEmptyDescriptions(*packet->GetRdf());
    // What is new stands on descriptions of its own.
    if (level) packet->GatherDeclarations();
    return packet;
}

void CDocProps::UpdateMetadata()
{
    Log::WriteLine(5, "Update metadata");
    const std::uint32_t level = GetSaveOptions().pdfa_level;
    // Stands before MakeUpdatedPacket, which reads "Info": a change made there afterwards would
    // miss this save's packet. The same holds for KeepInfoToPart.
    WriteProducer();
    // What a signature covers is to stay as it is.
    if (level && !HasSignaturesInFile()) KeepInfoToPart(GetInfo(), level >> 4);
    // The new packet is complete in memory before it replaces the old one. If Save throws, the
    // document keeps what it had.
    const StreamPtr updated = CreateMemoryStream();
    MakeUpdatedPacket()->Save(*updated);
    SetDocumentMetadata(*this, updated);
    // When the level is taken away later, the next save has to remove the claim.
    if (level) options_.update_metadata = true;
}

bool CDocProps::HasMetadataOf(CDocProps& earlier)
{
    const auto now = ReadPacket(GetCatalog()), before = ReadPacket(earlier.GetCatalog());
    if (!now->GetRdf()) return !before->GetRdf();
    if (before->GetRdf() && XMP::SayTheSame(*before->GetRdf(), *now->GetRdf())) return true;
    // Changes that an update alone would have made don't count as a difference. The update runs on
    // the earlier document, with its own level and removed keys.
    return XMP::SayTheSame(*earlier.MakeUpdatedPacket()->GetRdf(), *now->GetRdf());
}

void CDocProps::DecidePDFALevel()
{
    // Set before the first return, so a file without a packet, or with a part outside 1 to 3, has
    // no level. Its update_metadata isn't touched then.
    options_.pdfa_level = 0;
    const auto packet = ReadPacket(GetCatalog());
    if (!packet->GetRdf()) return;
    const auto claim = packet->Get<XMP::IPDFAIdentScheme>(SchemeType::PDFAIdentification);
    const std::int32_t part = claim->GetPart();
    if (part < 1 || part > 3) return;
    // Who names no conformance promises the least.
    const std::u16string conformance = Ascii::ToLower(claim->GetConformance().value_or(u"b"));
    // Part 2 with "U" becomes 0x20 | 0xC, which is 0x2C, the form that CMetadataUpdate takes apart
    // again. A conformance that matches neither test, "a" among them, gives 0xA.
    const std::uint32_t letter = conformance.empty() || conformance == u"b" ? 0xB
                                 : conformance == u"u" && part != 1         ? 0xC
                                                                            : 0xA;
    options_.pdfa_level = std::uint32_t(part) << 4 | letter;
    // As after an update: the claim goes with the level.
    options_.update_metadata = true;
}

} // namespace QV::PDF
