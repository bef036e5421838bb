// What a host learns of an office document before it is laid out.
#pragma once

#include "ooxml/package/Properties.h"

namespace QV::OOXML {

namespace Word {
class IFontTable;
class IStyles;
struct SDocSettings;
} // namespace Word

enum class PropertiesKind : std::uint32_t {
    /// Title, author, dates.
    Core = 1,
    /// What the program that wrote the file has counted.
    Extended = 2,
    /// What users have set, by their own names.
    Custom = 3
};

/// Everything that comes from it without a counted pointer belongs to it.
class IPackageInfo : public IRefObject {
public:
    /// Null when the file has none of that kind.
    virtual const IProperties* GetDocProperties(PropertiesKind kind) = 0;
};

/// A text; what it consists of stands in `ooxml/word`.
class IWordProcessing : public IPackageInfo {
public:
    /// See `ooxml/word/DocSettings.h`.
    virtual const Word::SDocSettings& GetSettings() = 0;
    virtual const Word::IStyles& GetStyles() = 0;
    virtual const Word::IFontTable& GetFontTable() = 0;
};

/// What becomes of a sheet when the workbook is laid out. All are true at first, but hidden sheets stay out.
class IExcelImport {
public:
    // Each setter answers the new value.
    virtual bool GetInclude() const = 0;
    virtual bool SetInclude(bool include) = 0;
    virtual bool GetSplitIntoPages() const = 0;
    virtual bool SetSplitIntoPages(bool split) = 0;
    virtual bool GetGridlines() const = 0;
    virtual bool SetGridlines(bool show) = 0;
    virtual bool GetHeadings() const = 0;
    virtual bool SetHeadings(bool show) = 0;
    virtual bool GetPageOrder() const = 0;
    virtual bool SetPageOrder(bool order) = 0;

protected:
    ~IExcelImport() = default;
};

class IExcelWorksheet {
public:
    virtual IExcelImport& GetImportOptions() = 0;
    virtual const std::u16string& GetName() const = 0;
    /// Leads from the workbook to the sheet's part.
    virtual const std::u16string& GetRelationshipId() const = 0;
    /// Whether the last layout had to leave it out, since its part is damaged, missing or too large.
    virtual bool IsLeftOut() const = 0;
    /// Whether that was for its size.
    virtual bool IsTooLarge() const = 0;

protected:
    ~IExcelWorksheet() = default;
};

class IExcelWorkbook : public IPackageInfo {
public:
    virtual std::uint32_t GetActiveTab() const = 0;
    virtual std::uint32_t GetWorksheetCount() const = 0;
    /// Null when there is none.
    virtual IExcelWorksheet* FindWorksheet(std::u16string_view name) = 0;
    /// Code 0x4003 for one that isn't there.
    virtual IExcelWorksheet& GetWorksheet(std::uint32_t index) = 0;
    /// Whether the last layout went without the texts that cells share, since they are damaged.
    virtual bool LacksTexts() const = 0;
};

class IPPointSection {
public:
    virtual const std::u16string& GetName() const = 0;

protected:
    ~IPPointSection() = default;
};

/// Sections are in the order of their names.
class IPPointPresentation : public IPackageInfo {
public:
    virtual std::uint32_t GetSectionCount() const = 0;
    /// Null when there is none.
    virtual const IPPointSection* FindSection(std::u16string_view name) const = 0;
    /// Code 0x4003 for one that isn't there.
    virtual const IPPointSection& GetSection(std::uint32_t index) const = 0;
};

} // namespace QV::OOXML
