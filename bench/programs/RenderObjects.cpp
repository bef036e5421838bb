// Draws pages from their editable objects, then their annotations one by one, as a viewer does while a page is edited.
// It takes the arguments of `velantro render`, so that both can be compared.
#include "Commands.h"

#include "graphics/appearance/AnnotRenderer.h"
#include "graphics/contexts/BitmapContext.h"
#include "pdf/content/Page.h"

#include <cstdio>

using namespace QV;

// Content comes first and annotations after it, as later drawing covers earlier. Both get the same
// matrix and so fall in the same place.
static void DrawObjects(Graphics::IDrawingContextEx& context, PDF::IPageEx& page, const qv_matrix& matrix)
{
    const ISmartPtr<Content::IRichContentEx> objects = page.CreateRichContent(0);
    context.StartRendering(Graphics::CreateRichContentRenderer(context, *objects), &matrix, nullptr, 0);
    const auto annotations = Graphics::CreateAnnotRenderer(context, page);
    annotations->BeginPage(matrix, nullptr, 0);
    // Null if the page has no annotations, which the loop checks. The list is gone through twice,
    // first for all but widgets and then for widgets, each time in its own order: Widget, Link,
    // Widget draws the Link and then both widgets. Entries that give no dictionary are left out.
    PDF::IArray* list = page.GetDictionary().GetArray("Annots");
    // Fields lie on top.
    for (const bool are_fields : {false, true})
        for (std::uint32_t index = 0; list && index < list->GetCount(); ++index)
            if (PDF::IDictionary* annotation = list->GetDictionary(index))
                if ((annotation->GetNameValue("Subtype") == "Widget") == are_fields)
                    annotations->DrawAnnotation(*annotation, false);
}

static ISmartPtr<Graphics::IBitmapData> DrawPage(PDF::IPage& page, double dpi, bool blue_first)
{
    // Added before the cast cuts off the fraction, so sizes are rounded up: 612.5 becomes 613.49
    // and then 613, while 612 stays 612. Less than a hundredth of a pixel over is dropped.
    constexpr double partial_pixels = 0.99;
    // A page of another kind makes the cast throw std::bad_cast, which main reports like other
    // standard exceptions.
    auto& shown = dynamic_cast<PDF::IPageEx&>(page);
    const qv_matrix matrix = page.GetDisplayMatrix(1, 0, 0, 0, dpi);
    qv_rect bounds = shown.GetBoxRect();
    bounds.Transform(matrix);
    const auto context = Graphics::CBitmapContext::Create(
        std::uint32_t(bounds.width + partial_pixels), std::uint32_t(bounds.height + partial_pixels), {96, 96}, false);
    context->SetResolution(0);
    // Fills the bitmap with white, and so must come before the drawing.
    context->EraseBackground(CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255}), 1, true);
    DrawObjects(*context, shown, matrix);
    return context->CreateBitmapData(blue_first);
}

// Returns 0 when done, 2 for wrong arguments and 1 for the other exceptions caught here, so that a
// script can tell them apart.
int main(int count, char** values)
{
    try {
        constexpr Host::Option options[] = {
            {"--page", "NUMBER", ""}, {"--dpi", "NUMBER", ""}, {"-o", "OUT.png", ""}, {"--password", "TEXT", ""}};
        // Leaves out the program's name. The maximum keeps a count of 0 from becoming -1 and then
        // a huge size.
        const Host::CArguments arguments({values + 1, std::size_t(std::max(count - 1, 0))}, options);
        Host::RenderPages(arguments, &DrawPage);
        Host::FinishOutput();
        return 0;
    } catch (const Host::CUsageError& error) {
        std::fprintf(stderr, "%s\nUsage: render-objects FILE [--page N] [--dpi D] -o OUT.png\n", error.what());
        return 2;
    } catch (const CException& error) {
        std::fprintf(stderr, "code 0x%X\n", unsigned(error.GetCode()));
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
    }
    return 1;
}
