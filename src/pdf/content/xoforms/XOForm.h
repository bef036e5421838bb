// Form XObjects: content in a box of its own, which pages and other content show by name.
#pragma once

#include "base/Matrix.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/images/XObject.h"
#include "pdf/content/operators/ContentResources.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/content/xoforms/ContentProvider.h"

namespace QV::Graphics {
class IDrawingContextEx;
}

namespace QV::PDF {

class IDocumentEx;
class IPDFAContext;
class IRawProps;

class IXOForm : public IImageObject {
public:
    /// What the content may cover, in its own units; empty when the file does not say.
    virtual qv_rect GetBBox() const = 0;
    virtual void SetBBox(const qv_rect& box) = 0;
    /// From the form's units to those of the content that shows it.
    virtual qv_matrix GetMatrix() const = 0;
    virtual void SetMatrix(const qv_matrix& matrix) = 0;
    /// From the form to a device whose y axis points down: the corner of the picture comes to (x, y).
    virtual qv_matrix GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y,
                                       double dots_per_inch) const = 0;
    /// The box gets a new size; its left edge moves right by `left`, its top edge down by `top`.
    /// Always true.
    virtual bool Resize(double width, double height, double left, double top) = 0;

    /// Begins to draw under a matrix; see `IDrawingContextEx::StartRendering`. False when there is nothing to draw, or
    /// nothing left.
    virtual bool Draw(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags) = 0;
    /// A picture that just holds what the matrix, by default that for 72 dots per inch, makes of the box. Over an
    /// opaque background it is RGB24, else RGBA32. Code 0x4007 for a size that can't be drawn.
    virtual ISmartPtr<Graphics::IBitmapData> RenderToBitmap(const BackgroundColor& background, const qv_matrix* matrix,
                                                            std::uint32_t flags) = 0;

    /// Gives texts that name the page or the document their present values, as the document or `source` knows them.
    /// False when nothing changed.
    virtual bool UpdateAutoText(std::uint32_t page, QV::Content::IAutoText* source = nullptr) = 0;
    /// See `IPageEx::VectorizeText`.
    virtual void VectorizeText(std::uint32_t selection, IFont* font) = 0;

    /// The content as objects that can be changed one by one; the same each time as long as somebody holds them. See
    /// `pdf/content/xoforms/ContentHolder.h`.
    virtual ISmartPtr<QV::Content::IRichContentEx> CreateRichContent(std::uint32_t options) = 0;

    /// A second one in this document.
    virtual ISmartPtr<IXOForm> Clone() = 0;
    /// The same in another document. Code 0x4007 for its own.
    virtual ISmartPtr<IXOForm> CopyToDocument(IDocumentEx& target) = 0;

    /// Where the tags of its parts are listed. Forms that are tagged as a whole have `SetStructParent` instead.
    virtual void SetStructParents(std::int32_t key) = 0;
    /// What an application keeps here for itself. Null when there is nothing and `create` is not set.
    virtual ISmartPtr<IRawProps> GetPieceInfo(std::u16string_view application, bool create) = 0;

protected:
    ~IXOForm() = default;
};

class IXOFormEx : public IXOForm {
public:
    virtual IStreamObject& GetStream() const = 0;
    /// Read at the first call. Changes of the operators show at once and are written with the document, or by `Flush`.
    virtual ISmartPtr<Content::CContentStream> GetContentStream() = 0;
    virtual CContentResources GetResources() = 0;
    /// A copy in any document, this one included.
    virtual ISmartPtr<IXOFormEx> CopyTo(IDOMService& target) = 0;
    /// `resources`, which may be null, are those of whoever shows a form without any.
    virtual ISmartPtr<QV::Content::IRichContentEx> CreateRichContentWith(IDictionary* resources) = 0;
    /// Any objects become this form's content at once.
    virtual void RCtoCS(QV::Content::IRichContentEx& objects,
                        QV::Content::AutoTextFate auto_text = QV::Content::AutoTextFate::StaysField) = 0;
    /// Mends what PDF/A forbids in the form itself, and reports it.
    virtual void ConvertToPDFA(IPDFAContext& context) = 0;

protected:
    ~IXOFormEx() = default;
};

class CXOForm final : public CXObjectT<IXOFormEx>, public CContentProvider {
public:
    /// Any stream that is content: forms, patterns, glyphs. Null for no stream, and for one that is in use as something
    /// else.
    static ISmartPtr<IXOFormEx> FromObject(IObject* object);
    explicit CXOForm(IStreamObject* stream) : CXObjectT(stream) {}

    bool IsModified() const override { return HasPendingObjects() || (content_ && content_->IsModified()); }
    void Flush() override;
    void ReadAgain() override;
    void Compact(std::uint32_t flags) override;

    bool IsRaster() const override { return false; }
    qv_rect GetBBox() const override;
    void SetBBox(const qv_rect& box) override;
    qv_matrix GetMatrix() const override;
    void SetMatrix(const qv_matrix& matrix) override;
    qv_matrix GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y,
                               double dots_per_inch) const override;
    bool Resize(double width, double height, double left, double top) override;
    bool Draw(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags) override;
    ISmartPtr<Graphics::IBitmapData> RenderToBitmap(const BackgroundColor& background, const qv_matrix* matrix,
                                                    std::uint32_t flags) override;
    bool UpdateAutoText(std::uint32_t page, QV::Content::IAutoText* source) override;
    void VectorizeText(std::uint32_t selection, IFont* font) override;
    ISmartPtr<QV::Content::IRichContentEx> CreateRichContent(std::uint32_t options) override;
    ISmartPtr<IXOForm> Clone() override { return CopyTo(GetService()); }
    ISmartPtr<IXOForm> CopyToDocument(IDocumentEx& target) override;
    void SetStructParents(std::int32_t key) override { SetPlace("StructParents", "StructParent", key); }
    ISmartPtr<IRawProps> GetPieceInfo(std::u16string_view application, bool create) override;

    IStreamObject& GetStream() const override { return GetStreamObject(); }
    ISmartPtr<Content::CContentStream> GetContentStream() override;
    CContentResources GetResources() override;
    ISmartPtr<IXOFormEx> CopyTo(IDOMService& target) override;
    ISmartPtr<QV::Content::IRichContentEx> CreateRichContentWith(IDictionary* resources) override;
    void RCtoCS(QV::Content::IRichContentEx& objects, QV::Content::AutoTextFate auto_text) override;
    void ConvertToPDFA(IPDFAContext& context) override;

    // IRichContentProvider

    qv_rect GetBounds() const override { return GetBBox(); }
    qv_matrix GetViewMatrix() const override { return GetDisplayMatrix(1, 0, 0, 0, 72); }
    void ConvertContent(QV::Content::IRichContentEx& content) override;
    IXOFormEx* GetForm() override { return this; }

    using CContentProvider::DropObjects;

private:
    IDictionary& GetContentOwner() const override { return GetObject(); }
    void TakeContent(const ISmartPtr<Content::CContentStream>& content, IObject* resources) override;
    void CommitRichContent();

    ISmartPtr<Content::CContentStream> content_;
    /// The change of the stream that the content was read after.
    std::uint64_t content_stamp_ = 0;
    /// What the content was read from, or written as.
    StreamPtr content_data_;
};

/// A new, empty form.
ISmartPtr<IXOFormEx> CreateFormXObject(IDOMService& service, const qv_rect& box);
/// The same without an object for it. "BBox" is still to come, and without `data` those, too.
IStreamObject& MakeFormStream(IDOMService& service, const StreamPtr& data = nullptr);

} // namespace QV::PDF
