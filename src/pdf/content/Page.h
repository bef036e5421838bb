// One page of a document. Hosts see it through `PagesEx.h`.
#pragma once

#include "base/Matrix.h"
#include "pdf/content/ContentWalker.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/DocObject.h"

namespace QV::PDF {

namespace Content {
class CPDFGraphics;
struct ExtractedText;
}

class CPage final : public CDocObjectT<IPageEx> {
public:
    /// Null for what is no dictionary, and for one that is in use as something else.
    static ISmartPtr<IPageEx> FromObject(IDictionary* dictionary);
    explicit CPage(IDictionary* dictionary) : CDocObjectT(dictionary) {}

    std::uint32_t GetKind() const override { return 12; }
    void Flush() override;
    void Compact(std::uint32_t flags) override;

    qv_rect GetMediaBox() const override;
    qv_rect GetCropBox() const override;
    qv_rect GetBoxRect() const override;
    std::int32_t GetRotate() const override;
    double GetUserUnit() const override;
    qv_size GetDisplaySize() const override;
    qv_matrix GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y,
                               double dots_per_inch) const override;

    ISmartPtr<Graphics::IBitmapData> RenderToBitmap(const BackgroundColor& background, const qv_matrix* matrix,
                                                    std::uint32_t flags, std::uint32_t annotation_mask) override;

    std::u16string GetText(std::uint32_t options) override;
    ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t options) override;
    qv_quad_list GetTextGeometry(std::uint32_t options, std::uint32_t first, std::uint32_t last) override;

    IDictionary& GetDictionary() const override { return GetObject(); }
    IDictionary* GetResourceDictionary() const override;
    ISmartPtr<Content::CContentStream> GetContentStream() override;
    std::optional<qv_rect> GetContentBounds(std::uint32_t flags) override;
    IStreamObject* GetPageImage() override;

    void PlaceXObject(IStreamObject& object, const qv_matrix& matrix, bool under) override;
    void Transform(double scale_x, double scale_y) override;
    void RotateContent(double degrees) override;
    bool Flatten(std::uint32_t mask, IDictionary* annotation) override;
    IStreamObject* CreateForm(std::uint32_t annotation_mask, IDOMService* target) override;

private:
    Content::ExtractedText ExtractText(std::uint32_t options, std::u16string_view unknown);

    /// What "Contents" led to, and the last change there.
    using ContentState = std::vector<std::pair<IObject*, std::uint64_t>>;
    ContentState GetContentState() const;

    void FlushUnrecorded();
    IArray& MakeContentArray();
    IObject* MakeContentPart(const Content::CContentStream& content);
    void AddContent(Content::CContentStream& content, bool under);
    void TransformContent(const qv_matrix& matrix);
    void DrawAppearance(Content::CPDFGraphics& graphics, IDictionary& annotation);
    StreamPtr JoinContent(const Content::CContentStream& addition);

    ISmartPtr<Content::CContentStream> content_;
    ContentState content_state_;
};

} // namespace QV::PDF
