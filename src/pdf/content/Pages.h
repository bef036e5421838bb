// The page tree of a document, as a list.
#pragma once

#include "pdf/content/Page.h"

namespace QV::PDF {

/// Bound to the root node. Making it walks the tree once and mends what is wrong there, quietly: the document does not
/// count as changed by being looked at.
class CPages final : public CDocObjectT<IPagesEx> {
public:
    static ISmartPtr<CPages> FromObject(IDictionary* root);
    explicit CPages(IDictionary* root);

    std::uint32_t GetKind() const override { return 0x1001; }
    std::uint32_t GetCount() const override { return std::uint32_t(pages_.size()); }
    ISmartPtr<IPageEx> GetPage(std::uint32_t index) override;

    std::uint32_t GetPageIndex(const IPageEx& page) const override;
    ISmartPtr<IPageEx> InsertPage(std::uint32_t index) override;
    ISmartPtr<IPageEx> InsertPageCopy(IPageEx& source, std::uint32_t index) override;
    void MovePage(std::uint32_t from, std::uint32_t to) override;
    void RemovePage(std::uint32_t index) override;

    const std::vector<IDictionary*>& GetPageList() const override { return pages_; }

private:
    class CStep;

    void PrepareRoot();
    void CollectPages(IDictionary* root);

    void FireEvent(std::uint32_t code, IDictionary& page);
    // Recorded as one step each.
    void InsertDictionary(IDictionary& page, std::uint32_t index);
    IDictionary& RemoveDictionary(std::uint32_t index);
    void PutIn(IDictionary& page, std::uint32_t index);
    void TakeOut(std::uint32_t index);

    std::vector<IDictionary*> pages_;
};

} // namespace QV::PDF
