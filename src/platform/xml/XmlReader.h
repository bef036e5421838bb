// Turns XML text into the nodes of a document. Only documents use it.
#pragma once

#include "platform/xml/XmlDocument.h"

#include <exception>
#include <memory>
#include <string>
#include <unordered_set>
#include <vector>

struct XML_ParserStruct;

namespace QV::XML {

/// One load. Several inputs are read as one text; when the root is closed and more text comes, that starts a new text,
/// whose root element fills the same node again. Nothing outside the text is ever opened.
class Reader {
public:
    explicit Reader(Document& document);
    ~Reader();
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    void ParseStream(IStream& stream);
    void ParseBuffer(std::string_view bytes);
    /// Code 0x4005 when the root was not closed.
    void Finish();

private:
    struct OpenElement {
        Node* node;
        bool preserves_space;
        std::optional<bool> is_xhtml;
    };
    struct Handlers;

    bool ReadsRootOnly() const { return !document_.epilogue_; }
    bool IsRootClosed() const { return has_root_ && open_.empty(); }
    void StartParser();
    void StopParser();
    /// The rest of a piece behind its last ">" waits for the next one.
    void TakePiece(std::string_view bytes);
    void Feed(std::string_view bytes, bool is_last);
    void Parse(std::string_view text, bool is_last);
    void TakeDeclaration(std::string_view& text);
    void CollectNames(std::string_view text);
    void DeclareNames();
    void ParseDeclarations(const std::string& text);

    void StartElement(const char* name, const char** attributes);
    void EndElement();
    /// Text arrives in pieces and becomes a node when something else follows.
    void FlushText(NodeType type = NodeType::Text);
    /// Blanks alone belong to the content here.
    bool KeepsSpace();
    void SetAttributes(Node& node, const char** attributes);
    void AddDeclaration(const char* version, const char* encoding, int standalone);
    void AddDocumentType(const char* name, const char* system_id, const char* public_id);
    void AddInstruction(const char* target, const char* data);
    void AddComment(const char* text);
    /// Where something goes that may stand outside the root.
    Node& AddOutsideNode(NodeType type, std::string_view text);

    struct SFreeParser {
        void operator()(XML_ParserStruct* parser) const;
    };
    using ParserPtr = std::unique_ptr<XML_ParserStruct, SFreeParser>;

    Document& document_;
    /// Gets UTF-8, whatever the text is in. None until a text has begun.
    ParserPtr parser_;
    std::uint32_t code_page_;
    std::string pending_;
    std::vector<OpenElement> open_;
    std::string text_;
    std::exception_ptr failure_;
    bool has_root_ = false;
    /// The rest of the input doesn't matter any more.
    bool has_all_ = false;

    // The names that the text refers to, and the declarations that the parser hasn't seen yet.
    std::unordered_set<std::string> names_;
    std::string declarations_;
    bool has_document_type_ = false;
    bool wants_names_ = false;
    bool can_declare_ = false;
};

} // namespace QV::XML
