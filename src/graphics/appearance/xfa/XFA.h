// A page of an XML form as its layout left it. Whoever lays such forms out fills this; the renderer only asks.
//
// Lengths are points with y down. A rectangle lies in what its parent has inside of its margins. Nodes belong to the
// page and last as long. Texts with formatting come without it.
#pragma once

#include "graphics/contexts/DrawingContext.h"
#include "platform/text/TextAlignment.h"
#include "system/text/Layout.h"

#include <array>
#include <variant>

namespace QV::XFA {

enum class Presence : std::uint32_t {
    Visible,
    /** Keeps its place. */ Invisible,
    /** Others take its place where they flow. */ Hidden
};

struct Margins {
    double left = 0, top = 0, right = 0, bottom = 0;

    /// What they leave of a rectangle.
    qv_rect Cut(const qv_rect& rect) const
    {
        return {rect.x + left, rect.y + top, std::max(rect.width - left - right, 0.0),
                std::max(rect.height - top - bottom, 0.0)};
    }
};

// Lines and areas.

/// Raised, lowered, etched and embossed lines are solid.
struct Edge {
    Presence presence = Presence::Visible;
    double thickness = 0.5;
    Graphics::DashCode dash = Graphics::DashCode::Solid;
    /// Of the end where the line begins; the other one is flat.
    Drawing::Cap cap = Drawing::Cap::Flat;
    CColorValue color{ColorKind::RGB8};
};

/// Top, right, bottom and left. Without a second one the first goes around the whole rectangle.
using Edges = std::array<std::optional<Edge>, 4>;

/// Layouts know the numbers, here and below.
enum class FillKind : std::uint32_t {
    Solid = 60,
    Linear = 61,
    Radial = 62,
    // These two are as plain as solid ones.
    Pattern = 63,
    Stipple = 64
};
enum class GradientDirection : std::uint32_t { ToRight, ToLeft, ToBottom, ToTop };

struct Fill {
    FillKind kind = FillKind::Solid;
    CColorValue color{ColorKind::RGB8};
    /// Of the far end of a gradient.
    CColorValue end_color{ColorKind::RGB8};
    GradientDirection direction = GradientDirection::ToRight;
};

/// On which side of the rectangle its lines lie, seen along their way around.
enum class Hand : std::uint32_t { Even, /** Outside. */ Left, /** Inside. */ Right };

struct Border {
    Presence presence = Presence::Visible;
    bool is_printable = true;
    Hand hand = Hand::Even;
    Edges edges{};
    std::optional<Fill> fill{};
    Margins margins{};
};

// What nodes show.

struct Font {
    std::u16string family = u"Courier";
    double size = 10;
    std::uint32_t weight = 400;
    bool is_italic = false;
    CColorValue color{ColorKind::RGB8};
    /// Of letters, in percent.
    std::uint32_t horizontal_scale = 100, vertical_scale = 100;
};

struct Para {
    /// Nothing is justified.
    TextAlignment alignment = TextAlignment::Left;
    Text::VerticalAlignment vertical_alignment = Text::VerticalAlignment::Top;
    Margins margins{};
    /// 0 for that of the font.
    double line_height = 0;
};

enum class ImageAspect : std::uint32_t { /** Fills the rectangle. */ None, Fit, Actual, Width, Height };

struct ImageValue {
    ISmartPtr<Graphics::IBitmapDataEx> image;
    ImageAspect aspect = ImageAspect::Fit;
};
/// Lies where its node's rectangle lies, not inside of that.
struct LineValue {
    qv_point from, to;
    std::optional<Edge> edge{};
};
struct RectangleValue {
    Edges edges{};
    std::optional<Fill> fill{};
};
struct ArcValue {
    /// Counts for whole circles.
    bool is_circular = false;
    /// In degrees, anticlockwise from the right.
    double start = 0, sweep = 360;
    std::optional<Edge> edge{};
    std::optional<Fill> fill{};
};
using Value = std::variant<std::monostate, std::u16string, ImageValue, LineValue, RectangleValue, ArcValue>;

enum class Placement : std::uint32_t { Left, Right, Top, Bottom, Inline };

struct Caption {
    Presence presence = Presence::Visible;
    Placement placement = Placement::Left;
    /// How much of the field it takes; 0 for as much as its text needs.
    double reserve = 0;
    Margins margins{};
    /// Its node's without one.
    std::optional<Font> font{};
    Para para{};
    Value value{};
};

enum class WidgetKind : std::uint32_t {
    /** Whatever shows a text: numbers, dates, barcodes and signatures, too. */ Text = 0,
    Button = 42,
    CheckButton = 43,
    ChoiceList = 44,
    ImageEdit = 46,
    Password = 48
};

struct Widget {
    WidgetKind kind = WidgetKind::Text;
    std::optional<Border> border{};
    Margins margins{};
    /// Its text is broken into lines.
    bool is_multiline = false;

