#include "content/convert/PaintWriter.h"

#include "content/Drawings.h"
#include "content/convert/ImageWriter.h"
#include "content/convert/KeptContent.h"
#include "content/paint/ImageTiles.h"
#include "content/paint/SharedBitmap.h"
#include "pdf/content/colors/Shading.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Content {

using PDF::CObjectStorage;
using PDF::IDictionary;
using PDF::IObject;
using PDF::IStreamObject;

void CPaintWriter::SetPen(const CRichPen& pen)
{
    const CRichPen::State& state = pen.GetState();
    if (state.dashes)
        graphics_.SetDash(state.dashes->GetState().dashes, state.dashes->GetState().phase);
    else
        graphics_.SetDash({}, 0);
    graphics_.SetLineWidth(state.width);
    graphics_.SetLineCap(std::int32_t(state.cap));
    graphics_.SetLineJoin(std::int32_t(state.join));
    graphics_.SetMiterLimit(state.miter_limit);
}

void CPaintWriter::SetState(const CRichExtState& state)
{
    IDictionary*& settings = states_[&state];
    if (!settings) {
        CObjectStorage& storage = graphics_.GetFactory();
        settings = storage.MakeDictionary();
        for (const auto& [key, value] : state.GetEntries()) {
            IObject* object = value.object ? GetDocument().Import(value.object) : storage.MakeName(value.name);
            settings->Set(key, object->IsContainer() ? storage.MakeReference(object) : object);
        }
    }
    graphics_.SetExtGState(*settings);
}

void CPaintWriter::SetSolid(const CSolidBrush& brush, IObject* pattern, bool stroking)
{
    const SOriginalColor* original = brush.GetOriginalColor();
    // That of whoever shows the form.
    if (original && !pattern && !original->components.Get().GetCount()) return;
    graphics_.SetRenderingIntent(brush.GetRenderingIntent());
    if (original)
        graphics_.SetColor(original->components.Get(), stroking, original->space, pattern);
    else
        graphics_.SetColor(brush.GetColor().ToComponents(), stroking);
}

bool CPaintWriter::SetBrush(CBaseBrush& brush, bool stroking)
{
    const BrushKind kind = brush.GetInterface().GetKind();
    if (kind == BrushKind::Solid) {
        SetSolid(static_cast<CSolidBrush&>(brush), nullptr, stroking);
        return true;
    }
    const auto [known, is_new] = patterns_.try_emplace(&brush);
    if (is_new) known->second = MakePattern(brush);
    IObject* pattern = known->second;
    CSolidBrush* color = kind == BrushKind::Pattern ? static_cast<CPatternBrush&>(brush).GetNestedBrush() : nullptr;
    // A copy may have lost the colour space that the pattern needs.
    const bool is_plain = color && !color->GetOriginalColor();
    if (!pattern && !is_plain) return false;
    if (color)
        SetSolid(*color, is_plain ? nullptr : pattern, stroking);
    else
        graphics_.SetPattern(*pattern, stroking);
    return true;
}

IObject* CPaintWriter::MakePattern(CBaseBrush& brush)
{
    switch (brush.GetInterface().GetKind()) {
    case BrushKind::Solid: return nullptr;
    case BrushKind::LinearGradient: {
        auto& linear = static_cast<CLinearGradientBrush&>(brush);
        const qv_point start = linear.GetStartPoint(), end = linear.GetEndPoint();
        return MakeGradient(linear, 2, {start.x, start.y, end.x, end.y});
    }
    case BrushKind::RadialGradient: {
        auto& radial = static_cast<CRadialGradientBrush&>(brush);
        const SCircle first = radial.GetFirstCircle(), second = radial.GetSecondCircle();
        return MakeGradient(
            radial, 3, {first.center.x, first.center.y, first.radius, second.center.x, second.center.y, second.radius});
    }
    case BrushKind::Image: return MakeTiling(static_cast<CImageBrush&>(brush));
    case BrushKind::Pattern: return MakeTiling(static_cast<CPatternBrush&>(brush));
    }
    return nullptr;
}

/// The pattern itself as long as it lies where the brush does.
static IObject* PlacePattern(IDictionary& pattern, const qv_matrix& matrix)
{
    constexpr double tolerance = 1e-5;
    constexpr int with_translation = 3;
    if (PDF::ArrayToMatrix(pattern.GetArray("Matrix")).IsEqual(matrix, with_translation, tolerance)) return &pattern;
    IDictionary* moved = PDF::AsDictionary(pattern.IObject::Clone(pattern.GetFactory()));
    if (moved) moved->Set("Matrix", PDF::MatrixToArray(pattern.GetFactory(), matrix));
    return moved;
}

