/*
 * Reads and writes the fields of a dictionary by their Unicode names and checks that a field keeps
 * its kind: asking for text or a date where there is none throws InvalidParam.
 */
#include "pdf/core/document/FileFields.h"

#include "pdf/PDFFiles.h"
#include "pdf/core/Dom.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

TEST(FileFields, KeepTheirKinds)
{
    CDom dom;
    dom.Load(Tools::MakeStream(Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/Test 3 0 R>>",
                                               "<</Type/Pages/Count 0/Kids[]>>" + std::string(1000, ' '),
                                               // The key is in windows-1252, as old programs wrote it.
                                               "<</Gr#F6#DFe 5/note(a)/sub<</D(x)>>>>"})));
    IDictionary* item = dom.GetCatalog()->GetDictionary("Test");
    const ISmartPtr<IFileFields> fields = CreateFileFields(item);
    EXPECT_EQ(fields->GetFieldNumber(u"Größe"), 5);
    fields->SetFieldNumber(u"Größe", 6.5);
    // Still three entries: the new value went to the old windows-1252 key, not to a second one
    // beside it.
    EXPECT_EQ(item->GetCount(), 3u);
    EXPECT_EQ(fields->GetFieldText(u"note"), u"a");
    for (const char16_t* name : {u"", u"none", u"sub", u"Größe"})
        EXPECT_EQ(CodeOf([&] { fields->GetFieldText(name); }), Error::InvalidParam);

    const qv_datetime date(2024, 2, 29, 13, 5, 7);
    fields->SetFieldDate(u"Änderung", date);
    // A new name is stored in UTF-8, where Ä takes the bytes C3 84.
    EXPECT_TRUE(item->Get("\xC3\x84nderung"));
    EXPECT_EQ(fields->GetFieldDate(u"Änderung"), date);
    // This field is text, but its content is no date.
    EXPECT_EQ(CodeOf([&] { fields->GetFieldDate(u"note"); }), Error::InvalidParam);
}
