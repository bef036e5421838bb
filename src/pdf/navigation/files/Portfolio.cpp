/*
 * Reads and writes the "Collection" dictionary of the document catalog, which makes a PDF appear
 * as a portfolio of its attached files. CDoc passes calls on to CDocProps, which makes or removes
 * that dictionary and switches the list of embedded files to the matching mode. CPortfolio wraps
 * the dictionary and looks its entries up at each call instead of keeping them in members. The
 * files themselves stay in the list of embedded files, and the folder tree is handed over to
 * GetPortfolioFolder.
 */
#include "pdf/navigation/files/Portfolio.h"

#include "codecs/packages/Navigator.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/CatalogTree.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/navigation/files/EmbeddedFiles.h"

namespace QV::PDF {

namespace {

constexpr SChoiceName<PortfolioView> ViewNames[] = {{"D", PortfolioView::Details},
                                                    {"T", PortfolioView::Tiles},
                                                    {"H", PortfolioView::Hidden},
                                                    {"C", PortfolioView::Navigator}};
// `Unknown` has no name in the table, so it can't be written; SetView turns it away before it gets
// here.
constexpr CChoiceEntry<PortfolioView> View("View", ViewNames, PortfolioView::Unknown, true);

/// Its dictionary is looked up each time, since only setters make it.
class CPortfolioColors final : public CRefCounter<IPortfolioColors> {
public:
    explicit CPortfolioColors(IDictionary& collection) : collection_(&collection) {}

    CColorValue GetBackground() const override { return Get("Background"); }
    void SetBackground(const CColorValue& color) override { Set("Background", color); }
    CColorValue GetCardBackground() const override { return Get("CardBackground"); }
    void SetCardBackground(const CColorValue& color) override { Set("CardBackground", color); }
    CColorValue GetCardBorder() const override { return Get("CardBorder"); }
    void SetCardBorder(const CColorValue& color) override { Set("CardBorder", color); }
    CColorValue GetPrimaryText() const override { return Get("PrimaryText"); }
    void SetPrimaryText(const CColorValue& color) override { Set("PrimaryText", color); }
    CColorValue GetSecondaryText() const override { return Get("SecondaryText"); }
    void SetSecondaryText(const CColorValue& color) override { Set("SecondaryText", color); }

private:
    // A colour that isn't set and one that is damaged raise different codes. An array of two
    // numbers fails at get(2), since 2 < 2 is false; components after the third are ignored.
    CColorValue Get(std::string_view key) const
    {
        const IDictionary* colors = collection_->GetDictionary("Colors");
        const IArray* color = colors ? colors->GetArray(key) : nullptr;
        if (!color) ThrowError(Error::InvalidUse);
        const auto get = [&](std::uint32_t index) {
            const INumeric* component = index < color->GetCount() ? color->GetNumeric(index) : nullptr;
            if (!component) ThrowError(Error::InvalidFormat);
            return float(component->GetValue());
        };
        return {ColorKind::RGB, {get(0), get(1), get(2)}};
    }
    // Colours of other kinds become RGB first, because Get reads three components as RGB. The
    // range is checked before anything is written, so a refused colour leaves the old one in
    // place.
    void Set(std::string_view key, const CColorValue& color)
    {
        const CColorValue rgb = color.ToRGB();
        // Written as a negated "inside" test so that NaN, for which both comparisons are false, is
        // refused as well.
        for (const float component : rgb.GetFloats())
            if (!(component >= 0 && component <= 1)) ThrowError(Error::InvalidParam);
        CColorEntry(key).Set(*collection_, "Colors", rgb);
    }

    CObjectHandle<IDictionary> collection_;
};

class CPortfolio final : public CDocObjectT<IPortfolio> {
public:
    explicit CPortfolio(IDictionary* collection) : CDocObjectT(collection) {}

