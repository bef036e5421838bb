// Copying pages from one document into another.
#pragma once

#include "base/Exception.h"
#include "base/RefObject.h"

#include <cstdint>

namespace QV {

/// What comes along with the pages of a PDF document. Layers that are off always do: what they hide is not to be seen.
namespace CombineFlag {
constexpr std::uint32_t Destinations = 0x01;
constexpr std::uint32_t Outline = 0x02;
constexpr std::uint32_t Form = 0x04;
constexpr std::uint32_t Layers = 0x08;
constexpr std::uint32_t Links = 0x10;
/// Page numbers and the like on sheets are plain text from then on, which nobody brings up to date.
constexpr std::uint32_t FixedAutoText = 0x400;
/// Layers of the same name stay two.
constexpr std::uint32_t NewLayers = 0x800;
} // namespace CombineFlag

/// How hosts follow long work, and stop it.
class ICombineProgress {
public:
    /// Before each page, document or the like; `total` is 0 when unknown. False stops the work.
    virtual bool OnPage(std::uint32_t done, std::uint32_t total) = 0;

protected:
    ~ICombineProgress() = default;
};

/// Choose pages, then call `Finish`, which does the copying. The target document must outlive the combiner.
class ICombiner : public IRefObject {
public:
    /// All pages, inserted from this index on. Code 0x4008 once pages were added. The mask says which kinds of
    /// annotations go with them.
    virtual void AddPages(std::uint32_t insert_index, std::uint32_t annotation_mask, ICombineProgress* progress) = 0;
    /// One page, which can't be added twice.
    virtual void AddPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) = 0;
    virtual void Finish() = 0;
    /// Once both have chosen their pages: links to those that only the other one takes will lead there. That is one of
    /// the same document, with the same target.
    virtual void LeadTo(const ICombiner&) {}
};

/// For documents that copy their pages one by one.
class CSinglePageCombiner : public CRefCounter<ICombiner> {
public:
    void AddPages(std::uint32_t insert_index, std::uint32_t annotation_mask, ICombineProgress* progress) override
    {
        if (has_pages_) ThrowError(Error::InvalidUse);
        const std::uint32_t count = GetSourceCount();
        for (std::uint32_t page = 0; page < count; ++page) {
            if (progress && !progress->OnPage(page, count)) return;
            AddPage(page, insert_index + page, annotation_mask);
        }
    }
    void AddPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) final
    {
        CopyPage(source_index, target_index, annotation_mask);
        has_pages_ = true;
    }

protected:
    virtual std::uint32_t GetSourceCount() = 0;
    virtual void CopyPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) = 0;

private:
    bool has_pages_ = false;
};

} // namespace QV
