/*
 * Checks lists of actions: their order, adding, removing and editing, how types are recognised,
 * and what PDF/A conversion leaves of them. Actions form a graph through their "Next" entries,
 * which may branch, share objects or lead back in a circle, while a list shows them as a flat
 * sequence. The tests write such graphs as PDF text, edit them through a list and then look at the
 * list, the dictionaries or a reopened file. Several of them use objects shared by more than one
 * link, where an edit has to stay with the link it was made for.
 */
#include "pdf/navigation/actions/Actions.h"

#include "pdf/ArchiveMessages.h"
#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Dom.h"
#include "pdf/core/document/CatalogToPDFA.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/writing/StreamWriter.h"
#include "pdf/navigation/actions/ActionKinds.h"
#include "pdf/navigation/actions/Dest.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

/// Object 3 has the actions; more objects from number 4 on.
struct SActions {
    // The catalog's "Test" entry leads to object 3, which makes the owner reachable without any
    // page or annotation. The dictionary that GetOwner returns belongs to the DOM here, so this
    // object must outlive lists made from it.
    explicit SActions(const std::string& owner, const std::vector<std::string>& more = {})
    {
        std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R/Test 3 0 R>>",
                                            "<</Type/Pages/Count 0/Kids[]>>" + std::string(1000, ' '), owner};
        objects.insert(objects.end(), more.begin(), more.end());
        dom.Load(Tools::MakeStream(Tools::MakePDF(objects)));
    }
    IDictionary& GetOwner() { return *dom.GetCatalog()->GetDictionary("Test"); }
    CDom dom;
};

/// The scripts of a list, each of one letter.
std::string GetNames(IPDFActions& actions)
{
    std::string names;
    for (std::uint32_t index = 0; index < actions.GetCount(); ++index) {
        const ISmartPtr<IPDFAction> action = actions.GetAction(index);
        // An action without a script string adds a question mark, so the length of the result
        // still equals the count.
        const IString* script = QueryInterface<IDocObject>(action.Get())->GetObject().GetString("JS");
        names += script ? std::string(script->GetBytes()) : "?";
    }
    return names;
}

/// What they say, as a file has it.
std::string Write(IPDFActions& actions)
{
    const StreamPtr text = CreateMemoryStream();
    for (std::uint32_t index = 0; index < actions.GetCount(); ++index) {
        IDictionary& action = QueryInterface<IDocObject>(actions.GetAction(index).Get())->GetObject();
        IStreamWriter writer(text);
        action.Serialize(writer);
        // Empties the writer before the next action writes to the same stream, so the parts stay
        // in order and none is missing at the end.
        writer.Flush();
    }
    return Tools::ReadAll(*text);
}

// A reference given as the next action needs a space in front, or its number would become part of
// the name "Next". Arrays and dictionaries delimit themselves.
std::string Script(const std::string& name, const std::string& next = "")
{
    return "<</S/JavaScript/JS(" + name + ")" + (next.empty() ? "" : "/Next" + next) + ">>";
}

} // namespace

TEST(Actions, RemovingOneLosesNoOther)
{
    // a, then b with c and d behind it, then e, whose next one is a again.
    const std::vector<std::string> more = {Script("a", "[5 0 R " + Script("e", " 4 0 R") + "]"),
                                           Script("b", "[" + Script("c") + "6 0 R]"), Script("d")};
    for (const char* owner : {"<</A 4 0 R>>", "<</AA<</U 4 0 R>>>>"}) {
        // The chain is read depth first: a, then b with its followers c and d, then e. The step
        // from e back to a ends the list instead of starting it again.
        const std::string all = "abcde";
        for (std::size_t first = 0; first < all.size(); ++first) {
            SActions file(owner, more);
            const ISmartPtr<IPDFActions> actions = CreateActionList(file.GetOwner(), ActionTrigger::MouseUp);
            EXPECT_EQ(GetNames(*actions), all);
            // Asking twice for the same place must give the same object, as actions are compared
            // by identity.
            EXPECT_EQ(actions->GetAction(1), actions->GetAction(1));
            std::string left = all;
            // Each action gets its turn to go first, then the rest go from the front. With first
            // at 1, b is removed while c and d hang from it, and "acde" must remain.
            for (std::size_t index = first; !left.empty(); index = 0) {
                const ISmartPtr<IPDFAction> action = actions->GetAction(std::uint32_t(index));
                actions->RemoveAction(*action);
                left.erase(index, 1);
                ASSERT_EQ(GetNames(*actions), left) << all[first];
                // An action that has left the list is no longer one of its members, so removing it
                // again is refused.
                EXPECT_EQ(CodeOf([&] { actions->RemoveAction(*action); }), Error::InvalidParam);
            }
            // The entry goes with the last action, and so does an "AA" dictionary that would be
            // left empty.
            EXPECT_EQ(file.GetOwner().GetCount(), 0u);
        }
    }
}

