#include "platform/xml/XmlReader.h"

#include "base/Unicode.h"
#include "platform/App.h"
#include "platform/Limits.h"
#include "platform/text/TextHelpers.h"
#include "system/CodePages.h"

#include <expat.h>

namespace QV::XML {

namespace {

/// The names of characters that MathML and HTML know, as declarations for the parser, without comments.
const std::string& GetNamedCharacters()
{
    static const std::string& declarations = *new std::string([] {
        const std::string text = ReadStreamBytes(CApp::Instance().OpenMainStorageStream(u"dtd/mathml.dtd").Get());
        std::string found;
        constexpr std::string_view start = "<!ENTITY ";
        for (std::size_t at = text.find("-->"); (at = text.find(start, at)) != text.npos;) {
            const std::size_t end = text.find('>', text.find('"', text.find('"', at) + 1));
            if (end == text.npos) break;
            found.append(text, at, end + 1 - at);
            at = end;
        }
        return found;
    }());
    return declarations;
}

/// What the bytes are when they contradict, or lack, their declaration: office programs write UTF-16 under "utf-8" and
/// the other way round. Null leaves it to the declaration.
const char* DetectEncoding(std::string_view bytes)
{
    using namespace std::string_view_literals;
    if (bytes.starts_with("\xEF\xBB\xBF"sv)) return "UTF-8";
    if (bytes.starts_with("\xFF\xFE"sv) || bytes.starts_with("<\0"sv)) return "UTF-16LE";
    if (bytes.starts_with("\xFE\xFF"sv) || bytes.starts_with("\0<"sv)) return "UTF-16BE";
    if (!bytes.starts_with("<?xml"sv)) return nullptr;
    const std::string_view declaration = bytes.substr(0, bytes.find("?>"));
    for (const std::string_view wide : {"utf-16"sv, "UTF-16"sv, "ucs-2"sv, "UCS-2"sv, "unicode"sv, "Unicode"sv})
        if (declaration.find(wide) != declaration.npos) return "UTF-8";
    return nullptr;
}

/// One or two bytes to a character, for encodings that the parser doesn't know.
int ConvertTwoBytes(void* code_page, const char* bytes)
{
    const std::u16string text =
        OS::MultiByteToWide({bytes, 2}, std::uint32_t(reinterpret_cast<std::uintptr_t>(code_page)));
    return text.size() == 1 ? text[0] : 0xFFFD;
}

int DescribeEncoding(void*, const char* name, XML_Encoding* encoding)
{
    const std::uint32_t code_page = OS::FindCodePage(name);
    if (!code_page) return XML_STATUS_ERROR;
    for (int byte = 0; byte < 256; ++byte) {
        const char unit = char(byte);
        const std::u16string text = OS::MultiByteToWide({&unit, 1}, code_page);
        const bool is_character = text.size() == 1 && text[0] != 0xFFFD;
        encoding->map[byte] = byte < 0x80 ? byte : is_character ? text[0] : -2;
    }
    encoding->data = reinterpret_cast<void*>(std::uintptr_t(code_page));
    encoding->convert = &ConvertTwoBytes;
    encoding->release = nullptr;
    return XML_STATUS_OK;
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
    /// Whatever a text refers to, it gets the named characters or nothing.
    static int ExternalEntity(XML_Parser parser, const char* context, const char*, const char*, const char*)
    {
        Reader& reader = *static_cast<Reader*>(XML_GetUserData(parser));
        if (context || std::exchange(reader.knows_named_characters_, true)) return XML_STATUS_OK;
        const std::string& names = GetNamedCharacters();
        const XML_Parser inner = XML_ExternalEntityParserCreate(parser, context, "UTF-8");
        const int status = inner ? XML_Parse(inner, names.data(), int(names.size()), true) : XML_STATUS_ERROR;
        XML_ParserFree(inner);
        return status;
    }
};

Reader::Reader(Document& document) : document_(document) {}

Reader::~Reader()
{
    if (parser_) XML_ParserFree(parser_);
}

void Reader::StartParser(std::string_view first_bytes)
{
    if (parser_) XML_ParserFree(parser_);
    parser_ = XML_ParserCreate(DetectEncoding(first_bytes));
    if (!parser_) ThrowError(Error::OutOfMemory);
    knows_named_characters_ = false;
    XML_SetUserData(parser_, this);
    XML_SetElementHandler(parser_, &Handlers::Start, &Handlers::End);
    XML_SetCharacterDataHandler(parser_, &Handlers::Text);
    XML_SetUnknownEncodingHandler(parser_, &DescribeEncoding, nullptr);
    XML_SetSkippedEntityHandler(parser_, &Handlers::UnknownEntity);
    XML_SetExternalEntityRefHandler(parser_, &Handlers::ExternalEntity);
    XML_SetParamEntityParsing(parser_, XML_PARAM_ENTITY_PARSING_ALWAYS);
    XML_UseForeignDTD(parser_, document_.options_ & LoadOption::NamedCharacters ? XML_TRUE : XML_FALSE);
    if (ReadsRootOnly()) return;
    XML_SetXmlDeclHandler(parser_, &Handlers::Declaration);
    XML_SetStartDoctypeDeclHandler(parser_, &Handlers::DocumentType);
    XML_SetProcessingInstructionHandler(parser_, &Handlers::Instruction);
    XML_SetCommentHandler(parser_, &Handlers::Comment);
    XML_SetCdataSectionHandler(parser_, &Handlers::StartCDATA, &Handlers::EndCDATA);
}

void Reader::StopParser()
{
    XML_StopParser(parser_, XML_FALSE);
}

void Reader::Feed(std::string_view bytes, bool is_last)
{
    if (has_all_) return;
    const bool is_good = XML_Parse(parser_, bytes.data(), int(bytes.size()), is_last) != XML_STATUS_ERROR;
    if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
    if (is_good || has_all_) return;
    FlushText();
    // What stands behind the root is of no account, be it zero bytes or a second text.
    has_all_ = IsRootClosed();
    if (!has_all_) ThrowError(Error::InvalidFormat);
}

void Reader::ParseBuffer(std::string_view bytes)
{
    if (bytes.empty()) return;
    if (!parser_ || IsRootClosed()) {
        has_all_ = false;
        StartParser(bytes);
    }
    constexpr std::size_t most = 1 << 28;
    for (; !bytes.empty() && !has_all_; bytes.remove_prefix(std::min(most, bytes.size())))
        Feed(bytes.substr(0, most), false);
}

void Reader::ParseStream(IStream& stream)
{
    stream.Rewind();
    std::uint32_t length = 0;
    const std::uint8_t* direct = ReadsRootOnly() ? nullptr : stream.GetDirectBuffer(length, 0);
    if (direct) return ParseBuffer({reinterpret_cast<const char*>(direct), length});
    std::vector<char> buffer(ReadsRootOnly() ? 4096 : 262144);
    bool is_first = true;
    while (const std::uint32_t count =
               has_all_ && !is_first ? 0 : stream.Read(buffer.data(), std::uint32_t(buffer.size()))) {
        const std::string_view bytes(buffer.data(), count);
        if (is_first)
            ParseBuffer(bytes);
        else
            Feed(bytes, false);
        is_first = false;
    }
}

void Reader::Finish()
{
    if (has_all_) return;
    if (!parser_) ThrowError(Error::InvalidFormat);
    Feed({}, true);
}

// Nodes

void Reader::SetAttributes(Node& node, const char** attributes)
{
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
    if (!open_.empty()) {
        node = document_.NewNode(NodeType::Element);
        open_.back().node->LinkBefore(*node, nullptr);
    }
    node->text_ = document_.StoreUtf8(name);
    SetAttributes(*node, attributes);
    const std::u16string_view space = node->GetAttributeValue(u"xml:space");
    const bool inherits = !open_.empty() && open_.back().preserves_space;
    open_.push_back({node, space.empty() ? inherits : space == u"preserve", std::nullopt});
    has_root_ = true;
    if (!ReadsRootOnly()) return;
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
    if (!element.is_xhtml) element.is_xhtml = element.node->MatchesName(u"http://www.w3.org/1999/xhtml", {});
    return *element.is_xhtml;
}

void Reader::FlushText(NodeType type)
{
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
    if (!(document_.options_ & LoadOption::DocumentType)) return;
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
    if (!*data) return;
    node.first_attribute_ = document_.NewAttribute();
    node.first_attribute_->value_ = document_.StoreUtf8(data);
}

void Reader::AddComment(const char* text)
{
    if (document_.options_ & LoadOption::Comments) AddOutsideNode(NodeType::Comment, text);
}

} // namespace QV::XML
