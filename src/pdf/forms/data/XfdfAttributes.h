// The entries of annotations that XFDF has as attributes.
#pragma once

#include "pdf/core/AnnotationTypes.h"
#include "platform/xml/XmlDocument.h"

#include <span>
#include <vector>

namespace QV::PDF {

/// `type` is one kind of annotation, whatever the annotation answers.
void WriteXfdfAttributes(IDictionary& annotation, std::uint32_t type, XML::Node& element);
void ReadXfdfAttributes(const XML::Node& element, std::uint32_t type, IDictionary& annotation);

/// Separated by commas.
std::u16string WriteNumbers(std::span<const double> numbers);
/// Whatever stands between them.
std::vector<double> ReadNumbers(std::u16string_view text);
/// Of an array: what is no number counts as 0. None for null.
std::vector<double> ReadNumbers(const IArray* array);

} // namespace QV::PDF
