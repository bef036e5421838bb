#include "content/convert/ObjectReader.h"

#include "base/Unicode.h"
#include "content/Drawings.h"
#include "content/convert/KeptContent.h"
#include "content/objects/MarkPoint.h"
#include "content/objects/RichRaster.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/images/ImageRaster.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/core/reading/CharClass.h"
#include "platform/Log.h"

namespace QV::Content {

using Drawing::FillRule;
using PDF::Content::GraphicsState;
using PDF::Content::PathPaint;

/// Forms begin with the state of whoever shows them. Their objects leave colours to that one, as long as no operator
/// sets their components; lines and text get what they have here.
static GraphicsState GetInitialState(const CRichContent& target)
{
    GraphicsState state;
    if (const auto& outer = target.GetOuterState()) state.stroke = outer->stroke, state.text = outer->text;
    IRichContentProvider* provider = target.GetProvider();
    if (provider && provider->GetForm()) state.fill_color.count = state.stroke_color.count = 0;
    return state;
}

/// Content that stands outside of pages has objects in a document of its own.
static PDF::IDOMService& GetObjectsDocument(const CRichContent& target)
{
    PDF::IDOMService* document = target.GetDocument() ? target.GetDocument() : target.GetObjectsDocument();
    if (!document) ThrowError(Error::InvalidUse);
    return *document;
}

CObjectReader::CObjectReader(CRichContent& target)
    : target_(target),
      document_(GetObjectsDocument(target)),
      walker_(*this, document_, GetInitialState(target)),
      groups_(target),
      paints_(target, document_),
      text_(target)
{}

void CObjectReader::Read(const ISmartPtr<PDF::Content::CContentStream>& content, PDF::IDictionary* resources,
                         PDF::IDictionary* outer)
{
    constexpr std::uint32_t operators_at_once = 1000;
    Log::WriteLine(6, "PDF2RC >");
    if (outer && outer != resources) walker_.Begin(MakeRef<PDF::Content::CContentStream>(), outer);
    walker_.Begin(content, resources);
    while (!failure_ && walker_.Run(operators_at_once)) {
    }
    Try([&] {
        FinishText();
        groups_.Finish();
    });
    if (failure_) ThrowError(failure_);
    if (!walker_.IsComplete() || walker_.IsCutOff()) ThrowError(Error::InvalidFormat);
    Log::WriteLine(6, "PDF2RC <");
}

template<class Action>
void CObjectReader::Try(Action action)
{
    if (failure_) return;
    try {
        action();
    } catch (const CException& error) {
        failure_ = error.GetCode();
    }
}

void CObjectReader::SaveState()
{
    settings_.push_back(settings_.back());
    groups_.SaveState();
}

void CObjectReader::RestoreState()
{
    Try([&] {
        if (settings_.back() != settings_[settings_.size() - 2] || groups_.HasOwnClip()) FinishText();
        groups_.RestoreState();
    });
    settings_.pop_back();
}

void CObjectReader::FinishText()
{
    if (CRichText* text = text_.TakeText()) groups_.Add(*text, text->GetOwnMatrix(), {.state = settings_.back()});
}

/// Masks are no groups of the content: each new one takes the place of the last.
void CObjectReader::FollowMask()
{
    const GraphicsState& state = GetState();
    PDF::IStreamObject* form = state.soft_mask ? state.soft_mask->GetStream("G") : nullptr;
    PDF::IDictionary* mask = form ? state.soft_mask : nullptr;
    if (mask == mask_ && (!mask || state.soft_mask_matrix == mask_matrix_)) return;
    FinishText();
    mask_ = mask;
    mask_matrix_ = state.soft_mask_matrix;
    if (!mask) return groups_.SetMask(nullptr, {});
    CRichComposite& shown = MakeObject<CRichComposite>();
    shown.SetPaint({.form = PDF::CXOForm::FromObject(form), .mask_dictionary = mask});
    groups_.SetMask(&shown, mask_matrix_);
}

void CObjectReader::AddObject(CBaseObject& object, const qv_matrix& matrix, double opacity)
{
    FinishText();
    FollowMask();
    CGroupBuilder::Look look = object.GetLook();
    look.state = settings_.back();
    look.opacity = opacity;
    groups_.Add(object, matrix, look);
}

void CObjectReader::ApplySettings(PDF::IDictionary& settings)
{
    Try([&] {
        const CRichExtState* changed = paints_.Apply(settings, settings_.back());
        if (changed != settings_.back()) FinishText();
        settings_.back() = changed;
        FollowMask();
    });
}

// Paths.

void CObjectReader::AddVector(const PathPaint& paint)
{
    const GraphicsState& state = GetState();
    CRichVector::Paint shown;
    if (paint.fill) shown.fill = paints_.GetBrush(state, false);
    if (paint.stroke) shown.stroke = paints_.GetBrush(state, true);
    if (paint.stroke) shown.pen = paints_.GetPen(state.stroke);
    if (!shown.fill && !shown.stroke) return;
    shown.path = &path_.Store(target_, paint.fill == FillRule::NonZero);
    CRichVector& object = MakeObject<CRichVector>();
    object.SetPaint(shown);
    AddObject(object, state.matrix, 1);
}

/// Some forms end with `W` and no path for it. Readers clip with the next one then, wherever it stands.
static std::optional<FillRule> FindLeftClip(PDF::IStreamObject& form)
{
    const StreamPtr data = form.GetDecodedData();
    char end[16];
    const auto length = std::uint32_t(data ? std::min<std::uint64_t>(data->GetSize(), sizeof end) : 0);
    if (!length) return std::nullopt;
    data->Seek(data->GetSize() - length);
    std::string_view tail(end, data->Read(end, length));
    while (!tail.empty() && PDF::IsWhitespace(tail.back())) tail.remove_suffix(1);
    const bool is_even_odd = tail.ends_with('*');
    if (is_even_odd) tail.remove_suffix(1);
    if (!tail.ends_with('W') || (tail.size() > 1 && PDF::IsRegular(tail[tail.size() - 2]))) return std::nullopt;
    return is_even_odd ? FillRule::EvenOdd : FillRule::NonZero;
}

void CObjectReader::PaintPath(const PathPaint& own_paint)
{
    PathPaint paint = own_paint;
    if (const auto left = std::exchange(left_clip_, std::nullopt); !paint.clip) paint.clip = left;
    Try([&] {
        if (!path_.IsEmpty() && (paint.fill || paint.stroke)) AddVector(paint);
        if (!paint.clip || path_.IsEmpty()) return;
        FinishText();
        groups_.Clip(path_, *paint.clip == FillRule::NonZero, GetState().matrix);
    });
    path_.Clear();
}

// Text.

void CObjectReader::BeginText()
{
    Try([&] { FinishText(); });
}

void CObjectReader::ShowText(const PDF::Content::ShownText& text)
{
    Try([&] {
        FollowMask();
        const GraphicsState& state = GetState();
        CRichVector::Paint paint;
        if (state.text.IsFilled()) paint.fill = paints_.GetBrush(state, false);
        if (state.text.IsStroked()) {
            paint.stroke = paints_.GetBrush(state, true);
            paint.pen = paints_.GetPen(state.stroke);
        }
        if (!text_.GoesOn(text, state)) FinishText();
        text_.Show(text, state, paint, *walker_.GetLevel().content);
    });
}

void CObjectReader::EndText()
{
    Try([&] {
        CBaseObject* clip = text_.TakeClip();
        if (!clip) return;
        FinishText();
        groups_.ClipToObject(*clip, {});
    });
}

// Pictures, shadings and forms.

void CObjectReader::AddImage(PDF::IStreamObject& image, bool is_inline)
{
    const ISmartPtr<PDF::IXOImage> picture = PDF::CXOImage::FromObject(&image);
    if (!picture || picture->GetWidth() <= 0 || picture->GetHeight() <= 0) return;
    const GraphicsState& state = GetState();
    CRichRaster& object = MakeObject<CRichRaster>();
    CRichRaster::Paint paint{.image = picture, .is_inline = is_inline};
    if (picture->IsImageMask()) paint.brush = paints_.GetBrush(state, false);
    object.SetPaint(paint);
    if (const ISmartPtr<PDF::IXOImage> mask = picture->GetMaskImage()) {
        CRichRaster& own_mask = MakeObject<CRichRaster>();
        own_mask.SetPaint({.image = mask});
        object.SetObjectMask(&own_mask);
    }
    const qv_matrix pixels = qv_matrix::Scaling(1.0 / picture->GetWidth(), 1.0 / picture->GetHeight());
    // Stencils are as opaque as what they are painted with.
    AddObject(object, pixels * state.matrix, paint.brush ? 1 : state.fill_alpha);
}

void CObjectReader::DrawImage(PDF::IStreamObject& image)
{
    Try([&] { AddImage(image, false); });
}

void CObjectReader::DrawInlineImage(const PDF::Content::Operator_BI& image, PDF::IDictionary* resources)
{
    if (!image.parameters) return;
    Try([&] { AddImage(*PDF::GetImageObject(image, document_, resources), true); });
}

static double GetNumberAt(const PDF::IArray& numbers, std::uint32_t index)
{
    const PDF::INumeric* number = numbers.GetNumeric(index);
    return number ? number->GetValue() : 0;
}

/// Around the circles of a gradient that ends with them.
static std::optional<qv_rect> GetCirclesArea(PDF::IDictionary& shading)
{
    PDF::IArray* extend = shading.GetArray("Extend");
    for (std::uint32_t end = 0; extend && end < extend->GetCount(); ++end) {
        const auto* goes_on = PDF::As<PDF::IBoolean>(extend->Get(end));
        if (goes_on && goes_on->GetValue()) return std::nullopt;
    }
    const PDF::IArray* circles = shading.GetArray("Coords");
    if (!circles || circles->GetCount() != 6) return std::nullopt;
    const auto get_box = [&](std::uint32_t first) {
        const double radius = std::fabs(GetNumberAt(*circles, first + 2));
        return qv_rect(GetNumberAt(*circles, first) - radius, GetNumberAt(*circles, first + 1) - radius, 2 * radius,
                       2 * radius);
    };
    qv_rect area = get_box(0);
    area.UnionInPlace(get_box(3));
    return area;
}

/// The corners of what the others say that they cover.
static std::optional<qv_rect> GetDecodedArea(PDF::IDictionary& shading)
{
    PDF::IArray* decode = shading.GetArray("Decode");
    if (!decode || decode->GetCount() < 4) return std::nullopt;
    return qv_rect(qv_point(GetNumberAt(*decode, 0), GetNumberAt(*decode, 2)),
                   qv_point(GetNumberAt(*decode, 1), GetNumberAt(*decode, 3)));
}

/// What a shading covers at most; nothing when that is all.
static std::optional<qv_rect> GetShadingArea(PDF::IDictionary& shading)
{
    const double type = shading.GetNumber("ShadingType", 0);
    const std::optional<qv_rect> covered = type == 3   ? GetCirclesArea(shading)
                                           : type >= 4 ? GetDecodedArea(shading)
                                                       : std::nullopt;
    if (!covered) return covered;
    const qv_rect& area = *covered;
    // Edges are not to be cut.
    const double margin = (area.width + area.height) / 100;
    return qv_rect(area.x - margin, area.y - margin, area.width + 2 * margin, area.height + 2 * margin);
}

CRichComposite& CObjectReader::MakeShading(PDF::IDictionary& shading, qv_rect area)
{
    // Small ones are the same wherever they are shown. Most claim more than any page, though.
    const std::optional<qv_rect> whole = GetShadingArea(shading);
    if (whole && !whole->IsEmpty() && whole->width <= area.width && whole->height <= area.height) area = *whole;
    ISmartPtr<PDF::IXOFormEx>& known = shadings_[{&shading, {area.x, area.y, area.width, area.height}}];
    if (known) {
        CRichComposite& object = MakeObject<CRichComposite>();
        object.SetPaint({.form = known});
        return object;
    }
    CKeptContent kept(target_);
    PDF::CContentResources resources(kept.GetGraphics().GetResources());
    const std::string name = resources.AddResource(PDF::Resource::Shading, &shading);
    kept.GetGraphics().GetContent().Add<PDF::Content::Operator_sh>(name);
    CRichComposite& object = kept.Finish(area);
    known = object.GetPaint().form;
    return object;
}

/// What a shading without a box fills. Of a page that is all of it: somebody may widen what shows.
static qv_rect GetPaintedArea(const CRichContent& target)
{
    const auto* page = dynamic_cast<const PDF::IPage*>(target.GetProvider());
    if (!page) return GetContentBox(target);
    qv_rect box = page->GetMediaBox();
    box.Normalize();
    return box;
}

void CObjectReader::AddShading(PDF::IDictionary& shading)
{
    const GraphicsState& state = GetState();
    if (!state.matrix.IsInvertible()) return;
    qv_rect area = GetPaintedArea(target_);
    area.Transform(state.matrix.GetInverse());
    if (CBaseBrush* brush = paints_.GetShadingBrush(shading, state)) {
        if (PDF::IArray* box = shading.GetArray("BBox"))
            area = PDF::ArrayToRect(box);
        else if (const std::optional<qv_rect> covered = GetShadingArea(shading); covered && !covered->IsEmpty())
            area = area.Intersect(*covered);
        CPath& path = CPath::Create(target_);
        path.AddRectangle(area, true, true);
        CRichVector& object = MakeObject<CRichVector>();
        object.SetPaint({.path = &path, .fill = brush});
        return AddObject(object, state.matrix, 1);
    }
    // What was kept in a form once holds nothing but this: it would be kept in one more form, and so on.
    const bool is_kept = target_.GetProvider()->GetForm() && walker_.GetLevel().content->GetOperators().size() == 1;
    if (is_kept) ThrowError(Error::InvalidFormat);
    AddObject(MakeShading(shading, area), state.matrix, state.fill_alpha);
}

void CObjectReader::PaintShading(PDF::IDictionary& shading)
{
    Try([&] { AddShading(shading); });
}

std::shared_ptr<const SOuterState> CObjectReader::GetOuterState()
{
    const GraphicsState& state = GetState();
    const auto get_values = [](const PDF::Content::StrokeState& stroke, const PDF::Content::TextState& text) {
        return std::tie(stroke.width, stroke.cap, stroke.join, stroke.miter_limit, stroke.dashes, stroke.phase,
                        text.character_spacing, text.word_spacing, text.horizontal_scale, text.leading, text.size,
                        text.rise, text.mode, text.font);
    };
    if (!outer_ || get_values(outer_->stroke, outer_->text) != get_values(state.stroke, state.text)) {
        const auto outer = std::make_shared<SOuterState>(SOuterState{state.stroke, state.text});
        outer->text.matrix = outer->text.line_matrix = {};
        outer_ = outer;
    }
    return outer_;
}

bool CObjectReader::TakeForm(PDF::IStreamObject& form)
{
    Try([&] {
        const ISmartPtr<PDF::IXOFormEx> shown = PDF::CXOForm::FromObject(&form);
        if (!shown) return;
        const auto [clip, is_new] = left_clips_.try_emplace(&form);
        if (is_new) clip->second = FindLeftClip(form);
        if (clip->second) left_clip_ = clip->second;
        const GraphicsState& state = GetState();
        CRichComposite& object = MakeObject<CRichComposite>();
        CRichComposite::Paint paint{.form = shown};
        paint.inherited = {nullptr, paints_.GetBrush(state, false), paints_.GetBrush(state, true),
                           paints_.GetPen(state.stroke)};
        paint.outer = GetOuterState();
        if (BorrowsResources(form, target_.GetFallbackResources())) paint.resources = target_.GetFallbackResources();
        object.SetPaint(paint);
        AddObject(object, state.matrix, state.fill_alpha);
    });
    return true;
}

// Marked content.

CMarkInfo& CObjectReader::MakeMark(std::string_view tag, PDF::IDictionary* properties)
{
    using namespace PDF::Content;
    if (properties) return CMarkInfo::Create(target_, FromUtf8(tag), PDF::CreateMarkProperties(*properties));
    const IOperator& op = *walker_.GetLevel().content->GetOperators()[walker_.GetOperatorNumber()];
    COperandDict* list = op.GetId() == OperatorId::BDC  ? static_cast<const Operator_BDC&>(op).properties
                         : op.GetId() == OperatorId::DP ? static_cast<const Operator_DP&>(op).properties
                                                        : nullptr;
    auto* copy = list
                     ? PDF::As<PDF::IDictionary>(PDF::Content::MakeObject(document_.GetObjectStorage(), COperand(list)))
                     : nullptr;
    return CMarkInfo::Create(target_, FromUtf8(tag), copy ? PDF::CreateMarkProperties(*copy, true) : nullptr);
}

void CObjectReader::BeginMarkedContent(std::string_view tag, PDF::IDictionary* properties)
{
    Try([&] {
        FinishText();
        groups_.BeginMark(MakeMark(tag, properties), GetState().matrix);
    });
}

void CObjectReader::EndMarkedContent()
{
    Try([&] {
        FinishText();
        groups_.EndMark();
    });
}

void CObjectReader::AddMarkPoint(std::string_view tag, PDF::IDictionary* properties)
{
    Try([&] {
        const std::u16string name = FromUtf8(tag);
        if (name == MarkTag::Content || name == MarkTag::Start) return;
        FinishText();
        groups_.Add(MakeObject<CMarkPoint>(), {}, {.mark = &MakeMark(tag, properties)});
    });
}

void ConvertContentToRichContent(const ISmartPtr<PDF::Content::CContentStream>& content, PDF::IDictionary* resources,
                                 IRichContentEx& target)
{
    PDF::IDictionary* outer = target.GetFallbackResources();
    // What has no resources of its own goes on using these.
    target.SetFallbackResources(resources);
    if (content) CObjectReader(*QueryInterface<CRichContent>(&target)).Read(content, resources, outer);
}

} // namespace QV::Content
