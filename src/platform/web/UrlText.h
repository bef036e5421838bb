// Parts of addresses with "%20" and the like.
#pragma once

#include <string>
#include <string_view>

namespace QV::OS {

/// For one segment of a path, or one field of a query: blanks, "/", "?", "#" and what else can't stand there, and all
/// that is not ASCII, as UTF-8. What is encoded already stays.
std::u16string UrlEscape(std::u16string_view text);
/// For a whole address: only what none may hold, such as blanks. What it is divided by, and what is encoded already,
/// stays.
std::u16string UrlEscapeForbidden(std::u16string_view text);
/// For a name or value in the data of a form, "&" and "%" too.
std::u16string UrlEscapeValue(std::u16string_view text);
/// Sequences that are none stay as they are.
std::u16string UrlUnescape(std::u16string_view text);

/// For a whole address as a user types it: path, query and fragment get what is missing, with small digits; what they
/// are divided by stays.
std::u16string EncodeUrlText(std::u16string_view url);

} // namespace QV::OS
