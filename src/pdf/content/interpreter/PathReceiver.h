// Paths of content as shapes.
#pragma once

#include "pdf/content/interpreter/ContentWalker.h"
#include "system/drawing/Geometry.h"

namespace QV::PDF::Content {

/// Collects the path that the content builds. `Receiver` is `IContentReceiver` or derived from it; whoever paints the
/// path takes it out of `path_`.
template<class Receiver>
class CPathReceiver : public Receiver {
protected:
    using Receiver::Receiver;

    void MoveTo(double x, double y) override { path_.MoveTo(x, y); }
    void LineTo(double x, double y) override { path_.LineTo(x, y); }
    void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) override
    {
        path_.CubicTo(x1, y1, x2, y2, x3, y3);
    }
    void ClosePath() override { path_.Close(); }

    Drawing::GeometryBuilder path_;
};

} // namespace QV::PDF::Content
