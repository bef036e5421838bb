#include "composed/sheets/ViewableDocument.h"

#include "base/Unicode.h"

namespace QV::Layout {

qv_size CViewableDocument::GetPageSize(std::uint32_t page)
{
    const ISmartPtr<CPage>& sheet = document_->GetSheet(page);
    return {sheet->GetWidth(), sheet->GetHeight()};
}

std::u16string CViewableDocument::GetPageLabel(std::uint32_t page)
{
    document_->GetSheet(page);
    return FromUtf8(std::to_string(page + 1));
}

} // namespace QV::Layout
