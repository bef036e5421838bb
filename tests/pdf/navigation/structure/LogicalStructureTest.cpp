#include "pdf/PDFFiles.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/images/XObject.h"
#include "pdf/core/Doc.h"
#include "pdf/core/objects/Tree.h"
#include "pdf/navigation/actions/Dest.h"
#include "pdf/navigation/structure/LogObject.h"

#include <filesystem>

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

ISmartPtr<CDoc> Load(const std::vector<std::string>& objects)
{
    return Tools::LoadPDF(Tools::MakePDF(objects));
}

/// Two pages and a structure of these objects, from number 10 on; the first one is its root.
ISmartPtr<CDoc> LoadStructure(const std::vector<std::string>& structure)
{
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R/StructTreeRoot 10 0 R>>",
        "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
        "<</Type/Page/Parent 2 0 R/Annots[5 0 R]>>",
        "<</Type/Page/Parent 2 0 R/StructParents 4>>",
        "<</Subtype/Link/Rect[0 0 9 9]>>",
        "<</Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Length 1>>stream\n"
        "x\nendstream"};
    objects.resize(9, "null");
    objects.insert(objects.end(), structure.begin(), structure.end());
    return Load(objects);
}

std::string ToText(const std::u16string& text)
{
    return std::string(text.begin(), text.end());
}

/// Such as "Document[P(3)]": elements with what they consist of.
std::string Write(const ISmartPtr<ILogObject>& object)
{
    if (!object) return "-";
    if (const auto* list = QueryInterface<ILogNodes>(object.Get())) {
        std::string text = "[";
        for (std::uint32_t index = 0; index < list->GetCount(); ++index) text += Write(list->GetItem(index));
        return text + "]";
    }
    if (const auto* mark = QueryInterface<ILogMCID>(object.Get())) return "(" + std::to_string(mark->GetMCID()) + ")";
    if (const auto* reference = QueryInterface<ILogReference>(object.Get()))
        return "{" + std::to_string(reference->GetMCID()) + "}";
    const auto* element = QueryInterface<ILogNode>(object.Get());
    if (!element) return "{}";
    std::string text = ToText(element->GetType().value_or(u""));
    if (element->GetMCID() >= 0) text += "(" + std::to_string(element->GetMCID()) + ")";
    return text + (element->GetKids() ? Write(element->GetKids()) : "");
}

} // namespace

TEST(LogicalStructure, OthersReadTaggedPagesInOrder)
{
    constexpr int count = 50;
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "",
                                        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
    std::string pages;
    for (int page = 0; page < count; ++page) {
        const std::string content =
            "/P <</MCID 0>> BDC BT /F 20 Tf 9 60 Td (Page" + std::to_string(100 + page) + ") Tj ET EMC";
        pages += std::to_string(4 + 2 * page) + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/Contents " + std::to_string(5 + 2 * page) + " 0 R>>");
        objects.push_back(Tools::MakeStreamObject("", content));
    }
    objects[1] = "<</Type/Pages/Count 50/MediaBox[0 0 200 100]/Resources<</Font<</F 3 0 R>>>>/Kids[" + pages + "]>>";
    const ISmartPtr<CDoc> document = Load(objects);
    const ISmartPtr<ILogicalStructure> structure = document->GetProperties().GetLogicalStructure();
    EXPECT_EQ(structure->GetRootKids(), nullptr);
    EXPECT_EQ(CodeOf([&] { structure->NewParentTreeKey(); }), Error::InvalidUse);
    structure->ResetStructure(u"Document", false);
    const auto top = QueryInterface<ILogNode>(structure->GetRootKids());
    const auto list = QueryInterface<ILogNodes>(top->SetKids({}, true));
    std::string expected;
    // The reading order is another one than that of the pages.
    for (int step = 0; step < count; ++step) {
        const int number = step * 7 % count;
        const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(std::uint32_t(number));
        const ISmartPtr<ILogNode> element = list->AppendElement(u"P");
        const std::int32_t key = structure->NewParentTreeKey();
        page->SetStructParents(key);
        EXPECT_EQ(structure->GetParentTreeEntry(key)->AddNode(*element), 0u);
        element->SetPage(*page);
        element->SetMCID(0);
        expected += "Page" + std::to_string(100 + number) + "\n";
    }
    const Tools::CTempFolder folder;
    const StreamPtr saved = CreateMemoryStream();
    document->SaveToStream(saved);
    folder.Write("a.pdf", Tools::ReadAll(*saved));
    ASSERT_TRUE(folder.Run("qpdf --check a.pdf && pdfinfo -struct-text a.pdf | grep -o 'Page[0-9]*'")) << folder.output;
    EXPECT_EQ(folder.output.substr(folder.output.find("Page1")), expected);
    ASSERT_TRUE(folder.Run("pdfinfo a.pdf")) << folder.output;
    EXPECT_NE(folder.output.find("Tagged:          yes"), std::string::npos) << folder.output;

    const ISmartPtr<CDoc> again = Tools::LoadPDF(saved);
    const IDictionary* root = again->GetDOMService().GetCatalog()->GetDictionary("StructTreeRoot");
    const CNumberTree tree(root->GetDictionary("ParentTree"));
    EXPECT_EQ(tree.GetCount(), std::uint32_t(count));
    for (const CNumberTree::SEntry& entry : tree.GetEntries()) EXPECT_TRUE(As<IArray>(ResolveObject(entry.value)));
}

