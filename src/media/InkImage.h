// Drawings by hand, in memory.
#pragma once

#include "platform/graphics/Ink.h"

#include <vector>

namespace QV::ISF {

// A line through points, with its matrix, colour, width and flags. The setters pass through
// Change, which notes the modification. Points are stored untransformed; the matrix is applied by
// those who need the result, as UpdateBounds does.
class CInkStroke final : public CRefCounter<Graphics::IInkLineSegmentEx> {
public:
    std::uint32_t GetCount() const override { return std::uint32_t(points_.size()); }
    qv_point GetPoint(std::uint32_t index) const override { return points_[Check(index, GetCount())]; }
    void SetPoint(std::uint32_t index, const qv_point& point) override;
    void InsertPoint(std::uint32_t index, const qv_point& point) override;
    void RemovePoint(std::uint32_t index) override;

    qv_matrix GetTransform() const override { return transform_; }
    void SetTransform(const qv_matrix& transform) override { Change(transform_) = transform; }
    CColorValue GetColor() const override { return color_; }
    // Kept as RGBA whatever kind comes in, since the writer takes the floats as red, green, blue
    // and alpha.
    void SetColor(const CColorValue& color) override { Change(color_) = color.ToRGBA(); }
    double GetWidth() const override { return width_; }
    void SetWidth(double width) override;
    std::uint32_t GetFlags() const override { return flags_; }
    void SetFlags(std::uint32_t flags) override { Change(flags_) = flags; }

    // The writer keeps pointers to this vector while it packs, so the stroke must not change or go
    // away meanwhile.
    const std::vector<qv_point>& GetPoints() const { return points_; }
    void SetPoints(std::vector<qv_point> points) { Change(points_) = std::move(points); }
    bool IsModified() const { return is_modified_; }
    void ClearModified() { is_modified_ = false; }

private:
    // Marks before the assignment, so setting an equal value counts as a change too.
    template<class T>
    T& Change(T& member)
    {
        is_modified_ = true;
        return member;
    }

    std::vector<qv_point> points_;
    CColorValue color_{ColorKind::RGBA, {0, 0, 0, 1}};
    std::uint32_t flags_ = 0;
    double width_ = 8;
    qv_matrix transform_;
    bool is_modified_ = false;
};

// Holds the strokes in a list whose indexes shift on insertion and removal, and bounds that are
// set or recomputed on request, not when strokes change.
class CInkImage final : public CRefCounter<Graphics::IInkImageEx> {
public:
    // An inch has 25.4 mm, so a unit is 0.01 mm.
    static constexpr std::uint32_t UnitsPerInch = 2540;

    std::uint32_t GetUnitsPerInch() const override { return UnitsPerInch; }
    bool IsModified() const override;
    void SetModified(bool modified) override;
    bool GetBounds(qv_rect& bounds) const override;
    void SetBounds(const qv_rect& bounds) override;
    void UpdateBounds() override;
    ISmartPtr<Graphics::IInkLineSegmentEx> GetStroke(std::uint32_t index) override { return Find(index); }
    ISmartPtr<Graphics::IInkLineSegmentEx> CreateStroke(std::uint32_t index,
                                                        const Graphics::IInkLineSegmentEx* model) override;
    void WriteTo(ISequentialStream& target) override;

    std::uint32_t GetStrokeCount() const override { return std::uint32_t(strokes_.size()); }
    // The reference does not keep the stroke alive: after RemoveStroke it is good only while
    // somebody else holds the stroke.
    Graphics::IPointsArray& GetStrokePoints(std::uint32_t index) override { return *Find(index); }
    void InsertStrokeLike(std::uint32_t index, std::uint32_t like) override { CreateStroke(index, Find(like).Get()); }
    void RemoveStroke(std::uint32_t index) override;

    const std::vector<ISmartPtr<CInkStroke>>& GetStrokes() const { return strokes_; }
    // Leaves the image's own flag alone; the stroke brings its own from the setters that filled
    // it.
    void AddStroke(ISmartPtr<CInkStroke> stroke) { strokes_.push_back(std::move(stroke)); }

private:
    const ISmartPtr<CInkStroke>& Find(std::uint32_t index) const;

    qv_rect bounds_;
    std::vector<ISmartPtr<CInkStroke>> strokes_;
    // For the list and the bounds; strokes have their own flag.
    bool is_modified_ = false;
};

} // namespace QV::ISF
