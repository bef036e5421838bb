// Laid out pages as pages of PDF documents.

#include "content/documents/DocProvider.h"
#include "fonts/embedding/FontEmbedder.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/text/Fonts.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/App.h"

#include <algorithm>

namespace QV {

void CRCDocProvider::WritePage(std::uint32_t index, PDF::IPageEx& page)
{
    // Held by this pointer while it is written, since a page that is drawn on demand may have no
    // other holder.
    const ISmartPtr<Content::CRichContent> content = DrawPage(GetPage(index));
    if (PDF::IXOFormEx* form = content->GetProvider()->GetForm()) {
        // Edits of what it shows come first.
        if (content->IsModified()) form->GetContentStream();
        page.PlaceContent(*form, {}, false, true);
        return;
    }
    const qv_rect box = content->GetBox();
    // Longer pages aren't allowed, but their units may be longer ones.
    constexpr double longest_side = 14400;
    // The unit never falls below 1, so small pages keep their size. A box of 28800 by 1000 gets
    // max(1, 2, 0.07) = 2 and a media box of 14400 by 500, which at two units each is the same
    // size as before.
    const double unit = std::max({1.0, box.width / longest_side, box.height / longest_side});
    if (unit > 1) page.SetUserUnit(unit);
    page.SetMediaBox({0, 0, box.width / unit, box.height / unit});
    const auto graphics = MakeRef<PDF::Content::CPDFGraphics>(page.GetDictionary());
    graphics->AssumeInitialState();
    // Leads from the layout's space back to that of the page. It is taken after user unit and
    // media box are set, so that it reflects both.
    const qv_matrix place = page.GetDisplayMatrix(1, 0, 0, 0, GetUnitsPerInch()).GetInverse();
    Content::WriteRichContent(*content, *graphics, qv_matrix::Translation(-box.x, -box.y) * place, true);
    // Text that is still open has to be ended before the content data is taken.
    graphics->EndText();
    PDF::IDictionary& dictionary = page.GetDictionary();
    PDF::IStreamObject* data = PDF::WriteStreamData(dictionary.GetOwner(), graphics->GetContentData());
    dictionary.Set("Contents", dictionary.GetFactory().MakeReference(data));
}

void CRCDocProvider::FinishFonts(const std::vector<ISmartPtr<PDF::IPageEx>>& pages, bool embeds_known,
                                 bool embeds_unknown)
{
    if (!embeds_known && !embeds_unknown) return;
    const auto fonts = MakeRef<PDF::CFonts>();
    PDF::CResourceWalker walker(*fonts, PDF::ResourceKind::All);
    for (const ISmartPtr<PDF::IPageEx>& page : pages) walker.WalkPage(page->GetDictionary(), false);
    PDF::CFontEmbedder::FontList chosen;
    for (std::uint32_t index = 0; index < fonts->GetCount(); ++index) {
        const ISmartPtr<PDF::IFontEx> font = fonts->GetItem(index);
        // New text has brought its fonts along.
        if (!font || font->IsEmbedded()) continue;
        SFontChoice face;
        // Both flags are equal only when both are set, as two cleared ones have returned above;
        // then every font without embedding is chosen and the settings aren't asked. With
        // `embeds_known` alone, a font is chosen if the settings find it, with `embeds_unknown`
        // alone if they don't.
        const bool is_chosen = embeds_known == embeds_unknown ||
                               CApp::Instance().GetSettings().FindFontInfo(font->GetName(), face) == embeds_known;
        if (is_chosen) chosen.push_back(&QueryInterface<PDF::IDocObject>(font.Get())->GetObject());
    }
    // A chosen font came from some page, so there is a first one. Its document is used for all
    // fonts, so the pages must belong to one document.
    if (!chosen.empty()) PDF::CFontEmbedder(pages[0]->GetDictionary().GetOwner()).EmbedFonts(chosen);
}

} // namespace QV
