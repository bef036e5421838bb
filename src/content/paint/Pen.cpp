/*
 * Changes pens and dash styles, copies pens between contents and turns them into the stroke state
 * that page content uses. Single values are set through `Edit`, whole states at once with
 * `SetState`, which reports the change itself. A pen only points to its dash style, so both have
 * to belong to the same content, and a pen that moves to another content needs a new style there.
 */
#include "content/paint/Pen.h"

namespace QV::Content {

double CDashStyle::GetDash(std::uint32_t index) const
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    return state_.dashes[index];
}

void CDashStyle::AddDash(double length)
{
    Edit(*this, [&] { state_.dashes.push_back(float(length)); });
}

void CDashStyle::Clear()
{
    Edit(*this, [&] { state_.dashes.clear(); });
}

void CDashStyle::SetPhase(double phase)
{
    Edit(*this, [&] { state_.phase = float(phase); });
}

// Replaces dashes and phase together and reports one change.
void CDashStyle::SetState(const State& state)
{
    state_ = state;
    NotifyChanged();
}

CRichPen* CRichPen::FromInterface(IPen* pen, const CRichContent& content)
{
    if (pen && &pen->GetOwner() != &content) ThrowError(Error::InvalidUse);
    return static_cast<CRichPen*>(pen);
}

void CRichPen::SetWidth(double width)
{
    Edit(*this, [&] { state_.width = float(width); });
}

void CRichPen::SetLineCap(PenCap cap)
{
    Edit(*this, [&] { state_.cap = cap; });
}

void CRichPen::SetLineJoin(PenJoin join)
{
    Edit(*this, [&] { state_.join = join; });
}

void CRichPen::SetMiterLimit(double limit)
{
    Edit(*this, [&] { state_.miter_limit = float(limit); });
}

void CRichPen::SetDashStyle(IDashStyle& dashes)
{
    if (&dashes.GetOwner() != static_cast<IRichContent*>(&content_)) ThrowError(Error::InvalidUse);
    // The pen keeps a pointer and no copy, so later edits of the style show in each pen that uses
    // it.
    Edit(*this, [&] { state_.dashes = static_cast<CDashStyle*>(&dashes); });
}

// Doesn't check the owner of the dashes as `SetDashStyle` does: the caller has to pass a style of
// this content.
void CRichPen::SetState(const State& state)
{
    state_ = state;
    NotifyChanged();
}

CRichPen& CRichPen::CloneTo(CRichContent& target)
{
    if (&target == &content_) return *this;
    if (CRichPen* known = target.FindCopy(this)) return *known;
    CRichPen& copy = Create(target, state_.width);
    // This also copies the pointer to the old style, which the next step has to replace.
    copy.state_ = state_;
    if (state_.dashes) {
        copy.state_.dashes = &CDashStyle::Create(target);
        copy.state_.dashes->SetState(state_.dashes->GetState());
    }
    target.NoteCopy(this, &copy);
    return copy;
}

PDF::Content::StrokeState MakeStrokeState(const CRichPen& pen)
{
    const CRichPen::State& values = pen.GetState();
    // A width of -2 is stroked as 2. Cap and join are passed on by number, so the values of their
    // enumerations matter.
    PDF::Content::StrokeState stroke{std::fabs(double(values.width)),
                                     std::int32_t(values.cap),
                                     std::int32_t(values.join),
                                     values.miter_limit,
                                     nullptr,
                                     0};
    if (values.dashes) {
        // A copy of the dashes, which later edits of the style don't reach. Without a style the
        // pointer stays null, while a style without dashes gives an empty list.
        stroke.dashes = std::make_shared<const std::vector<float>>(values.dashes->GetState().dashes);
        stroke.phase = values.dashes->GetState().phase;
    }
    return stroke;
}

IPen& CRichContent::CreatePen(double width)
{
    return CRichPen::Create(*this, width);
}

IDashStyle& CRichContent::CreateDashStyle()
{
    return CDashStyle::Create(*this);
}

} // namespace QV::Content
