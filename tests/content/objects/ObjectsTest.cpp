/*
 * Checks how rich objects are placed, found, copied and protected, both in plain content and in
 * the content of a PDF form whose coordinates are turned, scaled and point up. Most tests build
 * objects through the shared tools and compare places after the world matrix, which makes the
 * expected numbers the same for both kinds. Others follow an object through composites with a
 * finder and its trunks, or copy between contents and then look at the copies. The last two cover
 * content whose loading breaks off and bitmaps that keep their encoded data.
 */
#include "codecs/images/ImageFiles.h"
#include "pdf/content/pages/Pages.h"

#include "content/ContentTools.h"

using namespace QV;
using namespace QV::Content;

namespace {

/// A form whose content is shown turned, as that of a turned page, and with its y axis pointing up.
struct TurnedForm {
    explicit TurnedForm(double angle = 90)
    {
        // The document exists by now, because member initializers run before this body. It is
        // declared first and so also outlives the form and the content made from it.
        form = PDF::CreateFormXObject(document->GetDOMService(), {10, 20, 300, 400});
        form->SetMatrix(qv_matrix::Rotation(angle) * qv_matrix::Scaling(2, 2));
        content = QueryInterface<CRichContent>(form->CreateRichContent(0));
        content->SetSaved(true);
        content->SetWriteBack(false);
    }
    ISmartPtr<PDF::CDoc> document = PDF::CDoc::Create();
    ISmartPtr<PDF::IXOFormEx> form;
    ISmartPtr<CRichContent> content;
};

qv_rect GetPlace(IRichObject& object)
{
    // The world matrix leads to upright page coordinates with y pointing down, even in a turned
    // form, so callers can compare plain numbers.
    return object.GetBounds(object.GetWorldMatrix());
}

// The composite takes the size of its content, 100 by 80, wherever the box lies in it. The box is
// there so that something is shown.
CRichComposite& AddComposite(IRichCollection& objects, const qv_rect& inner_box)
{
    auto& composite = Tools::Add<CRichComposite>(objects);
    const ISmartPtr<IRichContent> inner = objects.GetContent().CreateSubContent(100, 80);
    Tools::AddBox(inner->GetObjects(), inner_box);
    composite.SetRichContent(*inner);
    return composite;
}

std::vector<IRichObject*> FindAll(IObjectFinder& finder)
{
    // Runs the search to its end. The pointers own nothing and hold only while the objects stay in
    // their content.
    std::vector<IRichObject*> found;
    while (const auto trunk = finder.FindNext()) found.push_back(trunk->GetObject());
    return found;
}

} // namespace

TEST(RichObjects, NewOnesStandUprightInTheCornerOfAnyPage)
{
    CRCHolder holder;
    const TurnedForm turned;
    for (const auto& content : {holder.CreateRichContent(300, 400, 0), turned.content}) {
        SCOPED_TRACE(content->IsYUp());
        auto& group = Tools::Add<CRichGroup>(content->GetObjects());
        // Where a group puts its children plays no part on PDF pages.
        if (content->IsYUp()) group.SetMatrix(qv_matrix::Scaling(3, 0.5) * qv_matrix::Translation(40, 2));
        auto& picture = Tools::Add<CRichRaster>(group.GetChildren());
        picture.SetBitmap(Tools::MakePicture(10, 20));
        EXPECT_TRUE(GetPlace(picture).IsEqual({0, 0, 10, 20}, 1e-3));
        // With y pointing up, the first row of a picture 20 high lies at 20 in the picture's own
        // coordinates. Either way it has to land at 0, the top of the page.
        const qv_point first_row(0, content->IsYUp() ? 20 : 0);
        EXPECT_NEAR(first_row.Transformed(picture.GetWorldMatrix()).y, 0, 1e-3);
        EXPECT_TRUE(GetPlace(Tools::AddBox(group.GetChildren(), {5, 6, 7, 8})).IsEqual({5, 6, 7, 8}, 1e-3));
        EXPECT_TRUE(GetPlace(AddComposite(group.GetChildren(), {1, 2, 3, 4})).IsEqual({0, 0, 100, 80}, 1e-3));
        IRichGroup& shape = group.GetChildren().CreateShape(0, 22);
        // A new shape starts with a size of 100 by 50 in the corner.
        EXPECT_TRUE(GetPlace(shape).IsEqual({0, 0, 100, 50}, 1e-3));
    }
}

