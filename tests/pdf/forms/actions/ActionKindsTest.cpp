// What actions say, as other programs read it in the file.
#include "pdf/navigation/actions/ActionKinds.h"

#include "base/Unicode.h"
#include "pdf/annots/Annots.h"
#include "pdf/annots/media/Artwork3D.h"
#include "pdf/annots/media/Renditions.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Layers.h"
#include "pdf/core/document/ActionChain.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/Articles.h"
#include "pdf/navigation/DocParts.h"
#include "pdf/navigation/PageTransition.h"
#include "pdf/navigation/actions/Dest.h"
#include "pdf/navigation/files/EmbeddedTarget.h"

#include "pdf/PDFFiles.h"

#include <filesystem>
#include <functional>
#include <regex>

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

/// A page with a movie (object 5), a field (6) and two layers (7 and 8); 10 is a thread with the beads 11 and 12.
std::string MakeFile(const std::string& action = "")
{
    // The strings become objects 1, 2, 3 and so on in their order, with the first two literals
    // joined into the catalog, so adding one in the middle shifts each later reference. The action
    // is object 9 and hangs at OpenAction. The name "old" stands just in the Dests dictionary,
    // "new" just in the name tree and "both" in each, which the test of named places relies on.
    return Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/Dests<</old[3 0 R/Fit]/both[3 0 R/Fit]>>/Names<</Dests<</Names[(both)[3 0 R/Fit]"
         "(new)[3 0 R/Fit]]>>>>/AcroForm<</Fields[6 0 R]>>/OCProperties<</OCGs[7 0 R 8 0 R]/D<<>>>>/OpenAction 9 0 R>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[5 0 R 6 0 R]>>",
         "null", "<</Type/Annot/Subtype/Movie/Rect[0 0 9 9]/Movie<<>>>>",
         "<</Type/Annot/Subtype/Widget/FT/Tx/T(field)/Rect[0 0 9 9]>>", "<</Type/OCG/Name(a)>>",
         "<</Type/OCG/Name(b)>>", "<<" + action + ">>", "<</Type/Thread/F 11 0 R>>",
         "<</Type/Bead/T 10 0 R/N 12 0 R/V 12 0 R>>", "<</Type/Bead/N 11 0 R/V 11 0 R>>"});
}

// Keeps one loaded document alive and shortens the ways into it. The rows and the tests reach
// pages, annotations, layers and file references through it.
struct SFile {
    explicit SFile(const std::string& file) : document(Tools::LoadPDF(file)) {}
    explicit SFile(const StreamPtr& file) : document(Tools::LoadPDF(file)) {}

    CDocProps& GetProperties() { return document->GetDOMService().GetDocProps(); }
    template<class I>
    ISmartPtr<I> GetAction()
    {
        // The open action is object 9, so the entries handed to MakeFile decide which interface
        // can be had here.
        return QueryInterface<I>(GetProperties().GetOpenAction());
    }
    ISmartPtr<IPDFActions> GetActions()
    {
        // The test of all kinds reads this chain back from the page's AA dictionary under O.
        return document->GetPages()->GetPage(0)->GetActions(ActionTrigger::PageOpened);
    }
    ISmartPtr<IAnnot> GetAnnot(std::uint32_t index)
    {
        // The index follows the page's Annots array: 0 is the movie, 1 is the widget of the field.
        return document->GetPages()->GetPage(0)->GetAnnots()->GetItem(index);
    }
    ISmartPtr<ILayer> GetLayer(std::uint32_t index) { return GetProperties().GetLayers()->GetLayer(index); }
    ISmartPtr<IFileRef> MakeFileRef(std::u16string_view name)
    {
        // A file reference belongs to the document that made it. Handing it to an action of
        // another document ends in InvalidUse, so rows must take it from the SFile they are given.
        ISmartPtr<IFileRef> file = GetProperties().CreateFileSpec();
        file->SetFileName(name);
        return file;
    }

    ISmartPtr<CDoc> document;
};

/// Asks for one interface after the other, so that a row of a table reads like a host's code.
template<class I>
std::function<void(SFile&, IPDFAction&)> With(void (*use)(SFile&, I&))
{
    // The use is held as a plain function pointer, so the lambdas in the table can't capture
    // anything and get all they need through their two parameters.
    return [use](SFile& file, IPDFAction& action) {
        I* typed = QueryInterface<I>(&action);
        // A failed assertion leaves just this lambda. The row is reported and skipped, and the
        // loop over the table goes on.
        ASSERT_TRUE(typed);
        use(file, *typed);
    };
}

