// Hidden text that programs have recognised in a scan.
#pragma once

#include "pdf/content/operators/ContentStream.h"

namespace QV::PDF::Content {

/// Where the pictures of recognised letters may be that lie in an area of the page, beyond that area.
///
/// Text recognition mostly spreads a word over its picture with one width for all letters, and for the blank behind it:
/// the picture of the last letter reaches over the comma and the blank. And its fonts know no tails below the line.
qv_quad_list FindRecognizedWords(const qv_quad_list& area, const ISmartPtr<CContentStream>& content,
                                 IDictionary* resources, IDictionary& page);

} // namespace QV::PDF::Content
