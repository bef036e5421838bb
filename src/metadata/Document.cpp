/*
 * Holds one packet of metadata as an XML document and hands out schemes that work on its nodes.
 * Each load closes the former packet, parses the bytes, mends the frame, checks its form and, if
 * asked, validates it; just then is the new packet kept and searched for custom schemes. Schemes
 * are made when first asked for and kept for later calls. `Save` and `GetText` both write out the
 * tree as it stands.
 */
#include "metadata/Document.h"

#include "base/Unicode.h"
#include "metadata/Containers.h"
#include "metadata/Declarations.h"
#include "metadata/NamedSchemes.h"
#include "metadata/PacketValidation.h"
#include "metadata/Properties.h"
#include "platform/App.h"
#include "platform/Kinds.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XMP {

namespace {

XML::DocumentPtr MakeFrame()
{
    // The RDF element isn't part of this; `MendFrame` and `CreateEmpty` put it in.
    constexpr std::string_view frame = "<?xpacket begin='' id='W5M0MpCehiHzreSzNTczkc9d' ?>"
                                       "<x:xmpmeta xmlns:x='adobe:ns:meta/'/><?xpacket end='w'?>";
    const auto document = MakeRef<XML::Document>();
    document->LoadFromMemory(frame.data(), frame.size());
    return document;
}

/// `name="value"` with the blank in front of it, or behind it when it comes first.
void RemovePart(std::u16string& data, std::u16string_view name)
{
    const std::u16string part = std::u16string(name) + u'=';
    // The blank in front keeps a longer name with the same ending from matching.
    const std::size_t start = data.starts_with(part) ? 0 : data.find(u' ' + part);
    if (start == data.npos) return;
    const std::size_t quote = data.find(u'=', start) + 1;
    if (quote >= data.size()) return;
    // The value ends at the same sort of quote that opened it. Without `bytes`, `begin=''
    // bytes='12' id='x'` becomes `begin='' id='x'`.
    const std::size_t end = data.find(data[quote], quote + 1);
    if (end == data.npos) return;
    data.erase(start, end + 1 - start);
    // Taking the first part out of `encoding='UTF-8' id='x'` leaves a blank in front of `id`,
    // which goes here.
    if (start == 0) data.erase(0, data.find_first_not_of(u' '));
}

/// What tells of size and encoding is wrong as soon as the packet is written again.
void CleanProlog(XML::Node& prolog)
{
    for (XML::Node* node = prolog.GetFirstChild(); node;) {
        XML::Node* next = node->GetNextSibling();
        if (node->GetType() == XML::NodeType::Declaration) {
            prolog.RemoveChild(*node);
        } else if (XML::NodeHasName(node, u"xpacket", XML::NodeType::Instruction)) {
            std::u16string data(node->GetAttributeValue({}));
            RemovePart(data, u"bytes");
            RemovePart(data, u"encoding");
            node->SetAttribute({}, data);
        }
        node = next;
    }
}

bool HasPacketLines(XML::Document& document)
{
    for (const XML::Node* node = document.GetPrologNode()->GetFirstChild(); node; node = node->GetNextSibling())
        if (XML::NodeHasName(node, u"xpacket", XML::NodeType::Instruction)) return true;
    return false;
}

/// Old programs gave the frame another name, or none at all. Some leave out the lines around it, which files for
/// archives must have.
XML::DocumentPtr MendFrame(const XML::DocumentPtr& document)
{
    XML::Node* root = document->GetRoot();
    // Renamed in place and with its prefix, so that the tests below see the present name.
    if (XML::NodeMatches(root, u"xapmeta", Namespace::Packet)) {
        const auto prefix = root->GetPrefix();
        root->SetName(prefix ? std::u16string(*prefix) + u":xmpmeta" : u"xmpmeta");
    }
    // Three ways lead on from here: bare RDF is put into a new frame, `xmpmeta` without packet
    // lines gives a new frame its name and content, and anything else goes back as it is, for
    // `Take` to judge.
    const bool is_bare = XML::NodeMatches(root, u"RDF", Namespace::RDF);
    if (!is_bare && (!XML::NodeMatches(root, u"xmpmeta", Namespace::Packet) || HasPacketLines(*document)))
        return document;
    const XML::DocumentPtr framed = MakeFrame();
    XML::Node* place = framed->GetRoot();
    if (is_bare)
        place = place->AddChild(root->GetName());
    else
        place->SetName(root->GetName());
    place->CopyFrom(*root, true);
    return framed;
}

/// Nothing but descriptions, and at least one.
bool IsFrame(const XML::Node* rdf)
{
    // `Take` passes the first child of the root, so a sibling means that something else stands
    // beside RDF in the packet.
    if (!XML::NodeMatches(rdf, u"RDF", Namespace::RDF) || rdf->GetNextSibling() || !rdf->GetFirstChild()) return false;
    for (const XML::Node* child = rdf->GetFirstChild(); child; child = child->GetNextSibling())
        if (!XML::NodeMatches(child, u"Description", Namespace::RDF)) return false;
    return true;
}

/// It would count as an item, one that nobody can write to.
void RemoveTextBetweenItems(XML::Node& rdf)
{
    for (XML::Node* node = &rdf; node;) {
        // Found before the removal, since a node that was taken out no longer leads on. Text
        // inside an item stays, as its parent is the item and not the container.
        XML::Node* next = XML::GetNextNode(*node, &rdf);
        if (node->GetType() == XML::NodeType::Text && GetContainerKind(node->GetParent()) != ContainerKind::None)
            node->GetParent()->RemoveChild(*node);
        node = next;
    }
}

std::string WritePacket(XML::Document& document)
{
    const StreamPtr packet = CreateMemoryStream();
    document.Save(*packet, true);
    return ReadWholeStream(*packet);
}

} // namespace

