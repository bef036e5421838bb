// Makes groups of what page content nests: clips, soft masks and marked sequences.
#pragma once

#include "content/convert/PathBuffer.h"
#include "content/objects/RichGroup.h"

#include <memory>

namespace QV::Content {

/// Objects go into the innermost group that is open. One alone in a clip or a sequence gets clip or mark itself.
///
/// Content may end clips and sequences in any order. Whatever goes on then does so in a new group.
class CGroupBuilder {
public:
    /// An object's clip, mask and so on are still to come: it gets them with its place.
    using Look = CBaseObject::Look;

    explicit CGroupBuilder(CRichContent& target);

    /// `matrix` leads from the object's space to that of the content. What it flattens is left out.
    void Add(CBaseObject& object, const qv_matrix& matrix, const Look& look);

    // A clip ends with the state in which it began.
    void SaveState() { ++depth_; }
    void RestoreState();
    /// Something was clipped since the last `SaveState`.
    bool HasOwnClip() const;
    /// Empty paths clip nothing.
    void Clip(const CPathBuffer& path, bool non_zero, const qv_matrix& matrix);
    void ClipToObject(CBaseObject& mask, const qv_matrix& matrix);

    void BeginMark(CMarkInfo& mark, const qv_matrix& matrix);
    void EndMark();

    /// For all objects from now on; null for none. It takes the place of the one before.
    void SetMask(CBaseObject* mask, const qv_matrix& matrix);

    /// Puts everything into the content.
    void Finish();

private:
    enum class Kind { Root, Clip, Mark, Mask };
    struct Placed {
        CBaseObject* object;
        qv_matrix matrix;
        Look look;
    };
    struct Group {
        Kind kind = Kind::Root;
        /// Of the states that are saved; a clip ends with its own.
        std::size_t depth = 0;
        /// User space at its beginning.
        qv_matrix matrix;
        std::shared_ptr<const CPathBuffer> clip{};
        bool is_non_zero = false;
        /// Where the clip is an upright rectangle, in the space of the content.
        std::optional<qv_rect> clip_box{};
        CBaseObject* mask = nullptr;
        CMarkInfo* mark = nullptr;
        std::vector<Placed> objects{};

        /// The same without its objects.
        Group Reopen() const;
    };

    void Open(Group&& group);
    /// Ends all groups for which `is_over` says so.
    template<class IsOver>
    void Close(IsOver is_over);
    void CloseInnermost();
    bool Absorb(const Group& group);
    CRichGroup& MakeGroup(Group& group);
    void Fill(CRichCollection& list, const std::vector<Placed>& objects, const qv_matrix& matrix);
    bool CutWithClipAround(Group& clip);

    CRichContent& target_;
    std::vector<Group> groups_;
    std::size_t depth_ = 0;
    std::size_t reopened_ = 0;
};

} // namespace QV::Content
