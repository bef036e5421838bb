#include "pdf/content/redaction/ContentEraser.h"

#include "pdf/content/images/ImageRaster.h"
#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/operators/ContentResources.h"
#include "pdf/content/xoforms/ContentCache.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "system/drawing/Shapes.h"

namespace QV::PDF::Content {

namespace {

/// Of lines that take the place of curves, in points.
constexpr double Tolerance = 0.01;

/// A text operator without some of its codes. What is taken out leaves a gap of the same width.
class CTextCutter {
public:
    void AddBytes(std::string_view bytes)
    {
        if (items_.empty() || items_.back().adjustment != 0) items_.emplace_back();
        items_.back().bytes += bytes;
    }
    void AddMove(double thousandths)
    {
        if (items_.empty()) items_.emplace_back();
        items_.back().adjustment += thousandths;
    }
    const std::vector<TextItem>& GetItems() const { return items_; }

private:
    std::vector<TextItem> items_;
};

class CContentEraser final : private IContentReceiver {
public:
    CContentEraser(CAreaEraser& eraser, IDictionary& owner, const ISmartPtr<CContentStream>& content,
                   IDictionary* resources, const qv_matrix& matrix)
        : eraser_(eraser),
          owner_(owner),
          content_(content),
          resources_(resources),
          base_(matrix),
          walker_(*this, owner.GetOwner(), MakeState(matrix))
    {
        walker_.Begin(content, resources, &owner);
    }

    ISmartPtr<CContentStream> Run()
    {
        for (IOperator* op : content_->GetOperators()) {
            op_ = op;
            Visit(*op, [this](const auto& own) { Rewrite(own); });
        }
        KeepPath();
        // Text behind that point was not looked at.
        if (walker_.IsCutOff()) ThrowError(Error::InvalidFormat);
        return has_changed_ ? output_ : nullptr;
    }

private:
    static GraphicsState MakeState(const qv_matrix& matrix)
    {
        GraphicsState state;
        state.matrix = matrix;
        return state;
    }
    /// To the page, for the operator at hand.
    const qv_matrix& GetMatrix() const { return matrix_; }
    /// Where content ends, the walk gives up the states that are still open: what is asked for later is kept.
    void Step()
    {
        const GraphicsState& state = walker_.GetState();
        matrix_ = state.matrix;
        fill_pattern_ = As<IStreamObject>(state.fill_color.pattern);
        stroke_pattern_ = As<IStreamObject>(state.stroke_color.pattern);
        walker_.Run(1);
    }
    void Keep() { output_->GetOperators().push_back(op_); }
    void NoteRemoval()
    {
        has_changed_ = true;
        for (const Mark& mark : marks_) eraser_.AddMark(owner_, mark.inline_properties, mark.properties);
        for (IStreamObject* cell : {fill_pattern_, stroke_pattern_})
            if (cell) eraser_.AddHidden(*cell, resources_);
    }
    bool IsTouched(const qv_quad& quad) const { return eraser_.GetRegion().IntersectsQuad(quad); }

    template<class T>
    void Rewrite(const T&)
    {
        Step();
        Keep();
    }

    // Marks

    struct Mark {
        COperandDict* inline_properties = nullptr;
        IDictionary* properties = nullptr;
    };
    void Rewrite(const Operator_BMC&)
    {
        Step();
        marks_.emplace_back();
        Keep();
    }
    void Rewrite(const Operator_BDC& op)
    {
        Step();
        marks_.push_back({op.properties, Look("Properties", op.properties_name)});
        Keep();
    }
    void Rewrite(const Operator_EMC&)
    {
        Step();
        if (!marks_.empty()) marks_.pop_back();
        Keep();
    }
    IDictionary* Look(std::string_view category, std::string_view name) const
    {
        IDictionary* entries = resources_ && name.data() ? resources_->GetDictionary(category) : nullptr;
        return entries ? AsDictionary(entries->Get(name)) : nullptr;
    }

