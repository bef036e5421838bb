/*
 * Reads, stores and edits the XML packets and the information dictionary by which a document
 * describes itself. Reading finds the encoding from the first bytes and turns wide ones into
 * UTF-8, so that callers see one encoding. Storing reuses the old stream unless it is shared with
 * a page and the caller wants that page left alone. Editing walks through all entries or nodes,
 * hands suitable texts to a callback, and writes back only if the callback has changed something.
 */
#include "pdf/core/document/Metadata.h"

#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/security/DocSecurity.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::PDF {

namespace {

// How many bytes make up one unit of the packet, and in which order. A size of 1 means that the
// bytes are used as they are.
struct SUnits {
    std::size_t size;
    bool is_big_endian;
};

/// A packet has no other sign of its encoding than its first character: a byte order mark, or "<".
SUnits FindUnits(std::string_view packet)
{
    using namespace std::string_view_literals;
    // The four-byte signs have to be tried before the two-byte ones: FF FE 00 00 also begins with
    // FF FE, and would pass for UTF-16. The `sv` literals keep the zeros, at which a plain C
    // string would end.
    for (const std::string_view first : {"\0\0\xFE\xFF"sv, "\0\0\0<"sv})
        if (packet.starts_with(first)) return {4, true};
    for (const std::string_view first : {"\xFF\xFE\0\0"sv, "<\0\0\0"sv})
        if (packet.starts_with(first)) return {4, false};
    for (const std::string_view first : {"\xFE\xFF"sv, "\0<"sv})
        if (packet.starts_with(first)) return {2, true};
    for (const std::string_view first : {"\xFF\xFE"sv, "<\0"sv})
        if (packet.starts_with(first)) return {2, false};
    return {1, false};
}

std::string DecodePacket(std::string_view packet, const SUnits& units)
{
    constexpr char32_t mark = 0xFEFF, last = 0x10FFFF, unknown = 0xFFFD;
    std::u16string text;
    // Bytes at the end that don't fill a unit are dropped: seven bytes in units of two give three
    // units.
    for (std::size_t start = 0; start + units.size <= packet.size(); start += units.size) {
        char32_t value = 0;
        // The highest byte is taken first in either order. For 3C 00 in little endian, `i` = 0
        // takes the 00 at index 1 and `i` = 1 the 3C at index 0, which gives 0x3C.
        for (std::size_t i = 0; i < units.size; ++i)
            value = value << 8 | std::uint8_t(packet[start + (units.is_big_endian ? i : units.size - 1 - i)]);
        // Only at the start is it a byte order mark; further on it is part of the text and stays.
        if (start == 0 && value == mark) continue;
        // UTF-16 units are copied singly, as the halves of a pair come together again in `text`.
        // Units of four bytes are whole code points and may need two; those past 0x10FFFF become
        // the replacement character.
        if (units.size == 2)
            text += char16_t(value);
        else
            AppendCodePoint(text, value > last ? unknown : value);
    }
    return ToUtf8(text);
}

} // namespace

StreamPtr GetMetadataStream(IDictionary& owner)
{
    IStreamObject* stream = owner.GetStream("Metadata");
    // A stream that doesn't carry both names is treated as if there were no packet.
    const bool is_packet =
        stream && stream->GetNameValue("Type") == "Metadata" && stream->GetNameValue("Subtype") == "XML";
    StreamPtr data = is_packet ? stream->GetDecodedData() : nullptr;
    if (!data) return nullptr;
    // Four bytes are enough, as no sign is longer; the whole packet is read only when it has to be
    // converted.
    const SUnits units = FindUnits(ReadWholeStream(*data, 4));
    if (units.size == 1) return data;
    const std::string packet = DecodePacket(ReadWholeStream(*data), units);
    return CreateMemoryStream(packet.data(), packet.size());
}