std::uint32_t CDocument::GetKind() const
{
    return KindMetadata;
}

void CDocument::Close()
{
    // Schemes work on nodes of the document, so they are let go before it.
    schemes_.clear();
    custom_schemes_.clear();
    rdf_ = nullptr;
    document_ = nullptr;
}

LoadStatus CDocument::Load(const StreamPtr& stream, Validation validation)
{
    Close();
    const StreamPtr source = TakeHostStream(stream);
    if (!source) ThrowError(Error::InvalidParam);
    const auto document = MakeRef<XML::Document>();
    document->SetLoadOptions(XML::LoadOption::DocumentType);
    try {
        document->Load(*source);
    } catch (const CException& error) {
        // Only a wrong format becomes a status; all other errors go on to the caller.
        if (error.GetCode() != Error::InvalidFormat) throw;
        return LoadStatus::NotXML;
    }
    return Take(document, validation);
}

LoadStatus CDocument::LoadText(std::u16string_view text, Validation validation)
{
    const std::string bytes = ToUtf8(text);
    return Load(CreateMemoryStream(bytes.data(), bytes.size()), validation);
}

LoadStatus CDocument::Take(const XML::DocumentPtr& document, Validation validation)
{
    if (!document->GetRoot()) return LoadStatus::NotXML;
    const XML::DocumentPtr mended = MendFrame(document);
    const XML::Node* root = mended->GetRoot();
    if (!XML::NodeMatches(root, u"xmpmeta", Namespace::Packet)) return LoadStatus::NotMetadata;
    if (!IsFrame(root->GetFirstChild())) return LoadStatus::WrongFrame;
    // Done before the validation, so that this gets the prolog that `Save` will write.
    CleanProlog(*mended->GetPrologNode());
    if (validation != Validation::None && !IsValidPacket(*root, WritePacket(*mended), validation))
        return LoadStatus::NotValid;
    // Nothing is kept before all checks have passed; until here the document is as empty as `Load`
    // made it.
    document_ = mended;
    rdf_ = root->GetFirstChild();
    RemoveTextBetweenItems(*rdf_);
    FindCustomSchemes();
    return LoadStatus::Loaded;
}

