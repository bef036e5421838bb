/*
 * Feeds text through expat and builds the nodes of a document from the callbacks. Bytes pass from
 * ParseBuffer or ParseStream through TakePiece, which holds back what follows the last ">", to
 * Feed, which converts them to UTF-8, and on to Parse; Finish hands over the rest and must come
 * last. Names of characters are declared to the parser before the text that uses them is parsed.
 * `open_` holds the elements not yet closed, and `text_` gathers characters until they are written
 * as a node. An error in a callback is thrown once the parser has returned.
 */
#include "platform/xml/XmlReader.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "platform/App.h"
#include "platform/Limits.h"
#include "platform/text/TextHelpers.h"
#include "system/CodePages.h"

#include <expat.h>

#include <unordered_map>

namespace QV::XML {

namespace {

/// The characters that MathML and HTML name: the declaration of each, by its name.
using NamedCharacters = std::unordered_map<std::string_view, std::string_view>;

const NamedCharacters& GetNamedCharacters()
{
    // Neither the map nor the text is ever destroyed: the map holds views into the text, and both
    // may be asked for until the program ends. Without the file the map is empty and no name is
    // known.
    static const NamedCharacters& characters = *new NamedCharacters([] {
        NamedCharacters found;
        const StreamPtr file = CApp::Instance().OpenMainStorageStream(u"dtd/mathml.dtd");
        if (!file) return found;
        static const std::string& text = *new std::string(ReadWholeStream(*file));
        constexpr std::string_view start = "<!ENTITY ";
        for (std::size_t at = text.find("-->"); (at = text.find(start, at)) != text.npos;) {
            // The end is sought behind the closing quote, since the value itself may contain ">".
            const std::size_t end = text.find('>', text.find('"', text.find('"', at) + 1));
            if (end == text.npos) break;
            const std::string_view declaration = std::string_view(text).substr(at, end + 1 - at);
            const std::string_view name = declaration.substr(start.size());
            found.emplace(name.substr(0, name.find(' ')), declaration);
            at = end;
        }
        return found;
    }());
    return characters;
}

std::string_view GetDeclaredEncoding(std::string_view bytes)
{
    if (!bytes.starts_with("<?xml")) return {};
    const std::string_view declaration = bytes.substr(0, bytes.find("?>"));
    const std::size_t quote = declaration.find_first_of("\"'", declaration.find("encoding"));
    if (quote == declaration.npos) return {};
    const std::string_view name = declaration.substr(quote + 1);
    return name.substr(0, name.find(declaration[quote]));
}

/// By the bytes where they contradict, or lack, their declaration: office programs write UTF-16 under "utf-8" and the
/// other way round. 0 for an unknown one.
std::uint32_t DetectEncoding(std::string_view bytes)
{
    using namespace std::string_view_literals;
    if (const std::uint32_t marked = GetCodePageFromBOM(bytes)) return marked;
    if (bytes.starts_with("<\0"sv)) return OS::Utf16LittleEndian;
    if (bytes.starts_with("\0<"sv)) return OS::Utf16BigEndian;
    const std::string_view name = GetDeclaredEncoding(bytes);
    // The bytes could be read one by one up to the name, so they aren't UTF-16, whatever it says.
    for (const std::string_view wide : {"utf-16"sv, "UTF-16"sv, "ucs-2"sv, "UCS-2"sv, "unicode"sv, "Unicode"sv})
        if (name.find(wide) != name.npos) return OS::Utf8;
    return name.empty() ? OS::Utf8 : OS::FindCodePage(name);
}

/// Behind the last ">" from `start` on, or 0. Neither a character nor a name is cut there, in any encoding.
std::size_t FindCut(std::string_view bytes, std::size_t start, std::uint32_t code_page)
{
    if (code_page != OS::Utf16LittleEndian && code_page != OS::Utf16BigEndian) {
        const std::size_t last = bytes.substr(start).rfind('>');
        return last == bytes.npos ? 0 : start + last + 1;
    }
    const std::string_view sign = code_page == OS::Utf16LittleEndian ? std::string_view(">\0", 2) : "\0>";
    for (std::size_t end = bytes.size() & ~std::size_t(1); end >= start + 2; end -= 2)
        if (bytes.substr(end - 2, 2) == sign) return end;
    return 0;
}

bool IsBlank(std::string_view text)
{
    return text.find_first_not_of(" \t\r\n") == text.npos;
}

} // namespace

/// The parser's callbacks. No exception may pass through it: it is kept and thrown when the parser has returned.
struct Reader::Handlers {
    template<class Action>
    static void Call(void* data, Action action)
    {
        Reader& reader = *static_cast<Reader*>(data);
        // The parser may still deliver some events after it was told to stop; they must not touch
        // the document any more.
        if (reader.failure_ || reader.has_all_) return;
        try {
            action(reader);
        } catch (...) {
            reader.failure_ = std::current_exception();
            reader.StopParser();
        }
    }