TEST(RichObjects, AreMovedOnTheirPageWhateverHoldsThem)
{
    const TurnedForm turned;
    CRichComposite& composite = AddComposite(turned.content->GetObjects(), {10, 20, 30, 40});
    // Turns and scales unevenly, so that a move applied in the wrong coordinates could not pass by
    // chance.
    composite.Transform(qv_matrix::Rotation(30) * qv_matrix::Scaling(2, 3));
    const ISmartPtr<IRichContent> inner = composite.GetRichContent();
    IRichObject& box = inner->GetObjects().GetItem(0);
    const auto finder = turned.content->CreateObjectFinder();
    finder->FindObject(box, 0);
    // A trunk is the path from the page through the composites to the object. Here it has one
    // composite, so index 0 from the start and -1 from the end name the same.
    const auto trunk = finder->FindNext();
    ASSERT_TRUE(trunk);
    EXPECT_EQ(trunk->GetComposite(0), &composite);
    EXPECT_EQ(trunk->GetComposite(-1), &composite);
    EXPECT_EQ(trunk->GetParent(), &composite);
    const auto outer = composite.CreateTrunk();
    // The path to the box runs through the composite, but not the other way round.
    EXPECT_TRUE(outer->Contains(*trunk));
    EXPECT_FALSE(trunk->Contains(*outer));
    const qv_rect before = box.GetBounds(trunk->GetMatrix());
    // The matrix on the left applies first: from the box to its content, then through the
    // composite to the page.
    EXPECT_TRUE(before.IsEqual(box.GetBounds(box.GetWorldMatrix() * composite.GetContentWorldMatrix()), 1e-6));
    // The move is meant in page coordinates. It has to be carried back through the composite's
    // turn and scaling, so that the box shifts by exactly 10 and -5 on the page.
    trunk->Transform(qv_matrix::Translation(10, -5));
    qv_rect moved = before;
    moved.x += 10, moved.y -= 5;
    EXPECT_TRUE(box.GetBounds(trunk->GetMatrix()).IsEqual(moved, 1e-3));

    // The trunk doesn't keep the object in place: once that is removed, asking for it gives null
    // and asking for the matrix throws.
    inner->GetObjects().Remove(0);
    EXPECT_FALSE(trunk->GetObject());
    EXPECT_THROW(trunk->GetMatrix(), CException);
}

