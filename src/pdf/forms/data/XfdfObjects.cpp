/*
 * Moves whole PDF objects in and out of XFDF elements: appearances, attached files and sounds. An
 * appearance becomes a small XML document of its own, built by CValueWriter and parsed by
 * CValueReader, and travels as Base64 text. Files and sounds travel as packed hexadecimal data
 * through WriteAttachedData and ReadAttachedData, with their properties as attributes.
 * SAppearanceBudget comes from the caller and is used up across values, and depth and path checks
 * keep nested or circular objects from running on without end.
 */
#include "pdf/forms/data/XfdfObjects.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "codecs/filters/FlateFilter.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/forms/data/XfdfAnnots.h"
#include "platform/streams/Base64.h"
#include "platform/text/TextBuilder.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::PDF {

namespace {

// Strings may hold any bytes, of which XML takes a few only.

std::u16string WriteBytes(std::string_view bytes)
{
    std::u16string text;
    for (const char byte : bytes) {
        const auto value = static_cast<unsigned char>(byte);
        // The backslash starts an escape, so it has to be escaped itself.
        if (value >= 0x20 && value <= 0x7E && byte != '\\') {
            text += char16_t(value);
        } else {
            text += u'\\';
            // Three octal digits, the highest first: a line feed, 0x0A, becomes \012 and the
            // backslash, 0x5C, becomes \134. The fixed length lets a digit follow without being
            // taken for a part of it.
            for (const int shift : {6, 3, 0}) text += char16_t(u'0' + (value >> shift & 7));
        }
    }
    return text;
}

std::string ReadBytes(std::u16string_view text)
{
    const auto is_digit = [&](std::size_t index) {
        return index < text.size() && text[index] >= u'0' && text[index] < u'8';
    };
    std::string bytes;
    for (std::size_t index = 0; index < text.size();) {
        // A backslash without three octal digits after it stands for itself.
        if (text[index] == u'\\' && is_digit(index + 1) && is_digit(index + 2) && is_digit(index + 3)) {
            // \377 gives 3 * 64 + 7 * 8 + 7 = 255. Of anything above that the low eight bits
            // remain.
            bytes += char((text[index + 1] - u'0') << 6 | (text[index + 2] - u'0') << 3 | (text[index + 3] - u'0'));
            index += 4;
        } else {
            // NextCodePoint moves the index on. A character that Windows-1252 doesn't have becomes
            // a question mark.
            bytes += char(ToWindows1252(NextCodePoint(text, index)).value_or('?'));
        }
    }
    return bytes;
}

/// Writes a value with all that it leads to, wherever that is needed. False when there is too much, or no end of it.
class CValueWriter {
public:
    explicit CValueWriter(SAppearanceBudget& budget) : budget_(budget) {}
    bool Write(IObject* value, XML::Node& parent, std::string_view key = {});

private:
    bool WriteEntries(IDictionary& dictionary, XML::Node& element);
    bool WriteData(IStreamObject& stream, XML::Node& element);

