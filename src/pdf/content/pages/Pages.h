// The page tree of a document, as a list.
#pragma once

#include "pdf/content/Page.h"
#include "pdf/content/XPSPages.h"

namespace QV::PDF {

/// Bound to the root node. Making it walks the tree once and mends what is wrong there, quietly: the document does not
/// count as changed by being looked at.
class CPages final : public CDocObjectT<IPagesEx>, public IXPSPages {
public:
    static ISmartPtr<CPages> FromObject(IDictionary* root);
    explicit CPages(IDictionary* root);

    std::uint32_t GetKind() const override { return 0x1001; }
    std::uint32_t GetCount() const override { return std::uint32_t(pages_.size()); }
    ISmartPtr<IPageEx> GetPage(std::uint32_t index) override;

    std::int32_t GetPageIndex(const IPageEx& page) const override { return FindPage(page.GetDictionary()); }
    std::int32_t FindPage(const IDictionary& page) const override;
    void Compact(std::uint32_t flags) override;

    ISmartPtr<IPageEx> InsertPage(std::uint32_t index) override;
    ISmartPtr<IPageEx> InsertPageCopy(IPageEx& source, std::uint32_t index) override;
    ISmartPtr<IPageEx> InsertXPSPage(XPS::IPageEx& source, std::uint32_t index) override;
    void MovePage(std::uint32_t from, std::uint32_t to) override;
    void RemovePage(std::uint32_t index) override;

    const std::vector<IDictionary*>& GetPageList() const override
    {
        GetObject();
        return pages_;
    }
    void InsertPageDictionary(IDictionary& page, std::uint32_t index) override;
    std::vector<IDictionary*> InsertPages(std::uint32_t index, std::uint32_t count,
                                          ICombineProgress* progress) override;
    void SetRecentPageLimit(std::uint32_t compact_flags, std::uint32_t limit) override;
    void TouchPage(IDictionary& page) override;
    const std::vector<IDictionary*>& GetRecentPages() const override { return recent_; }
    ISmartPtr<IImages> GetImages(bool with_forms, bool annotations) override;
    ISmartPtr<Graphics::IBitmapData> RenderPages(const BackgroundColor& background, std::int32_t rotation,
                                                 std::uint32_t flags, std::uint32_t annotation_mask,
                                                 std::uint32_t first, std::uint32_t last) override;

    // Of the tree as it was found.

    /// It named pages or nodes that aren't there, in whose places blank pages stand.
    bool HadGaps() const { return had_gaps_; }
    bool CountedMore() const { return counted_more_; }

    /// For undo: records nothing.
    void ReplayChange(IDictionary& page, std::uint32_t index, bool inserts);

private:
    /// The first change of a document is told before a page is taken: hosts may answer with changes of their own. False
    /// when the page is gone then, else its place.
    bool BeginMove(IDictionary& page, std::uint32_t& index);
    bool AnnounceRemoval(IDictionary& page, std::uint32_t& index);
    /// Leaves the labels where they are.
    void InsertUnlabelled(IDictionary& page, std::uint32_t index);
    void PutIntoTree(IDictionary& page, std::uint32_t index);
    void TakeFromTree(std::uint32_t index);
    void TakePage(IDictionary& page, std::uint32_t index);
    void PrepareRoot();
    void CollectPages(IDictionary* root);
    void ForgetPlaces();
    void ChangeCounts(IDictionary* node, int difference);
    void CheckIndex(std::uint32_t index, std::size_t end) const;
    void FireEvent(std::uint32_t code, IDictionary& page);
    void CompactOldest();

    std::vector<IDictionary*> pages_;
    bool had_gaps_ = false;
    bool counted_more_ = false;
    /// For those who ask again and again while the pages stay where they are.
    mutable std::unordered_map<const IDictionary*, std::uint32_t> places_;
    mutable std::uint32_t searches_ = 0;
    std::vector<IDictionary*> recent_;
    std::uint32_t recent_limit_ = 10;
    /// Pictures have a limit of their own.
    std::uint32_t recent_flags_ = CompactFlag::Content | CompactFlag::Forms | CompactFlag::Fonts;
};

/// For a page that comes from another place: what it went without there, it must not take from the nodes above it now.
void KeepFromInheriting(IDictionary& page);

/// An empty page that is upright whatever its neighbours are.
ISmartPtr<IPageEx> InsertPageOfSize(IPagesEx& pages, std::uint32_t index, const qv_size& size);

} // namespace QV::PDF
