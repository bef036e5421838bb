// How viewers are told of pointer and keys: pixels of the view with one word, and a key code with another.
#pragma once

#include <cstdint>

namespace QV::Viewer {

/// The word of a pointer message: a kind, the keys that are held, the device, and a number. That is how many notches a
/// wheel has turned, as a signed 16-bit number, or how hard a pen presses, in thousandths.
namespace Pointer {
constexpr std::uint32_t KindMask = 0xF0000;
constexpr std::uint32_t LeftPress = 0x10000;
constexpr std::uint32_t LeftRelease = 0x20000;
constexpr std::uint32_t LeftDoubleClick = 0x30000;
constexpr std::uint32_t RightPress = 0x40000;
constexpr std::uint32_t RightRelease = 0x50000;
constexpr std::uint32_t RightDoubleClick = 0x60000;
constexpr std::uint32_t Wheel = 0x70000;
constexpr std::uint32_t HorizontalWheel = 0x80000;
constexpr std::uint32_t Move = 0x90000;
/// Which cursor is to be shown there? Only hosts are asked.
constexpr std::uint32_t CursorQuery = 0xA0000;
/// Ends a drag where the pointer was last. For the document a press is taken back: it was no click.
constexpr std::uint32_t EndOfDrag = 0xE0000;

constexpr std::uint32_t Control = 0x100000;
constexpr std::uint32_t Shift = 0x200000;
constexpr std::uint32_t Modifiers = 0x1F00000;

constexpr std::uint32_t Pen = 0x10000000;
constexpr std::uint32_t Touch = 0x20000000;
constexpr std::uint32_t Device = 0xF0000000;

constexpr std::uint32_t GetKind(std::uint32_t message)
{
    return message & KindMask;
}
/// The same message as one of another kind.
constexpr std::uint32_t WithKind(std::uint32_t message, std::uint32_t kind)
{
    return (message & ~KindMask) | kind;
}
} // namespace Pointer

/// The word of a key message. Its low 16 bits count the repeats.
namespace KeyFlag {
/// Clear when the key is let go.
constexpr std::uint32_t Pressed = 0x10000;
constexpr std::uint32_t Shift = 0x20000;
constexpr std::uint32_t LeftControl = 0x40000;
constexpr std::uint32_t LeftAlt = 0x80000;
constexpr std::uint32_t RightControl = 0x100000;
constexpr std::uint32_t RightAlt = 0x200000;
constexpr std::uint32_t Control = LeftControl | RightControl;
constexpr std::uint32_t Alt = LeftAlt | RightAlt;
} // namespace KeyFlag

/// Virtual-key codes. Letters and digits are their capital ASCII characters.
namespace Key {
constexpr std::uint32_t Backspace = 0x08;
constexpr std::uint32_t Tab = 0x09;
constexpr std::uint32_t Enter = 0x0D;
constexpr std::uint32_t Escape = 0x1B;
constexpr std::uint32_t Space = 0x20;
constexpr std::uint32_t PageUp = 0x21;
constexpr std::uint32_t PageDown = 0x22;
constexpr std::uint32_t End = 0x23;
constexpr std::uint32_t Home = 0x24;
constexpr std::uint32_t Left = 0x25;
constexpr std::uint32_t Up = 0x26;
constexpr std::uint32_t Right = 0x27;
constexpr std::uint32_t Down = 0x28;
constexpr std::uint32_t Insert = 0x2D;
constexpr std::uint32_t Delete = 0x2E;
constexpr std::uint32_t F1 = 0x70;
} // namespace Key

} // namespace QV::Viewer
