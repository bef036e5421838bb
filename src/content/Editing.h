// What every edit of content shares: it is recorded where somebody records, and the content learns of it.
#pragma once

#include "content/RichContent.h"
#include "platform/documents/Undo.h"

namespace QV::Content {

/// A content that something in another one shows.
struct SInnerContent {
    /// Null while it is only a form or a pattern.
    ISmartPtr<CRichContent> content;
    /// That form or pattern; null outside of PDF documents.
    PDF::IObject* source = nullptr;
};
using InnerContents = std::vector<SInnerContent>;

/// Keeps the content alive, and with it everything that the edit names.
class CRCUndoOperation : public CRefCounter<Viewer::IUndoOperation> {
public:
    explicit CRCUndoOperation(CRichContent& content) : content_(&content) {}

    bool Touches(const Viewer::RichContentSet& contents) override { return contents.count(content_.Get()) != 0; }
    bool IsEmpty() const override { return false; }

protected:
    CRichContent& GetContent() const { return *content_; }

private:
    ISmartPtr<CRichContent> content_;
};

/// Code 0x4007 for a matrix that hosts have computed out of nothing: it would make the page unreadable.
inline void CheckMatrix(const qv_matrix& matrix)
{
    for (const double number : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f})
        if (!std::isfinite(number)) ThrowError(Error::InvalidParam);
}

/// The state of a brush, a pen or an object before and after an edit. `Target` has a type `State` that can be copied,
/// `GetState`, and `SetState`, which records nothing but tells the content.
template<class Target>
class CUndoState final : public CRCUndoOperation {
public:
    explicit CUndoState(Target& target)
        : CRCUndoOperation(target.GetRootContent()),
          target_(target),
          before_(target.GetState()),
          after_(before_)
    {}

    void Undo() override { target_.SetState(before_); }
    void Redo() override { target_.SetState(after_); }
    void NoteResult() { after_ = target_.GetState(); }

private:
    Target& target_;
    typename Target::State before_, after_;
};

/// Changes a target by way of `change`. When that throws, nothing is recorded; it has to leave the target as it was.
template<class Target, class Change>
void Edit(Target& target, Change change)
{
    CRichContent& content = target.GetRootContent();
    if (Viewer::IUndoStack* stack = content.GetRecordingStack()) {
        const auto record = MakeRef<CUndoState<Target>>(target);
        change();
        record->NoteResult();
        stack->Push(record);
    } else {
        change();
    }
    target.NotifyChanged();
}

/// What an object shows before and after an edit. `Object` has a type `Paint`, `GetPaint`, and `SetPaint`, which
/// records nothing but tells the content.
template<class Object>
class CUndoPaint final : public CRCUndoOperation {
public:
    CUndoPaint(Object& object, const typename Object::Paint& after)
        : CRCUndoOperation(object.GetRootContent()),
          object_(object),
          before_(object.GetPaint()),
          after_(after)
    {}
    void Undo() override { object_.SetPaint(before_); }
    void Redo() override { object_.SetPaint(after_); }

private:
    Object& object_;
    typename Object::Paint before_, after_;
};

/// As `Edit`, for what an object shows: `change` gets a copy of it.
template<class Object, class Change>
void EditPaint(Object& object, Change change)
{
    typename Object::Paint paint = object.GetPaint();
    change(paint);
    if (Viewer::IUndoStack* stack = object.GetRootContent().GetRecordingStack())
        stack->Push(MakeRef<CUndoPaint<Object>>(object, paint));
    object.SetPaint(paint);
}

/// What is recorded until the answer goes is undone together. Null when nobody records.
inline ISmartPtr<Viewer::IUndoTransaction> BeginStep(const CRichContent& content)
{
    Viewer::IUndoStack* stack = content.GetRecordingStack();
    return stack ? stack->BeginTransaction() : nullptr;
}

} // namespace QV::Content
