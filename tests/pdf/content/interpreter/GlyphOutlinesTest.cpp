/*
 * Checks when CGlyphOutlines gives a glyph a new font number. The same glyph is asked for again
 * after changes to several dictionaries, and the number may change only if the font or its
 * descriptor did.
 */
#include "pdf/content/interpreter/GlyphOutlines.h"
#include "pdf/PDFFiles.h"
#include "pdf/core/Doc.h"

using namespace QV;
using namespace QV::PDF;

TEST(GlyphOutlines, AreMadeAnewWhenTheirFontChanges)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/F 3 0 R>>", "<</Type/Pages/Count 0/Kids[]>>",
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FontDescriptor 4 0 R>>", "<</Type/FontDescriptor/Flags 32>>"}));
    IDictionary& catalog = *document->GetDOMService().GetCatalog();
    const ISmartPtr<IFontEx> font = IFontEx::FromObject(catalog.GetDictionary("F"));
    PDF::Content::CGlyphOutlines outlines;
    const auto get_number = [&] { return outlines.Get(*font, 'A', 0.6).id.font; };
    // The key X means nothing to a font; that the dictionary was changed at all is enough.
    const auto change = [](IDictionary& dictionary) { dictionary.Set("X", dictionary.GetFactory().MakeNumber(1)); };
    const std::uint64_t first = get_number();
    ASSERT_NE(first, 0u);
    change(catalog);
    // The catalog leads to the font but isn't part of it, so the number stays.
    EXPECT_EQ(get_number(), first);
    change(*catalog.GetDictionary("F")->GetDictionary("FontDescriptor"));
    const std::uint64_t second = get_number();
    EXPECT_NE(second, first);
    change(*catalog.GetDictionary("F"));
    EXPECT_NE(get_number(), second);
    EXPECT_FALSE(outlines.Get(*font, 'A', 0.6).geometry->IsEmpty());
}
