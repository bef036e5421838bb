// Turns the content of a page or form into objects.
#pragma once

#include "content/convert/GroupBuilder.h"
#include "content/convert/PaintReader.h"
#include "content/convert/TextReader.h"
#include "content/objects/RichComposite.h"
#include "pdf/content/interpreter/ContentWalker.h"

namespace QV::Content {

class CObjectReader final : private PDF::Content::IContentReceiver {
public:
    explicit CObjectReader(CRichContent& target);

    /// Code 0x4005 for content that can't be read to its end, or would make more of objects than anybody can edit.
    /// What the resources lack may stand in those of whoever shows the content: `outer`, or null.
    void Read(const ISmartPtr<PDF::Content::CContentStream>& content, PDF::IDictionary* resources,
              PDF::IDictionary* outer);

private:
    void SaveState() override;
    void RestoreState() override;
    void MoveTo(double x, double y) override { path_.MoveTo({x, y}); }
    void LineTo(double x, double y) override { path_.LineTo({x, y}); }
    void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) override
    {
        path_.CurveTo({x1, y1}, {x2, y2}, {x3, y3});
    }
    void ClosePath() override { path_.Close(); }
    void PaintPath(const PDF::Content::PathPaint& paint) override;
    void BeginText() override;
    void ShowText(const PDF::Content::ShownText& text) override;
    void EndText() override;
    void PaintShading(PDF::IDictionary& shading) override;
    void DrawImage(PDF::IStreamObject& image) override;
    void DrawInlineImage(const PDF::Content::Operator_BI& image, PDF::IDictionary* resources) override;
    bool TakeForm(PDF::IStreamObject& form) override;
    void BeginMarkedContent(std::string_view tag, PDF::IDictionary* properties) override;
    void EndMarkedContent() override;
    void AddMarkPoint(std::string_view tag, PDF::IDictionary* properties) override;
    void ApplySettings(PDF::IDictionary& settings) override;

    /// The walker goes on whatever happens here: the first failure is kept, and nothing done after it.
    template<class Action>
    void Try(Action action);
    const PDF::Content::GraphicsState& GetState() const { return walker_.GetState(); }
    template<class Object>
    Object& MakeObject()
    {
        return *target_.GetHeap().New<Object>(target_.GetCollection());
    }
    void AddObject(CBaseObject& object, const qv_matrix& matrix, double opacity);
    /// Whatever comes next belongs behind the text, or into another group.
    void FinishText();
    void FollowMask();
    void AddVector(const PDF::Content::PathPaint& paint);
    void AddImage(PDF::IStreamObject& image, bool is_inline);
    void AddShading(PDF::IDictionary& shading);
    /// For a shading that is no gradient of the model; `area` is all that the page could show of it.
    CRichComposite& MakeShading(PDF::IDictionary& shading, qv_rect area);
    std::shared_ptr<const SOuterState> GetOuterState();
    CMarkInfo& MakeMark(std::string_view tag, PDF::IDictionary* properties);

    CRichContent& target_;
    PDF::IDOMService& document_;
    PDF::Content::CContentWalker walker_;
    CGroupBuilder groups_;
    CPaintReader paints_;
    CTextReader text_;
    CPathBuffer path_;
    /// The settings that objects keep, for each saved state.
    std::vector<const CRichExtState*> settings_{nullptr};
    /// By what they cover, too.
    std::map<std::pair<PDF::IDictionary*, std::array<double, 4>>, ISmartPtr<PDF::IXOFormEx>> shadings_;
    /// Of the last form.
    std::shared_ptr<const SOuterState> outer_;
    /// The clip that a form has left for the next path, and which forms do so.
    std::optional<Drawing::FillRule> left_clip_;
    std::map<const PDF::IStreamObject*, std::optional<Drawing::FillRule>> left_clips_;
    /// What the groups have as their mask.
    PDF::IDictionary* mask_ = nullptr;
    qv_matrix mask_matrix_;
    std::uint32_t failure_ = 0;
};

} // namespace QV::Content