TEST(Actions, NewOnesFindTheirPlace)
{
    SActions file("<<>>");
    IDictionary& owner = file.GetOwner();
    const ISmartPtr<IPDFActions> keys = CreateActionList(owner, ActionTrigger::Keystroke);
    // Keystrokes take scripts but none of these types. The refusal has to come before anything is
    // written, so the owner is still empty afterwards.
    for (const std::uint32_t type : {ActionType::GoTo, 0u, 3u, 0x100000u})
        EXPECT_EQ(CodeOf([&] { keys->AddAction(type); }), Error::InvalidParam);
    EXPECT_EQ(owner.GetCount(), 0u);
    const ISmartPtr<IPDFAction> last = keys->AddAction(ActionType::JavaScript);
    // The second argument names the action to insert in front of. Both go before the last one, and
    // the later of them lands next to it, which gives first, middle, last.
    const ISmartPtr<IPDFAction> first = keys->AddAction(ActionType::JavaScript, last.Get());
    const ISmartPtr<IPDFAction> middle = keys->AddAction(ActionType::JavaScript, last.Get());
    EXPECT_EQ(keys->GetCount(), 3u);
    EXPECT_EQ(keys->GetAction(1), middle);
    EXPECT_TRUE(owner.GetDictionary("AA")->GetDictionary("K"));
    // Takes one out of the middle, then the head, then the only one left, after which "AA" must be
    // gone too.
    for (const auto& action : {middle, first, last}) keys->RemoveAction(*action);
    EXPECT_FALSE(owner.Get("AA"));

    const ISmartPtr<IPDFActions> clicks = CreateActionList(owner, ActionTrigger::MouseUp, ActionPlace::Activation);
    EXPECT_EQ(clicks->AddAction(ActionType::GoToDocPart)->GetActionType(), ActionType::GoToDocPart);
    EXPECT_EQ(owner.GetDictionary("A")->GetNameValue("S"), "GoToDp");
    // The anchor belonged to another list and has been removed from it, so there is no place to
    // insert at.
    EXPECT_EQ(CodeOf([&] { clicks->AddAction(ActionType::URI, last.Get()); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { CreateActionList(owner, 3); }), Error::InvalidParam);
}

// Programs let all links to one address name the same action.
TEST(Actions, ChangeForOneLinkAlone)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[<</Subtype/Link/Rect[0 0 1 1]/A 4 0 R>>"
                        "<</Subtype/Link/Rect[2 2 3 3]/A 4 0 R>><</Subtype/Link/Rect[4 4 5 5]/A 4 0 R>>]>>",
                        "<</S/URI/URI(old)>>"}));
    IDictionary& page = document->GetPages()->GetPage(0)->GetDictionary();
    // Makes a new list at each call, so the checks below see what the dictionaries say and not
    // what an earlier list remembers.
    const auto get_actions = [&](std::uint32_t link) {
        return CreateActionList(*page.GetArray("Annots")->GetDictionary(link), ActionTrigger::MouseUp,
                                ActionPlace::Activation);
    };
    const auto get_address = [&](std::uint32_t link) {
        return QueryInterface<IActionGoToURI>(get_actions(link)->GetAction(0))->GetURI();
    };
    EXPECT_EQ(get_address(0), u"old");
    // Reading through a shared action must not separate it yet.
    EXPECT_FALSE(document->GetProperties().IsModified());
    // Changing an action and adding one behind it both have to give the link its own copy first.
    // The first link tells whether that happened, as it still refers to the old object.
    QueryInterface<IActionGoToURI>(get_actions(1)->GetAction(0))->SetURI(u"new");
    get_actions(2)->AddAction(ActionType::Named);
    EXPECT_EQ(get_address(0), u"old");
    EXPECT_EQ(get_address(1), u"new");
    EXPECT_EQ(get_actions(0)->GetCount(), 1u);
    EXPECT_EQ(get_actions(2)->GetCount(), 2u);
    const ISmartPtr<CDoc> saved = Tools::Reopen(*document);
    IArray& links = *saved->GetPages()->GetPage(0)->GetDictionary().GetArray("Annots");
    // Looks at the dictionary in the reopened file, so the new address must have been saved under
    // the second link itself.
    EXPECT_EQ(links.GetDictionary(1)->GetDictionary("A")->GetString("URI")->GetBytes(), "new");
}

