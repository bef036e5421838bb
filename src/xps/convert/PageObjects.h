// The objects of a page, and their way back into its markup.
#pragma once

#include "content/RCHolder.h"
#include "xps/pages/Page.h"

namespace QV::XPS {

/// Lives as long as somebody holds the objects. While they are edited the page is drawn from them; markup is made when
/// somebody needs it.
class CPageObjects final : public Content::CRCProvider {
public:
    static ISmartPtr<Content::CRichContent> Create(CPage& page);
    ~CPageObjects() override { Leave(); }
    CPageObjects(CRCHolder& holder, const ISmartPtr<Content::CRichContent>& content, CPage& page)
        : CRCProvider(holder, content, {}),
          page_(&page)
    {}

    /// Also in what the objects show.
    bool HasPendingEdits() const;
    /// The page is gone. Whoever still holds the objects sees them as they were.
    void Leave();

    // CRCProvider

    void SaveContent() override;
    std::uint32_t GetProviderKind() const override { return Content::ProviderKind::XPSContent; }
    qv_rect GetBounds() const override { return page_ ? page_->GetArea() : qv_rect(); }
    bool Resize(double, double, double, double) override { return false; }
    void ConvertContent(Content::IRichContentEx& content) override;
    void Detach() noexcept override;
    std::int32_t GetPageIndex() const override;

private:
    CPage* page_;
    bool is_saving_ = false;
};

} // namespace QV::XPS
