// The system's own light XML document: a tree of nodes with attributes.
//
// Everything in it lives in one arena: a node that is removed can be put back, and all of them die together with the
// document, or when it is loaded again. Who keeps a node keeps its document too. Names are compared as they are
// written, prefix included; `platform/xml/XmlFunctions.h` knows namespaces. An empty text and none are the same here:
// only `FindAttribute` tells `alt=""` from no "alt".
//
// Hosts get theirs from `IApplication::CreateXmlDocument`. All that is not inline is virtual for their sake, since the
// library exports no names; nobody derives from nodes and attributes.
#pragma once

#include "platform/ClusterHeap.h"
#include "platform/streams/Stream.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace QV::XML {

class Document;

enum class NodeType : std::uint8_t {
    Element = 0,
    Text = 1,
    /// Its version, encoding and so on are attributes.
    Declaration = 2,
    /// Its data are the value of one attribute without a name.
    Instruction = 3,
    Comment = 4,
    /// Its identifiers are attributes named "PUBLIC" and "SYSTEM".
    DocumentType = 5,
    CDATA = 6
};

namespace LoadOption {
constexpr std::uint8_t Comments = 1;
constexpr std::uint8_t DocumentType = 2;
/// Without it, the text of these sections is ordinary text.
constexpr std::uint8_t CDATA = 4;
/// Text of nothing but blanks. Below XHTML elements and `xml:space="preserve"` it stays anyway.
constexpr std::uint8_t WhiteSpace = 8;
/// The named characters of MathML and HTML are known without a document type.
constexpr std::uint8_t NamedCharacters = 16;
/// For saving: quotation marks in attributes are written as they are.
constexpr std::uint8_t PlainQuotes = 0x80;
} // namespace LoadOption

class Attribute {
public:
    const Attribute* GetNextAttribute() const { return next_; }
    Attribute* GetNextAttribute() { return next_; }
    std::u16string_view GetName() const { return name_; }
    std::u16string_view GetValue() const { return value_; }
    /// The number at the start of the value, 0 when there is none.
    virtual std::int32_t GetValueInt() const;
    virtual double GetValueDouble() const;
    /// Behind the first ":", or the whole name.
    virtual std::u16string_view GetLocalName() const;
    /// Nothing without a ":".
    virtual std::optional<std::u16string_view> GetPrefix() const;

private:
    friend class Node;
    friend class Reader;

    std::u16string_view name_;
    std::u16string_view value_;
    Attribute* next_ = nullptr;
};

class Node {
public:
    NodeType GetType() const { return type_; }
    Document& GetDocument() const { return *document_; }
    /// Empty for text, comments and CDATA sections.
    virtual std::u16string_view GetName() const;
    /// Empty for all others.
    virtual std::u16string_view GetValue() const;
    /// Code 0x4008 for nodes that have a name instead.
    virtual void SetValue(std::u16string_view text);
    /// Code 0x4008 for nodes that have a value instead, 0x4005 for what is no name.
    virtual void SetName(std::u16string_view name);

    std::uint32_t GetChildCount() const { return child_count_; }
    Node* GetFirstChild() const { return first_child_; }
    Node* GetLastChild() const { return last_child_; }
    Node* GetNextSibling() const { return next_; }
    Node* GetPreviousSibling() const { return previous_; }
    Node* GetParent() const { return parent_; }
    /// Asking for one after the other costs no search, in as many parents as one likes; `FindElement` too. Null past
    /// the end.
    virtual Node* GetChild(std::uint32_t index) const;
    /// The first element of that name among the first `count` children; null when there is none.
    virtual Node* FindChild(std::u16string_view name, std::uint32_t count = 0xFFFFFFFF) const;
    /// The same by number, among the elements of a local name (every one when empty) and a namespace, or of a name as
    /// written without one. `count` gets how many there are when it is not found.
    virtual Node* FindElement(std::u16string_view name, std::optional<std::u16string_view> uri, std::uint32_t index,
                              std::uint32_t& count) const;
    /// Goes down from element to element by their names; "/" separates them. Null as soon as one is missing.
    virtual Node* FindByPath(std::u16string_view path);

