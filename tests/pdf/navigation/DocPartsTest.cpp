#include "pdf/navigation/DocParts.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/AssociatedFiles.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/navigation/DocReqs.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/SearchProvider.h"

#include <functional>
#include <random>

using namespace QV;
using namespace QV::PDF;

namespace {

/// Pages 0 to 5, each with its number as text, and a link to pages 1 and 4. `parts` are further objects from number 20
/// on; the first one is the root.
ISmartPtr<CDoc> MakeDocumentOfParts(const std::vector<std::string>& parts = {})
{
    std::vector<std::string> objects = {
        std::string("<</Type/Catalog/Pages 2 0 R") + (parts.empty() ? "" : "/DPartRoot<</DPartRootNode 20 0 R>>") +
            ">>",
        "<</Type/Pages/Count 6/Kids[4 0 R 5 0 R 6 0 R 7 0 R 8 0 R 9 0 R]/MediaBox[0 0 100 100]>>",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"};
    const std::string links = "/Annots[<</Subtype/Link/Rect[0 0 50 50]/Dest[5 0 R/Fit]>>"
                              "<</Subtype/Link/Rect[50 0 100 50]/Dest[8 0 R/Fit]>>]";
    for (int page = 0; page < 6; ++page)
        objects.push_back("<</Type/Page/Parent 2 0 R/Resources<</Font<</F 3 0 R>>>>" + links + "/Contents " +
                          std::to_string(10 + page) + " 0 R>>");
    for (int page = 0; page < 6; ++page)
        objects.push_back("<</Length 29>>stream\nBT /F 20 Tf 9 60 Td (" + std::to_string(page) + ") Tj ET\nendstream");
    objects.resize(19, "null");
    objects.insert(objects.end(), parts.begin(), parts.end());
    return Tools::LoadPDF(Tools::MakePDF(objects));
}

std::string GetText(CDoc& document)
{
    std::string text;
    for (std::uint32_t page = 0; page < document.GetPages()->GetCount(); ++page)
        text += char(document.GetPages()->GetPage(page)->GetText(0).at(0));
    return text;
}

/// Three parts in two arrays; the second has one page only, and the third lists its pages in the file's own way.
const std::vector<std::string> Letters = {"<</DParts[[21 0 R 22 0 R][23 0 R]]>>",
                                          "<</Parent 20 0 R/Start 8 0 R/End 9 0 R>>", "<</Parent 20 0 R/Start 4 0 R>>",
                                          "<</Parent 20 0 R/Start 5 0 R/End 6 0 R>>"};

} // namespace

TEST(DocParts, TheirDocumentsShowTheirPagesInOrder)
{
    const ISmartPtr<CDoc> document = MakeDocumentOfParts(Letters);
    const ISmartPtr<IDocPart> root = document->GetProperties().GetDocParts(false)->GetRootNode(false);
    const ISmartPtr<IPartDocument> part = root->CreatePartDocument(*document);
    const ISmartPtr<Viewer::IDocumentProvider> viewable = part->CreateViewable();
    std::u16string text;
    for (std::uint32_t page = 0; page < viewable->GetPageCount(); ++page) text += viewable->GetPageText(page, 0)[0];
    EXPECT_EQ(text, u"45012");
    EXPECT_EQ(Tools::CodeOf([&] { viewable->GetPageSize(5); }), Error::OutOfRange);

    // Links lead to the page's number here, or nowhere.
    const auto get_link = [](IPartDocument& shown, double x) -> int {
        const auto link =
            QueryInterface<Viewer::IHotSpotLocalLink>(shown.CreateViewable()->GetHotSpots({x, 80}, 0, nullptr));
        qv_point point;
        if (!link) return -1;
        EXPECT_EQ(link->GetSource().Get(), static_cast<IRefObject*>(&shown));
        return link->GetDestination(point);
    };
    EXPECT_EQ(get_link(*part, 20), 3);
    EXPECT_EQ(get_link(*part, 80), 0);
    EXPECT_EQ(get_link(*root->GetChild(0)->CreatePartDocument(*document), 20), -1);

    const ISmartPtr<ISearchProvider> search = part->CreateSearchProvider();
    search->Start(u"2", 0, 0);
    ASSERT_TRUE(search->FindNext(nullptr));
    EXPECT_EQ(search->GetPage(), 4);

    const ISmartPtr<CDoc> target = CDoc::Create();
    target->BeginAppend(*part, 0);
    target->AppendPages(0, 0, nullptr);
    target->EndAppend();
    EXPECT_EQ(GetText(*target), "45012");
    EXPECT_FALSE(document->GetProperties().IsModified());

    // Parts may change while they are shown.
    root->RemoveChild(1);
    EXPECT_EQ(viewable->GetPageCount(), 4u);
    part->Reset();
    EXPECT_EQ(viewable->GetPageCount(), 0u);
    EXPECT_EQ(Tools::CodeOf([&] { part->CreateViewable(); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { root->CreatePartDocument(*target); }), Error::InvalidParam);
}

TEST(DocParts, EditsOfTheirDocumentsCanBeUndone)
{
    class CViewer final : public Viewer::IUndoOwner {
    public:
        CViewer() { stack.SetDepth(10); }
        Viewer::IUndoStack& GetUndoStack() override { return stack; }
        Viewer::CUndoStack stack;
    };
    const ISmartPtr<CDoc> document = MakeDocumentOfParts(Letters);
    const auto part = document->GetProperties().GetDocParts(false)->GetRootNode(false)->CreatePartDocument(*document);
    CViewer viewer, other;
    const ISmartPtr<Viewer::IDocumentProvider> viewable = part->CreateViewable();
    EXPECT_EQ(viewable->AttachViewer(&viewer).Get(), static_cast<IBaseDocument*>(part.Get()));
    EXPECT_EQ(Tools::CodeOf([&] { viewable->AttachViewer(&other); }), Error::InvalidParam);
    {
        const auto transaction = viewer.stack.BeginPDFTransaction();
        EXPECT_TRUE(viewable->ReplaceText(0, 0, 1, u"7", 0, 0));
    }
    EXPECT_EQ(GetText(*document), "012375");
    viewer.stack.Undo();
    EXPECT_EQ(GetText(*document), "012345");
    viewable->AttachViewer(nullptr);
}

TEST(DocParts, PagesLeadBackToTheirPart)
{
    const ISmartPtr<CDoc> document = MakeDocumentOfParts();
    EXPECT_EQ(document->GetProperties().GetDocParts(false), nullptr);
    const ISmartPtr<IDocPart> root = document->GetProperties().GetDocParts(true)->GetRootNode(true);
    const ISmartPtr<IDocPart> parts[] = {root->AppendChild(), root->AppendChild()};
    const auto get_page = [&](char number) {
        return number == '-' ? nullptr : document->GetPages()->GetPage(std::uint32_t(number - '0'));
    };
    struct SStep {
        /// Part, "s" for its first page or "e" for its last one, and the page.
        const char* step;
        std::uint32_t code;
        /// For each page the part that it belongs to.
        const char* owners;
    };
    const SStep steps[] = {
        {"0e3", Error::InvalidUse, "------"},
        {"0s1", 0, "-0----"},
        {"0e1", Error::InvalidParam, "-0----"},
        {"0e3", 0, "-000--"},
        {"0e2", 0, "-00---"},
        {"1s2", Error::InvalidParam, "-00---"},
        {"1s4", 0, "-00-1-"},
        {"0e5", Error::InvalidParam, "-00-1-"},
        {"0s0", 0, "000-1-"},
        {"0s2", 0, "--0-1-"},
        {"0s3", Error::InvalidParam, "--0-1-"},
        {"1e5", 0, "--0-11"},
        {"1s1", Error::InvalidParam, "--0-11"},
        {"0s-", Error::InvalidUse, "--0-11"},
        {"0e-", 0, "--0-11"},
        {"0s1", 0, "-0--11"},
        {"0s-", 0, "----11"},
    };
    for (const auto& [step, code, owners] : steps) {
        IDocPart& part = *parts[step[0] - '0'];
        const ISmartPtr<IPageEx> page = get_page(step[2]);
        const auto run = [&] { step[1] == 's' ? part.SetStartPage(page.Get()) : part.SetEndPage(page.Get()); };
        EXPECT_EQ(Tools::CodeOf(run), code) << step;
        std::string found;
        for (std::uint32_t index = 0; index < 6; ++index) {
            const ISmartPtr<IDocPart> owner = document->GetPages()->GetPage(index)->GetDocPart();
            found += !owner ? '-' : owner == parts[0] ? '0' : '1';
        }
        EXPECT_EQ(found, owners) << step;
    }
    EXPECT_EQ(Tools::CodeOf([&] { parts[1]->AppendChild(); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { root->SetStartPage(get_page('0').Get()); }), Error::InvalidUse);
    root->RemoveAllChildren();
    EXPECT_EQ(document->GetPages()->GetPage(5)->GetDocPart(), nullptr);
}

TEST(DocParts, FollowTheirPages)
{
    const ISmartPtr<CDoc> document = MakeDocumentOfParts();
    const ISmartPtr<IPagesEx> pages = document->GetPages();
    const ISmartPtr<IDocPart> root = document->GetProperties().GetDocParts(true)->GetRootNode(true);
    for (const std::uint32_t first : {0, 3}) {
        const ISmartPtr<IDocPart> part = root->AppendChild();
        part->SetStartPage(pages->GetPage(first).Get());
        part->SetEndPage(pages->GetPage(first + 2).Get());
    }
    const auto list = [&] {
        std::string found;
        for (std::uint32_t part = 0; part < 2; ++part) {
            for (const std::uint32_t page : ListPages(*root->GetChild(part))) {
                found += std::to_string(page);
                EXPECT_EQ(pages->GetPage(page)->GetDocPart(), root->GetChild(part)) << page;
            }
            found += ' ';
        }
        return found;
    };
    const std::pair<std::function<void()>, const char*> steps[] = {
        {[&] { pages->RemovePage(0); }, "01 234 "}, {[&] { pages->RemovePage(4); }, "01 23 "},
        {[&] { pages->RemovePage(1); }, "0 12 "},   {[&] { pages->InsertPage(2); }, "0 123 "},
        {[&] { pages->InsertPage(1); }, "0 234 "},  {[&] { pages->MovePage(2, 0); }, "1 34 "},
        {[&] { pages->RemovePage(1); }, " 23 "},
    };
    Tools::CUndoStack undo(document->GetDOMService());
    std::string before = list();
    for (const auto& [step, expected] : steps) {
        for (const bool is_undone : {true, false}) {
            {
                const auto transaction = undo.BeginPDFTransaction();
                step();
            }
            EXPECT_EQ(list(), expected);
            if (!is_undone) continue;
            undo.Undo();
            EXPECT_EQ(list(), before) << expected;
        }
        before = expected;
    }
}

TEST(DocParts, StayInOrderHoweverManyThereAre)
{
    const ISmartPtr<CDoc> document = MakeDocumentOfParts();
    const ISmartPtr<IDocPart> root = document->GetProperties().GetDocParts(true)->GetRootNode(true);
    std::mt19937 random(7);
    std::vector<ISmartPtr<IDocPart>> expected;
    for (int step = 0; step < 600; ++step) {
        const std::size_t place = random() % (expected.size() + 1);
        if (place < expected.size() && random() % 4 == 0) {
            root->RemoveChild(std::uint32_t(place));
            expected.erase(expected.begin() + std::ptrdiff_t(place));
        } else {
            expected.insert(expected.begin() + std::ptrdiff_t(place), root->InsertChild(std::uint32_t(place)));
        }
    }
    ASSERT_EQ(root->GetChildCount(), expected.size());
    for (std::uint32_t index = 0; index < expected.size(); ++index) EXPECT_EQ(root->GetChild(index), expected[index]);
    EXPECT_EQ(expected[0]->GetLevel(), 1u);
    EXPECT_EQ(expected[0]->GetParent(), root);
    EXPECT_EQ(root->GetParent(), nullptr);
    EXPECT_EQ(Tools::CodeOf([&] { root->InsertChild(std::uint32_t(expected.size()) + 1); }), Error::OutOfRange);
    const IArray* lists = document->GetDOMService()
                              .GetCatalog()
                              ->GetDictionary("DPartRoot")
                              ->GetDictionary("DPartRootNode")
                              ->GetArray("DParts");
    for (std::uint32_t index = 0; index < lists->GetCount(); ++index)
        EXPECT_LE(lists->GetArray(index)->GetCount(), 64u);
}

TEST(DocParts, SayWhatTheyAre)
{
    const ISmartPtr<CDoc> document = MakeDocumentOfParts();
    const ISmartPtr<IDocParts> parts = document->GetProperties().GetDocParts(true);
    EXPECT_EQ(parts->GetRecordLevel(), -1);
    parts->SetRecordLevel(1);
    parts->SetNodeName(1, u"Br\u00FCcke");
    const ISmartPtr<IDocPart> root = parts->GetRootNode(true);
    EXPECT_EQ(root->GetMetadataProps(false), nullptr);
    root->GetMetadataProps(true)->SetText(u"Name", u"x", false);
    const ISmartPtr<CDoc> again = Tools::Reopen(*document);
    const ISmartPtr<IDocParts> read = again->GetProperties().GetDocParts(false);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->GetRecordLevel(), 1);
    EXPECT_EQ(read->GetNodeName(0), u"");
    EXPECT_EQ(read->GetNodeName(1), u"Br\u00FCcke");
    EXPECT_EQ(read->GetNodeName(2), std::nullopt);
    EXPECT_EQ(read->GetRootNode(false)->GetMetadataProps(false)->GetText(u"Name"), u"x");
}

TEST(DocParts, InCirclesComeToAnEnd)
{
    const ISmartPtr<CDoc> document =
        MakeDocumentOfParts({"<</Parent 21 0 R/DParts[[20 0 R 21 0 R 22 0 R 22 0 R]]>>",
                             "<</Parent 20 0 R/DParts[[20 0 R 22 0 R]]>>", "<</Parent 20 0 R/Start 4 0 R/End 9 0 R>>"});
    const ISmartPtr<IDocPart> root = document->GetProperties().GetDocParts(false)->GetRootNode(false);
    root->GetLevel();
    EXPECT_EQ(root->CreatePartDocument(*document)->CreateViewable()->GetPageCount(), 6u);
    root->RemoveAllChildren();
    EXPECT_EQ(root->GetChildCount(), 0u);
}

TEST(DocReqs, AreFoundAndChanged)
{
    const ISmartPtr<CDoc> document = MakeDocumentOfParts();
    const ISmartPtr<IDocReqs> requirements = document->GetProperties().GetRequirements();
    EXPECT_EQ(requirements->Find(u"3DMarkup"), -1);
    EXPECT_FALSE(document->GetProperties().IsModified());
    for (const char16_t* type : {u"3DMarkup", u"Encryption", u"3DMarkup"}) requirements->Add(type);
    EXPECT_EQ(requirements->Find(u"3DMarkup"), 2);
    const ISmartPtr<IDocReq> one = requirements->GetItem(1);
    one->SetVersion(u"1.7");
    EXPECT_EQ(one->GetVersion(), u"1.7");
    one->SetExtension(u"ADBE", u"1.7", 8);
    EXPECT_EQ(one->GetVersion(), std::nullopt);
    EXPECT_EQ(one->GetExtensionLevel(u"ADBE"), 8);
    EXPECT_EQ(one->GetHandlers(false, false), nullptr);
    one->GetHandlers(true, false)->AddChild(u"0", PropertyType::Dictionary);
    EXPECT_EQ(one->GetHandlers(false, true)->GetCount(), 1u);
    EXPECT_EQ(one->GetHandlers(true, true)->GetCount(), 0u);
    for (int index = 0; index < 3; ++index) requirements->Remove(0);
    EXPECT_EQ(document->GetDOMService().GetCatalog()->Get("Requirements"), nullptr);
    EXPECT_EQ(Tools::CodeOf([&] { requirements->Remove(0); }), Error::OutOfRange);
}