    static void Start(void* data, const char* name, const char** attributes)
    {
        Call(data, [&](Reader& reader) { reader.StartElement(name, attributes); });
    }
    static void End(void* data, const char*)
    {
        Call(data, [](Reader& reader) { reader.EndElement(); });
    }
    static void Text(void* data, const char* text, int length)
    {
        Call(data, [&](Reader& reader) { reader.text_.append(text, std::size_t(length)); });
    }
    static void Declaration(void* data, const char* version, const char* encoding, int standalone)
    {
        Call(data, [&](Reader& reader) { reader.AddDeclaration(version, encoding, standalone); });
    }
    static void DocumentType(void* data, const char* name, const char* system_id, const char* public_id, int)
    {
        Call(data, [&](Reader& reader) { reader.AddDocumentType(name, system_id, public_id); });
    }
    /// What a document type declares itself comes first, and so holds.
    static void EndDocumentType(void* data)
    {
        Call(data, [](Reader& reader) { reader.DeclareNames(); });
    }
    static void Instruction(void* data, const char* target, const char* text)
    {
        Call(data, [&](Reader& reader) { reader.AddInstruction(target, text); });
    }
    static void Comment(void* data, const char* text)
    {
        Call(data, [&](Reader& reader) { reader.AddComment(text); });
    }
    static void StartCDATA(void* data)
    {
        // With the option, text before the section becomes a node of its own and the section
        // another; without it, the section joins the text around it.
        Call(data, [](Reader& reader) {
            if (reader.document_.options_ & LoadOption::CDATA) reader.FlushText();
        });
    }
    static void EndCDATA(void* data)
    {
        Call(data, [](Reader& reader) {
            if (reader.document_.options_ & LoadOption::CDATA) reader.FlushText(NodeType::CDATA);
        });
    }
    /// A name that nobody declared stays as it was written.
    static void UnknownEntity(void* data, const char* name, int is_parameter)
    {
        Call(data, [&](Reader& reader) {
            if (!is_parameter) reader.text_.append("&").append(name).append(";");
        });
    }
    /// Nothing outside of the text is opened, and what stands for a whole document type counts as an empty one.
    static int ExternalEntity(XML_Parser parser, const char* context, const char*, const char*, const char*)
    {
        // A context is given for an entity used in the text: it is passed over and leaves nothing.
        // Null stands for declarations kept elsewhere or, because of XML_UseForeignDTD, for a text
        // without a document type.
        if (context) return XML_STATUS_OK;
        Call(XML_GetUserData(parser), [](Reader& reader) {
            if (reader.has_document_type_)
                reader.ParseDeclarations(" ");
            else if (reader.document_.options_ & LoadOption::NamedCharacters)
                reader.DeclareNames();
        });
        return XML_STATUS_OK;
    }
};

void Reader::SFreeParser::operator()(XML_ParserStruct* parser) const
{
    XML_ParserFree(parser);
}

Reader::Reader(Document& document) : document_(document), code_page_(OS::Utf8) {}

Reader::~Reader() = default;

void Reader::StartParser()
{
    parser_.reset(XML_ParserCreate("UTF-8"));
    if (!parser_) ThrowError(Error::OutOfMemory);
    // A reader can go through several texts; each starts with no names known.
    names_.clear();
    declarations_.clear();
    has_document_type_ = wants_names_ = can_declare_ = false;
    const XML_Parser parser = parser_.get();
    XML_SetUserData(parser, this);
    XML_SetElementHandler(parser, &Handlers::Start, &Handlers::End);
    XML_SetCharacterDataHandler(parser, &Handlers::Text);
    XML_SetSkippedEntityHandler(parser, &Handlers::UnknownEntity);
    XML_SetExternalEntityRefHandler(parser, &Handlers::ExternalEntity);
    XML_SetParamEntityParsing(parser, XML_PARAM_ENTITY_PARSING_ALWAYS);
    // Has the parser call ExternalEntity even where a text has no document type. That is the
    // moment to declare named characters before the root is read.
    XML_UseForeignDTD(parser, XML_TRUE);
    XML_SetDoctypeDeclHandler(parser, &Handlers::DocumentType, &Handlers::EndDocumentType);
    if (ReadsRootOnly()) return;
    XML_SetProcessingInstructionHandler(parser, &Handlers::Instruction);
    XML_SetCommentHandler(parser, &Handlers::Comment);
    XML_SetCdataSectionHandler(parser, &Handlers::StartCDATA, &Handlers::EndCDATA);
}

void Reader::StopParser()
{
    XML_StopParser(parser_.get(), XML_FALSE);
}

/// Cuts the declaration off. Were the parser to see it, it would refuse named characters in a text that calls itself
/// "standalone".
void Reader::TakeDeclaration(std::string_view& text)
{
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    if (text.starts_with(mark)) text.remove_prefix(mark.size());
    const std::size_t end = text.find("?>");
    // The blank keeps an instruction such as xml-stylesheet from being taken for the declaration.
    if (!text.starts_with("<?xml") || !IsBlank(text.substr(5, 1)) || end == text.npos) return;
    // An empty element makes the declaration a whole document for a parser of its own. The
    // encoding given to that parser overrides the declared one, which no longer holds for the
    // converted bytes.
    const std::string alone = std::string(text.substr(0, end + 2)) + "<a/>";
    const ParserPtr parser(XML_ParserCreate("UTF-8"));
    XML_SetUserData(parser.get(), this);
    if (!ReadsRootOnly()) XML_SetXmlDeclHandler(parser.get(), &Handlers::Declaration);
    if (XML_Parse(parser.get(), alone.data(), int(alone.size()), true) == XML_STATUS_ERROR)
        ThrowError(Error::InvalidFormat);
    if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
    text.remove_prefix(end + 2);
}

// Names of characters

/// Notes what the text refers to and nobody has declared yet: characters with a name, and names that mean nothing,
/// which stay as they were written.
void Reader::CollectNames(std::string_view text)
{
    const auto is_in_name = [](char unit) {
        return Ascii::IsLetter(unit) || Ascii::IsDigit(unit) || unit == '.' || unit == '-' || unit == '_';
    };
    for (std::size_t at = text.find('&'); at != text.npos; at = text.find('&', at)) {
        const std::size_t start = ++at;
        while (at < text.size() && is_in_name(text[at])) ++at;
        // Passed over are character numbers such as `&#65;`, where the name is empty, and a "&"
        // without a ";" behind the name or a letter to start it.
        if (at == start || at == text.size() || text[at] != ';' || !Ascii::IsLetter(text[start])) continue;
        const std::string name(text.substr(start, at - start));
        if (!names_.insert(name).second) continue;
        const auto known = GetNamedCharacters().find(name);
        if (known != GetNamedCharacters().end())
            declarations_ += known->second;
        else
            declarations_ += "<!ENTITY " + name + " \"&#38;#38;" + name + ";\">";
    }
}

/// From now on, names are declared as they turn up.
void Reader::DeclareNames()
{
    can_declare_ = true;
    ParseDeclarations(std::exchange(declarations_, {}) + " ");
}

void Reader::ParseDeclarations(const std::string& text)
{
    // The inner parser shares the declarations of the outer one, so what it reads holds there. It
    // is freed before the outer one goes on.
    const ParserPtr inner(XML_ExternalEntityParserCreate(parser_.get(), nullptr, "UTF-8"));
    if (!inner || XML_Parse(inner.get(), text.data(), int(text.size()), true) == XML_STATUS_ERROR)
        ThrowError(Error::InvalidFormat);
}

// Input

void Reader::Feed(std::string_view bytes, bool is_last)
{
    if (has_all_) return;
    if (!code_page_) ThrowError(Error::InvalidFormat);
    std::string converted;
    // `bytes` now looks into `converted`, which must live until the end of the call.
    if (code_page_ != OS::Utf8) bytes = converted = ToUtf8(OS::MultiByteToWide(bytes, code_page_));
    if (!parser_) {
        StartParser();
        TakeDeclaration(bytes);
    }
    // Once wanted, names are collected for the rest of the text. Inside an element the mark of a
    // document type is mere content and so doesn't count.
    wants_names_ = wants_names_ || document_.options_ & LoadOption::NamedCharacters ||
                   (open_.empty() && bytes.find("<!DOCTYPE") != bytes.npos);
    if (wants_names_) CollectNames(bytes);
    // Done before the piece is parsed, as a name must be declared when its reference is reached.
    // Until declaring is possible, the declarations pile up for DeclareNames.
    if (can_declare_ && !declarations_.empty()) DeclareNames();
    // The length goes to the parser as an int, so larger texts are handed over in parts of 2^28
    // bytes; the last part carries `is_last`.
    constexpr std::size_t most = 1 << 28;
    for (; bytes.size() > most && !has_all_; bytes.remove_prefix(most)) Parse(bytes.substr(0, most), false);
    if (!has_all_) Parse(bytes, is_last);
}

void Reader::Parse(std::string_view text, bool is_last)
{
    const bool is_good = XML_Parse(parser_.get(), text.data(), int(text.size()), is_last) != XML_STATUS_ERROR;
    // Comes first: an exception from a callback has stopped the parser and is the true cause of
    // its error.
    if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
    if (is_good || has_all_) return;
    FlushText();
    // What stands behind the root is of no account, be it zero bytes or a second text.
    has_all_ = IsRootClosed();
    if (!has_all_) ThrowError(Error::InvalidFormat);
}

void Reader::TakePiece(std::string_view bytes)
{
    // Of a piece `a>te` only `te` is held back; when `xt>` follows, the two are joined and `text>`
    // is fed whole.
    std::string held = std::exchange(pending_, {});
    const std::size_t searched = held.size();
    if (searched) bytes = held.append(bytes);
    // Until the first cut is fed there is no parser, so the encoding is judged anew with more
    // bytes; after that it is fixed.
    if (!parser_) code_page_ = DetectEncoding(bytes);
    const std::size_t cut = FindCut(bytes, searched, code_page_);
    if (cut) {
        Feed(bytes.substr(0, cut), false);
        pending_ = bytes.substr(cut);
    } else {
        pending_ = searched ? std::move(held) : std::string(bytes);
    }
}

void Reader::ParseBuffer(std::string_view bytes)
{
    if (bytes.empty()) return;
    // The root is closed, so this is a further text: a new parser is started for it, and its
    // encoding is found anew.
    if (parser_ && IsRootClosed()) {
        parser_ = nullptr;
        pending_.clear();
        has_all_ = false;
    }
    TakePiece(bytes);
}

void Reader::ParseStream(IStream& stream)
{
    stream.Rewind();
    std::uint32_t length = 0;
    const std::uint8_t* direct = ReadsRootOnly() ? nullptr : stream.GetDirectBuffer(length, 0);
    if (direct) return ParseBuffer({reinterpret_cast<const char*>(direct), length});
    // Most texts fill little of it: what isn't touched costs nothing.
    const std::uint32_t room = ReadsRootOnly() ? 4096 : 262144;
    const auto buffer = std::make_unique_for_overwrite<char[]>(room);
    std::uint32_t count = stream.Read(buffer.get(), room);
    ParseBuffer({buffer.get(), count});
    // The rest goes to TakePiece, not to ParseBuffer: bytes behind a closed root would begin a new
    // text there.
    while (count && !has_all_) {
        count = stream.Read(buffer.get(), room);
        TakePiece({buffer.get(), count});
    }
}

void Reader::Finish()
{
    if (has_all_) return;
    // Nothing but empty input came. Otherwise what is held is parsed as the last part, and the
    // parser reports a text that breaks off.
    if (!parser_ && pending_.empty()) ThrowError(Error::InvalidFormat);
    Feed(std::exchange(pending_, {}), true);
}

// Nodes

void Reader::SetAttributes(Node& node, const char** attributes)
{
    // Names and values alternate, and a null ends them. The earlier list is dropped, which the
    // root needs when a further text fills it.
    Attribute** end = &node.first_attribute_;
    *end = nullptr;
    for (; *attributes; attributes += 2, end = &(*end)->next_) {
        *end = document_.NewAttribute();
        (*end)->name_ = document_.StoreUtf8(attributes[0]);
        (*end)->value_ = document_.StoreUtf8(attributes[1]);
    }
}

void Reader::StartElement(const char* name, const char** attributes)
{
    FlushText();
    if (open_.size() >= Limits::XmlDepth) ThrowError(Error::InvalidFormat);
    Node* node = document_.root_;
    if (open_.empty()) {
        // A further text fills the root again.
        ++document_.namespace_changes_;
    } else {
        node = document_.NewNode(NodeType::Element);
        open_.back().node->LinkBefore(*node, nullptr);
    }
    node->text_ = document_.StoreUtf8(name);
    SetAttributes(*node, attributes);
    // Empty means not given, and the parent's setting goes on; any value other than "preserve"
    // ends it.
    const std::u16string_view space = node->GetAttributeValue(u"xml:space");
    const bool inherits = !open_.empty() && open_.back().preserves_space;
    open_.push_back({node, space.empty() ? inherits : space == u"preserve", std::nullopt});
    has_root_ = true;
    if (!ReadsRootOnly()) return;
    // Tells Call to ignore further events and Parse not to take the stop for an error.
    has_all_ = true;
    StopParser();
}

void Reader::EndElement()
{
    FlushText();
    open_.pop_back();
}

bool Reader::KeepsSpace()
{
    OpenElement& element = open_.back();
    if (document_.options_ & LoadOption::WhiteSpace || element.preserves_space) return true;
    // Looked up once for each open element, and only when blank text asks for it, since it may
    // walk the ancestors.
    if (!element.is_xhtml) element.is_xhtml = element.node->MatchesName(u"http://www.w3.org/1999/xhtml", {});
    return *element.is_xhtml;
}

void Reader::FlushText(NodeType type)
{
    // Text outside the root is dropped. Blank text stays only where space is kept, but a CDATA
    // section of blanks stays in any case.
    if (!open_.empty() && !text_.empty() && (type == NodeType::CDATA || !IsBlank(text_) || KeepsSpace())) {
        Node* node = document_.NewNode(type);
        node->text_ = document_.StoreUtf8(text_);
        open_.back().node->LinkBefore(*node, nullptr);
    }
    text_.clear();
}

Node& Reader::AddOutsideNode(NodeType type, std::string_view text)
{
    FlushText();
    // Inside an element the node goes into that element; otherwise it goes behind the root or
    // before it.
    Node* place = !open_.empty() ? open_.back().node : has_root_ ? document_.epilogue_ : document_.prolog_;
    Node* node = document_.NewNode(type);
    node->text_ = document_.StoreUtf8(text);
    place->LinkBefore(*node, nullptr);
    return *node;
}

void Reader::AddDeclaration(const char* version, const char* encoding, int standalone)
{
    // Behind the root this is the declaration of a further text.
    if (!version || has_root_) return;
    Node& node = AddOutsideNode(NodeType::Declaration, "xml");
    const char* attributes[7] = {"version", version};
    std::size_t count = 2;
    if (encoding) {
        attributes[count++] = "encoding";
        attributes[count++] = encoding;
    }
    if (standalone >= 0) {
        attributes[count++] = "standalone";
        attributes[count++] = standalone ? "yes" : "no";
    }
    SetAttributes(node, attributes);
}

void Reader::AddDocumentType(const char* name, const char* system_id, const char* public_id)
{
    // Set before the test, since ExternalEntity relies on it even when no node is made.
    has_document_type_ = true;
    if (ReadsRootOnly() || !(document_.options_ & LoadOption::DocumentType)) return;
    Node& node = AddOutsideNode(NodeType::DocumentType, name);
    const char* attributes[5] = {};
    std::size_t count = 0;
    if (public_id) {
        attributes[count++] = "PUBLIC";
        attributes[count++] = public_id;
    }
    if (system_id) {
        attributes[count++] = "SYSTEM";
        attributes[count++] = system_id;
    }
    SetAttributes(node, attributes);
}

void Reader::AddInstruction(const char* target, const char* data)
{
    Node& node = AddOutsideNode(NodeType::Instruction, target);
    // Without data there is no attribute, and GetAttributeValue gives an empty text.
    if (!*data) return;
    node.first_attribute_ = document_.NewAttribute();
    node.first_attribute_->value_ = document_.StoreUtf8(data);
}

void Reader::AddComment(const char* text)
{
    // A comment that is dropped flushes nothing, so the text on both sides of it becomes one node.
    if (document_.options_ & LoadOption::Comments) AddOutsideNode(NodeType::Comment, text);
}

} // namespace QV::XML
