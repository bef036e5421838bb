#include "Commands.h"

#include "pdf/content/PagesEx.h"
#include "pdf/content/text/TextOptions.h"

namespace Host {

using namespace QV;

/// As their letters, so that words are found.
static std::u16string SplitLatinLigatures(const std::u16string& text)
{
    static constexpr std::u16string_view letters[] = {u"ff", u"fi", u"fl", u"ffi", u"ffl", u"st", u"st"};
    constexpr char16_t first = 0xFB00;
    std::u16string result;
    for (const char16_t unit : text) {
        if (unit >= first && unit < first + std::size(letters))
            result += letters[unit - first];
        else
            result += unit;
    }
    return result;
}

void ShowText(const CArguments& arguments)
{
    using namespace PDF::Content::TextOption;
    constexpr std::uint32_t options = Spaces | Lines | DropDuplicates | OrderCharacters | RightToLeft;
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    const ISmartPtr<PDF::IPagesEx> pages = document->GetPages();
    const std::uint32_t count = pages->GetCount();
    for (const std::uint32_t index : ChoosePages(arguments, count)) {
        CProgressLine::TellPage(index + 1, count);
        const ISmartPtr<PDF::IPageEx> page = pages->GetPage(index);
        // What stands in notes and form fields is read too. The document isn't saved.
        page->Flatten(PDF::IPage::AllAnnotations);
        std::string text = ToUtf8(SplitLatinLigatures(page->GetText(options)));
        std::erase_if(text, [](char letter) { return letter == '\r' || letter == '\0'; });
        Print("%s", text.c_str());
    }
}

} // namespace Host
