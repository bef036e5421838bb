// Pens, and the settings of `gs`.
#include "pdf/content/colors/Function.h"
#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF::Content {

void CContentWalker::Handle(const Operator_w& op)
{
    GetState().stroke.width = std::fabs(op.width);
}

void CContentWalker::Handle(const Operator_J& op)
{
    if (op.cap >= 0 && op.cap <= 2) GetState().stroke.cap = op.cap;
}

void CContentWalker::Handle(const Operator_j& op)
{
    if (op.join >= 0 && op.join <= 2) GetState().stroke.join = op.join;
}

void CContentWalker::Handle(const Operator_M& op)
{
    GetState().stroke.miter_limit = op.limit;
}

void CContentWalker::Handle(const Operator_d& op)
{
    auto dashes = std::make_shared<std::vector<float>>();
    if (op.dashes)
        for (const COperand& dash : *op.dashes) dashes->push_back(dash.GetNumber());
    GetState().stroke.dashes = std::move(dashes);
    GetState().stroke.phase = op.phase;
}

void CContentWalker::Handle(const Operator_ri& op)
{
    GetState().intent = IntentFromName(op.intent);
}

void CContentWalker::Handle(const Operator_gs& op)
{
    IDictionary* settings = As<IDictionary>(FindResource("ExtGState", op.name));
    if (!settings) return;
    ApplyExtGState(*settings);
    receiver_.ApplySettings(*settings);
}

void CContentWalker::ApplyDashes(IArray* array)
{
    if (!array || array->GetCount() < 2) return;
    auto dashes = std::make_shared<std::vector<float>>(ReadNumbers(array->GetArray(0)));
    GetState().stroke.dashes = std::move(dashes);
    const INumeric* phase = array->GetNumeric(1);
    GetState().stroke.phase = phase ? phase->GetValue() : 0;
}

void CContentWalker::ApplyExtGState(IDictionary& settings)
{
    GraphicsState& state = GetState();
    for (const auto& entry : settings.GetEntries()) {
        IObject* value = ResolveObject(entry.value);
        const INumeric* number = As<INumeric>(value);
        const float limited = number ? float(std::clamp(number->GetValue(), 0.0, 1.0)) : 1;
        if (entry.key == "LW" && number) state.stroke.width = std::fabs(number->GetValue());
        if (entry.key == "LC" && number) Handle(Operator_J(number->GetInteger()));
        if (entry.key == "LJ" && number) Handle(Operator_j(number->GetInteger()));
        if (entry.key == "ML" && number) state.stroke.miter_limit = number->GetValue();
        if (entry.key == "D") ApplyDashes(As<IArray>(value));
        if (entry.key == "RI" && As<IName>(value)) state.intent = IntentFromName(As<IName>(value)->GetName());
        if (entry.key == "CA" && number) state.stroke_alpha = limited;
        if (entry.key == "ca" && number) state.fill_alpha = limited;
        if (entry.key == "BM") state.blend_mode = ReadBlendMode(value);
        if (entry.key == "SA" && As<IBoolean>(value)) state.adjusts_strokes = As<IBoolean>(value)->GetValue();
        if (entry.key == "SMask") {
            state.soft_mask = As<IDictionary>(value);
            state.soft_mask_matrix = state.matrix;
        }
        if (IArray* font = entry.key == "Font" ? As<IArray>(value) : nullptr; font && font->GetCount() > 1) {
            state.text.font = IFontEx::FromObject(font->GetDictionary(0));
            state.text.size = font->GetNumeric(1) ? font->GetNumeric(1)->GetValue() : 0;
        }
    }
}

} // namespace QV::PDF::Content
