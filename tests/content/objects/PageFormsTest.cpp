// Text in forms that several pages show.
#include "content/objects/RichComposite.h"
#include "pdf/content/Page.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/DocProps.h"

#include "content/ContentTools.h"
#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::Content;

namespace {

/// Two pages show the form 7, the first one also within the form 6, which both show.
ISmartPtr<PDF::CDoc> MakeDocument()
{
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 5 0 R/Resources 9 0 R>>";
    const std::string form = "/Type/XObject/Subtype/Form/BBox[0 0 300 100]";
    return Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", page, page,
         Tools::MakeStreamObject("", "/Outer Do q 1 0 0 1 0 100 cm /Inner Do Q"),
         Tools::MakeStreamObject(form + "/Resources<</XObject<</Inner 7 0 R>>>>", "/Inner Do"),
         Tools::MakeStreamObject(form + "/Resources<</Font<</F 8 0 R>>>>", "BT /F 12 Tf 10 10 Td (old) Tj ET"),
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>", "<</XObject<</Outer 6 0 R/Inner 7 0 R>>>>"}));
}

/// The first one within an object.
CRichText& FindText(IRichObject& object)
{
    CBaseObject* base = CBaseObject::FromInterface(&object);
    if (base->GetObjectType() == ObjectType::Group)
        return FindText(static_cast<CRichGroup&>(*base).GetChildren().GetItem(0));
    if (base->GetObjectType() == ObjectType::Composite)
        return FindText(static_cast<CRichComposite&>(*base).GetRichContent()->GetObjects().GetItem(0));
    return static_cast<CRichText&>(*base);
}

std::u16string GetText(PDF::CDoc& document, std::uint32_t page)
{
    return document.GetPages()->GetPage(page)->GetText(0x400);
}

} // namespace

TEST(PageForms, EditsStayOnTheirPage)
{
    for (const std::uint32_t place : {0u, 1u}) {
        SCOPED_TRACE(place);
        const ISmartPtr<PDF::CDoc> document = MakeDocument();
        Tools::CSteps steps;
        const auto open = [&](std::uint32_t page) {
            return QueryInterface<CRichContent>(document->GetPages()->GetPage(page)->CreateRichContent(0));
        };
        const auto first = open(0), second = open(1);
        first->SetUndoStack(&steps);
        CRichText &text = FindText(first->GetObjects().GetItem(place)),
                  &other = FindText(second->GetObjects().GetItem(place));
        EXPECT_FALSE(document->GetDOMService().GetDocProps().IsModified()) << "nobody has edited anything";
        text.InsertText(3, u"er", nullptr);
        EXPECT_EQ(text.GetText(), u"older");
        EXPECT_EQ(other.GetText(), u"old");
        EXPECT_NE(GetText(*document, 0).find(u"older"), std::u16string::npos);
        EXPECT_EQ(GetText(*document, 1).find(u"older"), std::u16string::npos);
        steps.Undo();
        EXPECT_EQ(GetText(*document, 0).find(u"older"), std::u16string::npos);
        steps.Redo();
        other.InsertText(0, u"very ", nullptr);

        const ISmartPtr<PDF::CDoc> again = Tools::Reopen(*document);
        EXPECT_NE(GetText(*again, 0).find(u"older"), std::u16string::npos);
        EXPECT_EQ(GetText(*again, 0).find(u"very"), std::u16string::npos);
        EXPECT_NE(GetText(*again, 1).find(u"very old"), std::u16string::npos);
        EXPECT_EQ(GetText(*again, 1).find(u"older"), std::u16string::npos);
    }
}