TEST(LogicalStructure, ElementsAreArranged)
{
    const ISmartPtr<CDoc> document = LoadStructure({"<</Type/StructTreeRoot/K[11 0 R]>>",
                                                    "<</S/Document/P 10 0 R/K[12 0 R 5 null 13 0 R 14 0 R 15 0 R]>>",
                                                    "<</Type/StructElem/S/P/P 11 0 R/K 7>>", "<</Type/MCR/MCID 2>>",
                                                    "<</Type/OBJR/Obj 5 0 R>>", "<</Type/Annot>>"});
    const ISmartPtr<ILogicalStructure> structure = document->GetProperties().GetLogicalStructure();
    const auto get_text = [&] { return Write(structure->GetRootKids()); };
    EXPECT_EQ(get_text(), "[Document[P(7)(5)-{2}{}-]]");
    const auto top = QueryInterface<ILogNode>(QueryInterface<ILogNodes>(structure->GetRootKids())->GetItem(0));
    const auto list = QueryInterface<ILogNodes>(top->GetKids());
    EXPECT_EQ(top->GetParent(), nullptr);
    EXPECT_EQ(QueryInterface<ILogNode>(list->GetItem(0))->GetParent(), top);
    list->Remove(5);
    list->Remove(2);
    list->Move(0, 4);
    EXPECT_EQ(get_text(), "[Document[(5){2}{}P(7)]]");
    list->Move(3, 0);
    const ISmartPtr<ILogNode> heading = list->InsertElement(1, u"H1");
    EXPECT_EQ(CodeOf([&] { list->InsertElement(6, u"P"); }), Error::OutOfRange);
    EXPECT_EQ(CodeOf([&] { list->Move(7, 0); }), Error::OutOfRange);
    EXPECT_EQ(get_text(), "[Document[P(7)H1(5){2}{}]]");

    heading->SetMCID(3);
    heading->RemoveKids();
    EXPECT_EQ(Write(heading), "H1(3)");
    QueryInterface<ILogReference>(heading->SetKidReference(false))->SetMCID(8);
    EXPECT_EQ(CodeOf([&] { heading->SetMCID(1); }), Error::InvalidUse);
    EXPECT_EQ(Write(heading->SetKids({}, true)), "[{8}]");
    heading->SetKids(u"Span", false);
    EXPECT_EQ(Write(heading), "H1Span");
    heading->RemoveKids();
    EXPECT_EQ(Write(heading), "H1");

    const auto link = QueryInterface<ILogObjReference>(list->GetItem(4));
    EXPECT_EQ(
        link->GetAnnot(),
        CreateAnnot(*document->GetDOMService().GetDocProps().GetPageList()[0]->GetArray("Annots")->GetDictionary(0)));
    EXPECT_EQ(link->GetImage(), nullptr);
    EXPECT_EQ(CodeOf([&] {
                  link->SetPage(*Load({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                       "<</Type/Page/Parent 2 0 R>>"})
                                     ->GetPages()
                                     ->GetPage(0));
              }),
              Error::InvalidParam);

    // A place in the document can be an element, too.
    IArray* place = document->GetDOMService().GetObjectStorage().MakeArray();
    const ISmartPtr<IDest> destination = CreateDest(*place);
    destination->SetStructElement(*heading);
    EXPECT_EQ(destination->GetStructElement().Get(), heading.Get());
}

