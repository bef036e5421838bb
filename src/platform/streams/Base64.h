// Binary data as text: the standard alphabet, without line breaks.
#pragma once

#include "platform/streams/Stream.h"

#include <string>
#include <string_view>

namespace QV {

std::string EncodeBase64(std::string_view bytes);
/// The whole stream.
std::string EncodeStreamToBase64(IStream& stream);

/// Characters that don't belong to the alphabet are skipped, padding too; a zero byte ends the text.
void DecodeBase64(std::string_view text, IStream& target);
std::string DecodeBase64(std::string_view text);
/// Into a new stream at its start.
StreamPtr DecodeBase64ToStream(std::string_view text);

} // namespace QV
