// Page content that has no object of its own kind: it stays as it is, in a form that one object shows.
#pragma once

#include "content/convert/PaintWriter.h"
#include "content/objects/RichComposite.h"

namespace QV::Content {

/// One form while it is being drawn.
class CKeptContent {
public:
    explicit CKeptContent(CRichContent& target);

    PDF::Content::CPDFGraphics& GetGraphics() { return *graphics_; }
    /// The object that shows the form. `box` is what it may cover.
    CRichComposite& Finish(const qv_rect& box);

private:
    CRichContent& target_;
    ISmartPtr<PDF::IXOFormEx> form_;
    ISmartPtr<PDF::Content::CPDFGraphics> graphics_;
    CPaintWriter paints_;
};

/// What the page or form of a content can show, in the content's own space.
qv_rect GetContentBox(const CRichContent& content);

/// The dictionary of a soft mask: what shows in the form, or how light that is, shows through it. See
/// `CBaseObject::GetMaskKind`.
PDF::IDictionary& MakeMaskOfForm(PDF::IXOFormEx& form, const char* kind = "Alpha");

} // namespace QV::Content
