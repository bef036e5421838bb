/*
 * Turns a parsed XML tree into canonical text, so that equal markup gives equal bytes to hash. The
 * writer walks the tree in document order and appends to one UTF-16 buffer, which becomes UTF-8 at
 * the end. Two stacks go with the walk: the value that each namespace declaration has at the
 * moment, and the names that each open element has declared. WriteStart pushes to both and
 * WriteEnd pops, so the two must be called in pairs. The nodes have to come from a document loaded
 * with its white space, as ReadExactly does it.
 */
#include "xps/signatures/Canonical.h"

#include "base/Unicode.h"

#include <algorithm>
#include <map>
#include <vector>

namespace QV::XPS {

namespace {

// Views own no text, so the document must stay unchanged while the writer works with it.
struct SItem {
    std::u16string_view uri;
    std::u16string_view name;
    std::u16string_view value;
};

class CCanonicalWriter {
public:
    explicit CCanonicalWriter(bool with_comments) : with_comments_(with_comments) {}
    void Write(const XML::Node& top);
    /// What stands around the root: null for nothing.
    void WriteOutside(const XML::Node* holder, bool is_behind);
    std::string GetText() const { return ToUtf8(text_); }

private:
    void WriteEscaped(std::u16string_view text, bool is_attribute);
    void WriteNode(const XML::Node& node);
    void WriteStart(const XML::Node& element, bool is_top);
    void WriteEnd(const XML::Node& element);
    void WriteItems(std::vector<SItem>& items);
    void Declare(std::u16string_view name, std::u16string_view uri, std::vector<SItem>& declarations);

