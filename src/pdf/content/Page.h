// One page of a document. Hosts see it through `PagesEx.h`.
#pragma once

#include "base/Matrix.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/xoforms/ContentProvider.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/objects/DocObject.h"

#include <functional>

namespace QV::PDF {

namespace Content {
class CPDFGraphics;
struct ExtractedText;
} // namespace Content

// Binds a page dictionary to the operators read from its "Contents". Content is changed in two
// ways. Changes to the operator list stay in memory until `Flush` writes them as one new stream.
// Placing and transforming flush first and then add small streams around the existing ones.
// Whoever reads "Contents" straight from the dictionary must call `Flush` before, or pending
// changes are missed.
class CPage final : public CDocObjectT<IPageEx>, public CContentProvider {
public:
    /// Null for what is no dictionary, and for one that is in use as something else.
    static ISmartPtr<IPageEx> FromObject(IDictionary* dictionary);
    explicit CPage(IDictionary* dictionary) : CDocObjectT(dictionary) {}

    std::uint32_t GetKind() const override { return 12; }
    // Does nothing unless the operators were modified. Otherwise one new stream takes the place of
    // the whole "Contents", even where that was an array. Content that could not be read
    // completely is not written: the old streams stay and a line goes to the log. The state is
    // noted again after writing, so that the next reader does not parse what was just written.
    void Flush() override;
    void ReadAgain() override;
    // Acts only when the content flag is set. Pending changes are flushed before the operators are
    // let go, and the next `GetContentStream` parses them again.
    void Compact(std::uint32_t flags) override;

    double GetWidth() const override { return GetExtent(0); }
    double GetHeight() const override { return GetExtent(1); }
    // May be empty. Placing an object on a page without "Contents" takes an empty box as the sign
    // that the page has no size yet, and sets one.
    qv_rect GetMediaBox() const override;
    qv_rect GetCropBox() const override;
    void SetMediaBox(const qv_rect& box) override;
    void SetCropBox(const qv_rect& box) override;
    // The reference area for the page's content: placed objects are centred in it, scaling and
    // rotation keep its centre fixed, and a form made of the page has it as "BBox".
    qv_rect GetBoxRect() const override;
    std::int32_t GetRotate() const override;
    void SetRotate(std::int32_t degrees) override;
    // 1 is neutral. Any other value makes a form of the page need a matrix, even if the page is
    // not rotated.
    double GetUserUnit() const override;
    void SetUserUnit(double unit) override;
    qv_size GetDisplaySize() const override;
    qv_matrix GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y,
                               double dots_per_inch) const override;

    bool Draw(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags,
              std::uint32_t annotation_mask) override;
    ISmartPtr<Graphics::IBitmapData> RenderToBitmap(const BackgroundColor& background, const qv_matrix* matrix,
                                                    std::uint32_t flags, std::uint32_t annotation_mask) override;

    std::u16string GetLabel() const override;
    ISmartPtr<IXOImage> GetThumbnail() const override;
    void CreateThumbnail(std::uint32_t maximum_width, std::uint32_t maximum_height) override;
    std::optional<std::u16string> GetMetadata() const override;
    void SetMetadata(std::optional<std::u16string_view> packet) override;
    ISmartPtr<IRawProps> GetPieceInfo(std::u16string_view program, bool create) override;