// Of two links that share their actions, one is edited in each way there is; the other stays, to the byte. Looking at
// both changes nothing, and undoing leads back to the shared ones.
TEST(Actions, SharedChainsChangeForOneLinkAlone)
{
    // The pointer is null and is there just to let the compiler deduce the interface, which spares
    // the callers the long syntax for template arguments of a lambda.
    const auto as = []<class I>(I*, IPDFActions& actions, std::uint32_t index) {
        return QueryInterface<I>(actions.GetAction(index));
    };
    using Edit = std::function<void(IPDFActions&)>;
    // The numbers are places in the flat list: 0 URI, 1 GoTo, 2 GoToR, 3 JavaScript, 4 Launch, 5
    // Hide. Several edits change something that the action itself only refers to, such as the
    // destination in object 6, the file in object 10 or the names in object 12, so copying the
    // action alone would not be enough.
    const Edit edits[] = {
        [&](IPDFActions& list) { as((IActionGoToURI*)nullptr, list, 0)->SetURI(u"new"); },
        [&](IPDFActions& list) { as((IActionGoTo*)nullptr, list, 1)->GetDest()->SetFitType(DestFit::Page); },
        [&](IPDFActions& list) { as((IActionGoToRemote*)nullptr, list, 2)->GetFile()->SetFileName(u"new"); },
        [&](IPDFActions& list) { as((IActionJScript*)nullptr, list, 3)->SetScript(u"new"); },
        [&](IPDFActions& list) { as((IActionLaunch*)nullptr, list, 4)->SetWinFile(u"new"); },
        [&](IPDFActions& list) { as((IActionHide*)nullptr, list, 5)->AddTargetName(u"new"); },
        [&](IPDFActions& list) { list.AddAction(ActionType::Named, list.GetAction(3).Get()); },
        [&](IPDFActions& list) { list.AddAction(ActionType::Named); },
        [&](IPDFActions& list) { list.RemoveAction(*list.GetAction(2)); },
    };
    // The links share the first action directly, through "AA" dictionaries of their own, or
    // through one "AA" dictionary that is itself shared.
    const std::string links[] = {"/A 4 0 R", "/AA<</U 4 0 R>>", "/AA 11 0 R"};
    // The last of the chain leads back to its first one.
    const std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[]>>>>",
        "<</Type/Pages/Count 1/Kids[3 0 R]>>",
        "",
        "<</S/URI/URI(old)/Next[5 0 R<</S/GoToR/F 10 0 R/D[0/Fit]/Next 7 0 R>>]>>",
        "<</S/GoTo/D 6 0 R>>",
        "[3 0 R/XYZ 1 2 3]",
        "<</S/JavaScript/JS(old)/Next 8 0 R>>",
        "<</S/Launch/Win 9 0 R/Next<</S/Hide/T 12 0 R/Next 4 0 R>>>>",
        "<</F(old)>>",
        "<</Type/Filespec/F(old)>>",
        "<</U 4 0 R/E 7 0 R>>",
        "[(a)(b)]"};
    for (const std::string& link : links)
        for (const Edit& edit : edits) {
            std::vector<std::string> file = objects;
            const std::string annotation = "<</Subtype/Link/Rect[0 0 1 1]" + link + ">>";
            // Both annotations get the same text, so they differ in nothing but their place. The
            // page is object 3, left empty in the list above.
            file[2] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[" + annotation + annotation + "]>>";
            const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(file));
            IArray& links_of_page = *document->GetPages()->GetPage(0)->GetDictionary().GetArray("Annots");
            const auto get_actions = [&](std::uint32_t index) {
                return CreateActionList(*links_of_page.GetDictionary(index), ActionTrigger::MouseUp);
            };
            const auto tell = [&](std::uint32_t index) { return Write(*get_actions(index)); };
            // The bytes of the untouched link are the measure for everything that follows; taking
            // them must not modify the document.
            const std::string before = tell(0);
            EXPECT_EQ(tell(1), before);
            EXPECT_FALSE(document->GetProperties().IsModified());
            Tools::CUndoStack steps(document->GetDOMService());
            {
                const auto transaction = steps.BeginPDFTransaction();
                edit(*get_actions(1));
            }
            EXPECT_TRUE(document->GetProperties().IsModified());
            EXPECT_EQ(tell(0), before);
            const std::string after = tell(1);
            EXPECT_NE(after, before);
            // Undo has to bring back the shared state too. The same edit is then made once more
            // without a transaction, and must separate the links again with the same bytes as
            // before.
            steps.Undo();
            EXPECT_EQ(tell(1), before);
            edit(*get_actions(1));
            EXPECT_EQ(tell(1), after);
            EXPECT_EQ(tell(0), before);
        }
}