// One kind of action: it is added by its type, filled in one document, saved, and compared as text
// and through the interface in another.
struct SRow {
    std::uint32_t type;
    // Runs on the document that is being built, before it is saved.
    std::function<void(SFile&, IPDFAction&)> fill;
    /// As `qpdf` shows it, references without their numbers.
    std::string written;
    // Runs on the document loaded from the saved bytes, so it can't count on anything that the
    // filling kept. It must not change that document either, since the test ends by asking whether
    // it was modified.
    std::function<void(SFile&, IPDFAction&)> check;
};

// The place in this table is also the place in the chain of actions, and results are matched by
// that index alone. A row may stand anywhere, but it has to add exactly one action.
const SRow Rows[] = {
    {ActionType::GoTo, With<IActionGoTo>([](SFile& file, IActionGoTo& action) {
         // A new destination shows the whole page unless told otherwise, so setting the page is
         // enough for [ R /Fit ].
         action.CreateDest()->SetPage(*file.document->GetPages()->GetPage(0));
     }),
     "/D [ R /Fit ] /S /GoTo", With<IActionGoTo>([](SFile&, IActionGoTo& action) {
         // The place is an array here and not a name, so one getter answers and the other stays
         // empty.
         EXPECT_TRUE(action.GetDest()->GetPage());
         EXPECT_FALSE(action.GetDestName());
     })},
    {ActionType::GoToRemote, With<IActionGoToRemote>([](SFile& file, IActionGoToRemote& action) {
         // Pages of another file can't be referenced, so the destination holds a page number, and
         // 0 stands there without being set.
         action.CreateDest();
         action.SetFile(*file.MakeFileRef(u"a.pdf"));
         action.SetNewWindow(true);
     }),
     "/D [ 0 /Fit ] /F R /NewWindow true /S /GoToR", With<IActionGoToRemote>([](SFile&, IActionGoToRemote& action) {
         EXPECT_EQ(action.GetDest()->GetPageNumber(), 0);
         EXPECT_EQ(action.GetFile()->GetFileName(), u"a.pdf");
         EXPECT_TRUE(action.GetNewWindow());
     })},
    {ActionType::GoToEmbedded, With<IActionGoToEmbedded>([](SFile&, IActionGoToEmbedded& action) {
         // This name isn't among the destinations of the file, yet it is taken, because it belongs
         // to the embedded document. A plain GoTo action refuses such a name.
         action.SetDestName(u"there");
         // With false the target is just looked up, and with true it is made when it is missing.
         // The first call must therefore leave nothing behind.
         EXPECT_FALSE(action.GetTarget(false));
         action.GetTarget(true)->SetChild(true);
     }),
     "/D (there) /S /GoToE /T << /R /C >>", With<IActionGoToEmbedded>([](SFile&, IActionGoToEmbedded& action) {
         EXPECT_EQ(action.GetDestName(), u"there");
         EXPECT_TRUE(action.GetTarget(false)->IsChild());
     })},
    {ActionType::Thread, With<IActionGoToThread>([](SFile& file, IActionGoToThread& action) {
         // With a file alone neither a thread nor a bead is written, and asking for the bead gives
         // null instead of an error.
         action.SetFile(*file.MakeFileRef(u"t.pdf"));
     }),
     "/F R /S /Thread", With<IActionGoToThread>([](SFile&, IActionGoToThread& action) {
         EXPECT_EQ(action.GetFile()->GetFileName(), u"t.pdf");
         EXPECT_FALSE(action.GetBead());
     })},
    {ActionType::URI, With<IActionGoToURI>([](SFile&, IActionGoToURI& action) {
         // What isn't allowed in an address is escaped as UTF-8: ü becomes %C3%BC and the space
         // %20. The %20 that is there already must not turn into %2520, and the signs @, ?, = and
         // # keep their meaning.
         action.SetURI(u"https://me@a.org/ü b?c=%20#/news");
         action.SetIsMap(true);
     }),
     "/IsMap true /S /URI /URI (https://me@a.org/%C3%BC%20b?c=%20#/news)",
     With<IActionGoToURI>([](SFile&, IActionGoToURI& action) {
         // The getter gives the escaped form back, not the text that was set.
         EXPECT_EQ(action.GetURI(), u"https://me@a.org/%C3%BC%20b?c=%20#/news");
         EXPECT_TRUE(action.GetIsMap());
     })},
    {ActionType::Launch, With<IActionLaunch>([](SFile&, IActionLaunch& action) {
         // Switching printing off on an empty action must not bring a file name into being.
         action.SetWinPrint(false);
         EXPECT_FALSE(action.GetWinFile());
         action.SetWinFile(u"a.exe");
         action.SetWinDirectory(u"b");
         action.SetWinParams(u"-c");
         action.SetWinPrint(true);
     }),
     "/S /Launch /Win << /D (b) /F (a.exe) /O (print) /P (-c) >>",
     With<IActionLaunch>([](SFile&, IActionLaunch& action) {
         EXPECT_EQ(action.GetWinFile(), u"a.exe");
         EXPECT_EQ(action.GetWinDirectory(), u"b");
         EXPECT_EQ(action.GetWinParams(), u"-c");
         EXPECT_TRUE(action.GetWinPrint());
         // The Windows entries stand in a dictionary of their own and don't count as the general
         // file of the action.
         EXPECT_FALSE(action.GetFile());
     })},
    {ActionType::Sound, With<IActionPlaySound>([](SFile&, IActionPlaySound& action) {
         // Values beyond the range are taken without an error. The last call wins, and its -7 is
         // cut to -1.
         action.SetVolume(2.5);
         action.SetVolume(-7);
         action.SetMix(true);
         action.SetRepeat(true);
         // False is the default, so no Synchronous entry appears in the written text.
         action.SetSynchronous(false);
     }),
     "/Mix true /Repeat true /S /Sound /Volume -1", With<IActionPlaySound>([](SFile&, IActionPlaySound& action) {
         EXPECT_EQ(action.GetVolume(), -1);
         EXPECT_TRUE(action.GetMix() && action.GetRepeat() && !action.GetSynchronous());
     })},
    {ActionType::Movie, With<IActionPlayMovie>([](SFile& file, IActionPlayMovie& action) {
         // Annotation 1 is a widget. It is refused, and annotation 0, the movie, is taken.
         EXPECT_EQ(CodeOf([&] { action.SetAnnotation(*file.GetAnnot(1)); }), Error::InvalidParam);
         action.SetAnnotation(*file.GetAnnot(0));
         action.SetTitle(u"film");
         action.SetOperation(MovieOperation::Pause);
     }),
     "/Annotation R /Operation /Pause /S /Movie /T (film)",
     With<IActionPlayMovie>([](SFile& file, IActionPlayMovie& action) {
         // Wrappers are compared by identity, so asking twice for the same annotation has to give
         // the same object.
         EXPECT_EQ(action.GetAnnotation(), file.GetAnnot(0));
         EXPECT_EQ(action.GetTitle(), u"film");
         EXPECT_EQ(action.GetOperation(), MovieOperation::Pause);
     })},
    {ActionType::Hide, With<IActionHide>([](SFile& file, IActionHide& action) {
         // The second adding of the annotation changes nothing, as it is in the list already: [ R
         // (x) (y) ] stays as it is, and removing place 1 leaves [ R (y) ]. Had it been added
         // again, a second R would stand at the end.
         action.AddTargetAnnot(*file.GetAnnot(1));
         action.AddTargetName(u"x");
         action.AddTargetName(u"y");
         action.AddTargetAnnot(*file.GetAnnot(1));
         action.RemoveTarget(1);
         action.SetHide(false);
     }),
     "/H false /S /Hide /T [ R (y) ]", With<IActionHide>([](SFile& file, IActionHide& action) {
         EXPECT_FALSE(action.GetHide());
         EXPECT_EQ(action.GetTargetAnnotAt(0), file.GetAnnot(1));
         EXPECT_EQ(action.GetTargetNameAt(1), u"y");
         // Each place holds either a name or an annotation, and the getter of the other kind gives
         // null. An error is kept for places behind the end, such as 2 here.
         EXPECT_FALSE(action.GetTargetNameAt(0) || action.GetTargetAnnotAt(1));
         EXPECT_EQ(CodeOf([&] { action.GetTargetNameAt(2); }), Error::InvalidParam);
     })},
    {ActionType::Named, With<IActionNamed>([](SFile&, IActionNamed& action) { action.SetActionName(u"NextPage"); }),
     "/N /NextPage /S /Named",
     With<IActionNamed>([](SFile&, IActionNamed& action) { EXPECT_EQ(action.GetActionName(), u"NextPage"); })},
    {ActionType::SubmitForm, With<IActionSubmitForm>([](SFile& file, IActionSubmitForm& action) {
         action.SetFormat(FormDataFormat::XFDF);
         // In the file the flags add up to 2089: 1 for Exclude, 8 for GetMethod, 32 for XFDF and
         // 2048 for ExclFKey.
         action.SetOptions(FormDataFlag::Exclude | FormDataFlag::GetMethod | FormDataFlag::ExclFKey);
         action.SetFile(*file.MakeFileRef(u"http://a"));
         action.GetFields()->AddField(*file.document->GetFormFields()->FindNode(u"field"));
     }),
     "/F R /Fields [ R ] /Flags 2089 /S /SubmitForm", With<IActionSubmitForm>([](SFile&, IActionSubmitForm& action) {
         EXPECT_EQ(action.GetFormat(), FormDataFormat::XFDF);
         // The options are numbered differently from the bits in the file, 0x85 against 2089, and
         // the format isn't part of them. Both have to be translated when read and when written.
         EXPECT_EQ(action.GetOptions(), 0x85u);
         EXPECT_EQ(action.GetFields()->GetField(0)->GetFullName(), u"field");
     })},
    {ActionType::ResetForm, With<IActionResetForm>([](SFile&, IActionResetForm& action) {
         // An empty list isn't the same as none: it is written as [ ] and must not be read back as
         // all fields.
         action.GetFields()->SetAllFields(false);
         action.SetExclude(true);
     }),
     "/Fields [ ] /Flags 1 /S /ResetForm", With<IActionResetForm>([](SFile&, IActionResetForm& action) {
         EXPECT_TRUE(action.GetExclude());
         EXPECT_FALSE(action.GetFields()->IsAllFields());
     })},
    {ActionType::ImportData, With<IActionImportForm>([](SFile& file, IActionImportForm& action) {
         action.SetFile(*file.MakeFileRef(u"a.fdf"));
     }),
     "/F R /S /ImportData", With<IActionImportForm>([](SFile&, IActionImportForm& action) {
         EXPECT_EQ(action.GetFile()->GetFileName(), u"a.fdf");
     })},
    {ActionType::JavaScript, With<IActionJScript>([](SFile&, IActionJScript& action) {
         // A new action has no JS entry, which is reported as an error and not as an empty script.
         EXPECT_EQ(CodeOf([&] { action.GetScript(); }), Error::InvalidFormat);
         // Scripts of this action are written as UTF-16 with its mark in front even when ASCII
         // would do, while the rendition's script below stands as (x).
         action.SetScript(u"ab");
     }),
     "/JS <feff00610062> /S /JavaScript",
     With<IActionJScript>([](SFile&, IActionJScript& action) { EXPECT_EQ(action.GetScript(), u"ab"); })},
    {ActionType::LayerState, With<IActionLayerState>([](SFile& file, IActionLayerState& action) {
         // A layer that is listed already keeps its state, so the On is dropped. Layer 1 then
         // joins the Off group right behind the name: [ /OFF 0 ] becomes [ /OFF 1 0 ].
         action.AddLayer(*file.GetLayer(0), LayerStateValue::Off);
         action.AddLayer(*file.GetLayer(0), LayerStateValue::On);
         action.AddLayer(*file.GetLayer(1), LayerStateValue::Off);
         action.SetPreserveRB(false);
     }),
     "/PreserveRB false /S /SetOCGState /State [ /OFF R R ]",
     With<IActionLayerState>([](SFile& file, IActionLayerState& action) {
         EXPECT_FALSE(action.GetPreserveRB());
         EXPECT_EQ(action.GetLayerCount(), 2u);
         // The newest layer of a group comes first, so place 0 holds layer 1 although layer 0 was
         // added earlier.
         EXPECT_EQ(action.GetLayer(0), file.GetLayer(1));
         EXPECT_EQ(action.GetLayerState(*file.GetLayer(0)), LayerStateValue::Off);
     })},
    {ActionType::Rendition, With<IActionRendition>([](SFile&, IActionRendition& action) {
         action.SetOperation(RenditionOperation::PlayOrResume);
         action.SetScript(u"x");
     }),
     "/JS (x) /OP 4 /S /Rendition", With<IActionRendition>([](SFile&, IActionRendition& action) {
         EXPECT_EQ(action.GetOperation(), RenditionOperation::PlayOrResume);
         EXPECT_EQ(action.GetScript(), u"x");
         // An action may have a script and an operation without any rendition, and asking must
         // give null.
         EXPECT_FALSE(action.GetRendition(false, false));
     })},
    {ActionType::Transition, With<IActionTransition>([](SFile&, IActionTransition& action) {
         // The transition dictionary comes into being when it is first asked for, so setting the
         // style is all that is needed.
         action.GetTransition()->SetStyle(TransitionStyle::Fade);
     }),
     "/S /Trans /Trans << /S /Fade >>", With<IActionTransition>([](SFile&, IActionTransition& action) {
         EXPECT_EQ(action.GetTransition()->GetStyle(), TransitionStyle::Fade);
     })},
    {ActionType::GoTo3DView, With<IActionGoTo3DView>([](SFile& file, IActionGoTo3DView& action) {
         action.SetTargetAnnot(*file.GetAnnot(0));
         action.SetViewKind(ViewKind::Last);
     }),
     "/S /GoTo3DView /TA R /V /L", With<IActionGoTo3DView>([](SFile& file, IActionGoTo3DView& action) {
         EXPECT_EQ(action.GetTargetAnnot(), file.GetAnnot(0));
         EXPECT_EQ(action.GetViewKind(), ViewKind::Last);
         // The view is a name here, so there is no view object to return.
         EXPECT_FALSE(action.GetView());
     })},
    {ActionType::RichMedia, With<IActionRichMedia>([](SFile&, IActionRichMedia&) {}), "/S /RichMedia",
     With<IActionRichMedia>([](SFile&, IActionRichMedia&) {})},
    {ActionType::GoToDocPart, With<IActionGoToDocPart>([](SFile& file, IActionGoToDocPart& action) {
         // The file has no document parts yet, and true makes both the structure and its root.
         action.SetDocPart(*file.GetProperties().GetDocParts(true)->GetRootNode(true));
     }),
     "/Dp R /S /GoToDp", With<IActionGoToDocPart>([](SFile& file, IActionGoToDocPart& action) {
         // False just looks, so the node must have been saved, and the reloaded document stays
         // unmodified.
         EXPECT_EQ(action.GetDocPart(), file.GetProperties().GetDocParts(false)->GetRootNode(false));
     })},
};

} // namespace

