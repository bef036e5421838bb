// What the library calls itself. Constants of their own, since the log's first line needs them before anything else is
// there.
#pragma once

namespace QV {

constexpr char16_t LibraryTitle[] = u"PDF Velantro SDK";
constexpr char16_t LibraryVersion[] = u"12.0.0.0";

} // namespace QV
