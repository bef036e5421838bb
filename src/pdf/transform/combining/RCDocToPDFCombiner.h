// Makes PDF pages of the pages of a converted document.
#pragma once

#include "content/documents/ConvertedPages.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/transform/combining/ConvertFlags.h"

#include <set>

namespace QV::PDF {

class IDest;

class CRCDocToPDFCombiner final : public CSinglePageCombiner {
public:
    /// `owner` keeps the pages.
    CRCDocToPDFCombiner(const ISmartPtr<IBaseDocument>& owner, IConvertedPages& source, IDocumentEx& target,
                        std::uint32_t flags);

    void CopyPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) override;
    /// Once; after that it does nothing.
    void Finish() override;

private:
    std::uint32_t GetSourceCount() override { return source_->GetPageCount(); }
    void CopyLabel(std::uint32_t source_index, std::uint32_t target_index);
    void FinishFonts();
    /// From the page as it is shown to the one in the file.
    qv_matrix GetPageMatrix(const IPageEx& page) const;
    void CopyLinks(std::uint32_t source_index, IPageEx& page);
    std::set<const CRCOutline*> ListKeptBookmarks() const;
    void CopyOutline();
    void CopyProperties();
    /// Gives a link or bookmark its place, on a page that was copied.
    template<class Item>
    void SetPlace(Item& item, const Viewer::CHotSpotLocalLink& link);
    void FillPlace(IDest& place, const Viewer::CHotSpotLocalLink& link);

    ISmartPtr<IBaseDocument> owner_;
    ISmartPtr<IConvertedPages> source_;
    IDocumentEx& target_;
    std::uint32_t flags_;
    /// By the number in the source.
    std::map<std::uint32_t, ISmartPtr<IPageEx>> pages_;
    /// What the target calls the places that have names in the source.
    std::map<std::tuple<std::u16string, std::uint32_t, double, double>, std::u16string> names_;
    bool has_label_ = false;
    bool is_finished_ = false;
};

} // namespace QV::PDF