// Puts one action of each row into a single chain, saves it and loads it again. Each action is
// then judged twice, by our own getters and by the text that qpdf prints for its object.
TEST(ActionKinds, AreWrittenAsOthersReadThem)
{
    SFile file(MakeFile());
    const ISmartPtr<IPDFActions> actions = file.GetActions();
    for (const SRow& row : Rows) {
        const ISmartPtr<IPDFAction> action = actions->AddAction(row.type);
        row.fill(file, *action);
    }
    const StreamPtr saved = CreateMemoryStream();
    file.document->SaveToStream(saved);

    const Tools::CTempFolder folder;
    folder.Write("a.pdf", Tools::ReadAll(*saved));
    SFile read(saved);
    // Stops the test here, as the loop below takes its actions by the index of the row.
    ASSERT_EQ(read.GetActions()->GetCount(), std::size(Rows));
    IDictionary& page = read.document->GetPages()->GetPage(0)->GetDictionary();
    // Gives the raw dictionaries of the chain in the same order, because qpdf is asked by object
    // number.
    const std::vector<SActionPlace> saved_actions = ListActions(*page.GetDictionary("AA"), "O");
    for (std::uint32_t index = 0; index < std::size(Rows); ++index) {
        const ISmartPtr<IPDFAction> action = read.GetActions()->GetAction(index);
        EXPECT_EQ(action->GetActionType(), Rows[index].type);
        Rows[index].check(read, *action);
        const IDictionary& dictionary = *saved_actions[index].action;
        // This needs each action to be an object of its own. One written inside another would have
        // no number to ask for.
        ASSERT_TRUE(folder.Run("qpdf --show-object=" + std::to_string(dictionary.GetObjectNumber()) + " a.pdf"));
        // Cuts the links of the chain and the numbers of references: " /Next 14 0 R" goes as a
        // whole, and "/F 15 0 R" becomes "/F R". The blank and digits after /Next keep the name
        // /NextPage of the Named row from being hit.
        const std::string shown = std::regex_replace(folder.output, std::regex(" /Next \\d+ 0 R|\\d+ 0 (?=R)"), "");
        EXPECT_EQ(shown, "<< " + Rows[index].written + " >>\n");
    }
    // None of the getters used by the checks may add, repair or rewrite entries while reading.
    EXPECT_FALSE(read.GetProperties().IsModified());
}

