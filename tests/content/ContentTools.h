// Contents made for a test, and a stack that remembers their edits.
#pragma once

#include "codecs/images/StreamBitmap.h"
#include "content/RCHolder.h"
#include "content/objects/ContentWalk.h"
#include "content/objects/ObjectFinder.h"
#include "content/objects/RichGroup.h"
#include "content/objects/RichRaster.h"
#include "content/objects/RichText.h"
#include "content/objects/ShapeBase.h"
#include "platform/documents/Undo.h"

#include "TestTools.h"

namespace Tools {

/// Steps of any depth; what a transaction records is one of them.
class CSteps final : public QV::Viewer::IUndoStack {
public:
    ~CSteps() { mark_->EndLife(); }
    std::uint32_t GetDepth() const override { return 100000; }
    void SetDepth(std::uint32_t) override {}
    std::uint32_t GetUndoCount() const override { return next_; }
    std::uint32_t GetRedoCount() const override { return std::uint32_t(steps_.size()) - next_; }
    bool InTransaction() const override { return open_ != 0; }
    QV::ISmartPtr<QV::Viewer::IUndoTransaction> BeginTransaction() override
    {
        if (!open_++) ++transaction_;
        return QV::MakeRef<CTransaction>(*this);
    }
    QV::ISmartPtr<QV::Viewer::IUndoTransaction> BeginPDFTransaction() override { return nullptr; }
    bool Undo() override
    {
        if (!next_) return false;
        const Step& step = steps_[--next_];
        for (std::size_t index = step.size(); index-- > 0;) step[index]->Undo();
        return true;
    }
    bool Redo() override
    {
        if (next_ == steps_.size()) return false;
        for (const auto& operation : steps_[next_++]) operation->Redo();
        return true;
    }
    void Clear() override { steps_.clear(), next_ = 0; }
    bool HasOption(std::uint32_t mask) const override { return mask == QV::Viewer::UndoOption::RecordsContent; }
    void SetOption(std::uint32_t, bool) override {}
    void SetListener(QV::Viewer::IUndoListener*) override {}
    void Push(const QV::ISmartPtr<QV::Viewer::IUndoOperation>& operation) override
    {
        pending_.push_back(operation);
        if (!open_) Finish();
    }
    void Clean(const QV::Viewer::RichContentSet& contents) override
    {
        for (Step& step : steps_)
            std::erase_if(step, [&](const auto& operation) { return operation->Touches(contents); });
    }
    QV::CLifeMark& GetLifeMark() override { return *mark_; }
    void EndTransaction() override
    {
        if (--open_ == 0) Finish();
    }

    std::uint64_t GetTransactionNumber() const override { return open_ ? transaction_ : 0; }

private:
    using Step = std::vector<QV::ISmartPtr<QV::Viewer::IUndoOperation>>;
    class CTransaction final : public QV::CRefCounter<QV::Viewer::IUndoTransaction> {
    public:
        explicit CTransaction(CSteps& steps) : steps_(steps) {}
        ~CTransaction() override { steps_.EndTransaction(); }

    private:
        CSteps& steps_;
    };

    void Finish()
    {
        if (pending_.empty()) return;
        steps_.resize(next_);
        steps_.push_back(std::exchange(pending_, {}));
        ++next_;
    }

    std::vector<Step> steps_;
    Step pending_;
    std::uint32_t next_ = 0, open_ = 0;
    std::uint64_t transaction_ = 0;
    QV::ISmartPtr<QV::CLifeMark> mark_ = QV::MakeRef<QV::CLifeMark>();
};

/// A picture of one grey.
inline QV::ISmartPtr<QV::Graphics::IBitmapData> MakePicture(std::uint32_t width, std::uint32_t height,
                                                            std::uint8_t grey = 128)
{
    const auto picture = QV::Graphics::CStreamBitmap::Create(width, height, QV::Graphics::PixelGrey8);
    for (std::uint32_t row = 0; row < height; ++row) {
        std::fill_n(picture->GetRow(row), width, grey);
        picture->CommitRow(row);
    }
    return picture;
}

template<class Object>
Object& Add(QV::Content::IRichCollection& objects, std::uint32_t index = 0xFFFFFFFF)
{
    return static_cast<Object&>(*QV::Content::CBaseObject::FromInterface(
        &objects.CreateObject(std::min(index, objects.GetCount()), Object::Type)));
}

/// A filled rectangle; on PDF pages its place is counted from the upper left corner.
inline QV::Content::CRichVector& AddBox(QV::Content::IRichCollection& objects, const QV::qv_rect& place)
{
    auto& box = Add<QV::Content::CRichVector>(objects);
    auto& path = objects.GetContent().CreatePath();
    path.AddRectangle(place, true, true);
    box.SetPath(path);
    box.SetFillBrush(&objects.GetContent().CreateBrush(QV::Content::BrushKind::Solid));
    return box;
}

} // namespace Tools
