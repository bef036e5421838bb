// Drawing, as a host does it: shapes, pages of documents, and pages of XML forms that it has laid out itself.
#pragma once

namespace QV {

class IApplication;

/// Prints the colours of a shape, of an annotation on a page, and of a form.
void DrawPicture(IApplication& application);

} // namespace QV
