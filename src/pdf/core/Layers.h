// Layers: parts of pages that show or hide together.
#pragma once

#include "base/RefObject.h"

#include <string>
#include <string_view>

namespace QV::PDF {

class IDictionary;

/// What content can belong to: a layer, or a rule that looks at several of them.
class ILayer : public IRefObject {
public:
    virtual bool IsVisible() = 0;
    /// True for an `INamedLayer`.
    virtual bool IsNamed() const = 0;
};

class INamedLayer : public ILayer {
public:
    virtual std::u16string GetName() const = 0;
    /// "View" unless the file says otherwise.
    virtual std::u16string GetIntent() const = 0;
    /// The user is not to switch it.
    virtual bool IsLocked() const = 0;
};

/// The layers of a document, as its default configuration shows them. Layers can't be made or removed yet: code 0x4006.
class ILayersEx : public IRefObject {
public:
    virtual std::uint32_t GetLayerCount() const = 0;
    /// Codes: 0x4003 for an index that isn't there, 0x4005 for an entry that is no layer.
    virtual ISmartPtr<INamedLayer> GetLayer(std::uint32_t index) = 0;
    /// The first one with this name; -1 when there is none.
    virtual std::int32_t FindLayer(std::u16string_view name) const = 0;
    virtual ISmartPtr<INamedLayer> CreateLayer(std::u16string_view name) = 0;
    virtual void RemoveLayer(std::uint32_t index) = 0;
    /// For the "OC" entry of something that is drawn. Null for what is neither a layer of this document nor a rule.
    virtual ISmartPtr<ILayer> GetLayerOf(IDictionary& dictionary) = 0;
    /// Makes a dictionary that came from another document a layer of this one. Nothing happens when it is one already.
    virtual void TakeLayer(IDictionary& dictionary, bool is_visible, bool is_locked) = 0;
};

} // namespace QV::PDF
