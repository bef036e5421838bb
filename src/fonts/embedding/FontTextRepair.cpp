#include "fonts/embedding/FontRepair.h"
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

} // namespace

/// Maps may leave out what is shown.
bool CFontTextRepair::HasAllTexts() const
{
    IStreamObject* to_unicode = dictionary_.GetStream("ToUnicode");
    const ISmartPtr<CUMap> map = to_unicode ? dictionary_.GetOwner().GetUnicodeMap(to_unicode) : nullptr;
    if (!map) return false;
    const auto has_text = [&](std::uint32_t code) {
        std::u16string text;
        return map->GetUnicode(code, text) && IsReadable(text);
    };
    if (!font_.IsComposite()) {
        for (std::uint32_t code = 0; code < 256; ++code)
            if (is_shown_[code] && !has_text(code)) return false;
        return true;
    }
    if (!HasIdentityEncoding() || has_old_numbers_) return true;
    return std::ranges::all_of(usage_.cids, [&](const auto& shown) { return has_text(ToCodeOrder(shown.first, 2)); });
}

/// Readers know the texts of four character collections. Otherwise what is shown needs its text, all of it.
void CFontTextRepair::AddCompositeToUnicode()
{
    const std::string collection = font_.GetCIDSystemInfoName(false);
    const bool has_some = dictionary_.GetStream("ToUnicode");
    // What stands there counts first, even if it has gaps.
    for (const std::string_view known : {"Adobe-GB1", "Adobe-CNS1", "Adobe-Japan1", "Adobe-Korea1"})
        if (collection == known && !has_some) return;
    std::map<std::uint16_t, std::u16string> texts;
    bool is_complete = HasIdentityEncoding() && !has_old_numbers_;
    for (const auto& [cid, glyph] : usage_.cids) {
        std::u16string& text = texts[cid];
        font_.GetEncoding().GetUnicode(ToCodeOrder(cid, 2), text, true);
        const bool is_known = IsReadable(text);
        if (!is_known && has_some) text = UnknownText;
        is_complete &= is_known || has_some;
    }
    if (!is_complete) {
        context_.ReportError(PDFAMessage::Error | PDFASubject::ToUnicode);
        return;
    }
    dictionary_.Set("ToUnicode",
                    factory_.MakeReference(WriteStreamData(dictionary_.GetOwner(), MakeToUnicodeMap(texts, 2))));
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
        if (!IsReadable(text)) text = UnknownText;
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
