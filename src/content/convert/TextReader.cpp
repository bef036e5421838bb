#include "content/convert/TextReader.h"

namespace QV::Content {

using PDF::Content::GraphicsState;
using PDF::Content::OperandKind;
using PDF::Content::ShownText;
using PDF::Content::TextItem;
using PDF::Content::TextState;

/// The text operand at hand with all that follows in its operator.
static void ReadItems(const PDF::Content::IOperator& op, const ShownText& text, std::vector<TextItem>& items)
{
    items.clear();
    if (op.GetId() != PDF::Content::OperatorId::TJ) {
        items.push_back({std::string(text.bytes), 0});
        return;
    }
    const auto& operands = *static_cast<const PDF::Content::Operator_TJ&>(op).items;
    for (std::size_t index = text.origin.item; index < operands.size(); ++index) {
        const PDF::Content::COperand& operand = operands[index];
        if (operand.GetKind() == OperandKind::String)
            items.push_back({std::string(operand.GetString()), 0});
        else if (operand.IsNumber())
            items.back().adjustment += operand.GetNumber();
    }
}

/// Where a text may leave marks: letters reach beyond their line.
static qv_rect GetTextBox(const ShownText& text, const TextState& state, double width)
{
    const double size = std::fabs(state.size) * std::max(1.0, std::fabs(state.horizontal_scale));
    const double rise = std::fabs(state.rise);
    qv_rect start(-2 * size, -2 * size - rise, 4 * size + width, 4 * size + 2 * rise), end = start;
    start.Transform(text.before);
    end.Transform(text.after);
    start.UnionInPlace(end);
    return start;
}

void CTextReader::Show(const ShownText& text, const GraphicsState& state, const PDF::Content::CContentStream& content,
                       const CRichVector::Paint& paint)
{
    if (done_ == text.origin.op && content_ == &content) return;
    done_ = text.origin.op;
    content_ = &content;
    ReadItems(*content.GetOperators()[text.origin.op], text, items_);
    const bool is_lost = !(state.text.size != 0) || !state.matrix.IsInvertible() || !text.before.IsInvertible();
    if (is_lost) return;
    if (state.text.mode != 7) Write(text_, text, state, paint);
    if (state.text.IsClip()) {
        GraphicsState shape = state;
        shape.fill_alpha = shape.stroke_alpha = 1;
        shape.text.mode = 0;
        Write(clip_, text, shape, {});
    }
}

void CTextReader::Write(std::optional<Piece>& piece, const ShownText& text, const GraphicsState& state,
                        const CRichVector::Paint& paint)
{
    if (!piece) piece.emplace(target_);
    const TextState& style = state.text;
    PDF::Content::CPDFGraphics& graphics = piece->content.GetGraphics();
    CPaintWriter& paints = piece->content.GetPaints();

    // The width of lines depends on user space, the place of letters only on everything together.
    const qv_matrix user_space = style.IsStroked() ? state.matrix : qv_matrix();
    if (user_space != piece->user_space) {
        piece->end.reset();
        if (std::exchange(piece->is_transformed, false)) graphics.RestoreState();
        if (user_space != qv_matrix()) {
            graphics.Transform(user_space);
            piece->is_transformed = true;
        }
        piece->user_space = user_space;
    }
    if (paint.fill) paints.SetBrush(*paint.fill, false);
    if (paint.stroke) paints.SetBrush(*paint.stroke, true);
    if (paint.pen) paints.SetPen(*paint.pen);
    graphics.SetOpacity(state.fill_alpha, state.stroke_alpha);

    graphics.BeginText();
    if (auto* font = QueryInterface<PDF::IDocObject>(&text.font);
        font && text.font.GetFontType() == PDF::FontType::Type3)
        paints.KeepResources(font->GetObject());
    graphics.SetFont(text.font, style.size);
    graphics.SetCharSpacing(style.character_spacing);
    graphics.SetWordSpacing(style.word_spacing);
    graphics.SetHorizontalScaling(float(style.horizontal_scale * 100));
    graphics.SetTextRise(style.rise);
    graphics.SetTextRenderMode(style.mode % 4);
    const qv_matrix to_content = style.IsStroked() ? qv_matrix() : state.matrix;
    const qv_matrix place = text.before * to_content;
    if (piece->end != place) graphics.SetTextMatrix(place);
    graphics.ShowTextAdjusted(items_);
    piece->end.reset();
    if (items_.size() == 1 && items_[0].adjustment == 0) piece->end = text.after * to_content;

    double width = 0;
    for (const TextItem& item : items_) width += std::fabs(item.adjustment) / 1000 + double(item.bytes.size()) * 2;
    qv_rect box = GetTextBox(text, style, items_.size() > 1 ? width * std::fabs(style.size) : 0);
    box.Transform(state.matrix);
    piece->box.UnionNonEmpty(box);
}

CBaseObject* CTextReader::Take(std::optional<Piece>& piece, bool is_mask)
{
    if (!piece) return nullptr;
    if (piece->is_transformed) piece->content.GetGraphics().RestoreState();
    // Some fonts have letters many times as high as their lines.
    qv_rect box = piece->box;
    box.UnionNonEmpty(GetContentBox(target_));
    CRichComposite& shown = is_mask ? piece->content.FinishAsMask(box) : piece->content.Finish(box);
    piece.reset();
    return &shown;
}

} // namespace QV::Content
