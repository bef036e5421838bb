#include "pdf/annots/marks/TextMarks.h"

#include "pdf/annots/AnnotDesign.h"
#include "pdf/annots/marks/TextMarkLines.h"

namespace QV::PDF {

using Graphics::PathEnd;

std::optional<qv_quad_list> GetQuadPoints(const IDictionary& annotation)
{
    qv_quad_list text = QuadPointsToQuads(annotation.GetArray("QuadPoints"));
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}

bool SetQuadPoints(IDictionary& annotation, const qv_quad_list& text)
{
    if (text.empty()) ThrowError(Error::InvalidParam);
    if (GetQuadPoints(annotation) == text) return false;
    CObjectStorage& storage = annotation.GetFactory();
    annotation.Set("QuadPoints", QuadsToQuadPoints(storage, text));
    annotation.Set("Rect", RectToArray(storage, GetBounds(text)));
    return true;
}

namespace {

/// A quarter turn counter-clockwise.
qv_point Turn(const qv_point& vector)
{
    return {-vector.y, vector.x};
}

float GetAlpha(const IDictionary& annotation)
{
    return float(std::clamp(AnnotEntry::Opacity.Get(&annotation), 0.0, 1.0));
}

CColorValue GetMarkColor(const IDictionary& annotation, const CColorValue& otherwise)
{
    const CColorValue color = AnnotEntry::Color.Get(&annotation);
    return color.GetCount() ? color : otherwise;
}

/// A band with round ends, through which the text can be seen.
std::optional<SDrawnBox> DrawHighlight(CAppearanceBuilder& builder, IDictionary& annotation)
{
    const std::optional<qv_quad_list> text = GetQuadPoints(annotation);
    if (!text) return {};
    Content::CPDFGraphics& graphics = builder.GetGraphics();
    CObjectStorage& storage = annotation.GetFactory();
    IDictionary& blending = *storage.MakeDictionary();
    blending.Set("Type", storage.MakeName("ExtGState"));
    blending.Set("AIS", storage.MakeBoolean(false));
    blending.Set("BM", storage.MakeName("Multiply"));
    blending.Set("ca", storage.MakeNumber(GetAlpha(annotation)));
    graphics.SetExtGState(blending);
    graphics.SetColor(GetMarkColor(annotation, {ColorKind::RGB, {1, 1, 0}}), false);
    std::vector<qv_point> bounds;
    // One shape of all pieces, which overlap in some files, all the same way round: what two of them cover isn't marked
    // twice.
    for (qv_quad piece : *text) {
        const qv_point across = piece.p1 - piece.p0, down = piece.p2 - piece.p0;
        if (across.x * down.y > across.y * down.x) piece = {piece.p1, piece.p0, piece.p3, piece.p2};
        const qv_point right = (piece.p3 - piece.p1) * 0.15, left = (piece.p0 - piece.p2) * 0.15;
        const qv_point right_end[] = {piece.p1 + right + Turn(right), piece.p3 - right + Turn(right), piece.p3};
        const qv_point left_end[] = {piece.p2 + left + Turn(left), piece.p0 - left + Turn(left), piece.p0};
        graphics.MoveTo(piece.p0);
        graphics.LineTo({&piece.p1, 1});
        graphics.CurveTo(right_end);
        graphics.LineTo({&piece.p2, 1});
        graphics.CurveTo(left_end);
        bounds.insert(bounds.end(), {piece.p1, piece.p2});
        bounds.insert(bounds.end(), std::begin(right_end), std::end(right_end));
        bounds.insert(bounds.end(), std::begin(left_end), std::end(left_end));
    }
    graphics.EndPath(PathEnd::Fill);
    return SDrawnBox{qv_rect::FromPoints(bounds.data(), bounds.size()), {}};
}

template<std::uint32_t Type>
std::optional<SDrawnBox> DrawLines(CAppearanceBuilder& builder, IDictionary& annotation)
{
    const std::optional<qv_quad_list> text = GetQuadPoints(annotation);
    if (!text) return {};
    Content::CPDFGraphics& graphics = builder.GetGraphics();
    const CColorValue color = GetMarkColor(annotation, {ColorKind::Gray, {0}});
    const float alpha = GetAlpha(annotation);
    graphics.SetOpacity(alpha, alpha);
    graphics.SetColor(color, true);
    for (const qv_quad& piece : *text) {
        const STextMarkLine line = GetTextMarkLine(piece, Type);
        if (Type == AnnotationType::Squiggly) {
            builder.DrawSquiggle(line.from, line.to, line.width, color);
            continue;
        }
        graphics.SetLineWidth(float(line.width));
        graphics.MoveTo(line.from);
        graphics.LineTo({&line.to, 1});
        graphics.EndPath(PathEnd::Stroke);
    }
    return SDrawnBox{GetBounds(*text), {}};
}

/// Two sides that meet at the top, bent inwards.
std::optional<SDrawnBox> DrawCaret(CAppearanceBuilder& builder, IDictionary& annotation)
{
    const qv_rect rect = ArrayToRect(annotation.GetArray("Rect"));
    if (rect.IsEmpty()) return {};
    const qv_rect box(0, 0, rect.width, rect.height);
    qv_rect inner = GetMargins(annotation, MarginOrder::UpperFirst).GetInner(box);
    if (!(inner.width > 0 && inner.height > 0)) inner = box;
    // Turned with the text, it still fills its place.
    qv_matrix place;
    place.RotateAt({0.5, 0.5}, CAnnotDesign(annotation).GetRotation(), true);
    place.Scale(inner.width, inner.height, true);
    place.Translate(inner.x, inner.y, true);
    Content::CPDFGraphics& graphics = builder.GetGraphics();
    const float alpha = GetAlpha(annotation);
    graphics.SetOpacity(alpha, alpha);
    graphics.SetColor(GetMarkColor(annotation, {ColorKind::Gray, {0}}), false);
    const qv_point left_side[] = {{0.5, 0}, {0.5, 0.5}, {0.5, 1}}, right_side[] = {{0.5, 0.5}, {0.5, 0}, {1, 0}};
    graphics.SetTransform(place);
    graphics.MoveTo({});
    graphics.CurveTo(left_side);
    graphics.CurveTo(right_side);
    graphics.ClosePath();
    graphics.EndPath(PathEnd::Fill);
    return SDrawnBox{box, {}};
}

} // namespace

std::optional<SDrawnBox> CTextMarkup::Draw(CAppearanceBuilder& builder, AppearanceKind kind)
{
    if (kind != AppearanceKind::Normal) return {};
    switch (type_) {
    case AnnotationType::Highlight: return DrawHighlight(builder, GetObject());
    case AnnotationType::Underline: return DrawLines<AnnotationType::Underline>(builder, GetObject());
    case AnnotationType::StrikeOut: return DrawLines<AnnotationType::StrikeOut>(builder, GetObject());
    default: return DrawLines<AnnotationType::Squiggly>(builder, GetObject());
    }
}

std::optional<SDrawnBox> CCaret::Draw(CAppearanceBuilder& builder, AppearanceKind kind)
{
    return kind == AppearanceKind::Normal ? DrawCaret(builder, GetObject()) : std::nullopt;
}

void CCaret::PlaceAtText(const qv_quad_list& text, bool is_paragraph, bool at_start)
{
    if (text.empty()) ThrowError(Error::InvalidParam);
    if (is_paragraph != IsParagraph()) {
        if (is_paragraph)
            GetObject().Set("Sy", GetFactory().MakeName("P"));
        else
            GetObject().Remove("Sy");
    }
    const qv_quad& piece = at_start ? text.front() : text.back();
    const qv_point upper = at_start ? piece.p0 : piece.p1, lower = at_start ? piece.p2 : piece.p3;
    const double size = (lower - upper).GetLength();
    const qv_point center = (upper + lower) * 0.5;
    const qv_rect rect(center.x - size / 2, center.y - size / 2, size, size);
    GetObject().Set("Rect", RectToArray(GetFactory(), rect));
    const std::int32_t quarter = std::int32_t(std::lround(GetLineDirection(piece.p0, piece.p1) / 90)) & 3;
    CAnnotDesign(GetObject()).SetRotation(90 * quarter);
    UpdateAppearance();
}

} // namespace QV::PDF
