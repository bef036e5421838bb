// Stream data written anew where that makes them shorter.
#pragma once

#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

/// All streams of a file whose filters are among these: a bit for each `ImageFilter`. What undoing a filter gives comes
/// back byte by byte, but for photographs, whose own filter has to be asked for. What can't be read stays as it is.
void PackStreams(IDictionary& trailer, std::uint32_t filters);
/// Pictures, font programs and the like that are equal, with all that they lead to, are there once afterwards. Those
/// that somebody works with stay.
void ShareEqualStreams(IDictionary& trailer);

} // namespace QV::PDF
