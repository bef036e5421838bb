#include "ooxml/layout/DrawingContext.h"

#include "content/objects/RichGroup.h"
#include "content/paint/Path.h"
#include "ooxml/Limits.h"

namespace QV::OOXML {

using namespace Content;

CDrawingContext::CDrawingContext(CRCDocProvider& pages, std::uint32_t page, CImageCache& images,
                                 const SPageNumbers& numbers)
    : pages_(pages),
      page_(page),
      images_(images),
      numbers_(numbers),
      content_(pages.GetPageContent(page)),
      copies_(*content_, {}),
      target_(&content_->GetCollection())
{}

void CDrawingContext::CountParts(std::size_t count)
{
    // The page is finished all the same: it is the next one that the layout leaves out.
    static_cast<void>(pages_.GetBudget().text_parts.TryTake(count));
}

CSolidBrush& CDrawingContext::GetBrush(const SHexColor& color)
{
    CSolidBrush*& brush = brushes_[color.red << 16 | color.green << 8 | color.blue];
    if (!brush) brush = &CSolidBrush::Create(*content_, color.ToColorValue());
    return *brush;
}

void CDrawingContext::Stroke(CPath& path, double width, const SHexColor& color)
{
    target_->Append<CRichVector>().SetPaint(
        {.path = &path, .stroke = &GetBrush(color), .pen = &CRichPen::Create(*content_, width)});
}

void CDrawingContext::FillRect(const qv_rect& rect, const SHexColor& color)
{
    if (rect.IsEmpty()) return;
    CPath& path = CPath::Create(*content_);
    path.AddRectangle(rect, false, true);
    target_->Append<CRichVector>().SetPaint({.path = &path, .fill = &GetBrush(color)});
}

void CDrawingContext::StrokeRect(const qv_rect& rect, double width, const SHexColor& color)
{
    CPath& path = CPath::Create(*content_);
    path.AddRectangle(rect, true, false);
    Stroke(path, width, color);
}

void CDrawingContext::DrawLine(const qv_point& from, const qv_point& to, double width, const SHexColor& color)
{
    CPath& path = CPath::Create(*content_);
    path.AddLine(from, to);
    Stroke(path, width, color);
}

void CDrawingContext::MarkLetters(CRichText& text, std::uint32_t first, std::uint32_t end, TextMark mark, double width,
                                  const SHexColor& color)
{
    Content::MarkLetters(*target_, text, first, end, mark, &GetBrush(color), width);
}

void CDrawingContext::DrawImage(const Word::CDrawing& drawing, const qv_point& place)
{
    if (!drawing.graphic || drawing.is_hidden) return;
    const Drawing::CGraphicData& graphic = *drawing.graphic;
    const qv_rect frame(place, graphic.rect.IsEmpty() ? drawing.extent : graphic.rect.GetSize());
    const auto draw = [&](CRichCollection& target) {
        if (graphic.kind != Drawing::GraphicKind::Group) return images_.DrawImage(target, graphic, frame);
        for (const Drawing::CGraphicData& picture : graphic.pictures) {
            const qv_point corner{place.x + picture.rect.x, place.y + picture.rect.y};
            images_.DrawImage(target, picture, {corner, picture.rect.GetSize()});
        }
    };
    const bool is_in_text =
        drawing.wrap_type != Word::WrapType::InFront && drawing.wrap_type != Word::WrapType::BehindText;
    if (!cell_ || !is_in_text || (frame.x >= cell_->x && frame.GetMaxX() <= cell_->GetMaxX())) return draw(*target_);
    CPath& clip = CPath::Create(*content_);
    clip.AddRectangle({cell_->x, 0, cell_->width, Limits::PageSide}, false, true);
    auto& group = target_->Append<CRichGroup>();
    group.SetClip(&clip);
    draw(group.GetChildList());
}

void CDrawingContext::AddLink(const qv_rect& area, const Word::CHyperlink& link)
{
    std::u16string target = link.target;
    if (!link.anchor.empty() && target.find(u'#') == target.npos) target += u"#" + link.anchor;
    // Some links only have a tip.
    if (!area.IsEmpty() && !target.empty()) pages_.AddExternalLink(page_, area, target);
}

void CDrawingContext::AddBookmark(std::u16string_view name, const qv_point& place)
{
    pages_.AddBookmark(name, page_, place);
}

} // namespace QV::OOXML