void SetMetadataStream(IDictionary& owner, const StreamPtr& packet, bool is_new)
{
    CObjectStorage& storage = owner.GetFactory();
    // Without an old stream to write into, a new one is made and the old one keeps its data.
    IStreamObject* old = is_new ? nullptr : owner.GetStream("Metadata");
    IStreamObject* stream = WriteStreamData(owner.GetOwner(), packet, old, Compression::None);
    const auto ensure = [&](std::string_view key, std::string_view name) {
        if (stream->GetNameValue(key) != name) stream->Set(key, storage.MakeName(name));
    };
    ensure("Type", "Metadata");
    ensure("Subtype", "XML");
    // A stream that was reused is in its place already; only a new one needs a reference.
    if (owner.GetStream("Metadata") != stream) owner.Set("Metadata", storage.MakeReference(stream));
}

void SetDocumentMetadata(CDocProps& document, const StreamPtr& packet)
{
    IDictionary& catalog = document.GetCatalog();
    const IStreamObject* old = catalog.GetStream("Metadata");
    // Shared means the very same stream object, not equal text. Writing into it would change what
    // those pages say of themselves.
    const bool is_shared = old && std::ranges::any_of(document.GetPageList(), [&](IDictionary* page) {
                               return page->GetStream("Metadata") == old;
                           });
    SetMetadataStream(catalog, packet, is_shared);
}

CCommonDocProps& CDocProps::GetSaveOptions()
{
    // What the host sets before anybody has looked at the catalog must not give way to the file's claim later.
    const bool may_claim = GetService().GetSecurity().GetLoadedSecurityKind() == SecurityKind::None;
    // `GetCatalog` is called for its effect alone, and only while no catalog has been taken up and
    // there is a "Root" to read.
    if (!catalog_ && may_claim && GetObject().GetDictionary("Root")) GetCatalog();
    if (options_.pdfa_level == PDFALevelUndecided) DecidePDFALevel();
    return options_;
}

namespace {

std::u16string_view WithoutPrefix(std::u16string_view name)
{
    // Without a colon `find` gives `npos`, and adding 1 wraps it to 0, so the whole name stays.
    // "pdf:Keywords" becomes "Keywords".
    return name.substr(name.find(u':') + 1);
}

/// Dates, numbers and the like, which programs have to understand. The last ones say what an electronic invoice is.
bool IsForPrograms(std::u16string_view property)
{
    constexpr std::u16string_view names[] = {u"part",
                                             u"conformance",
                                             u"amd",
                                             u"rev",
                                             u"format",
                                             u"when",
                                             u"about",
                                             u"schemas",
                                             u"lang",
                                             u"Trapped",
                                             u"DocumentType",
                                             u"DocumentFileName",
                                             u"ConformanceLevel"};
    property = WithoutPrefix(property);
    // The endings cover whole families, such as "xmp:CreateDate" and "xmpMM:DocumentID". Case
    // counts.
    return property.ends_with(u"Date") || property.ends_with(u"ID") ||
           std::ranges::find(names, property) != std::end(names);
}

// One such name among the ancestors is enough to keep the text out, as the value may stand several
// levels below its property.
bool IsInText(const XML::Node* node)
{
    for (; node; node = node->GetParent())
        if (IsForPrograms(node->GetName())) return false;
    return true;
}

bool IsKeyword(std::u16string_view property)
{
    constexpr std::u16string_view names[] = {u"Keywords", u"Author", u"subject", u"creator"};
    return std::ranges::find(names, WithoutPrefix(property)) != std::end(names);
}

// The text of a list stands deeper than its property: under "dc:creator" come "rdf:Seq" and
// "rdf:li", so the search climbs until a name fits or the root is passed.
bool IsInKeywords(const XML::Node* node)
{
    while (node && !IsKeyword(node->GetName())) node = node->GetParent();
    return node;
}

/// Many programs write simple properties as attributes.
bool EditAttributes(XML::Node& node, const DescriptionEdit& edit)
{
    // Changes are gathered first and set after the loop, so that the chain of attributes isn't
    // altered while it is being walked.
    std::vector<std::pair<std::u16string, std::u16string>> changes;
    for (const XML::Attribute* one = node.GetFirstAttribute(); one; one = one->GetNextAttribute()) {
        const std::u16string_view name = one->GetName();
        // Namespace declarations and RDF's own attributes hold the packet together; a changed one
        // could make its properties unreadable.
        if (name.starts_with(u"xmlns") || name.starts_with(u"rdf:") || IsForPrograms(name)) continue;
        if (std::u16string text(one->GetValue()); edit(text, IsKeyword(name))) changes.emplace_back(name, text);
    }
    for (const auto& [name, text] : changes) node.SetAttribute(name, text);
    return !changes.empty();
}

/// Null when nothing was changed.
StreamPtr EditPacket(IStream& packet, const DescriptionEdit& edit)
{
    const auto document = MakeRef<XML::Document>();
    document->Load(packet);
    bool has_changed = false;
    for (XML::Node* node = document->GetRoot(); node; node = XML::GetNextNode(*node)) {
        // `|=` evaluates its right side each time, so attributes are still edited after the first
        // change; `||` would stop that.
        if (node->GetType() == XML::NodeType::Element && IsInText(node)) has_changed |= EditAttributes(*node, edit);
        std::u16string text(node->GetType() == XML::NodeType::Text ? node->GetValue() : std::u16string_view());
        // `edit` stands last, so the callback sees only texts that may be changed. Nodes that
        // aren't text arrive here empty and are skipped.
        if (text.empty() || !IsInText(node) || !edit(text, IsInKeywords(node))) continue;
        node->SetValue(text);
        has_changed = true;
    }
    if (!has_changed) return nullptr;
    const StreamPtr changed = CreateMemoryStream();
    document->Save(*changed);
    return changed;
}

} // namespace

