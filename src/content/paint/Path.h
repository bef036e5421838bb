// The outline of an object, as compact as pages with a hundred thousand of them need it.
#pragma once

#include "content/RichContent.h"
#include "platform/graphics/PathDrawer.h"
#include "platform/graphics/PathSaver.h"

namespace QV::Content {

/// Figures and segments follow each other in two arrays, which whoever reads goes through with `Walk`. Several objects
/// may share a path: who changes it for one of them makes a copy.
class CPath final : public IPath {
public:
    struct FigureStart {
        qv_point point;
        bool is_closed = false;
        bool is_filled = true;
    };

    explicit CPath(CRichContent& content) : content_(content) {}
    static CPath& Create(CRichContent& content) { return *content.GetHeap().New<CPath>(content); }
    /// Code 0x4008 for a path of another content.
    static CPath* FromInterface(IPath* path, const CRichContent& content);
    CRichContent& GetRootContent() const { return content_; }

    // IPath

    IRichContent& GetOwner() const override { return content_; }
    std::uint32_t GetFigureCount() const override { return figure_count_; }
    ISmartPtr<IFigure> GetFigure(std::uint32_t index) override;
    ISmartPtr<IFigure> InsertFigure(std::uint32_t index) override;
    void RemoveFigure(std::uint32_t index) override;
    void Clear() override;
    bool IsNonZero() const override { return is_non_zero_; }
    void SetNonZero(bool non_zero) override;
    void AddLine(const qv_point& from, const qv_point& to) override;
    void AddRectangle(const qv_rect& rect, bool stroked, bool filled) override;
    void AddEllipse(const qv_rect& rect, bool stroked, bool filled) override;
    void AddUnderline(IRichText& text, std::uint32_t first, std::uint32_t end) override;
    void AddStrikeout(IRichText& text, std::uint32_t first, std::uint32_t end) override;
    ISmartPtr<IPathBuilder> CreateBuilder() override;
    qv_rect GetBounds() const override;
    void Transform(const qv_matrix& matrix) override;

    // For readers and writers: nothing here marks the content as modified.

    bool IsEmpty() const { return figure_count_ == 0; }
    /// Room for exactly so many figures and segments together, and their coordinates.
    void Reserve(std::uint32_t pieces, std::uint32_t coordinates);
    void BeginFigure(const FigureStart& start);
    void AddSegment(const SSegment& segment);
    /// Of the last figure.
    void CloseFigure();
    /// `on_figure (FigureStart)` and, for each of its segments, `on_segment (SSegment)`.
    template<class OnFigure, class OnSegment>
    void Walk(OnFigure on_figure, OnSegment on_segment) const
    {
        const float* number = numbers_.begin();
        for (const std::uint8_t code : codes_) {
            if (code & FigureBit)
                on_figure(ReadFigure(code, number));
            else
                on_segment(ReadSegment(code, number));
        }
    }
    /// Arcs and quadratic curves arrive as they are where the receiver knows them, else as Bézier curves.
    void Draw(Graphics::IPathDrawer& drawer) const;
    void Draw(Graphics::IPathSaver& saver) const;
    /// What a pen draws of it: figures without areas, which break off at each gap.
    void DrawLines(Graphics::IPathDrawer& drawer) const;
    bool HasGaps() const;
    /// Any that are filled, or any that aren't.
    bool HasFigures(bool filled) const;
    /// In another content a copy, the same one for all who share this path.
    CPath& CloneTo(CRichContent& target);
    /// One of its own, also in the same content.
    CPath& CopyTo(CRichContent& target) const;
    /// A straight line and nothing else.
    bool IsSingleLine(qv_point& from, qv_point& to) const;
    /// An object has this outline: edits change its bounds.
    void SetShown(bool shown) { is_shown_ = shown; }

private:
    friend class CFigure;
    friend class CPathBuilder;
    // In a code: figures have the high bit, segments their kind below.
    static constexpr std::uint8_t FigureBit = 0x80, ClosedBit = 1, FilledBit = 2;
    static constexpr std::uint8_t KindMask = 7, StrokedBit = 8, LargeBit = 0x10, PositiveBit = 0x20;

    static FigureStart ReadFigure(std::uint8_t code, const float*& number);
    static SSegment ReadSegment(std::uint8_t code, const float*& number);
    static std::uint32_t CountNumbers(std::uint8_t code);
    template<class Receiver>
    void Replay(Receiver out) const;
    void AddNumbers(std::initializer_list<double> numbers);
    void MarkModified();
    /// Everything anew, from what `change` makes of the figures.
    struct Figure {
        FigureStart start;
        std::vector<SSegment> segments;
    };
    std::vector<Figure> ReadFigures() const;
    void WriteFigures(const std::vector<Figure>& figures);

    CRichContent& content_;
    OS::CHeapVector<std::uint8_t> codes_;
    OS::CHeapVector<float> numbers_;
    std::uint32_t figure_count_ = 0;
    std::uint32_t edits_ = 0;
    bool is_non_zero_ = false;
    bool is_shown_ = false;
};

} // namespace QV::Content
