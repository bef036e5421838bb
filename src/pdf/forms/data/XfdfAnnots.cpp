#include "pdf/forms/data/XfdfAnnots.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "pdf/content/annotations/AnnotsEx.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/forms/data/XfdfAttributes.h"
#include "pdf/forms/data/XfdfObjects.h"
#include "platform/Log.h"
#include "platform/xml/XmlFunctions.h"
#include "system/Random.h"

#include <unordered_map>
#include <unordered_set>

namespace QV::PDF {

namespace {

using namespace AnnotationType;
/// XFDF has elements for these.
constexpr std::uint32_t WithElement = Markup & ~(Redact | Projection);

/// Told apart by their first letters, the way files spell them.
constexpr struct {
    std::u16string_view start;
    std::uint32_t type;
} Elements[] = {
    {u"ca", Caret},          {u"ci", Circle},     {u"fr", FreeText}, {u"fi", FileAttachment},
    {u"h", Highlight},       {u"i", Ink},         {u"line", Line},   {u"polygon", Polygon},
    {u"polyline", PolyLine}, {u"squi", Squiggly}, {u"squa", Square}, {u"str", StrikeOut},
    {u"sta", Stamp},         {u"so", Sound},      {u"t", Text},      {u"u", Underline},
};

// Texts

void WriteText(XML::Node& element, std::u16string_view name, const std::optional<std::u16string>& text)
{
    if (text) element.AddChild(name)->AppendText(ToXmlLines(*text));
}

XML::DocumentPtr ParseRichText(std::u16string_view text)
{
    const XML::DocumentPtr document = MakeRef<XML::Document>();
    document->SetLoadOptions(XML::LoadOption::WhiteSpace);
    const std::string bytes = ToUtf8(text);
    try {
        document->LoadFromMemory(bytes.data(), bytes.size());
    } catch (const CException&) {
        return nullptr;
    }
    return document->GetRoot() ? document : nullptr;
}

void WriteRichText(XML::Node& element, const std::u16string& text)
{
    XML::Node& holder = *element.AddChild(u"contents-richtext");
    if (const XML::DocumentPtr document = ParseRichText(text))
        holder.AddChild(document->GetRoot()->GetName())->CopyFrom(*document->GetRoot(), true);
    else
        holder.AppendText(text);
}

/// Other programs write it as elements; old files have it as one text.
void ReadRichText(const XML::Node& holder, IDictionary& annotation)
{
    XML::DocumentPtr parsed;
    const XML::Node* body = FindElement(holder);
    std::u16string text = XML::GetInnerText(&holder);
    if (body) {
        const StreamPtr bytes = CreateMemoryStream();
        body->GetDocument().SaveNode(*bytes, *body);
        text = FromUtf8(ReadWholeStream(*bytes));
    } else {
        parsed = text.starts_with(u'<') ? ParseRichText(text) : nullptr;
        if (!parsed) return;
        body = parsed->GetRoot();
    }
    annotation.Set("RC", MakeTextObject(annotation.GetOwner(), text));
    if (!annotation.Get("Contents"))
        annotation.Set("Contents", annotation.GetFactory().MakeTextString(GetPlainText(*body)));
}

std::u16string WritePoints(const std::vector<double>& numbers)
{
    std::u16string text;
    for (std::size_t index = 0; index + 1 < numbers.size(); index += 2)
        text += (index ? u";" : u"") + WriteNumbers(std::span(numbers).subspan(index, 2));
    return text;
}

void WriteChildren(IDictionary& annotation, std::uint32_t type, XML::Node& element, std::uint32_t flags,
                   SAppearanceBudget& budget)
{
    WriteText(element, u"contents", CTextEntry("Contents").Get(&annotation));
    if (const std::optional<std::u16string> text = ReadTextObject(annotation.Get("RC"))) WriteRichText(element, *text);
    if (type == FreeText) {
        WriteText(element, u"defaultstyle", CTextEntry("DS").Get(&annotation));
        WriteText(element, u"defaultappearance", CTextEntry("DA").Get(&annotation));
    }
    if (type & (Polygon | PolyLine) && annotation.GetArray("Vertices"))
        element.AddChild(u"vertices")->AppendText(WritePoints(ReadNumbers(annotation.GetArray("Vertices"))));
    if (IArray* strokes = type == Ink ? annotation.GetArray("InkList") : nullptr) {
        XML::Node& list = *element.AddChild(u"inklist");
        for (std::uint32_t index = 0; index < strokes->GetCount(); ++index)
            if (IArray* stroke = strokes->GetArray(index); stroke && stroke->GetCount())
                list.AddChild(u"gesture")->AppendText(WritePoints(ReadNumbers(stroke)));
    }
    if (type == Stamp && flags & FormDataFlag::IncludeStampAppearance) WriteXfdfAppearance(annotation, element, budget);
    if (type == FileAttachment) WriteXfdfFile(annotation, element);
    if (type == Sound) WriteXfdfSound(annotation, element, flags & FormDataFlag::IncludeSoundData);
    if (IDictionary* popup = annotation.GetDictionary("Popup"))
        WriteXfdfAttributes(*popup, Popup, *element.AddChild(u"popup"));
}

void ReadChildren(const XML::Node& element, std::uint32_t type, IDictionary& annotation)
{
    CObjectStorage& storage = annotation.GetFactory();
    const auto read_text = [&](std::u16string_view name, std::string_view key) {
        if (const XML::Node* node = FindXfdfChild(element, name))
            annotation.Set(key, storage.MakeTextString(FromXmlLines(XML::GetInnerText(node))));
    };
    const auto read_points = [&](const XML::Node& node) {
        return MakeNumberArray(storage, ReadNumbers(XML::GetInnerText(&node)));
    };
    read_text(u"contents", "Contents");
    if (const XML::Node* text = FindXfdfChild(element, u"contents-richtext")) ReadRichText(*text, annotation);
    if (type == FreeText) {
        read_text(u"defaultstyle", "DS");
        read_text(u"defaultappearance", "DA");
    }
    const XML::Node* vertices = type & (Polygon | PolyLine) ? FindXfdfChild(element, u"vertices") : nullptr;
    if (vertices) annotation.Set("Vertices", read_points(*vertices));
    if (const XML::Node* strokes = type == Ink ? FindXfdfChild(element, u"inklist") : nullptr) {
        IArray* list = storage.MakeArray();
        for (const XML::Node* node = strokes->GetFirstChild(); node; node = node->GetNextSibling())
            if (node->GetType() == XML::NodeType::Element) list->Add(read_points(*node));
        annotation.Set("InkList", list);
    }
    if (type == Stamp) ReadXfdfAppearance(element, annotation);
    if (type == FileAttachment) ReadXfdfFile(element, annotation);
    if (type == Sound) ReadXfdfSound(element, annotation);
}

// Threads of answers

/// Answers are what their own kind says, too. Empty for those that have no element.
std::u16string GetElementName(const IDictionary& annotation, std::uint32_t& type)
{
    const std::string_view own_name = annotation.GetNameValue("Subtype");
    for (type = Text; type <= Sound; type <<= 1) {
        if (!(type & WithElement) || GetAnnotTypeName(type) != own_name) continue;
        return Ascii::ToLower(FromUtf8(own_name));
    }
    return {};
}

std::uint32_t GetElementType(std::u16string_view name)
{
    for (const auto& row : Elements)
        if (name.starts_with(row.start)) return row.type;
    return 0;
}

/// Empty for none.
std::u16string GetCommentName(const IDictionary& annotation)
{
    const IString* name = annotation.GetString("NM");
    return name ? name->GetText() : std::u16string();
}

/// The comments that a document had before others were imported.
class COldComments {
public:
    explicit COldComments(const std::vector<IDictionary*>& pages) : pages_(pages) {}

