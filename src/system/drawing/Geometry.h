// Shapes: lines and curves that never change once they are made.
#pragma once

#include "base/Matrix.h"
#include "base/RefObject.h"
#include "system/drawing/Bitmap.h"

#include <memory>
#include <vector>

namespace QV::Drawing {

enum class FillRule : std::uint8_t { NonZero, EvenOdd };

enum class Verb : std::uint8_t {
    /// One point each.
    MoveTo,
    /// Begins a figure that is stroked but never filled.
    MoveToHollow,
    LineTo,
    /// Three points.
    CubicTo,
    /// None.
    Close
};

/// The points of a path, in single precision: files have no more.
struct PathData {
    std::vector<Verb> verbs;
    std::vector<qv_pointf> points;
};

class Geometry;
using GeometryPtr = ISmartPtr<Geometry>;

class Geometry final : public CRefCounter<IRefObject> {
public:
    Geometry(std::shared_ptr<const PathData> path, FillRule rule, const qv_matrix& matrix = {})
        : path_(std::move(path)),
          rule_(rule),
          matrix_(matrix)
    {}
    static GeometryPtr CreateRectangle(const qv_rect& rect);
    static GeometryPtr CreateEllipse(const qv_rect& bounds);

    /// The same points seen through one more matrix.
    GeometryPtr Transformed(const qv_matrix& matrix) const;
    GeometryPtr WithRule(FillRule rule) const;

    const PathData& GetPath() const { return *path_; }
    FillRule GetFillRule() const { return rule_; }
    const qv_matrix& GetMatrix() const { return matrix_; }
    bool IsEmpty() const { return path_->verbs.empty(); }

    /// Exact, from the curves' extremes.
    qv_rect GetBounds(const qv_matrix& matrix = {}) const;
    /// Whether the shape, seen through `matrix`, is a rectangle along the axes.
    bool IsRectangle(const qv_matrix& matrix, qv_rect& rect) const;

private:
    std::shared_ptr<const PathData> path_;
    FillRule rule_;
    qv_matrix matrix_;
};

/// Builds a geometry. A segment without a figure begins one where the last began.
class GeometryBuilder {
public:
    void MoveTo(double x, double y, bool filled = true);
    void LineTo(double x, double y);
    void CubicTo(double x1, double y1, double x2, double y2, double x3, double y3);
    void QuadraticTo(double x1, double y1, double x2, double y2);
    /// Part of an ellipse that is turned by `degrees`, in the order of SVG.
    void ArcTo(const qv_point& end, const qv_point& radii, double degrees, bool large, bool clockwise);
    void Close();
    void AddRectangle(const qv_rect& rect);
    /// All figures of another geometry, through its matrix and this one.
    void Append(const Geometry& geometry, const qv_matrix& matrix);

    bool IsEmpty() const { return path_.verbs.empty(); }
    qv_point GetCurrentPoint() const { return current_; }
    GeometryPtr Finish(FillRule rule = FillRule::NonZero);

private:
    void BeginSegment();
    void Add(Verb verb, double x, double y);

    PathData path_;
    qv_point start_, current_;
    bool has_figure_ = false;
};

} // namespace QV::Drawing