    // Letters in a mask are as readable as others. It lies where it was set, whatever is painted through it later.
    void Rewrite(const Operator_gs&)
    {
        Step();
        Keep();
        const GraphicsState& state = walker_.GetState();
        IStreamObject* group = state.soft_mask ? state.soft_mask->GetStream("G") : nullptr;
        if (group)
            eraser_.ExamineForm(*group, resources_, ArrayToMatrix(group->GetArray("Matrix")) * state.soft_mask_matrix);
    }

    // Text

    void ShowGlyph(const ShownGlyph& glyph) override { glyphs_.push_back(glyph); }

    void Rewrite(const Operator_ET&)
    {
        Step();
        Keep();
        // Without any letter left nothing would be clipped any more.
        if (std::exchange(has_cut_clip_, false) && !has_whole_clip_) {
            output_->Add<Operator_re>();
            output_->Add<Operator_W>();
            output_->Add<Operator_n>();
        }
        has_whole_clip_ = false;
    }
    void Rewrite(const Operator_Tj&) { RewriteText(nullptr); }
    void Rewrite(const Operator_TJ& op) { RewriteText(op.items); }
    void Rewrite(const Operator_q_1&) { RewriteText(nullptr); }
    void Rewrite(const Operator_q_2&) { RewriteText(nullptr); }
    /// `array` is that of `TJ`.
    void RewriteText(const COperandArray* array)
    {
        glyphs_.clear();
        NoteText();
        Step();
        const bool is_hit = std::any_of(glyphs_.begin(), glyphs_.end(), [this](const auto& g) { return IsHit(g); });
        // Other programs may well know a font that is unknown here.
        const bool has_text = array ? std::any_of(array->begin(), array->end(),
                                                  [](const COperand& item) { return !item.GetString().empty(); })
                                    : !GetText(*op_).empty();
        if (glyphs_.empty() && has_text && IsTouched(GetLineStart())) {
            NoteRemoval();
            WriteLineMove();
            return;
        }
        if (text_.IsClip()) (is_hit ? has_cut_clip_ : has_whole_clip_) = true;
        if (!is_hit) {
            Keep();
            return;
        }
        NoteRemoval();
        WriteLineMove();
        CTextCutter cutter;
        auto glyph = glyphs_.begin();
        const std::uint32_t count = array ? array->size() : 1;
        for (std::uint32_t item = 0; item < count; ++item) {
            if (array && (*array)[item].IsNumber()) cutter.AddMove((*array)[item].GetNumber());
            const std::string_view text = array ? (*array)[item].GetString() : GetText(*op_);
            for (; glyph != glyphs_.end() && glyph->origin.item == item; ++glyph) {
                const std::string_view bytes =
                    text.substr(glyph->origin.begin, glyph->origin.end - glyph->origin.begin);
                if (IsHit(*glyph)) {
                    HideGlyphContent(*glyph);
                    cutter.AddMove(GetGap(*glyph, bytes));
                } else {
                    cutter.AddBytes(bytes);
                    has_whole_clip_ = true;
                }
            }
        }
        output_->AddText(cutter.GetItems());
    }
    /// Glyphs may be whole words, in letters of another font.
    void HideGlyphContent(const ShownGlyph& glyph)
    {
        IStreamObject* procedure = GetGlyphProcedure(glyph.font, glyph.code);
        if (!procedure) return;
        const std::vector<IOperator*>& operators = GetSharedContent(*procedure, resources_)->GetOperators();
        const auto is_showing = [](const IOperator* op) {
            return !GetText(*op).empty() || op->GetId() == OperatorId::TJ || op->GetId() == OperatorId::Do;
        };
        if (std::none_of(operators.begin(), operators.end(), is_showing)) return;
        IDocObject* font = QueryInterface<IDocObject>(&glyph.font);
        IDictionary* own = font ? font->GetObject().GetDictionary("Resources") : nullptr;
        eraser_.AddHidden(*procedure, own ? own : resources_);
    }
    /// The state in which the operator at hand shows its text.
    void NoteText()
    {
        text_ = walker_.GetState().text;
        if (op_->GetId() == OperatorId::q_2) {
            text_.word_spacing = static_cast<const Operator_q_2&>(*op_).word_spacing;
            text_.character_spacing = static_cast<const Operator_q_2&>(*op_).character_spacing;
        }
        if (op_->GetId() == OperatorId::q_1 || op_->GetId() == OperatorId::q_2)
            text_.matrix = qv_matrix::Translation(0, -text_.leading) * text_.line_matrix;
    }
    /// What the quote operators do before they show their text.
    void WriteLineMove()
    {
        if (op_->GetId() == OperatorId::q_2) {
            const auto& op = static_cast<const Operator_q_2&>(*op_);
            output_->Add<Operator_Tw>(op.word_spacing);
            output_->Add<Operator_Tc>(op.character_spacing);
        }
        if (op_->GetId() == OperatorId::q_1 || op_->GetId() == OperatorId::q_2) output_->Add<Operator_T_a>();
    }
    /// As far as it is certain: one letter.
    qv_quad GetLineStart() const
    {
        return qv_quad(qv_rect(0, 0, text_.size, text_.size), true).Transform(text_.matrix * GetMatrix());
    }
    static std::string_view GetText(const IOperator& op)
    {
        switch (op.GetId()) {
        case OperatorId::Tj: return static_cast<const Operator_Tj&>(op).text;
        case OperatorId::q_1: return static_cast<const Operator_q_1&>(op).text;
        case OperatorId::q_2: return static_cast<const Operator_q_2&>(op).text;
        default: return {};
        }
    }
    /// As `TJ` takes it.
    double GetGap(const ShownGlyph& glyph, std::string_view bytes) const
    {
        if (text_.size == 0) return 0;
        const double spacing = text_.character_spacing + (bytes == " " ? text_.word_spacing : 0);
        return -1000 * (glyph.width + spacing / text_.size);
    }
    /// Lines stand close to each other, so only the middle of a letter counts.
    bool IsHit(const ShownGlyph& glyph)
    {
        constexpr double side = 0.1, height = 0.4, narrowest = 0.2;
        const double width = std::fabs(glyph.width) < narrowest ? narrowest : glyph.width;
        const qv_rect cell = shapes_.try_emplace(&glyph.font, glyph.font).first->second.GetCell(width);
        const qv_rect middle(cell.x + side * cell.width, cell.y + height * cell.height, cell.width * (1 - 2 * side),
                             cell.height * (1 - 2 * height));
        const qv_matrix matrix = glyph.matrix * GetMatrix();
        return IsTouched(qv_quad(middle, true).Transform(matrix)) &&
               !eraser_.IsKept(qv_quad(cell, true).Transform(matrix));
    }

