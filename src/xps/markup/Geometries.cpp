/*
 * Turns path text and geometry elements into drawing shapes, one to fill or clip with and one for
 * the pen to follow. Reading starts in ReadProperty, which hands command text to CCommandReader
 * and anything else to ReadPathGeometry; that one uses CCommandReader again for a text of figures,
 * or CFigureReader for child elements. The Damage value goes along with all of these calls, and
 * ReadPart decides by it whether unreadable input costs one command, segment or figure, or the
 * whole shape. Each reader serves one shape: it feeds its builder piece by piece, and Finish comes
 * last.
 */
#include "xps/markup/Geometries.h"

#include "platform/Log.h"
#include "xps/Values.h"

namespace QV::XPS {

using Drawing::FillRule;
using Drawing::GeometryBuilder;

namespace {

/// What becomes of a shape of which something can't be read. The rest of a drawing shows, while the rest of a clip
/// would hide what it belongs to.
enum class Damage { LeavesTheRest, IsAnError };

/// False for a part that was left out.
template<class Read>
bool ReadPart(Damage damage, Read&& read)
{
    try {
        read();
        return true;
    } catch (const CException& error) {
        // Only InvalidFormat counts as damage to the shape. An error with another code goes up to
        // the caller even where damage is tolerated.
        if (damage == Damage::IsAnError || error.GetCode() != Error::InvalidFormat) throw;
        Log::WriteLine(1, "XPS: a part of a path can't be read");
        return false;
    }
}

double ReadNumber(CValueReader& reader)
{
    if (!reader.IsNumberStart()) ThrowError(Error::InvalidFormat);
    return reader.ParseNumber();
}

qv_point ReadPoint(CValueReader& reader)
{
    const auto point = reader.ParsePoint();
    if (!point) ThrowError(Error::InvalidFormat);
    return *point;
}

std::int32_t ReadInteger(CValueReader& reader)
{
    const auto number = reader.ParseInteger();
    if (!number) ThrowError(Error::InvalidFormat);
    return *number;
}

/// Runs the commands of a path text. Small letters count from the current point.
class CCommandReader {
public:
    explicit CCommandReader(std::u16string_view text) : reader_(text) {}

    // Takes one letter at a time and lets Run read its numbers. After a failure reading goes on
    // from where the reader stopped, so what remains of the broken command is dropped until a
    // known letter comes.
    SGeometry Read(Damage damage)
    {
        // Where so much is damaged the rest is noise.
        constexpr int most_damaged = 1000;
        for (int damaged = 0; !reader_.IsAtEnd() && damaged < most_damaged;)
            damaged += !ReadPart(damage, [&] { Run(reader_.Take()); });
        const Drawing::GeometryPtr shape = builder_.IsEmpty() ? nullptr : builder_.Finish(rule_);
        return {shape, shape};
    }

private:
    void Run(char16_t letter)
    {
        is_relative_ = letter >= u'a' && letter <= u'z';
        const char16_t command = is_relative_ ? char16_t(letter - u'a' + u'A') : letter;
        if (command == u'F') {
            // The rule is used only when the shape is finished, so it holds for all figures
            // wherever it stands, and the last one wins. Any integer but 0 means NonZero.
            rule_ = ReadInteger(reader_) ? FillRule::NonZero : FillRule::EvenOdd;
            return;
        }
        // Blanks and leftovers of broken commands end here without counting as damage. This must
        // stay before the exchange below: a blank between C and S would otherwise lose the control
        // point that S mirrors.
        if (std::u16string_view(u"MLHVCQSAZ").find(command) == std::u16string_view::npos) return;
        if (command == u'M') return Move();
        // Cleared for each drawing command and set again only by Curve, so that S knows whether a
        // cubic came directly before it.
        const bool was_cubic = std::exchange(is_after_cubic_, false);
        if (command == u'Z') return Close();
        // One letter serves as many groups of numbers as follow: "L 1,1 2,2" adds two lines. If a
        // later group is broken, the segments before it stay in the builder.
        while (reader_.IsNumberStart()) {
            switch (command) {
            case u'L': LineTo(Take()); break;
            case u'H': LineTo({ReadNumber(reader_) + (is_relative_ ? current_.x : 0), current_.y}); break;
            case u'V': LineTo({current_.x, ReadNumber(reader_) + (is_relative_ ? current_.y : 0)}); break;
            case u'C': Curve(Take()); break;
            // The first control point is the last one mirrored at the current point: control 10,0
            // and current 20,10 give 30,20. The second flag covers further groups of the same S,
            // which follow a cubic even if the first group didn't.
            case u'S': Curve(was_cubic || is_after_cubic_ ? current_ * 2 - control_ : current_); break;
            case u'Q': Quadratic(); break;
            case u'A': Arc(); break;
            }
        }
    }

