// Formatted text to XHTML and back.
#include "base/Unicode.h"
#include "content/richtext/XHTMLText.h"
#include "content/richtext/XHTMLTextStyle.h"
#include "platform/streams/MemoryStream.h"
#include "platform/text/TextHelpers.h"
#include "platform/xml/XmlDocument.h"

namespace QV::XHTML {

namespace {

/// Fills the body: a span for each stretch of equal letters, a "br" for each break.
class CBodyWriter {
public:
    // Both are kept as references and must outlive the writer.
    CBodyWriter(XML::Node& body, const IRichTextStyle& body_style) : body_(body), body_style_(body_style) {}

    void Write(std::u16string_view letters, const IRichTextStyle& style)
    {
        // "ab\rcd" adds "ab", writes a break and adds "cd". The last letters are only gathered, so
        // the caller must call Finish at the end.
        while (true) {
            const std::size_t end = letters.find(u'\r');
            Add(letters.substr(0, end), style);
            if (end == letters.npos) return;
            WriteBreak(style);
            letters.remove_prefix(end + 1);
        }
    }
    /// An empty line is as high as its break is large.
    void WriteBreak(const IRichTextStyle& style)
    {
        // Letters gathered so far must stand before the break in the body.
        Finish();
        AddElement(u"br", style);
    }
    void Finish()
    {
        if (letters_.empty()) return;
        AddElement(u"span", *style_).AppendText(letters_);
        letters_.clear();
    }

private:
    void Add(std::u16string_view letters, const IRichTextStyle& style)
    {
        if (letters.empty()) return;
        // Letters of equal look from several calls share one span; Compare answers the parts that
        // differ, so 0 means equal.
        if (!letters_.empty() && style_->Compare(style)) Finish();
        // Only the address is kept, so the style must live until the letters are written.
        if (letters_.empty()) style_ = &style;
        letters_ += letters;
    }

    XML::Node& AddElement(std::u16string_view name, const IRichTextStyle& style)
    {
        XML::Node& element = *body_.AddChild(name);
        // Only what differs from the body is named, and nothing at all when the styles are equal.
        if (const std::uint32_t parts = style.Compare(body_style_))
            element.SetAttribute(u"style", style.WriteCSS(parts));
        return element;
    }

