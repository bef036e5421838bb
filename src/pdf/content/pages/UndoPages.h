// Undoing the insertion or removal of a page.
#pragma once

#include "pdf/content/pages/Pages.h"

namespace QV::PDF {

/// Works on the page tree as a whole, whose list of pages must stay right. Once the document is gone, nothing happens.
class CUndoPDFPages final : public CRefCounter<Viewer::IUndoOperation> {
public:
    CUndoPDFPages(CPages& pages, IDictionary& page, std::uint32_t index, bool is_removal)
        : pages_(&pages),
          page_(&page),
          index_(index),
          is_removal_(is_removal)
    {}

    void Undo() override { Apply(is_removal_); }
    void Redo() override { Apply(!is_removal_); }
    bool Touches(const Viewer::RichContentSet&) override { return false; }
    bool IsEmpty() const override { return false; }

private:
    void Apply(bool inserts)
    {
        if (page_.IsAlive()) pages_->ReplayChange(*page_, index_, inserts);
    }

    ISmartPtr<CPages> pages_;
    CObjectHandle<IDictionary> page_;
    std::uint32_t index_;
    bool is_removal_;
};

} // namespace QV::PDF