    qv_point Take()
    {
        const qv_point point = ReadPoint(reader_);
        return is_relative_ ? point + current_ : point;
    }
    void Move()
    {
        // Cleared before reading, so that after an M that can't be read nothing is drawn from a
        // wrong place. Segments are then skipped until an M succeeds.
        is_after_cubic_ = has_begun_ = false;
        // Only the last one of several begins the figure.
        do current_ = Take();
        while (reader_.IsNumberStart());
        start_ = current_;
        has_begun_ = true;
        builder_.MoveTo(current_.x, current_.y);
    }
    void Close()
    {
        if (has_begun_) builder_.Close();
        // What follows counts from the start of the figure: in "M 5,5 l 10,0 z l 0,3" the last
        // line ends at 5,8.
        current_ = start_;
    }
    void LineTo(const qv_point& end)
    {
        // Moves on even while no figure has begun, since later small letters count from here.
        current_ = end;
        if (has_begun_) builder_.LineTo(end.x, end.y);
    }
    void Curve(const qv_point& first)
    {
        control_ = Take();
        // Both points count from the start of the curve, so current_ may change only after the
        // last Take.
        const qv_point end = Take();
        if (has_begun_) builder_.CubicTo(first.x, first.y, control_.x, control_.y, end.x, end.y);
        current_ = end;
        is_after_cubic_ = true;
    }
    void Quadratic()
    {
        // Declarators are evaluated from left to right, which keeps the order of the text. As
        // arguments of one call the two could be read the wrong way round.
        const qv_point control = Take(), end = Take();
        if (has_begun_) builder_.QuadraticTo(control.x, control.y, end.x, end.y);
        current_ = end;
    }
    void Arc()
    {
        // Radii are lengths, not a place: ReadPoint leaves them alone where Take would add the
        // current point for a small "a".
        const qv_point radii = ReadPoint(reader_);
        const double rotation = ReadNumber(reader_);
        const bool is_large = ReadInteger(reader_), is_clockwise = ReadInteger(reader_);
        const qv_point end = Take();
        if (has_begun_) builder_.ArcTo(end, radii, rotation, is_large, is_clockwise);
        current_ = end;
    }

    CValueReader reader_;
    GeometryBuilder builder_;
    FillRule rule_ = FillRule::EvenOdd;
    qv_point current_, start_, control_;
    bool is_relative_ = false;
    bool is_after_cubic_ = false;
    bool has_begun_ = false;
};

/// False only for an attribute that says something else.
bool IsTrue(const XML::Node& element, std::u16string_view attribute)
{
    const XML::Attribute* found = element.FindAttribute(attribute);
    return !found || found->GetValue() == u"true";
}

/// Reads figures that are written as elements.
class CFigureReader {
public:
    /// With `leaves_gaps` segments without a stroke are left out.
    CFigureReader(bool leaves_gaps, Damage damage) : leaves_gaps_(leaves_gaps), damage_(damage) {}

    bool HasGaps() const { return has_gaps_; }
    Drawing::GeometryPtr Finish(FillRule rule) { return builder_.IsEmpty() ? nullptr : builder_.Finish(rule); }

    void Read(const XML::Node& figure)
    {
        const auto start = ParsePoint(figure.GetAttributeValue(u"StartPoint"));
        // Without a start the whole figure fails, and ReadFigures decides by the damage whether
        // the others go on.
        if (!start) ThrowError(Error::InvalidFormat);
        // Has to be known before MoveTo, which hands it to the builder here and again after each
        // gap.
        is_filled_ = IsTrue(figure, u"IsFilled");
        is_broken_ = false;
        MoveTo(*start);
        for (XML::Node* child = figure.GetFirstChild(); child; child = child->GetNextSibling())
            ReadPart(damage_, [&] { ReadSegment(*child); });
        if (figure.GetAttributeValue(u"IsClosed") != u"true") return;
        // After a gap the builder stands in a new piece, and Close would lead back to where that
        // piece began. With start 0,0, a line to 10,0 and a gap to 10,10, the closing line has to
        // run from 10,10 to 0,0.
        if (is_broken_)
            builder_.LineTo(start->x, start->y);
        else
            builder_.Close();
    }

private:
    void MoveTo(const qv_point& point) { builder_.MoveTo(point.x, point.y, is_filled_); }

    void ReadSegment(const XML::Node& segment)
    {
        const bool is_stroked = IsTrue(segment, u"IsStroked");
        // Noted even when gaps are drawn as lines: the first pass learns from it whether a second
        // one is needed.
        has_gaps_ |= !is_stroked;
        const bool is_gap = !is_stroked && leaves_gaps_;
        const std::u16string_view name = segment.GetLocalName();
        if (name == u"ArcSegment")
            ReadArc(segment, is_gap);
        else if (name == u"PolyLineSegment")
            ReadPoints<1>(segment, is_gap, [&](const auto& to) { builder_.LineTo(to[0].x, to[0].y); });
        else if (name == u"PolyBezierSegment")
            ReadPoints<3>(segment, is_gap, [&](const auto& to) {
                builder_.CubicTo(to[0].x, to[0].y, to[1].x, to[1].y, to[2].x, to[2].y);
            });
        else if (name == u"PolyQuadraticBezierSegment")
            ReadPoints<2>(segment, is_gap,
                          [&](const auto& to) { builder_.QuadraticTo(to[0].x, to[0].y, to[1].x, to[1].y); });
    }