    XML::Node& body_;
    const IRichTextStyle& body_style_;
    std::u16string letters_;
    const IRichTextStyle* style_ = nullptr;
};

/// With all that letters always have, since the reader may begin with a style that is anything but plain.
std::uint32_t GetBodyParts(const IRichTextStyle& style, bool is_auto_text)
{
    using namespace StylePart;
    // The listed parts are always written; others, such as letter spacing, only when they differ
    // from a new style.
    const std::uint32_t parts = FontFamily | FontSize | Weight | Italic | Stretch | Color | Underline | Align |
                                style.Compare(*MakeRef<CXHTMLTextStyle>());
    // For automatic text the alignment is left out even when it differs.
    return is_auto_text ? parts & ~Align : parts;
}

bool IsText(const XML::Node& node)
{
    return node.GetType() == XML::NodeType::Text || node.GetType() == XML::NodeType::CDATA;
}

/// Blanks and line feeds that only keep paragraphs apart in the file.
bool IsLayout(const XML::Node& text)
{
    const auto is_paragraph = [](const XML::Node* node) { return node && node->GetName() == u"p"; };
    // The line feed in "<p>a</p>\n<p>b</p>" is dropped, while a blank between two spans is text
    // and stays.
    return text.GetValue().find_first_not_of(u" \t\r\n") == std::u16string_view::npos &&
           (is_paragraph(text.GetPreviousSibling()) || is_paragraph(text.GetNextSibling()));
}

/// The style below an element; the inherited one when it changes nothing.
RichTextStylePtr GetElementStyle(const XML::Node& element, const RichTextStylePtr& inherited)
{
    const bool is_bold = element.GetName() == u"b", is_italic = element.GetName() == u"i";
    const std::u16string_view css = element.GetAttributeValue(u"style");
    if (!is_bold && !is_italic && css.empty()) return inherited;
    // A copy, since the inherited style still serves the parent and the elements that follow.
    RichTextStylePtr style = inherited->Clone();
    if (is_bold) style->SetWeight(700);
    if (is_italic) style->SetItalic(true);
    // Comes after the tags, so the attribute wins: a "b" with "font-weight:normal" ends at 400.
    style->ParseCSS(css);
    // Handing back the inherited object when nothing differs spares a needless new style.
    return style->Compare(*inherited) ? style : inherited;
}

} // namespace

std::u16string CXHTMLText::WriteXHTML(XML::Document& document)
{
    CheckRich();
    // The first run gives the body its style, so text of one look needs no style on its spans.
    const RichTextStylePtr body_style = runs_.empty() ? GetEndStyle() : runs_.front().style;
    const std::u16string css = body_style->WriteCSS(GetBodyParts(*body_style, source_));
    document.GetPrologNode()->AddChild(u"xml", XML::NodeType::Declaration)->SetAttribute(u"version", u"1.0");
    XML::Node& body = *document.GetRoot(u"body");
    body.SetAttribute(u"xmlns", u"http://www.w3.org/1999/xhtml");
    body.SetAttribute(u"xmlns:xfa", u"http://www.xfa.org/schema/xfa-data/1.0/");
    body.SetAttribute(u"xfa:APIVersion", u"Acrobat:17.12.0");
    body.SetAttribute(u"xfa:spec", u"2.0.2");
    body.SetAttribute(u"style", css);
    if (source_) {
        // Stands for the text that the pattern gives on each page.
        body.AddChild(u"span")->AppendText(u"!");
        return css;
    }
    CBodyWriter writer(body, *body_style);
    for (std::size_t run = 0; run < runs_.size(); ++run) {
        // A run ends where the next one begins, and the last one at the end of the text.
        const std::size_t end = run + 1 < runs_.size() ? runs_[run + 1].start : text_.size();
        writer.Write(std::u16string_view(text_).substr(runs_[run].start, end - runs_[run].start), *runs_[run].style);
    }
    // As in web pages, the last break of a text doesn't show.
    if (text_.ends_with(u'\r')) writer.WriteBreak(*runs_.back().style);
    writer.Finish();
    return css;
}

void CXHTMLText::SaveRichValue(std::u16string& rich_value, std::u16string& default_style)
{
    const auto document = MakeRef<XML::Document>();
    // The default style is the same text that the body has as its style attribute.
    default_style = WriteXHTML(*document);
    const auto stream = CMemoryStream::Create();
    document->Save(*stream);
    rich_value = FromUtf8(ReadWholeStream(*stream));
}

void CXHTMLText::LoadRichValue(std::u16string_view rich_value, std::u16string_view default_style)
{
    CheckRich();
    const auto document = MakeRef<XML::Document>();
    // A blank between two spans belongs to the text, so white space is asked for; IsLayout later
    // drops what only parts paragraphs.
    document->SetLoadOptions(XML::LoadOption::WhiteSpace);
    // An XML declaration may only stand at the very beginning.
    rich_value = TrimLeft(rich_value);
    // The mark outdoes an encoding that the text may still name.
    const std::string bytes = "\xEF\xBB\xBF" + ToUtf8(rich_value);
    if (!rich_value.empty()) document->LoadFromMemory(bytes.data(), bytes.size());
    // The document is loaded before this, so an exception there leaves the old text. Clearing
    // comes before the next line, because GetEndStyle would otherwise answer the style of the last
    // run.
    Clear();
    GetEndStyle()->ParseCSS(default_style);
    if (const XML::Node* root = document->GetRoot()) ReadXHTML(*root);
}

void CXHTMLText::LoadXHTML(IStream& stream)
{
    const auto document = MakeRef<XML::Document>();
    document->SetLoadOptions(XML::LoadOption::WhiteSpace);
    document->Load(stream);
    // Also ends the plain state, in which ReadXHTML would throw.
    Clear();
    if (const XML::Node* root = document->GetRoot()) ReadXHTML(*root);
}

void CXHTMLText::ReadXHTML(const XML::Node& element)
{
    CheckRich();
    Clear();
    ReadElement(element, GetEndStyle());
    // Each paragraph brings a break at its end, and the last one doesn't show. This also takes
    // back the extra one of WriteXHTML: "a\r" is written with two breaks, read as "a\r\r" and cut
    // to "a\r".
    if (text_.ends_with(u'\r')) Delete(GetLength() - 1, 1);
}

/// Equal neighbours share their style, so that they become one run.
void CXHTMLText::Append(std::u16string_view text, const RichTextStylePtr& style)
{
    if (text.empty()) return;
    // Compare looks at the contents. Handing over the style object of the last run lets InsertText
    // lengthen that run instead of starting another.
    const bool goes_on = !runs_.empty() && !runs_.back().style->Compare(*style);
    InsertText(GetLength(), text, goes_on ? runs_.back().style : style);
}

void CXHTMLText::ReadElement(const XML::Node& element, RichTextStylePtr style)
{
    const std::u16string_view name = element.GetName();
    if (name.empty() || name == u"head") return;
    style = GetElementStyle(element, style);
    // A break has no contents to read, but its own style counts, as it gives the height of an
    // empty line.
    if (name == u"br") return Append(u"\r", style);
    const bool is_paragraph = name == u"p";
    // Text that stands loose before a paragraph needs a break of its own: "a<p>b</p>" becomes
    // "a\rb\r".
    if (is_paragraph && !text_.empty() && !text_.ends_with(u'\r')) Append(u"\r", style);
    const std::uint32_t start = GetLength();
    for (const XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling()) {
        if (!IsText(*child))
            ReadElement(*child, style);
        else if (!IsLayout(*child))
            Append(child->GetValue(), style);
    }
    // An empty paragraph adds a break although the text before it already ends with one, so
    // "<p>a</p><p></p>" gives "a\r\r". A paragraph that ends with a "br" gets no second break.
    if (is_paragraph && (GetLength() == start || !text_.ends_with(u'\r'))) Append(u"\r", style);
}

} // namespace QV::XHTML
