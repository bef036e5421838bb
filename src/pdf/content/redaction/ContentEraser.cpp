/*
 * Rewrites one content stream so that what lies in the eraser's area is no longer drawn. The
 * walker reports glyphs, path segments, marks and objects through the overridden callbacks, which
 * store them in members. `Replace` then takes what the current operator left there, compares it
 * with the area in the space of the page, and keeps the operator, swaps it or drops it. Findings
 * about shared objects, such as pictures, pattern cells and marks, go to `CAreaEraser`. What is
 * stored has to be emptied with each operator that uses it, or the next one would be judged by it.
 */
#include "pdf/content/redaction/ContentEraser.h"

#include "pdf/content/images/ImageRaster.h"
#include "pdf/content/interpreter/ContentRewriter.h"
#include "pdf/content/interpreter/GlyphOutlines.h"
#include "pdf/content/interpreter/PathReceiver.h"
#include "pdf/content/redaction/RectangleRest.h"
#include "pdf/content/xoforms/ContentCache.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/core/reading/StreamReader.h"
#include "system/drawing/Shapes.h"

namespace QV::PDF::Content {

namespace {

/// Of lines that take the place of curves, in points.
constexpr double Tolerance = 0.01;

class CContentEraser final : public CPathReceiver<CContentRewriter> {
public:
    // `matrix` is used twice: as the start of the walker's current matrix, which operators change,
    // and as `base_`, which stays as it is for patterns.
    CContentEraser(CAreaEraser& eraser, IDictionary& owner, const ISmartPtr<CContentStream>& content,
                   IDictionary* resources, const qv_matrix& matrix)
        : CPathReceiver(content, owner, resources, matrix),
          eraser_(eraser),
          base_(matrix)
    {}

    ISmartPtr<CContentStream> Run()
    {
        // The check has to follow the walk, as reading shows whether the content breaks off. The
        // throw also discards what was rewritten so far.
        const ISmartPtr<CContentStream> rest = Rewrite();
        // Text behind that point was not looked at.
        if (GetWalker().IsCutOff()) ThrowError(Error::InvalidFormat);
        return rest;
    }

private:
    // Returns the same operator to keep it, another to put in its place, or null when nothing is
    // to follow or the rest was already written to `GetOutput()`. It counts on the callbacks for
    // this operator having run before.
    IOperator* Replace(IOperator& op) override
    {
        const CContentWalker::CInside inside(GetWalker());
        const OperatorId id = op.GetId();
        if (ShowsText(id)) return CutText(op);
        if (EndsPath(id)) return CutPath(op);
        switch (id) {
        case OperatorId::BDC:
            // `BeginMarkedContent` has already pushed the mark, but gets no dictionary written
            // inline, so that is added here from the operator itself.
            if (!marks_.empty()) marks_.back().inline_properties = static_cast<Operator_BDC&>(op).properties;
            return &op;
        case OperatorId::gs: ExamineMask(); return &op;
        case OperatorId::ET: return EndText(op);
        case OperatorId::Do: return EraseObject(op);
        case OperatorId::BI: return CutInlineImage(static_cast<Operator_BI&>(op));
        default: return &op;
        }
    }

    /// To the page.
    const qv_matrix& GetMatrix() const { return GetState().matrix; }
    // Null for plain colours, and for shadings, which are dictionaries and not streams.
    IStreamObject* GetFillPattern() const { return As<IStreamObject>(GetState().fill_color.pattern); }
    IStreamObject* GetStrokePattern() const { return As<IStreamObject>(GetState().stroke_color.pattern); }
    void NoteRemoval()
    {
        // Has to be called while marks and colours are still those of the removed operator, since
        // both are read from the current state.
        NoteMarks();
        for (IStreamObject* cell : {GetFillPattern(), GetStrokePattern()})
            if (cell) eraser_.AddHidden(*cell, GetResources());
    }
    // The quad has to be in the space of the page already.
    bool IsTouched(const qv_quad& quad) const { return eraser_.GetRegion().IntersectsQuad(quad); }

    // Marks

    struct Mark {
        COperandDict* inline_properties = nullptr;
        IDictionary* properties = nullptr;
    };
    void BeginMarkedContent(std::string_view, IDictionary* properties) override
    {
        // Pushed even without properties: each end pops one entry, so a skipped one would close
        // the wrong mark.
        marks_.push_back({nullptr, properties});
    }
    void EndMarkedContent() override
    {
        // Damaged content may end more marks than it began, and popping an empty vector is
        // undefined.
        if (!marks_.empty()) marks_.pop_back();
    }
    void NoteMarks()
    {
        // All open marks are told, not just the innermost: a text on an outer one stands for what
        // is nested in it, too.
        for (const Mark& mark : marks_) eraser_.AddMark(GetOwner(), mark.inline_properties, mark.properties);
    }