    virtual void AppendText(std::u16string_view text);
    /// Code 0x4005 for what is no name.
    virtual Node* AddChild(std::u16string_view name, NodeType type = NodeType::Element);
    /// The same behind a child; at the front without one.
    virtual Node* InsertChild(Node* after, std::u16string_view name, NodeType type = NodeType::Element);
    /// Takes over type, text and attributes of a node of any document, and its children when `deep`. What the source
    /// lacks stays as it was here.
    virtual void CopyFrom(const Node& source, bool deep);
    /// Takes a child out; `AttachChild` can put it back anywhere in its document.
    virtual void RemoveChild(Node& child);
    /// Puts a free node in front of a child, or at the end. Code 0x4008 when it is not free, or `before` no child.
    virtual void AttachChild(Node& child, Node* before = nullptr);
    /// Like `RemoveChild`, but the child still knows its place: for loops that go on from it. It isn't free then.
    virtual void UnlinkChild(Node& child);
    virtual void ClearChildren();
    /// Code 0x4007 for an index that isn't there.
    virtual void MoveChild(std::uint32_t from, std::uint32_t to);
    /// Puts a child behind another one, or at the front.
    virtual void MoveAfter(Node* after, Node& child);

    bool HasPrefix() const { return GetPrefix().has_value(); }
    virtual std::optional<std::u16string_view> GetPrefix() const;
    virtual std::u16string_view GetLocalName() const;
    /// The namespace that a prefix, or none, stands for here; empty when it is not declared.
    virtual std::u16string_view LookupNamespace(std::u16string_view prefix, bool local_only = false) const;
    /// The prefix that is declared here, or on the parent, for a namespace; empty for the default one.
    virtual std::optional<std::u16string_view> LookupPrefix(std::u16string_view uri, bool local_only = false) const;
    /// An empty argument fits everything.
    virtual bool MatchesName(std::u16string_view uri, std::u16string_view local_name) const;

    Attribute* GetFirstAttribute() const { return first_attribute_; }
    /// Elements and declarations only; null when there is none.
    virtual Attribute* FindAttribute(std::u16string_view name) const;
    /// For a processing instruction its data, whatever the name.
    virtual std::u16string_view GetAttributeValue(std::u16string_view name) const;
    virtual std::int32_t GetAttributeInt(std::u16string_view name) const;
    virtual double GetAttributeDouble(std::u16string_view name) const;
    /// Code 0x4005 for what is no name, 0x4008 for nodes without attributes. A processing instruction takes the value
    /// as its data.
    virtual void SetAttribute(std::u16string_view name, std::u16string_view value);
    virtual void SetAttributeInt(std::u16string_view name, std::int32_t value);
    /// With the document's number of decimals.
    virtual void SetAttributeDouble(std::u16string_view name, double value);
    virtual void RemoveAttribute(std::u16string_view name);
    /// Namespace declarations first, each group by name.
    virtual void SortAttributes();
    /// By the value of an attribute.
    virtual void SortChildren(std::u16string_view attribute);
    /// Values by name, instead of all that an element has: quicker where there are thousands.
    virtual void ReplaceAttributes(const std::map<std::u16string, std::u16string>& attributes);

private:
    friend class Document;
    friend class Reader;

    /// Where the last searches by number ended, so that the next ones go on from there.
    struct SearchHits {
        Node* child = nullptr;
        std::uint32_t child_index = 0;

        Node* element = nullptr;
        std::uint32_t element_index = 0;
        /// Found by namespace, not by the name as written, and then whether a local name was given.
        bool has_uri = false;
        bool has_name = false;
        std::uint32_t namespace_changes = 0;
    };
    SearchHits& GetHits() const;
    /// Children were taken out, put between others or given another name.
    void ForgetHits()
    {
        if (hits_) *hits_ = {};
    }
    bool HasName() const;
    void LinkBefore(Node& child, Node* before);
    void Unlink(Node& child);
    Attribute& AppendAttribute(std::u16string_view name, std::u16string_view value);
    void CopyAttributes(const Node& source);