TEST(RichObjects, AreFoundByPointRectangleAndTag)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(300, 400, 0);
    IRichCollection& objects = content->GetObjects();
    IRichObject& low = Tools::AddBox(objects, {0, 0, 50, 50});
    auto& group = Tools::Add<CRichGroup>(objects);
    // On the page the upper box now spans 30 to 80 both ways and overlaps the lower one, which
    // spans 0 to 50. The small box starts at x 130, which leaves a gap inside the group.
    group.SetMatrix(qv_matrix::Translation(30, 30));
    IRichObject& high = Tools::AddBox(group.GetChildren(), {0, 0, 50, 50});
    Tools::AddBox(group.GetChildren(), {100, 0, 5, 5});
    auto& line = Tools::Add<CRichVector>(objects);
    line.SetPath(content->CreatePath());
    line.GetPath()->AddLine({0, 200}, {100, 300});
    CRichComposite& composite = AddComposite(objects, {10, 10, 20, 20});
    // Covers 200 to 300 by 300 to 380, with the inner box at 210 to 230 by 310 to 330.
    composite.SetMatrix(qv_matrix::Translation(200, 300));
    IRichObject& inner = composite.GetRichContent()->GetObjects().GetItem(0);
    for (IRichObject* tagged : {&high, &inner}) {
        // Both get number 7, one on the page and one in the form, to tell the two counts apart
        // below.
        tagged->SetMarkInfo(u"P")->CreateProperties(false);
        tagged->GetMarkInfo()->SetMCID(7);
    }

    const auto finder = content->CreateObjectFinder();
    // A finder without a search refuses to go on instead of reporting that nothing was found.
    EXPECT_THROW(finder->FindNext(), CException);
    const auto at = [&](double x, double y, std::uint32_t options = 0) {
        finder->FindAtPoint({x, y}, options);
        return FindAll(*finder);
    };
    using Found = std::vector<IRichObject*>;
    EXPECT_EQ(at(40, 40), Found({&low, &high}));
    EXPECT_EQ(at(40, 40, FindOption::TopmostFirst), Found({&high, &low}));
    EXPECT_EQ(at(40, 40, FindOption::WholeGroups), Found({&low, &group}));
    // Lies in the gap between the group's boxes: no child is there, but the group's bounds include
    // it.
    EXPECT_EQ(at(100, 50), Found());
    EXPECT_EQ(at(100, 50, FindOption::GroupsToo), Found({&group}));
    EXPECT_EQ(at(215, 315), Found({&inner}));
    // Inside the composite but beside its box, so just the composite itself can be found, and only
    // when asked for.
    EXPECT_EQ(at(205, 305, FindOption::CompositesToo), Found({&composite}));
    EXPECT_EQ(at(215, 315, FindOption::WholeComposites), Found({&composite}));
    // Without the option the bounds decide, and (10, 290) is within 0 to 100 by 200 to 300. The
    // line itself passes x 10 at y 210, far away, so Lines finds nothing there.
    EXPECT_EQ(at(10, 290), Found({&line}));
    EXPECT_EQ(at(10, 290, FindOption::Lines), Found());
    // The line passes (50, 250). The point 4 below is about 2.8 away from it, which is still close
    // enough.
    EXPECT_EQ(at(50, 254, FindOption::Lines), Found({&line}));

    // Reaches from -5 to 55: the lower box fits in, the upper one, up to 80, is merely touched and
    // drops out with Inside.
    finder->FindInRect({-5, -5, 60, 60}, 0);
    EXPECT_EQ(FindAll(*finder), Found({&low, &high}));
    finder->FindInRect({-5, -5, 60, 60}, FindOption::Inside);
    EXPECT_EQ(FindAll(*finder), Found({&low}));
    // Forms count their tags anew.
    finder->FindByMCID(7, 0);
    EXPECT_EQ(FindAll(*finder), Found({&high}));
    low.SetFlags(ObjectFlag::Hidden);
    EXPECT_EQ(at(40, 40), Found({&high}));

    // Whoever shares an outline moves with it.
    static_cast<CRichVector&>(low).GetPath()->Transform(qv_matrix::Translation(0, 100));
    EXPECT_EQ(at(10, 120, FindOption::HiddenToo), Found({&low}));
}

TEST(RichObjects, NeverLeadBackToThemselves)
{
    const auto check = [](CRichContent& content) {
        IRichCollection& objects = content.GetObjects();
        CRichComposite& outer = AddComposite(objects, {1, 2, 3, 4});
        const ISmartPtr<IRichContent> inner = outer.GetRichContent();
        auto& deeper = Tools::Add<CRichComposite>(inner->GetObjects());
        // The first attempt would make the content show itself directly, the second through the
        // outer composite that already shows it.
        EXPECT_THROW(deeper.SetRichContent(*inner), CException);
        EXPECT_THROW(deeper.SetRichContent(content), CException);
        IBrush& pattern = inner->CreateBrush(BrushKind::Pattern);
        // A pattern shows its content as a composite does, so it can close the same loop.
        EXPECT_THROW(static_cast<IPatternBrush&>(pattern).SetContent(content), CException);
        IRichObject &a = Tools::AddBox(objects, {0, 0, 1, 1}), &b = Tools::AddBox(objects, {0, 0, 1, 1});
        a.SetMask(&b);
        // Masks form chains as well: a already leads to b, so b must not lead to a.
        EXPECT_THROW(b.SetMask(&a), CException);
        EXPECT_THROW(a.SetMask(&a), CException);

        IRichCollection& inside = inner->GetObjects();
        const std::uint32_t count = inside.GetCount();
        // True if copying the object into the inner content fails with InvalidUse, and not with
        // some other error.
        const auto refuses = [&](IRichObject& object) {
            return Tools::CodeOf([&] { inside.InsertCopy(0, object); }) == Error::InvalidUse;
        };
        // A copy of the outer composite would still show the inner content, now from within it.
        // The cases below hide the same loop in a clipboard entry, a whole list, a group, a
        // pattern fill and a mask.
        EXPECT_TRUE(refuses(outer));
        EXPECT_TRUE(refuses(content.GetClipboard().Add(0, outer)));
        EXPECT_EQ(Tools::CodeOf([&] { inside.InsertCopies(0, objects); }), Error::InvalidUse);
        auto& group = Tools::Add<CRichGroup>(objects);
        group.GetChildren().InsertCopy(0, outer);
        EXPECT_TRUE(refuses(group));
        auto& tiles = static_cast<IPatternBrush&>(content.CreateBrush(BrushKind::Pattern));
        tiles.SetContent(*inner);
        static_cast<CRichVector&>(b).SetFillBrush(&tiles);
        EXPECT_TRUE(refuses(b));
        // Replaces the mask b from above, so that a now leads to the inner content.
        a.SetMask(&outer);
        EXPECT_TRUE(refuses(a));
        // A refused copy leaves nothing behind, not even a part of what was to be inserted.
        EXPECT_EQ(inside.GetCount(), count);
        // Beside each other, and in what shows neither.
        inside.InsertCopy(0, AddComposite(objects, {1, 2, 3, 4}));
    };
    CRCHolder holder;
    check(*holder.CreateRichContent(300, 400, 0));
    check(*TurnedForm().content);
}

