// Page content that has no object of its own kind: it stays as it is, in a form that one object shows.
#pragma once

#include "content/convert/PaintWriter.h"
#include "content/objects/RichComposite.h"
#include "pdf/content/xoforms/FormDrawing.h"

namespace QV::Content {

/// One form while it is being drawn.
class CKeptContent {
public:
    explicit CKeptContent(CRichContent& target);

    PDF::Content::CPDFGraphics& GetGraphics() { return *form_; }
    /// The object that shows the form. `box` is what it may cover.
    CRichComposite& Finish(const qv_rect& box);

private:
    CRichContent& target_;
    PDF::CFormDrawing form_;
    CPaintWriter paints_;
};

/// What the page or form of a content can show, in the content's own space.
qv_rect GetContentBox(const CRichContent& content);

} // namespace QV::Content
