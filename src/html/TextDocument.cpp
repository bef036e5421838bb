#include "html/TextDocument.h"

#include "platform/App.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/PrintProvider.h"
#include "platform/documents/SearchProvider.h"

namespace QV {

namespace {

class CTextDocument final : public CBaseEventDocument<ITextDocument> {
public:
    std::uint32_t GetKind() const override { return KindTextDocument; }

    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override { return GetPages().CreateViewable(); }
    ISmartPtr<ISearchProvider> CreateSearchProvider() override { return GetPages().CreateSearchProvider(); }
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override
    {
        return GetPages().CreatePrintProvider(target);
    }
    void Reset() override
    {
        if (pages_) pages_->Reset();
    }

    void SetFont(std::u16string_view family, std::uint32_t weight, std::uint32_t slant, std::uint32_t stretch,
                 double size) override
    {
        if (!family.empty()) font_.family = family;
        if (weight < 50 || weight > 1000) weight = 400;
        if (stretch < 1 || stretch > 9) stretch = 5;
        font_.style = MakeStyleWord(weight, stretch, slant);
        size_ = size;
    }
    void SetTextColor(const CColorValue& color) override { color_ = color.ToRGB(); }
    void LoadText(const StreamPtr& stream, const XHTML::SPageSetup& setup, bool is_markup,
                  std::uint32_t code_page) override;

private:
    IBaseDocument& GetPages() const
    {
        if (!pages_) ThrowError(Error::InvalidUse);
        return *pages_;
    }

    /// Null before the first text.
    ISmartPtr<XHTML::IRichTextDocumentEx> pages_;
    SFontChoice font_{u"Arial"};
    double size_ = 12;
    CColorValue color_{ColorKind::RGB};
};

void CTextDocument::LoadText(const StreamPtr& stream, const XHTML::SPageSetup& setup, bool is_markup,
                             std::uint32_t code_page)
{
    constexpr double smallest = 16;
    const double width = setup.width - setup.left - setup.right, height = setup.height - setup.top - setup.bottom;
    const bool has_room = width > smallest && width <= setup.width && height > smallest && height <= setup.height;
    if (!stream || !has_room) ThrowError(Error::InvalidParam);
    if (pages_)
        pages_->Reset();
    else
        pages_ = CApp::Instance().GetFactory().CreateRichTextDocument();

    const XHTML::RichTextStylePtr letters = pages_->GetImportProps();
    letters->SetFontFamily(font_.family);
    letters->SetFontSize(size_);
    letters->SetWeight(GetWeight(font_.style));
    letters->SetItalic(GetSlant(font_.style) != 0);
    letters->SetStretch(GetStretch(font_.style));
    letters->SetColor(color_);
    constexpr double one_column = -1;
    pages_->SetPageSetup(setup, one_column);
    if (is_markup)
        pages_->ImportSource(stream, 0, XHTML::SourceKind::Markup, code_page);
    else
        pages_->ImportText(stream, code_page, XHTML::ImportFlag::Wrap);
}

} // namespace

ISmartPtr<ITextDocument> CAppFactory::CreateTextDocument()
{
    return MakeRef<CTextDocument>();
}

} // namespace QV
