/*
 * Turns a host's key number into a virtual-key code, either by checking it against the assigned
 * ranges or by taking it as a position counted from 1 through a list of ranges. Both ways answer 0
 * when nothing fits.
 */
#include "viewer/KeyCodes.h"

#include <span>

namespace QV::Viewer {

namespace {

struct KeyRange {
    std::uint32_t first;
    std::uint32_t last;
};

constexpr KeyRange AssignedKeys[] = {{0x01, 0x06}, {0x08, 0x09}, {0x0C, 0x0D}, {0x10, 0x15}, {0x17, 0x19},
                                     {0x1B, 0x39}, {0x41, 0x5D}, {0x5F, 0x87}, {0x90, 0x91}, {0xA0, 0xA5}};
/// In the order of their positions. The fourth one is no key.
constexpr KeyRange PositionKeys[] = {{0x03, 0x03}, {0x08, 0x09}, {0x00, 0x00}, {0x0C, 0x0D}, {0x13, 0x15}, {0x17, 0x19},
                                     {0x1B, 0x39}, {0x41, 0x5D}, {0x5F, 0x87}, {0x90, 0x91}, {0xA0, 0xA5}};
// Order matters here, not size: 0x70 to 0x7B come before 0x60, so sorting would renumber the keys.
constexpr KeyRange ShortPositionKeys[] = {{0x08, 0x09}, {0x0D, 0x0D}, {0x10, 0x12}, {0x14, 0x14},
                                          {0x1B, 0x1B}, {0x20, 0x28}, {0x2D, 0x2E}, {0x30, 0x39},
                                          {0x41, 0x5A}, {0x70, 0x7B}, {0x60, 0x6B}, {0x6D, 0x6E}};

std::uint32_t GetKeyAt(std::span<const KeyRange> keys, std::uint32_t position)
{
    for (const KeyRange& range : keys) {
        const std::uint32_t count = range.last - range.first + 1;
        // Position 4 in `PositionKeys` passes 0x03 (3 left) and 0x08 to 0x09 (1 left), then meets
        // the placeholder and gives 0. Without the test, position 0 would give the code before the
        // first range.
        if (position <= count) return position == 0 ? 0 : range.first + position - 1;
        position -= count;
    }
    return 0;
}

} // namespace

std::uint32_t MapKey(std::uint32_t key, KeyCodeScheme scheme)
{
    // Higher bits are dropped, so 0x141 counts as 0x41.
    key &= 0xFF;
    switch (scheme) {
    case KeyCodeScheme::VirtualKeys:
    case KeyCodeScheme::VirtualKeysToo:
        for (const KeyRange& range : AssignedKeys) {
            if (key >= range.first && key <= range.last) return key;
        }
        return 0;
    case KeyCodeScheme::Positions: return GetKeyAt(PositionKeys, key);
    case KeyCodeScheme::ShortPositions: return GetKeyAt(ShortPositionKeys, key);
    default: return key;
    }
}

} // namespace QV::Viewer