/// Where the cells of a pattern stand. Without steps there is only one.
static void PlaceTiles(IDictionary& cell, const qv_size& step, bool repeats, const qv_matrix& matrix)
{
    // As far as numbers go in PDF.
    constexpr double never = 2147483647;
    CObjectStorage& storage = cell.GetFactory();
    cell.Set("XStep", storage.MakeNumber(repeats ? step.width : never));
    cell.Set("YStep", storage.MakeNumber(repeats ? step.height : never));
    cell.Set("Matrix", PDF::MatrixToArray(storage, matrix));
}

/// Makes a pattern of a stream that is content.
static void MakeTiles(IStreamObject& cell, const qv_size& step, bool repeats, const qv_matrix& matrix)
{
    CObjectStorage& storage = cell.GetFactory();
    cell.Remove("Subtype");
    cell.Set("Type", storage.MakeName("Pattern"));
    for (const char* key : {"PatternType", "PaintType", "TilingType"}) cell.Set(key, storage.MakeNumber(1));
    PlaceTiles(cell, step, repeats, matrix);
}

/// Null for a gradient without colours.
static IDictionary* WriteGradient(CObjectStorage& storage, const PDF::GradientStops& stops, int type, bool extends,
                                  std::initializer_list<double> coords)
{
    IDictionary* function = PDF::WriteStitchingFunction(storage, stops);
    if (!function) return nullptr;
    IDictionary* pattern = PDF::WriteShadingPattern(*function, type, 1, extends);
    pattern->GetDictionary("Shading")->Set("Coords", PDF::MakeNumberArray(storage, coords));
    return pattern;
}

static ISmartPtr<PDF::IXOFormEx> MakeShadingForm(PDF::IDOMService& document, IDictionary& pattern, const qv_rect& box,
                                                 IDictionary* mask)
{
    const ISmartPtr<PDF::IXOFormEx> form = PDF::CreateFormXObject(document, box);
    const auto drawing = MakeRef<PDF::Content::CPDFGraphics>(form->GetStream());
    if (mask) drawing->SetOpacity(-1, -1, mask);
    PDF::CContentResources resources(drawing->GetResources());
    drawing->GetContent().Add<PDF::Content::Operator_sh>(
        resources.AddResource(PDF::Resource::Shading, pattern.GetDictionary("Shading")));
    PDF::WriteStreamData(document, drawing->GetContentData(), &form->GetStream());
    return form;
}

IObject* CPaintWriter::MakeClearGradient(IDictionary& colors, IDictionary& opacity, const qv_matrix& matrix)
{
    if (!matrix.IsInvertible()) return nullptr;
    // A pattern of one cell, since gradients know nothing but colours. It covers all that the surface can show.
    qv_rect box = area_.value_or(GetContentBox(content_));
    box.Transform(area_ ? matrix.GetInverse() : base_ * matrix.GetInverse());
    IDictionary& mask = MakeMaskOfForm(*MakeShadingForm(GetDocument(), opacity, box, nullptr), "Luminosity");
    IStreamObject& cell = MakeShadingForm(GetDocument(), colors, box, &mask)->GetStream();
    MakeTiles(cell, {}, false, matrix);
    return &cell;
}

template<class Brush>
IObject* CPaintWriter::MakeGradient(Brush& brush, int type, std::initializer_list<double> coords)
{
    CObjectStorage& storage = graphics_.GetFactory();
    const qv_matrix matrix = brush.GetMatrix() * base_;
    const SGradientSource& source = brush.GetSource();
    if (IDictionary* known = PDF::AsDictionary(GetDocument().Import(source.pattern)))
        return PlacePattern(*known, matrix);

    IDictionary* pattern = nullptr;
    if (IObject* shading = GetDocument().Import(source.shading)) {
        pattern = storage.MakeDictionary();
        pattern->Set("Type", storage.MakeName("Pattern"));
        pattern->Set("PatternType", storage.MakeNumber(2));
        pattern->Set("Shading", storage.MakeReference(shading));
    } else {
        PDF::GradientStops stops, opacity;
        bool is_opaque = true;
        const IColorStops* colors = brush.GetColorStops();
        for (std::uint32_t index = 0; colors && index < colors->GetCount(); ++index) {
            const CColorValue rgb = colors->GetColor(index).ToRGB();
            const std::span<const float> parts = rgb.GetFloats();
            stops.push_back({float(colors->GetOffset(index)), {parts[0], parts[1], parts[2]}});
            const float alpha = float(colors->GetOpacity(index));
            opacity.push_back({float(colors->GetOffset(index)), {alpha, alpha, alpha}});
            is_opaque = is_opaque && alpha == 1;
        }
        pattern = WriteGradient(storage, stops, type, brush.GetExtend(), coords);
        if (!pattern) return nullptr;
        if (!is_opaque)
            return MakeClearGradient(*pattern, *WriteGradient(storage, opacity, type, brush.GetExtend(), coords),
                                     matrix);
    }
    pattern->Set("Matrix", PDF::MatrixToArray(storage, matrix));
    return pattern;
}

