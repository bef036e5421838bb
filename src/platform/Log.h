// placeholder until the log lands
#pragma once
#include <cstdint>
namespace QV::Log {
template <class... Parts>
void WriteLine(std::uint32_t, const Parts&...)
{
}
} // namespace QV::Log
