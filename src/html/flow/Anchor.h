// Where an element leads, and what leads to it.
#pragma once

#include "base/RefObject.h"

#include <string>
#include <string_view>
#include <utility>

namespace QV::XHTML {

/// All that is shown of an element shares one.
class CAnchor final : public CRefCounter<IRefObject> {
public:
    CAnchor(std::u16string_view name, std::u16string_view link) : name_(name), link_(link) {}

    bool HasTarget() const { return !name_.empty() || !link_.empty(); }
    const std::u16string& GetLink() const { return link_; }
    /// Once its place is known: later parts of the element are no targets any more.
    std::u16string TakeName() { return std::exchange(name_, {}); }
    const std::u16string& GetName() const { return name_; }

private:
    std::u16string name_;
    std::u16string link_;
};

using AnchorPtr = ISmartPtr<CAnchor>;

} // namespace QV::XHTML
