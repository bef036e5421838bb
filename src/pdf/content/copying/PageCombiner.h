// Copies pages of one PDF document into another, with what belongs to them in the document as a whole.
#pragma once

#include "pdf/content/PagesEx.h"
#include "pdf/content/copying/TreeCloner.h"
#include "pdf/core/DocumentEx.h"

namespace QV::PDF {

/// What comes along with the pages.
namespace CombineFlag {
constexpr std::uint32_t Destinations = 0x01;
constexpr std::uint32_t Outline = 0x02;
constexpr std::uint32_t Form = 0x04;
constexpr std::uint32_t Layers = 0x08;
constexpr std::uint32_t Links = 0x10;
} // namespace CombineFlag

/// Chosen pages stand empty in the target until `Finish`. What leads to a page that was not chosen leads nowhere there.
class CPDFCombiner final : public CRefCounter<ICombiner> {
public:
    /// Code 0x4006 for a form or layers, which can't be copied yet, when the source has them and the flags ask for
    /// them.
    CPDFCombiner(const ISmartPtr<IDocumentEx>& source, IDocumentEx& target, std::uint32_t flags);

    void AddPages(std::uint32_t insert_index, std::uint32_t annotation_mask, ICombineProgress* progress) override;
    void AddPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) override;
    void Finish() override;

private:
    struct SPage {
        CObjectHandle<IDictionary> source;
        CObjectHandle<IDictionary> target;
        std::uint32_t annotation_mask;
    };

    const SPage* FindChosen(const IObject* page) const;
    void Choose(IPageEx& page, std::uint32_t target_index, std::uint32_t annotation_mask);
    /// For a container of the target; references stay references.
    IObject* CopyValue(IObject* value);
    void CopyDestinations();
    void CopyOutline();
    void CopyPage(const SPage& page);
    void CopyAnnotations(const SPage& page);

    ISmartPtr<IDocumentEx> source_;
    IDictionary& source_catalog_;
    IDictionary& target_catalog_;
    CObjectStorage& storage_;
    ISmartPtr<IPagesEx> source_pages_;
    ISmartPtr<IPagesEx> target_pages_;
    std::uint32_t flags_;
    std::vector<SPage> chosen_;
    CTreeCloner cloner_;
};

} // namespace QV::PDF
