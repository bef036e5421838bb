// A painted path.
#pragma once

#include "content/objects/RichCollection.h"
#include "content/paint/Brushes.h"
#include "content/paint/Path.h"
#include "content/paint/Pen.h"

namespace QV::Content {

/// Without a fill brush it is not filled; without a stroke brush or a pen it has no line.
class CRichVector final : public CRichObject<IRichVector> {
public:
    static constexpr ObjectType Type = ObjectType::Vector;
    struct Paint {
        CPath* path = nullptr;
        CBaseBrush* fill = nullptr;
        CBaseBrush* stroke = nullptr;
        CRichPen* pen = nullptr;

        Paint CloneTo(CRichContent& target) const;
        void AddInner(InnerContents& inner) const;
    };

    explicit CRichVector(CRichCollection& owner);

    IPath* GetPath() const override;
    void SetPath(IPath& path) override;
    IPen* GetPen() const override { return paint_.pen; }
    void SetPen(IPen* pen) override;
    IBrush* GetStrokeBrush() const override { return CBaseBrush::ToInterface(paint_.stroke); }
    void SetStrokeBrush(IBrush* brush) override;
    IBrush* GetFillBrush() const override { return CBaseBrush::ToInterface(paint_.fill); }
    void SetFillBrush(IBrush* brush) override;

    ObjectType GetObjectType() const override { return Type; }
    const Paint& GetPaint() const { return paint_; }
    /// Records nothing: for objects that are being made, and for shapes.
    void SetPaint(const Paint& paint);

    qv_rect GetOwnBounds() override;
    void AddInner(InnerContents& inner, bool) override { paint_.AddInner(inner); }
    void MovePaint(const qv_matrix& movement) override;
    CBaseObject& Clone(CRichCollection& owner) override;

private:
    Paint paint_;
};

} // namespace QV::Content
