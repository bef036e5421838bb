#include "ooxml/layout/LayoutCost.h"

namespace QV::OOXML {

std::uint64_t GetLayoutCost(const Word::CEntity& entity)
{
    constexpr std::uint64_t each = 20;
    std::uint64_t cost = each;
    if (entity.paragraph)
        for (const Word::CInline& item : entity.paragraph->content) {
            const auto* text = std::get_if<Word::CPlainText>(&item.content);
            cost += each + (text ? text->text.size() : 0);
        }
    if (entity.table)
        for (const Word::CRow& row : entity.table->rows) cost += GetLayoutCost(row);
    return cost;
}

std::uint64_t GetLayoutCost(const Word::CRow& row)
{
    std::uint64_t cost = 0;
    for (const Word::CCell& cell : row.cells)
        for (const Word::CEntity& inner : cell.content) cost += GetLayoutCost(inner);
    return cost;
}

} // namespace QV::OOXML
