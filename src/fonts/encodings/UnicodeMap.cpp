#include "fonts/encodings/UnicodeMap.h"

#include "platform/App.h"

namespace QV {

ISmartPtr<CUMap> CUMap::Create(IStream* source, const ISmartPtr<CUMap>& parent)
{
    const auto map = Adopt(new CUMap);
    map->parent_ = parent;
    try {
        if (source)
            map->Read(ReadMapText(*source));
        else
            map->Add(2, 0, 0xFFFF, std::u16string(1, 0));
    } catch (const std::exception&) {
        return nullptr;
    }
    return map;
}

void CUMap::Read(std::string_view source)
{
    CCMapReader reader(source);
    std::string_view token;
    std::u16string text;
    std::uint32_t length, low, high;
    for (bool is_comment; reader.ReadToken(token, is_comment);) {
        if (is_comment) {
            const std::string_view parent = parent_ ? std::string_view() : FindIncludedMap(token);
            if (!parent.empty()) parent_ = CApp::Instance().GetUMap(parent);
        } else if (token == "beginbfchar") {
            while ((length = reader.ReadHexCode(low)) && length <= 4)
                if (reader.ReadUnicodeString(text)) Add(length, low, low, text);
        } else if (token == "beginbfrange") {
            while ((length = reader.ReadHexRange(low, high))) ReadRange(reader, length, low, high);
        }
    }
    table_.Finish();
}

// One text that counts on, or a list with a text for each code.
void CUMap::ReadRange(CCMapReader& reader, std::uint32_t length, std::uint32_t low, std::uint32_t high)
{
    if (reader.IsAtEnd()) ThrowError(Error::InvalidFormat);
    std::u16string text;
    if (!reader.Take('[')) {
        if (reader.ReadUnicodeString(text)) Add(length, low, high, text);
        return;
    }
    for (std::uint64_t code = low; code <= high && reader.ReadUnicodeString(text); ++code)
        Add(length, std::uint32_t(code), std::uint32_t(code), text);
    // Texts beyond the range belong to no code.
    while (reader.ReadUnicodeString(text)) {
    }
    if (!reader.Take(']')) ThrowError(Error::InvalidFormat);
}

void CUMap::Add(std::uint32_t length, std::uint32_t low, std::uint32_t high, const std::u16string& text)
{
    // A code without a text has one: an empty one. The codes behind it have none.
    table_.Add(length, low, text.empty() ? low : high, std::uint32_t(texts_.size()));
    texts_ += char16_t(text.size());
    texts_ += text;
}

bool CUMap::GetUnicode(std::uint32_t code, std::u16string& text) const
{
    std::uint32_t distance;
    const CCodeTable::Range* range = table_.Find(code, distance);
    if (!range) return parent_ && parent_->GetUnicode(code, text);
    const std::uint32_t length = texts_[range->value];
    text.append(texts_, range->value + 1, length);
    if (length) text.back() = char16_t(text.back() + distance);
    return true;
}

} // namespace QV
