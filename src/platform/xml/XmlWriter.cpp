// Documents as text.
#include "base/Ascii.h"
#include "base/Unicode.h"
#include "platform/streams/BufferedStreamWriter.h"
#include "platform/xml/XmlDocument.h"

#include <algorithm>

namespace QV::XML {

namespace {

/// Characters that no XML text may hold, not even as a reference.
bool IsForbidden(char32_t character)
{
    const bool is_control = character < ' ' && character != '\t' && character != '\n' && character != '\r';
    return is_control || character == 0xFFFE || character == 0xFFFF;
}

/// For text that is written without escapes: nothing in it may end it.
std::u16string Replace(std::u16string_view text, std::u16string_view what, std::u16string_view with)
{
    std::u16string result(text);
    // One unit replaces one unit, and it happens before the search, which then sees the final
    // text.
    std::replace_if(result.begin(), result.end(), &IsForbidden, u'\xFFFD');
    // The search goes on inside the end of the replacement, so that overlapping finds count: "---"
    // turns into "- --" and then, from position 2, into "- - -". It still skips a find that the
    // replacement itself contains, as the one for "]]>" does.
    for (std::size_t at = 0; (at = result.find(what, at)) != result.npos; at += with.size() - what.size() + 1)
        result.replace(at, what.size(), with);
    return result;
}

} // namespace

// Writes the nodes of one document to one stream, as UTF-16 or UTF-8. The encoding is settled
// once, in the constructor, and everything goes through Put, so the methods above it deal with
// UTF-16 text only.
class Writer {
public:
    Writer(const Document& document, IStream& stream)
        : document_(document),
          output_(stream),
          is_wide_(FindEncoding() == u"utf-16")
    {}

    void WriteMark(bool wanted_for_utf8)
    {
        // UTF-16 gets its mark whatever the caller wants; the argument counts for UTF-8 alone.
        if (is_wide_)
            output_.WriteUInt16(0xFEFF);
        else if (wanted_for_utf8)
            output_.Write("\xEF\xBB\xBF");
    }
    void Put(std::u16string_view text)
    {
        if (is_wide_) return output_.WriteText(text);
        // ASCII has the same bytes in UTF-8, so it needs no conversion. Whatever PutEscaped writes
        // takes this way, as it leaves nothing above 0x7E.
        const auto is_ascii = [](char16_t unit) { return unit < 0x80; };
        if (!std::all_of(text.begin(), text.end(), is_ascii)) return output_.Write(ToUtf8(text));
        for (const char16_t unit : text) output_.WriteByte(std::uint8_t(unit));
    }
    void WriteNodes(const Node* holder, bool indent, bool line_first)
    {
        if (!holder) return;
        // The first child has no previous sibling and gets no break in the loop, so its break is
        // made here.
        if (indent && line_first) Put(u"\n");
        for (const Node* child = holder->GetFirstChild(); child; child = child->GetNextSibling())
            Write(*child, indent, 0, child->GetPreviousSibling() != nullptr);
    }
    void Write(const Node& node, bool indent, std::uint32_t depth, bool line_first);
    void WriteStartTag(const Node& element);
    void WriteEndTag(const Node& element)
    {
        Put(u"</");
        Put(element.GetName());
        Put(u">");
    }
    void Flush() { output_.Flush(); }

private:
    std::u16string FindEncoding() const;
    void PutLine(std::uint32_t depth)
    {
        Put(u"\n");
        PutTabs(depth);
    }
    void PutTabs(std::uint32_t depth) { Put(std::u16string(depth, u'\t')); }
    void PutEscaped(std::u16string_view text, bool escapes_quotes);
    void PutAttribute(const Attribute& attribute, std::u16string_view value, bool escapes_quotes);
    void WriteElement(const Node& element, bool indent, std::uint32_t depth);
    void WriteInstruction(const Node& node);
    void WriteDocumentType(const Node& node);
    void WriteComment(const Node& node);