    /// Names are told apart within a page. Null for none.
    IDictionary* Find(std::uint32_t page, std::u16string_view name)
    {
        const auto [place, is_new] = names_.try_emplace(page);
        if (is_new) ReadPage(*pages_[page], place->second);
        const auto found = place->second.find(std::u16string(name));
        return found == place->second.end() ? nullptr : found->second;
    }

private:
    using CNames = std::unordered_map<std::u16string, IDictionary*>;

    static void ReadPage(const IDictionary& page, CNames& names)
    {
        const IArray* annotations = page.GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
            IDictionary* annotation = annotations->GetDictionary(index);
            if (annotation && GetAnnotTypeBit(*annotation) & (Markup | Reply))
                names.try_emplace(GetCommentName(*annotation), annotation);
        }
    }

    const std::vector<IDictionary*>& pages_;
    std::unordered_map<std::uint32_t, CNames> names_;
};

struct SElement {
    const XML::Node* node;
    std::uint32_t type;
    std::uint32_t page;
    /// What it answers, where that isn't among the elements.
    IDictionary* answered = nullptr;
    bool is_found = false;
};

/// All comments, and those answers that lead to one of them, or to one that the document has.
std::vector<SElement> ListElements(const XML::Node& annotations, const std::vector<IDictionary*>& pages)
{
    std::vector<SElement> elements;
    std::unordered_multimap<std::u16string_view, std::size_t> answers;
    std::vector<std::size_t> next;
    for (const XML::Node* node = annotations.GetFirstChild(); node; node = node->GetNextSibling()) {
        const std::uint32_t type = node->GetType() == XML::NodeType::Element ? GetElementType(node->GetLocalName()) : 0;
        const std::int32_t page = type ? node->GetAttributeInt(u"page") : -1;
        if (page < 0 || std::size_t(page) >= pages.size()) continue;
        const std::u16string_view answered = node->GetAttributeValue(u"inreplyto");
        if (answered.empty())
            next.push_back(elements.size());
        else
            answers.emplace(answered, elements.size());
        elements.push_back({node, type, std::uint32_t(page)});
    }
    std::unordered_set<std::u16string_view> names;
    for (const SElement& element : elements) names.insert(element.node->GetAttributeValue(u"name"));
    COldComments old_comments(pages);
    for (const auto& [answered, index] : answers) {
        if (names.contains(answered)) continue;
        elements[index].answered = old_comments.Find(elements[index].page, answered);
        if (elements[index].answered) next.push_back(index);
    }
    while (!next.empty()) {
        SElement& element = elements[next.back()];
        next.pop_back();
        if (std::exchange(element.is_found, true)) continue;
        const std::u16string_view name = element.node->GetAttributeValue(u"name");
        const auto [first, last] = answers.equal_range(name);
        for (auto answer = first; answer != last && !name.empty(); ++answer) next.push_back(answer->second);
    }
    std::erase_if(elements, [](const SElement& one) { return !one.is_found; });
    return elements;
}

void ReadElement(const XML::Node& element, std::uint32_t type, CAnnotsEx& list, IDictionary& annotation)
{
    ReadXfdfAttributes(element, type, annotation);
    if (const XML::Node* popup = FindXfdfChild(element, u"popup")) {
        list.ResetPopup(annotation);
        ReadXfdfAttributes(*popup, Popup, *annotation.GetDictionary("Popup"));
    }
    ReadChildren(element, type, annotation);
}

} // namespace

