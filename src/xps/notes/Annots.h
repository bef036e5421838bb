// All notes of a package.
#pragma once

#include "platform/text/SelectionIndexes.h"
#include "xps/notes/Notes.h"

#include <list>

namespace QV::XPS {

class CPackage;

class CAnnots final : public IAnnots {
public:
    explicit CAnnots(CPackage& package);
    ~CAnnots();
    CAnnots(const CAnnots&) = delete;
    CAnnots& operator=(const CAnnots&) = delete;

    std::uint32_t GetCount() const override { return std::uint32_t(notes_.size()); }
    ISmartPtr<IAnnot> GetAnnotation(std::uint32_t index) const override;
    ISmartPtr<IAnnot> FindNextOnPage(std::uint32_t page, const IAnnot* after) const override;
    ISmartPtr<IAnnot> FindNextOnPageAtPoint(std::uint32_t page, const qv_point& point,
                                            const IAnnot* after) const override;
    ISmartPtr<IAnnot> CreateAnnotation(std::uint32_t page, std::uint32_t kind) override;
    void RemoveAnnotation(IAnnot& annotation) override;
    void RemovePageAnnotations(std::uint32_t page) override;
    void RemoveAll() override;

    // For those who stand in the library.

    std::vector<ISmartPtr<IAnnot>> ListOnPage(const CPage& page) const;
    /// It is removed with all that belongs to it.
    void ForgetPage(const CPage& page);
    /// Pages may have come and gone: notes name theirs by its number.
    void UpdatePageNumbers();
    /// Kept for the notes of one page after another.
    Graphics::CSelectionIndexes& GetPageText(CPage& page);

private:
    struct SNote {
        ISmartPtr<IAnnot> annotation;
        CNoteBase* base = nullptr;
    };
    /// Of a kind that only other programs know.
    struct SForeignNote {
        ISmartPtr<CPage> page;
        CNoteMarkup markup;
    };
    ISmartPtr<CPage> GetPage(std::uint32_t index) const;
    template<class Fits>
    ISmartPtr<IAnnot> FindNext(std::uint32_t page, const IAnnot* after, Fits fits) const;
    template<class Fits>
    void RemoveAllThat(Fits fits);
    SNote MakeNote(std::uint32_t kind, const ISmartPtr<CPage>& page, const CNoteMarkup& markup);
    void CreatePart();

    CPackage& package_;
    /// Null until there is a note.
    ISmartPtr<OPC::XmlPart> part_;
    std::vector<SNote> notes_;
    std::list<SForeignNote> foreign_notes_;
    const CPage* text_page_ = nullptr;
    std::uint64_t text_change_ = 0;
    Graphics::CSelectionIndexes text_;
};

} // namespace QV::XPS