    // Paths

    void MoveTo(double x, double y) override
    {
        path_.MoveTo(x, y);
        line_.MoveTo(x, y, false);
    }
    void LineTo(double x, double y) override
    {
        path_.LineTo(x, y);
        line_.LineTo(x, y);
    }
    void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) override
    {
        path_.CubicTo(x1, y1, x2, y2, x3, y3);
        line_.CubicTo(x1, y1, x2, y2, x3, y3);
    }
    void ClosePath() override
    {
        path_.Close();
        line_.Close();
    }
    void PaintPath(const PathPaint& paint) override { paint_ = paint; }

    void Rewrite(const Operator_m&) { HoldPath(); }
    void Rewrite(const Operator_l&) { HoldPath(); }
    void Rewrite(const Operator_c&) { HoldPath(); }
    void Rewrite(const Operator_v&) { HoldPath(); }
    void Rewrite(const Operator_y&) { HoldPath(); }
    void Rewrite(const Operator_re&) { HoldPath(); }
    void Rewrite(const Operator_h&) { HoldPath(); }
    void Rewrite(const Operator_W&) { HoldPath(); }
    void Rewrite(const Operator_W_a&) { HoldPath(); }
    void HoldPath()
    {
        Step();
        path_operators_.push_back(op_);
    }
    void KeepPath()
    {
        std::vector<IOperator*>& operators = output_->GetOperators();
        operators.insert(operators.end(), path_operators_.begin(), path_operators_.end());
        path_operators_.clear();
    }