std::optional<std::u16string> CDocProps::GetMetadata()
{
    const StreamPtr packet = GetMetadataStream(GetCatalog());
    if (!packet) return std::nullopt;
    return FromUtf8(ReadWholeStream(*packet));
}

void CDocProps::SetMetadata(std::optional<std::u16string_view> packet)
{
    // What it says now is newer than what was taken out of "Info" before.
    removed_info_.clear();
    // No packet takes the entry away, whereas an empty one is stored as an empty stream.
    if (!packet) {
        GetCatalog().Remove("Metadata");
        return;
    }
    const std::string text = ToUtf8(*packet);
    SetDocumentMetadata(*this, CreateMemoryStream(text.data(), text.size()));
}

void EditTexts(IDictionary& information, const DescriptionEdit& edit)
{
    // Gathered first, because setting an entry while the loop runs over the dictionary could
    // disturb it.
    std::vector<std::pair<std::string, std::u16string>> changes;
    for (const auto& entry : information.GetEntries()) {
        const IString* string = As<IString>(ResolveObject(entry.value));
        std::u16string text = string ? string->GetText() : std::u16string();
        const bool is_keyword = entry.key == "Keywords" || entry.key == "Author";
        // Dates such as "CreationDate" and "ModDate" never reach the callback, as another text
        // there would no longer read as a date.
        if (!entry.key.ends_with("Date") && edit(text, is_keyword)) changes.emplace_back(entry.key, text);
    }
    for (const auto& [key, text] : changes) information.Set(key, information.GetFactory().MakeTextString(text));
}

void EditDescription(CDocProps& document, const DescriptionEdit& edit)
{
    EditTexts(document.GetInfo(), edit);
    IDictionary& catalog = document.GetCatalog();
    try {
        const StreamPtr packet = GetMetadataStream(catalog);
        // Nothing is written when the callback changed nothing. Otherwise the text goes into the
        // stream that is there, so pages that share it show the edited text too, unlike with
        // `SetDocumentMetadata`.
        if (const StreamPtr changed = packet ? EditPacket(*packet, edit) : nullptr) SetMetadataStream(catalog, changed);
    } catch (const CException& error) {
        // Nobody knows what stands in one that can't be read.
        if (error.GetCode() != Error::InvalidFormat) throw;
        // Dropping it makes sure that no text stays behind which the callback never saw. Other
        // errors go on to the caller, with the information dictionary already edited.
        catalog.Remove("Metadata");
    }
}

} // namespace QV::PDF
