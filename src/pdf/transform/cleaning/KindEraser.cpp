/*
 * Removes chosen kinds of content, such as text, fills, strokes or images, from a content stream
 * and the forms it draws. The cleaner runs through the operators, first notes what each one paints
 * and then asks the eraser whether to keep, replace or drop it. The eraser's state lasts over
 * nested forms, since whether something lies lowest or is the background depends on everything
 * drawn before. Unused fonts and objects are looked for last, when it is clear which operators are
 * left.
 */
#include "pdf/transform/cleaning/KindEraser.h"

#include "pdf/content/interpreter/ContentRewriter.h"
#include "pdf/content/interpreter/PathReceiver.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "system/drawing/Shapes.h"

namespace QV::PDF::Content {

namespace {

// The paint callbacks only note what an operator shows; Replace then reads and clears these notes
// to decide about that same operator.
class CContentCleaner final : public CPathReceiver<CContentRewriter> {
public:
    CContentCleaner(CKindEraser& eraser, const ISmartPtr<CContentStream>& content, IDictionary& owner,
                    IDictionary* resources, const qv_matrix& matrix)
        : CPathReceiver(content, owner, resources, matrix),
          eraser_(eraser)
    {}

    bool HasChangedForms() const { return has_changed_forms_; }
    /// Those that show text which stays.
    const std::unordered_set<const IObject*>& GetFonts() const { return fonts_; }

private:
    void PaintPath(const PathPaint& paint) override { paint_ = paint; }
    void PaintShading(IDictionary& shading) override { shading_ = &shading; }
    void DrawImage(IStreamObject& image) override { object_ = &image; }
    bool BeginForm(IStreamObject& form) override
    {
        // The matrix is kept for the nested cleaning. The form's content is handled from
        // TakesObject, so it is not run through here.
        object_ = &form;
        form_matrix_ = GetState().matrix;
        return false;
    }

    // Null drops the operator, the same one keeps it, and another takes its place.
    IOperator* Replace(IOperator& op) override
    {
        if (EndsPath(op.GetId())) return ReplacePaint(op);
        if (ShowsText(op.GetId())) return ReplaceText(op);
        switch (op.GetId()) {
        case OperatorId::ET: return EndText(op);
        case OperatorId::sh: return TakesShading() ? nullptr : &op;
        case OperatorId::BI: return eraser_.TakesImage(GetUnitSquare()) ? nullptr : &op;
        case OperatorId::Do: return TakesObject() ? nullptr : &op;
        default: return &op;
        }
    }

    // An image fills the unit square of user space, so the current matrix alone gives its place on
    // the page.
    qv_quad GetUnitSquare() const { return qv_quad({0, 0, 1, 1}, true).Transform(GetState().matrix); }

    IOperator* ReplacePaint(IOperator& op)
    {
        // The path is taken and reset before any return, so the next one starts empty even if this
        // one paints nothing.
        const Drawing::GeometryPtr shape = path_.Finish();
        path_ = {};
        const PathPaint paint = std::exchange(paint_, {});
        // Such a path may still serve for clipping, so its operator stays.
        if (!paint.fill && !paint.stroke) return &op;
        qv_rect box;
        const bool is_rectangle = shape->IsRectangle(GetState().matrix, box);
        // The eraser is asked only about what the operator really paints, because each question is
        // also noted as a path drawn. The box has a meaning only if the path is a rectangle.
        const bool fills = paint.fill && !eraser_.TakesFill(qv_quad(box, true), is_rectangle);
        const bool strokes = paint.stroke && !eraser_.TakesStroke();
        if (fills == paint.fill.has_value() && strokes == paint.stroke) return &op;
        if (strokes) {
            // When an operator that closes, fills and strokes loses its fill, the closing stroke
            // replaces it, or the last edge would be missing.
            const bool closes = op.GetId() == OperatorId::b || op.GetId() == OperatorId::b_a;
            return closes ? static_cast<IOperator*>(GetHeap().New<Operator_s>()) : GetHeap().New<Operator_S>();
        }
        if (!fills) return nullptr;
        // A fill closes open subpaths by itself, so no closing variant is needed; the fill rule,
        // however, must be kept.
        return paint.fill == Drawing::FillRule::EvenOdd ? static_cast<IOperator*>(GetHeap().New<Operator_f_a>())
                                                        : GetHeap().New<Operator_f>();
    }

    /// One without a box covers everything.
    bool TakesShading()
    {
        IDictionary* shading = std::exchange(shading_, nullptr);
        if (!shading) return false;
        const qv_rect box = ArrayToRect(shading->GetArray("BBox"));
        constexpr qv_rect everything(-1e6, -1e6, 2e6, 2e6);
        return eraser_.TakesFill(
            box.IsEmpty() ? qv_quad(everything, true) : qv_quad(box, true).Transform(GetState().matrix), true);
    }