IObject* CPaintWriter::MakeTiling(CPatternBrush& brush)
{
    const qv_matrix matrix = brush.GetMatrix() * base_;
    if (IDictionary* source = PDF::AsDictionary(GetDocument().Import(brush.GetCell()))) {
        // Edits of the cell come first.
        const CRichContent* cell = brush.GetState().content.Get();
        if (cell && cell->IsModified())
            QueryInterface<PDF::IDocObject>(PDF::CXOForm::FromObject(source).Get())->Flush();
        IDictionary& pattern = CompleteDrawing(*source, borrowed_);
        if (!brush.GetState().has_new_tiles) return PlacePattern(pattern, matrix);
        IDictionary* changed = PDF::AsDictionary(pattern.IObject::Clone(pattern.GetFactory()));
        if (changed) PlaceTiles(*changed, brush.GetTileSize(), brush.GetTileMode() != TileMode::None, matrix);
        return changed;
    }
    const ISmartPtr<IRichContent> content = brush.GetContent();
    if (!content) return nullptr;
    const ISmartPtr<PDF::IXOFormEx> form = GetForm(static_cast<CRichContent&>(*content));
    if (!form) return nullptr;
    // A copy: the form may be shown by itself, too.
    const ISmartPtr<PDF::IXOFormEx> cell = form->CopyTo(GetDocument());
    MakeTiles(cell->GetStream(), brush.GetTileSize(), brush.GetTileMode() != TileMode::None, matrix);
    return &cell->GetStream();
}

static IStreamObject* WriteBrushImage(PDF::IDOMService& document, CImageBrush& brush)
{
    if (const ISmartPtr<ISharedBitmap> shared = brush.GetSharedBitmap())
        return WriteSharedImage(document, *shared, nullptr);
    if (IStreamObject* image = GetImageStream(brush.GetSource())) return PDF::As<IStreamObject>(document.Import(image));
    const auto bitmap = QueryInterface<Graphics::IBitmapDataEx>(brush.GetImage());
    if (!bitmap) return nullptr;
    const ISmartPtr<ISharedBitmap> picture = MakeRef<CSharedBitmap>();
    picture->SetBitmap(bitmap);
    return WriteSharedImage(document, *picture, nullptr);
}

IObject* CPaintWriter::MakeTiling(CImageBrush& brush)
{
    const std::optional<SImageTiles> tiles = PlaceImageTiles(brush);
    IStreamObject* image = tiles ? WriteBrushImage(GetDocument(), brush) : nullptr;
    if (!image) return nullptr;
    const ISmartPtr<PDF::IXOFormEx> cell = PDF::CreateFormXObject(GetDocument(), tiles->box);
    const auto drawing = MakeRef<PDF::Content::CPDFGraphics>(cell->GetStream());
    for (const qv_matrix& copy : tiles->copies) {
        drawing->Transform(copy);
        drawing->Clip(tiles->shown);
        drawing->DrawXObject(*image);
        drawing->RestoreState();
    }
    PDF::WriteStreamData(GetDocument(), drawing->GetContentData(), &cell->GetStream());
    MakeTiles(cell->GetStream(), tiles->box.GetSize(), tiles->repeats, brush.GetMatrix() * base_);
    return &cell->GetStream();
}

ISmartPtr<PDF::IXOFormEx> CPaintWriter::GetForm(CRichContent& content)
{
    const auto [known, is_new] = forms_.try_emplace(&content);
    ISmartPtr<PDF::IXOFormEx>& form = known->second;
    if (!is_new) return form;
    IRichContentProvider& provider = content.GetNeededProvider();
    form = ISmartPtr<PDF::IXOFormEx>(provider.GetForm());
    // Pages are shown by nothing but themselves.
    if (form || content.IsYUp()) return form;
    form = PDF::CreateFormXObject(GetDocument(), content.GetBox());
    const auto drawing = MakeRef<PDF::Content::CPDFGraphics>(form->GetStream());
    WriteRichContent(content, *drawing, {}, true);
    PDF::WriteStreamData(GetDocument(), drawing->GetContentData(), &form->GetStream());
    return form;
}

} // namespace QV::Content
