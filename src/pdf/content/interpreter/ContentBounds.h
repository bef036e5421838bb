// Where content paints.
#pragma once

#include "base/Geometry.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/DOMService.h"

#include <optional>

namespace QV::PDF::Content {

/// Without any of the first three layers are not asked: everything counts.
namespace BoundsFlag {
/// Looks into forms, where otherwise their boxes count, and reports what lies outside of the content's box too.
constexpr std::uint32_t EnterForms = 1;
constexpr std::uint32_t IgnoreClips = 2;
/// Leaves out all layers, whether they show or not.
constexpr std::uint32_t SkipLayers = 4;
/// Leaves out what is painted with a pattern that the file doesn't have.
constexpr std::uint32_t SkipLostPatterns = 8;
} // namespace BoundsFlag

/// The box around everything that the content paints, white and covered things included; nothing when it paints
/// nothing. `owner` is the page or form with the content, `box` its own.
std::optional<qv_rect> FindContentBounds(const ISmartPtr<CContentStream>& content, IDictionary& owner,
                                         IDictionary* resources, const qv_rect& box, std::uint32_t flags = 0);

/// What does not simply cover what lies below it.
struct SBlending {
    qv_rect area;
    /// The number of the last operator that paints so, in the content itself.
    std::uint32_t last_operator = 0;
};
std::optional<SBlending> FindBlending(const ISmartPtr<CContentStream>& content, IDictionary& owner,
                                      IDictionary* resources, const qv_rect& box);
/// Whether anything that is drawn with these resources could do so.
bool CanBlend(IDictionary* resources);

} // namespace QV::PDF::Content
