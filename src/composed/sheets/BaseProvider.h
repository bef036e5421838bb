// What all rules for sheets share.
#pragma once

#include "composed/sheets/LayoutDocument.h"
#include "composed/sheets/Providers.h"
#include "composed/sheets/Settings.h"

#include <string>

namespace QV::Layout {

using Sheets = std::vector<ISmartPtr<CPage>>;

/// The pages of a source that a rule takes, by their indexes.
class CPageSelection {
public:
    void Set(PageChoice choice, std::u16string_view range, std::uint32_t page);
    std::vector<std::uint32_t> Select(std::uint32_t page_count) const;
    void VisitSettings(CSettings& settings);

private:
    PageChoice choice_ = PageChoice::All;
    std::u16string range_;
    std::uint32_t page_ = 0;
};

/// The source of a layout while its pages are placed.
class CSourcePages {
public:
    /// Null without a source.
    explicit CSourcePages(const ISmartPtr<Viewer::IDocumentProvider>& viewable) : viewable_(viewable) {}

    std::uint32_t GetCount() const { return viewable_ ? viewable_->GetPageCount() : 0; }
    /// Points in a unit of its pages.
    double GetScale() const { return 72.0 / viewable_->GetUnitsPerInch(); }
    /// In points. What is no length counts as one.
    qv_size GetSize(std::uint32_t page) const;

private:
    ISmartPtr<Viewer::IDocumentProvider> viewable_;
};

/// Puts a page of the source into a place on a sheet. `matrix` counts in points.
ISmartPtr<IPlaceholderEx> PlacePage(CPage& sheet, std::uint32_t page, double scale, const qv_matrix& matrix,
                                    const qv_rect& rect);
/// Code 0x4007 for far more sheets than pages.
void CheckSheetCount(double sheets, std::uint32_t page_count);
/// Code 0x4007 where a sheet has less than 10 points between its margins.
void CheckSheet(const qv_size& size, const SMargins& margins);

/// A4.
constexpr qv_size UsualSheet(210 / 25.4 * 72, 297 / 25.4 * 72);

template<class Interface>
class CProvider : public CRefCounter<Interface>, public IProviderEx {
public:
    ProviderType GetType() const override { return type_; }
    std::uint32_t Layout(std::uint32_t index) override
    {
        if (index > document_->GetPageCount()) ThrowError(Error::OutOfRange);
        const Sheets sheets = MakeSheets(CSourcePages(document_->GetSourceViewable()));
        document_->InsertSheets(index, sheets);
        return std::uint32_t(sheets.size());
    }

protected:
    CProvider(CLayoutDocument& document, ProviderType type) : document_(&document), type_(type) {}
    virtual Sheets MakeSheets(const CSourcePages& source) = 0;
    CLayoutDocument& GetDocument() const { return *document_; }
    ISmartPtr<CPage> MakeSheet(const qv_size& size) const { return MakeRef<CPage>(*document_, size); }

private:
    ISmartPtr<CLayoutDocument> document_;
    ProviderType type_;
};

/// Takes some pages of the source.
template<class Interface>
class CSelectingProvider : public CProvider<Interface> {
public:
    void SetPages(PageChoice choice, std::u16string_view range, std::uint32_t page) override
    {
        selection_.Set(choice, range, page);
    }
    void VisitSettings(CSettings& settings) override { selection_.VisitSettings(settings); }

protected:
    using CProvider<Interface>::CProvider;
    std::vector<std::uint32_t> SelectPages(const CSourcePages& source) const
    {
        return selection_.Select(source.GetCount());
    }

private:
    CPageSelection selection_;
};

class CBasicProvider final : public CSelectingProvider<IBasicProvider> {
public:
    CBasicProvider(CLayoutDocument& document, ProviderType type) : CSelectingProvider(document, type) {}
    void SetDecoBack(const DecoPtr& decoration) override { back_ = decoration; }
    void SetDecoOver(const DecoPtr& decoration) override { over_ = decoration; }
    void VisitSettings(CSettings& settings) override;

private:
    Sheets MakeSheets(const CSourcePages& source) override;

    DecoPtr back_, over_;
};

class CMultiProvider final : public CProvider<IProvider> {
public:
    explicit CMultiProvider(CLayoutDocument& document) : CProvider(document, ProviderType::Multi) {}
    void VisitSettings(CSettings&) override {}

private:
    Sheets MakeSheets(const CSourcePages&) override { return {}; }
};

} // namespace QV::Layout
