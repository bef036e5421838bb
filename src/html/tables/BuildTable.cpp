// From the elements of a page to its tables.
#include "html/Limits.h"
#include "html/source/Provider.h"
#include "html/tables/Table.h"

namespace QV::XHTML {

namespace {

HTMLObjectPtr MakeItem(CXHTMLProvider& provider, const EntityPtr& entity, CStepBudget& places, std::uint32_t depth);

/// Up to the end of the table's element.
TablePtr FillTable(CXHTMLProvider& provider, const EntityPtr& element, CStepBudget& places, std::uint32_t depth)
{
    const TablePtr table = MakeRef<CTable>(element, places);
    for (EntityPtr next = provider.NextEntity(); next && next != element; next = provider.NextEntity())
        table->AddNode(MakeItem(provider, next, places, depth));
    table->Finish();
    return table;
}

/// Tables come with all that is in them. Those that are too deep are text like any other.
HTMLObjectPtr MakeItem(CXHTMLProvider& provider, const EntityPtr& entity, CStepBudget& places, std::uint32_t depth)
{
    const bool is_table = entity->GetElementKind() == ElementKind::Table && entity->IsOpenContainer();
    if (!is_table || depth >= Limits::Depth) return entity;
    return FillTable(provider, entity, places, depth + 1);
}

} // namespace

ISmartPtr<CTable> CXHTMLProvider::BuildBody(const EntityPtr& body, EntityPtr first, CStepBudget& places)
{
    const TablePtr table = MakeRef<CTable>(body, places);
    table->Finish();
    // Without a first entity all that comes belongs to it, as the further bodies of books do.
    const bool ends = first != nullptr;
    table->GetCells().front()->SetSource(
        [this, body, ends, &places, next = std::move(first)]() mutable -> HTMLObjectPtr {
            EntityPtr entity = next ? std::exchange(next, nullptr) : NextEntity();
            if (entity == body) entity = ends ? nullptr : NextEntity();
            return entity ? MakeItem(*this, entity, places, 0) : nullptr;
        });
    return table;
}

} // namespace QV::XHTML
