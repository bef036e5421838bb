// Finished pictures of pages.
#pragma once

#include "graphics/contexts/BitmapContext.h"

#include <list>
#include <memory>
#include <unordered_map>

namespace QV::Viewer {

/// All of one zoom and one rotation. Those that were not looked at for the longest time go first. Others hold it with a
/// reference, since it may be emptied or replaced while they draw.
class CPageCache final : public CRefCounter<IRefObject> {
public:
    using Picture = ISmartPtr<Graphics::CBitmapContext>;
    /// A picture that may have been drawn for another view.
    struct Found {
        Picture picture;
        double zoom = 0;
        std::uint32_t rotation = 0;
    };

    /// A size in units of 1,232,896 bytes. The previous cache stands in for pages that are missing, until
    /// `ReleasePrevious`.
    CPageCache(std::uint32_t units, double zoom, std::uint32_t rotation, const ISmartPtr<CPageCache>& previous);

    std::uint64_t GetBudget() const { return budget_; }
    double GetZoom() const { return zoom_; }
    std::uint32_t GetRotation() const { return rotation_; }

    /// Without a picture when there is none.
    Found Find(std::int32_t page);
    bool Has(std::int32_t page) const { return entries_.contains(page); }
    void Add(std::int32_t page, const Picture& picture);
    void ReleasePrevious() { previous_ = nullptr; }
    bool Remove(std::int32_t page);
    void Clear();

private:
    struct Entry {
        std::int32_t page;
        std::uint64_t size;
        Picture picture;
    };
    void Erase(std::list<Entry>::iterator entry);

    const std::uint64_t budget_;
    const double zoom_;
    const std::uint32_t rotation_;
    ISmartPtr<CPageCache> previous_;
    std::uint64_t used_ = 0;
    /// The oldest first.
    std::list<Entry> list_;
    std::unordered_map<std::int32_t, std::list<Entry>::iterator> entries_;
};

} // namespace QV::Viewer
