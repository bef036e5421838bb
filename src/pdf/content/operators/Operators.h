// One class an operator, with its operands as fields. `_a` stands for "*", q_1 and q_2 for the quote operators.
#pragma once

#include "base/Matrix.h"
#include "pdf/content/operators/Operand.h"

#include <tuple>

namespace QV::PDF {
class IStreamWriter;
}

namespace QV::PDF::Content {

// The table gives each operator its number. Visit and GetKeyword expand the same table, so a new
// row also needs a class called Operator_ plus its name. Numbers must fit into 8 bits.
enum class OperatorId : std::uint8_t {
#define X(keyword, name, id) name = id,
#include "pdf/content/operators/OperatorTable.inc"
#undef X
};

/// Ends a path, with a mark or, as `n` does, without one.
constexpr bool EndsPath(OperatorId id)
{
    // W, W_a and h fall to the default: the path is still there after them.
    switch (id) {
    case OperatorId::b:
    case OperatorId::B:
    case OperatorId::b_a:
    case OperatorId::B_a:
    case OperatorId::f:
    case OperatorId::F:
    case OperatorId::f_a:
    case OperatorId::s:
    case OperatorId::S:
    case OperatorId::n: return true;
    default: return false;
    }
}

constexpr bool ShowsText(OperatorId id)
{
    // Operators that only set the font, the spacing or the position of text answer false.
    return id == OperatorId::Tj || id == OperatorId::TJ || id == OperatorId::q_1 || id == OperatorId::q_2;
}

/// Leaves marks of its own: a path, text, a shading or an inline image. `Do` shows what stands elsewhere.
constexpr bool Paints(OperatorId id)
{
    // Judges by the id alone. Text in an invisible rendering mode, or an empty string, still
    // counts as painting.
    return (EndsPath(id) && id != OperatorId::n) || ShowsText(id) || id == OperatorId::sh || id == OperatorId::BI;
}

// There are no virtual functions: the id is the only record of the real class, and Visit casts by
// it. Changing the id of an existing operator would make that cast wrong, and copying a plain
// IOperator loses the operands.
struct IOperator {
    OperatorId id;
    OperatorId GetId() const { return id; }

protected:
    explicit constexpr IOperator(OperatorId own) : id(own) {}
};

/// Operands that are read and written in order; `Fields` names the members.
template<OperatorId Id>
struct Operator : IOperator {
    // The id as a constant of the class lets templates such as GetKeyword choose at compile time,
    // without an object.
    static constexpr OperatorId ID = Id;
    constexpr Operator() : IOperator(Id) {}
};

// The macros leave out the last semicolon, which the place of use supplies. This one is for
// operators without operands: the empty tuple makes the writer go straight to the keyword.
#define QV_PLAIN(name)                                                                                                 \
    struct Operator_##name : Operator<OperatorId::name> {                                                              \
        static constexpr auto Fields() { return std::tuple(); }                                                        \
    }