TEST(RichObjects, KeepTheirLookInADocumentWhenTheirSourceHasGone)
{
    // Not turned, but still scaled by 2 and with y pointing up, so the copies need other matrices
    // than their sources to look the same.
    const TurnedForm turned(0);
    const qv_rect boxes[] = {{20, 30, 40, 50}, {3, 4, 10, 20}, {0, 0, 100, 80}};
    qv_quad_list letters;
    {
        // Ends with the block below, together with the source. The copies must not depend on
        // anything that goes with them.
        CRCHolder holder;
        const auto source = holder.CreateRichContent(300, 400, 0);
        IRichCollection& objects = source->GetObjects();
        CRichVector& box = Tools::AddBox(objects, boxes[0]);
        box.SetBlendMode(u"Multiply");
        auto& pattern = static_cast<IPatternBrush&>(source->CreateBrush(BrushKind::Pattern));
        const ISmartPtr<IRichContent> cell = source->CreateSubContent(10, 10);
        Tools::AddBox(cell->GetObjects(), {0, 0, 5, 5});
        pattern.SetContent(*cell);
        box.SetFillBrush(&pattern);
        box.SetMarkInfo(u"Span")->CreateProperties(false);
        box.GetMarkInfo()->SetMCID(3);
        auto& picture = Tools::Add<CRichRaster>(objects);
        picture.SetBitmap(Tools::MakePicture(10, 20));
        picture.SetMatrix(qv_matrix::Translation(3, 4));
        AddComposite(objects, {7, 8, 9, 10});
        // Goes to index 3, after the box, the picture and the composite, which makes the text
        // number 4 among the copies.
        objects.CreateShape(3, 21).GetShape()->SetOrigin({50, 60});
        auto& text = Tools::Add<CRichText>(objects);
        text.InsertText(0, u"HHH", nullptr);
        text.SetMatrix(qv_matrix::Translation(30, 90));
        // Kept outside the block, as the source text can't be asked any more when the copy is
        // compared.
        letters = text.CreateTransformedTextRegion(text.GetWorldMatrix())->GetQuads();
        turned.content->GetObjects().InsertCopies(0, objects);
    }
    IRichCollection& copies = turned.content->GetObjects();
    for (std::uint32_t index = 0; index < std::size(boxes); ++index)
        EXPECT_TRUE(GetPlace(copies.GetItem(index)).IsEqual(boxes[index], 1e-3))
            << index << ' ' << GetPlace(copies.GetItem(index)).x << ' ' << GetPlace(copies.GetItem(index)).y;
    auto& box = static_cast<CRichVector&>(copies.GetItem(0));
    EXPECT_EQ(box.GetBlendMode(), u"Multiply");
    // The structure has no place for a second object of one number.
    EXPECT_EQ(box.GetMarkInfo()->GetTag(), u"Span");
    EXPECT_EQ(box.GetMarkInfo()->GetMCID(), -1);
    // The pattern's content has come along with its one box.
    EXPECT_EQ(static_cast<IPatternBrush*>(box.GetFillBrush())->GetContent()->GetObjects().GetCount(), 1u);
    // The first row is on top in either kind of content.
    auto& picture = static_cast<CRichRaster&>(copies.GetItem(1));
    // In this content y points up, so the first row is at 20 in the picture and shows at 4, where
    // the picture starts on the page.
    EXPECT_NEAR(qv_point(0, 20).Transformed(picture.GetWorldMatrix()).y, 4, 1e-3);
    auto& composite = static_cast<CRichComposite&>(copies.GetItem(2));
    IRichObject& inner = composite.GetRichContent()->GetObjects().GetItem(0);
    EXPECT_TRUE(
        inner.GetBounds(inner.GetWorldMatrix() * composite.GetContentWorldMatrix()).IsEqual({7, 8, 9, 10}, 1e-3));
    EXPECT_EQ(static_cast<IRichGroup&>(copies.GetItem(3)).GetShape()->GetOrigin(), qv_point(50, 60));
    auto& text = static_cast<CRichText&>(copies.GetItem(4));
    const qv_quad_list copied = text.CreateTransformedTextRegion(text.GetWorldMatrix())->GetQuads();
    ASSERT_EQ(copied.size(), letters.size());
    for (std::size_t index = 0; index < letters.size(); ++index) {
        // Compares distances between corners, so a shift in any direction counts.
        EXPECT_LT((copied[index].p0 - letters[index].p0).GetLength(), 1e-3);
        EXPECT_LT((copied[index].p3 - letters[index].p3).GetLength(), 1e-3);
    }
}

