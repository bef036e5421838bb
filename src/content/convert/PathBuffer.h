// The path that page content is just making.
#pragma once

#include "content/paint/Path.h"

#include <optional>

namespace QV::Content {

/// Collects a path outside of the arena, where it then takes no more room than it needs.
class CPathBuffer {
public:
    void MoveTo(const qv_point& point);
    void LineTo(const qv_point& point);
    void CurveTo(const qv_point& control1, const qv_point& control2, const qv_point& end);
    void Close();
    void Clear();
    bool IsEmpty() const { return pieces_.empty(); }

    /// In the content's arena, each point mapped.
    CPath& Store(CRichContent& content, bool non_zero, const qv_matrix& matrix = {}) const;
    /// Where a path that is nothing but a rectangle stands upright once it is mapped.
    std::optional<qv_rect> GetUprightBox(const qv_matrix& matrix) const;

private:
    enum class Piece : std::uint8_t { Move, Line, Curve, Close };

    void Continue();

    std::vector<Piece> pieces_;
    std::vector<qv_point> points_;
    qv_point start_;
};

} // namespace QV::Content
