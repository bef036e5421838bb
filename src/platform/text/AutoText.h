// Texts such as headers and stamps that name a page number or the document's title, and get it when they are drawn.
#pragma once

#include "platform/text/TextAlignment.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace QV::Content {

/// The characters that stand for something.
namespace AutoTextMark {
constexpr char16_t PageNumber = 0xE001;
constexpr char16_t PageLabel = 0xE002;
constexpr char16_t PageCount = 0xE003;
constexpr char16_t Title = 0xE004;
constexpr char16_t Subject = 0xE005;
constexpr char16_t Author = 0xE006;
// Of a page of another document that is shown on a sheet.
constexpr char16_t PlaceNumber = 0xE00A;
constexpr char16_t PlaceCount = 0xE00B;
constexpr char16_t SourcePageNumber = 0xE00C;
constexpr char16_t SourcePageCount = 0xE00D;
/// All others up to here are no marks yet, and show as "?".
constexpr char16_t Last = 0xEFFF;
} // namespace AutoTextMark

/// A text with marks in it, on one page.
class IAutoTextMacro {
public:
    static constexpr std::uint32_t NoPage = 0xFFFFFFFF;
    virtual std::uint32_t GetPageIndex() const = 0;
    virtual std::u16string GetPattern() const = 0;
    virtual void SetResult(std::u16string_view text) = 0;

protected:
    ~IAutoTextMacro() = default;
};

/// Knows what the marks stand for: a document.
class IAutoText {
public:
    /// Gives the pattern its text. False when it has no marks, which changes nothing, or an unknown one.
    virtual bool ExpandAutoText(IAutoTextMacro& pattern) = 0;

protected:
    ~IAutoText() = default;
};

/// What the pattern says on one page, or on none; nothing when the source can't tell.
std::optional<std::u16string> ExpandAutoText(IAutoText& source, std::u16string_view pattern,
                                             std::uint32_t page = IAutoTextMacro::NoPage);

/// A text with marks whose owner shows it, again and again, as what it stands for.
class IAutoTextPattern {
public:
    virtual std::u16string GetPattern() const = 0;
    virtual void SetPattern(std::u16string_view pattern) = 0;
    virtual TextAlignment GetAlign() const = 0;
    virtual void SetAlign(TextAlignment alignment) = 0;

protected:
    ~IAutoTextPattern() = default;
};

} // namespace QV::Content