const XML::Node* FindXfdfChild(const XML::Node& parent, std::u16string_view name)
{
    const XML::Node* node = parent.GetFirstChild();
    while (node && (node->GetType() != XML::NodeType::Element || node->GetLocalName() != name))
        node = node->GetNextSibling();
    return node;
}

const XML::Node* FindElement(const XML::Node& parent)
{
    const XML::Node* node = parent.GetFirstChild();
    while (node && node->GetType() != XML::NodeType::Element) node = node->GetNextSibling();
    return node;
}

std::u16string GetPlainText(const XML::Node& body)
{
    // White space between paragraphs is there for the eye alone.
    const auto is_blank = [](const XML::Node& node) {
        return node.GetType() != XML::NodeType::Element &&
               XML::GetInnerText(&node).find_first_not_of(u" \t\r\n") == std::u16string::npos;
    };
    const XML::Node* first = body.GetFirstChild();
    while (first && is_blank(*first)) first = first->GetNextSibling();
    if (!first || first->GetType() != XML::NodeType::Element) return XML::GetInnerText(&body);
    std::u16string text;
    for (const XML::Node* node = first; node; node = node->GetNextSibling()) {
        if (is_blank(*node)) continue;
        if (node != first && node->GetType() == XML::NodeType::Element) text += u'\r';
        text += XML::GetInnerText(node);
    }
    return text;
}