    // Objects between the first value and the present one. An object met again on this path leads
    // back to itself; one that is merely used in two places is written twice.
    CVisitedSet<const IObject*> path_;
    // Belongs to the caller and isn't refilled here, not even after a failed value.
    SAppearanceBudget& budget_;
};

std::u16string_view GetElementName(const IObject& value)
{
    switch (value.GetType()) {
    case ObjectType::Boolean: return u"BOOL";
    case ObjectType::Numeric: {
        const double number = static_cast<const INumeric&>(value).GetValue();
        // 3.0 is an INT and 2.5 a FIXED; CValueReader treats both alike.
        return number == std::floor(number) ? u"INT" : u"FIXED";
    }
    case ObjectType::Name: return u"NAME";
    case ObjectType::String: return u"STRING";
    case ObjectType::Dictionary: return u"DICT";
    case ObjectType::Stream: return u"STREAM";
    case ObjectType::Array: return u"ARRAY";
    default: return {};
    }
}

// Calls itself through WriteEntries and the array loop. After false the tree under `parent` is
// incomplete, and the caller has to discard it.
bool CValueWriter::Write(IObject* value, XML::Node& parent, std::string_view key)
{
    value = ResolveObject(value);
    const std::u16string_view name = value ? GetElementName(*value) : std::u16string_view();
    // Null and kinds without an element name are left out, which is no failure.
    if (name.empty()) return true;
    // The budget is asked first; an object that it refuses isn't entered into the path.
    if (!budget_.elements.TryTake() || !path_.Enter(value)) return false;
    XML::Node& element = *parent.AddChild(name);
    if (!key.empty()) element.SetAttribute(u"KEY", DecodeName(key));
    bool is_written = true;
    if (const IBoolean* flag = As<IBoolean>(value)) element.SetAttribute(u"VAL", flag->GetValue() ? u"true" : u"false");
    if (const INumeric* number = As<INumeric>(value))
        element.SetAttribute(u"VAL", FromUtf8(FormatNumber(number->GetValue())));
    if (const IName* own = As<IName>(value)) element.SetAttribute(u"VAL", DecodeName(own->GetName()));
    if (const IString* text = As<IString>(value)) element.SetAttribute(u"VAL", WriteBytes(text->GetBytes()));
    if (IDictionary* dictionary = AsDictionary(value)) is_written = WriteEntries(*dictionary, element);
    if (IStreamObject* stream = As<IStreamObject>(value)) is_written = is_written && WriteData(*stream, element);
    if (IArray* array = As<IArray>(value))
        for (std::uint32_t index = 0; is_written && index < array->GetCount(); ++index)
            is_written = Write(array->Get(index), element);
    // Has to happen after failures too, and lets the same object appear again in another branch.
    path_.Leave(value);
    return is_written;
}

bool CValueWriter::WriteEntries(IDictionary& dictionary, XML::Node& element)
{
    for (const auto& [key, value] : dictionary.GetEntries())
        if (!Write(value, element, key)) return false;
    return true;
}

/// As the file holds them, with the filters that the dictionary names.
bool CValueWriter::WriteData(IStreamObject& stream, XML::Node& element)
{
    const StreamPtr data = stream.GetRawData();
    // Counted before the data are read, so that an oversized stream costs no memory.
    if (data && !budget_.bytes.TryTake(data->GetSize())) return false;
    XML::Node& content = *element.AddChild(u"DATA");
    content.SetAttribute(u"MODE", u"RAW");
    content.SetAttribute(u"ENCODING", u"HEX");
    // Without data the DATA element stays, just empty.
    if (data) content.AppendText(ToHexWString(ReadWholeStream(*data)));
    return true;
}

class CValueReader {
public:
    explicit CValueReader(CObjectStorage& storage) : storage_(storage) {}
    /// Null for what is no value.
    IObject* Read(const XML::Node& element);

private:
    template<class Use>
    void ReadChildren(const XML::Node& element, Use use);
    IStreamObject* MakeStream(const XML::Node& element);