    // Of check buttons.

    /// 0 for a cross, or a dot in round ones.
    char32_t mark = 0;
    bool is_round = false;
    double size = 10;
};

class IChoices {
public:
    virtual bool IsDropDown() const = 0;
    virtual bool IsMultiSelect() const = 0;
    virtual std::uint32_t GetItemCount() const = 0;
    virtual std::u16string GetItem(std::uint32_t index) const = 0;
    virtual bool IsSelected(std::uint32_t index) const = 0;
    virtual std::optional<std::uint32_t> GetSelectedIndex() const = 0;
    /// What was typed instead of choosing an item.
    virtual std::optional<std::u16string> GetEntry() const = 0;

protected:
    ~IChoices() = default;
};

// The tree.

enum class ObjectKind : std::uint32_t { Draw = 1, Field = 2, Area = 3, Subform = 4, ContentArea = 67 };

/// Subforms are an `INodeGroup`, content areas an `IContent`, the others an `I…Node` of their name.
class IObject {
public:
    virtual ObjectKind GetKind() const = 0;

protected:
    ~IObject() = default;
};
using ObjectList = std::vector<const IObject*>;

class INode : public IObject {
public:
    virtual Presence GetPresence() const = 0;
    virtual bool IsPrintable() const = 0;
    virtual std::optional<Border> GetBorder() const = 0;
    virtual qv_rect GetRect() const = 0;
    virtual Margins GetMargins() const = 0;

protected:
    ~INode() = default;
};

/// A text, a picture or a shape that nobody fills in.
class IDrawNode : public INode {
public:
    virtual Font GetFont() const = 0;
    virtual Para GetPara() const = 0;
    /// Before its parent's space.
    virtual qv_matrix GetTransform() const = 0;
    virtual std::optional<Caption> GetCaption() const = 0;
    virtual Value GetValue() const = 0;

protected:
    ~IDrawNode() = default;
};

class IFieldNode : public IDrawNode {
public:
    virtual std::optional<Widget> GetWidget() const = 0;

    // What its widget shows of the data.

    virtual bool IsOn() const { return false; }
    virtual const IChoices* GetChoices() const { return nullptr; }
    /// As `IAppFactory::CreateWICObject` reads it. Kept by the field, so that repainting costs no decoding.
    virtual ISmartPtr<Graphics::IBitmapDataEx> GetImage() const { return nullptr; }
    /// Its value stands there without one.
    virtual std::optional<std::u16string> GetFormattedText() const { return std::nullopt; }

protected:
    ~IFieldNode() = default;
};

class IAreaNode : public INode {
public:
    virtual ObjectList GetChildren() const = 0;

protected:
    ~IAreaNode() = default;
};

enum class SubformLayout : std::uint32_t { Positioned, TopToBottom, LeftToRight, RightToLeft, Table };

struct TableCell {
    const INode* node = nullptr;
    /// In columns; at least one.
    std::int32_t span = 1;
};
struct TableRow {
    /// Hidden ones take no space.
    Presence presence = Presence::Visible;
    std::optional<Border> border{};
    qv_size size{};
    /// The last cell stands at the left.
    bool is_right_to_left = false;
    std::vector<TableCell> cells{};
};
struct Table {
    std::vector<double> column_widths;
    std::vector<TableRow> rows;
};

class INodeGroup : public IAreaNode {
public:
    virtual SubformLayout GetLayout() const = 0;
    virtual Table GetTable() const { return {}; }

protected:
    ~INodeGroup() = default;
};

/// Where a page shows the flowing content of its form.
class IContent : public IObject {
public:
    virtual bool IsPrintable() const = 0;
    virtual qv_rect GetRect() const = 0;
    virtual ObjectList GetObjects() const = 0;

protected:
    ~IContent() = default;
};

class IPage {
public:
    /// Content areas are drawn on top of all others.
    virtual ObjectList GetObjects() const = 0;

protected:
    ~IPage() = default;
};

} // namespace QV::XFA
