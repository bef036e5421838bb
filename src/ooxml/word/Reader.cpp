#include "ooxml/word/Reader.h"

#include "ooxml/Limits.h"
#include "ooxml/word/FontTable.h"
#include "ooxml/word/PropertyReader.h"
#include "ooxml/word/Styles.h"

#include <unordered_map>

namespace QV::OOXML::Word {

static ISmartPtr<OPC::XmlPart> GetNeededMainPart(const CWordProcessing& document)
{
    ISmartPtr<OPC::XmlPart> part = document.GetMainPart();
    if (!part) ThrowError(Error::InvalidFormat);
    return part;
}

COPCProvider::COPCProvider(CWordProcessing& document)
    : document_(document),
      main_(GetNeededMainPart(document)),
      numbering_(document.CreateNumbering())
{
    const XML::Node* body = FindChild(&main_.GetRoot(), u"body", MainNamespace);
    if (!body) ThrowError(Error::InvalidFormat);
    CollectSections(*body);
    position_ = CContents(body).begin();
    FindNextBlock();
}

static const XML::Node* FindSectionBreak(const XML::Node& paragraph)
{
    return FindChild(FindChild(&paragraph, u"pPr", MainNamespace), u"sectPr", MainNamespace);
}

/// Met in the same way as the paragraphs later, so that their counts agree. That of the text itself comes last.
void COPCProvider::CollectSections(const XML::Node& body)
{
    const XML::Node* last = nullptr;
    bool is_open = true;
    for (const XML::Node& element : CContents(&body)) {
        if (element.GetLocalName() == u"sectPr") last = &element;
        if (element.GetLocalName() == u"tbl") is_open = true;
        if (element.GetLocalName() != u"p") continue;
        const XML::Node* section = FindSectionBreak(element);
        if (section) sections_.push_back(ReadSection(*section, main_));
        is_open = !section;
    }
    if (last)
        sections_.push_back(ReadSection(*last, main_));
    else if (is_open)
        sections_.emplace_back();
}

void COPCProvider::FindNextBlock()
{
    static const CContents::CIterator end = CContents(nullptr).end();
    next_ = nullptr;
    for (; *position_ != end && !next_; ++*position_) {
        const std::u16string_view name = (**position_).GetLocalName();
        if (name == u"p" || name == u"tbl")
            next_ = &**position_;
        else
            reader_.ReadBookmark(**position_);
    }
}

void COPCProvider::ReadNextBlock()
{
    const XML::Node& block = *next_;
    std::vector<CEntity> entities;
    reader_.ReadBlock(block, entities);
    queue_.assign(entities.begin(), entities.end());
    is_section_done_ = block.GetLocalName() == u"p" && FindSectionBreak(block);
    FindNextBlock();
    if (next_) return;
    KeepLastBookmarks();
    ReadNotes();
}

/// Nothing follows to which they could lead.
void COPCProvider::KeepLastBookmarks()
{
    const std::vector<std::u16string> names = reader_.TakeBookmarks();
    if (names.empty() || queue_.empty() || !queue_.back().paragraph) return;
    auto last = std::make_shared<CParagraph>(*queue_.back().paragraph);
    std::vector<CInline> content;
    for (const std::u16string& name : names) content.push_back({CBookmarkStart{name}, nullptr, nullptr});
    content.insert(content.end(), last->content.begin(), last->content.end());
    last->content = std::move(content);
    queue_.back().paragraph = std::move(last);
}

namespace {

/// The part of all footnotes, or of all endnotes.
struct SNotePart {
    explicit SNotePart(ISmartPtr<OPC::XmlPart> part) : source(std::move(part))
    {
        for (const XML::Node& note : CElements(&source.GetRoot()))
            notes.try_emplace(GetIntAttribute(&note, u"id").value_or(0), &note);
    }

    CSourcePart source;
    std::unordered_map<std::int32_t, const XML::Node*> notes;
};

} // namespace

/// Null when there is none.
static std::unique_ptr<SNotePart> OpenNotes(const CPackageParts& document, bool are_endnotes)
{
    std::unique_ptr<SNotePart> notes;
    const std::u16string_view type = are_endnotes ? RelationType::Endnotes : RelationType::Footnotes;
    const ISmartPtr<OPC::XmlPart> part = document.GetPartByRelType(type, document.GetMainPartName());
    if (part) IgnoreDamage(part->GetName(), [&] { notes = std::make_unique<SNotePart>(part); });
    return notes;
}

void COPCProvider::ReadNotes()
{
    std::optional<std::unique_ptr<SNotePart>> parts[2];
    // They may name others.
    for (std::size_t index = 0; index < notes_.GetList().size(); ++index) {
        const CNotes::SNote note = notes_.GetList()[index];
        auto& part = parts[note.is_endnote];
        if (!part) part = OpenNotes(document_, note.is_endnote);
        if (!*part) continue;
        const auto element = (*part)->notes.find(note.id);
        if (element == (*part)->notes.end()) continue;
        CContentReader reader((*part)->source, notes_, notes_.GetNumber(note));
        for (CEntity& entity : reader.ReadBlocks(*element->second)) queue_.push_back(std::move(entity));
    }
}

CEntity COPCProvider::GetNextEntity()
{
    if (queue_.empty()) {
        if (is_section_done_) NextSection();
        if (next_) ReadNextBlock();
    }
    if (queue_.empty()) return {};
    CEntity entity = std::move(queue_.front());
    queue_.pop_front();
    return entity;
}

bool COPCProvider::NextSection(std::optional<std::uint32_t> shared_page)
{
    if (!FindNextSection()) return false;
    ++section_;
    if (shared_page) first_pages_.try_emplace(section_, *shared_page);
    is_section_done_ = false;
    return true;
}

// Headers and footers.

const CHdrFtr* COPCProvider::FindHdrFtr(Parts parts, std::uint32_t page, std::int32_t number)
{
    const bool is_first = first_pages_.try_emplace(section_, page).first->second == page;
    HdrFtrType type = HdrFtrType::Default;
    if (is_first && GetCurrentSection().has_title_page)
        type = HdrFtrType::First;
    else if (number % 2 == 0 && GetSettings().has_even_and_odd_headers)
        type = HdrFtrType::Even;
    // A section without one of this kind goes on with that of the section before.
    for (std::size_t index = section_ + 1; index-- > 0;) {
        const std::string& part = (sections_[index].*parts)[std::size_t(type)];
        if (!part.empty()) return ReadHdrFtr(part);
    }
    return nullptr;
}

const CHdrFtr* COPCProvider::ReadHdrFtr(const std::string& name)
{
    const auto [found, is_new] = headers_.try_emplace(name);
    CHdrFtr& header = found->second;
    if (!is_new) return &header;
    header.part = name;
    IgnoreDamage(name, [&] {
        ISmartPtr<OPC::XmlPart> part = document_.GetPackage().GetXmlPart(name);
        if (!part) return;
        part->TakeText(Limits::HeaderWeight);
        const CSourcePart source(std::move(part));
        header.content = CContentReader(source, notes_).ReadBlocks(source.GetRoot());
    });
    return &header;
}

} // namespace QV::OOXML::Word
