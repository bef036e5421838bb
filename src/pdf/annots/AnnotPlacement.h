// Small services for notes, attachments and sounds, which show a ready-made icon, and for those who draw them in views.
#pragma once

#include "base/Matrix.h"
#include "pdf/core/objects/Containers.h"
#include "platform/graphics/ColorValue.h"

namespace QV::PDF {

class IAnnot;

/// The place of an annotation that keeps its size or stays upright, for the view that draws it: `view` leads from the
/// page to the device, which shows pages in their natural size at `resolution`. Without a place `rect` stays as it is.
void AdjustAnnotMatrix(const IAnnot& annotation, const qv_matrix& view, qv_rect& rect, std::uint32_t resolution);
/// The same for `rect` as it is, with an annotation's flags.
void AdjustRectToView(std::uint32_t flags, const qv_matrix& view, qv_rect& rect, std::uint32_t resolution);

/// An icon in the colour and with the opacity of an annotation. None keeps the icon's own colours. With `strokes` its
/// lines get the colour, else its areas; what is black stays so. The icon itself when nothing changes, else a form that
/// all annotations with this look share; null for one that can't be read.
IStreamObject* RecolorAppearance(IStreamObject& icon, const CColorValue& color, double opacity, bool strokes);

} // namespace QV::PDF