    CObjectStorage& storage_;
    // Read and ReadChildren call each other, so this counts the levels of the whole value.
    std::uint32_t depth_ = 0;
};

template<class Use>
void CValueReader::ReadChildren(const XML::Node& element, Use use)
{
    const CDepthGuard deeper(depth_, Limits::FieldDepth);
    for (const XML::Node* node = element.GetFirstChild(); node; node = node->GetNextSibling()) {
        // DATA is the content of a stream, which MakeStream fetches. By its first letter Read
        // would take it for a dictionary.
        if (node->GetType() != XML::NodeType::Element || node->GetName() == u"DATA") continue;
        IObject* value = Read(*node);
        // Dictionaries go in by reference, as objects of their own; PDF demands that of streams in
        // any case. Other values stand directly in their owner.
        if (value) use(*node, AsDictionary(value) ? storage_.MakeReference(value) : value);
    }
}

IStreamObject* CValueReader::MakeStream(const XML::Node& element)
{
    const XML::Node* data = element.FindChild(u"DATA");
    const std::string text = data ? ToUtf8(XML::GetInnerText(data)) : std::string();
    const bool is_hex = data && data->GetAttributeValue(u"ENCODING") == u"HEX";
    // Another encoding than HEX leaves the text as the bytes. They aren't unpacked, since the
    // filters come with the entries that Read adds afterwards.
    const std::string bytes = is_hex ? HexToBytesLenient(text) : text;
    return storage_.MakeStream(CreateMemoryStream(bytes.data(), bytes.size()));
}

IObject* CValueReader::Read(const XML::Node& element)
{
    const std::u16string_view name = element.GetName();
    const XML::Attribute* attribute = element.FindAttribute(u"VAL");
    const std::u16string_view text = attribute ? attribute->GetValue() : std::u16string_view();
    const auto add_entry = [](IDictionary& owner) {
        return [&owner](const XML::Node& node, IObject* value) {
            const std::u16string_view key = node.GetAttributeValue(u"KEY");
            // An entry without a key has no place in a dictionary and is dropped.
            if (!key.empty()) owner.Set(EncodeName(key), value);
        };
    };
    // Compared in full before the switch because STREAM begins with the same letter. An empty VAL
    // is an empty string, a missing one no value.
    if (name == u"STRING") return attribute ? storage_.MakeString(ReadBytes(text)) : nullptr;
    // The first letter is enough for the other names. The blank stands in for an empty name, which
    // has no first letter, and leads to the default.
    switch (name.empty() ? u' ' : name[0]) {
    case u'B': return storage_.MakeBoolean(text == u"true");
    case u'I':
    case u'F': return storage_.MakeNumber(ParseNumber<double>(ToUtf8(text)).value_or(0));
    // Without VAL there is no name to make, and the caller leaves the element out.
    case u'N': return attribute ? storage_.MakeName(EncodeName(text)) : nullptr;
    case u'D': {
        IDictionary* dictionary = storage_.MakeDictionary();
        ReadChildren(element, add_entry(*dictionary));
        return dictionary;
    }
    case u'S': {
        IStreamObject* stream = MakeStream(element);
        ReadChildren(element, add_entry(*stream));
        return stream;
    }
    case u'A': {
        IArray* array = storage_.MakeArray();
        ReadChildren(element, [&](const XML::Node&, IObject* value) { array->Add(value); });
        return array;
    }
    default: return nullptr;
    }
}

// Attached data

void WriteAttachedData(const StreamPtr& plain, XML::Node& element)
{
    const StreamPtr packed = PackData(plain);
    XML::Node& data = *element.AddChild(u"data");
    data.SetAttribute(u"mode", u"raw");
    data.SetAttribute(u"encoding", u"hex");
    // The count of packed bytes, not of the digits, of which there are two for a byte.
    // ReadAttachedData doesn't rely on it.
    data.SetAttribute(u"length", FromUtf8(std::to_string(packed->GetSize())));
    data.SetAttribute(u"filter", u"FlateDecode");
    data.AppendText(ToHexWString(ReadWholeStream(*packed)));
}

/// Null without data. Those that can't be unpacked stay as they are.
StreamPtr ReadAttachedData(const XML::Node& element)
{
    const XML::Node* data = FindXfdfChild(element, u"data");
    const std::string text = data ? ToUtf8(XML::GetInnerText(data)) : std::string();
    const std::string filter = data ? ToUtf8(data->GetAttributeValue(u"filter")) : std::string();
    // Without the element both texts are empty, so this also protects the uses of `data` below. An
    // element that names a filter but has no text goes on and isn't null.
    if (text.empty() && filter.empty()) return nullptr;
    const std::string bytes = data->GetAttributeValue(u"encoding") == u"hex" ? HexToBytesLenient(text) : text;
    const StreamPtr packed = CreateMemoryStream(bytes.data(), bytes.size());
    if (filter.empty()) return packed;
    const StreamPtr plain = CreateMemoryStream();
    // Covers both finding the filter and running it, so a name it rejects is handled like data it
    // can't decode.
    try {
        Filters::CreateFilter(filter)->Decode(packed, *plain);
    } catch (const CException&) {
        return packed;
    }
    // The filter takes damaged data for empty ones.
    if (!plain->GetSize() && filter == "FlateDecode" && packed->GetSize() &&
        Filters::CheckFlate(packed) == Filters::FlateState::BrokenOff) {
        packed->Rewind();
        return packed;
    }
    // Decoding leaves the position behind what it wrote, and the callers read from the start.
    plain->Rewind();
    return plain;
}

// A specification can also merely name a file elsewhere. It counts here once one entry of EF leads
// to a stream.
bool HasEmbeddedFile(const IDictionary& file)
{
    IDictionary* streams = file.GetDictionary("EF");
    if (!streams) return false;
    for (const auto& entry : streams->GetEntries())
        if (As<IStreamObject>(ResolveObject(entry.value))) return true;
    return false;
}

// The first letters of the words differ, and ReadXfdfSound relies on that.
constexpr std::pair<std::u16string_view, std::string_view> SoundEncodings[] = {
    {u"raw", "Raw"}, {u"signed", "Signed"}, {u"mulaw", "muLaw"}, {u"alaw", "ALaw"}};
constexpr std::pair<std::u16string_view, std::string_view> SoundNumbers[] = {
    {u"bits", "B"}, {u"channels", "C"}, {u"rate", "R"}};

} // namespace

void WriteXfdfAppearance(IDictionary& annotation, XML::Node& element, SAppearanceBudget& budget)
{
    IDictionary* appearances = annotation.GetDictionary("AP");
    // Without a normal appearance the others aren't written either.
    if (!appearances || !appearances->Get("N")) return;
    // Built in a document of its own, so that a failure halfway leaves nothing in the annotation's
    // element.
    const XML::DocumentPtr document = MakeRef<XML::Document>();
    XML::Node& holder = *document->GetRoot(u"xfdf");
    if (!CValueWriter(budget).Write(appearances, holder, "AP")) return;
    const StreamPtr bytes = CreateMemoryStream();
    // Saves the DICT alone; the root around it only serves as its parent.
    document->SaveNode(*bytes, *holder.GetFirstChild());
    element.AddChild(u"appearance")->AppendText(FromUtf8(EncodeBase64(ReadWholeStream(*bytes))));
}