    /// Letters in a mask are as readable as others. It lies where it was set, whatever is painted through it later.
    void ExamineMask()
    {
        const GraphicsState& state = GetState();
        // Null when no mask is set, or when its dictionary has no group to examine.
        IStreamObject* group = state.soft_mask ? state.soft_mask->GetStream("G") : nullptr;
        if (group)
            eraser_.ExamineForm(*group, GetResources(),
                                ArrayToMatrix(group->GetArray("Matrix")) * state.soft_mask_matrix);
    }

    // Text

    void ShowGlyph(const ShownGlyph& glyph) override { glyphs_.push_back(glyph); }

    // Decides letter by letter, and rewrites the text if at least one goes. Removed letters become
    // gaps of the same width, so that the others stay where they were.
    IOperator* CutText(IOperator& op)
    {
        // Taken out at once, so that every way out of here leaves the list empty for the next
        // operator.
        const std::vector<ShownGlyph> glyphs = std::exchange(glyphs_, {});
        // Other programs may well know a font that is unknown here.
        if (const std::size_t letters = glyphs.empty() ? CountBytes(op) : 0; letters && IsTouched(GuessLine(letters))) {
            // There are bytes but no glyphs, so no single letter can be located. The operator goes
            // as a whole if its guessed line meets the area.
            NoteRemoval();
            return Remove(op);
        }
        const bool is_hit = std::any_of(glyphs.begin(), glyphs.end(), [this](const auto& g) { return IsHit(g); });
        if (GetText().IsClip()) NoteClip(is_hit);
        if (!is_hit) return &op;
        NoteRemoval();
        // Some operators go to the next line before they show text. What replaces them here shows
        // text alone, so that move has to be written first.
        AddLineMove(op);
        CTextItems items;
        auto glyph = glyphs.begin();
        const COperandArray* array = GetItems(op);
        // Without an array the operator has one string, which is treated as item 0.
        const std::uint32_t count = array ? array->size() : 1;
        for (std::uint32_t item = 0; item < count; ++item) {
            // Moves that were there before are kept, or the letters after them would shift.
            if (array && (*array)[item].IsNumber()) items.AddMove((*array)[item].GetNumber());
            const std::string_view text = array ? (*array)[item].GetString() : GetBytes(op);
            // Glyphs come in the order of the items, so one iterator serves for all of them and
            // goes on where the item before stopped.
            for (; glyph != glyphs.end() && glyph->origin.item == item; ++glyph) {
                // `begin` and `end` count bytes within the string of this item; a code may take
                // more than one.
                const std::string_view bytes =
                    text.substr(glyph->origin.begin, glyph->origin.end - glyph->origin.begin);
                if (IsHit(*glyph)) {
                    HideGlyphContent(*glyph);
                    items.AddMove(GetGap(*glyph, bytes));
                } else {
                    items.AddBytes(bytes);
                    NoteClip(false);
                }
            }
        }
        GetOutput().AddText(items.Get());
        return nullptr;
    }
    /// Glyphs may be whole words, in letters of another font.
    void HideGlyphContent(const ShownGlyph& glyph)
    {
        // Fonts whose glyphs aren't drawn by content of their own have no procedure, and nothing
        // to hide.
        IStreamObject* procedure = GetGlyphProcedure(glyph.font, glyph.code);
        if (!procedure) return;
        const std::vector<IOperator*>& operators = GetSharedContent(*procedure, GetResources())->GetOperators();
        const auto is_showing = [](const IOperator* op) {
            return ShowsText(op->GetId()) || op->GetId() == OperatorId::Do;
        };
        // A glyph that shows neither text nor objects isn't noted.
        if (std::none_of(operators.begin(), operators.end(), is_showing)) return;
        IDocObject* font = QueryInterface<IDocObject>(&glyph.font);
        // A font may come without resources; its glyphs then use those of the content that shows
        // them.
        IDictionary* own = font ? font->GetObject().GetDictionary("Resources") : nullptr;
        eraser_.AddHidden(*procedure, own ? own : GetResources());
    }
    /// Where other programs may show so many letters, in a font of theirs.
    qv_quad GuessLine(std::size_t letters) const
    {
        constexpr double usual_width = 0.6;
        const TextState& text = GetText();
        // Ten letters at size 12 give max(1, 6) * 12 = 72 units. A single one gets 12, not 7.2,
        // since the width is at least the text size.
        const double width = std::max(1.0, usual_width * double(letters)) * text.size;
        return qv_quad(qv_rect(0, 0, width, text.size), true).Transform(text.matrix * GetMatrix());
    }
    static const COperandArray* GetItems(const IOperator& op)
    {
        return op.GetId() == OperatorId::TJ ? static_cast<const Operator_TJ&>(op).items : nullptr;
    }
    static std::string_view GetBytes(const IOperator& op)
    {
        switch (op.GetId()) {
        case OperatorId::Tj: return static_cast<const Operator_Tj&>(op).text;
        case OperatorId::q_1: return static_cast<const Operator_q_1&>(op).text;
        case OperatorId::q_2: return static_cast<const Operator_q_2&>(op).text;
        default: return {};
        }
    }
    static std::size_t CountBytes(const IOperator& op)
    {
        const COperandArray* items = GetItems(op);
        if (!items) return GetBytes(op).size();
        // Bytes, not letters: codes of two bytes count twice, which makes the guessed line longer.
        std::size_t count = 0;
        for (const COperand& item : *items) count += item.GetString().size();
        return count;
    }
    /// As `TJ` takes it.
    double GetGap(const ShownGlyph& glyph, std::string_view bytes) const
    {
        const TextState& text = GetText();
        // The spacing below is divided by the size.
        if (text.size == 0) return 0;
        const double spacing = text.character_spacing + (bytes == " " ? text.word_spacing : 0);
        // `TJ` subtracts thousandths of the text size, hence the minus. With a width of 0.5, size
        // 10 and a character spacing of 1, this is -1000 * (0.5 + 0.1) = -600, which moves on by 6
        // units, as the letter did. Word spacing counts for the single byte 32 alone.
        return -1000 * (glyph.width + spacing / text.size);
    }
    /// Lines stand close to each other, so only the middle of a letter counts.
    bool IsHit(const ShownGlyph& glyph)
    {
        // A tenth is left out at either side: of a cell from 0 to 0.5, the part from 0.05 to 0.45
        // counts.
        constexpr double side = 0.1, narrowest = 0.2;
        // Without this, a glyph of no width would have an empty middle. A width that differs from
        // the glyph's own tells the code below that the cell was made up.
        const double width = std::fabs(glyph.width) < narrowest ? narrowest : glyph.width;
        // Built once for each font, as a page shows many letters of the same one.
        const LineShape& shape = shapes_.try_emplace(&glyph.font, glyph.font).first->second;
        const qv_rect cell = shape.GetCell(width);
        const qv_matrix matrix = glyph.matrix * GetMatrix();
        const bool is_touched =
            IsTouched(GetMiddle(cell, cell.x + side * cell.width, cell.width * (1 - 2 * side)).Transform(matrix));
        // Vowel signs and accents have no width, and stand over the letter before them.
        if (!is_touched && width == glyph.width) return false;
        // Reached when the cell is touched, or was widened above. Where there is ink, its place
        // decides, even against the cell; otherwise the answer for the cell stands.
        const std::optional<qv_quad> ink = shape.is_vertical ? std::nullopt : FindInk(glyph, cell);
        return (ink ? IsTouched(*ink) : is_touched) && !eraser_.IsKept(qv_quad(cell, true).Transform(matrix));
    }
    static qv_quad GetMiddle(const qv_rect& cell, double x, double width)
    {
        // Leaves the fifth in the middle: a cell from -0.2 to 0.8 gives the band from 0.2 to 0.4.
        constexpr double height = 0.4;
        return qv_quad(qv_rect(x, cell.y + height * cell.height, width, cell.height * (1 - 2 * height)), true);
    }
    /// Some fonts have widths that are too large, and their text takes them back: such a cell reaches into the next
    /// letter, or word.
    std::optional<qv_quad> FindInk(const ShownGlyph& glyph, const qv_rect& cell) const
    {
        const GlyphOutline outline = GetService().GetCache<CGlyphOutlines>().Get(glyph.font, glyph.code, glyph.width);
        const qv_rect ink = outline.geometry ? outline.geometry->GetBounds() : qv_rect();
        // Blank glyphs, such as spaces, have no ink, so the caller goes by their cell.
        if (ink.width <= 0) return std::nullopt;
        // Only the horizontal extent comes from the ink; the height is that of the cell, so high
        // and low letters of a line are judged alike.
        return GetMiddle(cell, ink.x, ink.width).Transform(GetOutlineMatrix(glyph, outline.leans) * GetMatrix());
    }

