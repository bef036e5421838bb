/*
 * Prints the text of the chosen pages as UTF-8. ShowText tries the file as an XPS package first
 * and takes it for a document that OpenDocument can read when that gives null. Both ways hand
 * ShowPages a function that returns the text for an index from zero, so choosing pages, progress
 * and clean-up of the letters are written once.
 */
#include "Commands.h"
#include "XPS.h"

#include "pdf/content/PagesEx.h"
#include "pdf/content/text/TextOptions.h"
#include "platform/text/Ligatures.h"

#include <functional>
#include <map>

namespace Host {

using namespace QV;

namespace {

using namespace PDF::Content::TextOption;
constexpr std::uint32_t options = Spaces | Lines | DropDuplicates | OrderCharacters | RightToLeft;

void ShowPages(const CArguments& arguments, std::uint32_t count,
               const std::function<std::u16string(std::uint32_t index)>& get_text)
{
    for (const std::uint32_t index : ChoosePages(arguments, count)) {
        CProgressLine::TellPage(index + 1, count);
        // Whoever looks for words types single letters.
        std::string text = ToUtf8(QV::SplitLigatures(get_text(index)));
        // Safe to do byte by byte after the conversion: in UTF-8 these two values are never a part
        // of a longer letter.
        std::erase_if(text, [](char letter) { return letter == '\r' || letter == '\0'; });
        Print("%s", text.c_str());
    }
}

/// By their parts: a small file can name one as a thousand pages.
using PageTexts = std::map<std::string, std::u16string>;

const std::u16string& GetText(XPS::IPageEx& page, PageTexts& texts)
{
    // Only a part name that is new to the map costs a reading; a second page with the same part
    // gets the stored text.
    const auto [known, is_new] = texts.try_emplace(page.GetPartName());
    if (is_new) known->second = page.GetText(options);
    return known->second;
}

} // namespace

void ShowText(const CArguments& arguments)
{
    if (const ISmartPtr<XPS::IPackageEx> package = OpenXPS(arguments.GetFile()))
        return ShowPages(arguments, package->GetPageCount(), [&, texts = PageTexts()](std::uint32_t index) mutable {
            std::u16string text;
            // UsePage may return without having called this, when the page is damaged. The text
            // then stays empty and the next page follows.
            UsePage(*package, index, [&](XPS::IPageEx& page) { text = GetText(page, texts); });
            return text;
        });
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    const ISmartPtr<PDF::IPagesEx> pages = document->GetPages();
    ShowPages(arguments, pages->GetCount(), [&](std::uint32_t index) {
        const ISmartPtr<PDF::IPageEx> page = pages->GetPage(index);
        // What stands in notes and form fields is read too. The document isn't saved.
        page->Flatten(PDF::IPage::AllAnnotations);
        return page->GetText(options);
    });
}

} // namespace Host
