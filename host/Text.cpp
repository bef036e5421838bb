#include "Commands.h"

#include "pdf/content/PagesEx.h"
#include "pdf/content/TextOptions.h"

#include <cstdio>

namespace Host {

using namespace QV;

void ShowText(const CArguments& arguments)
{
    using namespace PDF::Content::TextOption;
    constexpr std::uint32_t options = Spaces | Lines | DropDuplicates | OrderCharacters | RightToLeft;
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    const ISmartPtr<PDF::IPagesEx> pages = document->GetPages();
    for (const std::uint32_t index : ChoosePages(arguments, pages->GetCount())) {
        std::string text = ToNarrow(pages->GetPage(index)->GetText(options));
        std::erase(text, '\r');
        std::fwrite(text.data(), 1, text.size(), stdout);
    }
}

} // namespace Host