    void Rewrite(const Operator_b&) { CutPath(); }
    void Rewrite(const Operator_B&) { CutPath(); }
    void Rewrite(const Operator_b_a&) { CutPath(); }
    void Rewrite(const Operator_B_a&) { CutPath(); }
    void Rewrite(const Operator_f&) { CutPath(); }
    void Rewrite(const Operator_F&) { CutPath(); }
    void Rewrite(const Operator_f_a&) { CutPath(); }
    void Rewrite(const Operator_s&) { CutPath(); }
    void Rewrite(const Operator_S&) { CutPath(); }
    void Rewrite(const Operator_n&) { CutPath(); }

    void CutPath()
    {
        paint_ = {};
        Step();
        const Drawing::GeometryPtr area =
            path_.Finish(paint_.fill == PathRule::EvenOdd ? Drawing::FillRule::EvenOdd : Drawing::FillRule::NonZero);
        const Drawing::GeometryPtr line = line_.Finish();
        path_ = {}, line_ = {};
        const Drawing::Geometry& erased = eraser_.GetShape();
        const Drawing::GeometryPtr erased_line = eraser_.GetShapeForLines(walker_.GetState().stroke.width, GetMatrix());
        const bool cuts_area = paint_.fill && Touches(*area, erased),
                   cuts_line = paint_.stroke && Touches(*line, *erased_line);
        if ((!cuts_area && !cuts_line) || !GetMatrix().IsInvertible()) {
            KeepPath();
            Keep();
            return;
        }
        NoteRemoval();
        if (cuts_area && fill_pattern_)
            eraser_.ExaminePattern(*fill_pattern_, area->GetBounds(GetMatrix()), resources_, base_);
        if (cuts_line && stroke_pattern_)
            eraser_.ExaminePattern(*stroke_pattern_, line->GetBounds(GetMatrix()), resources_, base_);
        if (paint_.fill && WriteRest(*area, erased)) {
            if (paint_.fill == PathRule::EvenOdd)
                output_->Add<Operator_f_a>();
            else
                output_->Add<Operator_f>();
        }
        if (paint_.stroke && WriteRest(*line, *erased_line)) output_->Add<Operator_S>();
        // The shape may still be needed as a clip.
        if (!paint_.clip) path_operators_.clear();
        if (!path_operators_.empty()) {
            KeepPath();
            output_->Add<Operator_n>();
        }
    }
    bool Touches(const Drawing::Geometry& shape, const Drawing::Geometry& erased) const
    {
        if (shape.IsEmpty() || !eraser_.GetRegion().IntersectsRect(shape.GetBounds(GetMatrix()))) return false;
        return !Drawing::Combine(*shape.Transformed(GetMatrix()), erased, Drawing::CombineMode::Intersection, Tolerance)
                    ->IsEmpty();
    }
    /// What is left, in the units of the content. False when that is nothing.
    bool WriteRest(const Drawing::Geometry& shape, const Drawing::Geometry& erased)
    {
        const Drawing::GeometryPtr rest =
            Drawing::Combine(*shape.Transformed(GetMatrix()), erased, Drawing::CombineMode::Difference, Tolerance);
        const qv_matrix back = rest->GetMatrix() * GetMatrix().GetInverse();
        const Drawing::PathData& path = rest->GetPath();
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
                output_->Add<Operator_m>(point.x, point.y);
                break;
            }
            case Drawing::Verb::LineTo: {
                const qv_point point = take();
                output_->Add<Operator_l>(point.x, point.y);
                break;
            }
            case Drawing::Verb::CubicTo: {
                const qv_point first = take(), second = take(), end = take();
                output_->Add<Operator_c>(first.x, first.y, second.x, second.y, end.x, end.y);
                break;
            }
            case Drawing::Verb::Close: output_->Add<Operator_h>(); break;
            }
        }
        return !path.verbs.empty();
    }

    // Pictures and forms

    void Rewrite(const Operator_Do&)
    {
        object_ = nullptr;
        Step();
        if (object_ && EraseObject(*object_))
            NoteRemoval();
        else
            Keep();
    }
    void DrawImage(IStreamObject& image) override { object_ = &image; }
    bool BeginForm(IStreamObject& form) override
    {
        object_ = &form;
        // With that of the form itself.
        form_matrix_ = walker_.GetState().matrix;
        return false;
    }
    bool IsWithin(const qv_rect& box, const qv_matrix& matrix) const
    {
        const Drawing::GeometryPtr shape = Drawing::Geometry::CreateRectangle(box)->Transformed(matrix);
        return Drawing::Compare(*shape, eraser_.GetShape(), Tolerance) == Drawing::Relation::Within;
    }
    /// False when it is drawn all the same, perhaps with another content.
    bool EraseObject(IStreamObject& object)
    {
        const bool is_image = object.GetNumeric("Width");
        const qv_matrix matrix = is_image ? GetMatrix() : form_matrix_;
        const qv_rect box = is_image ? qv_rect(0, 0, 1, 1) : ArrayToRect(object.GetArray("BBox"));
        if (!IsTouched(qv_quad(box, true).Transform(matrix))) return false;
        if (IsWithin(box, matrix)) {
            eraser_.AddHidden(object, resources_);
            return true;
        }
        if (is_image) {
            eraser_.AddImage(object, matrix);
            for (const Mark& mark : marks_) eraser_.AddMark(owner_, mark.inline_properties, mark.properties);
        } else {
            eraser_.ExamineForm(object, resources_, matrix);
        }
        return false;
    }

    void Rewrite(const Operator_BI& op)
    {
        Step();
        const qv_rect square(0, 0, 1, 1);
        if (!IsTouched(qv_quad(square, true).Transform(GetMatrix()))) {
            Keep();
            return;
        }
        NoteRemoval();
        if (IsWithin(square, GetMatrix())) return;
        // Equal pictures share an object, and only this one changes.
        IDOMService& service = owner_.GetOwner();
        auto& image = static_cast<IStreamObject&>(
            *GetImageObject(op, service, resources_)->IObject::Clone(service.GetObjectStorage()));
        image.Set("Subtype", service.GetObjectStorage().MakeName("Image"));
        CContentResources own(owner_);
        own.KeepBorrowed(resources_);
        output_->Add<Operator_Do>(own.AddResource(Resource::XObject, &image));
        eraser_.AddImage(image, GetMatrix());
    }

    CAreaEraser& eraser_;
    IDictionary& owner_;
    ISmartPtr<CContentStream> content_;
    ISmartPtr<CContentStream> output_ = MakeRef<CContentStream>();
    IDictionary* resources_;
    /// From the content as a whole to the page: patterns follow it.
    qv_matrix base_;
    CContentWalker walker_;
    IOperator* op_ = nullptr;
    // When it began.
    qv_matrix matrix_;
    IStreamObject* fill_pattern_ = nullptr;
    IStreamObject* stroke_pattern_ = nullptr;
    bool has_changed_ = false;

    std::vector<Mark> marks_;
    /// See `NoteText`.
    TextState text_;
    std::vector<ShownGlyph> glyphs_;
    std::map<const IFontEx*, LineShape> shapes_;
    // Text of this text object that makes a clip: some of it is gone, some is left.
    bool has_cut_clip_ = false, has_whole_clip_ = false;

    /// The path as an area, and as a line.
    Drawing::GeometryBuilder path_, line_;
    PathPaint paint_;
    /// They wait until it is known how the path is painted.
    std::vector<IOperator*> path_operators_;

    /// What the last `Do` showed.
    IStreamObject* object_ = nullptr;
    qv_matrix form_matrix_;
};

} // namespace

ISmartPtr<CContentStream> EraseFromContent(CAreaEraser& eraser, IDictionary& owner,
                                           const ISmartPtr<CContentStream>& content, IDictionary* resources,
                                           const qv_matrix& matrix)
{
    return CContentEraser(eraser, owner, content, resources, matrix).Run();
}

} // namespace QV::PDF::Content