std::u16string ToXmlLines(std::u16string_view text)
{
    std::u16string lines;
    for (std::size_t index = 0; index < text.size(); ++index) {
        const bool is_pair = text[index] == u'\r' && index + 1 < text.size() && text[index + 1] == u'\n';
        if (!is_pair) lines += text[index] == u'\r' ? u'\n' : text[index];
    }
    return lines;
}

std::u16string FromXmlLines(std::u16string text)
{
    std::ranges::replace(text, u'\n', u'\r');
    return text;
}

void WriteXfdfAnnots(CDocProps& document, const SFormDataOptions& options, XML::Node& annotations)
{
    const std::vector<SExportedAnnot> exported =
        ListExportedAnnots(document, options, WithElement | AnnotationType::Reply);
    // Answers name what they are about: those without a name get one here alone.
    std::unordered_map<const IDictionary*, std::u16string> names;
    for (const SExportedAnnot& one : exported) {
        const std::u16string name = GetCommentName(*one.annotation);
        names[one.annotation] = name.empty() ? FromUtf8(OS::NewGuidText()) : name;
    }
    SAppearanceBudget budget;
    for (const auto& [annotation, page] : exported) {
        std::uint32_t type = 0;
        const std::u16string element_name = GetElementName(*annotation, type);
        if (element_name.empty()) continue;
        const IDictionary* answered = annotation->GetDictionary("IRT");
        const auto found = names.find(answered);
        std::u16string answered_name = found != names.end() ? found->second : std::u16string();
        // What somebody else has written stays behind: who gets the answer has it under its name.
        if (answered && answered_name.empty() && options.flags & FormDataFlag::ExclNonUserAnnots) {
            answered_name = GetCommentName(*answered);
            if (answered_name.empty()) continue;
        }
        XML::Node& element = *annotations.AddChild(element_name);
        element.SetAttributeInt(u"page", std::int32_t(page));
        element.SetAttribute(u"name", names[annotation]);
        WriteXfdfAttributes(*annotation, type, element);
        if (!answered_name.empty()) element.SetAttribute(u"inreplyto", answered_name);
        WriteChildren(*annotation, type, element, options.flags, budget);
    }
}

void ImportXfdfAnnots(CDocProps& document, const XML::Node& annotations, std::uint32_t flags)
{
    const std::shared_ptr<IDOMService> kept = document.GetCatalog().GetOwner().Keep();
    const std::vector<IDictionary*> pages = document.GetPageList();
    const std::vector<SElement> elements = ListElements(annotations, pages);
    std::unordered_map<std::u16string_view, IDictionary*> names;
    std::vector<IDictionary*> imported;
    for (const SElement& element : elements) {
        CAnnotsEx list(*pages[element.page]);
        imported.push_back(&list.CreateItem(element.type));
        names.try_emplace(element.node->GetAttributeValue(u"name"), imported.back());
        try {
            ReadElement(*element.node, element.type, list, *imported.back());
        } catch (const CException&) {
            Log::WriteLine(2, "A comment of the form data is incomplete.");
        }
    }
    for (std::size_t index = 0; index < elements.size(); ++index) {
        const auto found = names.find(elements[index].node->GetAttributeValue(u"inreplyto"));
        IDictionary* answered =
            found != names.end() && !found->first.empty() ? found->second : elements[index].answered;
        if (answered) imported[index]->Set("IRT", imported[index]->GetFactory().MakeReference(answered));
        FinishImportedAnnot(*imported[index], flags);
    }
}

} // namespace QV::PDF
