#include "ooxml/word/ContentReader.h"

#include "ooxml/Limits.h"
#include "ooxml/package/PackageParts.h"
#include "ooxml/word/ParagraphReader.h"
#include "ooxml/word/PropertyReader.h"

#include <algorithm>

namespace QV::OOXML::Word {

CSourcePart::CSourcePart(ISmartPtr<OPC::XmlPart> part) : part_(std::move(part))
{
    // A run may hold a single blank.
    document_ = part_->GetXmlDocument(false, XML::LoadOption::WhiteSpace);
    if (!document_->GetRoot()) ThrowError(Error::InvalidFormat);
    IgnoreDamage(GetName(), [&] { relationships_ = part_->GetRelsPart(false); });
}

std::string CSourcePart::GetPartName(std::optional<std::u16string_view> id) const
{
    return id && relationships_ ? relationships_->GetPartById(*id) : "";
}

std::u16string CSourcePart::GetTarget(std::optional<std::u16string_view> id) const
{
    return id && relationships_ ? relationships_->GetTargetById(*id) : u"";
}

// What wraps others.

/// All alternatives say the same; the first one with something to read counts. Null when there is none.
static const XML::Node* FindAlternative(const XML::Node& alternatives)
{
    for (const XML::Node& alternative : CElements(&alternatives))
        for (const XML::Node& child : CElements(&alternative))
            if (XML::NodeMatches(&child, child.GetLocalName(), MainNamespace)) return &alternative;
    return nullptr;
}

static bool IsWrapper(const XML::Node& node)
{
    constexpr std::u16string_view wrappers[] = {
        u"sdt", u"sdtContent", u"ins", u"moveTo", u"smartTag", u"customXml", u"bdo", u"dir",
    };
    const std::u16string_view name = node.GetLocalName();
    return std::find(std::begin(wrappers), std::end(wrappers), name) != std::end(wrappers);
}

/// Behind the node and all in it.
void CContents::CIterator::Skip()
{
    while (node_ && !node_->GetNextSibling()) {
        node_ = node_->GetParent();
        if (node_ == container_) node_ = nullptr;
    }
    if (node_) node_ = node_->GetNextSibling();
}

void CContents::CIterator::Settle()
{
    while (node_) {
        const bool is_element = node_->GetType() == XML::NodeType::Element;
        const bool has_alternatives = is_element && node_->GetLocalName() == u"AlternateContent";
        if (is_element && !has_alternatives && !IsWrapper(*node_)) return;
        // The alternatives behind the chosen one come up as elements that nobody reads.
        const XML::Node* wrapper = has_alternatives ? FindAlternative(*node_) : is_element ? node_ : nullptr;
        if (wrapper && wrapper->GetFirstChild())
            node_ = wrapper->GetFirstChild();
        else
            Skip();
    }
}

void CNotes::Add(const SNote& note, bool has_own_mark)
{
    const auto [found, is_new] = numbers_.try_emplace(note, 0);
    if (is_new) notes_.push_back(note);
    if (!has_own_mark && !found->second) found->second = ++last_number_;
}

std::u16string CNotes::GetNumber(const SNote& note) const
{
    const auto found = numbers_.find(note);
    if (found == numbers_.end() || !found->second) return {};
    const std::string number = std::to_string(found->second);
    return {number.begin(), number.end()};
}

// Blocks.

void CContentReader::ReadBookmark(const XML::Node& element)
{
    if (element.GetLocalName() == u"bookmarkStart")
        bookmarks_.emplace_back(GetAttribute(&element, u"name").value_or(u""));
}

void CContentReader::ReadBlock(const XML::Node& element, std::vector<CEntity>& target, bool is_from_box)
{
    ReadBookmark(element);
    if (element.GetLocalName() == u"tbl") target.push_back({nullptr, ReadTable(element)});
    if (element.GetLocalName() != u"p") return;
    CParagraphReader reader(source_, notes_, own_number_);
    target.push_back({reader.Read(element, is_from_box, TakeBookmarks()), nullptr});
    for (const XML::Node* box : reader.GetTextBoxes())
        for (const XML::Node& inner : CContents(box)) ReadBlock(inner, target, true);
}

std::vector<CEntity> CContentReader::ReadBlocks(const XML::Node& container)
{
    std::vector<CEntity> blocks;
    for (const XML::Node& element : CContents(&container)) ReadBlock(element, blocks);
    return blocks;
}

static std::size_t CountColumns(const CRow& row)
{
    std::size_t count = row.GetGridBefore() + row.GetGridAfter();
    for (const CCell& cell : row.cells) count += cell.GetSpan();
    return count;
}

CRow CContentReader::ReadRow(const XML::Node& element)
{
    CRow row;
    if (const XML::Node* properties = FindChild(&element, u"trPr", MainNamespace))
        row.properties = std::make_shared<const CTableRowProperties>(ReadTableRowProperties(properties));
    for (const XML::Node& child : CContents(&element)) {
        ReadBookmark(child);
        if (child.GetLocalName() != u"tc") continue;
        CCell& cell = row.cells.emplace_back();
        if (const XML::Node* properties = FindChild(&child, u"tcPr", MainNamespace))
            cell.properties = std::make_shared<const CTableCellProperties>(ReadTableCellProperties(properties));
        cell.content = ReadBlocks(child);
    }
    if (CountColumns(row) <= std::size_t(Limits::GridColumns)) return row;
    // No program makes such tables. Cells side by side keep their words.
    row.properties = nullptr;
    for (CCell& cell : row.cells)
        if (cell.GetSpan() > 1) cell.properties = nullptr;
    return row;
}

/// Columns that the grid lacks, or has without a width, are as wide as some cell in them.
static void CompleteGrid(CTable& table)
{
    for (const CRow& row : table.rows) {
        table.grid.resize(std::max(table.grid.size(), CountColumns(row)));
        std::size_t column = row.GetGridBefore();
        for (const CCell& cell : row.cells) {
            const bool has_width = cell.properties && cell.properties->width &&
                                   cell.properties->width->type == WidthType::Dxa && cell.GetSpan() == 1;
            if (has_width && table.grid[column] <= 0)
                table.grid[column] = TwipsToPoints(std::max(cell.properties->width->value, 0.0));
            column += cell.GetSpan();
        }
    }
}

std::shared_ptr<const CTable> CContentReader::ReadTable(const XML::Node& element)
{
    auto table = std::make_shared<CTable>();
    table->properties = ReadTableProperties(FindChild(&element, u"tblPr", MainNamespace));
    for (const XML::Node& column : CElements(FindChild(&element, u"tblGrid", MainNamespace)))
        if (column.GetLocalName() == u"gridCol") table->grid.push_back(std::max(GetPoints(column), 0.0));
    for (const XML::Node& row : CContents(&element)) {
        ReadBookmark(row);
        if (row.GetLocalName() == u"tr") table->rows.push_back(ReadRow(row));
    }
    CompleteGrid(*table);
    return table;
}

} // namespace QV::OOXML::Word
