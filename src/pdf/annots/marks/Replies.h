// Who answered what on a page, and what reviewers said.
#pragma once

#include "pdf/annots/Annots.h"

namespace QV::PDF {

enum class ReviewState : std::uint32_t { None = 0, Accepted = 1, Rejected = 2, Cancelled = 3, Completed = 4 };

/// Codes: 0x4007 for annotations of other pages, for kinds that can't be answered, and for users without a name. What
/// fails has changed nothing.
class IReplies : public IRefObject {
public:
    /// The answer behind `previous`, or the first one; null at the end. Answers to answers are asked for by these, and
    /// states are none.
    virtual ISmartPtr<IAnnot> GetReply(const IAnnot& annotation, const IAnnot* previous = nullptr) = 0;
    /// Without a text or an author yet.
    virtual ISmartPtr<IAnnot> AddReply(IAnnot& annotation) = 0;
    /// With all that was said to it.
    virtual void RemoveReply(IAnnot& reply) = 0;
    /// All that was said to an annotation, states included. What belongs to it as a part of a group stays.
    virtual void RemoveReplies(IAnnot& annotation) = 0;

    virtual bool IsMarked(const IAnnot& annotation, std::u16string_view user) = 0;
    virtual void SetMarked(const IAnnot& annotation, std::u16string_view user, bool marked) = 0;
    /// The latest one of this user.
    virtual ReviewState GetReviewState(const IAnnot& annotation, std::u16string_view user) = 0;
    /// Earlier states stay as a history.
    virtual void SetReviewState(const IAnnot& annotation, std::u16string_view user, ReviewState state) = 0;

    /// Everybody who said something to an annotation, each once: the one behind `previous`, or the first. Nothing at
    /// the end.
    virtual std::optional<std::u16string> GetNextAuthor(const IAnnot& annotation,
                                                        std::optional<std::u16string_view> previous) = 0;

protected:
    ~IReplies() = default;
};

} // namespace QV::PDF
