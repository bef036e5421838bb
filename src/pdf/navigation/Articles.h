// Articles: texts that go on from page to page, in one place of each. Viewers lead readers from place to place.
#pragma once

#include "base/DateTime.h"
#include "base/Geometry.h"
#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IArticle;
class IDictionary;
class IPageEx;

/// One such place, which the file calls a bead.
class IArticlePage : public IRefObject {
public:
    /// Null when the file doesn't say.
    virtual ISmartPtr<IPageEx> GetPage() const = 0;
    virtual ISmartPtr<IArticle> GetArticle() const = 0;
    virtual qv_rect GetRect() const = 0;
    virtual void SetRect(const qv_rect& rect) = 0;
};

/// What an article says of itself, such as its "Title".
class IArticleProperties {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4007 beyond the last one.
    virtual std::u16string GetKey(std::uint32_t index) const = 0;
    virtual std::optional<std::u16string> GetText(std::u16string_view key) const = 0;
    /// Nothing removes the entry.
    virtual void SetText(std::u16string_view key, std::optional<std::u16string_view> value) = 0;
    virtual std::optional<qv_datetime> GetCreationDate() const = 0;
    virtual std::optional<qv_datetime> GetModDate() const = 0;

protected:
    ~IArticleProperties() = default;
};

/// Its beads in the order of reading. Code 0x4003 for a position that isn't there.
class IArticle : public IRefObject {
public:
    /// Lives as long as the article.
    virtual IArticleProperties& GetProperties() = 0;
    virtual std::uint32_t GetBeadCount() = 0;
    virtual ISmartPtr<IArticlePage> GetBead(std::uint32_t position) = 0;
    ISmartPtr<IArticlePage> AppendBead(const IPageEx& page) { return InsertBead(page, GetBeadCount()); }
    /// Has no place on the page until it gets a rectangle. Code 0x4007 for a page of another document.
    virtual ISmartPtr<IArticlePage> InsertBead(const IPageEx& page, std::uint32_t position) = 0;
    /// In front of the one that is at `to` now.
    virtual void MoveBead(std::uint32_t from, std::uint32_t to) = 0;
    virtual void RemoveBead(std::uint32_t position) = 0;
    /// -1 for a bead of another article, and for what is none.
    virtual std::int32_t IndexOfBead(const IRefObject& bead) = 0;
};

/// Code 0x4003 for an index that isn't there.
class IArticles : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Null for an entry that is no article.
    virtual ISmartPtr<IArticle> GetThread(std::uint32_t index) const = 0;
    virtual ISmartPtr<IArticle> AddThread(std::optional<std::u16string_view> title) = 0;
    /// Its pages still know the beads.
    virtual void RemoveThread(std::uint32_t index) = 0;
};

// For the library

ISmartPtr<IArticlePage> GetBead(IDictionary* bead);
ISmartPtr<IArticle> GetArticle(IDictionary* thread);
/// The article that a bead belongs to; null for null, and for one that belongs to none.
IDictionary* FindThread(IDictionary* bead);

} // namespace QV::PDF
