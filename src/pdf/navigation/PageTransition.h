// How a page comes on the screen when a document is shown as a presentation.
#pragma once

#include "base/RefObject.h"

namespace QV::PDF {

enum class TransitionStyle : std::uint32_t {
    Unknown = 0,
    Split = 1,
    Blinds = 2,
    Box = 3,
    Wipe = 4,
    Dissolve = 5,
    Glitter = 6,
    /// At once.
    Replace = 7,
    Fly = 8,
    Push = 9,
    Cover = 10,
    Uncover = 11,
    Fade = 12
};

namespace TransitionOption {
// Of `Split` and `Blinds`.
constexpr std::uint32_t Horizontal = 0x1;
constexpr std::uint32_t Vertical = 0x2;
// Of `Split`, `Box` and `Fly`.
constexpr std::uint32_t Inward = 0x4;
constexpr std::uint32_t Outward = 0x8;
/// Where it moves to, of `Wipe`, `Glitter`, `Fly`, `Push`, `Cover` and `Uncover`: 0x10 for 0 degrees, 0x20 for 45, up
/// to 0x80 for 315. `Fly` may do without.
constexpr std::uint32_t DirectionMask = 0xF0;
} // namespace TransitionOption

class IDictionary;

class IPageTransition : public IRefObject {
public:
    /// Whole seconds that the page stays on the screen; 0 until somebody turns it.
    virtual std::uint32_t GetDuration() const = 0;
    virtual void SetDuration(std::uint32_t seconds) = 0;
    virtual std::uint32_t GetEffectDuration() const = 0;
    virtual void SetEffectDuration(std::uint32_t seconds) = 0;
    virtual TransitionStyle GetStyle() const = 0;
    /// Code 0x4007 for `Unknown`.
    virtual void SetStyle(TransitionStyle style) = 0;
    /// See `TransitionOption`. Those that the style doesn't have are 0.
    virtual std::uint32_t GetOptions() const = 0;
    /// Code 0x4007 for those that the style doesn't have.
    virtual void SetOptions(std::uint32_t options) = 0;
};

/// That of a page, or of an action that turns to one.
ISmartPtr<IPageTransition> CreatePageTransition(IDictionary& owner);

} // namespace QV::PDF
