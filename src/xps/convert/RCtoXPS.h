// Objects of a page on their way back into its markup.
#pragma once

#include "pdf/content/xoforms/ContentHolder.h"
#include "xps/pages/Page.h"

namespace QV::XPS {

/// Writes the objects in the place of all that the page showed. Its links, the names of its places and its print ticket
/// stay. After a failure the page is as it was.
void WriteObjects(Content::IRichContentEx& objects, CPage& page);

} // namespace QV::XPS
