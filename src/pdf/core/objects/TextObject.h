// Texts that a file may hold in a string or in a stream: scripts, rich text, values of fields.
#pragma once

#include "base/DateTime.h"
#include "pdf/core/objects/Containers.h"

#include <optional>

namespace QV::PDF {

/// Nothing for an object that is neither. Both have the marks of text strings; a stream without one is UTF-8 where its
/// bytes allow it.
std::optional<std::u16string> ReadTextObject(IObject* object);
/// A string, or a reference to a new stream when the text is too long for the strings of some readers.
IObject* MakeTextObject(IDOMService& service, std::u16string_view text);

/// In local time, whatever encoding the text has. Nothing for null and for what is no date.
std::optional<qv_datetime> ReadDate(const IString* text);

/// The dictionary's key for a text, or the one that it would get. Keys are UTF-8; old files have some in windows-1252,
/// which are found too.
std::string FindKeyOfText(const IDictionary& dictionary, std::u16string_view text);

} // namespace QV::PDF
