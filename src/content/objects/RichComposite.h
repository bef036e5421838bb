// One object that shows a whole content: a form of the document, a transparency group, a soft mask.
#pragma once

#include "content/objects/RichVector.h"
#include "pdf/content/operators/GraphicsState.h"
#include "pdf/content/xoforms/XOForm.h"

namespace QV::Content {

/// Lines and text as the page has set them where it shows a form, which goes on with them.
struct SOuterState {
    PDF::Content::StrokeState stroke;
    PDF::Content::TextState text;
};

/// What a page shows stays a form until somebody looks inside. Copies within a document show the same content.
class CRichComposite final : public CRichObject<IRichComposite> {
public:
    static constexpr ObjectType Type = ObjectType::Composite;
    struct Paint {
        /// Null for content that has no form yet, as that of converted documents.
        ISmartPtr<PDF::IXOFormEx> form{};
        /// Null until somebody has looked inside the form.
        ISmartPtr<CRichContent> content{};
        /// Of a composite that is a soft mask: the dictionary that the page has for it.
        PDF::IDictionary* mask_dictionary = nullptr;
        /// Colours and pen in force where the page shows the form: what the form doesn't set itself it takes from
        /// there. The path stays null.
        CRichVector::Paint inherited{};
        /// Null for content that isn't shown by a page.
        std::shared_ptr<const SOuterState> outer{};
        /// Of the page, for a form without any.
        PDF::IDictionary* resources = nullptr;
    };

    explicit CRichComposite(CRichCollection& owner) : CRichObject(owner) {}

    ISmartPtr<IRichContent> GetRichContent() override { return Enter(); }
    void SetRichContent(IRichContent& content) override;
    qv_matrix GetContentWorldMatrix() override;

    ObjectType GetObjectType() const override { return Type; }
    const Paint& GetPaint() const { return paint_; }
    /// Records nothing: for objects that are being made.
    void SetPaint(const Paint& paint);
    /// Somebody has made it, or a group around it, clearer or less clear than the page did. Parts of a form that set
    /// their own opacity would ignore that.
    bool FadesAsWhole(double opacity) const;
    /// The page has got a copy of its own, unless somebody has looked inside before. Records nothing.
    void ReplaceForm(const PDF::IStreamObject& form, PDF::IStreamObject& copy);
    /// As `GetRichContent`.
    ISmartPtr<CRichContent> Enter();
    /// Null while nobody has looked inside.
    CRichContent* GetLoadedContent() const { return paint_.content.Get(); }

    qv_rect GetOwnBounds() override;
    void AddInner(InnerContents& inner, bool open) override;
    CBaseObject& Clone(CRichCollection& owner) override;

private:
    Paint paint_;
    /// Can't be read, so that nobody tries again.
    bool is_closed_ = false;
};

} // namespace QV::Content
