/*
 * Applies long random series of edits to rich content and checks that undo and redo lead back
 * through the same states. CEditor picks a list or object anywhere in the content and changes it,
 * CDescription writes the content as text, and CheckUndo keeps one such text per undo step and
 * compares them on the way back and forth. The seed fixes the series, so a failure can be repeated
 * from the traced number. The same check runs on content made in memory and on a PDF page that is
 * written after each step, including the content of a form on it.
 */
#include "base/Unicode.h"
#include "pdf/content/Page.h"
#include "pdf/content/pages/Pages.h"

#include "content/ContentTools.h"
#include "pdf/PDFFiles.h"

#include <random>
#include <sstream>

using namespace QV;
using namespace QV::Content;

namespace {

/// All that objects are, as text.
class CDescription {
public:
    // The whole walk happens here. The overloads of Add call each other, down through masks,
    // groups and composites, and append to one stream.
    explicit CDescription(CRichContent& content) { Add(content); }
    std::string Get() const { return text_.str(); }

private:
    // The stream prints six significant digits, so rounding errors from transforming back and
    // forth don't count as a difference.
    void Add(const qv_matrix& m) { text_ << m.a << ' ' << m.b << ' ' << m.c << ' ' << m.d << ' ' << m.e << ' ' << m.f; }
    void Add(const CPath* path)
    {
        if (!path) return;
        // Curves are told by their end points alone; a change of control points would not show.
        path->Walk([&](const CPath::FigureStart& start) { text_ << " m" << start.point.x << ',' << start.point.y; },
                   [&](const SSegment& segment) { text_ << " l" << segment.GetEnd().x << ',' << segment.GetEnd().y; });
    }
    void Add(CBaseBrush* brush)
    {
        if (!brush) return;
        IBrush& shown = brush->GetInterface();
        text_ << " brush" << int(shown.GetKind()) << '/' << shown.GetOpacity();
        // The first byte is enough for the grey that CEditor sets, as Gray8 has no other.
        if (shown.GetKind() == BrushKind::Solid)
            text_ << '#' << int(static_cast<ISolidBrush&>(shown).GetColor().GetBytes()[0]);
    }
    void Add(CBaseObject& object)
    {
        text_ << '\n' << std::string(depth_, ' ') << int(object.GetObjectType()) << " [";
        Add(object.GetOwnMatrix());
        const CBaseObject::Look& look = object.GetLook();
        text_ << "] " << look.opacity << (object.IsRemoved() ? " removed" : "");
        Add(look.clip);
        if (look.mark) text_ << ' ' << ToUtf8(look.mark->GetTagName());
        if (look.state) text_ << ' ' << look.state->GetBlendMode();
        if (look.mask) text_ << " mask", Add(*look.mask);
        switch (object.GetObjectType()) {
        case ObjectType::Vector: {
            const CRichVector::Paint& paint = static_cast<CRichVector&>(object).GetPaint();
            Add(paint.path), Add(paint.fill), Add(paint.stroke);
            if (paint.pen) text_ << " pen" << paint.pen->GetWidth();
            break;
        }
        case ObjectType::Raster: {
            const CRichRaster::Paint& paint = static_cast<CRichRaster&>(object).GetPaint();
            // These are addresses, not pixels: undo has to bring back the very same picture, and
            // an equal copy would count as a difference.
            text_ << ' ' << paint.image.Get() << ' ' << paint.shared.Get();
            break;
        }
        case ObjectType::Text: {
            auto& text = static_cast<CRichText&>(object);
            text_ << " '" << ToUtf8(text.GetText()) << '\'';
            for (const TextRunPtr& run : text.GetRuns().GetList()) {
                text_ << ' ' << run->text.size() << '*' << run->style->GetFontSize() << '<' << run->codes << '>';
                text_ << run->place.adjustment;
                if (run->place.matrix) Add(*run->place.matrix);
            }
            break;
        }
        case ObjectType::Composite:
            // Content that isn't loaded is left out, not loaded for the purpose. Loading it
            // between two descriptions would therefore change the text without an edit.
            if (CRichContent* inner = static_cast<CRichComposite&>(object).GetLoadedContent()) Add(*inner);
            break;
        case ObjectType::Group: {
            auto& group = static_cast<CRichGroup&>(object);
            if (CBaseShape* shape = group.GetShapeObject())
                text_ << " shape" << shape->GetState().size.width << '@' << shape->GetState().angle;
            Add(group.GetChildList());
            break;
        }
        default: break;
        }
    }
    void Add(CRichCollection& objects)
    {
        // The depth becomes the indentation. Without it a box inside a group would read the same
        // as a box after the group.
        ++depth_;
        for (CBaseObject* object : objects.GetList()) {
            // Holds after every edit, undo and redo that is described: an object names the list it
            // stands in as its owner.
            EXPECT_EQ(&object->GetOwner(), &objects);
            Add(*object);
        }
        --depth_;
    }
    void Add(CRichContent& content) { Add(content.GetCollection()); }

