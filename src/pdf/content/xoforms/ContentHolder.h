// Pages and forms as sources of editable content: a tree of objects that can be changed one by one.
//
// Pages and forms know the objects through what stands here only. The three functions make them, fill them and write
// them.
#pragma once

#include "base/Matrix.h"
#include "base/RefObject.h"

#include <vector>

namespace QV::PDF {
class IDOMService;
class IDictionary;
class IObject;
class IXOFormEx;
namespace Content {
class CContentStream;
class CPDFGraphics;
} // namespace Content
} // namespace QV::PDF

namespace QV::Content {

class IRichContentProvider;

/// The objects of one page or form. Its provider holds it, not the other way round.
class IRichContentEx : public IRefObject {
public:
    /// Made from the provider's content at the first call.
    virtual std::uint32_t GetObjectCount() = 0;
    virtual bool IsModified() const = 0;
    /// The provider has everything. False again after the next change.
    virtual bool IsSaved() const = 0;
    virtual void SetSaved(bool saved) = 0;
    /// The provider's content has changed by other ways: the objects are made anew when somebody asks for them.
    virtual void DropPendingChanges() = 0;
    /// Null once the provider goes. Units of the content in an inch.
    virtual void BindProvider(IRichContentProvider* provider, std::uint32_t resolution) = 0;
    /// For content without resources of its own; may be null.
    virtual PDF::IDictionary* GetFallbackResources() const = 0;
    virtual void SetFallbackResources(PDF::IDictionary* resources) = 0;
    /// Adds the forms and patterns that the objects show, written or not; nothing while there are no objects.
    virtual void ListShown(std::vector<PDF::IObject*>& shown) const = 0;

protected:
    ~IRichContentEx() = default;
};

/// Bits that say what a provider is.
namespace ProviderKind {
constexpr std::uint32_t PDFContent = 1;
constexpr std::uint32_t XPSContent = 2;
constexpr std::uint32_t RichPage = 4;
} // namespace ProviderKind

/// A page, a form, or whatever else has content that can be edited.
class IRichContentProvider {
public:
    virtual std::uint32_t GetProviderKind() const = 0;
    /// What shows. For a page in the units of the view, from the bottom up: its height is negative.
    virtual qv_rect GetBounds() const = 0;
    /// From the content to a view at its natural size whose y axis points down.
    virtual qv_matrix GetViewMatrix() const = 0;
    /// From the content to what shows it.
    virtual qv_matrix GetMatrix() const = 0;
    /// False for what keeps its size. Else the left edge moves right by `left` and the top edge down by `top`.
    virtual bool Resize(double width, double height, double left, double top) = 0;

    /// Makes the objects.
    virtual void ConvertContent(IRichContentEx& content) = 0;
    /// Nobody else holds the content any more: changes are written back and the provider lets go. What can't be written
    /// stays there for another try.
    virtual void Detach() noexcept = 0;
    /// Whether `other` may show this content: false for another document, and when this one shows `other` itself.
    virtual bool IsCompatible(const IRichContentProvider& other) const = 0;
    /// The content of a copy that this provider's document gets of a form.
    virtual ISmartPtr<IRichContentEx> GetHolderItem(PDF::IXOFormEx& form, std::uint32_t options) = 0;
    /// Empty, for something that this content is to show. Null for a size that is none.
    virtual ISmartPtr<IRichContentEx> CreateContent(double width, double height, std::uint32_t options) = 0;
    /// The same for all contents of a document.
    virtual ISmartPtr<IRichContentEx> GetClipboard() = 0;

    /// Null outside of PDF documents.
    virtual PDF::IDOMService* GetDocumentService() const = 0;
    /// -1 for what is no page.
    virtual std::int32_t GetPageIndex() const { return -1; }
    virtual bool UsesBlending() const { return false; }
    /// For PDF objects that the content keeps: outside of PDF documents one that is never saved. Null for none.
    virtual PDF::IDOMService* GetObjectsDocument() { return GetDocumentService(); }
    /// The form that shows this content, or that it was made from; null when there is none.
    virtual PDF::IXOFormEx* GetForm() { return nullptr; }

protected:
    ~IRichContentProvider() = default;
};

/// Empty, and not bound yet.
ISmartPtr<IRichContentEx> CreateRichContent(std::uint32_t options, PDF::IDOMService& owner);
/// The resources may be null. Code 0x4005 for content that can't be read to its end, or that nobody could edit.
void ConvertContentToRichContent(const ISmartPtr<PDF::Content::CContentStream>& content, PDF::IDictionary* resources,
                                 IRichContentEx& target);
/// What becomes of texts that name a page number or the like.
enum class AutoTextFate { StaysField, BecomesText };
/// Draws the objects. With `wrap` the mark "qvcontent" stands before them.
void WriteRichContent(IRichContentEx& content, PDF::Content::CPDFGraphics& graphics, const qv_matrix& matrix, bool wrap,
                      AutoTextFate auto_text = AutoTextFate::StaysField);

} // namespace QV::Content
