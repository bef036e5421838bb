#include "system/drawing/Target.h"

namespace QV::Drawing {

void Target::DrawBitmap(const ISmartPtr<Bitmap>& bitmap, const qv_rect& destination, float opacity, Sampling sampling,
                        const qv_rect* source)
{
    if (!bitmap || destination.width == 0 || destination.height == 0) return;
    const qv_rect all(0, 0, bitmap->GetSize().width, bitmap->GetSize().height);
    const qv_rect part = source ? *source : all;
    if (part.width == 0 || part.height == 0) return;
    const BrushPtr brush = Brush::CreateBitmap(bitmap, Extend::Clamp, Extend::Clamp, sampling);
    brush->SetOpacity(opacity);
    brush->SetTransform(qv_matrix::Translation(-part.x, -part.y) *
                        qv_matrix::Scaling(destination.width / part.width, destination.height / part.height) *
                        qv_matrix::Translation(destination.x, destination.y));
    FillGeometry(*Geometry::CreateRectangle(destination), *brush, nullptr);
}

} // namespace QV::Drawing