    std::ostringstream text_;
    int depth_ = 0;
};

std::string Describe(CRichContent& content)
{
    return CDescription(content).Get();
}

/// One edit after the other, each of any kind and anywhere.
class CEditor {
public:
    CEditor(CRichContent& root, std::uint32_t seed) : root_(root), random_(seed) {}

    // Lists and objects are gathered anew for each edit, since the one before may have removed or
    // replaced them. A third of the edits create, a third change and a third rearrange; while
    // there are no objects, all create.
    void Edit()
    {
        std::vector<CRichCollection*> lists;
        std::vector<CBaseObject*> objects;
        for (const auto& content : ListContents(root_, Unopened::PassOver)) {
            lists.push_back(&content->GetCollection());
            VisitObjects(content->GetCollection(), [&](CBaseObject& object) {
                objects.push_back(&object);
                if (object.GetObjectType() == ObjectType::Group)
                    lists.push_back(&static_cast<CRichGroup&>(object).GetChildList());
            });
        }
        // Relies on ListContents giving at least one content, as Pick can't choose from nothing.
        CRichCollection& list = *lists[Pick(lists.size())];
        if (objects.empty() || Pick(3) == 0)
            Create(list);
        else if (Pick(2))
            Change(*objects[Pick(objects.size())]);
        else
            Rearrange(list, *objects[Pick(objects.size())]);
    }

private:
    // Gives 0 to count - 1. The count must not be 0, because it is the divisor.
    std::uint32_t Pick(std::size_t count) { return std::uint32_t(random_() % count); }

    void Create(CRichCollection& list)
    {
        if (list.IsLocked()) return;
        constexpr std::uint32_t shapes[] = {1, 2, 3, 5, 21, 22, 23};
        // One more than the count, so that the new object can also go to the end.
        const std::uint32_t index = Pick(list.GetCount() + 1);
        CRichContent& content = list.GetRootContent();
        switch (Pick(7)) {
        case 0: list.CreateObject(index, ObjectType::Group); break;
        case 1: Tools::AddBox(list, {double(Pick(50)), 3, 10, 20}); break;
        case 2: Tools::Add<CRichRaster>(list, index).SetBitmap(Tools::MakePicture(3, 4)); break;
        case 3: list.CreateShape(index, shapes[Pick(std::size(shapes))]); break;
        case 4: list.CreateObject(index, ObjectType::Point); break;
        case 5: Tools::Add<CRichText>(list, index).InsertText(0, u"Some text", nullptr); break;
        default:
            // One that shows nothing can't be written.
            const auto step = BeginStep(content);
            auto& composite = Tools::Add<CRichComposite>(list, index);
            const ISmartPtr<IRichContent> inner = content.CreateSubContent(30, 40);
            Tools::AddBox(inner->GetObjects(), {1, 2, 3, 4});
            composite.SetRichContent(*inner);
        }
    }

