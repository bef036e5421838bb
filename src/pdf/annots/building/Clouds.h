// Cloudy outlines.
#pragma once

#include "platform/graphics/PathSaver.h"

#include <vector>

namespace QV::PDF {

/// One closed path of bumps with this radius around a polygon, whichever way round its corners go. Without a radius,
/// and where too many bumps would be needed, the polygon itself.
void AddCloudOutline(Graphics::IPathSaver& path, std::span<const qv_point> corners, double radius);
/// Corners for the outline of an ellipse; none where it must stay plain.
std::vector<qv_point> GetCloudCorners(const qv_rect& ellipse, double radius);

} // namespace QV::PDF