TEST(RichObjects, RefuseWhatIsNoMatrixAndAskingChangesNothing)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(300, 400, 0);
    CRichVector& box = Tools::AddBox(content->GetObjects(), {0, 0, 9, 9});
    const double nothing = std::numeric_limits<double>::quiet_NaN();
    EXPECT_EQ(Tools::CodeOf([&] { box.SetMatrix({1, 0, 0, 1, nothing, 0}); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { box.GetFillBrush()->SetMatrix({nothing, 0, 0, 1, 0, 0}); }), Error::InvalidParam);
    // A refused matrix leaves the old one in place.
    EXPECT_EQ(box.GetMatrix(), qv_matrix());

    Tools::CSteps steps;
    content->SetUndoStack(&steps);
    content->SetSaved(true);
    // Creating the default style on demand is no edit: the content still counts as saved, and
    // there is no step to undo.
    content->CreateDefaultTextStyle();
    EXPECT_TRUE(content->IsSaved());
    EXPECT_FALSE(steps.Undo());
    // The stack was declared after the content and is destroyed first.
    content->SetUndoStack(nullptr);
}

TEST(RichObjects, GoThroughTheClipboardOfTheirDocument)
{
    const TurnedForm turned;
    turned.document->GetPages()->AddPage();
    const auto count_saved_objects = [&] {
        const StreamPtr file = CreateMemoryStream();
        turned.document->SaveToStream(file);
        const std::string bytes = Tools::ReadAll(*file);
        // Reads the number after the last "/Size ", six characters long, from the trailer. In a
        // PDF it is one above the highest object number, so it grows when a save brings new
        // objects.
        return std::atoi(bytes.c_str() + bytes.rfind("/Size ") + 6);
    };
    const int count = count_saved_objects();
    EXPECT_GT(count, 0);
    IRichObject& box = Tools::AddBox(turned.content->GetObjects(), {1, 2, 3, 4});
    IRichClipboard& clipboard = turned.content->GetClipboard();
    IRichObject& entry = clipboard.Add(0, box);
    EXPECT_NE(&entry, &box);
    const ISmartPtr<IRichContent> other = turned.content->CreateSubContent(10, 10);
    // The clipboard belongs to the document: content created beside the first one sees the very
    // same entry.
    EXPECT_EQ(&other->GetClipboard().GetItem(0), &entry);
    other->GetObjects().InsertCopy(0, entry);
    // The reference `entry` must not be used after this; the copy in the other content stands by
    // itself.
    clipboard.Clear();
    EXPECT_EQ(other->GetObjects().GetCount(), 1u);
    EXPECT_EQ(clipboard.GetCount(), 0u);
    // No file has it.
    EXPECT_EQ(count_saved_objects(), count);
}

