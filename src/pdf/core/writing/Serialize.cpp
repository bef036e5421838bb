// How each object writes itself.
#include "pdf/core/objects/Containers.h"
#include "pdf/core/signatures/PendingSignature.h"
#include "pdf/core/writing/StreamWriter.h"

#include <charconv>
#include <cmath>

namespace QV::PDF {

namespace {

/// What has not been loaded keeps its numbers where the output does; elsewhere it is missing from the file.
void WriteReference(IStreamWriter& writer, IIndirect& reference)
{
    IObject* target = reference.GetLoadedTarget();
    if (!target && (reference.IsLoaded() || !writer.KeepsGenerations())) {
        writer.WriteKeyword("null");
        return;
    }
    writer.WriteUInt(target ? target->GetObjectNumber() : reference.GetReferencedNumber());
    writer.WriteUInt(target ? writer.GetGeneration(target) : reference.GetReferencedGeneration());
    writer.WriteKeyword("R");
}

/// A container that became an indirect object where it stood has one place of its own; here it is referred to.
void WriteValue(IStreamWriter& writer, IObject& value)
{
    if (!value.IsContainer() || !value.IsIndirect()) {
        value.Serialize(writer);
        return;
    }
    writer.WriteUInt(value.GetObjectNumber());
    writer.WriteUInt(writer.GetGeneration(&value));
    writer.WriteKeyword("R");
}

void WriteDegrees(IStreamWriter& writer, IArray& degrees)
{
    constexpr int decimals = 10;
    writer.WriteDelimiter("[");
    for (IObject* element : degrees.GetElements()) {
        const INumeric* number = As<INumeric>(element);
        char text[400];
        const double value = number && std::isfinite(number->GetValue()) ? number->GetValue() : 0;
        std::string_view digits(
            text,
            std::size_t(std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, decimals).ptr - text));
        digits = digits.substr(0, digits.find_last_not_of('0') + 1);
        if (digits.ends_with('.')) digits.remove_suffix(1);
        if (number)
            writer.WriteKeyword(digits == "-0" ? "0" : digits);
        else
            WriteValue(writer, *element);
    }
    writer.WriteDelimiter("]");
}

void WriteEntry(IStreamWriter& writer, const IDictEntries::Entry& entry)
{
    writer.WriteName(entry.key);
    // Six decimals of a degree may be ten centimetres on the ground.
    IArray* degrees = entry.key == "GPTS" && !entry.value->IsIndirect() ? As<IArray>(entry.value) : nullptr;
    if (degrees)
        WriteDegrees(writer, *degrees);
    else
        WriteValue(writer, *entry.value);
}

void WriteEntries(IStreamWriter& writer, IDictEntries& entries)
{
    writer.WriteDelimiter("<<");
    for (const auto& entry : entries) WriteEntry(writer, entry);
    writer.WriteDelimiter(">>");
}

/// The two values that sign the file can't be known before it is complete. They get room at the end of the dictionary.
void WriteSignatureDictionary(IStreamWriter& writer, IDictionary& dictionary)
{
    writer.WriteDelimiter("<<");
    for (const auto& entry : dictionary.GetEntries())
        if (entry.key != "Contents" && entry.key != "ByteRange") WriteEntry(writer, entry);
    writer.WriteName("Contents");
    const std::uint64_t contents = writer.GetPosition();
    writer.WriteChar('<');
    writer.WriteBytes(std::string(2 * std::size_t(writer.GetSignature()->GetContentsSize()), '0'));
    writer.WriteChar('>');
    const std::uint64_t contents_end = writer.GetPosition();
    writer.WriteName("ByteRange");
    writer.WriteDelimiter("[");
    const std::uint64_t byte_range = writer.GetPosition();
    // Room for offsets up to a terabyte.
    writer.WriteBytes(std::string(40, ' '));
    writer.WriteDelimiter("]");
    writer.WriteDelimiter(">>");
    writer.SetSignaturePlaceholders(contents, contents_end, byte_range);
}

void WriteStream(IStreamWriter& writer, IStreamObject& stream)
{
    StreamPtr data = stream.GetRawData();
    if (data) data = writer.EncryptStream(data, stream);
    const std::uint64_t size = data ? data->GetSize() : 0;
    const INumeric* stated = stream.GetNumeric("Length");
    if (!stated || stated->GetValue() != double(size))
        stream.GetEntries().Set(stream.GetFactory(), "Length", stream.GetFactory().MakeNumber(double(size)));
    WriteEntries(writer, stream.GetEntries());
    if (!data) return;
    writer.WriteBytes("stream\n");
    writer.CopyFrom(*data, size);
    writer.WriteBytes("\nendstream");
}

/// Below 1 may stand the factors of scales and of the matrices of fonts.
void WriteNumeric(IStreamWriter& writer, double value)
{
    if (std::fabs(value) < 1)
        writer.WriteExactNumber(float(value));
    else
        writer.WriteNumber(value);
}

} // namespace

void IObject::Serialize(IStreamWriter& writer)
{
    switch (type_) {
    case ObjectType::Null: writer.WriteKeyword("null"); break;
    case ObjectType::Boolean: writer.WriteKeyword(static_cast<IBoolean*>(this)->GetValue() ? "true" : "false"); break;
    case ObjectType::Numeric: WriteNumeric(writer, static_cast<INumeric*>(this)->GetValue()); break;
    case ObjectType::Name: writer.WriteName(static_cast<IName*>(this)->GetName()); break;
    case ObjectType::String:
        writer.WriteString(static_cast<IString*>(this)->GetBytes(), HasFlag(ObjectFlag::Hexadecimal));
        break;
    case ObjectType::Indirect: WriteReference(writer, *static_cast<IIndirect*>(this)); break;
    case ObjectType::Array:
        writer.WriteDelimiter("[");
        for (IObject* element : static_cast<IArray*>(this)->GetElements()) WriteValue(writer, *element);
        writer.WriteDelimiter("]");
        break;
    case ObjectType::Dictionary: {
        auto& dictionary = *static_cast<IDictionary*>(this);
        if (writer.GetSignature() && &writer.GetSignature()->GetSignatureDictionary() == &dictionary)
            WriteSignatureDictionary(writer, dictionary);
        else
            WriteEntries(writer, dictionary.GetEntries());
        break;
    }
    case ObjectType::Stream: WriteStream(writer, *static_cast<IStreamObject*>(this)); break;
    default: break;
    }
}

} // namespace QV::PDF
