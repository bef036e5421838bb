#include "pdf/core/objects/Tree.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"
#include "pdf/core/Dom.h"

#include <random>

using namespace QV;
using namespace QV::PDF;

namespace {

/// A document whose catalog has a tree; more objects from number 3 on.
struct STree {
    explicit STree(const std::string& root, const std::vector<std::string>& more = {})
    {
        std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R/Tree " + root + ">>",
                                            "<</Type/Pages/Count 0/Kids[]>>" + std::string(1000, ' ')};
        objects.insert(objects.end(), more.begin(), more.end());
        dom.Load(Tools::MakeStream(Tools::MakePDF(objects)));
    }
    IDictionary* GetRoot() { return dom.GetCatalog()->GetDictionary("Tree"); }
    CDom dom;
};

std::u16string GetValue(IObject* object)
{
    const IString* string = As<IString>(ResolveObject(object));
    return string ? string->GetText() : u"";
}

/// How deep the tree is. Each node below the root has the limits that its keys ask for.
std::size_t CheckNodes(IDictionary& node, bool is_root, std::u16string& first, std::u16string& last)
{
    std::size_t depth = 0;
    if (IArray* kids = node.GetArray("Kids")) {
        EXPECT_GT(kids->GetCount(), 0u);
        EXPECT_LE(kids->GetCount(), 64u);
        for (std::uint32_t index = 0; index < kids->GetCount(); ++index) {
            std::u16string kid_first;
            depth = std::max(depth, CheckNodes(*kids->GetDictionary(index), false, kid_first, last));
            if (index == 0) first = kid_first;
        }
    } else if (IArray* names = node.GetArray("Names")) {
        EXPECT_GT(names->GetCount(), 0u);
        first = names->GetString(0)->GetText();
        last = names->GetString(names->GetCount() - 2)->GetText();
    }
    IArray* limits = node.GetArray("Limits");
    EXPECT_EQ(limits == nullptr, is_root);
    if (limits) {
        EXPECT_EQ(limits->GetString(0)->GetText(), first);
        EXPECT_EQ(limits->GetString(1)->GetText(), last);
    }
    return depth + 1;
}

std::size_t CheckNodes(IDictionary& root)
{
    std::u16string first, last;
    return CheckNodes(root, true, first, last);
}

} // namespace

TEST(Tree, HoldsWhatWasPutThere)
{
    STree file("<<>>");
    CNameTree tree(file.GetRoot());
    CObjectStorage& storage = file.dom.GetObjectStorage();
    std::map<std::u16string, std::u16string> expected;
    std::mt19937 random(7);
    Tools::CUndoStack undo(file.dom);
    for (int step = 0; step < 4000; ++step) {
        const char16_t script[] = {u'a', u'\u03B1', u'\u3042', u'\u00E0'};
        std::u16string name(1 + random() % 3, u'_');
        for (char16_t& letter : name) letter = char16_t(script[random() % 4] + random() % 12);
        const auto before = expected;
        {
            const auto transaction = undo.BeginPDFTransaction();
            if (random() % 3) {
                EXPECT_EQ(tree.Insert(name, storage.MakeTextString(name)), expected.emplace(name, name).second);
            } else {
                if (!expected.empty() && random() % 2)
                    name = std::next(expected.begin(), int(random() % expected.size()))->first;
                EXPECT_EQ(tree.Remove(name), expected.erase(name) == 1);
            }
        }
        if (random() % 4 == 0) {
            undo.Undo();
            expected = before;
        }
        ASSERT_EQ(tree.GetCount(), expected.size());
        if (step % 100) continue;
        EXPECT_LE(CheckNodes(*file.GetRoot()), 4u);
        auto next = expected.begin();
        for (const CNameTree::SEntry& entry : tree.GetEntries()) ASSERT_EQ(GetValue(entry.value), (next++)->second);
        for (const auto& [key, value] : expected) ASSERT_EQ(GetValue(tree.Lookup(key)), value);
    }
    while (!expected.empty()) EXPECT_TRUE(tree.Remove(expected.extract(expected.begin()).key()));
    EXPECT_EQ(file.GetRoot()->GetCount(), 0u);
}