    std::u16string GetText(std::uint32_t options) override;
    ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t options) override;
    qv_quad_list GetTextGeometry(std::uint32_t options, std::uint32_t first, std::uint32_t last) override;

    // The identity of a page as well: `CPages` finds a page's index by comparing the address of
    // this dictionary, so two wrappers of one dictionary count as the same page.
    IDictionary& GetDictionary() const override { return GetObject(); }
    ISmartPtr<IAnnotsEx> GetAnnots() override;
    ISmartPtr<IAssociatedFiles> GetAssociatedFiles() const override;
    std::int32_t GetStructParents() const override;
    void SetStructParents(std::int32_t key) override;
    ISmartPtr<IFonts> GetFonts(bool annotations) override;
    ISmartPtr<IImages> GetImages(bool with_forms, bool annotations) override;
    ISmartPtr<IPictures> GetPictures(bool with_forms) override;
    // Can be null, so callers have to check before they use it.
    IDictionary* GetResourceDictionary() override;
    // Returns the kept operators as long as "Contents" is what it was when they were read, and
    // parses again otherwise. Modified operators are returned without that comparison, as they are
    // newer than the streams. Rich content is committed first, so the result includes it.
    ISmartPtr<Content::CContentStream> GetContentStream() override;
    bool ReadContentAhead(std::uint32_t operators) override;
    // The page's box is passed along with the operators and resources, so the search knows the
    // area of the page.
    std::optional<qv_rect> GetContentBounds(std::uint32_t flags) override;
    // Null unless a single image is all that the page's operators paint. Text, paths, shadings,
    // inline images, forms and a second image each rule it out.
    ISmartPtr<IXOImage> GetPageImage() override;

    // The short form for callers who do not ask to keep the object: `keep_object` is false.
    void PlaceXObject(IImageObject& object, const qv_matrix& matrix, bool under) override
    {
        PlaceContent(object, matrix, under, false);
    }
    void PlaceContent(IImageObject& object, const qv_matrix& matrix, bool under, bool keep_object) override;
    // Factors close to zero raise `InvalidParam`, as they would flatten the content to a line or a
    // point.
    void Transform(double scale_x, double scale_y, bool annotations) override;
    void RotateContent(double degrees, bool annotations) override;
    // Passes false for `rollover`; whoever needs the other choice calls `FlattenAnnotations`.
    bool Flatten(std::uint32_t mask, IDictionary* annotation) override
    {
        return FlattenAnnotations(mask, annotation, false);
    }
    bool FlattenAnnotations(std::uint32_t mask, IDictionary* annotation, bool rollover) override;
    void VectorizeText(std::uint32_t selection, IFont* font, bool nested, bool annotations) override;
    ISmartPtr<IXOForm> CreateFormFromContent(std::uint32_t annotation_mask, IDocumentEx* target) override;
    /// The same for those who have no more than the target's service.
    ISmartPtr<IXOForm> CreateFormIn(IDOMService& target, std::uint32_t annotation_mask);
    void ConvertToForm(const IRefObject* options) override;
    ISmartPtr<QV::Content::IRichContentEx> CreateRichContent(std::uint32_t options) override;

    bool ApplyRedactions(IDictionary* annotation) override;
    bool RemoveContent(std::uint32_t kinds) override;
    bool ReplaceImages(IImageReplacer& replacer) override;
    bool RemoveXObject(const IImageObject& image) override;
    bool ReplaceText(std::uint32_t first, std::uint32_t end, std::u16string_view text, std::uint32_t options,
                     bool allow_other_font) override;
    bool UpdateAutoText(QV::Content::IAutoText* source) override;
    void AddRecognizedText(ITextRecognizer* recognizer) override;
    bool FlattenLayers(bool keep_visible, bool remove_hidden, IDictionary* target) override;
    void ConvertToPDFA(IPDFAContext& context) override;
    ISmartPtr<IPageTransition> GetTransition() override;
    ISmartPtr<IPDFActions> GetActions(std::uint32_t triggers) override;
    ISmartPtr<IDocPart> GetDocPart() override;
    ISmartPtr<IReplies> GetReplies() override;
    ISmartPtr<IMeasureViewport> GetViewports(const IMeasureViewport* previous) override;
    ISmartPtr<IMeasureViewport> AddViewport() override;
    void RemoveViewport(const IMeasureViewport* viewport) override;
    ISmartPtr<OGC::IMapFrames> GetMapFrames() override;

    // IRichContentProvider

    qv_rect GetBounds() const override;
    // Zoom 1, no added rotation, no offset. 72 dots per inch match the default PDF unit of 1/72
    // inch.
    qv_matrix GetViewMatrix() const override { return GetDisplayMatrix(1, 0, 0, 0, 72); }
    qv_matrix GetMatrix() const override { return {}; }
    // A page refuses to be resized in this way, whatever the numbers are.
    bool Resize(double, double, double, double) override { return false; }
    void ConvertContent(QV::Content::IRichContentEx& content) override;
    bool IsCompatible(const QV::Content::IRichContentProvider&) const override { return false; }
    std::int32_t GetPageIndex() const override;
    bool UsesBlending() const override;

private:
    IDictionary& GetContentOwner() const override { return GetObject(); }
    void TakeContent(const ISmartPtr<Content::CContentStream>& content, IObject* resources) override;
    void CommitRichContent();

    double GetExtent(std::uint32_t axis) const;
    /// A box or another attribute was set.
    void AnnounceChange();
    Content::ExtractedText ExtractText(std::uint32_t options, std::u16string_view unknown);

    /// What "Contents" led to, and the last change there.
    using ContentState = std::vector<std::pair<IObject*, std::uint64_t>>;
    // The first entry is "Contents" itself, followed by the elements if it is an array: an array
    // of two streams gives three entries. A replaced object shows by its address, a changed one by
    // its stamp. What is no container gets stamp 0.
    ContentState GetContentState() const;

    void CompactResources(std::uint32_t flags);
    void FlushUnrecorded();
    bool ChangeContent(const std::function<bool(const ISmartPtr<Content::CContentStream>& content)>& change);
    // The result belongs to this page alone and can be changed without touching others.
    IArray& MakeContentArray();
    IObject* MakeContentPart(const Content::CContentStream& content);
    /// How many states the content leaves open. Kept until "Contents" changes: to read a map again for each stamp that
    /// is placed on it would take long.
    const Content::CContentStream::Nesting& GetNesting();
    // With `under` the content is drawn before what is there, otherwise after it and shielded from
    // the graphics state it leaves behind.
    void AddContent(Content::CContentStream& content, bool under);
    void TakeFormContent(IStreamObject& form);
    void TransformContent(const qv_matrix& matrix, bool annotations, double degrees);
    /// What is measured on the page stays as long, and stays where it is on the map.
    void TransformMeasures(const qv_matrix& matrix, bool annotations);
    void DrawAppearance(Content::CPDFGraphics& graphics, IDictionary& annotation, AppearanceKind kind);
    IStreamObject& MakeFormStream(IDOMService& target);
    StreamPtr JoinContent(const Content::CContentStream& addition);

    void BeginReadingAhead(const ContentState& state);

    // Null until somebody asks for the content, and again after `Compact`.
    ISmartPtr<Content::CContentStream> content_;
    // Belongs to `content_` and must be renewed whenever that is loaded or written. If it is
    // stale, the next reader parses the page again.
    ContentState content_state_;
    /// What `ReadContentAhead` has read of it.
    ISmartPtr<Content::CContentStream> content_ahead_;
    ContentState state_ahead_;
    Content::CContentStream::Nesting nesting_;
    ContentState nesting_state_;
};

} // namespace QV::PDF
