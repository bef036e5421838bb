#include "platform/graphics/MatrixService.h"

#include "platform/graphics/Region.h"

namespace QV::Graphics {

namespace {

class CMatrixImpl final : public IMatrix {
public:
    bool IsIdentity(const qv_matrix& matrix) const override { return matrix.IsIdentity(); }
    void SetIdentity(qv_matrix& matrix) const override { matrix.SetIdentity(); }
    void Translate(qv_matrix& matrix, double tx, double ty, bool append) const override
    {
        matrix.Translate(tx, ty, append);
    }
    void Scale(qv_matrix& matrix, double kx, double ky, bool append) const override { matrix.Scale(kx, ky, append); }
    void Rotate(qv_matrix& matrix, double degrees, bool append) const override { matrix.Rotate(degrees, append); }
    void Multiply(qv_matrix& matrix, const qv_matrix& other, bool append) const override
    {
        matrix.Multiply(other, append);
    }
    bool Invert(qv_matrix& matrix) const override { return matrix.Invert(); }
    void TransformPoint(const qv_matrix& matrix, qv_point& point) const override { matrix.TransformPoint(point); }
    void TransformRect(const qv_matrix& matrix, qv_rect& rect) const override { matrix.TransformRect(rect); }
    void TransformQuad(const qv_matrix& matrix, qv_quad& quad) const override { matrix.TransformQuad(quad); }
    void TransformRegion(const qv_matrix& matrix, IRegion& region) const override
    {
        for (qv_quad& quad : region.GetQuads()) matrix.TransformQuad(quad);
    }
    void TransformPoints(const qv_matrix& matrix, qv_point* points, std::size_t count) const override
    {
        matrix.TransformPoints(points, count);
    }
    void TransformVectors(const qv_matrix& matrix, qv_point* vectors, std::size_t count) const override
    {
        matrix.TransformVectors(vectors, count);
    }
    void TransformPointF(const qv_matrix& matrix, qv_pointf& point) const override { matrix.TransformPointF(point); }
    bool IsInvertible(const qv_matrix& matrix) const override { return matrix.IsInvertible(); }
};

} // namespace

IMatrix& GetMatrixService()
{
    static CMatrixImpl service;
    return service;
}

} // namespace QV::Graphics
