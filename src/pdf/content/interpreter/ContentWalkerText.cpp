// Text, and glyphs that are content themselves.
#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/interpreter/StandInFont.h"
#include "pdf/content/xoforms/ContentCache.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF::Content {

void CContentWalker::Handle(const Operator_BT&)
{
    GetState().text.matrix = GetState().text.line_matrix = {};
    is_text_placed_ = true;
    receiver_.BeginText();
}

void CContentWalker::Handle(const Operator_ET&)
{
    receiver_.EndText();
}

void CContentWalker::Handle(const Operator_Tc& op)
{
    GetState().text.character_spacing = op.spacing;
}
void CContentWalker::Handle(const Operator_Tw& op)
{
    GetState().text.word_spacing = op.spacing;
}
void CContentWalker::Handle(const Operator_Tz& op)
{
    GetState().text.horizontal_scale = op.scale / 100;
}
void CContentWalker::Handle(const Operator_TL& op)
{
    GetState().text.leading = op.leading;
}
void CContentWalker::Handle(const Operator_Tr& op)
{
    GetState().text.mode = op.mode;
}
void CContentWalker::Handle(const Operator_Ts& op)
{
    GetState().text.rise = op.rise;
}

void CContentWalker::Handle(const Operator_Tf& op)
{
    TextState& text = GetState().text;
    text.size = op.size;
    text.font = IFontEx::FromObject(As<IDictionary>(FindResource("Font", op.font)));
    if (!text.font && IsLost("Font", op.font)) text.font = GetStandInFont(service_);
}

void CContentWalker::MoveText(double x, double y)
{
    TextState& text = GetState().text;
    text.matrix = text.line_matrix = qv_matrix::Translation(x, y) * text.line_matrix;
    is_text_placed_ = true;
}

void CContentWalker::Handle(const Operator_Td& op)
{
    MoveText(op.x, op.y);
}

void CContentWalker::Handle(const Operator_TD& op)
{
    GetState().text.leading = -op.y;
    MoveText(op.x, op.y);
}

void CContentWalker::Handle(const Operator_Tm& op)
{
    GetState().text.matrix = GetState().text.line_matrix = op.GetMatrix();
    is_text_placed_ = true;
}

void CContentWalker::Handle(const Operator_T_a&)
{
    MoveText(0, -GetState().text.leading);
}

void CContentWalker::Handle(const Operator_Tj& op)
{
    ShowString(op.text);
}

void CContentWalker::Handle(const Operator_q_1& op)
{
    MoveText(0, -GetState().text.leading);
    ShowString(op.text);
}

void CContentWalker::Handle(const Operator_q_2& op)
{
    GetState().text.word_spacing = op.word_spacing;
    GetState().text.character_spacing = op.character_spacing;
    MoveText(0, -GetState().text.leading);
    ShowString(op.text);
}

void CContentWalker::Handle(const Operator_TJ& op)
{
    if (!op.items) return;
    gathered_.clear();
    std::uint32_t number = 0;
    for (const COperand& item : *op.items) {
        TextState& text = GetState().text;
        if (item.GetKind() == OperandKind::String)
            ShowText(item.GetString(), number);
        else if (item.IsNumber())
            text.matrix = GetTextMove(text, -item.GetNumber() / 1000 * text.size) * text.matrix;
        ++number;
    }
    ShowGathered();
}

void CContentWalker::ShowString(std::string_view text)
{
    gathered_.clear();
    ShowText(text);
    ShowGathered();
}

void CContentWalker::ShowGathered()
{
    if (!gathered_.empty()) receiver_.ShowGlyphs(gathered_);
    gathered_.clear();
}

void CContentWalker::GatherGlyphs(std::string_view bytes, std::uint32_t item)
{
    constexpr std::size_t most = 256;
    TextState& text = GetState().text;
    TextOrigin origin{GetOperatorNumber(), item, 0, 0};
    CTextCodes codes(text, bytes);
    while (codes.Next()) {
        const TextCode& code = codes.Get();
        origin.begin = code.begin, origin.end = code.end;
        gathered_.push_back({*text.font, code.code, code.width, code.matrix, origin});
        if (gathered_.size() == most) ShowGathered();
    }
    text.matrix = codes.GetTextMatrix();
}

void CContentWalker::ShowText(std::string_view bytes, std::uint32_t item)
{
    // The glyphs' own content may change the state; the text goes on with its own.
    const ISmartPtr<IFontEx> font = GetState().text.font;
    if (!font || !TakeSteps(bytes.size())) return;
    const qv_matrix before = GetState().text.matrix;
    const bool has_content = font->GetFontType() == FontType::Type3 && receiver_.WantsGlyphContent();
    const bool is_visible = receiver_.IsVisible();
    if (is_visible && !has_content && receiver_.TakesStrings()) return GatherGlyphs(bytes, item);
    TextOrigin origin{GetOperatorNumber(), item, 0, 0};
    CTextCodes codes(GetState().text, bytes);
    while (codes.Next()) {
        if (!is_visible) continue;
        const TextCode& code = codes.Get();
        origin.begin = code.begin, origin.end = code.end;
        receiver_.ShowGlyph({*font, code.code, code.width, code.matrix, origin});
        if (has_content) ShowGlyphContent(code.code, code.matrix);
    }
    GetState().text.matrix = codes.GetTextMatrix();
    const bool is_placed = std::exchange(is_text_placed_, false);
    origin.begin = 0, origin.end = std::uint32_t(bytes.size());
    if (is_visible) receiver_.ShowText({*font, bytes, before, codes.GetTextMatrix(), is_placed, origin});
}

/// Runs the glyph's procedure to its end, since the text behind it has to wait.
void CContentWalker::ShowGlyphContent(std::uint32_t code, const qv_matrix& matrix)
{
    IFontEx& font = *GetState().text.font;
    if (GetState().text.mode == 3) return;
    IStreamObject* procedure = GetGlyphProcedure(font, code);
    IDocObject* wrapper = QueryInterface<IDocObject>(&font);
    if (!procedure || !wrapper || !CanEnter(*procedure)) return;
    IDictionary& dictionary = wrapper->GetObject();
    IDictionary* resources = dictionary.GetDictionary("Resources");
    if (!resources) resources = GetResources();
    ISmartPtr<CContentStream> content = GetSharedContent(*procedure, resources);

    Save();
    GraphicsState& state = GetState();
    state.matrix = GetGlyphUnits(dictionary) * matrix * state.matrix;
    state.text = {};
    state.is_in_glyph = true;
    receiver_.BeginGlyph(*content);
    const std::size_t outer = frames_.size();
    Push({{std::move(content), resources, procedure}, nullptr});
    RunDownTo(outer, 0);
    receiver_.EndGlyph();
    Restore();
}

// d1. The glyph is a mere shape, however it is drawn.
void CContentWalker::Handle(const Operator_d1&)
{
    GetState().stroke_color = GetState().fill_color;
    GetState().stroke_alpha = GetState().fill_alpha;
    GetState().are_colors_locked = true;
}

} // namespace QV::PDF::Content
