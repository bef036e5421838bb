// Comments as elements of XFDF.
#pragma once

#include "pdf/forms/data/ExportChoice.h"
#include "platform/xml/XmlDocument.h"

namespace QV::PDF {

/// Adds an element for each comment, answers included.
void WriteXfdfAnnots(CDocProps& document, const SFormDataOptions& options, XML::Node& annotations);
void ImportXfdfAnnots(CDocProps& document, const XML::Node& annotations, std::uint32_t flags);

/// The element of this name among the children, whatever prefix it has; null when there is none.
const XML::Node* FindXfdfChild(const XML::Node& parent, std::u16string_view name);
/// Formatted text without its formatting, each paragraph on a line.
std::u16string GetPlainText(const XML::Node& body);
/// The first element in it; null when there is none.
const XML::Node* FindElement(const XML::Node& parent);
/// Lines end as XML keeps them, and in PDF again as it does there.
std::u16string ToXmlLines(std::u16string_view text);
std::u16string FromXmlLines(std::u16string text);

} // namespace QV::PDF
