// Numbers as ink files hold them: seven bits a byte, the lowest first.
#pragma once

#include "platform/streams/StreamReaders.h"

#include <string>

namespace QV::ISF {

/// Code 0x4005 for more than five bytes.
std::uint32_t ReadMultiByte(CStreamIterator& data);
/// The lowest bit is the sign.
std::int32_t ReadSignedMultiByte(CStreamIterator& data);
void WriteMultiByte(std::string& target, std::uint32_t value);
void WriteSignedMultiByte(std::string& target, std::int32_t value);

} // namespace QV::ISF