    void Change(CBaseObject& object)
    {
        // Points are created and moved about but keep their look.
        if (object.GetObjectType() == ObjectType::Point) return;
        CRichContent& content = object.GetRootContent();
        IRichObject& shown = object.GetInterface();
        switch (Pick(9)) {
        // Tenths from 0 to 1 with both ends included: a pick of 7 gives 0.7.
        case 0: shown.SetOpacity(Pick(11) / 10.0); break;
        case 1: shown.Transform(qv_matrix::Translation(Pick(20), 5)); break;
        case 2: shown.SetBlendMode(Pick(2) ? u"Multiply" : u"Screen"); break;
        case 3: {
            IPath& clip = content.CreatePath();
            clip.AddRectangle({0, 0, 5.0 + Pick(9), 5}, true, true);
            shown.SetClipPath(&clip);
            break;
        }
        case 4:
            // The tag of a shape, of its parts and of what is marked as a shape is left alone.
            if (!object.IsInShape() && !dynamic_cast<IShapeObject*>(&shown) &&
                (!object.GetLook().mark || object.GetLook().mark->GetTagName() != MarkTag::Shape))
                shown.SetMarkInfo(Pick(2) ? u"Span" : u"");
            break;
        default: ChangePaint(object);
        }
    }

    void ChangePaint(CBaseObject& object)
    {
        CRichContent& content = object.GetRootContent();
        if (object.GetObjectType() == ObjectType::Vector) {
            auto& vector = static_cast<CRichVector&>(object);
            // The brush is recoloured in half the cases. Otherwise, or without a brush, the pen
            // gets a new width, and an object without a pen gets one. The cast below holds as long
            // as the fills met here are solid.
            if (IBrush* brush = vector.GetFillBrush(); brush && Pick(2)) {
                CColorValue grey(ColorKind::Gray8);
                grey.GetBytes()[0] = std::uint8_t(Pick(256));
                static_cast<ISolidBrush*>(brush)->SetColor(grey);
            } else if (IPen* pen = vector.GetPen()) {
                pen->SetWidth(Pick(9));
            } else {
                vector.SetPen(&content.CreatePen(2));
            }
        } else if (object.GetObjectType() == ObjectType::Text) {
            auto& text = static_cast<CRichText&>(object);
            // An empty text has no letter to pick, so the place is 0 and the next branch can only
            // insert.
            const std::uint32_t place = text.GetLength() ? Pick(text.GetLength()) : 0;
            if (Pick(2) || !text.GetLength()) {
                text.InsertText(place, u"new", nullptr);
            } else if (Pick(2)) {
                // Stays inside the text: with 9 letters and place 7, Pick(2) gives 0 or 1, so one
                // or two letters go.
                text.DeleteText(place, 1 + Pick(text.GetLength() - place));
            } else {
                // Changes a copy of the style, since other runs may use the same one.
                ITextStyle& style = text.GetLastStyle().Clone();
                style.SetFontSize(5 + Pick(20));
                text.SetStyle(place, 1, style);
            }
        } else if (object.GetObjectType() == ObjectType::Raster) {
            static_cast<CRichRaster&>(object).SetBitmap(Tools::MakePicture(3, 4));
        } else if (object.GetObjectType() == ObjectType::Group) {
            if (CBaseShape* shape = static_cast<CRichGroup&>(object).GetShapeObject()) {
                // Two calls, which may record two steps for a single edit; CheckUndo allows for
                // that.
                shape->MoveHandle(1 + Pick(5), {}, {double(Pick(200)), double(Pick(200))});
                shape->GetInterface().SetAngle(Pick(360));
            }
        }
    }

    void Rearrange(CRichCollection& list, CBaseObject& object)
    {
        // After this the count is at least 1, so an index can be picked.
        if (list.IsLocked() || !list.GetCount()) return;
        const std::uint32_t index = Pick(list.GetCount());
        switch (Pick(6)) {
        case 0: list.Remove(index); break;
        case 1:
            if (const std::uint32_t to = Pick(list.GetCount()); to != index) list.Move(index, to);
            break;
        case 2: {
            CBaseObject& group = list.At(index);
            // Only plain groups are taken apart; a shape keeps its parts together.
            if (group.GetObjectType() == ObjectType::Group && !static_cast<CRichGroup&>(group).IsShape())
                list.Ungroup(index);
            break;
        }
        case 3:
            if (Pick(10) == 0) list.GetRootContent().Clear();
            break;
        default:
            // Copies stay within one content. Taking an object into another could put a composite
            // into what it shows, which InsertCopy refuses by throwing.
            if (size_ < 400 && &object.GetRootContent() == &list.GetRootContent())
                list.InsertCopy(index, object.GetInterface()), ++size_;
        }
    }

