// How the pages of a document are numbered: ranges, each with a style and a prefix of its own.
#pragma once

#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

enum class PageLabelStyle : std::uint32_t {
    /// Only the prefix.
    None = 0,
    Decimal = 1,
    UpperRoman = 2,
    LowerRoman = 3,
    /// A to Z, then AA to ZZ.
    UpperLetters = 4,
    LowerLetters = 5
};

/// One range.
class IPageLabels : public IRefObject {
public:
    /// The number of its first page.
    virtual std::int32_t GetStart() const = 0;
    virtual void SetStart(std::int32_t number) = 0;
    virtual PageLabelStyle GetStyle() const = 0;
    virtual void SetStyle(PageLabelStyle style) = 0;
    virtual std::optional<std::u16string> GetPrefix() const = 0;
    /// An empty text removes it.
    virtual void SetPrefix(std::u16string_view text) = 0;
};

/// A range ends where the next one begins. They follow the pages when some are inserted or removed.
class ILabelsTreeEx : public IRefObject {
public:
    /// The first page of the range that a page belongs to; nothing for pages in front of all ranges.
    virtual std::optional<std::uint32_t> GetRangeStart(std::uint32_t page) const = 0;
    virtual ISmartPtr<IPageLabels> GetLabel(std::uint32_t page) const = 0;
    /// Begins at the page and counts 1, 2, 3, also where another one began.
    virtual ISmartPtr<IPageLabels> AddRange(std::uint32_t page) = 0;
    /// The range behind `previous`, or the first one; null at the end.
    virtual ISmartPtr<IPageLabels> GetNextRange(const IPageLabels* previous) const = 0;
    /// Its pages join the range in front of it.
    virtual void RemoveRange(const IPageLabels& range) = 0;
};

} // namespace QV::PDF