    template<std::size_t Count, class Add>
    void ReadPoints(const XML::Node& segment, bool is_gap, Add&& add)
    {
        CValueReader reader(segment.GetAttributeValue(u"Points"));
        std::array<qv_point, Count> points;
        // Guards the array, which holds nothing of use while no group has been read. For a gap
        // only the end of the last group matters, as nothing is drawn on the way.
        bool has_points = false;
        while (reader.IsNumberStart()) {
            for (qv_point& point : points) point = ReadPoint(reader);
            has_points = true;
            if (!is_gap) add(points);
        }
        if (has_points && is_gap) Break(points.back());
    }

    void ReadArc(const XML::Node& segment, bool is_gap)
    {
        const auto end = ParsePoint(segment.GetAttributeValue(u"Point"));
        if (!end) return;
        if (is_gap) return Break(*end);
        const auto radii = ParsePoint(segment.GetAttributeValue(u"Size"));
        // Without a size the arc becomes a straight line, so the next segment still begins at the
        // right place.
        if (!radii) return builder_.LineTo(end->x, end->y);
        builder_.ArcTo(*end, *radii, ParseNumberText(segment.GetAttributeValue(u"RotationAngle")),
                       segment.GetAttributeValue(u"IsLargeArc") == u"true",
                       segment.GetAttributeValue(u"SweepDirection") == u"Clockwise");
    }

    void Break(const qv_point& end)
    {
        is_broken_ = true;
        MoveTo(end);
    }

    GeometryBuilder builder_;
    bool leaves_gaps_;
    Damage damage_;
    bool has_gaps_ = false;
    bool is_filled_ = true;
    bool is_broken_ = false;
};

Drawing::GeometryPtr ReadFigures(const XML::Node& geometry, FillRule rule, bool leaves_gaps, Damage damage,
                                 bool& has_gaps)
{
    CFigureReader reader(leaves_gaps, damage);
    for (XML::Node* child = geometry.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetLocalName() == u"PathFigure") ReadPart(damage, [&] { reader.Read(*child); });
    has_gaps = reader.HasGaps();
    return reader.Finish(rule);
}

SGeometry ReadPathGeometry(const CResourceStack& scope, SMarkup geometry, Damage damage)
{
    const FillRule rule = geometry.Get(u"FillRule") == u"NonZero" ? FillRule::NonZero : FillRule::EvenOdd;
    SGeometry shape;
    if (geometry.Has(u"Figures")) {
        shape = CCommandReader(geometry.Get(u"Figures")).Read(damage);
        // A FillRule attribute overrules the F command in the text; without one the text decides.
        // Both pointers get the same new object, on which the comparison further down relies.
        if (shape && geometry.Has(u"FillRule")) shape.area = shape.line = shape.area->WithRule(rule);
    } else {
        bool has_gaps = false;
        shape.area = shape.line = ReadFigures(*geometry.node, rule, false, damage, has_gaps);
        // The second pass over the same elements happens only for shapes with gaps; all others
        // share one object for both uses.
        if (has_gaps) shape.line = ReadFigures(*geometry.node, rule, true, damage, has_gaps);
    }
    const auto transform = shape ? scope.ReadTransform(geometry, u"Transform") : std::nullopt;
    if (!transform) return shape;
    // Has to be compared before the area is replaced. Afterwards the two would always differ, and
    // a shared shape would be transformed twice and end as two objects.
    const bool is_same = shape.line == shape.area;
    shape.area = shape.area->Transformed(*transform);
    shape.line = is_same ? shape.area : shape.line->Transformed(*transform);
    return shape;
}

SGeometry ReadProperty(const CResourceStack& scope, SMarkup element, std::u16string_view property, Damage damage)
{
    const std::u16string_view text = element.Get(property);
    // A brace begins a reference, not commands. Such text, like a missing attribute, is left to
    // FindValue, and if that finds nothing the result is empty.
    if (!text.empty() && !text.starts_with(u'{')) return CCommandReader(text).Read(damage);
    const SMarkup geometry = scope.FindValue(element, property);
    return geometry ? ReadPathGeometry(scope, geometry, damage) : SGeometry();
}

} // namespace

SGeometry ParsePathData(std::u16string_view text)
{
    return CCommandReader(text).Read(Damage::IsAnError);
}

SGeometry ReadGeometry(const CResourceStack& scope, SMarkup element)
{
    return ReadProperty(scope, element, u"Data", Damage::LeavesTheRest);
}

SGeometry ReadClip(const CResourceStack& scope, SMarkup element)
{
    try {
        // Asking for an error at the first damage makes the clip whole or absent, never partial.
        // To the caller an unreadable clip looks like none at all; only the log tells them apart.
        return ReadProperty(scope, element, u"Clip", Damage::IsAnError);
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        Log::WriteLine(1, "XPS clip can't be read");
        return {};
    }
}

} // namespace QV::XPS
