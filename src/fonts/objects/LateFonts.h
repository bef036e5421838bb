// Fonts that are completed once for many pages.
#pragma once

#include "pdf/core/DOMService.h"
#include "pdf/core/text/Font.h"

#include <vector>

namespace QV::PDF {

/// Completes the fonts of new text. While a document gets one page after the other that waits until all letters are
/// known: cutting a font's program takes longer than writing a page. A save completes what still waits.
class CLateFonts final : public CBaseMemObject, private IStorageListener {
public:
    ~CLateFonts() override;

    /// While one lives, fonts wait.
    class CMorePages {
    public:
        explicit CMorePages(IDOMService& document) : document_(document) { ++Get().open_; }
        ~CMorePages() { --Get().open_; }
        CMorePages(const CMorePages&) = delete;
        CMorePages& operator=(const CMorePages&) = delete;

    private:
        CLateFonts& Get() const { return document_.GetCache<CLateFonts>(); }
        IDOMService& document_;
    };

    /// Now or later.
    void Complete(const ISmartPtr<IFontEx>& font);
    /// All that wait.
    void Finish();

private:
    void OnStorageEnds(CObjectStorage&) override;
    void OnSave(CObjectStorage&) override { Finish(); }

    int open_ = 0;
    std::vector<ISmartPtr<IFontEx>> fonts_;
    CObjectStorage* storage_ = nullptr;
};

} // namespace QV::PDF