    std::u16string_view text_;
    Node* parent_ = nullptr;
    Node* previous_ = nullptr;
    Node* next_ = nullptr;
    Node* first_child_ = nullptr;
    Node* last_child_ = nullptr;
    Attribute* first_attribute_ = nullptr;
    mutable SearchHits* hits_ = nullptr;
    Document* document_ = nullptr;
    std::uint32_t child_count_ = 0;
    NodeType type_ = NodeType::Element;
};

/// Hears when a document that was as loaded or saved is changed, and when a load or a save ends that.
class INotifyMod {
public:
    virtual void OnModified(bool modified) = 0;

protected:
    ~INotifyMod() = default;
};

class Reader;

class Document : public CRefCounter<IRefObject> {
public:
    /// `notify` must outlive the document or be taken back. With `empty_with_end_tag`, an element without children is
    /// written `<a></a>`.
    explicit Document(INotifyMod* notify = nullptr, bool empty_with_end_tag = false);
    ~Document() override;

    void SetNotify(INotifyMod* notify) { notify_ = notify; }
    /// Null for an empty document; given a name, it gets a root.
    virtual Node* GetRoot(std::u16string_view name = {});
    /// Holds what stands before the root.
    virtual Node* GetPrologNode();
    /// Holds what stands behind it; null when there is nothing.
    Node* GetEpilogueNode() const { return epilogue_; }
    bool IsModified() const { return modified_; }
    virtual void MarkModified();
    /// Rises with each change and each load: for those who keep what they found here.
    std::uint64_t GetChangeNumber() const { return changes_; }

    /// See `LoadOption`.
    void SetLoadOptions(std::uint8_t options) { options_ = options; }
    std::uint8_t GetLoadOptions() const { return options_; }
    /// Reads the whole stream, from its start; with `root_only` the root's name and attributes, and hardly more than
    /// these bytes. Code 0x4005 for a text that breaks off or is malformed before the root ends; what came before
    /// stays.
    virtual void Load(IStream& stream, bool root_only = false);
    /// Several streams make one text. The last one comes with `finish`.
    virtual void LoadChunk(IStream& stream, bool finish);
    virtual void LoadFromMemory(const void* data, std::size_t size);
    /// Without `with_root` it gets an element without a name for a root.
    virtual void CopyFrom(Document& other, bool with_root = true);

    /// Writes at the stream's position: UTF-8, or UTF-16 when the declaration says so. Code 0x4008 without a root.
    virtual void Save(IStream& stream, bool indent = false, bool byte_order_mark = false);
    /// One node with all in it.
    virtual void SaveNode(IStream& stream, const Node& node, bool indent = false);
    /// For roots whose children the caller writes: all up to the root's start tag, or its end tag and the rest. Code
    /// 0x4005 without a named root.
    virtual void SaveStartTag(IStream& stream, bool opening);

    /// Of the numbers that `SetAttributeDouble` writes; 5 at first.
    void SetDecimals(int decimals) { decimals_ = decimals; }
    int GetDecimals() const { return decimals_; }

    /// Free nodes, to be attached by their maker.
    virtual Node* NewNode(NodeType type);

protected:
    /// The root was changed by another way than its nodes' operations, or all of it is as saved.
    void SetModified(bool modified);

private:
    friend class Node;
    friend class Reader;
    friend class Writer;

    Attribute* NewAttribute();
    std::u16string_view Store(std::u16string_view text);
    /// From UTF-8.
    std::u16string_view StoreUtf8(std::string_view text);
    void Begin(bool root_only);
    void Finish();
    void CancelLoad();

    std::unique_ptr<OS::CClusterHeap> heap_;
    Node* root_ = nullptr;
    Node* prolog_ = nullptr;
    Node* epilogue_ = nullptr;
    /// Grows when prefixes may have got another meaning.
    std::uint32_t namespace_changes_ = 0;
    std::unique_ptr<Reader> reader_;
    INotifyMod* notify_;
    std::uint64_t changes_ = 0;
    int decimals_ = 5;
    std::uint8_t options_ = 0;
    bool modified_ = true;
    bool empty_with_end_tag_;
};

using DocumentPtr = ISmartPtr<Document>;

/// What XML 1.0 takes for a name, characters above U+FFFF excepted.
bool IsName(std::u16string_view text);

} // namespace QV::XML
