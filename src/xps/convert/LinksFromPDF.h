// What leads to places in a PDF document, on its way into an XPS document.
#pragma once

#include "pdf/content/PagesEx.h"
#include "xps/Document.h"
#include "xps/pages/OutlineEntries.h"

#include <map>
#include <set>
#include <unordered_map>

namespace QV::PDF {
class CDocProps;
class IArray;
class IObject;
} // namespace QV::PDF

namespace QV::XPS {

/// Works once all pages were copied. Links to other pages go, and bookmarks that lead to none that was copied.
class CLinksFromPDF {
public:
    /// The copies, by the numbers that their pages have in the source.
    using Pages = std::map<std::uint32_t, ISmartPtr<CPage>>;

    CLinksFromPDF(PDF::CDocProps& source, CDocument& target, const Pages& pages);
    /// `options`: `CombineFlag::Links` and `Outline`.
    void Copy(std::uint32_t options);

private:
    struct SCopiedPage {
        std::uint32_t source;
        CPage* page;
        /// In the target.
        std::uint32_t index;
    };
    struct SPlace {
        std::u16string name;
        std::uint32_t page;
        qv_point point;
    };
    /// One of the two, or nothing.
    struct STarget {
        std::u16string uri, name;
        explicit operator bool() const { return !uri.empty() || !name.empty(); }
    };
    struct SLink {
        const SCopiedPage* page;
        qv_rect area;
        STarget target;
    };
    struct SBookmark {
        std::int32_t level;
        std::u16string title;
        STarget target;
        bool had_target;
    };

    void ReadLinks(const SCopiedPage& page);
    void ReadOutline();
    /// Of a link or a bookmark.
    STarget ReadTarget(PDF::IDictionary& owner);
    std::u16string MakeUri(const PDF::IDictionary& action) const;
    /// The name of a place in the target; empty when its page wasn't copied.
    std::u16string NamePlace(PDF::IObject* destination);
    std::u16string MakeFreeName(std::u16string_view text);
    qv_point GetPoint(PDF::IArray& destination, std::uint32_t source) const;
    void WriteLinks();
    void WriteOutline();

    PDF::CDocProps& source_;
    PDF::IDictionary& catalog_;
    CDocument& target_;
    /// By the page in the source, in its order.
    std::vector<SCopiedPage> pages_;
    std::unordered_map<const PDF::IObject*, const SCopiedPage*> pages_by_object_;
    /// What names of the source became.
    std::map<std::u16string, std::u16string, std::less<>> names_;
    std::set<std::u16string, std::less<>> taken_names_;
    std::uint32_t next_number_ = 0;
    std::vector<SPlace> places_;
    std::vector<SLink> links_;
    std::vector<SBookmark> bookmarks_;
};

} // namespace QV::XPS
