// A word-processing document as its layout reads it: paragraph by paragraph, section by section.
#pragma once

#include "ooxml/package/PackageParts.h"
#include "ooxml/word/ContentReader.h"

#include <deque>

namespace QV::OOXML::Word {

/// Hands out the text once, in its order. Everything else may be asked for at any time; references stay valid as long
/// as the reader.
class COPCProvider {
public:
    /// The document must outlive the reader. Code 0x4005 for one without a text.
    explicit COPCProvider(CWordProcessing& document);

    /// Empty at the end. Notes follow the last paragraph. Behind the end of a section it goes on with the next one.
    CEntity GetNextEntity();
    /// Of the text, without its paragraphs and whatever was handed out.
    std::u16string GetBeginning(std::size_t enough) const { return XML::GetBeginning(main_.GetRoot(), enough); }
    /// All of the current section has been handed out.
    bool IsSectionEnd() const { return queue_.empty() && (is_section_done_ || !next_); }
    const CSection& GetCurrentSection() const { return sections_[section_]; }
    /// Null in the last one.
    const CSection* FindNextSection() const
    {
        return section_ + 1 < sections_.size() ? &sections_[section_ + 1] : nullptr;
    }
    /// False, and nothing changed, in the last one. `shared_page`: the index of the page on which it begins below the
    /// section before.
    bool NextSection(std::optional<std::uint32_t> shared_page = {});

    /// What the current section shows at the top of a page; null for nothing. `page` is its index in the document; the
    /// first one that a section is asked for is that section's first page. `number` is the one that readers see.
    const CHdrFtr* GetHeader(std::uint32_t page, std::int32_t number)
    {
        return FindHdrFtr(&CSection::headers, page, number);
    }
    const CHdrFtr* GetFooter(std::uint32_t page, std::int32_t number)
    {
        return FindHdrFtr(&CSection::footers, page, number);
    }

    const SDocSettings& GetSettings() const { return document_.GetSettings(); }
    const IStyles& GetStyles() const { return document_.GetStyles(); }
    const IFontTable& GetFontTable() const { return document_.GetFontTable(); }
    const CNumbering& GetNumbering() const { return *numbering_; }
    OPC::Package& GetPackage() const { return document_.GetPackage(); }

private:
    using Parts = std::array<std::string, 3> CSection::*;

    void CollectSections(const XML::Node& body);
    void FindNextBlock();
    void ReadNextBlock();
    void KeepLastBookmarks();
    void ReadNotes();
    const CHdrFtr* FindHdrFtr(Parts parts, std::uint32_t page, std::int32_t number);
    const CHdrFtr* ReadHdrFtr(const std::string& part);

    CWordProcessing& document_;
    CSourcePart main_;
    CNotes notes_;
    CContentReader reader_{main_, notes_};
    std::unique_ptr<CNumbering> numbering_;
    std::vector<CSection> sections_;
    std::size_t section_ = 0;
    /// The last paragraph ended the section.
    bool is_section_done_ = false;
    /// At which pages the sections begin, as far as they have.
    std::map<std::size_t, std::uint32_t> first_pages_;
    std::optional<CContents::CIterator> position_;
    /// The next paragraph or table; null at the end.
    const XML::Node* next_ = nullptr;
    std::deque<CEntity> queue_;
    std::map<std::string, CHdrFtr> headers_;
};

} // namespace QV::OOXML::Word