    // Paths

    void MoveTo(double x, double y) override
    {
        // Each segment goes to both builders. If one were left out, the area that is filled and
        // the line that is stroked would no longer be the same path.
        CPathReceiver::MoveTo(x, y);
        line_.MoveTo(x, y, false);
    }
    void LineTo(double x, double y) override
    {
        CPathReceiver::LineTo(x, y);
        line_.LineTo(x, y);
    }
    void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) override
    {
        CPathReceiver::CurveTo(x1, y1, x2, y2, x3, y3);
        line_.CubicTo(x1, y1, x2, y2, x3, y3);
    }
    void ClosePath() override
    {
        CPathReceiver::ClosePath();
        line_.Close();
    }
    // Just remembered: the cutting happens in `CutPath`, when the operator that ends the path gets
    // to `Replace`.
    void PaintPath(const PathPaint& paint) override { paint_ = paint; }

    IOperator* CutPath(IOperator& op)
    {
        // Reset to neither fill nor stroke, so that a path that ends without being painted doesn't
        // take over the paint of the last one.
        const PathPaint paint = std::exchange(paint_, {});
        const Drawing::GeometryPtr area = path_.Finish(paint.fill.value_or(Drawing::FillRule::NonZero));
        const Drawing::GeometryPtr line = line_.Finish();
        // Before the early returns, or the next path would be added to this one.
        path_ = {}, line_ = {};
        const qv_rect area_box = area->GetBounds(GetMatrix()), line_box = line->GetBounds(GetMatrix());
        if (!eraser_.GetRegion().IntersectsRect(area_box) && !eraser_.GetRegion().IntersectsRect(line_box)) {
            // Nothing is cut, but the eraser still has to know that the cell of a pattern shows
            // here.
            NotePatterns(paint, area_box, false, line_box, false);
            return &op;
        }
        const Drawing::GeometryPtr erased = eraser_.GetShape(area_box);
        const Drawing::GeometryPtr erased_line =
            eraser_.GetShapeForLines(line_box, GetState().stroke.width, GetMatrix());
        // Boxes may overlap where the shapes themselves don't, so the real intersection decides.
        const bool cuts_area = paint.fill && Touches(*area, *erased),
                   cuts_line = paint.stroke && Touches(*line, *erased_line);
        NotePatterns(paint, area_box, cuts_area, line_box, cuts_line);
        // The rest is written back through the inverse of the matrix, which therefore has to
        // exist.
        if ((!cuts_area && !cuts_line) || !GetMatrix().IsInvertible()) return &op;
        NoteRemoval();
        // `WriteRectangles` paints its pieces itself, while `WriteRest` writes a path alone, which
        // needs an operator after it. If just the line is cut, the area is still written again,
        // since one operator may have painted both.
        if (paint.fill && !WriteRectangles(*area) && WriteRest(*area, *erased)) {
            if (paint.fill == Drawing::FillRule::EvenOdd)
                GetOutput().Add<Operator_f_a>();
            else
                GetOutput().Add<Operator_f>();
        }
        // After the filling, which would otherwise cover the inner half of the line.
        if (paint.stroke && WriteRest(*line, *erased_line)) GetOutput().Add<Operator_S>();
        return nullptr;
    }
    void NotePatterns(const PathPaint& paint, const qv_rect& area_box, bool cuts_area, const qv_rect& line_box,
                      bool cuts_line)
    {
        if (IStreamObject* cell = GetFillPattern(); cell && paint.fill)
            eraser_.AddFilled(area_box, cuts_area, *cell, GetResources(), base_);
        if (IStreamObject* cell = GetStrokePattern(); cell && paint.stroke)
            eraser_.AddFilled(line_box, cuts_line, *cell, GetResources(), base_);
    }
    bool Touches(const Drawing::Geometry& shape, const Drawing::Geometry& erased) const
    {
        // `erased` is in the space of the page, so the shape has to be taken there first.
        return !shape.IsEmpty() &&
               !Drawing::Combine(*shape.Transformed(GetMatrix()), erased, Drawing::CombineMode::Intersection, Tolerance)
                    ->IsEmpty();
    }
    /// Viewers align single rectangles to whole pixels, and nothing else: beside the area they would get thinner, or a
    /// bright edge. False for what isn't one.
    bool WriteRectangles(const Drawing::Geometry& shape)
    {
        qv_rect rect;
        const GraphicsState& state = GetState();
        // Turned by anything but right angles, it would not be an upright rectangle on the page.
        if (!state.matrix.IsRightAngleRotation() || !shape.IsRectangle(state.matrix, rect)) return false;
        // What a form draws blends as the form does, of which its own content knows nothing.
        const bool is_form = GetOwner().GetArray("BBox");
        const bool is_opaque =
            !is_form && state.fill_alpha == 1 && state.blend_mode == -1 && !state.soft_mask && !GetFillPattern();
        const std::optional<std::vector<qv_rect>> rest = CutRectangle(rect, eraser_.GetRectangles(), is_opaque);
        // An empty list is something else: nothing is left of the rectangle, so nothing is
        // written, and the answer is still true.
        if (!rest) return false;
        // `CutPath` has already made sure that there is an inverse.
        const qv_matrix back = state.matrix.GetInverse();
        for (qv_rect piece : *rest) {
            piece.Transform(back);
            GetOutput().Add<Operator_re>(piece.x, piece.y, piece.width, piece.height);
            // One for each piece: painted together they would be one path of several rectangles,
            // not single ones.
            GetOutput().Add<Operator_f>();
        }
        return true;
    }
    /// What is left, in the units of the content. False when that is nothing.
    bool WriteRest(const Drawing::Geometry& shape, const Drawing::Geometry& erased)
    {
        const Drawing::GeometryPtr rest =
            Drawing::Combine(*shape.Transformed(GetMatrix()), erased, Drawing::CombineMode::Difference, Tolerance);
        // Points of the result go to the page by its own matrix, and from there to the units of
        // the content.
        const qv_matrix back = rest->GetMatrix() * GetMatrix().GetInverse();
        const Drawing::PathData& path = rest->GetPath();
        // Points are stored apart from the verbs: moves and lines take one, curves three, and
        // closing takes none. Each case has to take exactly its number, or all later points shift.
        const qv_pointf* next = path.points.data();
        const auto take = [&] {
            const qv_point point = qv_point(next->x, next->y).Transformed(back);
            ++next;
            return point;
        };
        for (const Drawing::Verb verb : path.verbs) {
            switch (verb) {
            case Drawing::Verb::MoveTo:
            case Drawing::Verb::MoveToHollow: {
                const qv_point point = take();
                GetOutput().Add<Operator_m>(point.x, point.y);
                break;
            }
            case Drawing::Verb::LineTo: {
                const qv_point point = take();
                GetOutput().Add<Operator_l>(point.x, point.y);
                break;
            }
            case Drawing::Verb::CubicTo: {
                // Separate variables are set from left to right. As arguments of one call, the
                // three might be taken in any order.
                const qv_point first = take(), second = take(), end = take();
                GetOutput().Add<Operator_c>(first.x, first.y, second.x, second.y, end.x, end.y);
                break;
            }
            case Drawing::Verb::Close: GetOutput().Add<Operator_h>(); break;
            }
        }
        // Without verbs no path was written, and the caller has to leave out the painting
        // operator.
        return !path.verbs.empty();
    }

