// What picture and colour libraries say about damaged data.
#pragma once

#include <atomic>
#include <string_view>

namespace QV {

/// The log sets it once it can write; nobody else does. Called on any thread.
using LibraryObserver = void (*)(std::string_view library, std::string_view message) noexcept;
inline std::atomic<LibraryObserver> library_observer{nullptr};

/// For the callbacks that these libraries give their messages to.
inline void ReportLibraryMessage(std::string_view library, std::string_view message) noexcept
{
    while (message.ends_with('\n')) message.remove_suffix(1);
    if (const LibraryObserver observer = library_observer) observer(library, message);
}

} // namespace QV