TEST(ActionKinds, BeadsKnowTheirThread)
{
    SFile file(MakeFile("/S/Thread"));
    CObjectStorage& storage = file.document->GetDOMService().GetObjectStorage();
    // Passes a bare dictionary off as a reference object, so that SetBead can be given anything,
    // even a layer.
    class CBead final : public CDocObjectT<IRefObject> {
    public:
        explicit CBead(IDictionary* bead) : CDocObjectT(bead) {}
    };
    const auto get_bead = [&](std::uint32_t number) {
        return GetWrapper<IRefObject, CBead>(As<IDictionary>(ResolveObject(storage.MakeReference(number, 0))));
    };
    const ISmartPtr<IActionGoToThread> action = file.GetAction<IActionGoToThread>();
    // The dictionary behind the action shows what is really written, without the getters in
    // between.
    const IDictionary& dictionary = QueryInterface<IDocObject>(action.Get())->GetObject();
    // A layer is no bead.
    EXPECT_EQ(CodeOf([&] { action->SetBead(*get_bead(7)); }), Error::InvalidParam);
    // A refused bead must leave the action untouched, so the check has to come before the writing.
    EXPECT_FALSE(dictionary.Get("B"));
    // Bead 12 has no T entry of its own. The thread has to be found by going on to bead 11, which
    // names thread 10.
    action->SetBead(*get_bead(12));
    EXPECT_EQ(dictionary.GetDictionary("D")->GetNameValue("Type"), "Thread");
}

