// Keeps an outline as a shape, for whoever hands one out piece by piece.
#pragma once

#include "platform/graphics/PathSaver.h"
#include "system/drawing/Geometry.h"

#include <optional>

namespace QV::Graphics {

/// The transformation and the rule in force when a piece arrives count for it, and for the shape in the end.
class CPathCollector final : public CRefCounter<IPathSaver> {
public:
    bool IsEmpty() const { return builder_.IsEmpty(); }
    /// The shape so far. The collector is empty afterwards.
    Drawing::GeometryPtr Finish();

    void SetTransform(const qv_matrix& matrix) override { matrix_ = matrix; }
    void BeginPath(bool even_odd) override;
    /// Shapes that are only collected aren't painted.
    void EndPath(PathEnd) override {}
    void MoveTo(const qv_point& point) override;
    void ClosePath() override;
    void LineTo(std::span<const qv_point> points) override;
    void CurveTo(std::span<const qv_point> points) override;
    void QuadTo(std::span<const qv_point> points) override;
    void SmoothCurveTo(std::span<const qv_point> points) override;
    void ArcTo(const qv_point& radii, double rotation, const qv_point& end, bool is_large, bool is_positive) override;

private:
    Drawing::GeometryBuilder builder_;
    qv_matrix matrix_;
    Drawing::FillRule rule_ = Drawing::FillRule::NonZero;
    /// As they were given.
    qv_point start_, current_;
    /// Of the last curve; nothing after other pieces.
    std::optional<qv_point> last_control_;
};

} // namespace QV::Graphics