void CDocument::FindCustomSchemes()
{
    // Only declarations on the descriptions themselves count, and only those that give a prefix:
    // `xmlns:a` does, a plain `xmlns` doesn't.
    for (const XML::Node* description = rdf_->GetFirstChild(); description; description = description->GetNextSibling())
        for (const XML::Attribute* attribute = description->GetFirstAttribute(); attribute;
             attribute = attribute->GetNextAttribute()) {
            const std::u16string_view uri = attribute->GetValue();
            // The result isn't needed here: the call enters the scheme in `custom_schemes_`.
            if (attribute->GetPrefix() == u"xmlns" && !uri.empty() && !IsKnownNamespace(uri)) GetCustomScheme(uri);
        }
    // The types of values that PDF/A schemas describe are no schemes.
    IRdfContainer* schemas = Get<IPDFAExtScheme>(SchemeType::PDFAExtension)->GetSchemasContainer(false);
    for (std::uint32_t index = 0; schemas && index < schemas->GetCount(); ++index) {
        const auto schema = QueryInterface<IPDFASchemaScheme>(schemas->GetItem(index)->GetStructure());
        IRdfContainer* types = schema->GetValueTypes(false);
        for (std::uint32_t type = 0; types && type < types->GetCount(); ++type) {
            const auto structure = QueryInterface<IPDFAValTypeScheme>(types->GetItem(type)->GetStructure());
            const auto found = custom_schemes_.find(structure->GetNamespaceURI().value_or(u""));
            if (found != custom_schemes_.end()) custom_schemes_.erase(found);
        }
    }
}

void CDocument::GatherDeclarations()
{
    // The nodes under the schemes may be replaced, so all schemes are dropped, and callers have to
    // fetch theirs anew. There must be a packet when this is called.
    schemes_.clear();
    custom_schemes_.clear();
    XMP::GatherDeclarations(*rdf_);
    FindCustomSchemes();
}

std::uint32_t CDocument::Save(ISequentialStream& stream)
{
    if (!document_) return 0;
    const std::string bytes = WritePacket(*document_);
    return stream.Write(bytes.data(), std::uint32_t(bytes.size()));
}

OptionalText CDocument::GetText()
{
    if (!document_) return std::nullopt;
    return FromUtf8(WritePacket(*document_));
}

ISmartPtr<IScheme> CDocument::GetScheme(SchemeType type)
{
    // Without a packet this gives null, whereas `GetCustomScheme` throws.
    if (!rdf_) return nullptr;
    ISmartPtr<IScheme>& scheme = schemes_[type];
    if (!scheme) scheme = MakeScheme(*rdf_, type);
    return scheme;
}

ISmartPtr<ICustomScheme> CDocument::GetCustomScheme(std::u16string_view uri)
{
    if (!rdf_) ThrowError(Error::InvalidUse);
    if (uri.empty() || IsKnownNamespace(uri)) ThrowError(Error::InvalidParam);
    // Asking for a namespace is enough to enter it, so `GetNextCustomScheme` comes to it even if
    // the packet doesn't declare it.
    ISmartPtr<ICustomScheme>& scheme = custom_schemes_[std::u16string(uri)];
    if (!scheme) scheme = MakeCustomScheme(*rdf_, uri);
    return scheme;
}

ISmartPtr<ICustomScheme> CDocument::GetNextCustomScheme(ICustomScheme* previous)
{
    // The walk follows the map's order by namespace. A scheme entered meanwhile turns up only if
    // its namespace sorts behind the present one.
    auto next = custom_schemes_.begin();
    if (previous) {
        next = custom_schemes_.find(previous->GetNamespace());
        // An object from before `Close` or `GatherDeclarations` is refused, even if its namespace
        // has been entered again.
        if (next == custom_schemes_.end() || next->second != previous) ThrowError(Error::InvalidParam);
        ++next;
    }
    return next == custom_schemes_.end() ? nullptr : next->second;
}

void CDocument::CreateEmpty()
{
    Close();
    document_ = MakeFrame();
    rdf_ = document_->GetRoot()->AddChild(u"rdf:RDF");
    // The frame declares only `x`, so the RDF element has to declare its own prefix.
    rdf_->SetAttribute(u"xmlns:rdf", Namespace::RDF);
}

} // namespace QV::XMP

namespace QV {

// The new document has no packet until it is loaded or `CreateEmpty` is called.
ISmartPtr<XMP::IDocument> CAppFactory::CreateXMPDocument()
{
    return MakeRef<XMP::CDocument>();
}

} // namespace QV