TEST(ActionKinds, BeadsAreFoundByNumberAndTitle)
{
    // Beads are counted from 0 along the ring that starts at 11, so 1 means 12. Number 2 must find
    // nothing instead of coming round to 11 again. Threads are counted in the catalog's array,
    // which has one entry, so 1 fails as well, as do an unknown title and a negative number. The
    // expected 0 stands for no bead.
    const std::pair<const char*, int> cases[] = {
        {"/B 1/D 10 0 R", 12}, {"/B 1/D 0", 12}, {"/B 0/D(Story)", 11}, {"/B 12 0 R", 12},
        {"/B 2/D 0", 0},       {"/B 0/D 1", 0},  {"/B 0/D(Other)", 0},  {"/B -1/D 0", 0},
    };
    for (const auto& [entries, bead] : cases) {
        SFile file(MakeFile("/S/Thread" + std::string(entries)));
        IDictionary& catalog = file.GetProperties().GetCatalog();
        CObjectStorage& storage = catalog.GetFactory();
        IArray* threads = storage.MakeArray();
        threads->Add(storage.MakeReference(10, 0));
        catalog.Set("Threads", threads);
        threads->GetDictionary(0)->Set("I", storage.MakeDictionary());
        threads->GetDictionary(0)->GetDictionary("I")->Set("Title", storage.MakeString("Story"));
        const ISmartPtr<IArticlePage> found = file.GetAction<IActionGoToThread>()->GetBead();
        const auto* object = QueryInterface<IDocObject>(found.Get());
        // No object in use has number 0, so it can stand for null in the comparison.
        EXPECT_EQ(object ? object->GetObject().GetObjectNumber() : 0, std::uint32_t(bead)) << entries;
    }
}

