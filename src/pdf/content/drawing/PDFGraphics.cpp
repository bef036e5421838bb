// The graphics state of the drawing interface, and what it shows by name.
#include "pdf/content/drawing/PDFGraphics.h"

#include "base/Numbers.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/writing/StreamWriter.h"

namespace QV::PDF::Content {

/// What readers will find for a number of a matrix: the content has no more digits. See `IStreamWriter`.
static double AsWritten(double value)
{
    const float stored = float(value);
    constexpr float has_few_decimals = 16;
    return std::fabs(stored) < has_few_decimals ? stored : float(std::round(double(stored) * 1e6) / 1e6);
}

CPDFGraphics::CPDFGraphics(IDictionary& owner, const ISmartPtr<CContentStream>& target)
    : content_(target ? target : MakeRef<CContentStream>()),
      resources_(owner)
{}

void CPDFGraphics::AssumeInitialState()
{
    SState& state = State();
    state.cap = state.join = state.text_mode = 0;
    state.width = 1.f;
    state.miter_limit = 10.f;
    state.horizontal_scale = 100.f;
    state.dashes.emplace();
    state.intent = RenderingIntent::RelativeColorimetric;
    state.rise = state.leading = state.character_spacing = state.word_spacing = 0.;
    state.fill_color = state.stroke_color = SColor{CColorValue(ColorKind::Gray).ToComponents()};
}

StreamPtr CPDFGraphics::GetContentData()
{
    EndText();
    return content_->Write();
}

std::string CPDFGraphics::GetName(Resource category, IObject& object)
{
    std::string& name = names_[{category, &object}];
    if (name.empty()) name = resources_.AddResource(category, &object);
    return name;
}

void CPDFGraphics::SaveState()
{
    EndText();
    states_.push_back(State());
    content_->Add<Operator_q>();
}

void CPDFGraphics::RestoreState()
{
    EndText();
    if (states_.size() == 1) return;
    states_.pop_back();
    content_->Add<Operator_Q>();
}

void CPDFGraphics::Transform(const qv_matrix& matrix)
{
    SaveState();
    ConcatTransform(matrix);
}

// Importers write each transformation as the difference from the last one, so what is kept here must be what the
// content says, or they drift apart.
void CPDFGraphics::ConcatTransform(const qv_matrix& matrix)
{
    EndText();
    const qv_matrix written(AsWritten(matrix.a), AsWritten(matrix.b), AsWritten(matrix.c), AsWritten(matrix.d),
                            AsWritten(matrix.e), AsWritten(matrix.f));
    if (written == qv_matrix()) return;
    content_->AddMatrix<Operator_cm>(written);
    State().matrix = written * State().matrix;
}

void CPDFGraphics::SetLineCap(std::int32_t cap)
{
    if (Change(State().cap, cap)) content_->Add<Operator_J>(cap);
}

void CPDFGraphics::SetLineJoin(std::int32_t join)
{
    if (Change(State().join, join)) content_->Add<Operator_j>(join);
}

void CPDFGraphics::SetLineWidth(float width)
{
    if (Change(State().width, width)) content_->Add<Operator_w>(width);
}

void CPDFGraphics::SetMiterLimit(float limit)
{
    if (Change(State().miter_limit, limit)) content_->Add<Operator_M>(limit);
}

void CPDFGraphics::SetDash(std::span<const float> dashes, float phase)
{
    if (Change(State().dashes, {{dashes.begin(), dashes.end()}, phase})) content_->AddDashes(dashes, phase);
}

void CPDFGraphics::SetPen(const StrokeState& stroke)
{
    if (stroke.dashes)
        SetDash(*stroke.dashes, float(stroke.phase));
    else
        SetDash({}, 0);
    SetLineWidth(float(stroke.width));
    SetLineCap(stroke.cap);
    SetLineJoin(stroke.join);
    SetMiterLimit(float(stroke.miter_limit));
}

void CPDFGraphics::SetRenderingIntent(RenderingIntent intent)
{
    if (Change(State().intent, intent)) content_->Add<Operator_ri>(GetIntentName(intent));
}

void CPDFGraphics::WriteSettings(const std::string& name)
{
    content_->Add<Operator_gs>(name);
    State().settings = name;
}

void CPDFGraphics::SetOpacity(float fill, float stroke, IDictionary* soft_mask)
{
    const bool sets_fill = fill >= 0 && Change(State().fill_alpha, std::min(fill, 1.f));
    const bool sets_stroke = stroke >= 0 && Change(State().stroke_alpha, std::min(stroke, 1.f));
    const bool sets_mask = soft_mask && soft_mask != State().soft_mask;
    if (!sets_fill && !sets_stroke && !sets_mask) return;
    CObjectStorage& storage = GetFactory();
    IDictionary* settings = storage.MakeDictionary();
    if (sets_fill) settings->Set("ca", storage.MakeNumber(*State().fill_alpha));
    if (sets_stroke) settings->Set("CA", storage.MakeNumber(*State().stroke_alpha));
    if (sets_mask) {
        settings->Set("SMask", storage.MakeReference(GetFactory().GetOwner().Import(soft_mask)));
        State().soft_mask = soft_mask;
    }
    WriteSettings(GetSettingsName(*settings));
}

namespace {

/// Equal for values that say the same. What has a number of its own counts by where it is: it may lead anywhere.
void Describe(IObject* value, std::string& text)
{
    value = ResolveObject(value);
    if (!value) {
        text += "null ";
    } else if (value->IsIndirect() || value->GetType() == ObjectType::Stream) {
        text += '@' + std::to_string(reinterpret_cast<std::uintptr_t>(value)) + ' ';
    } else if (IArray* array = As<IArray>(value)) {
        text += '[';
        for (IObject* element : array->GetElements()) Describe(element, text);
        text += ']';
    } else if (IDictionary* dictionary = As<IDictionary>(value)) {
        text += "<<";
        for (const auto& entry : dictionary->GetEntries()) {
            AppendName(text, entry.key);
            text += ' ';
            Describe(entry.value, text);
        }
        text += ">>";
    } else if (const INumeric* number = As<INumeric>(value)) {
        text += FormatShortest(number->GetValue()) + ' ';
    } else if (const IName* name = As<IName>(value)) {
        AppendName(text, name->GetName());
        text += ' ';
    } else if (const IString* string = As<IString>(value)) {
        AppendLiteralString(text, string->GetBytes());
    } else {
        const IBoolean* boolean = As<IBoolean>(value);
        text += boolean && boolean->GetValue() ? "true " : boolean ? "false " : "null ";
    }
}

} // namespace

std::string CPDFGraphics::GetSettingsName(IDictionary& settings)
{
    std::string text;
    Describe(&settings, text);
    std::string& name = settings_names_[text];
    if (!name.empty()) return name;
    if (!settings.IsIndirect()) settings.Set("Type", GetFactory().MakeName("ExtGState"));
    return name = resources_.AddResource(Resource::ExtGState, &settings);
}

void CPDFGraphics::SetExtGState(IDictionary& settings)
{
    if (settings.GetCount() == 0) return;
    const std::string name = GetSettingsName(settings);
    if (State().settings == name) return;
    WriteSettings(name);
    SState& state = State();
    if (settings.GetRaw("LC")) state.cap.reset();
    if (settings.GetRaw("LJ")) state.join.reset();
    if (settings.GetRaw("LW")) state.width.reset();
    if (settings.GetRaw("ML")) state.miter_limit.reset();
    if (settings.GetRaw("D")) state.dashes.reset();
    if (settings.GetRaw("RI")) state.intent.reset();
    if (settings.GetRaw("ca")) state.fill_alpha.reset();
    if (settings.GetRaw("CA")) state.stroke_alpha.reset();
    if (settings.GetRaw("SMask")) state.soft_mask = nullptr;
    if (settings.GetRaw("Font")) state.font = nullptr;
}

template<class CS, class SCN>
void CPDFGraphics::WriteSpecialColor(const SColor& color)
{
    const IName* device = As<IName>(color.space);
    const std::string space = device        ? std::string(device->GetName())
                              : color.space ? GetName(Resource::ColorSpace, *color.space)
                                            : "Pattern";
    content_->Add<CS>(space);
    content_->AddColor<SCN>(color.value.GetFloats(),
                            color.pattern ? GetName(Resource::Pattern, *color.pattern) : std::string());
}

void CPDFGraphics::SetColor(const CColorValue& color, bool stroking, IObject* color_space, IObject* pattern)
{
    const SColor wanted{color.ToComponents(), ResolveObject(color_space), ResolveObject(pattern)};
    const std::span<const float> parts = wanted.value.GetFloats();
    const bool is_special = wanted.space || wanted.pattern;
    if (!is_special && parts.size() != 1 && parts.size() != 3 && parts.size() != 4) return;
    if (!Change(stroking ? State().stroke_color : State().fill_color, wanted)) return;
    CContentStream& content = *content_;
    if (is_special)
        stroking ? WriteSpecialColor<Operator_CS, Operator_SCN>(wanted)
                 : WriteSpecialColor<Operator_cs, Operator_scn>(wanted);
    else if (parts.size() == 1)
        stroking ? void(content.Add<Operator_G>(parts[0])) : void(content.Add<Operator_g>(parts[0]));
    else if (parts.size() == 3)
        stroking ? void(content.Add<Operator_RG>(parts[0], parts[1], parts[2]))
                 : void(content.Add<Operator_rg>(parts[0], parts[1], parts[2]));
    else
        stroking ? void(content.Add<Operator_K>(parts[0], parts[1], parts[2], parts[3]))
                 : void(content.Add<Operator_k>(parts[0], parts[1], parts[2], parts[3]));
}

void CPDFGraphics::DrawXObject(IStreamObject& object, const qv_matrix* matrix, const qv_rect* clip, bool isolate)
{
    EndText();
    isolate = isolate && ((matrix && *matrix != qv_matrix()) || clip);
    if (isolate) SaveState();
    if (matrix) ConcatTransform(*matrix);
    if (clip) Clip(*clip);
    content_->Add<Operator_Do>(GetName(Resource::XObject, object));
    if (isolate) RestoreState();
}

void CPDFGraphics::MarkPoint(std::string_view tag, IDictionary* properties)
{
    if (properties)
        content_->AddMark<Operator_DP>(tag, GetName(Resource::Properties, *properties));
    else
        content_->Add<Operator_MP>(tag);
}

void CPDFGraphics::MarkPointWithProperties(std::string_view tag, IDictionary& properties)
{
    content_->AddMark<Operator_DP>(tag, properties);
}

void CPDFGraphics::BeginMarkedContent(std::string_view tag, IDictionary* properties)
{
    if (properties)
        content_->AddMark<Operator_BDC>(tag, GetName(Resource::Properties, *properties));
    else
        content_->Add<Operator_BMC>(tag);
}

void CPDFGraphics::BeginMarkedContentWithProperties(std::string_view tag, IDictionary& properties)
{
    content_->AddMark<Operator_BDC>(tag, properties);
}

void CPDFGraphics::EndMarkedContent()
{
    content_->Add<Operator_EMC>();
}

} // namespace QV::PDF::Content
