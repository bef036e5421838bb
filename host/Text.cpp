#include "Commands.h"

#include "pdf/content/PagesEx.h"
#include "pdf/content/text/TextOptions.h"
#include "platform/text/Ligatures.h"

namespace Host {

using namespace QV;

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
        // Whoever looks for words types single letters.
        std::string text = ToUtf8(QV::SplitLigatures(page->GetText(options)));
        std::erase_if(text, [](char letter) { return letter == '\r' || letter == '\0'; });
        Print("%s", text.c_str());
    }
}

} // namespace Host
