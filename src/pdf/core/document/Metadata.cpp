#include "pdf/core/document/Metadata.h"

#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::PDF {

StreamPtr GetMetadataStream(IDictionary& owner)
{
    IStreamObject* stream = owner.GetStream("Metadata");
    const bool is_packet =
        stream && stream->GetNameValue("Type") == "Metadata" && stream->GetNameValue("Subtype") == "XML";
    return is_packet ? stream->GetDecodedData() : nullptr;
}

void SetMetadataStream(IDictionary& owner, const StreamPtr& packet)
{
    CObjectStorage& storage = owner.GetFactory();
    IStreamObject* stream = WriteStreamData(owner.GetOwner(), packet, owner.GetStream("Metadata"), Compression::None);
    const auto ensure = [&](std::string_view key, std::string_view name) {
        if (stream->GetNameValue(key) != name) stream->Set(key, storage.MakeName(name));
    };
    ensure("Type", "Metadata");
    ensure("Subtype", "XML");
    if (owner.GetStream("Metadata") != stream) owner.Set("Metadata", storage.MakeReference(stream));
}

CCommonDocProps& CDocProps::GetSaveOptions()
{
    if (options_.pdfa_level == PDFALevelUndecided) DecidePDFALevel();
    return options_;
}

namespace {

/// The next one in the order of the text; null behind the last.
const XML::Node* GetNextNode(const XML::Node* node)
{
    if (node->GetFirstChild()) return node->GetFirstChild();
    while (node && !node->GetNextSibling()) node = node->GetParent();
    return node ? node->GetNextSibling() : nullptr;
}

/// A property of the PDF/A schema. Programs write it as an element or as an attribute.
std::u16string_view FindClaim(const XML::Node* root, std::u16string_view name)
{
    constexpr std::u16string_view schema = u"http://www.aiim.org/pdfa/ns/id/";
    for (const XML::Node* node = root; node; node = GetNextNode(node)) {
        if (node->GetType() != XML::NodeType::Element) continue;
        if (XML::NodeMatches(node, name, schema))
            return node->GetFirstChild() ? node->GetFirstChild()->GetValue() : std::u16string_view();
        for (const XML::Attribute* claim = node->GetFirstAttribute(); claim; claim = claim->GetNextAttribute())
            if (claim->GetLocalName() == name && XML::AttributeMatches(*node, *claim, name, schema))
                return claim->GetValue();
    }
    return {};
}

/// A text of an element, or of one in it: titles are lists of languages.
bool IsDescribing(const XML::Node* text)
{
    constexpr std::u16string_view names[] = {u"title", u"creator", u"description", u"subject", u"Keywords"};
    for (const XML::Node* node = text->GetParent(); node; node = node->GetParent()) {
        const std::u16string_view name = node->GetName();
        if (std::ranges::find(names, name.substr(name.find(u':') + 1)) != std::end(names)) return true;
    }
    return false;
}

/// Null when nothing was changed.
StreamPtr EditPacket(IStream& packet, const std::function<bool(std::u16string&)>& edit)
{
    const auto document = MakeRef<XML::Document>();
    document->Load(packet);
    bool has_changed = false;
    for (XML::Node* node = document->GetRoot(); node; node = const_cast<XML::Node*>(GetNextNode(node))) {
        std::u16string text(node->GetType() == XML::NodeType::Text ? node->GetValue() : std::u16string_view());
        if (text.empty() || !IsDescribing(node) || !edit(text)) continue;
        node->SetValue(text);
        has_changed = true;
    }
    if (!has_changed) return nullptr;
    const StreamPtr changed = CreateMemoryStream();
    document->Save(*changed);
    return changed;
}

std::uint32_t ReadPDFALevel(IStream& packet)
{
    const auto document = MakeRef<XML::Document>();
    document->Load(packet);
    const std::u16string_view part = FindClaim(document->GetRoot(), u"part");
    if (part != u"1" && part != u"2" && part != u"3") return 0;
    const std::u16string_view conformance = FindClaim(document->GetRoot(), u"conformance");
    const std::uint32_t letter = conformance == u"B" ? 0xB : conformance == u"U" && part != u"1" ? 0xC : 0xA;
    return std::uint32_t(part[0] - u'0') << 4 | letter;
}

} // namespace

void CDocProps::DecidePDFALevel()
{
    options_.pdfa_level = 0;
    try {
        if (const StreamPtr packet = GetMetadataStream(GetCatalog())) options_.pdfa_level = ReadPDFALevel(*packet);
    } catch (const CException&) {
        // What can't be read claims nothing.
        Log::WriteLine(2, "Invalid metadata");
    }
}

std::optional<std::u16string> CDocProps::GetMetadata()
{
    const StreamPtr packet = GetMetadataStream(GetCatalog());
    if (!packet) return std::nullopt;
    return FromUtf8(ReadWholeStream(*packet));
}

void CDocProps::SetMetadata(std::optional<std::u16string_view> packet)
{
    if (!packet) {
        GetCatalog().Remove("Metadata");
        return;
    }
    const std::string text = ToUtf8(*packet);
    SetMetadataStream(GetCatalog(), CreateMemoryStream(text.data(), text.size()));
}

void EditDescription(CDocProps& document, const std::function<bool(std::u16string& text)>& edit)
{
    for (const char16_t* key : {u"Title", u"Author", u"Subject", u"Keywords"})
        if (std::optional<std::u16string> text = document.GetInfoText(key); text && edit(*text))
            document.SetInfoText(key, *text);
    IDictionary& catalog = document.GetCatalog();
    try {
        const StreamPtr packet = GetMetadataStream(catalog);
        if (const StreamPtr changed = packet ? EditPacket(*packet, edit) : nullptr) SetMetadataStream(catalog, changed);
    } catch (const CException& error) {
        // Nobody knows what stands in one that can't be read.
        if (error.GetCode() != Error::InvalidFormat) throw;
        catalog.Remove("Metadata");
    }
}

} // namespace QV::PDF
