// What of a page shows when somebody goes to a place on it.
#pragma once

#include <cstdint>
#include <optional>

namespace QV::PDF {

class IArray;

enum class DestFit : std::uint32_t {
    Unknown = 0,
    /// A point at the upper left corner, and a zoom.
    XYZ = 1,
    Page = 2,
    PageWidth = 3,
    PageHeight = 4,
    Rectangle = 5,
    // What the page paints, not the page itself.
    Content = 6,
    ContentWidth = 7,
    ContentHeight = 8
};

/// What is missing stays as the viewer has it. Which of them count depends on the fit.
struct SDestParams {
    std::optional<double> left, top, right, bottom;
};

struct SDestView : SDestParams {
    DestFit fit = DestFit::Unknown;
    std::optional<double> zoom;
};

/// Of a destination as a file writes it. Short ones are common: what is missing there is missing here.
SDestView ReadDestView(const IArray& destination);

/// How files write a fit: its name, the length of the array, and where each number stands; 0 for those that it lacks.
struct SDestLayout {
    const char* name;
    std::uint32_t length, left, top, right, bottom, zoom;
};
/// Code 0x4007 for `Unknown`.
const SDestLayout& GetDestLayout(DestFit fit);

} // namespace QV::PDF