    // A missing entry means the details view, which is the default of the PDF format; "T" gives
    // `Tiles`.
    PortfolioView GetView() const override
    {
        return GetObject().GetName(View.key) ? View.Get(&GetObject()) : PortfolioView::Details;
    }
    void SetView(PortfolioView view) override
    {
        if (view == PortfolioView::Unknown) ThrowError(Error::InvalidParam);
        View.Set(GetObject(), view);
    }
    // "D" holds a key in the list of embedded files, not a reference to the file, so the file has
    // to be looked up by the text of that key.
    ISmartPtr<IFileRef> GetInitialFile() const override
    {
        const IString* key = GetObject().GetString("D");
        return key ? GetFiles()->GetFile(key->GetText()) : nullptr;
    }
    void SetInitialFile(const IFileRef& file) override;
    ISmartPtr<IPortfolioFolder> GetRootFolder() override;
    ISmartPtr<IPortfolioColors> GetColors() override { return MakeRef<CPortfolioColors>(GetObject()); }
    ISmartPtr<NAV::INavigator> GetNavigator(bool create) override;

private:
    ISmartPtr<IEmbeddedFilesEx> GetFiles() const { return GetService().GetDocProps().GetEmbeddedFiles(); }
};

void CPortfolio::SetInitialFile(const IFileRef& file)
{
    // A file without a key isn't attached. This is found out before "D" is touched, so the earlier
    // choice survives the error.
    const std::optional<std::u16string> key = GetFiles()->FindFileKey(file);
    if (!key) ThrowError(Error::InvalidParam);
    // With the bytes that the list of files has: other programs compare these.
    const auto entry = GetCatalogTree(GetService().GetDocProps().GetCatalog(), "EmbeddedFiles").Find(*key);
    // One text can be stored in several ways: "a" may be the single byte 61 or the UTF-16 bytes FE
    // FF 00 61. Making a new string from the text could pick the other form, so the bytes of the
    // existing key are copied.
    GetObject().Set("D", GetFactory().MakeString(As<IString>(ResolveObject(entry->key))->GetBytes()));
}

ISmartPtr<IPortfolioFolder> CPortfolio::GetRootFolder()
{
    if (!GetObject().GetDictionary("Folders")) {
        // Only looking at it must not change the document.
        const CQuietEdits quiet(GetService());
        // The root gets the number 0, the same that GetID reports for a root without one.
        EnsureDictionary(GetObject(), "Folders", true).Set("ID", GetFactory().MakeNumber(0));
    }
    return GetPortfolioFolder(GetObject().GetDictionary("Folders"));
}

// Without `create` nothing is written, and a missing dictionary goes to CreateNavigator as null,
// which gives null back.
ISmartPtr<NAV::INavigator> CPortfolio::GetNavigator(bool create)
{
    if (create) EnsureDictionary(GetObject(), "Navigator", true);
    return CreateNavigator(GetObject().GetDictionary("Navigator"));
}

} // namespace

ISmartPtr<IPortfolio> CDocProps::GetPortfolio(bool create)
{
    IDictionary& catalog = GetCatalog();
    // The mode is switched just when the dictionary is new. For a document that is a portfolio
    // already, the list of files is left as it is.
    if (create && !catalog.GetDictionary("Collection")) {
        EnsureDictionary(catalog, "Collection", false);
        GetEmbeddedFiles()->SetPortfolioMode(true);
    }
    return GetWrapper<IPortfolio, CPortfolio>(catalog.GetDictionary("Collection"));
}

void CDocProps::RemovePortfolio()
{
    // Without a portfolio there is no mode to leave, so the list of files isn't touched.
    if (!GetCatalog().GetDictionary("Collection")) return;
    GetCatalog().Remove("Collection");
    GetEmbeddedFiles()->SetPortfolioMode(false);
}

ISmartPtr<IPortfolio> CDoc::GetPortfolio(bool create)
{
    return dom_->GetDocProps().GetPortfolio(create);
}

void CDoc::RemovePortfolio()
{
    dom_->GetDocProps().RemovePortfolio();
}

} // namespace QV::PDF
