// Text strings of PDF: one byte a character, or Unicode with a mark in front.
#pragma once

#include <string>
#include <string_view>

namespace QV::PDF {

/// UTF-16 behind FE FF or FF FE, UTF-8 behind EF BB BF, else PDFDocEncoding. Marks of language are no part of the text.
std::u16string DecodeTextString(std::string_view bytes);
/// PDFDocEncoding where it has every character, unless `force_unicode` is set; else UTF-16 behind FE FF.
std::string EncodeTextString(std::u16string_view text, bool force_unicode = false);
/// Appends a byte of PDFDocEncoding for each character; false at the first one that it lacks.
bool EncodeSingleByte(std::u16string_view text, std::string& bytes);

} // namespace QV::PDF
