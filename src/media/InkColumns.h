// The coordinates of a stroke as ink files pack them: all x, then all y.
#pragma once

#include "platform/streams/StreamReaders.h"

#include <span>
#include <string>
#include <vector>

namespace QV::ISF {

/// Leaves `data` at the byte behind the column. Code 0x4005 when it is damaged, or ends before all values are there.
std::vector<std::int32_t> DecodePacketColumn(CStreamIterator& data, std::uint32_t count);

/// `stroke` is all that was written of the stroke so far: its length decides between two ways of packing.
void EncodePacketColumn(std::string& stroke, std::span<const std::int32_t> values);

} // namespace QV::ISF
