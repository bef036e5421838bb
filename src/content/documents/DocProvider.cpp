#include "content/documents/DocProvider.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "content/documents/DocViewable.h"
#include "content/objects/PageText.h"
#include "graphics/contexts/BitmapContext.h"
#include "graphics/printing/PrintProvider.h"
#include "pdf/core/Dom.h"
#include "pdf/core/document/ImportBudget.h"
#include "platform/documents/TextSearch.h"
#include "platform/graphics/FrameChain.h"
#include "platform/web/Uri.h"
#include "platform/web/UrlText.h"

namespace QV {

using Content::CRichContent;
using Viewer::CHotSpotExtLink;
using Viewer::CHotSpotLocalLink;

ISmartPtr<Viewer::IDocumentProvider> CRCDocProvider::CreateViewable()
{
    return MakeRef<CRCDocViewable>(owner_);
}

ISmartPtr<ISearchProvider> CRCDocProvider::CreateSearchProvider()
{
    return MakeRef<CSearchProvider>(CreateViewable());
}

ISmartPtr<IPrintProvider> CRCDocProvider::CreatePrintProvider(const SPrintTarget& target)
{
    return MakeRef<Print::CPrintProvider>(CreateViewable(), target);
}

const CRCDocProvider::Page& CRCDocProvider::GetPage(std::uint32_t index) const
{
    if (index >= pages_.size()) ThrowError(Error::OutOfRange);
    return pages_[index];
}

std::uint32_t CRCDocProvider::CheckRange(std::uint32_t first, std::uint32_t last) const
{
    if (first >= GetPageCount() || last < first) ThrowError(Error::OutOfRange);
    return std::min(last, GetPageCount() - 1) - first + 1;
}

PDF::CDoc& CRCDocProvider::GetHolderDocument()
{
    PDF::CDoc& document = holder_.GetDocument();
    PDF::CImportBudget::Attach(document.GetDOMService(), budget_);
    return document;
}

// Filling it.

ISmartPtr<CRichContent> CRCDocProvider::AddPage(double width, double height, bool complex_text)
{
    const std::uint32_t options = complex_text ? Content::ContentOption::ComplexText : 0;
    pages_.push_back({holder_.CreateRichContent(width, height, options)});
    return pages_.back().content;
}

void CRCDocProvider::AddPage(double width, double height, bool complex_text, DrawContent draw)
{
    AddPage(width, height, complex_text);
    pages_.back().draw = std::move(draw);
}

void CRCDocProvider::AddBookmark(std::u16string_view name, std::uint32_t page, const qv_point& point)
{
    const auto [known, is_new] = bookmarks_.emplace(name, SBookmark{page, point});
    if (!is_new && known->second.page < first_named_page_) known->second = {page, point};
}

void CRCDocProvider::CloseNames()
{
    // Of pages that the host didn't want any more.
    std::erase_if(bookmarks_, [this](const auto& bookmark) { return bookmark.second.page >= GetPageCount(); });
    ResolveLinks();
    first_named_page_ = GetPageCount();
}

void CRCDocProvider::AddExternalLink(const qv_rect& rect, std::u16string_view target)
{
    if (pages_.empty()) ThrowError(Error::InvalidUse);
    AddExternalLink(GetPageCount() - 1, rect, target);
}

void CRCDocProvider::AddExternalLink(std::uint32_t page, const qv_rect& rect, std::u16string_view target)
{
    if (page >= pages_.size()) ThrowError(Error::OutOfRange);
    pages_[page].links.push_back(MakeRef<CHotSpotExtLink>(target, rect));
}

void CRCDocProvider::ChangeLinks(std::uint32_t first_page, const std::function<void(std::u16string& target)>& change)
{
    for (std::size_t page = first_page; page < pages_.size(); ++page)
        for (ISmartPtr<Viewer::IHotSpot>& link : pages_[page].links) {
            const auto* outer = dynamic_cast<const CHotSpotExtLink*>(link.Get());
            if (!outer) continue;
            std::u16string target = outer->GetTarget();
            change(target);
            if (target != outer->GetTarget()) link = MakeRef<CHotSpotExtLink>(target, outer->GetRect());
        }
}

void CRCDocProvider::AddAnchorPosition(std::u16string_view file, std::uint32_t position, std::u16string_view anchor)
{
    anchors_[std::u16string(file)].push_back({position, std::u16string(anchor)});
}

void CRCDocProvider::SetFileAlias(std::u16string_view name, std::u16string_view file)
{
    aliases_.insert_or_assign(std::u16string(name), std::u16string(file));
}

// Links.

/// Books that count their bytes say "the first anchor from there on".
std::u16string CRCDocProvider::FindAnchor(std::u16string_view file, std::u16string_view position) const
{
    const auto found = anchors_.find(file);
    const auto number = ParseNumber<std::uint32_t>(ToUtf8(position));
    if (found == anchors_.end() || found->second.empty() || !number) return {};
    const auto reached = std::ranges::lower_bound(found->second, *number, {}, &Anchor::position);
    return reached == found->second.end() ? found->second.back().name : reached->name;
}

const CRCDocProvider::Bookmarks::value_type* CRCDocProvider::FindTarget(std::u16string_view target) const
{
    const auto find = [this](const std::u16string& name) {
        const auto found = bookmarks_.find(name);
        return found == bookmarks_.end() ? nullptr : &*found;
    };
    // Names of files may have a "#", too.
    auto alias = aliases_.find(target);
    if (alias != aliases_.end()) return find(alias->second);
    const std::size_t mark = target.rfind(u'#');
    if (mark == target.npos) return nullptr;
    const std::u16string anchor(target.substr(mark + 1));
    std::u16string file;
    if (mark > 0) {
        alias = aliases_.find(target.substr(0, mark));
        if (alias == aliases_.end()) return nullptr;
        file = alias->second;
    }
    const std::u16string prefix = file.empty() ? file : file + u'#';
    for (const std::u16string& name : {anchor, OS::UrlUnescape(anchor), FindAnchor(file, anchor)})
        if (const auto* found = name.empty() ? nullptr : find(prefix + name)) return found;
    return file.empty() ? nullptr : find(file);
}

void CRCDocProvider::ResolveLinks()
{
    for (Page& page : pages_)
        for (ISmartPtr<Viewer::IHotSpot>& link : page.links) {
            const auto* outer = dynamic_cast<const CHotSpotExtLink*>(link.Get());
            if (const auto* found = outer ? FindTarget(outer->GetTarget()) : nullptr)
                link = MakeRef<CHotSpotLocalLink>(found->second, found->first, outer->GetRect());
        }
    for (CRCOutline* item : ListItems(*outline_)) {
        if (!item->GetLink() || item->IsLocal()) continue;
        const std::u16string target = item->GetTarget();
        if (const auto* found = FindTarget(target))
            item->SetLocalLink(found->second, found->first);
        else if (!CUri(target).HasScheme())
            item->RemoveLink();
    }
    outline_->RemoveEmptyItems();
}

ISmartPtr<IOutlineItem> CRCDocProvider::FindOutlineItem(std::uint32_t page) const
{
    if (page >= GetPageCount()) ThrowError(Error::InvalidParam);
    CRCOutline* nearest = nullptr;
    for (CRCOutline* item : ListItems(*outline_)) {
        if (!item->IsLocal() || item->GetPageIndex() > page) continue;
        if (!nearest || item->GetPageIndex() > nearest->GetPageIndex()) nearest = item;
    }
    return ISmartPtr<IOutlineItem>(nearest);
}

void CRCDocProvider::RemovePage(std::uint32_t index)
{
    GetPage(index);
    pages_.erase(pages_.begin() + index);
    std::erase_if(bookmarks_, [index](const auto& bookmark) { return bookmark.second.page == index; });
    for (auto& [name, place] : bookmarks_)
        if (place.page > index) --place.page;
    if (first_named_page_ > index) --first_named_page_;
    /// True for a link that has lost its page.
    const auto move = [index](CHotSpotLocalLink* link) {
        if (!link || link->GetPlace().page < index) return false;
        if (link->GetPlace().page == index) return true;
        link->SetPage(link->GetPlace().page - 1);
        return false;
    };
    for (Page& page : pages_)
        std::erase_if(page.links, [&](const auto& link) { return move(dynamic_cast<CHotSpotLocalLink*>(link.Get())); });
    for (CRCOutline* item : ListItems(*outline_))
        if (move(item->GetLocalLink())) item->RemoveLink();
    outline_->RemoveEmptyItems();
}

// What pages say and show.

ISmartPtr<CRichContent> CRCDocProvider::DrawPage(const Page& page) const
{
    if (!page.draw) return page.content;
    const qv_rect box = page.content->GetBox();
    ISmartPtr<CRichContent> content = holder_.CreateRichContent(box.width, box.height, page.content->GetOptions());
    page.draw(*content);
    return content;
}

ISmartPtr<CRichContent> CRCDocProvider::GetPageContent(std::uint32_t index) const
{
    const Page& page = GetPage(index);
    page.content = DrawPage(page);
    page.draw = nullptr;
    return page.content;
}

std::u16string CRCDocProvider::GetPageLabel(std::uint32_t page) const
{
    const std::u16string& label = GetPage(page).label;
    return label.empty() ? FromUtf8(std::to_string(page + 1)) : label;
}

void CRCDocProvider::SetPageLabel(std::uint32_t page, std::u16string_view label)
{
    GetPage(page);
    pages_[page].label = label;
}

std::u16string CRCDocProvider::GetText(std::uint32_t first, std::uint32_t last)
{
    using namespace PDF::Content;
    constexpr std::uint32_t options = TextOption::Spaces | TextOption::Tabs | TextOption::Lines;
    std::u16string text;
    for (std::uint32_t count = CheckRange(first, last); count-- > 0; ++first) {
        if (!text.empty() && !text.ends_with(GetLineEnd(options))) text += GetLineEnd(options);
        text += Content::ReadPageText(*GetPageContent(first), options).text;
    }
    return text;
}

ISmartPtr<Graphics::IBitmapDataEx> CRCDocProvider::RenderPage(std::uint32_t page, const CColorValue& background,
                                                              double scale)
{
    const ISmartPtr<CRichContent> content = GetPageContent(page);
    const qv_matrix matrix = content->GetViewMatrix() * qv_matrix::Scaling(scale, scale);
    const qv_rect box = content->GetBox();
    qv_rect shown = box;
    shown.Transform(matrix);
    const auto to_pixels = [](double length) { return ClampTo<std::uint32_t>(std::floor(length + 0.5)); };
    const auto context =
        Graphics::CBitmapContext::Create(to_pixels(shown.width), to_pixels(shown.height), {96, 96}, false);
    context->Open();
    const CColorValue paper = Graphics::GetPageBackground(background);
    context->EraseBackground(paper, paper.GetFloats()[3], true);
    const qv_matrix place = matrix * qv_matrix::Translation(-shown.x, -shown.y);
    // A page that can't be drawn is no blank one.
    if (context->StartRendering(Graphics::CreateRichContentRenderer(*context, *content), &place, &box,
                                Graphics::RenderFlag::FailOnError))
        while (context->ContinueRendering(false)) {
        }
    context->Close();
    return context->CreateBitmapData(false);
}

ISmartPtr<Graphics::IBitmapData> CRCDocProvider::RenderPages(const CColorValue& background, std::uint32_t resolution,
                                                             std::uint32_t first, std::uint32_t last)
{
    constexpr double units_per_inch = 72;
    Graphics::CFrameChain pictures;
    for (std::uint32_t count = CheckRange(first, last); count-- > 0; ++first)
        pictures.Add(RenderPage(first, background, resolution / units_per_inch));
    return pictures.GetFirst();
}

} // namespace QV
