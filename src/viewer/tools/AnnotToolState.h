// What the tools for annotations have in common. They work on one page of a PDF document at a time.
#pragma once

#include "pdf/annots/Annots.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "viewer/ToolKinds.h"
#include "viewer/ToolState.h"
#include "viewer/canvas/Canvas.h"

#include <unordered_set>

namespace QV::Viewer {

/// Annotations count in the units of their page as the file has it, with y up. The view's matrices begin with the page
/// as it is shown at zoom 1, with y down.
struct ToolPage {
    ToolPage() = default;
    ToolPage(PDF::IDocumentEx& document, std::int32_t index);

    bool HasAnnot(const PDF::IAnnot& annotation) const;
    /// False after another load: then its objects can't be asked any more.
    bool IsAlive() const { return life && life->IsAlive(); }
    qv_point ToUser(const qv_point& shown) const { return shown.Transformed(display.GetInverse()); }

    ISmartPtr<PDF::IPageEx> page;
    ISmartPtr<CLifeMark> life;
    /// From the one to the other.
    qv_matrix display;
    /// What shows of the page.
    qv_rect box;
    /// The same as shown.
    qv_rect area;

private:
    /// Its annotations in one state of the document: tools ask about thousands in a row.
    mutable std::unordered_set<const PDF::IDictionary*> known_;
    mutable std::optional<std::uint64_t> known_change_;
};

/// While it lives, pages leave an annotation out: the tool draws it.
class DrawnByToolGuard {
public:
    explicit DrawnByToolGuard(const PDF::IAnnot& annotation);
    ~DrawnByToolGuard();
    DrawnByToolGuard(const DrawnByToolGuard&) = delete;
    DrawnByToolGuard& operator=(const DrawnByToolGuard&) = delete;

private:
    const PDF::CObjectHandle<PDF::IDictionary> annotation_;
};

template<class State>
class CAnnotToolState : public CToolState<State> {
public:
    using Base = CToolState<State>;
    using Base::Base;

    void SetController(IViewerDocController* controller) override
    {
        Base::SetController(controller);
        document_ = this->GetPDFDocument();
    }
    void SetPageIndex(std::int32_t page) override
    {
        if (!this->canvas_.HasPage(page)) ThrowError(Error::OutOfRange);
        if (page == this->page_ || !document_) return;
        OnPageChange();
        OpenPage(page);
    }
    void Reset() override
    {
        place_ = {};
        Base::Reset();
    }

protected:
    bool IsReady() const override { return document_; }
    /// What belongs to the old page is let go.
    virtual void OnPageChange() {}
    void OpenPage(std::int32_t page)
    {
        this->page_ = page;
        place_ = page < 0 ? ToolPage() : ToolPage(*document_, page);
    }
    /// From the page to the view.
    qv_matrix GetUserMatrix() const { return place_.display * this->GetViewMatrix(this->page_); }
    /// Pixels for a length of 1 on the page.
    double GetUserScale() const { return GetUserMatrix().GetMaxScale(); }
    /// Hosts hand annotations over; code 0x4008 for those that aren't on the tool's page.
    void CheckAnnot(const PDF::IAnnot& annotation) const
    {
        if (!document_ || this->page_ < 0 || !place_.HasAnnot(annotation)) ThrowError(Error::InvalidUse);
    }
    /// Annotations have come, gone or changed.
    void RefreshDocument()
    {
        if (const DocControllerPtr controller{this->controller_}) controller->Refresh(true, this);
        this->RedrawOverlay();
    }

    /// Null for documents of other kinds. It lives as long as the controller.
    PDF::IDocumentEx* document_ = nullptr;
    ToolPage place_;
};

} // namespace QV::Viewer
