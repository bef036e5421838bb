/*
 * Reads the sheets and the active tab from a workbook's main part as soon as the workbook is made,
 * and finds sheets by name or by index afterwards. Each sheet takes what it needs from its element
 * in the list. Errors in reading the main part aren't caught here, so they end the constructor.
 */
#include "ooxml/Markup.h"
#include "ooxml/package/PackageParts.h"

#include <algorithm>

namespace QV::OOXML {

static constexpr std::u16string_view SpreadsheetNamespace =
    u"http://schemas.openxmlformats.org/spreadsheetml/2006/main";

CExcelWorksheet::CExcelWorksheet(const XML::Node& sheet) : name_(GetAttribute(&sheet, u"name").value_or(u""))
{
    if (const XML::Attribute* id = XML::FindAttribute(&sheet, u"id", RelationshipsNamespace))
        relationship_id_ = id->GetValue();
    // "hidden" and "veryHidden": nobody sees them in the workbook either.
    const auto state = GetAttribute(&sheet, u"state");
    // A sheet without a state is visible.
    include_ = !state || *state == u"visible";
}

CExcelWorkbook::CExcelWorkbook(std::unique_ptr<OPC::Package> package) : CPackageInfo(std::move(package))
{
    const ISmartPtr<OPC::XmlPart> main = GetMainPart();
    const XML::Node* root = main ? main->GetXmlDocument()->GetRoot() : nullptr;
    for (const XML::Node& sheet : CElements(FindChild(root, u"sheets", SpreadsheetNamespace)))
        if (sheet.GetLocalName() == u"sheet") worksheets_.emplace_back(sheet);
    // Only the first view counts.
    for (const XML::Node& view : CElements(FindChild(root, u"bookViews", SpreadsheetNamespace))) {
        // A negative tab becomes 0, as the cast would turn -1 into 4,294,967,295.
        active_tab_ = std::uint32_t(std::max(GetIntAttribute(&view, u"activeTab").value_or(0), 0));
        break;
    }
}

IExcelWorksheet* CExcelWorkbook::FindWorksheet(std::u16string_view name)
{
    const auto found = std::find_if(worksheets_.begin(), worksheets_.end(),
                                    [&](const CExcelWorksheet& sheet) { return sheet.GetName() == name; });
    // Points into worksheets_, so it holds only while the list doesn't grow.
    return found == worksheets_.end() ? nullptr : &*found;
}

CExcelWorksheet& CExcelWorkbook::GetWorksheet(std::uint32_t index)
{
    if (index >= worksheets_.size()) ThrowError(Error::OutOfRange);
    return worksheets_[index];
}

} // namespace QV::OOXML
