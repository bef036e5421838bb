// first FILE: draws the first page of any document into page.png, prints its text, and saves noted.pdf, with a comment.
//
// Built by the CMakeLists.txt beside it, or, where PKG_CONFIG_PATH names lib/pkgconfig of the installed library, by
// g++ -std=c++20 first.cpp -o first $(pkg-config --cflags --libs velantro)
// That one looks for the library where the system does: run it with LD_LIBRARY_PATH naming the installed lib.
#include <velantro/AnyFile.h>
#include <velantro/base/Unicode.h>
#include <velantro/pdf/annots/Annots.h>
#include <velantro/pdf/content/PagesEx.h>
#include <velantro/pdf/content/text/TextOptions.h>
#include <velantro/pdf/core/AnnotationTypes.h>
#include <velantro/platform/Application.h>

#include <iostream>

using namespace QV;

static void ShowFirstPage(const std::string& file)
{
    const ISmartPtr<PDF::IDocumentEx> document = OpenAnyFile(file);
    const ISmartPtr<PDF::IPageEx> page = document->GetPages()->GetPage(0);

    // A picture with 96 dots an inch, and white where the page has nothing.
    const qv_matrix to_pixels = page->GetDisplayMatrix(1, 0, 0, 0, 96);
    const auto picture = page->RenderToBitmap({}, &to_pixels, 0, PDF::IPage::AllAnnotations);
    EntryPoint()->GetFactory().ReplaceFile(
        u"page.png", [&](const StreamPtr& file) { picture->SaveToStream(file, Graphics::ImageContainer::PNG, 100); });

    std::cout << ToUtf8(page->GetText(PDF::Content::TextOption::Spaces | PDF::Content::TextOption::Lines)) << '\n';

    // Places are in points, from the lower left corner.
    const ISmartPtr<PDF::IAnnot> comment = page->GetAnnots()->CreateItem(PDF::AnnotationType::Text);
    comment->SetRect({20, 20, 20, 20});
    comment->SetContents(u"Seen by my first program.");
    document->SaveToFile(u"noted.pdf");
}

int main(int count, char** arguments)
{
    if (count != 2) {
        std::cerr << "Usage: first FILE\n";
        return 2;
    }
    try {
        ShowFirstPage(arguments[1]);
    } catch (const std::exception& error) {
        std::cerr << "first: " << Describe(error) << '\n';
        return 1;
    }
}