TEST(ActionKinds, FilesMayBeNamesAlone)
{
    SFile file(MakeFile("/S/GoToR/F(a.pdf)/D[0/Fit]"));
    const ISmartPtr<IActionGoToRemote> action = file.GetAction<IActionGoToRemote>();
    EXPECT_EQ(action->GetFile()->GetFileName(), u"a.pdf");
    // Reading a bare string as a file reference must not replace it by a full dictionary in the
    // file.
    EXPECT_FALSE(file.GetProperties().IsModified());
    SFile other(MakeFile());
    // The reference comes from another document and can't be put into this one.
    EXPECT_EQ(CodeOf([&] { action->SetFile(*other.MakeFileRef(u"b")); }), Error::InvalidUse);
    action->SetFile(*file.MakeFileRef(u"b.pdf"));
    EXPECT_EQ(action->GetFile()->GetFileName(), u"b.pdf");
}

TEST(ActionKinds, NamedPlacesAreFoundWhereTheyStand)
{
    SFile file(MakeFile("/S/GoTo"));
    const ISmartPtr<IActionGoTo> action = file.GetAction<IActionGoTo>();
    const IDictionary& dictionary = QueryInterface<IDocObject>(action.Get())->GetObject();
    // The older dictionary asks for a PDF name, the name tree for a string. When a name stands in
    // both, the string is taken.
    for (const auto& [name, type] :
         {std::pair(u"old", ObjectType::Name), {u"both", ObjectType::String}, {u"new", ObjectType::String}}) {
        action->SetDestName(name);
        EXPECT_EQ(dictionary.Get("D")->GetType(), type);
        EXPECT_EQ(action->GetDestName(), name);
    }
    for (const char16_t* name : {u"", u"none"})
        EXPECT_EQ(CodeOf([&] { action->SetDestName(name); }), Error::InvalidParam);
    // The refused names left the last good one in place.
    EXPECT_EQ(action->GetDestName(), u"new");
}