    // Pictures and forms

    void DrawImage(IStreamObject& image) override
    {
        // Just remembered, with its place, for `EraseObject`, which decides when the operator
        // itself gets to `Replace`.
        object_ = &image;
        object_matrix_ = GetMatrix();
    }
    bool BeginForm(IStreamObject& form) override
    {
        object_ = &form;
        // With that of the form itself.
        object_matrix_ = GetMatrix();
        // The content of a form is examined through the eraser as a stream of its own, not as part
        // of this one.
        return false;
    }
    bool IsWithin(const qv_rect& box, const qv_matrix& matrix) const
    {
        // Compared as a shape and not by its bounds, which are larger for a turned box and would
        // give wrong answers.
        const Drawing::GeometryPtr shape = Drawing::Geometry::CreateRectangle(box)->Transformed(matrix);
        return Drawing::Compare(*shape, *eraser_.GetShape(shape->GetBounds()), Tolerance) == Drawing::Relation::Within;
    }
    /// What is to draw it, perhaps with another content; null when nothing is left.
    IOperator* EraseObject(IOperator& op)
    {
        // Emptied, so that a `Do` that shows nothing known doesn't act on the object before it.
        IStreamObject* object = std::exchange(object_, nullptr);
        if (!object) return &op;
        // A circle draws nothing, but in a copy of the form it would lead to the form itself.
        if (eraser_.IsEntered(*object)) return nullptr;
        // Pictures have a width in their dictionary and fill the unit square; forms have a box of
        // their own.
        const bool is_image = object->GetNumeric("Width");
        const qv_rect box = is_image ? qv_rect(0, 0, 1, 1) : ArrayToRect(object->GetArray("BBox"));
        if (!IsTouched(qv_quad(box, true).Transform(object_matrix_))) {
            if (!is_image) return CutFormBesideBox(op, *object);
            // Told even though it loses nothing here: if another place of the same picture loses
            // pixels, this one has to keep them.
            eraser_.AddDrawing(*object, op, GetOwner(), GetResources(), nullptr);
            return &op;
        }
        if (IsWithin(box, object_matrix_)) {
            NoteRemoval();
            eraser_.AddHidden(*object, GetResources());
            return nullptr;
        }
        if (!is_image) return CutForm(op, *object);
        eraser_.AddDrawing(*object, op, GetOwner(), GetResources(), &object_matrix_);
        // Not `NoteRemoval`: the operator stays, and so do the patterns of its colours.
        NoteMarks();
        return &op;
    }