void ReadXfdfAppearance(const XML::Node& element, IDictionary& annotation)
{
    const XML::Node* appearance = FindXfdfChild(element, u"appearance");
    if (!appearance) return;
    const StreamPtr bytes = DecodeBase64ToStream(ToUtf8(XML::GetInnerText(appearance)));
    const XML::DocumentPtr document = MakeRef<XML::Document>();
    document->Load(*bytes);
    // The root is the DICT itself, whose KEY isn't looked at.
    IObject* value = document->GetRoot() ? CValueReader(annotation.GetFactory()).Read(*document->GetRoot()) : nullptr;
    // Anything but a dictionary leaves the present appearance as it is.
    if (IDictionary* appearances = As<IDictionary>(value)) annotation.Set("AP", appearances);
}

void WriteXfdfFile(IDictionary& annotation, XML::Node& element)
{
    IDictionary* specification = annotation.GetDictionary("FS");
    const ISmartPtr<IFileRef> file =
        specification && HasEmbeddedFile(*specification) ? GetFileRef(specification) : nullptr;
    // Reached with null for a specification without embedded data too, so such an annotation gets
    // neither attributes nor data.
    if (!file) return;
    if (const auto type = file->GetMimeType()) element.SetAttribute(u"mimetype", *type);
    if (const auto name = file->GetFileName()) element.SetAttribute(u"file", *name);
    const StreamPtr data = CreateMemoryStream();
    file->WriteData(data);
    WriteAttachedData(data, element);
}

void ReadXfdfFile(const XML::Node& element, IDictionary& annotation)
{
    // Without a data element the annotation keeps whatever FS it has.
    if (!FindXfdfChild(element, u"data")) return;
    const ISmartPtr<IFileRef> file = annotation.GetOwner().GetDocProps().CreateFileSpec();
    const std::u16string_view name = element.GetAttributeValue(u"file"), type = element.GetAttributeValue(u"mimetype");
    if (!name.empty()) file->SetFileName(name);
    if (const StreamPtr data = ReadAttachedData(element)) {
        file->Embed(data, true);
        // Set after embedding, and only with it, because PDF keeps this type with the embedded
        // stream.
        if (!type.empty()) file->SetMimeType(type);
    }
    annotation.Set("FS", annotation.GetFactory().MakeReference(&QueryInterface<IDocObject>(file.Get())->GetObject()));
}

void WriteXfdfSound(IDictionary& annotation, XML::Node& element, bool with_data)
{
    IStreamObject* sound = annotation.GetStream("Sound");
    if (!sound) return;
    for (const auto& [name, key] : SoundNumbers)
        if (const INumeric* number = sound->GetNumeric(key)) element.SetAttributeInt(name, number->GetInteger());
    // An encoding that isn't in the table gives no attribute.
    for (const auto& [word, name] : SoundEncodings)
        if (sound->GetNameValue("E") == name) element.SetAttribute(u"encoding", word);
    // Taken unpacked and packed again by WriteAttachedData, so the sound's own filters don't
    // matter. Without the data the attributes above are still written.
    const StreamPtr data = with_data ? sound->GetDecodedData() : nullptr;
    if (data && data->GetSize()) WriteAttachedData(data, element);
}

void ReadXfdfSound(const XML::Node& element, IDictionary& annotation)
{
    const StreamPtr data = ReadAttachedData(element);
    // A rate alone is enough for a sound, which then has an empty stream. With neither there is
    // nothing to make.
    if (!data && !element.FindAttribute(u"rate")) return;
    CObjectStorage& storage = annotation.GetFactory();
    IStreamObject& sound = *WriteStreamData(annotation.GetOwner(), data ? data : CreateMemoryStream());
    sound.Set("Type", storage.MakeName("Sound"));
    // Missing, unreadable or negative numbers aren't stored.
    for (const auto& [name, key] : SoundNumbers)
        if (const std::int32_t number = element.GetAttributeInt(name); number > 0)
            sound.Set(key, storage.MakeNumber(number));
    const std::u16string_view encoding = element.GetAttributeValue(u"encoding");
    // Just the first letter is compared, so "muLaw" is understood like "mulaw". An unknown word
    // leaves E unset.
    for (const auto& [word, name] : SoundEncodings)
        if (encoding.starts_with(word[0])) sound.Set("E", storage.MakeName(name));
    // A stream has to be an object of its own in PDF, hence the reference.
    annotation.Set("Sound", storage.MakeReference(&sound));
}

} // namespace QV::PDF
