// Where markers stand on a line, and which way they look.
#pragma once

#include "platform/graphics/PathSaver.h"

#include <vector>

namespace QV::SVG {

struct SVertex {
    qv_point place;
    /// In degrees, from the x axis towards the y axis: half way between the line that arrives and the one that leaves.
    double angle = 0;
};

/// Takes an outline piece by piece: the end of each is a vertex, however many curves an arc becomes.
class CVertexCollector final : public CRefCounter<Graphics::IPathSaver> {
public:
    std::vector<SVertex> Finish();

    void SetTransform(const qv_matrix&) override {}
    void BeginPath(bool) override {}
    void EndPath(Graphics::PathEnd) override {}
    void MoveTo(const qv_point& point) override;
    void ClosePath() override;
    void LineTo(std::span<const qv_point> points) override;
    void CurveTo(std::span<const qv_point> points) override;
    void QuadTo(std::span<const qv_point> points) override;
    void SmoothCurveTo(std::span<const qv_point> points) override;
    void ArcTo(const qv_point& radii, double rotation, const qv_point& end, bool is_large, bool is_positive) override;

private:
    struct SCorner {
        qv_point place;
        /// Of length 1; 0 where there is no line, or none with a length.
        qv_point arriving, leaving;
    };
    /// A piece from the last corner on, over these points.
    void AddPiece(std::initializer_list<qv_point> points);
    /// Corners in one place look as the next different one tells.
    void FinishFigure();

    std::vector<SCorner> corners_;
    std::size_t figure_ = 0;
    bool is_closed_ = false;
};

} // namespace QV::SVG
