/*
 * Does the work that the kinds of font files share. The constructor sees to it that the font's
 * bytes lie in memory and keeps a view of them, so the stream behind must live as long. Create
 * builds one kind after another and takes the first that finds itself valid. The digest and the
 * table of glyph texts are made once, on first use, and do not change afterwards.
 */
#include "fonts/programs/FontFile.h"

#include "base/Digest.h"
#include "base/Guards.h"
#include "fonts/FontTables.h"
#include "fonts/Limits.h"
#include "fonts/programs/CFFFont.h"
#include "fonts/programs/TrueTypeFont.h"
#include "fonts/programs/Type1Font.h"

#include <atomic>
#include <charconv>

namespace QV {

void ForEachCharacter(const IFontFile& program, const std::function<void(char16_t, std::uint16_t)>& visit)
{
    std::vector<char32_t> ranges;
    program.GetUnicodeRanges(ranges);
    CStepBudget characters(FontLimits::MapCodes);
    // Each pair holds the first and the last code, both included. The budget also counts codes
    // without a glyph, so vast empty ranges come to an end too.
    for (std::size_t range = 0; range + 1 < ranges.size(); range += 2)
        for (char32_t code = ranges[range]; code <= std::min<char32_t>(ranges[range + 1], 0xFFFF); ++code) {
            if (!characters.TryTake()) return;
            if (const std::uint16_t glyph = program.GetGlyphIndex(code)) visit(char16_t(code), glyph);
        }
}

CFontFile::CFontFile(const StreamPtr& source, std::uint64_t offset, std::uint32_t length) : source_(source)
{
    const std::uint64_t size = source_->GetSize();
    offset_ = offset = std::min(offset, size);
    const std::uint64_t left = std::min<std::uint64_t>(size - offset, UINT32_MAX);
    // A length of 0 stands for everything up to the end.
    if (length == 0 || length > left) length = std::uint32_t(left);

    std::uint32_t available = 0;
    const std::uint8_t* bytes = source_->GetDirectBuffer(available, offset);
    if (!bytes && length != 0) {
        const auto copy = CreateMemoryStream();
        // The bytes must never move to a file.
        copy->SetMemoryLimit(UINT32_MAX);
        source_->Seek(offset);
        CopyStreamRange(*source_, *copy, length);
        // The view made below points into the copy, so source_ must hold on to it.
        source_ = copy;
        offset_ = 0;
        bytes = source_->GetDirectBuffer(available, 0);
    }
    data_ = CFontData(bytes, bytes ? std::min(length, available) : 0);
}

ISmartPtr<IFontFile> CFontFile::Create(const StreamPtr& source, const FaceChoice& face)
{
    if (!source) return nullptr;
    TrueTypeOptions options;
    options.face = face;
    if (auto font = MakeRef<CTrueTypeFont>(source, options); font->IsValid()) return font;
    if (auto font = MakeRef<CType1Font>(source); font->IsValid()) return font;
    if (auto font = MakeRef<CCFFFont>(source); font->IsValid()) return font;
    return nullptr;
}

void CFontFile::WriteProgram(IStream& target) const
{
    target.Write(data_.GetData(), std::uint32_t(data_.GetSize()));
}

std::string CFontFile::GetDigest() const
{
    // The prefix is needed because the member hides the function of the same name.
    std::call_once(has_digest_, [&] { digest_ = QV::GetDigest(data_.GetBytes()); });
    return digest_;
}

std::uint16_t CFontFile::FindNamedText(std::u16string_view text) const
{
    std::call_once(has_texts_, [&] {
        // The set sorts the names, so the shorter one comes first and try_emplace keeps it.
        std::set<std::string> names;
        GetGlyphNames(names);
        // Of "a" and "a.small" the first one.
        for (const std::string& name : names)
            texts_.try_emplace(FontTables::GetGlyphNameText(name), FindGlyph(0, name, 0));
        // Names without a text share the empty one, which must not lead to a glyph.
        texts_.insert_or_assign({}, std::uint16_t(0));
    });
    const auto found = texts_.find(text);
    return found == texts_.end() ? std::uint16_t(0) : found->second;
}

std::u16string CFontFile::MakeNameSuffix()
{
    static std::atomic<std::uint32_t> last{0};
    // Eight digits hold any 32-bit number in hexadecimal.
    char digits[8];
    const auto result = std::to_chars(digits, digits + sizeof digits, ++last, 16);
    return std::u16string(digits, result.ptr);
}

} // namespace QV