TEST(ActionKinds, FlagsWithoutAnOptionStay)
{
    // CanonicalFormat and EmbedForm, and HTML.
    SFile file(MakeFile("/S/SubmitForm/Flags 8708"));
    const ISmartPtr<IActionSubmitForm> action = file.GetAction<IActionSubmitForm>();
    const IDictionary& dictionary = QueryInterface<IDocObject>(action.Get())->GetObject();
    // 8708 is 0x2204. Its 4 is a format, and the other two bits have no option to be shown as, so
    // nothing is left.
    EXPECT_EQ(action->GetOptions(), 0u);
    action->SetOptions(FormDataFlag::Exclude);
    // Only the 1 for Exclude joins. The bits that the options can't express must survive the
    // writing.
    EXPECT_EQ(dictionary.GetNumber("Flags", 0), 0x2205);
    action->SetFormat(FormDataFormat::PDF);
    // The format changes from 4 to 0x100, while Exclude and the two unknown bits stay: 0x2205
    // becomes 0x2301.
    EXPECT_EQ(dictionary.GetNumber("Flags", 0), 0x2301);
    EXPECT_EQ(CodeOf([&] { action->SetFormat(FormDataFormat(5)); }), Error::InvalidParam);
}

TEST(ActionKinds, LinksOfASampleNameTheirFile)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    std::ifstream sample(SHARED_CORPUS "/pdf/outlines_for_editor.pdf", std::ios::binary);
    SFile file(std::string(std::istreambuf_iterator<char>(sample), {}));
    std::size_t links = 0;
    // Tries the object numbers one by one instead of walking the outline. Whatever isn't a
    // dictionary with an action of the wanted kind is passed over.
    for (std::uint32_t number = 1; number < 200; ++number) {
        IObject* object = ResolveObject(file.document->GetDOMService().GetObjectStorage().MakeReference(number, 0));
        IDictionary* owner = As<IDictionary>(object);
        IDictionary* dictionary = owner ? owner->GetDictionary("A") : nullptr;
        if (!dictionary || GetActionType(*dictionary) != ActionType::GoToRemote) continue;
        const ISmartPtr<IActionGoToRemote> action = QueryInterface<IActionGoToRemote>(CreateAction(dictionary));
        ASSERT_TRUE(action->GetFile());
        // A file without a name counts as an empty text, so the check fails instead of throwing.
        EXPECT_TRUE(action->GetFile()->GetFileName().value_or(u"").ends_with(u".pdf"));
        ++links;
    }
    // Without this the test would pass even if the loop had found no link at all.
    EXPECT_GT(links, 0u);
}
