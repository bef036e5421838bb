// The operations on matrices for hosts, which link none of the library's functions.
#pragma once

#include "base/Matrix.h"

namespace QV::Graphics {

class IRegion;

/// Each works in place and does what the operation of `qv_matrix` with that name does.
class IMatrix {
public:
    virtual bool IsIdentity(const qv_matrix& matrix) const = 0;
    virtual void SetIdentity(qv_matrix& matrix) const = 0;
    virtual void Translate(qv_matrix& matrix, double tx, double ty, bool append) const = 0;
    virtual void Scale(qv_matrix& matrix, double kx, double ky, bool append) const = 0;
    virtual void Rotate(qv_matrix& matrix, double degrees, bool append) const = 0;
    virtual void Multiply(qv_matrix& matrix, const qv_matrix& other, bool append) const = 0;
    virtual bool Invert(qv_matrix& matrix) const = 0;
    virtual void TransformPoint(const qv_matrix& matrix, qv_point& point) const = 0;
    virtual void TransformRect(const qv_matrix& matrix, qv_rect& rect) const = 0;
    virtual void TransformQuad(const qv_matrix& matrix, qv_quad& quad) const = 0;
    /// Maps every quadrilateral.
    virtual void TransformRegion(const qv_matrix& matrix, IRegion& region) const = 0;
    virtual void TransformPoints(const qv_matrix& matrix, qv_point* points, std::size_t count) const = 0;
    virtual void TransformVectors(const qv_matrix& matrix, qv_point* vectors, std::size_t count) const = 0;
    virtual void TransformPointF(const qv_matrix& matrix, qv_pointf& point) const = 0;
    virtual bool IsInvertible(const qv_matrix& matrix) const = 0;

protected:
    ~IMatrix() = default;
};

IMatrix& GetMatrixService();

} // namespace QV::Graphics
