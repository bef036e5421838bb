// The pages that the layout of a text has made, with all that leads from one to another.
#pragma once

#include "content/RCHolder.h"
#include "content/documents/ConvertedPages.h"
#include "platform/documents/ConversionBudget.h"
#include "platform/documents/SimpleDocument.h"

namespace QV {

/// Whoever lays out a web page, a book or an office document fills one of these page by page, then resolves the links.
/// The document that owns it passes the questions of its pages on to it.
class CRCDocProvider final : public CRefCounter<ISimpleDocument, IConvertedPages> {
public:
    explicit CRCDocProvider(IRCDocExtension& owner) : owner_(owner) {}

    // IBaseDocument. It has no events and can't be reset (code 0x4008): its owner does.

    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override;
    ISmartPtr<ISearchProvider> CreateSearchProvider() override;
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override;
    IDocEvents* GetEventSink() const override { ThrowError(Error::InvalidUse); }
    void SetEventSink(IDocEvents*) override { ThrowError(Error::InvalidUse); }
    void Reset() override { ThrowError(Error::InvalidUse); }

    // ISimpleDocument

    std::uint32_t GetPageCount() const override { return std::uint32_t(pages_.size()); }
    ISmartPtr<IOutlineItem> GetOutlineRoot() const override { return outline_; }
    ISmartPtr<IOutlineItem> FindOutlineItem(std::uint32_t page) const override;
    void ResolveLinks() override;
    ISmartPtr<Graphics::IBitmapData> RenderPages(const CColorValue& background, std::uint32_t resolution,
                                                 std::uint32_t first, std::uint32_t last) override;
    std::u16string GetText(std::uint32_t first, std::uint32_t last) override;
    void RemovePage(std::uint32_t index) override;

    // IConvertedPages

    std::uint32_t GetUnitsPerInch() const override { return 72; }
    void WritePage(std::uint32_t index, PDF::IPageEx& page) override;
    void FinishFonts(const std::vector<ISmartPtr<PDF::IPageEx>>& pages, bool embeds_known,
                     bool embeds_unknown) override;
    const Links& GetPageLinks(std::uint32_t page) const override { return GetPage(page).links; }
    const std::u16string& GetPageLabelText(std::uint32_t page) const override { return GetPage(page).label; }
    CRCOutline& GetOutline() override { return *outline_; }
    Properties& GetProperties() override { return properties_; }

    // For layouts

    /// `complex_text`: letters may join or change places.
    ISmartPtr<Content::CRichContent> AddPage(double width, double height, bool complex_text);
    using DrawContent = std::function<void(Content::CRichContent&)>;
    /// A page that is drawn once somebody looks at it, for documents of thousands of pages. `draw` may be called
    /// several times, also long after the layout: when the page is only written, nobody keeps what was drawn.
    void AddPage(double width, double height, bool complex_text, DrawContent draw);
    /// The first place of a name counts. Names are those of a file, or a file and an anchor: "file#anchor".
    void AddBookmark(std::u16string_view name, std::uint32_t page, const qv_point& point);
    /// Before something is added that uses names of its own, such as a second book: what is there leads where it leads
    /// now, and its names may come again.
    void CloseNames();
    /// On the last page; code 0x4008 without one.
    void AddExternalLink(const qv_rect& rect, std::u16string_view target);
    /// On any page; code 0x4003 for one that isn't there.
    void AddExternalLink(std::uint32_t page, const qv_rect& rect, std::u16string_view target);
    /// For links that leave the layout with other names than their targets have, on the pages from `first_page` on.
    /// `change` gets each target, and changes it or leaves it.
    void ChangeLinks(std::uint32_t first_page, const std::function<void(std::u16string& target)>& change);
    /// For links that name a position in their file: anchors in the order of the file.
    void AddAnchorPosition(std::u16string_view file, std::uint32_t position, std::u16string_view anchor);
    /// Links call the file by this name.
    void SetFileAlias(std::u16string_view name, std::u16string_view file);
    /// See `CRCHolder::CreateItem`.
    ISmartPtr<Content::CRichContent> CreateHolderItem(const ISmartPtr<PDF::CDoc>& document, PDF::IXOFormEx& form)
    {
        return holder_.CreateItem(document, form, 0);
    }
    /// Drawings that are imported into it take from the budget below.
    PDF::CDoc& GetHolderDocument();
    /// Of all that these pages are made of.
    SConversionBudget& GetBudget() const { return *budget_; }
    /// Pictures and the like by their address, so that all pages share them.
    std::map<std::u16string, ISmartPtr<IRefObject>, std::less<>>& GetResourceCache() { return resources_; }

    // For those who show or convert the pages. Code 0x4003 for one that isn't there.

    ISmartPtr<Content::CRichContent> GetPageContent(std::uint32_t page) const;
    /// For its size and place alone: what is on the page may be missing.
    Content::CRichContent& GetPageFrame(std::uint32_t page) const { return *GetPage(page).content; }
    /// The page's number when it has no label.
    std::u16string GetPageLabel(std::uint32_t page) const;
    void SetPageLabel(std::uint32_t page, std::u16string_view label);
    ISmartPtr<Graphics::IBitmapDataEx> RenderPage(std::uint32_t page, const CColorValue& background, double scale);

private:
    struct Page {
        mutable ISmartPtr<Content::CRichContent> content;
        /// Empty for a page that has been drawn.
        mutable DrawContent draw{};
        Links links{};
        std::u16string label{};
    };
    struct Anchor {
        std::uint32_t position;
        std::u16string name;
    };
    using Bookmarks = std::map<std::u16string, SBookmark, std::less<>>;

    const Page& GetPage(std::uint32_t index) const;
    ISmartPtr<Content::CRichContent> DrawPage(const Page& page) const;
    /// Answers how many there are.
    std::uint32_t CheckRange(std::uint32_t first, std::uint32_t last) const;
    /// Null for what is elsewhere.
    const Bookmarks::value_type* FindTarget(std::u16string_view target) const;
    std::u16string FindAnchor(std::u16string_view file, std::u16string_view position) const;

    IRCDocExtension& owner_;
    const ConversionBudgetPtr budget_ = std::make_shared<SConversionBudget>();
    /// Outlives the pages.
    mutable CRCHolder holder_;
    std::vector<Page> pages_;
    Bookmarks bookmarks_;
    /// Names on the pages before it may come again.
    std::uint32_t first_named_page_ = 0;
    std::map<std::u16string, std::vector<Anchor>, std::less<>> anchors_;
    std::map<std::u16string, std::u16string, std::less<>> aliases_;
    Properties properties_;
    std::map<std::u16string, ISmartPtr<IRefObject>, std::less<>> resources_;
    ISmartPtr<CRCOutline> outline_ = MakeRef<CRCOutline>(u"");
};

} // namespace QV
