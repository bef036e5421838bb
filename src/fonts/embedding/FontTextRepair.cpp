#include "fonts/embedding/FontRepair.h"
#include "fonts/embedding/ProgramCheck.h"
#include "fonts/encodings/CompositeFontEncoding.h"
#include "fonts/objects/FontBuilders.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/text/Ligatures.h"

namespace QV::PDF {

namespace {

constexpr std::u16string_view UnknownText = u"\uFFFD";

/// Archives take neither these nor nothing.
bool IsReadable(std::u16string_view text)
{
    constexpr char16_t refused[] = {0, 0xFEFF, 0xFFFE};
    return !text.empty() && std::ranges::find_first_of(text, refused) == text.end();
}

/// Somebody's own characters, which mean nothing to others.
bool IsPrivate(char16_t unit)
{
    // Beyond 16 bits two planes are private.
    return (unit >= 0xE000 && unit <= 0xF8FF) || (unit >= 0xDB80 && unit <= 0xDBFF);
}

} // namespace

bool CFontTextRepair::IsGood(std::u16string_view text) const
{
    // Level a of later parts wants to be read aloud.
    const bool refuses_private = GetPart() != 1 && (context_.GetLevel() & 15) == 0xA;
    return IsReadable(text) && !(refuses_private && std::ranges::any_of(text, IsPrivate));
}

/// All codes of the CIDs that are shown.
std::vector<CFontTextRepair::SCode> CFontTextRepair::ListCodes()
{
    std::vector<SCode> codes;
    auto& encoding = static_cast<CCompositeFontEncoding&>(font_.GetEncoding());
    encoding.VisitCodes([&](std::uint32_t code) {
        const std::uint16_t cid = encoding.CodeToCID(code);
        if (!usage_.cids.contains(cid)) return;
        const char bytes[] = {char(code), char(code >> 8), char(code >> 16), char(code >> 24)};
        std::string_view rest(bytes, sizeof bytes);
        encoding.NextCode(rest);
        codes.push_back({code, std::uint32_t(sizeof bytes - rest.size()), cid});
    });
    return codes;
}

/// Maps may leave out what is shown.
bool CFontTextRepair::HasAllTexts()
{
    IStreamObject* to_unicode = dictionary_.GetStream("ToUnicode");
    const ISmartPtr<CUMap> map = to_unicode ? dictionary_.GetOwner().GetUnicodeMap(to_unicode) : nullptr;
    if (!map || !IsSoundUnicodeMap(ReadWholeStream(*to_unicode->GetDecodedData()))) return false;
    const auto has_text = [&](std::uint32_t code) {
        std::u16string text;
        return map->GetUnicode(code, text) && IsGood(text);
    };
    if (font_.IsComposite()) return std::ranges::all_of(ListCodes(), has_text, &SCode::code);
    for (std::uint32_t code = 0; code < 256; ++code)
        if (is_shown_[code] && !has_text(code)) return false;
    return true;
}

/// Readers know the texts of four character collections, but not of all their characters. So whatever is shown needs
/// its text in the file.
void CFontTextRepair::AddCompositeToUnicode()
{
    const std::vector<SCode> codes = ListCodes();
    // Two codes of one glyph say the same.
    std::map<std::uint16_t, std::u16string> known;
    std::vector<std::u16string> texts;
    for (const SCode& code : codes) {
        std::u16string& text = texts.emplace_back();
        font_.GetEncoding().GetUnicode(code.code, text, true);
        if (IsGood(text)) known.try_emplace(code.cid, text);
    }
    const bool has_some = dictionary_.GetStream("ToUnicode");
    if (!has_some && known.size() < usage_.cids.size()) {
        context_.ReportError(PDFAMessage::Error | PDFASubject::ToUnicode);
        return;
    }
    std::map<std::uint32_t, std::map<std::uint32_t, std::u16string>> by_length;
    for (std::size_t index = 0; index < codes.size(); ++index) {
        const SCode& code = codes[index];
        std::u16string& text = texts[index];
        if (const auto other = known.find(code.cid); !IsGood(text))
            text = other == known.end() ? std::u16string_view(UnknownText) : std::u16string_view(other->second);
        by_length[code.length][ToCountingOrder(code.code, code.length)] = text;
    }
    std::string sections;
    for (const auto& [length, part] : by_length) sections += WriteUnicodeSections(part, length);
    const StreamPtr map = FrameToUnicodeMap(by_length.empty() ? 2 : by_length.rbegin()->first, sections);
    dictionary_.Set("ToUnicode", factory_.MakeReference(WriteStreamData(dictionary_.GetOwner(), map)));
    Warn(PDFASubject::ToUnicode);
}

void CFontTextRepair::AddToUnicode()
{
    if (HasAllTexts()) return;
    if (font_.IsComposite()) {
        AddCompositeToUnicode();
        return;
    }
    const bool is_plain_truetype = GetPart() != 1 && font_.GetFontType() == FontType::TrueType && !font_.IsSymbolic();
    if (!dictionary_.Get("ToUnicode") && (HasNamedEncoding() || is_plain_truetype)) return;
    dictionary_.Set("ToUnicode", factory_.MakeReference(MakeToUnicode()));
    Warn(PDFASubject::ToUnicode);
}

IStreamObject* CFontTextRepair::MakeToUnicode()
{
    std::map<std::uint16_t, std::u16string> texts;
    for (std::uint32_t code = 0; code < 256; ++code) {
        std::u16string& text = texts[std::uint16_t(code)];
        font_.GetEncoding().GetUnicode(code, text, true);
        text = SplitLigatures(text);
        // Every code must have a text.
        if (!IsGood(text)) text = UnknownText;
    }
    return WriteStreamData(dictionary_.GetOwner(), MakeToUnicodeMap(texts, 1));
}

/// Maps of simple fonts may have codes of two bytes, or leave out what the encoding tells. Readers forgive that in
/// simple fonts only.
bool CFontTextRepair::KnowsAllCodes(IObject& to_unicode) const
{
    const ISmartPtr<CUMap> map = dictionary_.GetOwner().GetUnicodeMap(&to_unicode);
    if (!map) return false;
    std::u16string text;
    for (std::uint32_t code = 0; code < 256; ++code, text.clear()) {
        if (!is_shown_[code] || map->GetUnicode(code, text)) continue;
        font_.GetEncoding().GetUnicode(code, text, true);
        if (!text.empty()) return false;
    }
    return true;
}

IObject& CFontTextRepair::GetCompleteToUnicode()
{
    IObject* to_unicode = dictionary_.GetStream("ToUnicode");
    return to_unicode && KnowsAllCodes(*to_unicode) ? *to_unicode : *MakeToUnicode();
}

} // namespace QV::PDF
