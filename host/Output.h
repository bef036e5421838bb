// The files that commands write.
#pragma once

#include "Arguments.h"
#include "platform/streams/Stream.h"

#include <functional>
#include <string>

namespace Host {

/// Before anything is written to `path`. Refuses a source of which parts are missing, or may be: somebody may still get
/// more out of it than what would take its place.
void ProtectSource(const std::string& path);

/// The one way in which the program writes files that the library doesn't save itself: `write` fills a new file, which
/// then takes the place of the old one. When the disk is full, the old one stays.
void ReplaceFile(const std::string& path, const std::function<void(const QV::StreamPtr& file)>& write);

/// Whether `path` is one of the files that the command reads.
bool IsSource(const CArguments& arguments, const std::string& path);

/// What "-o" names, for commands that write PDF files. Names that promise another format are wrong use: such a file may
/// be the only copy of a photograph or a letter.
std::string GetPDFTarget(const CArguments& arguments);

} // namespace Host
