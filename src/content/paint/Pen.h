// Pens and their dashes.
#pragma once

#include "content/Editing.h"
#include "pdf/content/operators/GraphicsState.h"

namespace QV::Content {

// Lengths of dashes and a phase, which pens refer to by pointer. It lives in the heap of its
// content and keeps a reference to it, so it must not be used after the content is gone.
class CDashStyle final : public IDashStyle {
public:
    // Everything that makes up the style, so that copying this value copies the style without its
    // owner.
    struct State {
        std::vector<float> dashes;
        float phase = 0;
    };

    explicit CDashStyle(CRichContent& content) : content_(content) {}
    static CDashStyle& Create(CRichContent& content) { return *content.GetHeap().New<CDashStyle>(content); }
    CRichContent& GetRootContent() const { return content_; }

    IRichContent& GetOwner() const override { return content_; }
    std::uint32_t GetCount() const override { return std::uint32_t(state_.dashes.size()); }
    double GetDash(std::uint32_t index) const override;
    void AddDash(double length) override;
    void Clear() override;
    double GetPhase() const override { return state_.phase; }
    void SetPhase(double phase) override;

    const State& GetState() const { return state_; }
    void SetState(const State& state);
    // Marks the content as modified but, unlike the same method of a pen, reports no edit of
    // outlines.
    void NotifyChanged() { content_.MarkModified(); }

private:
    CRichContent& content_;
    State state_;
};

// Widths and limits come in and go out as doubles but are kept as floats: a width of 0.1 reads
// back as about 0.100000001.
class CRichPen final : public IPen {
public:
    struct State {
        float width = 1;
        PenCap cap = PenCap::Flat;
        PenJoin join = PenJoin::Miter;
        float miter_limit = 10;
        // Null for a pen without a dash style. Copying the state copies only this pointer, so both
        // states then share one style; `CRichPen::CloneTo` has to replace it for another content.
        CDashStyle* dashes = nullptr;
    };

    // Sets the width without reporting a change, as opposed to `SetWidth`.
    CRichPen(CRichContent& content, double width) : content_(content) { state_.width = float(width); }
    static CRichPen& Create(CRichContent& content, double width)
    {
        return *content.GetHeap().New<CRichPen>(content, width);
    }
    /// Code 0x4008 for a pen of another content.
    static CRichPen* FromInterface(IPen* pen, const CRichContent& content);
    CRichContent& GetRootContent() const { return content_; }

    IRichContent& GetOwner() const override { return content_; }
    double GetWidth() const override { return state_.width; }
    void SetWidth(double width) override;
    PenCap GetLineCap() const override { return state_.cap; }
    void SetLineCap(PenCap cap) override;
    PenJoin GetLineJoin() const override { return state_.join; }
    void SetLineJoin(PenJoin join) override;
    double GetMiterLimit() const override { return state_.miter_limit; }
    void SetMiterLimit(double limit) override;
    IDashStyle* GetDashStyle() const override { return state_.dashes; }
    void SetDashStyle(IDashStyle& dashes) override;

    const State& GetState() const { return state_; }
    void SetState(const State& state);
    void NotifyChanged()
    {
        // A pen counts as part of the outline, so a change of any of its values is reported like
        // an edit of a shown path.
        content_.NoteOutlineEdit();
        content_.MarkModified();
    }
    /// In another content a copy, the same one for all who share this pen.
    CRichPen& CloneTo(CRichContent& target);

private:
    CRichContent& content_;
    State state_;
};

/// The pen as content has it.
PDF::Content::StrokeState MakeStrokeState(const CRichPen& pen);

} // namespace QV::Content