TEST(RichObjects, AreWholeOrNotThere)
{
    /// Breaks off in the middle the first time.
    class CProvider final : public IRichContentProvider {
    public:
        std::uint32_t GetProviderKind() const override { return ProviderKind::RichPage; }
        qv_rect GetBounds() const override { return {}; }
        qv_matrix GetViewMatrix() const override { return {}; }
        qv_matrix GetMatrix() const override { return {}; }
        bool Resize(double, double, double, double) override { return false; }
        void ConvertContent(IRichContentEx& content) override
        {
            // One object is in the list already when the first attempt throws, which is the
            // half-finished state the test is after.
            static_cast<CRichContent&>(content).GetCollection().Append<CRichVector>();
            // Reads the flag and clears it at once, so a second call goes through.
            if (std::exchange(fails_, false)) ThrowError(Error::InvalidFormat);
        }
        void Detach() noexcept override {}
        bool IsCompatible(const IRichContentProvider&) const override { return false; }
        ISmartPtr<IRichContentEx> GetHolderItem(PDF::IXOFormEx&, std::uint32_t) override { return nullptr; }
        ISmartPtr<IRichContentEx> CreateContent(double, double, std::uint32_t) override { return nullptr; }
        ISmartPtr<IRichContentEx> GetClipboard() override { return nullptr; }
        PDF::IDOMService* GetDocumentService() const override { return nullptr; }

    private:
        bool fails_ = true;
    } provider;
    const auto content = MakeRef<CRichContent>(0, nullptr);
    // Nothing is converted yet; asking for the objects below sets it off. The provider is declared
    // first and so outlives the content.
    content->BindProvider(&provider, 72);
    EXPECT_THROW(content->GetObjects(), CException);
    EXPECT_FALSE(content->IsModified());
    EXPECT_FALSE(content->IsSaved());
    // The conversion starts again from nothing. If the object of the failed attempt had stayed,
    // there would be two.
    EXPECT_EQ(content->GetObjects().GetCount(), 1u);
    EXPECT_TRUE(content->IsSaved());
}

TEST(SharedBitmap, KeepsWhatIsEncodedAndItsSize)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(10, 10, 0);
    const auto encode = [](std::uint32_t width, Graphics::ImageContainer container) {
        const StreamPtr file = CreateMemoryStream();
        Tools::MakePicture(width, 40)->SaveToStream(file, container, 90);
        return file;
    };
    const ISmartPtr<ISharedBitmap> bitmap = content->CreateSharedBitmap();
    EXPECT_THROW(bitmap->SetEncodedStream(encode(50, Graphics::ImageContainer::PNG)), CException);
    bitmap->Load(encode(50, Graphics::ImageContainer::PNG));
    // A PNG is decoded and its data is not kept.
    EXPECT_FALSE(bitmap->GetEncodedStream());
    const std::uint64_t id = bitmap->GetId();
    bitmap->SetEncodedStream(encode(50, Graphics::ImageContainer::JPEG));
    EXPECT_TRUE(bitmap->GetEncodedStream());
    // New data means a new id, even though the size is the same, so whoever remembers the id
    // notices the change.
    EXPECT_NE(bitmap->GetId(), id);
    ASSERT_TRUE(bitmap->GetBitmap());
    EXPECT_EQ(bitmap->GetBitmap()->GetWidth(), 50u);
    // The encoded data must fit the picture that is there, 50 wide, and 51 is refused.
    EXPECT_THROW(bitmap->SetEncodedStream(encode(51, Graphics::ImageContainer::JPEG)), CException);
    // Nobody looks for the alpha of a picture that is stored like this.
    const Tools::CTempFolder folder;
    // Needs Python with Pillow at this path to make a JPEG 2000 picture with alpha.
    ASSERT_TRUE(
        folder.Run("/usr/bin/python3 -c 'from PIL import Image; Image.new(\"RGBA\", (50, 40)).save(\"a.jp2\")'"))
        << folder.output;
    bitmap->Load(Tools::MakeStream(folder.Read("a.jp2")));
    // Its data isn't kept either, since passing it on as it stands would lose the alpha.
    EXPECT_FALSE(bitmap->GetEncodedStream());
    // Data that is no picture doesn't throw here, and the picture from before stays.
    bitmap->Load(Tools::MakeStream("no picture"));
    EXPECT_EQ(bitmap->GetWidth(), 50u);
}