TEST(LogicalStructure, AttributesAndClassesAreKept)
{
    const ISmartPtr<CDoc> document =
        LoadStructure({"<</Type/StructTreeRoot/K 11 0 R>>", "<</S/P/P 10 0 R/C/First/A[<</O/Layout/Width 5>> 3]>>"});
    const ISmartPtr<ILogicalStructure> structure = document->GetProperties().GetLogicalStructure();
    const auto element = QueryInterface<ILogNode>(structure->GetRootKids());
    const ISmartPtr<ILogAttributes> attributes = element->GetAttributes();
    EXPECT_EQ(attributes->GetCount(), 2u);
    EXPECT_EQ(attributes->GetNumber(0, u"Width"), 5);
    // The number of a revision has no entries.
    EXPECT_EQ(attributes->GetEntryCount(1), 0u);
    EXPECT_EQ(CodeOf([&] { attributes->SetNumber(1, u"Width", 1); }), Error::InvalidUse);
    attributes->SetText(2, u"O", u"List", true);
    EXPECT_EQ(attributes->GetEntryKind(2, u"O"), PropertyType::Name);
    EXPECT_EQ(CodeOf([&] { attributes->SetText(4, u"O", u"List", true); }), Error::OutOfRange);
    EXPECT_EQ(CodeOf([&] { attributes->GetArray(2, u"BBox", false); }), Error::InvalidParam);
    attributes->GetArray(2, u"BBox", true)->SetNumber(u"0", 4);
    EXPECT_EQ(attributes->GetArray(2, u"BBox", false)->GetNumber(u"0"), 4);
    attributes->RemoveEntry(0, u"Width");
    attributes->RemoveEntry(0, u"O");
    EXPECT_EQ(attributes->GetCount(), 2u);

    element->AddClass(u"Second");
    EXPECT_EQ(element->GetClass(1), u"Second");
    element->RemoveClass(0);
    EXPECT_EQ(element->GetClass(0), u"Second");
    element->RemoveClass(0);
    EXPECT_EQ(CodeOf([&] { element->GetClass(0); }), Error::OutOfRange);

    const ISmartPtr<ILogClasses> classes = structure->GetClassMap();
    const ISmartPtr<ILogRoles> roles = structure->GetRoleMap();
    EXPECT_EQ(classes->GetClass(u"Second"), nullptr);
    classes->AddClass(u"Second")->SetNumber(0, u"Width", 1);
    classes->AddClass(u"Second")->SetNumber(1, u"Height", 2);
    EXPECT_EQ(classes->GetClass(u"Second")->GetCount(), 2u);
    // What was asked for earlier writes into the new structure, not into the old one.
    structure->ResetStructure({}, false);
    EXPECT_EQ(classes->GetCount(), 0u);
    roles->SetRole(u"\u00DCberschrift", u"H1");
    const ISmartPtr<CDoc> again = Tools::Reopen(*document);
    EXPECT_EQ(again->GetProperties().GetLogicalStructure()->GetRoleMap()->GetRole(u"\u00DCberschrift"), u"H1");
    again->GetProperties().GetLogicalStructure()->ResetStructure({}, true);
    EXPECT_EQ(again->GetProperties().GetLogicalStructure()->GetRoleMap(), nullptr);
    EXPECT_FALSE(again->GetProperties().GetLogicalStructure()->IsMarked());
}

TEST(LogicalStructure, NewPagesShareNoNumberWithOldOnes)
{
    struct SCase {
        const char* root;
        std::int32_t key;
    };
    const SCase cases[] = {
        // A page has 4.
        {"", 5},
        {"/ParentTreeNextKey 9", 9},
        {"/ParentTreeNextKey 0/ParentTree<</Nums[0[]1[]2[]]>>", 3},
        {"/ParentTreeNextKey 2147483647/ParentTree<</Nums[0[]]>>", 1},
    };
    for (const SCase& test : cases) {
        const ISmartPtr<CDoc> document = LoadStructure({"<</Type/StructTreeRoot" + std::string(test.root) + ">>"});
        const ISmartPtr<ILogicalStructure> structure = document->GetProperties().GetLogicalStructure();
        EXPECT_EQ(structure->NewParentTreeKey(), test.key) << test.root;
        EXPECT_EQ(structure->NewParentTreeKey(), test.key + 1) << test.root;
        EXPECT_EQ(structure->GetParentTreeEntry(test.key)->GetCount(), 0u);
    }
}

TEST(LogicalStructure, MarksLeadToTheirElements)
{
    const ISmartPtr<CDoc> document =
        LoadStructure({"<</Type/StructTreeRoot/K[11 0 R 12 0 R]>>", "<</S/P/P 10 0 R/K[0 1 13 0 R]>>",
                       "<</S/H1/P 10 0 R/K 1>>", "<</S/Span/P 11 0 R/K[10 0 R 11 0 R<</Type/MCR/MCID 1>>]>>"});
    const ISmartPtr<ILogicalStructure> structure = document->GetProperties().GetLogicalStructure();
    const ISmartPtr<IObjectFinder> finder = structure->CreateObjectFinder();
    EXPECT_EQ(CodeOf([&] { finder->GetNext(); }), Error::InvalidUse);
    const auto find = [&] {
        std::string found;
        while (const ISmartPtr<ILogObject> object = finder->GetNext()) {
            const auto* element = QueryInterface<ILogNode>(object.Get());
            found += element ? ToText(*element->GetType()) : Write(object);
        }
        return found;
    };
    // The tree comes back to where it was.
    finder->SetMCIDFilter(1);
    EXPECT_EQ(find(), "(1){1}H1");
    finder->SetTypeFilter(u"Span");
    EXPECT_EQ(find(), "Span");

    const ISmartPtr<ILogRelation> relation = structure->GetParentTreeEntry(structure->NewParentTreeKey());
    const auto list = QueryInterface<ILogNodes>(structure->GetRootKids());
    const auto first = QueryInterface<ILogNode>(list->GetItem(0)), second = QueryInterface<ILogNode>(list->GetItem(1));
    for (const auto& node : {first, second, first}) relation->AddNode(*node);
    relation->SetNode(2, nullptr);
    EXPECT_EQ(relation->GetCount(), 3u);
    EXPECT_EQ(relation->GetUsedCount(), 2u);
    EXPECT_EQ(relation->GetNode(0), first);
    EXPECT_EQ(relation->GetNode(2), nullptr);
    EXPECT_EQ(relation->FindNode(1), second);
    EXPECT_EQ(CodeOf([&] { relation->GetNode(3); }), Error::OutOfRange);
}
