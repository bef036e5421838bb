// What is left of one content stream without an area.
#pragma once

#include "pdf/content/redaction/AreaEraser.h"

namespace QV::PDF::Content {

/// Null when the area touches nothing here. The result uses operators of the old content, which must outlive it.
ISmartPtr<CContentStream> EraseFromContent(CAreaEraser& eraser, IDictionary& owner,
                                           const ISmartPtr<CContentStream>& content, IDictionary* resources,
                                           const qv_matrix& matrix);

} // namespace QV::PDF::Content
