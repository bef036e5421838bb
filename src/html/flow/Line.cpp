#include "html/flow/Line.h"

namespace QV::XHTML {

void CXHTMLLine::AddText(const ISmartPtr<CXHTMLTextItem>& text)
{
    items_.push_back(text);
    const CXHTMLTextItem::Part& part = text->GetPart();
    if (part.IsEmpty() && IsNearZero(part.GetFullWidth())) return;
    const double ascent = part.IsEmpty() ? 0 : part.text->GetAscent(part.first, part.end);
    const double descent = part.IsEmpty() ? 0 : part.text->GetDescent(part.first, part.end);
    const double line_height = text->GetStyle()->GetLineHeight();
    used_ += part.GetFullWidth();
    text_ascent_ = std::max(text_ascent_, ascent);
    text_above_ = std::max(text_above_, (line_height - ascent - descent) / 2 + ascent);
    text_height_ = std::max(text_height_, line_height);
    has_content_ = true;
}

void CXHTMLLine::AddObject(const ISmartPtr<CXHTMLItem>& item)
{
    const qv_size size = item->GetRect().GetSize();
    items_.push_back(item);
    if (item->GetStyle()->GetPosition() == Position::Absolute && item->GetObjectType() == ObjectType::Context) return;
    const FloatSide side = item->GetStyle()->GetFloat();
    if (side != FloatSide::None) {
        available_ -= size.width;
        const bool is_left = side == FloatSide::Left;
        item->SetRect({is_left ? offset_ : offset_ + available_, 0, size});
        if (is_left) offset_ += size.width;
        return;
    }
    // Beside a table the marker of its list item stands at the top.
    const bool is_table = item->GetObjectType() == ObjectType::Table;
    switch (is_table ? VerticalAlign::Top : item->GetStyle()->GetVerticalAlign()) {
    case VerticalAlign::Top: SetMinHeight(size.height); break;
    case VerticalAlign::Middle:
        above_ = std::max(above_, size.height / 2);
        below_ = std::max(below_, size.height / 2);
        break;
    case VerticalAlign::TextBottom:
        above_ = std::max(above_, 0.8 * size.height);
        below_ = std::max(below_, 0.2 * size.height);
        break;
    default: {
        const double baseline = item->GetBaseline();
        above_ = std::max(above_, baseline);
        below_ = std::max(below_, size.height - baseline);
    }
    }
    used_ += size.width;
    has_content_ = true;
}

void CXHTMLLine::AddRule(const StylePtr& style, double containing_width)
{
    constexpr double percent_base = 1;
    const double height = style->GetHeight(percent_base) + style->GetBorderTopWidth() + style->GetBorderBottomWidth();
    used_ = style->GetWidth(containing_width);
    above_ = text_ascent_ = std::max(above_, height);
    items_.push_back(MakeRef<CHRItem>(style));
}

double CXHTMLLine::GetFloatWidth() const
{
    double width = 0;
    for (const auto& item : items_)
        if (item && item->IsFloating()) width += item->GetRect().width;
    return width;
}

double CXHTMLLine::GetFloatHeight() const
{
    double height = 0;
    for (const auto& item : items_)
        if (item && item->IsFloating()) height = std::max(height, item->GetRect().height);
    return height;
}

double CXHTMLLine::GetHeight() const
{
    const double baseline = GetBaseline();
    const double height = std::max(baseline + std::max(text_height_ - text_above_, below_), least_height_);
    return height > 0 ? height : GetFloatHeight();
}

void CXHTMLLine::LimitWidth(double width)
{
    const auto is_right = [](const auto& item) { return item && item->GetStyle()->GetFloat() == FloatSide::Right; };
    double end = offset_ + available_;
    for (const auto& item : items_)
        if (is_right(item)) end += item->GetRect().width;
    const double excess = end - width;
    if (excess <= 0) return;
    available_ -= excess;
    for (const auto& item : items_)
        if (is_right(item)) item->SetRect({item->GetRect().x - excess, 0, item->GetRect().GetSize()});
}

const IStyle& CXHTMLLine::GetLeadingStyle() const
{
    const IStyle& first = *items_.front()->GetStyle();
    return block_style_ && block_style_->IsRightToLeft() != first.IsRightToLeft() ? *block_style_ : first;
}

bool CXHTMLLine::IsMarkerLine() const
{
    return has_content_ && std::ranges::all_of(items_, [](const auto& item) {
               return item->GetObjectType() == ObjectType::Text &&
                      static_cast<const CXHTMLTextItem&>(*item).GetPart().flags & FragmentFlag::Marker;
           });
}

void CXHTMLLine::MoveMarkers(double distance)
{
    for (const auto& item : items_) {
        auto& marker = static_cast<CXHTMLTextItem&>(*item);
        if (IsNearZero(marker.GetPart().GetFullWidth())) marker.MoveLeft(distance);
    }
}

void CXHTMLLine::Prepend(CXHTMLLine& marker)
{
    if (!has_content_) {
        // Floats alone: the line stays as high as they are, and the marker in front of them.
        SetMinHeight(GetHeight());
        offset_ = 0;
    }
    items_.insert(items_.begin(), marker.items_.begin(), marker.items_.end());
    used_ += marker.used_;
    text_above_ = std::max(text_above_, marker.text_above_);
    text_height_ = std::max(text_height_, marker.text_height_);
    text_ascent_ = std::max(text_ascent_, marker.text_ascent_);
    has_content_ = true;
}

} // namespace QV::XHTML
