// The logical structure of a document, which tells headings from paragraphs and pictures.
#pragma once

#include "base/RefObject.h"

namespace QV::PDF {

/// An element of the structure, or something that belongs to one. What it offers is still to come.
class ILogObject : public IRefObject {};

} // namespace QV::PDF
