// Packages of office documents, for those who read and lay out what is in them.
#pragma once

#include "codecs/packages/OpcPackage.h"
#include "ooxml/package/PackageInfo.h"
#include "platform/Log.h"
#include "platform/documents/Combiner.h"

#include <map>
#include <memory>

namespace QV::OOXML {

// The classes here are only named, which is enough for pointers to them. Whoever makes, uses or
// destroys one needs its full header.
class CBaseDocument;
namespace Word {
class CFontTable;
class CNumbering;
class CStyles;
} // namespace Word

namespace RelationType {
constexpr std::u16string_view OfficeDocument =
    u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument";
// This one lies under "package", the others under "officeDocument".
constexpr std::u16string_view CoreProperties =
    u"http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties";
constexpr std::u16string_view ExtendedProperties =
    u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/extended-properties";
constexpr std::u16string_view CustomProperties =
    u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/custom-properties";
constexpr std::u16string_view Settings =
    u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/settings";
constexpr std::u16string_view Styles = u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles";
constexpr std::u16string_view Theme = u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/theme";
constexpr std::u16string_view FontTable =
    u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/fontTable";
constexpr std::u16string_view Numbering =
    u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/numbering";
constexpr std::u16string_view Footnotes =
    u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/footnotes";
constexpr std::u16string_view Endnotes =
    u"http://schemas.openxmlformats.org/officeDocument/2006/relationships/endnotes";
} // namespace RelationType

/// For parts that a document can do without: what goes wrong with one is told to the log alone.
template<class Action>
void IgnoreDamage(std::string_view part, Action action)
{
    // Only CException is caught; other exceptions go on to the caller. What the action had set
    // before it failed stays set, so it should store its result last.
    try {
        action();
    } catch (const CException& error) {
        Log::WriteLine(2, "A part of the document can't be read: ", part, " ", error.GetCode());
    }
}

/// Belongs to the part. Null for one that is missing or damaged.
const XML::Node* FindRoot(const ISmartPtr<OPC::XmlPart>& part);

/// Owns the package. Everything that is read from it is read through this.
class CPackageParts {
public:
    // The package must not be null, since its relationships are read at once.
    explicit CPackageParts(std::unique_ptr<OPC::Package> package);
    virtual ~CPackageParts();

    // Const reaches only as far as the pointer: the package itself can be changed through this.
    OPC::Package& GetPackage() const { return *package_; }
    /// The part to which the first relationship of that type leads, from a part or from the package itself. Null when
    /// there is none.
    ISmartPtr<OPC::XmlPart> GetPartByRelType(std::u16string_view type, std::string_view source = {}) const;
    /// Empty when there is none.
    const std::string& GetMainPartName() const { return main_part_name_; }
    /// Null when there is none.
    ISmartPtr<OPC::XmlPart> GetMainPart() const { return package_->GetXmlPart(main_part_name_); }
    // Read at the first call and kept, so the pointer stays good as long as this object. Null for
    // damaged properties too.
    const IProperties* FindProperties(PropertiesKind kind);

    /// Null for packages that are no document. False from `progress` ends it with the pages made so far.
    virtual ISmartPtr<CBaseDocument> CreateDocument(ICombineProgress* progress);

private:
    // Declared first and so destroyed last, after the properties and all members of derived
    // classes that were read from it.
    std::unique_ptr<OPC::Package> package_;
    // Looked up once in the constructor; later changes to the relationships don't show here.
    std::string main_part_name_;
    // A null in here means that the kind was asked for but not found or not readable.
    std::map<PropertiesKind, std::unique_ptr<IProperties>> properties_;
};

// Joins the counted interface that hosts hold with the parts that layout code works on. With
// IPackageInfo it is complete and serves Generic packages; with a richer interface it is the base
// of one of the three kinds. CPackage goes from one side to the other by dynamic_cast, so both
// bases have to stay.
template<class Interface>
class CPackageInfo : public CRefCounter<Interface>, public CPackageParts {
public:
    using CPackageParts::CPackageParts;
    const IProperties* GetDocProperties(PropertiesKind kind) override { return FindProperties(kind); }
};

class CWordProcessing final : public CPackageInfo<IWordProcessing> {
public:
    explicit CWordProcessing(std::unique_ptr<OPC::Package> package);
    // Declared because the members point to classes that are only named here: a unique_ptr can't
    // delete them until they are complete, so the body must stand where they are.
    ~CWordProcessing() override;

    const Word::SDocSettings& GetSettings() override;
    const Word::IStyles& GetStyles() override;
    const Word::IFontTable& GetFontTable() override;

