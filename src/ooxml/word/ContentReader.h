// Reads what a part of a document says into paragraphs and tables. No word gets lost here, whatever wraps it.
#pragma once

#include "codecs/packages/OpcRelationships.h"
#include "ooxml/Markup.h"
#include "ooxml/word/Entities.h"
#include "ooxml/word/Section.h"

#include <map>

namespace QV::OOXML::Word {

/// A part with its text. The document, its headers and its notes each have relationships of their own, and elements
/// name others by them.
class CSourcePart {
public:
    /// Code 0x4005 for one that has no root.
    explicit CSourcePart(ISmartPtr<OPC::XmlPart> part);

    const std::string& GetName() const { return part_->GetName(); }
    const XML::Node& GetRoot() const { return *document_->GetRoot(); }
    /// Of the part that an element names; empty when there is none.
    std::string GetPartName(std::optional<std::u16string_view> id) const;
    /// An address as it is written, likewise.
    std::u16string GetTarget(std::optional<std::u16string_view> id) const;

private:
    ISmartPtr<OPC::XmlPart> part_;
    XML::DocumentPtr document_;
    ISmartPtr<OPC::RelsPart> relationships_;
};

/// For loops over what a node contains, as though nothing was wrapped: controls, marks of changes and the like are
/// looked through. What was deleted stays out.
class CContents {
public:
    /// None for null.
    explicit CContents(const XML::Node* container) : container_(container) {}

    class CIterator {
    public:
        CIterator(const XML::Node* container, const XML::Node* node) : container_(container), node_(node) { Settle(); }
        const XML::Node& operator*() const { return *node_; }
        CIterator& operator++()
        {
            Skip();
            Settle();
            return *this;
        }
        bool operator==(const CIterator& other) const { return node_ == other.node_; }

    private:
        void Skip();
        void Settle();

        const XML::Node* container_;
        const XML::Node* node_;
    };
    CIterator begin() const { return {container_, container_ ? container_->GetFirstChild() : nullptr}; }
    CIterator end() const { return {container_, nullptr}; }

private:
    const XML::Node* container_;
};

/// Footnotes and endnotes, which have one count. They follow the text in the order in which it names them.
class CNotes {
public:
    struct SNote {
        bool is_endnote;
        std::int32_t id;

        auto operator<=>(const SNote&) const = default;
    };
    /// Where the text names it. Notes that the author marked himself don't count.
    void Add(const SNote& note, bool has_own_mark);
    /// Empty for one without a number.
    std::u16string GetNumber(const SNote& note) const;
    const std::vector<SNote>& GetList() const { return notes_; }

private:
    std::vector<SNote> notes_;
    /// 0 for none.
    std::map<SNote, std::size_t> numbers_;
    std::size_t last_number_ = 0;
};

class CContentReader {
public:
    /// `own_number`: of the note that is read.
    CContentReader(const CSourcePart& source, CNotes& notes, std::u16string own_number = {})
        : source_(source),
          notes_(notes),
          own_number_(std::move(own_number))
    {}

    /// What "p" and "tbl" stand for; others give nothing. Text boxes follow the paragraph that holds them.
    void ReadBlock(const XML::Node& element, std::vector<CEntity>& target, bool is_from_box = false);
    std::vector<CEntity> ReadBlocks(const XML::Node& container);
    /// A "bookmarkStart" between paragraphs, rows or cells; others give nothing. The next paragraph begins with it.
    void ReadBookmark(const XML::Node& element);
    /// Of bookmarks behind the last paragraph that was read.
    std::vector<std::u16string> TakeBookmarks() { return std::exchange(bookmarks_, {}); }

private:
    std::shared_ptr<const CTable> ReadTable(const XML::Node& element);
    CRow ReadRow(const XML::Node& element);

    const CSourcePart& source_;
    CNotes& notes_;
    std::u16string own_number_;
    std::vector<std::u16string> bookmarks_;
};

/// "anchor" or "inline".
bool IsHiddenDrawing(const XML::Node& object);
/// "drawing".
CDrawing ReadDrawing(const XML::Node& element, const CSourcePart& source);
/// "pict" and "object", as older files have pictures, formulas and files of other programs. Nothing for all else.
std::optional<CDrawing> ReadOlderPicture(const XML::Node& element, const CSourcePart& source);
/// "sectPr".
CSection ReadSection(const XML::Node& element, const CSourcePart& source);

} // namespace QV::OOXML::Word
