// What many tests need.
#pragma once

#include "platform/Stream.h"

#include <string>

/// The code of the exception that `action` throws, 0 when it throws none.
template<class Action>
std::uint32_t CodeOf(Action action)
{
    try {
        action();
    } catch (const QV::CException& error) {
        return error.GetCode();
    }
    return 0;
}

inline std::string ReadAll(QV::IStream& stream)
{
    std::string bytes(stream.GetSize(), '\0');
    stream.Rewind();
    bytes.resize(bytes.empty() ? 0 : stream.Read(bytes.data(), std::uint32_t(bytes.size())));
    return bytes;
}