    // Belongs to the caller; unlike styles and fonts, no numbering is kept here.
    std::unique_ptr<Word::CNumbering> CreateNumbering() const;
    ISmartPtr<CBaseDocument> CreateDocument(ICombineProgress* progress) override;

private:
    // Read when somebody asks.
    std::unique_ptr<Word::SDocSettings> settings_;
    std::unique_ptr<Word::CStyles> styles_;
    std::unique_ptr<Word::CFontTable> fonts_;
};

// A sheet that is also its own import options. The base is private, so the options are reached
// through GetImportOptions alone, which may convert *this as a member. The reference is to the
// sheet itself and lasts no longer than it.
class CExcelWorksheet final : public IExcelWorksheet, private IExcelImport {
public:
    // Copies what it needs, so the node may go afterwards.
    explicit CExcelWorksheet(const XML::Node& sheet);

    IExcelImport& GetImportOptions() override { return *this; }
    const std::u16string& GetName() const override { return name_; }
    const std::u16string& GetRelationshipId() const override { return relationship_id_; }
    bool IsLeftOut() const override { return is_left_out_; }
    bool IsTooLarge() const override { return is_too_large_; }
    void SetLeftOut(bool is_left_out, bool is_too_large)
    {
        is_left_out_ = is_left_out;
        // Too large implies left out: SetLeftOut(false, true) makes both false.
        is_too_large_ = is_left_out && is_too_large;
    }

private:
    bool GetInclude() const override { return include_; }
    // Can bring in a hidden sheet as well, since the state in the file is looked at only by the
    // constructor.
    bool SetInclude(bool include) override { return include_ = include; }
    bool GetSplitIntoPages() const override { return split_into_pages_; }
    bool SetSplitIntoPages(bool split) override { return split_into_pages_ = split; }
    bool GetGridlines() const override { return gridlines_; }
    bool SetGridlines(bool show) override { return gridlines_ = show; }
    bool GetHeadings() const override { return headings_; }
    bool SetHeadings(bool show) override { return headings_ = show; }
    bool GetPageOrder() const override { return page_order_; }
    bool SetPageOrder(bool order) override { return page_order_ = order; }

    std::u16string name_;
    std::u16string relationship_id_;
    // Without a default, since the constructor takes it from the sheet's state.
    bool include_;
    bool split_into_pages_ = true;
    bool gridlines_ = true;
    bool headings_ = true;
    bool page_order_ = true;
    bool is_left_out_ = false;
    bool is_too_large_ = false;
};

class CExcelWorkbook final : public CPackageInfo<IExcelWorkbook> {
public:
    explicit CExcelWorkbook(std::unique_ptr<OPC::Package> package);

    std::uint32_t GetActiveTab() const override { return active_tab_; }
    std::uint32_t GetWorksheetCount() const override { return std::uint32_t(worksheets_.size()); }
    IExcelWorksheet* FindWorksheet(std::u16string_view name) override;
    // Returns the class and not the interface, so that layout code can call SetLeftOut without a
    // cast.
    CExcelWorksheet& GetWorksheet(std::uint32_t index) override;
    bool LacksTexts() const override { return lacks_texts_; }
    // Not in IExcelWorkbook: hosts can ask for this but not set it.
    void SetLackingTexts(bool lacks_texts) { lacks_texts_ = lacks_texts; }

    ISmartPtr<CBaseDocument> CreateDocument(ICombineProgress* progress) override;

private:
    // As the first view in the file states it, or 0 without one.
    std::uint32_t active_tab_ = 0;
    bool lacks_texts_ = false;
    // In the order of the workbook's list, hidden sheets included, so leaving a sheet out doesn't
    // move the indexes of the others. Sheets are handed out by pointer and reference, which would
    // break if the vector grew later.
    std::vector<CExcelWorksheet> worksheets_;
};

class CPPointSection final : public IPPointSection {
public:
    // The name is copied, so the view need not last.
    explicit CPPointSection(std::u16string_view name) : name_(name) {}
    const std::u16string& GetName() const override { return name_; }

private:
    std::u16string name_;
};

class CPPointPresentation final : public CPackageInfo<IPPointPresentation> {
public:
    explicit CPPointPresentation(std::unique_ptr<OPC::Package> package);

    std::uint32_t GetSectionCount() const override { return std::uint32_t(sections_.size()); }
    const IPPointSection* FindSection(std::u16string_view name) const override;
    // Const, unlike a worksheet: a section has nothing to set.
    const IPPointSection& GetSection(std::uint32_t index) const override;

    // Replaces the base's version, which answers null.
    ISmartPtr<CBaseDocument> CreateDocument(ICombineProgress* progress) override;

private:
    /// By name.
    std::vector<CPPointSection> sections_;
};

} // namespace QV::OOXML
