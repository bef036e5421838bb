// One import of a metafile, with those in its images.
#pragma once

#include "base/FontChoice.h"
#include "fonts/matching/LoadedFonts.h"
#include "import/metafile/Limits.h"
#include "import/metafile/RecordData.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/document/ImportBudget.h"

#include <map>
#include <memory>

namespace QV::Metafile {

struct CTextFace;

class CImport {
public:
    /// `size` is that of the file, in bytes; `flags`: see `MetafileFlag`.
    CImport(PDF::IDOMService& document, std::uint64_t size, std::uint32_t flags);
    ~CImport();

    PDF::IDOMService& GetDocument() const { return document_; }
    std::uint32_t GetFlags() const { return flags_; }
    CStepBudget& GetPoints() { return budget_->drawing; }
    COutputBudget& GetPixels() { return budget_->pixels; }
    PDF::CLoadedFonts& GetFonts() { return fonts_; }
    /// The same each time.
    const CTextFace& FindFace(const SFontChoice& wanted);
    /// Fonts that text is written in get their glyphs when the import ends.
    void UseFont(const ISmartPtr<PDF::IFontEx>& font) { used_fonts_[font.Get()] = font; }
    void FinishFonts();

    /// The form of a metafile in memory. Without a resolution it has the size that the file says. Code 0x4005 for what
    /// is damaged.
    ISmartPtr<PDF::IXOFormEx> Run(const CRecordData& file, double resolution);

    /// Something is missing that callers may ask about; a flag of theirs.
    void ReportLoss(std::uint32_t flag) { losses_ |= flag & flags_; }
    std::uint32_t GetLosses() const { return losses_; }

private:
    PDF::IDOMService& document_;
    std::uint32_t flags_;
    std::uint32_t depth_ = 0;
    std::uint32_t losses_ = 0;
    PDF::CImportBudget budget_;
    PDF::CLoadedFonts fonts_;
    std::map<SFontChoice, std::unique_ptr<CTextFace>> faces_;
    std::map<PDF::IFontEx*, ISmartPtr<PDF::IFontEx>> used_fonts_;
    /// Programs record a picture anew for each use.
    const bool shared_images_before_;
};

} // namespace QV::Metafile
