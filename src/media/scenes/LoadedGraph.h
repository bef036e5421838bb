// The graph that a loader fills.
#pragma once

#include "media/scenes/SceneGraph.h"

#include <map>
#include <vector>

namespace QV::U3D {

// Gives each name a fixed index. Nothing is ever removed, so an index stays valid as long as the
// palette.
class CPalette final : public IPalette {
public:
    std::uint32_t GetCount() const override { return std::uint32_t(entries_.size()); }
    std::uint32_t Add(std::u16string_view name) override
    {
        // The count is taken before the entry is added, so it is the new index: "a", "b", "a" give
        // 0, 1, 0.
        const auto [place, is_new] = places_.try_emplace(std::u16string(name), GetCount());
        // Null until SetEntry fills it, so names can be referred to before their objects are
        // loaded.
        if (is_new) entries_.emplace_back();
        return place->second;
    }
    std::uint32_t Find(std::u16string_view name) const override
    {
        const auto place = places_.find(name);
        return place == places_.end() ? NotFound : place->second;
    }
    ISmartPtr<IRefObject> GetEntry(std::uint32_t index) const override
    {
        if (index >= entries_.size()) ThrowError(Error::OutOfRange);
        return entries_[index];
    }
    void SetEntry(std::uint32_t index, const ISmartPtr<IRefObject>& object) override
    {
        if (index >= entries_.size()) ThrowError(Error::OutOfRange);
        entries_[index] = object;
    }

private:
    // `std::less<>` lets Find search with a view without making a string.
    std::map<std::u16string, std::uint32_t, std::less<>> places_;
    std::vector<ISmartPtr<IRefObject>> entries_;
};

class CSceneGraph final : public CRefCounter<ISceneGraph> {
public:
    CPalette* GetPalette(PaletteKind kind) override
    {
        const std::size_t index = std::size_t(kind);
        // The palette belongs to the graph, so the pointer is good only while the graph lives.
        // Null for a kind outside the array.
        return index < std::size(palettes_) ? &palettes_[index] : nullptr;
    }

private:
    CPalette palettes_[7];
};

} // namespace QV::U3D
