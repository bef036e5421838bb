// Lines between two points, with captions and dimensions.
#pragma once

#include "pdf/annots/shapes/LineEndings.h"
#include "pdf/annots/shapes/ShapeAnnots.h"

namespace QV::PDF {

class CLine final : public CFilledShape<ILine> {
public:
    explicit CLine(IDictionary* dictionary) : CFilledShape(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Line; }

    LineEnding GetStartEnding() const override { return GetLineEnding(GetObject(), 0); }
    void SetStartEnding(LineEnding ending) override { SetLineEndingEntry(GetObject(), ending, 0); }
    LineEnding GetEndEnding() const override { return GetLineEnding(GetObject(), 1); }
    void SetEndEnding(LineEnding ending) override { SetLineEndingEntry(GetObject(), ending, 1); }

    qv_point GetStartPoint() const override { return GetPoint(0); }
    void SetStartPoint(const qv_point& point) override { SetPoint(0, point); }
    qv_point GetEndPoint() const override { return GetPoint(1); }
    void SetEndPoint(const qv_point& point) override { SetPoint(1, point); }
    double GetLeaderLineLength() const override { return LeaderLength.Get(&GetObject()); }
    void SetLeaderLineLength(double length) override { LeaderLength.Set(GetObject(), length); }
    double GetLeaderLineExtension() const override { return LeaderExtension.Get(&GetObject()); }
    void SetLeaderLineExtension(double extension) override { LeaderExtension.Set(GetObject(), extension); }
    double GetLeaderLineOffset() const override { return std::fabs(LeaderOffset.Get(&GetObject())); }
    void SetLeaderLineOffset(double offset) override
    {
        if (offset != GetLeaderLineOffset()) LeaderOffset.Write(GetObject(), std::fabs(offset));
    }
    CaptionPosition GetCaptionPosition() const override;
    void SetCaptionPosition(CaptionPosition position) override;
    qv_point GetCaptionOffset() const override;
    void SetCaptionOffset(const qv_point& offset) override;
    std::optional<std::u16string> GetIntent() const override { return Intent.Get(&GetObject()); }
    void SetIntent(std::u16string_view intent) override
    {
        if (intent.empty()) ThrowError(Error::InvalidParam);
        Intent.Set(GetObject(), intent);
    }

private:
    static constexpr CNumberEntry LeaderLength{"LL"}, LeaderExtension{"LLE"}, LeaderOffset{"LLO"};
    static constexpr CFlagEntry HasCaption{"Cap"};
    static constexpr CNameEntry Intent{"IT"};

    qv_point GetPoint(std::uint32_t index) const;
    void SetPoint(std::uint32_t index, const qv_point& point);
    bool IsDimension() const;
    std::u16string GetCaption();
    struct SCaption {
        /// In the frame of the line; empty without a text.
        qv_rect place;
        /// The line has a gap for it.
        bool is_inline = false;
    };
    SCaption DrawCaption(CAppearanceBuilder& builder, const qv_point& start, double length);
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;
};

} // namespace QV::PDF
