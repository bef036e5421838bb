/*
 * Writes operators and operands as the text of a content stream. WriteOperator finds the
 * operator's own class through Visit, writes its fields in order, then the keyword and a line end.
 * Inline images take a path of their own, because raw data stands between their keywords. Nested
 * arrays and dictionaries go back through WriteOperand. Glue is called where the next token needs
 * no blank before it.
 */
#include "pdf/content/operators/Operators.h"
#include "pdf/core/writing/StreamWriter.h"

namespace QV::PDF::Content {

namespace {

void WriteDictionary(IStreamWriter& writer, const COperandDict& dictionary)
{
    writer.WriteDelimiter("<<");
    for (const auto& entry : dictionary.entries) {
        writer.WriteName(entry.key);
        WriteOperand(writer, entry.value);
    }
    writer.WriteDelimiter(">>");
}

/// A number behind a string needs no blank here, and texts are full of such pairs.
void WriteArray(IStreamWriter& writer, const COperandArray& array)
{
    writer.WriteDelimiter("[");
    for (const COperand& item : array) {
        WriteOperand(writer, item);
        if (item.GetKind() == OperandKind::String) writer.Glue();
    }
    writer.WriteDelimiter("]");
}

// Small values keep all their digits: 0.0005 is written exactly, 0.25 the usual way. The test
// takes the absolute value, so -0.0005 is exact too.
void WriteField(IStreamWriter& writer, float value)
{
    // Under a large scale whole drawings are as small as this.
    constexpr float needs_all_digits = 1e-3f;
    std::fabs(value) < needs_all_digits ? writer.WriteExactNumber(value) : writer.WriteFloat(value);
}
void WriteField(IStreamWriter& writer, std::int32_t value)
{
    writer.WriteNumber(value);
}
void WriteField(IStreamWriter& writer, const Name& name)
{
    // Tests the pointer and not the length: a missing name writes nothing, while an empty one is
    // still written as a name.
    if (name.data()) writer.WriteName(name);
}
void WriteField(IStreamWriter& writer, const String& text)
{
    if (!text.data()) return;
    writer.WriteString(text, false);
    writer.Glue();
}
void WriteField(IStreamWriter& writer, const COperandArray* array)
{
    // Null writes nothing, but an empty array is written as an empty pair of brackets.
    if (array) WriteArray(writer, *array);
}

// Chosen for classes that have Fields. Colour and mark operators have none and take the overloads
// below.
template<class T>
requires requires
{
    T::Fields();
}
void WriteFields(IStreamWriter& writer, const T& op)
{
    if constexpr (requires { op.GetMatrix(); }) {
        // All six numbers are exact, whatever their size. A scale of 0.0123 lies above the bound
        // in WriteField, yet an error in it would multiply through everything drawn under it.
        for (const float value : {op.a, op.b, op.c, op.d, op.e, op.f}) writer.WriteExactNumber(value);
        return;
    }
    // The comma fold runs from left to right, so the tuple's order is the order of the operands.
    // An empty tuple writes nothing.
    std::apply([&](auto... fields) { (WriteField(writer, op.*fields), ...); }, T::Fields());
}

template<OperatorId Id>
void WriteFields(IStreamWriter& writer, const ColorOperator<Id>& op)
{
    // Components must come before the pattern name, which is the last operand. With a count of 0
    // the pointer isn't read.
    for (std::uint32_t index = 0; index < op.count; ++index) writer.WriteFloat(op.components[index]);
    WriteField(writer, op.pattern);
}

template<OperatorId Id>
void WriteFields(IStreamWriter& writer, const MarkOperator<Id>& op)
{
    WriteField(writer, op.tag);
    // At most one form of the properties is written, and the name wins if both are set.
    if (op.properties_name.data())
        writer.WriteName(op.properties_name);
    else if (op.properties)
        WriteDictionary(writer, *op.properties);
}

bool IsTextFilterUnfinished(const Operator_BI& op)
{
    const COperand* filter = op.parameters->Find("F", "Filter");
    // In a list of filters the first one is undone first, so it alone decides how the raw data has
    // to end. An empty list counts as no filter.
    if (filter && filter->GetArray()) filter = filter->GetArray()->empty() ? nullptr : &(*filter->GetArray())[0];
    const std::string_view name = filter ? filter->GetName() : std::string_view();
    return (name == "A85" || name == "ASCII85Decode") && !op.data.ends_with("~>");
}

void WriteInlineImage(IStreamWriter& writer, const Operator_BI& op)
{
    writer.WriteBytes("BI");
    for (const auto& entry : op.parameters->entries) {
        writer.WriteName(entry.key);
        WriteOperand(writer, entry.value);
    }
    // The data begins right behind this one line end, so nothing more may be written between.
    writer.WriteBytes(" ID\n");
    writer.WriteBytes(op.data);
    if (IsTextFilterUnfinished(op)) writer.WriteBytes("~>");
    writer.WriteBytes("\nEI\n");
    writer.Glue();
}

template<class T>
constexpr std::string_view GetKeyword()
{
    switch (T::ID) {
#define X(keyword, name, id)                                                                                           \
    case OperatorId::name:                                                                                             \
        return keyword;
#include "pdf/content/operators/OperatorTable.inc"
#undef X
    }
    return {};
}

} // namespace

void WriteOperand(IStreamWriter& writer, const COperand& operand)
{
    switch (operand.GetKind()) {
    case OperandKind::Null: writer.WriteKeyword("null"); break;
    case OperandKind::False: writer.WriteKeyword("false"); break;
    case OperandKind::True: writer.WriteKeyword("true"); break;
    case OperandKind::Number: writer.WriteFloat(operand.GetNumber()); break;
    case OperandKind::String: writer.WriteString(operand.GetString(), false); break;
    case OperandKind::Name: writer.WriteName(operand.GetName()); break;
    case OperandKind::Array: WriteArray(writer, *operand.GetArray()); break;
    case OperandKind::Dictionary: WriteDictionary(writer, *operand.GetDictionary()); break;
    }
}

void WriteOperator(IStreamWriter& writer, const IOperator& op)
{
    Visit(op, [&]<class T>(const T& own) {
        // Operator_BI has no Fields, so WriteFields wouldn't compile for it. The test must
        // therefore be made at compile time.
        if constexpr (std::is_same_v<T, Operator_BI>) {
            WriteInlineImage(writer, own);
        } else {
            WriteFields(writer, own);
            // The closing bracket already sets the keyword apart. An array of A, -20 and B comes
            // out as [(A)-20(B)]TJ.
            if (T::ID == OperatorId::TJ) writer.Glue();
            writer.WriteKeyword(GetKeyword<T>());
            writer.WriteBytes("\n");
            writer.Glue();
        }
    });
}

} // namespace QV::PDF::Content
