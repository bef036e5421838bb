// The base of all annotation objects.
//
//     class CCaret final : public CMarkupAnnot<ICaret> {
//     public:
//         explicit CCaret(IDictionary* dictionary) : CMarkupAnnot(dictionary) {}
//         std::uint32_t GetType() const override { return AnnotationType::Caret; }
//         …
//     private:
//         std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;
//     };
//
// and a line in the factory, `AnnotFactory.cpp`. What a class keeps in its entries it declares with `Entries.h`.
#pragma once

#include "pdf/annots/Annots.h"
#include "pdf/annots/building/AppearanceBuilder.h"
#include "pdf/annots/building/RichValues.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/Layers.h"
#include "pdf/core/document/AssociatedFiles.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/navigation/actions/Actions.h"
#include "platform/Kinds.h"

namespace QV::PDF {

/// What a drawing covers in its own units, and the form's matrix if it needs one.
struct SDrawnBox {
    qv_rect box;
    std::optional<qv_matrix> matrix;
};

/// What annotations share whatever interface they show.
class CAnnotBase : public IAnnotEx {
public:
    IStreamObject* DrawAppearance(AppearanceKind kind) final;
    /// Kinds with more to mend do that first, then call this.
    void ConvertToPDFA(IPDFAContext& context) override;

protected:
    ~CAnnotBase() = default;

    virtual IDictionary& GetAnnotDictionary() const = 0;
    virtual IAnnot& GetAnnot() = 0;

    /// Draws what the annotation says, both for a look at it and to be stored: it must not change the annotation.
    /// Nothing when there is nothing to draw. The box fills "Rect"; but lines, polygons, ink and marks on text draw in
    /// the units of the page, where the box is the place, see `HasOwnBox`.
    virtual std::optional<SDrawnBox> Draw(CAppearanceBuilder&, AppearanceKind) { return {}; }
    /// For kinds that show a ready-made form instead of drawing one: null for nothing. `reused` may get new content.
    virtual IStreamObject* MakeAppearance(AppearanceKind kind, IStreamObject* reused);
    /// What another annotation shows.
    static IStreamObject* MakeAppearanceOf(IDictionary& other, AppearanceKind kind, IStreamObject* reused);
    /// What `UpdateAppearance` does: a new "AP", with the box as "Rect" for kinds that have their own.
    void StoreDrawnAppearance();

    void SetOnlyAppearance(IStreamObject& form);
    void SetFormAppearance(IXOForm& form, bool fit);
    /// Shows it as this picture, in its size. Code 0x4008 for null.
    void StoreIcon(IStreamObject* icon);
    /// The picture, or on a turned page a copy that stands upright there. Null stays null.
    IStreamObject* MakeUpright(IStreamObject* icon);
    ISmartPtr<IXOForm> GetFormAppearance() const;
    /// Gives "Rect" this size; the corner stays that is the upper left one on the screen.
    void FitRectToSize(const qv_size& size);
    /// For those that get the flag NoRotate next: they go on showing as they do.
    void LeaveTurningToViewers();
    void TransformAll(const qv_matrix& matrix);
    void StoreContents(std::u16string_view text);
    /// Code 0x4007 for kinds that notes can't have.
    void StoreColor(const CColorValue& color);
    void StoreOptionalContent(ILayer* layer);
    std::int32_t ReadStructParent() const;
    void StoreStructParent(std::int32_t key);
    ISmartPtr<IPDFActions> MakeActions(std::uint32_t trigger);

private:
    void StoreOwnBox(IStreamObject& drawn);
    void ConvertFlags(IPDFAContext& context);
    void ConvertActions(IPDFAContext& context);
    void ConvertAppearance(IPDFAContext& context);
    void ConvertColors(IPDFAContext& context);

    struct SDrawn {
        IStreamObject* form = nullptr;
        std::uint64_t change = 0;
        /// Of its page, for icons.
        std::int32_t turn = 0;
    };
    /// By kind, as last drawn for a look.
    SDrawn drawn_[3];
};

/// The entries that all annotations have.
namespace AnnotEntry {
inline constexpr CTextEntry Contents{"Contents"}, Name{"NM"}, Author{"T"}, Subject{"Subj"};
inline constexpr CNumberEntry Opacity{"CA", 1};
inline constexpr CIntegerEntry<std::uint32_t> Flags{"F"};
inline constexpr CDateEntry ModDate{"M"}, CreationDate{"CreationDate"};
inline constexpr CColorEntry Color{"C"}, InteriorColor{"IC"};
} // namespace AnnotEntry

/// What PDF/A wants in place of a CMYK colour.
CColorValue ConvertInksToRGB(IDOMService& service, const CColorValue& color);
/// The window of an annotation; null when "Popup" names something else.
ISmartPtr<IPopup> GetPopupOf(IDictionary& annotation);
/// `More` are further faces of the same object: a widget is a form field, too.
template<class I, class... More>
class CAnnot : public CDocObjectT<I, CAnnotBase, More...> {
public:
    std::uint32_t GetKind() const override { return KindAnnotation; }

