#include "content/convert/GroupBuilder.h"

#include "content/Limits.h"

namespace QV::Content {

CGroupBuilder::CGroupBuilder(CRichContent& target) : target_(target), groups_(1) {}

CGroupBuilder::Group CGroupBuilder::Group::Reopen() const
{
    return {kind, depth, matrix, clip, is_non_zero, clip_box, mask, mark, {}};
}

void CGroupBuilder::Open(Group&& group)
{
    if (groups_.size() > Limits::NestedGroups) ThrowError(Error::InvalidFormat);
    group.depth = depth_;
    groups_.push_back(std::move(group));
}

void CGroupBuilder::Add(CBaseObject& object, const qv_matrix& matrix, const Look& look)
{
    if (matrix.IsInvertible()) groups_.back().objects.push_back({&object, matrix, look});
}

template<class IsOver>
void CGroupBuilder::Close(IsOver is_over)
{
    const auto first = std::find_if(groups_.begin() + 1, groups_.end(), is_over);
    const std::size_t kept = first - groups_.begin();
    std::vector<Group> reopened;
    while (groups_.size() > kept) {
        if (!is_over(groups_.back())) reopened.push_back(groups_.back().Reopen());
        CloseInnermost();
    }
    reopened_ += reopened.size();
    if (reopened_ > Limits::ReopenedGroups) ThrowError(Error::InvalidFormat);
    groups_.insert(groups_.end(), std::make_move_iterator(reopened.rbegin()), std::make_move_iterator(reopened.rend()));
}

bool CGroupBuilder::HasOwnClip() const
{
    return std::any_of(groups_.rbegin(), groups_.rend(),
                       [&](const Group& group) { return group.kind == Kind::Clip && group.depth == depth_; });
}

void CGroupBuilder::RestoreState()
{
    if (depth_ == 0) return;
    --depth_;
    Close([&](const Group& group) { return group.kind == Kind::Clip && group.depth > depth_; });
}

/// An upright rectangle within an upright rectangle needs no group of its own: some pages clip thousands of times.
/// False when there is something left to open.
bool CGroupBuilder::CutWithClipAround(Group& clip)
{
    const auto outer =
        std::find_if(groups_.rbegin(), groups_.rend(), [](const Group& group) { return group.kind != Kind::Mark; });
    const Group& around = *outer;
    if (!clip.clip_box || around.kind != Kind::Clip || !around.clip_box) return false;
    if (clip.clip_box->ContainsRect(*around.clip_box)) return true;
    // The one around is still needed once this one has ended, or the sequence between them.
    if (around.depth != depth_ || outer != groups_.rbegin()) return false;
    if (!around.clip_box->ContainsRect(*clip.clip_box)) {
        qv_rect common = *clip.clip_box;
        common.Intersect(*around.clip_box);
        clip.clip_box = common;
        common.Transform(clip.matrix.GetInverse());
        CPathBuffer path;
        path.MoveTo(common.GetOrigin());
        for (const qv_point& corner : {common.GetBottomRight(), common.GetTopRight(), common.GetTopLeft()})
            path.LineTo(corner);
        path.Close();
        clip.clip = std::make_shared<const CPathBuffer>(std::move(path));
    }
    CloseInnermost();
    return false;
}

void CGroupBuilder::Clip(const CPathBuffer& path, bool non_zero, const qv_matrix& matrix)
{
    if (path.IsEmpty()) return;
    Group clip{.kind = Kind::Clip, .matrix = matrix, .is_non_zero = non_zero, .clip_box = path.GetUprightBox(matrix)};
    clip.clip = std::make_shared<const CPathBuffer>(path);
    if (!CutWithClipAround(clip)) Open(std::move(clip));
}

void CGroupBuilder::ClipToObject(CBaseObject& mask, const qv_matrix& matrix)
{
    Open({.kind = Kind::Clip, .matrix = matrix, .mask = &mask});
}

void CGroupBuilder::BeginMark(CMarkInfo& mark, const qv_matrix& matrix)
{
    // The sequence may go on where the page is no longer flattened.
    Open({.kind = Kind::Mark, .matrix = matrix.IsInvertible() ? matrix : qv_matrix(), .mark = &mark});
}

void CGroupBuilder::EndMark()
{
    const auto last =
        std::find_if(groups_.rbegin(), groups_.rend(), [](const Group& group) { return group.kind == Kind::Mark; });
    if (last == groups_.rend()) return;
    const Group* ended = &*last;
    Close([&](const Group& group) { return &group == ended; });
}

void CGroupBuilder::SetMask(CBaseObject* mask, const qv_matrix& matrix)
{
    Close([](const Group& group) { return group.kind == Kind::Mask; });
    if (mask) Open({.kind = Kind::Mask, .matrix = matrix, .mask = mask});
}

/// Gives clip and mark to a single object. False when it needs a group.
bool CGroupBuilder::Absorb(const Group& group)
{
    if (group.objects.size() != 1 || group.mask) return false;
    Placed only = group.objects.front();
    const ObjectType type = only.object->GetObjectType();
    if (type == ObjectType::Group || type == ObjectType::Point) return false;
    if (group.mark) {
        const std::u16string& tag = group.mark->GetTagName();
        if (only.look.mark || tag == MarkTag::Group || tag == MarkTag::Shape) return false;
        only.look.mark = group.mark;
    }
    if (group.clip) {
        if (only.look.clip) return false;
        const qv_matrix own = only.object->GetInnerMatrix() * only.matrix;
        const qv_matrix mapped = own == group.matrix ? qv_matrix() : group.matrix * own.GetInverse();
        only.look.clip = &group.clip->Store(target_, group.is_non_zero, mapped);
    }
    groups_.back().objects.push_back(only);
    return true;
}

/// The matrix that a group of ours had when it was written.
static qv_matrix ReadGroupMatrix(const CMarkInfo& mark)
{
    const ISmartPtr<IMarkPropertiesEx> properties = mark.GetProperties();
    const auto read = [&](std::u16string_view key, double otherwise) {
        const bool is_number = properties && properties->GetType(key) == PDF::PropertyType::Number;
        return is_number ? properties->GetNumber(key) : otherwise;
    };
    const qv_matrix matrix(read(u"m11", 1), read(u"m12", 0), read(u"m21", 0), read(u"m22", 1), read(u"dx", 0),
                           read(u"dy", 0));
    return matrix.IsInvertible() ? matrix : qv_matrix();
}

void CGroupBuilder::Fill(CRichCollection& list, const std::vector<Placed>& objects, const qv_matrix& matrix)
{
    const qv_matrix inverse = matrix.GetInverse();
    for (const Placed& placed : objects) {
        list.Append(*placed.object);
        // Exactly nothing where the object didn't move.
        placed.object->SetState({placed.matrix == matrix ? qv_matrix() : placed.matrix * inverse, placed.look});
    }
    const bool is_large = objects.size() > Limits::LargeGroup;
    if (is_large && target_.GetOptions() & ContentOption::SplitLarge) list.SplitIntoGroups(Limits::PartOfLargeGroup);
}

CRichGroup& CGroupBuilder::MakeGroup(Group& group)
{
    CRichGroup& made = *target_.GetHeap().New<CRichGroup>(target_.GetCollection());
    const std::u16string_view tag = group.mark ? std::u16string_view(group.mark->GetTagName()) : u"";
    if (tag == MarkTag::Group) group.matrix = ReadGroupMatrix(*group.mark) * group.matrix;
    if (tag == MarkTag::Shape && !group.objects.empty()) group.matrix = group.objects.front().matrix;
    Fill(made.GetChildList(), group.objects, group.matrix);
    return made;
}

void CGroupBuilder::CloseInnermost()
{
    Group group = std::move(groups_.back());
    groups_.pop_back();
    // Somebody may want to fill a group of his own.
    const bool is_kept = group.mark && group.mark->GetTagName() == MarkTag::Group;
    if ((group.objects.empty() && !is_kept) || !group.matrix.IsInvertible() || Absorb(group)) return;
    CRichGroup& made = MakeGroup(group);
    Look look{.mask = group.mask, .mark = group.mark};
    if (group.clip) look.clip = &group.clip->Store(target_, group.is_non_zero);
    groups_.back().objects.push_back({&made, group.matrix, look});
}

void CGroupBuilder::Finish()
{
    while (groups_.size() > 1) CloseInnermost();
    Fill(target_.GetCollection(), groups_.front().objects, {});
}

} // namespace QV::Content
