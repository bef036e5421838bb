// Finds the annotation under the pointer.
#pragma once

#include "pdf/content/PagesEx.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "viewer/canvas/Canvas.h"

namespace QV::PDF {
class CAnnotInfo;
}

namespace QV::Viewer {

/// The place of an annotation on its page, for a view that shows it: some keep their size there and stay upright.
qv_rect GetAnnotRect(const PDF::CAnnotInfo& annotation, const qv_matrix& view, const qv_rect& page_box,
                     std::uint32_t resolution);
/// Marks on text are only where their text is; true for those that don't say where.
bool IsInMarkedText(const PDF::IDictionary& annotation, const qv_point& point);

/// Each move of the pointer asks. So the places on one page are kept, as long as document and view are the same.
class CAnnotFinder {
public:
    CAnnotFinder(CCanvas& canvas, const CViewerConfig& config, PDF::IDocumentEx& document)
        : canvas_(canvas),
          config_(config),
          document_(document)
    {}

    struct Found {
        /// Null for none.
        PDF::IDictionary* annotation = nullptr;
        /// Under the point, with an annotation or without; -1 for none.
        std::int32_t page = -1;
    };
    /// Of those that the pointer may reach. Links come before all others but marks on text.
    Found Find(std::int32_t x, std::int32_t y);
    /// From the user space of a page to the view.
    qv_matrix GetViewMatrix(std::int32_t page) const;
    void Forget() { page_ = -1; }

private:
    struct Place {
        PDF::IDictionary* annotation;
        std::uint32_t type;
        qv_rect rect;
    };
    bool IsKept(std::int32_t page) const;
    void ReadPage(std::int32_t page);

    CCanvas& canvas_;
    const CViewerConfig& config_;
    PDF::IDocumentEx& document_;

    // What is kept, and what for.
    std::int32_t page_ = -1;
    std::uint32_t mask_ = 0;
    std::uint64_t view_ = 0;
    std::uint64_t change_ = 0;
    ISmartPtr<CLifeMark> life_;
    qv_matrix to_page_;
    /// The lowest one first.
    std::vector<Place> places_;
};

} // namespace QV::Viewer