    IOperator* CutForm(IOperator& op, IStreamObject& form)
    {
        // There are three answers: null when nothing is lost, the form itself when it can change
        // for all who draw it, or another one for this place alone.
        IStreamObject* const rest = eraser_.ExamineDrawnForm(form, GetResources(), object_matrix_);
        if (!rest) return &op;
        // What stands for the whole tells of the part.
        NoteMarks();
        return rest == &form ? &op : Draw(*rest);
    }

    /// Nothing of a form shows there, but others find its text all the same.
    IOperator* CutFormBesideBox(IOperator& op, IStreamObject& form)
    {
        // Where the form touches the area, `EraseObject` calls `CutForm` directly, and the same
        // error ends the examination.
        try {
            return CutForm(op, form);
        } catch (const CException& error) {
            // What can't be read elsewhere on the page is no reason to leave everything.
            if (!IsDamage(error)) throw;
            return &op;
        }
    }

    IOperator* Draw(IStreamObject& object)
    {
        const std::string name = AddResource(GetOwner(), GetResources(), Resource::XObject, object);
        // `name` ends with this method, so its bytes have to be kept in the heap that the operator
        // comes from.
        return GetHeap().New<Operator_Do>(KeepBytes(GetHeap(), name));
    }

    IOperator* CutInlineImage(Operator_BI& op)
    {
        const qv_rect square(0, 0, 1, 1);
        if (!IsTouched(qv_quad(square, true).Transform(GetMatrix()))) return &op;
        // The inline operator goes in either case, be it for nothing or for a picture drawn by
        // `Do`.
        NoteRemoval();
        if (IsWithin(square, GetMatrix())) return nullptr;
        // Equal pictures share an object, and only this one changes.
        auto& image = static_cast<IStreamObject&>(
            *GetImageObject(op, GetService(), GetResources())->IObject::Clone(GetService().GetObjectStorage()));
        // Inline pictures don't need to name their kind, but an object drawn by `Do` has to.
        image.Set("Subtype", GetService().GetObjectStorage().MakeName("Image"));
        // `AddDrawing` isn't needed, as no other operator draws this copy.
        eraser_.AddImage(image, GetMatrix());
        return Draw(image);
    }

    CAreaEraser& eraser_;
    /// From the content as a whole to the page: patterns follow it.
    qv_matrix base_;

    // Those open at this point, the innermost last.
    std::vector<Mark> marks_;
    // What the current operator shows; `CutText` empties it.
    std::vector<ShownGlyph> glyphs_;
    std::map<const IFontEx*, LineShape> shapes_;

    /// The path as an area, and as a line.
    Drawing::GeometryBuilder line_;
    PathPaint paint_;

    /// What the last `Do` showed, and where.
    IStreamObject* object_ = nullptr;
    qv_matrix object_matrix_;
};

} // namespace

// `matrix` has to lead from the units of this content to the page, where everything is compared
// with the area. The object serves for one run, so open marks and unfinished paths don't get into
// other content.
ISmartPtr<CContentStream> EraseFromContent(CAreaEraser& eraser, IDictionary& owner,
                                           const ISmartPtr<CContentStream>& content, IDictionary* resources,
                                           const qv_matrix& matrix)
{
    return CContentEraser(eraser, owner, content, resources, matrix).Run();
}

} // namespace QV::PDF::Content