// Takes a double and narrows it to float. The constructor is explicit, so a bare number can't turn
// into an operator by accident.
#define QV_NUMBER(name, field)                                                                                         \
    struct Operator_##name : Operator<OperatorId::name> {                                                              \
        float field = 0;                                                                                               \
        Operator_##name() = default;                                                                                   \
        explicit Operator_##name(double value) : field(float(value)) {}                                                \
        static constexpr auto Fields() { return std::tuple(&Operator_##name::field); }                                 \
    }
// The integer type picks the overload of WriteField that writes a whole number, so these operands
// never pass through float formatting.
#define QV_INTEGER(name, field)                                                                                        \
    struct Operator_##name : Operator<OperatorId::name> {                                                              \
        std::int32_t field = 0;                                                                                        \
        Operator_##name() = default;                                                                                   \
        explicit Operator_##name(std::int32_t value) : field(value) {}                                                 \
        static constexpr auto Fields() { return std::tuple(&Operator_##name::field); }                                 \
    }
// Stores only a view: the bytes must outlive the operator. Name is declared further down, which
// works because the macro is expanded only after it.
#define QV_NAME(operator_name, field)                                                                                  \
    struct Operator_##operator_name : Operator<OperatorId::operator_name> {                                            \
        Name field;                                                                                                    \
        Operator_##operator_name() = default;                                                                          \
        explicit Operator_##operator_name(std::string_view value) : field{value} {}                                    \
        static constexpr auto Fields() { return std::tuple(&Operator_##operator_name::field); }                        \
    }

/// The bytes of a name or string in the content's heap. Without data the operand is missing.
struct Name : std::string_view {};
// A type apart from Name although both hold the same thing: the type alone tells WriteField
// whether to write a name or a string.
struct String : std::string_view {};

// Painting paths
QV_PLAIN(b);
QV_PLAIN(B);
QV_PLAIN(b_a);
QV_PLAIN(B_a);
QV_PLAIN(f);
QV_PLAIN(F);
QV_PLAIN(f_a);
QV_PLAIN(n);
QV_PLAIN(s);
QV_PLAIN(S);
QV_PLAIN(W);
QV_PLAIN(W_a);

// Making paths
struct Operator_m : Operator<OperatorId::m> {
    float x = 0, y = 0;
    // The order in this tuple is the order in the content stream. All members are floats, so
    // swapping two would compile and silently change the drawing. The same holds for each Fields
    // below.
    static constexpr auto Fields() { return std::tuple(&Operator_m::x, &Operator_m::y); }
};
struct Operator_l : Operator<OperatorId::l> {
    float x = 0, y = 0;
    static constexpr auto Fields() { return std::tuple(&Operator_l::x, &Operator_l::y); }
};
struct Operator_c : Operator<OperatorId::c> {
    float x1 = 0, y1 = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0;
    static constexpr auto Fields()
    {
        using T = Operator_c;
        return std::tuple(&T::x1, &T::y1, &T::x2, &T::y2, &T::x3, &T::y3);
    }
};
struct Operator_v : Operator<OperatorId::v> {
    // Numbered as in Operator_c, with the first control point left out because it is the current
    // point. To make a full curve of this, that point has to be known.
    float x2 = 0, y2 = 0, x3 = 0, y3 = 0;
    static constexpr auto Fields()
    {
        using T = Operator_v;
        return std::tuple(&T::x2, &T::y2, &T::x3, &T::y3);
    }
};
struct Operator_y : Operator<OperatorId::y> {
    // Here the second control point is left out, because it is the same as the end point. The full
    // curve has x3 and y3 in place of x2 and y2.
    float x1 = 0, y1 = 0, x3 = 0, y3 = 0;
    static constexpr auto Fields()
    {
        using T = Operator_y;
        return std::tuple(&T::x1, &T::y1, &T::x3, &T::y3);
    }
};
struct Operator_re : Operator<OperatorId::re> {
    // Width and height are kept as given and may be negative, so x and y needn't be the lower left
    // corner.
    float x = 0, y = 0, width = 0, height = 0;
    static constexpr auto Fields()
    {
        using T = Operator_re;
        return std::tuple(&T::x, &T::y, &T::width, &T::height);
    }
};
QV_PLAIN(h);

// Graphics state
QV_PLAIN(q);
QV_PLAIN(Q);
/// Six numbers whose exact size counts: a scale may be very small.
template<OperatorId Id>
struct MatrixOperator : Operator<Id> {
    // The default is the identity and not all zeros, which would squash everything drawn under it
    // to a point.
    float a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;
    MatrixOperator() = default;
    // Narrows each number to float. Digits lost here don't come back through GetMatrix.
    explicit MatrixOperator(const qv_matrix& m)
        : a(float(m.a)),
          b(float(m.b)),
          c(float(m.c)),
          d(float(m.d)),
          e(float(m.e)),
          f(float(m.f))
    {}
    // WriteFields looks for a method of this name to decide that all six numbers are written
    // exactly. Under another name the class would still compile, but take the usual way through
    // Fields.
    qv_matrix GetMatrix() const { return {a, b, c, d, e, f}; }
    static constexpr auto Fields()
    {
        using T = MatrixOperator;
        return std::tuple(&T::a, &T::b, &T::c, &T::d, &T::e, &T::f);
    }
};
struct Operator_cm : MatrixOperator<OperatorId::cm> {
    using MatrixOperator::MatrixOperator;
};
struct Operator_Tm : MatrixOperator<OperatorId::Tm> {
    using MatrixOperator::MatrixOperator;
};
QV_NUMBER(w, width);
QV_INTEGER(J, cap);
QV_INTEGER(j, join);
QV_NUMBER(M, limit);
struct Operator_d : Operator<OperatorId::d> {
    // Null means that the operand is missing. An empty array is a value of its own: a line without
    // dashes.
    COperandArray* dashes = nullptr;
    float phase = 0;
    static constexpr auto Fields() { return std::tuple(&Operator_d::dashes, &Operator_d::phase); }
};
QV_NAME(ri, intent);
QV_NUMBER(i, flatness);
QV_NAME(gs, name);

// Colour
QV_NAME(CS, name);
QV_NAME(cs, name);
QV_NUMBER(G, gray);
QV_NUMBER(g, gray);
template<OperatorId Id>
struct RGBOperator : Operator<Id> {
    float r = 0, g = 0, b = 0;
    // The pointers belong to this template, but they apply to the classes derived from it as well,
    // so those need no list of their own.
    static constexpr auto Fields() { return std::tuple(&RGBOperator::r, &RGBOperator::g, &RGBOperator::b); }
};
struct Operator_RG : RGBOperator<OperatorId::RG> {};
struct Operator_rg : RGBOperator<OperatorId::rg> {};
template<OperatorId Id>
struct CMYKOperator : Operator<Id> {
    // All zeros mean no ink here, whereas in RGBOperator they mean black.
    float c = 0, m = 0, y = 0, k = 0;
    static constexpr auto Fields()
    {
        using T = CMYKOperator;
        return std::tuple(&T::c, &T::m, &T::y, &T::k);
    }
};
struct Operator_K : CMYKOperator<OperatorId::K> {};
struct Operator_k : CMYKOperator<OperatorId::k> {};
/// Up to 32 components, a pattern, or both.
template<OperatorId Id>
struct ColorOperator : Operator<Id> {
    // Not owned, and it must lead to at least `count` floats. It may be null when the count is 0.
    const float* components = nullptr;
    // The number of operands varies, which a fixed tuple can't express. That is why this class has
    // no Fields and the writer has an overload for it.
    std::uint32_t count = 0;
    // Has no data when the colour is given by components alone.
    Name pattern;
};
struct Operator_SC : ColorOperator<OperatorId::SC> {};
struct Operator_SCN : ColorOperator<OperatorId::SCN> {};
/// Made for "sc" as well.
struct Operator_scn : ColorOperator<OperatorId::scn> {};
QV_NAME(sh, name);

// Pictures and forms
QV_NAME(Do, name);
struct Operator_BI : Operator<OperatorId::BI> {
    // Must be set before the operator is written, if only to an empty dictionary: the writer reads
    // it without a test.
    COperandDict* parameters = nullptr;
    // The bytes between the keywords, still encoded by the filters that the parameters name. The
    // view doesn't own them.
    std::string_view data;
};

// Text
QV_PLAIN(BT);
QV_PLAIN(ET);
QV_NUMBER(Tc, spacing);
QV_NUMBER(Tw, spacing);
QV_NUMBER(Tz, scale);
QV_NUMBER(TL, leading);
struct Operator_Tf : Operator<OperatorId::Tf> {
    // The key of the font in the resources, not the name of the typeface. It comes before the
    // size.
    Name font;
    float size = 0;
    static constexpr auto Fields() { return std::tuple(&Operator_Tf::font, &Operator_Tf::size); }
};
QV_INTEGER(Tr, mode);
QV_NUMBER(Ts, rise);
struct Operator_Td : Operator<OperatorId::Td> {
    float x = 0, y = 0;
    static constexpr auto Fields() { return std::tuple(&Operator_Td::x, &Operator_Td::y); }
};
struct Operator_TD : Operator<OperatorId::TD> {
    // The same operands as Operator_Td, but not interchangeable with it: this one also sets the
    // leading to -y, so a y of -14 gives a leading of 14.
    float x = 0, y = 0;
    static constexpr auto Fields() { return std::tuple(&Operator_TD::x, &Operator_TD::y); }
};
QV_PLAIN(T_a);
struct Operator_Tj : Operator<OperatorId::Tj> {
    String text;
    static constexpr auto Fields() { return std::tuple(&Operator_Tj::text); }
};
struct Operator_TJ : Operator<OperatorId::TJ> {
    // Strings mixed with numbers that move the next glyph. The type admits other kinds too, so
    // readers have to look at the kind of each item.
    COperandArray* items = nullptr;
    static constexpr auto Fields() { return std::tuple(&Operator_TJ::items); }
};
struct Operator_q_1 : Operator<OperatorId::q_1> {
    String text;
    static constexpr auto Fields() { return std::tuple(&Operator_q_1::text); }
};
struct Operator_q_2 : Operator<OperatorId::q_2> {
    // Word spacing comes first in the content stream, then character spacing, then the text.
    float word_spacing = 0, character_spacing = 0;
    String text;
    static constexpr auto Fields()
    {
        using T = Operator_q_2;
        return std::tuple(&T::word_spacing, &T::character_spacing, &T::text);
    }
};
struct Operator_d0 : Operator<OperatorId::d0> {
    float wx = 0, wy = 0;
    static constexpr auto Fields() { return std::tuple(&Operator_d0::wx, &Operator_d0::wy); }
};
struct Operator_d1 : Operator<OperatorId::d1> {
    float wx = 0, wy = 0, llx = 0, lly = 0, urx = 0, ury = 0;
    static constexpr auto Fields()
    {
        using T = Operator_d1;
        return std::tuple(&T::wx, &T::wy, &T::llx, &T::lly, &T::urx, &T::ury);
    }
};

// Marked content
QV_NAME(BMC, tag);
QV_NAME(MP, tag);
/// The property list stands here or in the resources.
template<OperatorId Id>
struct MarkOperator : Operator<Id> {
    // There is no Fields here, since a tuple would write both forms of the properties. The writer
    // picks one of them.
    Name tag;
    Name properties_name;
    // Null if the properties are named or missing. A name with data takes precedence over it.
    COperandDict* properties = nullptr;
};
struct Operator_BDC : MarkOperator<OperatorId::BDC> {};
struct Operator_DP : MarkOperator<OperatorId::DP> {};
QV_PLAIN(EMC);
QV_PLAIN(BX);
QV_PLAIN(EX);

#undef QV_PLAIN
#undef QV_NUMBER
#undef QV_INTEGER
#undef QV_NAME

/// Calls `action` with the operator in its own class.
template<class Action>
decltype(auto) Visit(const IOperator& op, Action&& action)
{
    // The action is compiled for each class in the table and must return the same type for all of
    // them. What suits only some classes belongs behind `if constexpr`, as in WriteOperator.
    switch (op.id) {
#define X(keyword, name, id)                                                                                           \
    case OperatorId::name:                                                                                             \
        return action(static_cast<const Operator_##name&>(op));
#include "pdf/content/operators/OperatorTable.inc"
#undef X
    }
    // An id outside the table is undefined behaviour here, so operators must be made through their
    // own classes.
    __builtin_unreachable();
}

/// As it stands in a content stream, with a line end behind it.
void WriteOperator(IStreamWriter& writer, const IOperator& op);
// Writes one value without a line end. A Null operand becomes the word null, while a missing field
// of an operator writes nothing.
void WriteOperand(IStreamWriter& writer, const COperand& operand);

} // namespace QV::PDF::Content