    // Has to stay ahead of is_wide_, because FindEncoding reads it while the members are being set
    // up.
    const Document& document_;
    CBufferedStreamWriter output_;
    bool is_wide_;
};

/// As the declaration names it, in small letters.
std::u16string Writer::FindEncoding() const
{
    const Node* node = document_.prolog_ ? document_.prolog_->GetFirstChild() : nullptr;
    for (; node; node = node->GetNextSibling()) {
        const Attribute* encoding = node->FindAttribute(u"encoding");
        if (!encoding) continue;
        // Only "utf-16" in exactly this form makes the output wide. Every other name, and the
        // empty answer when none is found, leads to UTF-8.
        return Ascii::ToLower(std::u16string(encoding->GetValue()));
    }
    return {};
}

void Writer::PutEscaped(std::u16string_view text, bool escapes_quotes)
{
    // An empty answer means that the character has no name here; it is then written as it is or as
    // a number.
    const auto find_name = [&](char32_t character) -> std::u16string_view {
        switch (character) {
        case '<': return u"&lt;";
        case '>': return u"&gt;";
        case '&': return u"&amp;";
        case '\'': return escapes_quotes ? u"&apos;" : u"";
        case '"': return escapes_quotes ? u"&quot;" : u"";
        }
        return {};
    };
    // Start of the run that is not written yet. For "a<b", the "<" first puts out "a", moves this
    // to 2 and writes "&lt;"; the "b" follows after the loop. NextCodePoint advances the index, by
    // two units for a surrogate pair.
    std::size_t plain = 0;
    for (std::size_t index = 0; index < text.size();) {
        const std::size_t start = index;
        char32_t character = NextCodePoint(text, index);
        const std::u16string_view name = find_name(character);
        // Tabs and line breaks fail this test too and become references, so a parser can't
        // normalize them away in attributes.
        if (name.empty() && character >= ' ' && character < 0x7F) continue;
        Put(text.substr(plain, start - plain));
        plain = index;
        if (!name.empty()) {
            Put(name);
            continue;
        }
        // Even a reference to such a character would make the text malformed.
        if (IsForbidden(character)) character = 0xFFFD;
        char16_t reference[] = u"&#x000000;";
        // Fills the digits from the right, the lowest at index 8: U+00E9 gives "&#x0000E9;". The
        // copy below moves the last four digits, the semicolon and the closing zero to the left,
        // which leaves "&#x00E9;".
        for (int digit = 0; digit < 6; ++digit)
            reference[8 - digit] = Ascii::CapitalDigits[character >> 4 * digit & 15];
        // Four digits do for most.
        if (character <= 0xFFFF) std::copy(reference + 5, std::end(reference), reference + 3);
        Put(reference);
    }
    Put(text.substr(plain));
}

void Writer::PutAttribute(const Attribute& attribute, std::u16string_view value, bool escapes_quotes)
{
    Put(u" ");
    Put(attribute.GetName());
    Put(u"=\"");
    PutEscaped(value, escapes_quotes);
    Put(u"\"");
}

// Leaves the tag open: the caller adds ">" or "/>".
void Writer::WriteStartTag(const Node& element)
{
    if (element.GetName().empty()) ThrowError(Error::InvalidFormat);
    Put(u"<");
    Put(element.GetName());
    const bool escapes_quotes = !(document_.GetLoadOptions() & LoadOption::PlainQuotes);
    for (const Attribute* attribute = element.GetFirstAttribute(); attribute;
         attribute = attribute->GetNextAttribute()) {
        // Unlike in an instruction, an attribute without a name has no meaning here.
        if (attribute->GetName().empty()) ThrowError(Error::InvalidFormat);
        PutAttribute(*attribute, attribute->GetValue(), escapes_quotes);
    }
}

void Writer::WriteElement(const Node& element, bool indent, std::uint32_t depth)
{
    WriteStartTag(element);
    const Node* child = element.GetFirstChild();
    if (!child) {
        // Either "<a></a>" or "<a/>", as the document's flag says.
        Put(document_.empty_with_end_tag_ ? u">" : u"/>");
        if (document_.empty_with_end_tag_) WriteEndTag(element);
        return;
    }
    Put(u">");
    for (; child; child = child->GetNextSibling()) {
        // Mixed content stays on its line.
        const Node* previous = child->GetPreviousSibling();
        // A child after text gets no break, and its own children count their tabs from 0 again. A
        // first child has nothing before it and starts a line, unless it is text itself.
        const bool follows_text = previous && previous->GetType() == NodeType::Text;
        Write(*child, indent, follows_text ? 0 : depth + 1, !follows_text);
    }
    // "<a><b/></a>" comes out as "<a>", a line with a tab and "<b/>", and a line with "</a>".
    // After text, a break would add to the content.
    if (indent && element.GetLastChild()->GetType() != NodeType::Text) PutLine(depth);
    WriteEndTag(element);
}

void Writer::WriteInstruction(const Node& node)
{
    Put(u"<?");
    Put(node.GetName());
    for (const Attribute* attribute = node.GetFirstAttribute(); attribute; attribute = attribute->GetNextAttribute()) {
        // An attribute without a name carries the instruction's bare text, which is written
        // without quotes.
        if (attribute->GetName().empty()) {
            Put(u" ");
            Put(Replace(attribute->GetValue(), u"?>", u"? >"));
            continue;
        }
        // The text is written in UTF-8, whatever it was read from.
        const bool is_encoding = node.GetType() == NodeType::Declaration && attribute->GetName() == u"encoding";
        // With "ISO-8859-1" declared, the output says "utf-8" while the node keeps its value.
        // "UTF-8" stays as spelled, since FindEncoding compares in small letters.
        const bool is_right = is_wide_ || FindEncoding() == u"utf-8";
        PutAttribute(*attribute, is_encoding && !is_right ? u"utf-8" : attribute->GetValue(), false);
    }
    Put(u"?>");
}

void Writer::WriteDocumentType(const Node& node)
{
    if (node.GetName().empty()) ThrowError(Error::InvalidFormat);
    Put(u"<!DOCTYPE ");
    Put(node.GetName());
    if (const Attribute* first = node.GetFirstAttribute()) {
        Put(u" ");
        // Only the first attribute's name is written, as the keyword; of the others just the
        // values follow. A first attribute PUBLIC with "p" and a second with "s" give PUBLIC "p"
        // "s", so their order matters.
        Put(first->GetName());
        for (const Attribute* attribute = first; attribute; attribute = attribute->GetNextAttribute()) {
            // There is no escape for it here.
            const std::u16string_view quote = attribute->GetValue().find(u'"') == std::u16string::npos ? u"\"" : u"'";
            Put(u" ");
            Put(quote);
            Put(attribute->GetValue());
            Put(quote);
        }
    }
    Put(u">");
}

void Writer::WriteComment(const Node& node)
{
    std::u16string text = Replace(node.GetValue(), u"--", u"- -");
    // A hyphen at the end would run into the closing mark as "--->", which XML doesn't allow.
    if (text.ends_with(u'-')) text += u' ';
    Put(u"<!--");
    Put(text);
    Put(u"-->");
}

void Writer::Write(const Node& node, bool indent, std::uint32_t depth, bool line_first)
{
    // Text comes before any indenting, since added blanks would become part of it.
    if (node.GetType() == NodeType::Text) return PutEscaped(node.GetValue(), false);
    if (indent && line_first) PutLine(depth);
    switch (node.GetType()) {
    case NodeType::Element: return WriteElement(node, indent, depth);
    case NodeType::Declaration:
    case NodeType::Instruction: return WriteInstruction(node);
    case NodeType::DocumentType: return WriteDocumentType(node);
    case NodeType::Comment:
        WriteComment(node);
        // The comment ends its line even where it followed text and got no break before it.
        if (indent) PutLine(depth);
        return;
    case NodeType::CDATA:
        Put(u"<![CDATA[");
        // "a]]>b" is split into two sections, "a]]" and ">b", which read together as the same
        // text.
        Put(Replace(node.GetValue(), u"]]>", u"]]]]><![CDATA[>"));
        return Put(u"]]>");
    case NodeType::Text: return;
    }
}

void Document::Save(IStream& stream, bool indent, bool byte_order_mark)
{
    if (!root_) ThrowError(Error::InvalidUse);
    Writer writer(*this, stream);
    writer.WriteMark(byte_order_mark);
    // No break may come first, because an XML declaration has to stand at the very start.
    writer.WriteNodes(prolog_, indent, false);
    // Without a prolog the root is the first thing written and needs no line of its own.
    writer.Write(*root_, indent, 0, prolog_ != nullptr);
    writer.WriteNodes(epilogue_, indent, true);
    writer.Flush();
    // Comes after the flush: if anything above throws, the document still counts as modified.
    SetModified(false);
}

// Follows the document's encoding but writes no mark, and leaves the modified state alone, as this
// is only a part.
void Document::SaveNode(IStream& stream, const Node& node, bool indent)
{
    Writer writer(*this, stream);
    writer.Write(node, indent, 0, false);
    writer.Flush();
}

// Meant for two calls, with the root's content written by the caller in between, in the same
// encoding. The first call writes all up to the root's start tag, the second its end tag and the
// epilogue, and only then is the document no longer modified.
void Document::SaveStartTag(IStream& stream, bool opening)
{
    if (!root_ || root_->GetName().empty()) ThrowError(Error::InvalidFormat);
    Writer writer(*this, stream);
    if (opening) {
        writer.WriteMark(false);
        writer.WriteNodes(prolog_, false, false);
        writer.WriteStartTag(*root_);
        writer.Put(u">");
    } else {
        writer.WriteEndTag(*root_);
        writer.WriteNodes(epilogue_, false, false);
    }
    writer.Flush();
    if (!opening) SetModified(false);
}

} // namespace QV::XML