// The names include some that begin alike, such as GoTo, GoToE and GoTo3DView, so a test of too
// few letters would mix them up. "JS" is the key of a script and not a type, so it gives 0 like
// any unknown name, and no action can be made from it.
TEST(Actions, TypesAreToldByAFewLetters)
{
    const std::pair<const char*, std::uint32_t> cases[] = {
        {"GoTo", ActionType::GoTo},
        {"GoToE", ActionType::GoToEmbedded},
        {"GoTo3DView", ActionType::GoTo3DView},
        {"Rendition", ActionType::Rendition},
        {"ResetForm", ActionType::ResetForm},
        {"RichMedia", ActionType::RichMedia},
        {"Trans", ActionType::Transition},
        {"Thread", ActionType::Thread},
        {"SetOCGState", ActionType::LayerState},
        {"JS", 0},
        {"Other", 0},
    };
    for (const auto& [name, type] : cases) {
        SActions file("<</S/" + std::string(name) + ">>");
        EXPECT_EQ(GetActionType(file.GetOwner()), type) << name;
        EXPECT_EQ(CodeOf([&] { CreateAction(&file.GetOwner()); }), type ? 0 : Error::InvalidFormat);
    }
}

TEST(Actions, PDFAKeepsLinksAndDropsScripts)
{
    // The GoToR action hangs from a script that is dropped, so it survives only if the followers
    // of a dropped action move up. Of the two named actions NextPage may stay and Print may not.
    const std::string links = "<</S/URI/URI(http://a)/Next[" + Script("x", "<</S/GoToR/F(b)>>") +
                              "<</S/GoToE>><</S/Launch>><</S/Named/N/NextPage>><</S/Named/N/Print>>]>>";
    const std::pair<std::uint32_t, std::vector<std::string>> cases[] = {{0x1B, {"URI", "GoToR", "Named"}},
                                                                        {0x2B, {"URI", "GoToR", "GoToE", "Named"}}};
    for (const auto& [level, types] : cases) {
        SActions file("<</A " + links + ">>");
        Tools::CArchiveMessages messages(level);
        RemoveDisallowedActions(file.GetOwner(), "A", messages);
        const ISmartPtr<IPDFActions> actions = CreateActionList(file.GetOwner(), ActionTrigger::MouseUp);
        std::vector<std::string> found;
        for (std::uint32_t index = 0; index < actions->GetCount(); ++index)
            found.emplace_back(
                QueryInterface<IDocObject>(actions->GetAction(index).Get())->GetObject().GetNameValue("S"));
        EXPECT_EQ(found, types);
        // One message for each dropped action: the script, GoToE, Launch and Print make 4 at the
        // first level. The second one keeps GoToE, which leaves 3.
        EXPECT_EQ(messages.messages.size(), level == 0x1B ? 4u : 3u);
    }
    // Two that follow each other for ever.
    SActions circle("<</A 4 0 R>>", {Script("a", " 5 0 R"), Script("b", " 4 0 R")});
    Tools::CArchiveMessages messages(0x2B);
    // Both are scripts and are dropped. The search must notice that it has come back to the first
    // one, or it would not end, and the entry goes as nothing is left for it.
    RemoveDisallowedActions(circle.GetOwner(), "A", messages);
    EXPECT_FALSE(circle.GetOwner().Get("A"));
}