    bool TakesObject()
    {
        IStreamObject* object = std::exchange(object_, nullptr);
        if (!object) return false;
        // Images have a width and forms do not, which tells the two apart.
        if (object->GetNumeric("Width")) return eraser_.TakesImage(GetUnitSquare());
        // The operator that draws the form stays even if the form becomes empty. The change is
        // noted apart because this stream itself is not altered by it.
        has_changed_forms_ |= eraser_.RemoveFromForm(*object, GetResources(), form_matrix_);
        return false;
    }

    IOperator* ReplaceText(IOperator& op)
    {
        const bool is_removed = TakesText();
        // Text that adds to the clipping path is reported whether it stays or goes.
        if (GetText().IsClip()) NoteClip(is_removed);
        return is_removed ? Remove(op) : &op;
    }
    bool TakesText()
    {
        // Rendering mode 3 neither fills nor strokes the glyphs.
        constexpr std::int32_t invisible = 3;
        const TextState& text = GetState().text;
        if (eraser_.TakesText(text.mode == invisible)) return true;
        // Reached only for text that stays, so a font used just by removed text counts as unused
        // later.
        if (const IDocObject* font = QueryInterface<IDocObject>(text.font.Get())) fonts_.insert(&font->GetObject());
        return false;
    }

    CKindEraser& eraser_;
    PathPaint paint_;
    // What the last operator showed.
    IDictionary* shading_ = nullptr;
    IStreamObject* object_ = nullptr;
    qv_matrix form_matrix_;
    bool has_changed_forms_ = false;
    std::unordered_set<const IObject*> fonts_;
};

/// The names of a category that nothing uses.
template<class IsUsed>
std::set<std::string, std::less<>> RemoveUnused(IDictionary& owner, Resource category, std::string_view key,
                                                const IsUsed& is_used)
{
    std::set<std::string, std::less<>> unused;
    IDictionary* own = owner.GetDictionary("Resources");
    // Resources that belong to someone else are left alone, as their owner may use what this
    // content does not.
    IDictionary* entries = own && !AreResourcesBorrowed(*own) ? own->GetDictionary(key) : nullptr;
    if (!entries) return unused;
    // Names are copied before anything is removed, since removal changes the dictionary being
    // read.
    for (const auto& entry : entries->GetEntries())
        if (!is_used(entry.key, ResolveObject(entry.value))) unused.emplace(entry.key);
    CContentResources resources(owner);
    for (const std::string& name : unused) resources.RemoveResource(category, name);
    return unused;
}

bool RemoveUnusedFonts(CContentStream& content, IDictionary& owner, const std::unordered_set<const IObject*>& fonts)
{
    const auto unused = RemoveUnused(owner, Resource::Font, "Font",
                                     [&](std::string_view, const IObject* font) { return fonts.contains(font); });
    // Operators that select a removed font must go too, or they would name a resource that is no
    // longer there. Fonts are compared as objects, so two names for one used font both stay.
    std::erase_if(content.GetOperators(), [&](const IOperator* op) {
        return op->GetId() == OperatorId::Tf && unused.contains(static_cast<const Operator_Tf*>(op)->font);
    });
    return !unused.empty();
}

bool RemoveUnusedObjects(const CContentStream& content, IDictionary& owner)
{
    std::set<std::string_view> used;
    // Counts the operators that are left after cleaning, so an image whose drawing was removed
    // loses its resource entry as well.
    for (const IOperator* op : content.GetOperators())
        if (op->GetId() == OperatorId::Do) used.insert(static_cast<const Operator_Do*>(op)->name);
    return !RemoveUnused(owner, Resource::XObject, "XObject", [&](std::string_view name, const IObject*) {
                return used.contains(name);
            }).empty();
}

// Covers operators that open, close, place or set up text besides those that show it.
bool IsTextState(const IOperator* op)
{
    switch (op->GetId()) {
    case OperatorId::BT:
    case OperatorId::ET:
    case OperatorId::Tc:
    case OperatorId::Tw:
    case OperatorId::Tz:
    case OperatorId::TL:
    case OperatorId::Tf:
    case OperatorId::Tr:
    case OperatorId::Ts:
    case OperatorId::Td:
    case OperatorId::TD:
    case OperatorId::Tm:
    case OperatorId::T_a: return true;
    default: return ShowsText(op->GetId());
    }
}

bool RemoveAll(CContentStream& content, IDictionary& owner)
{
    if (content.GetOperators().empty()) return false;
    content.GetOperators().clear();
    // Clearing the list directly does not mark the stream, so this has to be done here.
    content.SetModified(true);
    // Others may share the old ones.
    if (owner.GetDictionary("Resources")) owner.Set("Resources", owner.GetFactory().MakeDictionary());
    return true;
}

/// Of kinds that say the same, the wider one counts.
std::uint32_t Simplify(std::uint32_t kinds)
{
    using namespace ContentKind;
    // For example, Fills with LowestFills and Background leaves Fills alone, and LowestImages with
    // BackgroundImage leaves LowestImages.
    if (kinds & Fills) kinds &= ~(Background | LowestFills);
    if (kinds & Images) kinds &= ~(BackgroundImage | LowestImages);
    if (kinds & LowestFills) kinds &= ~Background;
    if (kinds & LowestImages) kinds &= ~BackgroundImage;
    return kinds;
}

} // namespace

CKindEraser::CKindEraser(std::uint32_t kinds, const qv_rect& page_box) : kinds_(Simplify(kinds)), page_box_(page_box) {}

bool CKindEraser::RemoveContent(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources,
                                const qv_matrix& matrix)
{
    // All bits of Everything must be set; then nothing needs to be interpreted.
    if ((kinds_ & ContentKind::Everything) == ContentKind::Everything) return RemoveAll(*content, owner);
    CContentCleaner eraser(*this, content, owner, resources, matrix);
    // Has to run before the steps below, which depend on the fonts it gathers and the operators it
    // leaves.
    bool has_changed = eraser.Run();
    // Where no text is left, nobody needs its places.
    if (HasKind(ContentKind::Text)) has_changed |= std::erase_if(content->GetOperators(), IsTextState) != 0;
    if (HasKind(ContentKind::UnusedFonts)) has_changed |= RemoveUnusedFonts(*content, owner, eraser.GetFonts());
    if (HasKind(ContentKind::UnusedObjects)) has_changed |= RemoveUnusedObjects(*content, owner);
    if (has_changed) content->SetModified(true);
    // The stream is marked only for changes of its own, while the result also tells of changes in
    // forms it draws.
    return has_changed || eraser.HasChangedForms();
}

bool CKindEraser::RemoveFromForm(IStreamObject& stream, IDictionary* resources, const qv_matrix& matrix)
{
    // A form is cleaned once, with the matrix of its first use. This also ends the recursion when
    // a form draws itself, directly or through others.
    if (!forms_.insert(&stream).second) return false;
    return RewriteForm(stream, resources, [&](const ISmartPtr<CContentStream>& content, IDictionary* own) {
        return RemoveContent(content, stream, own, matrix);
    });
}

bool CKindEraser::CoversPage(const qv_quad& shape) const
{
    constexpr double most = 0.8;
    Drawing::GeometryBuilder builder;
    builder.MoveTo(shape.p0.x, shape.p0.y);
    // The corners are stored row by row, so the third and fourth are swapped to go around the
    // outline rather than across it.
    for (const qv_point& corner : {shape.p1, shape.p3, shape.p2}) builder.LineTo(corner.x, corner.y);
    builder.Close();
    const Drawing::GeometryPtr common = Drawing::Combine(
        *builder.Finish(), *Drawing::Geometry::CreateRectangle(page_box_), Drawing::CombineMode::Intersection);
    // What lies outside the page does not count. On a page of 600 by 800, a shape must cover more
    // than 384000 of 480000, so one of 600 by 640 just fails.
    return Drawing::GetArea(*common) > most * page_box_.GetArea();
}

bool CKindEraser::TakesFill(const qv_quad& shape, bool is_rectangle)
{
    // Noted before any decision, so a fill that is removed still counts as drawn when a later
    // image is tested for being lowest.
    has_paths_ = true;
    if (HasKind(ContentKind::Fills)) return true;
    if (!is_rectangle) return false;
    // Lowest means that no text and no image came before, in this content or in forms already gone
    // through.
    if (HasKind(ContentKind::LowestFills)) return !has_text_ && !has_images_;
    if (!HasKind(ContentKind::Background) || !CoversPage(shape)) return false;
    // Only the first rectangle that covers the page is the background; later ones stay.
    kinds_ &= ~ContentKind::Background;
    return true;
}

bool CKindEraser::TakesStroke()
{
    has_paths_ = true;
    return HasKind(ContentKind::Strokes);
}

bool CKindEraser::TakesImage(const qv_quad& shape)
{
    // The counterpart of fills: an image is lowest as long as no text and no path came before, and
    // one image at most is taken as the background.
    has_images_ = true;
    if (HasKind(ContentKind::Images)) return true;
    if (HasKind(ContentKind::LowestImages)) return !has_text_ && !has_paths_;
    if (!HasKind(ContentKind::BackgroundImage) || !CoversPage(shape)) return false;
    kinds_ &= ~ContentKind::BackgroundImage;
    return true;
}

bool CKindEraser::TakesText(bool is_invisible)
{
    // Invisible text counts as well, so fills and images after it are not lowest any more.
    has_text_ = true;
    return HasKind(ContentKind::Text) || (is_invisible && HasKind(ContentKind::InvisibleText));
}

} // namespace QV::PDF::Content
