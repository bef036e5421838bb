/*
 * Keeps what all objects share: the matrix, the rarer look with clip, mask, mark, state and
 * opacity, and the cached bounds. Setters check their arguments first and then make the change
 * inside `Edit`, while `SetState` puts a whole state back directly and notifies. A look is
 * allocated when one is first needed; until then the object reads the shared plain one. The second
 * half adapts these operations to the interfaces that hosts use.
 */
#include "content/objects/BaseObject.h"

#include "base/Unicode.h"
#include "content/objects/RichCollection.h"
#include "content/paint/Path.h"

namespace QV::Content {

const CBaseObject::Look CBaseObject::PlainLook;

CBaseObject* CBaseObject::FromInterface(IRichObject* object)
{
    // Null when the interface is null or isn't implemented by an object of this library.
    return dynamic_cast<CBaseObject*>(object);
}

CRichContent& CBaseObject::GetRootContent() const
{
    return owner_->GetRootContent();
}

bool CBaseObject::IsInShape() const
{
    return owner_->IsLocked();
}

CBaseObject::Look& CBaseObject::MakeLook()
{
    // Taken from the content's heap, so a look must not be shared with objects of another content.
    if (!look_) look_ = GetRootContent().GetHeap().New<Look>();
    return *look_;
}

void CBaseObject::SetState(const State& state)
{
    matrix_ = state.matrix;
    // An object without a look stays without one if the state is plain. One that has a look must
    // be overwritten even then, or the old values would remain.
    if (look_ || state.look != PlainLook) MakeLook() = state.look;
    NotifyChanged();
}

void CBaseObject::NotifyChanged()
{
    // Zero marks the bounds as unmeasured; the owner is told because its own outline may depend on
    // this object.
    bounds_stamp_ = 0;
    owner_->NotifyChanged();
}

void CBaseObject::SetOwnMatrix(const qv_matrix& matrix)
{
    // Parts of a shape ignore the call silently, even before the matrix is checked.
    if (IsInShape()) return;
    CheckMatrix(matrix);
    Edit(*this, [&] { matrix_ = matrix; });
}

qv_matrix CBaseObject::GetParentMatrix() const
{
    return owner_->GetWorldMatrix();
}

qv_matrix CBaseObject::GetContentMatrix() const
{
    return matrix_ * owner_->GetContentMatrix();
}

void CBaseObject::TransformBelow(const qv_matrix& outer, const qv_matrix& matrix)
{
    if (GetObjectType() == ObjectType::Point) ThrowError(Error::InvalidUse);
    // What stands under a flattened matrix has no place of its own on the page.
    if (outer.IsInvertible()) SetOwnMatrix(matrix_ * outer * matrix * outer.GetInverse());
}

void CBaseObject::SetClip(CPath* path)
{
    if (GetObjectType() == ObjectType::Point) ThrowError(Error::InvalidUse);
    Edit(*this, [&] { MakeLook().clip = path; });
}

void CBaseObject::SetObjectMask(CBaseObject* mask)
{
    if (GetObjectType() == ObjectType::Point) ThrowError(Error::InvalidUse);
    if (mask && (mask->GetObjectType() == ObjectType::Point || mask->GetObjectType() == ObjectType::Group))
        ThrowError(Error::InvalidUse);
    if (mask && &mask->GetRootContent() != &GetRootContent()) ThrowError(Error::InvalidUse);
    // Masks can have masks, so the whole chain is followed to keep it free of loops. If A is
    // masked by B, making A the mask of B reaches B again and throws.
    for (const CBaseObject* next = mask; next; next = next->GetLook().mask)
        if (next == this) ThrowError(Error::InvalidUse);
    Edit(*this, [&] { MakeLook().mask = mask; });
}

CBaseObject* CBaseObject::GetOuterMask() const
{
    CBaseObject* mask = GetLook().mask;
    const bool is_part = mask && mask->GetObjectType() == ObjectType::Raster && GetObjectType() == ObjectType::Raster;
    return is_part ? nullptr : mask;
}

void CBaseObject::SetObjectOpacity(double opacity)
{
    // Written as a negation so that NaN is refused as well.
    if (!(opacity >= 0 && opacity <= 1)) ThrowError(Error::InvalidParam);
    Edit(*this, [&] { MakeLook().opacity = opacity; });
}

void CBaseObject::SetExtState(const CRichExtState* state)
{
    Edit(*this, [&] { MakeLook().state = state; });
}

void CBaseObject::SetMark(CMarkInfo* mark)
{
    Edit(*this, [&] { MakeLook().mark = mark; });
}

CMarkInfo* CBaseObject::SetMarkTag(std::u16string_view tag)
{
    CRichContent& content = GetRootContent();
    if (tag.empty()) {
        // Removing a mark that isn't there makes no edit.
        if (GetLook().mark) SetMark(nullptr);
        return nullptr;
    }
    if (content.GetOptions() & ContentOption::XPS) ThrowError(Error::InvalidUse);
    SetMark(&CMarkInfo::Create(content, tag));
    return GetLook().mark;
}

const qv_rect& CBaseObject::GetParentBounds()
{
    const std::uint32_t stamp = GetRootContent().GetOutlineStamp();
    // Measured again once the content's outline stamp differs from the one stored with the bounds,
    // or after `NotifyChanged` has cleared it.
    if (bounds_stamp_ != stamp) {
        bounds_ = GetOwnBounds();
        bounds_.Transform(matrix_);
        bounds_stamp_ = stamp;
    }
    return bounds_;
}

void CBaseObject::CopyTo(CBaseObject& copy) const
{
    CRichContent& target = copy.GetRootContent();
    Look look = GetLook();
    if (look.mark) look.mark = &look.mark->CloneTo(target);
    // Within one content the copy shares clip, mask and state with the original. Another content
    // needs clones of its own, as these pointers belong to the content they came from.
    if (&target != &GetRootContent()) {
        if (look.clip) look.clip = &look.clip->CloneTo(target);
        if (look.mask) look.mask = &look.mask->Clone(target.GetCollection());
        if (look.state) look.state = look.state->CloneTo(target);
    }
    copy.matrix_ = matrix_;
    copy.flags_ = flags_;
    // The copy is expected to be new: with a plain look nothing is written, so a look it already
    // had would stay.
    if (look != PlainLook) copy.MakeLook() = look;
}

// The operations for hosts that need more than this object.

template<class Interface>
IRichCollection* CRichObject<Interface>::GetCollection() const
{
    return &GetOwner();
}

template<class Interface>
IPath* CRichObject<Interface>::GetClipPath() const
{
    return GetLook().clip;
}

template<class Interface>
void CRichObject<Interface>::SetClipPath(IPath* path)
{
    SetClip(CPath::FromInterface(path, GetRootContent()));
}

template<class Interface>
IRichObject* CRichObject<Interface>::GetMask() const
{
    return ToInterface(GetLook().mask);
}

template<class Interface>
void CRichObject<Interface>::SetMask(IRichObject* mask)
{
    CBaseObject* object = FromInterface(mask);
    // To hosts pictures mask pictures alone. Pages of other formats bring more.
    if (object && object->GetObjectType() == ObjectType::Raster && GetObjectType() != ObjectType::Raster)
        ThrowError(Error::InvalidUse);
    SetObjectMask(object);
}

template<class Interface>
std::u16string CRichObject<Interface>::GetBlendMode() const
{
    const CRichExtState* state = GetLook().state;
    // Empty both for an object without a state and for content that has no objects document.
    return state && GetRootContent().HasObjectsDocument() ? FromUtf8(state->GetBlendMode()) : std::u16string();
}

template<class Interface>
void CRichObject<Interface>::SetBlendMode(std::u16string_view name)
{
    const CRichExtState* state = GetLook().state;
    if (!state && name.empty()) return;
    CRichExtState::Entries entries;
    // Other entries of the state are carried over into a new one, because objects share states and
    // changing the old one would change them all. An empty name becomes "Normal" here, which
    // overrides an earlier mode.
    if (state) entries = state->GetEntries();
    entries["BM"] = {nullptr, name.empty() ? "Normal" : ToUtf8(name)};
    SetExtState(GetRootContent().GetHeap().template New<CRichExtState>(std::move(entries)));
}

template<class Interface>
qv_rect CRichObject<Interface>::GetBounds(const qv_matrix& matrix)
{
    // Only the given matrix is applied. The object's own matrix isn't added, unlike in
    // `GetParentBounds`.
    qv_rect bounds = GetOwnBounds();
    bounds.Transform(matrix);
    return bounds;
}

// The members above are defined in this source and not in the header, so each interface needs its
// instantiation here; a new kind of object without one would fail to link.
template class CRichObject<IRichObject>;
template class CRichObject<IRichGroup>;
template class CRichObject<IRichVector>;
template class CRichObject<IRichRaster>;
template class CRichObject<IRichText>;
template class CRichObject<IRichComposite>;

} // namespace QV::Content
