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

    const std::vector<IDictionary*>& GetPageList() const override { return pages_; }

private:
    void PrepareRoot();
    void CollectPages(IDictionary* root);

    std::vector<IDictionary*> pages_;
};

} // namespace QV::PDF