    std::uint32_t GetType() const override { return 0; }
    bool IsMarkup() const override { return GetType() & AnnotationType::Markup; }
    std::optional<std::u16string> GetContents() const override { return AnnotEntry::Contents.Get(&GetObject()); }
    void SetContents(std::u16string_view text) override { this->StoreContents(text); }
    std::optional<std::u16string> GetName() const override { return AnnotEntry::Name.Get(&GetObject()); }
    void SetName(std::u16string_view name) override { AnnotEntry::Name.Set(GetObject(), name); }
    std::uint32_t GetFlags() const override { return AnnotEntry::Flags.Get(&GetObject()); }
    void SetFlags(std::uint32_t flags) override { AnnotEntry::Flags.Write(GetObject(), flags); }
    double GetOpacity() const override { return AnnotEntry::Opacity.Get(&GetObject()); }
    void SetOpacity(double opacity) override
    {
        if (!(opacity >= 0 && opacity <= 1)) ThrowError(Error::InvalidParam);
        AnnotEntry::Opacity.Set(GetObject(), opacity);
    }
    ISmartPtr<ILayer> GetOptionalContent() const override
    {
        return this->GetService().GetOptionalContent(GetObject().GetDictionary("OC"));
    }
    void SetOptionalContent(ILayer* layer) override { this->StoreOptionalContent(layer); }
    std::int32_t GetStructParent() const override { return this->ReadStructParent(); }
    void SetStructParent(std::int32_t key) override { this->StoreStructParent(key); }
    ISmartPtr<IAssociatedFiles> GetAssociatedFiles() const override { return CreateAssociatedFiles(GetObject()); }

    std::optional<qv_rect> GetRect() const override
    {
        IArray* rect = GetObject().GetArray("Rect");
        return rect && rect->GetCount() == 4 ? std::optional(ArrayToRect(rect)) : std::nullopt;
    }
    void SetRect(const qv_rect& rect) override { GetObject().Set("Rect", RectToArray(this->GetFactory(), rect)); }
    void TransformRect(const qv_matrix& matrix) override { this->TransformAll(matrix); }
    std::optional<qv_datetime> GetModDate() const override { return AnnotEntry::ModDate.Get(&GetObject()); }
    void SetModDate(const qv_datetime& date) override { AnnotEntry::ModDate.Set(GetObject(), date); }
    void SetAppearance(IXOForm& form, bool fit) override { this->SetFormAppearance(form, fit); }
    ISmartPtr<IXOForm> GetAppearance() const override { return this->GetFormAppearance(); }
    void UpdateAppearance() override { this->StoreDrawnAppearance(); }
    ISmartPtr<IPDFActions> GetActions(std::uint32_t trigger) override { return this->MakeActions(trigger); }

    using CDocObjectT<I, CAnnotBase, More...>::GetObject;

protected:
    explicit CAnnot(IDictionary* dictionary) : CDocObjectT<I, CAnnotBase, More...>(dictionary) {}

private:
    IDictionary& GetAnnotDictionary() const final { return GetObject(); }
    IAnnot& GetAnnot() final { return *this; }
};

/// For interfaces on `IMarkupAnnot`.
template<class I, class... More>
class CMarkupAnnot : public CAnnot<I, More...> {
public:
    using CAnnot<I, More...>::GetObject;

    ISmartPtr<IPopup> GetPopup() const override { return GetPopupOf(GetObject()); }
    CColorValue GetColor() const override { return AnnotEntry::Color.Get(&GetObject()); }
    void SetColor(const CColorValue& color) override { this->StoreColor(color); }
    std::optional<std::u16string> GetAuthor() const override { return AnnotEntry::Author.Get(&GetObject()); }
    void SetAuthor(std::u16string_view name) override { AnnotEntry::Author.Set(GetObject(), name); }
    std::optional<std::u16string> GetSubject() const override { return AnnotEntry::Subject.Get(&GetObject()); }
    void SetSubject(std::u16string_view subject) override { AnnotEntry::Subject.Set(GetObject(), subject); }
    ISmartPtr<IRichValue> GetRichText() override { return MakeRef<CRichValue>(GetObject(), false); }
    std::optional<qv_datetime> GetCreationDate() const override { return AnnotEntry::CreationDate.Get(&GetObject()); }

protected:
    explicit CMarkupAnnot(IDictionary* dictionary) : CAnnot<I, More...>(dictionary) {}
};

} // namespace QV::PDF