    CRichContent& root_;
    std::mt19937 random_;
    int size_ = 0;
};

/// `write` brings each state to where the content comes from.
void CheckUndo(
    CRichContent& content, std::uint32_t seed, const std::function<void()>& write = [] {})
{
    SCOPED_TRACE(seed);
    Tools::CSteps steps;
    content.SetUndoStack(&steps);
    CEditor editor(content, seed);
    // The text at index n belongs to the content after n steps, starting with the untouched one at
    // 0.
    std::vector<std::string> states{Describe(content)};
    for (int edit = 0; edit < 300; ++edit) {
        const std::uint32_t before = steps.GetUndoCount();
        editor.Edit();
        write();
        // Some edits are several calls.
        for (std::uint32_t step = before + 1; step < steps.GetUndoCount(); ++step) states.emplace_back();
        if (steps.GetUndoCount() > before) states.push_back(Describe(content));
        ASSERT_EQ(states.size(), steps.GetUndoCount() + 1);
        // An edit that changed something without a step leaves the older text at the back, and it
        // differs here.
        ASSERT_EQ(states.back(), Describe(content)) << "unrecorded";
    }
    // An assertion leaves only this lambda, so the loops below need ASSERT_NO_FATAL_FAILURE to
    // stop at the first wrong state.
    const auto check = [&] {
        const std::string& state = states[steps.GetUndoCount()];
        write();
        if (!state.empty()) {
            ASSERT_EQ(state, Describe(content)) << steps.GetUndoCount();
        }
    };
    while (steps.Undo()) ASSERT_NO_FATAL_FAILURE(check());
    while (steps.Redo()) ASSERT_NO_FATAL_FAILURE(check());
    // The content outlives the local stack and must not keep a pointer to it.
    content.SetUndoStack(nullptr);
}

} // namespace

TEST(RichContentEditing, EveryStepGoesBackAndForth)
{
    for (std::uint32_t seed = 1; seed <= 10; ++seed) {
        CRCHolder holder;
        // The temporary pointer lives to the end of the statement and so holds the content through
        // the whole check.
        CheckUndo(*holder.CreateRichContent(500, 400, seed % 2 ? ContentOption::TagGroups : 0), seed);
    }
    // The same on a page of a file, and in what it shows. The page is written after each step.
    const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/Rotate 90/MediaBox[10 20 300 400]/Contents 4 0 R/Resources<</XObject<</F 5 0 "
         "R>>>>>>",
         Tools::MakeStreamObject(
             "", "1 0 0 rg 20 30 50 60 re f q 100 100 50 50 re W n /P<</MCID 1>>BDC 0 1 0 RG 0 0 m 200 200 l S EMC Q "
                 "q 2 0 0 2 30 40 cm /F Do Q"),
         Tools::MakeStreamObject("/Subtype/Form/BBox[0 0 90 90]/Resources<<>>", "0 0 50 50 re f 10 20 30 40 re S")}));
    const ISmartPtr<PDF::IPageEx> page = document->GetPages()->GetPage(0);
    const auto objects = QueryInterface<CRichContent>(page->CreateRichContent(0));
    // Opens the form's content up front. Edit passes over what is unopened, and content opened
    // halfway would alter the descriptions.
    ListContents(*objects, Unopened::Open);
    // The seeds share one page, so each series starts from what the previous one left after its
    // last redo.
    for (std::uint32_t seed = 20; seed < 23; ++seed)
        CheckUndo(*objects, seed, [&] { ASSERT_TRUE(page->GetContentStream()->IsValid()); });
}
