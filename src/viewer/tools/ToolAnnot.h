// The tool that selects annotations.
#pragma once

#include "viewer/tools/AnnotToolState.h"

namespace QV::PDF {
class CAnnotInfo;
}

namespace QV::Viewer {

class CToolAnnot final : public CAnnotToolState<IToolAnnot> {
public:
    CToolAnnot(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller);

    void SetPageIndex(std::int32_t page) override;
    void Reset() override;
    std::uint32_t GetCursor(std::int32_t x, std::int32_t y) override { return tracker_.GetCursor(qv_point(x, y)); }

    ITrackerStyle& GetTracker() override { return tracker_; }
    bool GetMultiSelect() const override { return selects_several_; }
    void SetMultiSelect(bool on) override;
    std::uint32_t GetAnnotMask() const override { return mask_; }
    void SetAnnotMask(std::uint32_t mask) override;
    std::uint32_t GetSelectedCount() const override { return std::uint32_t(selection_.size()); }
    ISmartPtr<PDF::IAnnot> GetSelected(std::uint32_t index) const override { return Find(index).annotation; }
    Change GetSelectedChange(std::uint32_t index) const override { return Find(index).change; }
    std::int32_t GetPrimaryIndex() const override;
    void SelectAnnot(PDF::IAnnot& annotation) override;
    void DeselectAnnot(const PDF::IAnnot& annotation) override;
    qv_rect GetSelectionRect() const override;
    qv_matrix GetTransform() const override;

private:
    using AnnotPtr = ISmartPtr<PDF::IAnnot>;
    struct Selected {
        AnnotPtr annotation;
        Change change = Change::None;
    };
    /// The last one is the primary one.
    using Selection = std::vector<Selected>;

    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;

    const Selected& Find(std::uint32_t index) const;
    Selection::iterator Find(const PDF::IAnnot& annotation);
    void CheckNotTelling() const;
    void MarkAll(Change change);
    /// Tells what is marked, and does it unless the host refuses. False when the host has gone elsewhere.
    bool TellChange(bool had_selection);
    bool DropMissing();

    qv_rect GetAnnotRect(const PDF::CAnnotInfo& info) const;
    bool IsAt(PDF::IDictionary& annotation, const qv_point& point) const;
    bool IsWithin(PDF::IDictionary& annotation, const qv_rect& frame) const;
    /// Of the page, the lowest one first; those that the tool takes and people see.
    std::vector<PDF::IDictionary*> GetAnnots() const;
    AnnotPtr FindAnnot(const qv_point& point) const;

    void Click(const qv_point& point, bool adds);
    void SelectFramed(bool adds);
    void ApplyDrag(bool moves);

    CTracker tracker_;
    bool selects_several_ = false;
    std::uint32_t mask_;
    Selection selection_;
    bool is_telling_ = false;
    /// Of the document, when the selection was compared with it.
    std::uint64_t document_change_ = 0;
    /// Where it was pressed, on the page as shown, and whether the pointer has left that place.
    qv_point press_;
    bool was_moved_ = false;
};

} // namespace QV::Viewer
