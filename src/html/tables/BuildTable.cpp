// From the elements of a page to its tables.
#include "html/Limits.h"
#include "html/source/Provider.h"
#include "html/tables/Table.h"

namespace QV::XHTML {

namespace {

/// Up to the end of the table's element, or of the page.
TablePtr FillTable(CXHTMLProvider& provider, const EntityPtr& element, EntityPtr next, bool ends, std::uint32_t depth)
{
    const TablePtr table = MakeRef<CTable>(element);
    for (; next; next = provider.NextEntity()) {
        if (next == element && ends) break;
        // Deeper tables are text like any other.
        if (next->GetElementKind() == ElementKind::Table && next->IsOpenContainer() && depth < Limits::Depth)
            table->AddNode(FillTable(provider, next, provider.NextEntity(), true, depth + 1));
        else
            table->AddNode(next);
    }
    table->Finish();
    return table;
}

} // namespace

ISmartPtr<CTable> CXHTMLProvider::BuildTable(const EntityPtr& table, const EntityPtr& first)
{
    // Without a first entity all that comes belongs to it, as the further bodies of books do.
    return first ? FillTable(*this, table, first, true, 0) : FillTable(*this, table, NextEntity(), false, 0);
}

} // namespace QV::XHTML