    bool with_comments_;
    std::u16string text_;
    /// What each declaration says at the moment, the innermost one last.
    std::map<std::u16string_view, std::vector<std::u16string_view>> declared_;
    /// Those of the open elements.
    std::vector<std::vector<std::u16string_view>> open_;
};

// The colon matters: an attribute named xmlnsfoo is an ordinary one.
bool IsDeclaration(std::u16string_view name)
{
    return name == u"xmlns" || name.starts_with(u"xmlns:");
}

void CCanonicalWriter::WriteEscaped(std::u16string_view text, bool is_attribute)
{
    // Going by UTF-16 units is enough: what gets escaped is ASCII, and halves of surrogate pairs
    // pass through unchanged.
    for (const char16_t unit : text) {
        switch (unit) {
        case '&': text_ += u"&amp;"; break;
        case '<': text_ += u"&lt;"; break;
        // Escaped in text as well as in attributes, since a parser would turn a plain carriage
        // return into a line feed.
        case '\r': text_ += u"&#xD;"; break;
        case '>': text_ += is_attribute ? u">" : u"&gt;"; break;
        case '"': text_ += is_attribute ? u"&quot;" : u"\""; break;
        // Plain tabs and line feeds in an attribute would be read back as blanks, so there they
        // become character references.
        case '\t': text_ += is_attribute ? u"&#x9;" : u"\t"; break;
        case '\n': text_ += is_attribute ? u"&#xA;" : u"\n"; break;
        default: text_ += unit;
        }
    }
}

/// UTF-8 sorts by code points, UTF-16 doesn't.
std::pair<std::string, std::string> GetSortKey(const SItem& item)
{
    // The default declaration counts as having an empty name, which puts it before all those with
    // prefixes.
    const std::u16string_view name = item.name == u"xmlns" ? std::u16string_view() : item.name;
    // Without a colon, find gives npos, and npos + 1 is 0: the whole name stays. The namespace
    // comes first in the key: z without a prefix, b:x in "u1" and a:y in "u2" are written in this
    // order, though a is before b.
    return {ToUtf8(item.uri), ToUtf8(name.substr(name.find(u':') + 1))};
}

void CCanonicalWriter::WriteItems(std::vector<SItem>& items)
{
    std::sort(items.begin(), items.end(),
              [](const SItem& one, const SItem& other) { return GetSortKey(one) < GetSortKey(other); });
    for (const SItem& item : items) {
        text_.append(u" ").append(item.name).append(u"=\"");
        WriteEscaped(item.value, true);
        text_ += u'"';
    }
}

// Writes a declaration only if it changes what is in force. If the parent says xmlns="x", a child
// with xmlns="x" gets nothing, but a child with xmlns="" gets its declaration, as "" differs from
// "x".
void CCanonicalWriter::Declare(std::u16string_view name, std::u16string_view uri, std::vector<SItem>& declarations)
{
    if (name == u"xmlns:xml") return;
    std::vector<std::u16string_view>& values = declared_[name];
    // What was never declared counts as empty, so xmlns="" on the top element is left out.
    if ((values.empty() ? std::u16string_view() : values.back()) == uri) return;
    values.push_back(uri);
    // WriteEnd pops by this list, so a name must be in it exactly when its value was pushed.
    open_.back().push_back(name);
    declarations.push_back({{}, name, uri});
}

// The top element also takes over what its ancestors declare. If its parent has xmlns="x",
// xml:lang="en" and id="1", and it has none of these itself, it gets the first two, but not the
// id.
void CCanonicalWriter::WriteStart(const XML::Node& element, bool is_top)
{
    open_.emplace_back();
    std::vector<SItem> declarations, attributes;
    std::vector<std::u16string_view> seen;
    // Goes outwards from the element itself; for elements below the top it ends after one round,
    // as their ancestors' declarations are already on the stacks.
    for (const XML::Node* node = &element; node; node = is_top ? node->GetParent() : nullptr) {
        for (const XML::Attribute* item = node->GetFirstAttribute(); item; item = item->GetNextAttribute()) {
            const std::u16string_view name = item->GetName();
            const bool is_declaration = IsDeclaration(name);
            // What stands around the element counts for it: declarations, its language and the like.
            if (node != &element && !is_declaration && !name.starts_with(u"xml:")) continue;
            if (is_top && (is_declaration || name.starts_with(u"xml:"))) {
                // The innermost one comes first and wins; the same name further out is hidden by
                // it.
                if (std::find(seen.begin(), seen.end(), name) != seen.end()) continue;
                seen.push_back(name);
            }
            if (is_declaration) {
                Declare(name, item->GetValue(), declarations);
            } else {
                const auto prefix = item->GetPrefix();
                // The prefix xml needs no declaration, so its namespace is given here. Attributes
                // without a prefix have no namespace, not the default one.
                const std::u16string_view uri = prefix == u"xml" ? u"http://www.w3.org/XML/1998/namespace"
                                                : prefix         ? element.LookupNamespace(*prefix)
                                                                 : std::u16string_view();
                attributes.push_back({uri, name, item->GetValue()});
            }
        }
    }
    text_.append(u"<").append(element.GetName());
    // Declarations go before all attributes, so the two lists are sorted apart.
    WriteItems(declarations);
    WriteItems(attributes);
    text_ += u'>';
}

void CCanonicalWriter::WriteEnd(const XML::Node& element)
{
    text_.append(u"</").append(element.GetName()).append(u">");
    // Brings back the values that were in force outside this element. It touches just the names
    // declared here, as others were never pushed for it.
    for (const std::u16string_view name : open_.back()) declared_[name].pop_back();
    open_.pop_back();
}

void CCanonicalWriter::WriteNode(const XML::Node& node)
{
    switch (node.GetType()) {
    case XML::NodeType::Text:
    case XML::NodeType::CDATA: WriteEscaped(node.GetValue(), false); break;
    case XML::NodeType::Comment:
        if (with_comments_) text_.append(u"<!--").append(node.GetValue()).append(u"-->");
        break;
    case XML::NodeType::Instruction: {
        const std::u16string_view data = node.GetAttributeValue({});
        text_.append(u"<?").append(node.GetName());
        // An instruction without data gets no blank after its name.
        if (!data.empty()) text_.append(u" ").append(data);
        text_ += u"?>";
        break;
    }
    default: break;
    }
}

// Instructions and wanted comments outside the root get a line of their own: before the root the
// line feed follows each, behind the root it precedes each. So the text never ends with a line
// feed of this kind.
void CCanonicalWriter::WriteOutside(const XML::Node* holder, bool is_behind)
{
    for (const XML::Node* node = holder ? holder->GetFirstChild() : nullptr; node; node = node->GetNextSibling()) {
        const bool is_comment = node->GetType() == XML::NodeType::Comment && with_comments_;
        // Has to come before the line feed is written, or a comment left out would leave an empty
        // line.
        if (!is_comment && node->GetType() != XML::NodeType::Instruction) continue;
        if (is_behind) text_ += u'\n';
        WriteNode(*node);
        if (!is_behind) text_ += u'\n';
    }
}

void CCanonicalWriter::Write(const XML::Node& top)
{
    // Files may nest deeper than the stack is.
    for (const XML::Node* node = &top; node;) {
        if (node->GetType() == XML::NodeType::Element) {
            WriteStart(*node, node == &top);
            if (node->GetFirstChild()) {
                node = node->GetFirstChild();
                continue;
            }
            // An element without children still gets both tags; there is no short form.
            WriteEnd(*node);
        } else {
            WriteNode(*node);
        }
        // Climbs from a last child and closes each parent that is finished. It stops at the top,
        // whose own siblings must not be written.
        while (node != &top && !node->GetNextSibling()) {
            node = node->GetParent();
            WriteEnd(*node);
        }
        node = node == &top ? nullptr : node->GetNextSibling();
    }
}

} // namespace

std::string Canonicalize(const XML::Node& element, bool with_comments)
{
    CCanonicalWriter writer(with_comments);
    writer.Write(element);
    return writer.GetText();
}

// The order of the three steps is the order of the text, all in one writer. A document without a
// root gives just what stands outside.
std::string CanonicalizeDocument(XML::Document& document, bool with_comments)
{
    CCanonicalWriter writer(with_comments);
    writer.WriteOutside(document.GetPrologNode(), false);
    if (const XML::Node* root = document.GetRoot()) writer.Write(*root);
    writer.WriteOutside(document.GetEpilogueNode(), true);
    return writer.GetText();
}

XML::DocumentPtr ReadExactly(const OPC::Part& part)
{
    const auto document = MakeRef<XML::Document>();
    const StreamPtr data = part.ReadData();
    // The options must be set before Load. Each call parses the part's data into a new document,
    // so its nodes aren't those of the part's own XML document.
    document->SetLoadOptions(XML::LoadOption::WhiteSpace | XML::LoadOption::Comments);
    document->Load(*data);
    return document;
}

} // namespace QV::XPS
