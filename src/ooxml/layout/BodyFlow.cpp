#include "ooxml/layout/BodyFlow.h"

#include <algorithm>
#include <limits>

namespace QV::OOXML {

void CContent::Paint(CDrawingContext& context, const qv_point& origin) const
{
    const auto paint_drawings = [&](bool is_behind) {
        for (const SDrawing& item : drawings)
            if ((item.drawing->wrap_type == Word::WrapType::BehindText) == is_behind)
                context.DrawImage(*item.drawing, item.place);
    };
    paint_drawings(true);
    for (const RenderObjectPtr& object : objects)
        object->Paint(context, {origin.x + object->GetPosition().x, origin.y + object->GetPosition().y});
    for (const SBookmark& bookmark : bookmarks)
        context.AddBookmark(bookmark.name, {origin.x + bookmark.place.x, origin.y + bookmark.place.y});
    paint_drawings(false);
}

CContent CContent::SplitOff(double height, bool force)
{
    CContent rest;
    const auto fits = [&](const RenderObjectPtr& object) { return object->GetBottom() <= height; };
    const auto first = std::ranges::find_if_not(objects, fits);
    if (first == objects.end()) return rest;
    const double top = (*first)->GetPosition().y;
    auto [upper, lower] = (*first)->Split(height - top, force && first == objects.begin());
    std::vector<RenderObjectPtr> below(first + 1, objects.end());
    objects.erase(first, objects.end());
    if (upper) objects.push_back(std::move(upper));
    if (lower) below.insert(below.begin(), std::move(lower));
    // Objects may be shared with the part above: each gets its new place in a copy.
    double y = 0;
    for (const RenderObjectPtr& object : below) {
        RenderObjectPtr moved = object->Split(std::numeric_limits<double>::infinity(), false).upper;
        if (!moved) continue;
        moved->SetPosition({object->GetPosition().x, y});
        y = moved->GetBottom();
        rest.objects.push_back(std::move(moved));
    }
    return rest;
}

void CBodyFlow::BeginColumn(const qv_rect& column, bool keeps_space)
{
    area_.Reset(column);
    keeps_space_ = keeps_space;
    content_ = {};
}

/// It only ends a section.
static bool IsEmptySectionBreak(const Word::CParagraph& paragraph)
{
    return paragraph.properties->has_section && std::ranges::all_of(paragraph.content, [](const Word::CInline& item) {
               const auto* text = std::get_if<Word::CPlainText>(&item.content);
               return text ? text->text.empty() : std::holds_alternative<Word::CBookmarkStart>(item.content);
           });
}

FlowResult CBodyFlow::Place(const Word::CEntity& entity)
{
    if (entity.table) {
        table_ = std::make_unique<CTableBuilder>(entity.table, area_.GetRect().width, context_);
        return ContinueTable();
    }
    if (!entity.paragraph) return FlowResult::Placed;
    if (IsEmptySectionBreak(*entity.paragraph)) {
        BeginBelowLast();
        const qv_rect& column = area_.GetRect();
        for (const Word::CInline& item : entity.paragraph->content)
            if (const auto* bookmark = std::get_if<Word::CBookmarkStart>(&item.content))
                content_.bookmarks.push_back({bookmark->name, {column.x, column.y + area_.GetUsedHeight()}});
        return FlowResult::Placed;
    }
    paragraph_ = std::make_unique<CParagraphBuilder>(*entity.paragraph, context_);
    if (paragraph_->GetParagraphAttributes()->is_page_break_before && !IsColumnEmpty()) return FlowResult::NewPage;
    return ContinueParagraph();
}

void CBodyFlow::BeginBelowLast()
{
    if (!IsColumnEmpty()) area_.SetUsedHeight(content_.GetBottom() - area_.GetRect().y);
}

std::shared_ptr<CTextBlock> CBodyFlow::AddBlock()
{
    const ParagraphAttributesPtr& attributes = paragraph_->GetParagraphAttributes();
    auto block = std::make_shared<CTextBlock>(attributes, area_.GetRect().width);
    CRenderObject* previous = IsColumnEmpty() ? nullptr : content_.objects.back().get();
    const CParagraphAttributes* above = previous ? previous->GetParagraphAttributes() : nullptr;
    double space = attributes->space_before;
    if (!previous && (!keeps_space_ || paragraph_->GetPosition())) space = 0;
    // The larger one of the two counts.
    if (above) space = std::max(0.0, space - above->space_after);
    block->SetSpaceBefore(space);
    if (above && IsSameBorderGroup(*attributes, *above)) block->JoinTo(static_cast<CTextBlock&>(*previous));
    BeginBelowLast();
    content_.objects.push_back(block);
    return block;
}

void CBodyFlow::DropBlock()
{
    content_.objects.pop_back();
    if (!IsColumnEmpty() && content_.objects.back()->GetParagraphAttributes())
        CTextBlock::PartFrom(static_cast<CTextBlock&>(*content_.objects.back()));
}

bool CBodyFlow::AddLine(CTextBlock& block)
{
    const qv_rect& column = area_.GetRect();
    const bool is_first = block.GetLines().empty();
    const double inset = is_first ? block.GetTopInset() : 0;
    std::optional<CTextLine> line = paragraph_->NextLine(area_, inset, is_first && content_.objects.size() == 1);
    if (!line) return false;
    if (is_first) block.SetPosition({column.x, column.y + area_.GetUsedHeight()});
    line->top = column.y + area_.GetUsedHeight() + inset - block.GetPosition().y;
    area_.SetUsedHeight(area_.GetUsedHeight() + inset + line->GetHeight());
    block.AddLine(std::move(*line));
    return true;
}

FlowResult CBodyFlow::ContinueParagraph()
{
    const std::shared_ptr<CTextBlock> block = AddBlock();
    Word::BreakType end = Word::BreakType::Line;
    while (paragraph_->HasMoreText() && end == Word::BreakType::Line) {
        if (!AddLine(*block)) {
            if (block->GetLines().empty()) DropBlock();
            return FlowResult::NewColumn;
        }
        end = paragraph_->GetLastBreak();
    }
    if (!paragraph_->HasMoreText()) paragraph_ = nullptr;
    return end == Word::BreakType::Page     ? FlowResult::NewPage
           : end == Word::BreakType::Column ? FlowResult::NewColumn
                                            : FlowResult::Placed;
}

FlowResult CBodyFlow::ContinueTable()
{
    BeginBelowLast();
    const qv_rect& column = area_.GetRect();
    const double width = std::min(table_->GetTableWidth(), column.width);
    const std::vector<qv_rect> slots = area_.FindSlots(width, 1, nullptr);
    qv_rect slot = column;
    if (!slots.empty())
        slot = *std::ranges::max_element(slots, {}, &qv_rect::GetMaxY);
    else if (!IsColumnEmpty())
        return FlowResult::NewColumn;
    const double top = column.y + area_.GetUsedHeight();
    const RenderObjectPtr rows = table_->LayoutRows(slot.GetMaxY() - top, IsColumnEmpty());
    if (rows) {
        rows->SetPosition({slot.x + table_->GetIndent(), top});
        content_.objects.push_back(rows);
    }
    if (!table_->IsComplete()) return FlowResult::NewColumn;
    table_ = nullptr;
    return FlowResult::Placed;
}

} // namespace QV::OOXML
