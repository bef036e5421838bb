// Inline images as the objects that they stand for.
#include "pdf/content/images/ImageRaster.h"

#include <bit>
#include <unordered_map>

namespace QV::PDF {

using Content::COperand;
using Content::KeepBytes;
using Content::MakeOperand;
using Content::OperandKind;

namespace {

/// What tells inline images apart: bytes, entries, and the colour space that a name stands for.
struct Fingerprint {
    std::uint64_t data;
    std::uint64_t entries;
    const IObject* space;
    bool operator==(const Fingerprint&) const = default;
};
struct FingerprintHash {
    std::size_t operator()(const Fingerprint& print) const { return print.data ^ print.entries; }
};

/// One object for each picture, however often it is drawn: letters made of little pictures come by the thousand.
class CInlineImages final : public CBaseMemObject {
public:
    std::unordered_map<Fingerprint, IStreamObject*, FingerprintHash> objects;
};

std::uint64_t Mix(std::uint64_t hash, std::uint64_t value)
{
    return (hash ^ value) * 0x9E3779B97F4A7C15 + (hash >> 29);
}

std::uint64_t HashText(std::string_view text)
{
    return Mix(std::hash<std::string_view>()(text), text.size());
}

std::uint64_t HashOperand(const COperand& operand)
{
    std::uint64_t hash = std::uint64_t(operand.GetKind());
    switch (operand.GetKind()) {
    case OperandKind::Number: return Mix(hash, std::bit_cast<std::uint32_t>(operand.GetNumber()));
    case OperandKind::String: return Mix(hash, HashText(operand.GetString()));
    case OperandKind::Name: return Mix(hash, HashText(operand.GetName()));
    case OperandKind::Array:
        for (const COperand& item : *operand.GetArray()) hash = Mix(hash, HashOperand(item));
        return hash;
    case OperandKind::Dictionary:
        for (const auto& entry : operand.GetDictionary()->entries)
            hash = Mix(Mix(hash, HashText(entry.key)), HashOperand(entry.value));
        return hash;
    default: return Mix(hash, 1);
    }
}

constexpr std::pair<std::string_view, std::string_view> names[] = {
    {"BPC", "BitsPerComponent"}, {"CS", "ColorSpace"}, {"D", "Decode"},
    {"DP", "DecodeParms"},       {"F", "Filter"},      {"H", "Height"},
    {"IM", "ImageMask"},         {"I", "Interpolate"}, {"W", "Width"}};

std::string_view GetLongName(std::string_view key)
{
    for (const auto& [abbreviation, name] : names)
        if (abbreviation == key) return name;
    return key;
}

IStreamObject* MakeImage(const Content::Operator_BI& op, CObjectStorage& storage, IObject* space)
{
    IStreamObject* image = storage.MakeStream(CreateMemoryStream(op.data.data(), op.data.size()));
    for (const auto& entry : op.parameters->entries)
        image->Set(GetLongName(entry.key), MakeObject(storage, entry.value));
    if (space) image->Set("ColorSpace", space);
    return image;
}

} // namespace

IStreamObject* GetImageObject(const Content::Operator_BI& op, IDOMService& service, IDictionary* resources)
{
    // Where both are there, the long name counts, as for all entries.
    const COperand* name = op.parameters->Find("ColorSpace", "CS");
    IDictionary* spaces = resources ? resources->GetDictionary("ColorSpace") : nullptr;
    IObject* space = name && spaces && !name->GetName().empty() ? spaces->GetRaw(name->GetName()) : nullptr;
    const Fingerprint print{HashText(op.data), HashOperand(COperand(op.parameters)), space};
    IStreamObject*& image = service.GetCache<CInlineImages>().objects[print];
    if (!image) image = MakeImage(op, service.GetObjectStorage(), space);
    return image;
}

void AddInlineImage(Content::CContentStream& content, IStreamObject& image, std::string_view color_space)
{
    OS::CClusterHeap& heap = content.GetHeap();
    auto* parameters = heap.New<Content::COperandDict>();
    for (const auto& [abbreviation, name] : names) {
        const bool is_named = name == "ColorSpace" && !color_space.empty();
        const COperand value =
            is_named ? COperand(OperandKind::Name, KeepBytes(heap, color_space)) : MakeOperand(heap, image.Get(name));
        if (value.GetKind() != OperandKind::Null) parameters->Set(heap, abbreviation, value);
    }
    Content::Operator_BI& op = content.Add<Content::Operator_BI>();
    op.parameters = parameters;
    op.data = KeepBytes(heap, ReadWholeStream(*image.GetOwner().GetStreamData(image)));
}

} // namespace QV::PDF