TEST(Tree, StaysFlatWhenItGrowsAtOneEnd)
{
    STree file("<<>>");
    CNumberTree tree(file.GetRoot());
    CObjectStorage& storage = file.dom.GetObjectStorage();
    for (int key = 0; key < 20000; ++key) ASSERT_TRUE(tree.Insert(key, storage.MakeArray()));
    EXPECT_EQ(tree.GetKeyAt(12345), 12345);
    EXPECT_TRUE(As<IArray>(tree.Lookup(19999)));
    EXPECT_EQ(tree.FindLast(50000)->value, tree.LookupRaw(19999));
    std::size_t depth = 1;
    for (IDictionary* node = file.GetRoot(); IArray* kids = node->GetArray("Kids"); ++depth)
        node = kids->GetDictionary(kids->GetCount() - 1);
    EXPECT_LE(depth, 6u);
}

TEST(Tree, FindsWhatOthersWroteInTheirWay)
{
    const std::vector<std::string> more = {
        // Sorted by bytes: the Greek name starts with FE FF.
        "<</Limits[(A)(z)]/Names[(A)(1)(z)(2)]>>", "<</Limits[<FEFF03B1><FEFF03B1>]/Names[<FEFF03B1>(3)]>>",
        "<</Limits[(\\344)(\\344)]/Names[(\\344)(4)]>>", "<</Names[(q)(5)]>>", "<</Kids[7 0 R 3 0 R]>>"};
    const std::pair<const char*, std::u16string> cases[] = {
        {"<</Kids[3 0 R 5 0 R 4 0 R]>>", u"1243"},
        {"<</Kids[3 0 R 4 0 R 5 0 R]>>", u"1243"},
        {"<</Kids[6 0 R 3 0 R]>>", u"152"},
        {"<</Kids[null 4 0 R(kid)3 0 R]>>", u"123"},
        {"<</Kids[7 0 R]>>", u"12"},
        {"<</Names[(b)(1)(a)(2)(c)]>>", u"21"},
        {"<</Names[(a)(1)7(2)/b(3)]/Kids[6 0 R]/Limits[(a)(b)]>>", u"135"},
        {"<</Kids[]>>", u""},
    };
    for (const auto& [root, values] : cases) {
        STree file(root, more);
        CNameTree tree(file.GetRoot());
        std::u16string found;
        for (std::uint32_t index = 0; index < tree.GetCount(); ++index)
            found += GetValue(tree.Lookup(tree.GetKeyAt(index)));
        EXPECT_EQ(found, values) << root;
        EXPECT_EQ(tree.Lookup(u"nowhere"), nullptr);
        EXPECT_FALSE(file.dom.GetSaveOptions().is_modified);

        EXPECT_TRUE(tree.Insert(u"m", file.dom.GetObjectStorage().MakeString("new")));
        EXPECT_FALSE(tree.Insert(u"m", file.dom.GetObjectStorage().MakeString("again")));
        EXPECT_EQ(GetValue(tree.Lookup(u"m")), u"new");
        EXPECT_EQ(tree.GetCount(), values.size() + 1) << root;
        CheckNodes(*file.GetRoot());
    }
}

TEST(Tree, ValuesKnowWhereTheyStandAfterAnUndo)
{
    // Not in order, so that the first change writes the tree anew.
    STree file("<</Kids[4 0 R 3 0 R]>>",
               {"<</Limits[(a)(a)]/Names[(a)<</V 1>>]>>", "<</Limits[(b)(b)]/Names[(b)<</V 1>>]>>"});
    CNameTree tree(file.GetRoot());
    Tools::CUndoStack undo(file.dom);
    {
        const auto transaction = undo.BeginPDFTransaction();
        tree.Insert(u"c", file.dom.GetObjectStorage().MakeNumber(1));
    }
    undo.Undo();
    static_cast<IDictionary*>(tree.Lookup(u"a"))->Set("V", file.dom.GetObjectStorage().MakeNumber(2));
    const StreamPtr updated = CreateMemoryStream();
    file.dom.SaveIncremental(updated);
    CDom again;
    again.Load(updated);
    IObject* value = CNameTree(again.GetCatalog()->GetDictionary("Tree")).Lookup(u"a");
    EXPECT_EQ(static_cast<IDictionary*>(value)->GetNumber("V", 0), 2);
}
