// The tree in which panels show the layers of a document.
#pragma once

#include "pdf/core/Layers.h"
#include "pdf/core/objects/Containers.h"

#include <optional>
#include <unordered_map>
#include <vector>

namespace QV::PDF {

class CLayers;

/// Reads the "Order" of the default configuration: groups, each with an array behind it for those below it. Labels, and
/// groups that are no layers any more, are passed over; what stands in their arrays counts to the level around them.
class CLayersOrder final : public ILayersOrderEx {
public:
    explicit CLayersOrder(CLayers& layers) : layers_(layers) {}

    ISmartPtr<INamedLayer> GetNextItem(const INamedLayer* previous, const INamedLayer* parent) override;
    void Place(const INamedLayer& layer, const INamedLayer* before, const INamedLayer* parent) override;
    void RemoveFromOrder(const INamedLayer& layer) override;
    void ClearOrder(bool keep_list) override;
    bool HasOrder() const override { return FindOrder() != nullptr; }
    ISmartPtr<INamedLayer> GetParent(const INamedLayer& layer) override;

    /// See `ILayersEx`: a path with its marks. Empty for a layer without a place.
    std::u16string GetPath(const IDictionary& group);
    ISmartPtr<INamedLayer> FindByPath(std::u16string_view path);

    /// Whether it has been read as it is now, and the group stands nowhere in it.
    bool IsReadWithout(const IDictionary& group) const;
    /// After a change that it already knows of. See `CLayers::KeepStates`.
    void Keep();

private:
    static constexpr std::uint32_t None = 0xFFFFFFFF, Top = 0;
    /// The first one stands for the tree itself.
    struct SItem {
        IDictionary* group;
        std::uint32_t parent = None;
        std::uint32_t next = None;
        std::uint32_t first_child = None, last_child = None;
    };

    IArray* FindOrder() const;
    void Read();
    void Walk(IArray& order);
    std::uint32_t AddItem(IDictionary* group, std::uint32_t parent);
    std::optional<std::uint32_t> FindItem(const IDictionary& group);
    std::uint32_t CheckItem(const INamedLayer* layer);
    bool IsBelow(std::uint32_t item, std::uint32_t other) const;
    IArray& GetLevelBelow(IDictionary& group);
    std::vector<IObject*> TakeOut(const IDictionary& group);
    ISmartPtr<INamedLayer> GetLayer(std::uint32_t item) const;

    CLayers& layers_;
    std::vector<SItem> items_;
    std::unordered_map<const IDictionary*, std::uint32_t> numbers_;
    /// The arrays in which groups stand, layers or not, and those in which these arrays do.
    std::unordered_map<const IObject*, IArray*> places_;
    /// The document's change number when all this was read.
    std::optional<std::uint64_t> stamp_;
};

} // namespace QV::PDF
