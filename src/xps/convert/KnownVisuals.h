// Drawings within brushes, each converted once.
#pragma once

#include "xps/Limits.h"
#include "xps/markup/Brushes.h"

#include <algorithm>
#include <array>
#include <map>
#include <vector>

namespace QV::XPS {

/// `Visual` is a pointer to what they become. Those of a page go with its markup.
template<class Visual>
class CKnownVisuals {
public:
    /// `make` is called for new ones. Null for those that show themselves or lie too deep.
    template<class Make>
    Visual Get(CResources& resources, const SBrush& brush, const Make& make)
    {
        const XML::Node* node = brush.visual.node;
        if (std::ranges::find(open_, node) != open_.end()) return nullptr;
        if (open_.size() == Limits::NestedVisuals) {
            resources.SetLackingVisuals();
            return nullptr;
        }
        const qv_rect& box = brush.viewbox;
        const auto [known, is_new] = visuals_.try_emplace({node, {box.x, box.y, box.width, box.height}});
        if (!is_new) return known->second;
        struct SOpened {
            ~SOpened() { nodes.pop_back(); }
            std::vector<const XML::Node*>& nodes;
        };
        open_.push_back(node);
        const SOpened opened{open_};
        return known->second = make();
    }
    void Clear() { visuals_.clear(); }

private:
    /// With the part of it that shows.
    std::map<std::pair<const XML::Node*, std::array<double, 4>>, Visual> visuals_;
    /// Those that are being converted.
    std::vector<const XML::Node*> open_;
};

} // namespace QV::XPS
