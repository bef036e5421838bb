// How long the films are that browsers record.
#pragma once

#include "system/ByteStream.h"

namespace QV::Films {

/// In microseconds, for Matroska and WebM files that don't say it themselves: their last picture or sound tells. 0 for
/// all other clips.
double GetRecordedLength(IByteSource& clip);

} // namespace QV::Films
