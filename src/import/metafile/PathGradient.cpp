// Path gradients as triangles.
#include "import/metafile/GDIPlusBrushes.h"
#include "pdf/content/xoforms/FormPatterns.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/streams/BitStreams.h"

namespace QV::GDIPlus {

using Metafile::CFormCanvas;

namespace {

/// Triangles as shadings have them.
class CMesh {
public:
    explicit CMesh(const qv_rect& box) : box_(box) {}

    struct SCorner {
        qv_point place;
        ArgbColor color;
    };
    void AddTriangle(const SCorner& a, const SCorner& b, const SCorner& c)
    {
        for (const SCorner* corner : {&a, &b, &c}) {
            bits_.WriteBits(8, 0);
            WriteShare((corner->place.x - box_.x) / box_.width);
            WriteShare((corner->place.y - box_.y) / box_.height);
            bits_.WriteBits(24, corner->color);
        }
    }
    PDF::IStreamObject& Finish(PDF::IDOMService& document)
    {
        PDF::CObjectStorage& storage = document.GetObjectStorage();
        const StreamPtr data = bits_.DetachStream();
        data->Rewind();
        PDF::IStreamObject& shading = *PDF::WriteStreamData(document, data);
        shading.Set("ShadingType", storage.MakeNumber(4));
        shading.Set("ColorSpace", storage.MakeName("DeviceRGB"));
        shading.Set("BitsPerCoordinate", storage.MakeNumber(32));
        shading.Set("BitsPerComponent", storage.MakeNumber(8));
        shading.Set("BitsPerFlag", storage.MakeNumber(8));
        const double decode[] = {box_.x, box_.GetMaxX(), box_.y, box_.GetMaxY(), 0, 1, 0, 1, 0, 1};
        shading.Set("Decode", PDF::MakeNumberArray(storage, decode));
        return shading;
    }

private:
    void WriteShare(double share) { bits_.WriteBits(32, std::uint32_t(std::clamp(share, 0., 1.) * 0xFFFFFFFF)); }

    qv_rect box_;
    CBitWriter bits_;
};

} // namespace

ArgbColor CPathGradientBrush::GetColor(std::size_t point, const SRing& ring) const
{
    if (ring.color) return *ring.color;
    if (shape_.colors.empty()) return shape_.center_color;
    return Blend(shape_.colors[std::min(point, shape_.colors.size() - 1)], shape_.center_color, ring.share);
}

PDF::IStreamObject& CPathGradientBrush::WriteMesh(CFormCanvas& canvas, const qv_rect& box, bool shows_alpha) const
{
    CMesh mesh(box);
    const auto get_corner = [&](std::size_t index, const SRing& ring) {
        index %= shape_.outline.size();
        const qv_point& edge = shape_.outline[index];
        const qv_point out = edge - shape_.center;
        const qv_point inner = shape_.center + qv_point(out.x * shape_.focus.x, out.y * shape_.focus.y);
        const ArgbColor color = GetColor(index, ring);
        return CMesh::SCorner{edge + (inner - edge) * ring.position, shows_alpha ? (color >> 24) * 0x010101 : color};
    };
    const std::vector<SRing>& rings = shape_.rings;
    for (std::size_t index = 0; index < shape_.outline.size(); ++index) {
        for (std::size_t ring = 1; ring < rings.size(); ++ring) {
            const CMesh::SCorner next = get_corner(index + 1, rings[ring - 1]), inner = get_corner(index, rings[ring]);
            mesh.AddTriangle(get_corner(index, rings[ring - 1]), next, inner);
            mesh.AddTriangle(next, inner, get_corner(index + 1, rings[ring]));
        }
        if (shape_.focus == qv_point()) continue;
        const CMesh::SCorner last = get_corner(index, rings.back());
        mesh.AddTriangle(last, get_corner(index + 1, rings.back()), {shape_.center, last.color});
    }
    return mesh.Finish(canvas.GetDocument());
}

PDF::IDictionary* CPathGradientBrush::MakePattern(CFormCanvas& canvas, const qv_matrix& matrix)
{
    qv_rect box = qv_rect::FromPoints(shape_.outline.data(), shape_.outline.size());
    box.UnionPoints(&shape_.center, 1);
    if (shape_.outline.size() < 3 || !(box.width > 0 && box.height > 0)) return nullptr;
    canvas.GetPoints().Take(6 * shape_.rings.size() * shape_.outline.size());
    bool is_clear = false;
    // Colours beyond the corners are never shown.
    const std::size_t color_count = std::clamp<std::size_t>(shape_.colors.size(), 1, shape_.outline.size());
    for (const SRing& ring : shape_.rings)
        for (std::size_t index = 0; index < color_count; ++index)
            is_clear = is_clear || GetColor(index, ring) >> 24 != 0xFF;
    PDF::IStreamObject& colors = WriteMesh(canvas, box, false);
    if (is_clear) return PDF::MakeClearShading(colors, WriteMesh(canvas, box, true), matrix, canvas.GetBox());
    return &PDF::MakeShadingPattern(colors, matrix);
}

} // namespace QV::GDIPlus
