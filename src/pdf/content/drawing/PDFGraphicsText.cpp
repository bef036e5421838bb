// Text of the drawing interface.
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/core/objects/DocObject.h"

namespace QV::PDF::Content {

bool CPDFGraphics::BeginText()
{
    if (is_in_text_) return false;
    content_->Add<Operator_BT>();
    is_in_text_ = true;
    line_ = {};
    text_matrix_ = qv_matrix();
    return true;
}

void CPDFGraphics::EndText()
{
    if (std::exchange(is_in_text_, false)) content_->Add<Operator_ET>();
}

void CPDFGraphics::SetFont(IFontEx& font, double size)
{
    SState& state = State();
    if (state.font == &font && state.font_size == size) return;
    IDocObject* wrapper = QueryInterface<IDocObject>(&font);
    if (!wrapper) ThrowError(Error::InvalidParam);
    content_->Add<Operator_Tf>(GetName(Resource::Font, wrapper->GetObject()), size);
    state.font = ISmartPtr<IFontEx>(&font);
    state.font_size = size;
    state.settings.clear();
}

void CPDFGraphics::SetTextRise(double rise)
{
    if (Change(State().rise, rise)) content_->Add<Operator_Ts>(rise);
}

void CPDFGraphics::SetLeading(double leading)
{
    if (Change(State().leading, leading)) content_->Add<Operator_TL>(leading);
}

void CPDFGraphics::SetCharSpacing(double spacing)
{
    if (Change(State().character_spacing, spacing)) content_->Add<Operator_Tc>(spacing);
}

void CPDFGraphics::SetWordSpacing(double spacing)
{
    if (Change(State().word_spacing, spacing)) content_->Add<Operator_Tw>(spacing);
}

void CPDFGraphics::SetHorizontalScaling(float scale)
{
    if (Change(State().horizontal_scale, scale)) content_->Add<Operator_Tz>(scale);
}

void CPDFGraphics::SetTextRenderMode(std::int32_t mode)
{
    if (Change(State().text_mode, mode)) content_->Add<Operator_Tr>(mode);
}

void CPDFGraphics::SetTextMatrix(const qv_matrix& matrix)
{
    if (text_matrix_ == matrix) return;
    content_->AddMatrix<Operator_Tm>(matrix);
    text_matrix_ = matrix;
}

void CPDFGraphics::MoveText(double x, double y, bool absolute)
{
    const qv_point move = absolute ? qv_point(x, y) - line_ : qv_point(x, y);
    if (move == qv_point()) return;
    content_->Add<Operator_Td>(move.x, move.y);
    line_ += move;
    text_matrix_.reset();
}

void CPDFGraphics::NextLine()
{
    content_->Add<Operator_T_a>();
    line_.y -= State().leading.value_or(0);
    text_matrix_.reset();
}

void CPDFGraphics::ShowText(std::string_view codes)
{
    content_->Add<Operator_Tj>(codes);
    text_matrix_.reset();
}

void CPDFGraphics::NextLineShowText(std::string_view codes)
{
    content_->Add<Operator_q_1>(codes);
    line_.y -= State().leading.value_or(0);
    text_matrix_.reset();
}

void CPDFGraphics::ShowTextAdjusted(std::span<const TextItem> items, bool force_adjusted)
{
    if (items.size() == 1 && items[0].adjustment == 0 && !force_adjusted) {
        ShowText(items[0].bytes);
        return;
    }
    content_->AddText(items);
    text_matrix_.reset();
}

} // namespace QV::PDF::Content
