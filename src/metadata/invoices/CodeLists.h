// Codes that invoices use, and in which profile they may.
#pragma once

#include "metadata/invoices/ElementTables.h"
#include "metadata/invoices/InvoiceElements.h"

namespace QV::ZUGFeRD {

/// 0 for no text, for more than four characters and for those of more than a byte.
Code PackCode(std::u16string_view text);
std::u16string UnpackCode(Code code);

enum class CodeUse : std::uint8_t { Unknown, HigherProfile, Allowed };
/// Whether the code of an element of this type is in its list; always unknown for elements without one.
CodeUse FindCode(ElementType type, Code code, std::uint32_t profile = Extended);

/// The code as it stands in an element; 0 for one that isn't in the element's list.
Code ReadCode(ElementType type, std::u16string_view text);
/// Empty for a code that isn't in the list.
std::u16string WriteCode(ElementType type, Code code);

bool IsCurrencyCode(Code code);
bool IsDateFormat(Code code);

/// The schemes of identifiers, which go like codes: `type` is that of the element which has the scheme.
Code ReadScheme(ElementType type, std::u16string_view text);
std::u16string WriteScheme(ElementType type, Code code);
/// In these systems any number of a class may stand.
bool IsClassificationSystem(std::u16string_view text);

} // namespace QV::ZUGFeRD
