// A form while it is drawn.
#pragma once

#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/xoforms/XOForm.h"

namespace QV::PDF {

/// A new form with a surface to draw it on. Its content is there once it is finished.
class CFormDrawing {
public:
    explicit CFormDrawing(IDOMService& document, const qv_rect& box = {});

    Content::CPDFGraphics& operator*() const { return *graphics_; }
    Content::CPDFGraphics* operator->() const { return graphics_.Get(); }
    const ISmartPtr<IXOFormEx>& GetForm() const { return form_; }
    IStreamObject& GetStream() const { return form_->GetStream(); }
    const ISmartPtr<IXOFormEx>& Finish();

private:
    ISmartPtr<IXOFormEx> form_;
    ISmartPtr<Content::CPDFGraphics> graphics_;
};

} // namespace QV::PDF
