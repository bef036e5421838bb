// Data of one kind that are spread over the whole document.
#pragma once

#include "pdf/core/DocProps.h"

namespace QV::PDF {

/// What programs keep in the file for themselves.
void RemovePrivateData(CDocProps& properties);
/// The logical structure, and what refers to it. Marks in contents stay, and mean nothing any more.
void RemoveLogicalStructure(CDocProps& properties);
/// Scripts run at opening, closing, saving and printing, those of pages, annotations, fields and bookmarks, and those
/// behind other actions.
void RemoveScripts(CDocProps& properties);

} // namespace QV::PDF
