// Pages of XML forms as renderings of a drawing context.
#include "base/Guards.h"
#include "graphics/appearance/xfa/XFAItems.h"
#include "graphics/pages/ContentPainter.h"
#include "graphics/pages/PDFRendering.h"

namespace QV::Graphics {

using namespace XFA;

namespace {

/// Goes through the tree and gives each node its place.
class CXFAPageWalk {
public:
    // The context needs a target by now, since GetTarget throws without one. The initializers
    // follow the order of the members: items_ takes its drawing context from shapes_, so shapes_
    // has to exist first.
    CXFAPageWalk(IDrawingContextEx& context, bool is_printing)
        : target_(context.GetTarget()),
          shapes_(context, is_printing),
          items_(shapes_)
    {}

    void DrawPage(const IPage& page);
    // Joins what the walk gave up on with what the items themselves couldn't draw.
    std::uint32_t GetResultCode() const { return result_code_ | items_.GetResultCode(); }

private:
    /// What follows counts from the corner of a rectangle.
    class CInside {
    public:
        // The state is guarded before the body changes the transform, so the end of the scope
        // brings the former one back. The translation applies first and the old transform after
        // it, so nested corners add up: a container at (10, 20) within one at (100, 50) has its
        // corner at (110, 70).
        CInside(Drawing::Target& target, const qv_rect& rect) : state_(target)
        {
            target.SetTransform(qv_matrix::Translation(rect.x, rect.y) * target.GetTransform());
        }

    private:
        Drawing::StateGuard state_;
    };

    void DrawContentArea(const IContent& area);
    void DrawNode(const INode& node, const qv_rect& rect);
    void DrawContainer(const IAreaNode& node, const qv_rect& rect);
    void DrawPlaced(const ObjectList& objects);
    void DrawStacked(const ObjectList& objects);
    void DrawInLines(const ObjectList& objects, double width, bool is_right_to_left);
    void DrawTable(const Table& table);
    void DrawCells(const TableRow& row, const std::vector<double>& column_widths, double top);

    Drawing::Target& target_;
    // Has to stay above items_, which keeps a reference to it.
    const CXFAShapes shapes_;
    CXFAItems items_;
    /// Those that are being drawn, from the outside in.
    std::vector<const INode*> entered_;
    // One budget for the whole walk, whatever the depth. A node that is reached twice takes from
    // it twice.
    CStepBudget nodes_left_{Limits::FormNodes};
    std::uint32_t result_code_ = 0;
};

/// Null for what isn't drawn by itself.
const INode* GetNode(const IObject* object)
{
    // A content area is an IContent and no INode, so the cast would be wrong for it. Null entries
    // of a list end up as null too, and callers skip both alike.
    return object && object->GetKind() != ObjectKind::ContentArea ? static_cast<const INode*>(object) : nullptr;
}

void CXFAPageWalk::DrawPage(const IPage& page)
{
    const ObjectList objects = page.GetObjects();
    // The page's own objects come first and the content areas after them, so what stands in an
    // area covers the page's own objects where they overlap. DrawPlaced passes over the areas,
    // hence the second loop.
    DrawPlaced(objects);
    for (const IObject* object : objects)
        if (object && object->GetKind() == ObjectKind::ContentArea)
            DrawContentArea(static_cast<const IContent&>(*object));
}

void CXFAPageWalk::DrawContentArea(const IContent& area)
{
    // On paper an area that isn't printable takes all its contents with it, whatever they say of
    // themselves.
    if (shapes_.IsPrinting() && !area.IsPrintable()) return;
    const CInside inside(target_, area.GetRect());
    DrawPlaced(area.GetObjects());
}

void CXFAPageWalk::DrawNode(const INode& node, const qv_rect& rect)
{
    // Invisible nodes end here as well as hidden ones. Whether they take up room has been settled
    // by the layout that called. They cost nothing of the budget, as this comes before it.
    if (node.GetPresence() != Presence::Visible || (shapes_.IsPrinting() && !node.IsPrintable())) return;
    // A node that is found among those being drawn contains itself and would never end. The list
    // is no longer than the depth allows, so searching it stays cheap. The budget is asked last,
    // so that a node refused for another reason takes nothing from it.
    if (entered_.size() >= Limits::FormDepth || std::ranges::count(entered_, &node) || !nodes_left_.TryTake()) {
        result_code_ |= RenderFailure::TooMuch;
        return;
    }
    entered_.push_back(&node);
    // Caught at each node, so an error costs only the rest of the innermost one. The guards of the
    // calls in between have put transform and clip back by then, and its siblings are drawn in
    // their right places.
    try {
        switch (node.GetKind()) {
        case ObjectKind::Draw: items_.DrawDraw(static_cast<const IDrawNode&>(node), rect); break;
        case ObjectKind::Field: items_.DrawField(static_cast<const IFieldNode&>(node), rect); break;
        case ObjectKind::Area:
        case ObjectKind::Subform: DrawContainer(static_cast<const IAreaNode&>(node), rect); break;
        case ObjectKind::ContentArea: break;
        }
    } catch (const CException& error) {
        // The rest shows all the same. Only pictures come from files.
        if (error.GetCode() == Error::OutOfMemory) throw;
        result_code_ |= RenderFailure::Image;
    }
    // Reached after a caught error too. A node left in the list would look like its own ancestor
    // when it is drawn again.
    entered_.pop_back();
}

void CXFAPageWalk::DrawContainer(const IAreaNode& node, const qv_rect& rect)
{
    // Border and margins count from the parent's corner, so both come before the origin moves to
    // the content.
    shapes_.DrawBorder(node.GetBorder(), rect);
    const qv_rect content = node.GetMargins().Cut(rect);
    const CInside inside(target_, content);
    // A plain area has no layout of its own. Only the other kind may be cast to a group.
    if (node.GetKind() == ObjectKind::Area) return DrawPlaced(node.GetChildren());
    const auto& group = static_cast<const INodeGroup&>(node);
    switch (const SubformLayout layout = group.GetLayout()) {
    case SubformLayout::Positioned: return DrawPlaced(group.GetChildren());
    case SubformLayout::TopToBottom: return DrawStacked(group.GetChildren());
    case SubformLayout::LeftToRight:
    case SubformLayout::RightToLeft:
        return DrawInLines(group.GetChildren(), content.width, layout == SubformLayout::RightToLeft);
    case SubformLayout::Table: return DrawTable(group.GetTable());
    }
}

void CXFAPageWalk::DrawPlaced(const ObjectList& objects)
{
    // Later objects cover earlier ones.
    for (const IObject* object : objects)
        if (const INode* node = GetNode(object)) DrawNode(*node, node->GetRect());
}

void CXFAPageWalk::DrawStacked(const ObjectList& objects)
{
    // Only the size of a node's rectangle counts here, not its position. A hidden node takes no
    // room, an invisible one leaves a gap: with heights of 20, 30 and 10 the third node begins at
    // 50 if the second is invisible, and at 20 if it is hidden.
    double top = 0;
    for (const IObject* object : objects) {
        const INode* node = GetNode(object);
        if (!node || node->GetPresence() == Presence::Hidden) continue;
        const qv_size size = node->GetRect().GetSize();
        DrawNode(*node, {0, top, size});
        top += size.height;
    }
}

void CXFAPageWalk::DrawInLines(const ObjectList& objects, double width, bool is_right_to_left)
{
    // In a width of 100, nodes 40, 40 and 30 wide go to 0 and 40, and the third, which would reach
    // 110, begins a new line at 0. From right to left they go to 60, 20 and 70.
    double used = 0, top = 0, line_height = 0;
    for (const IObject* object : objects) {
        const INode* node = GetNode(object);
        if (!node || node->GetPresence() == Presence::Hidden) continue;
        const qv_size size = node->GetRect().GetSize();
        // Thirds of a width fill it in spite of their rounding.
        if (used != 0 && used + size.width > width + GeometryTolerance) {
            top += std::exchange(line_height, 0);
            used = 0;
        }
        line_height = std::max(line_height, size.height);
        DrawNode(*node, {is_right_to_left ? width - used - size.width : used, top, size});
        used += size.width;
    }
}

void CXFAPageWalk::DrawTable(const Table& table)
{
    double top = 0;
    for (const TableRow& row : table.rows) {
        if (row.presence == Presence::Hidden) continue;
        // An invisible row draws neither border nor cells, but still pushes the following rows
        // down.
        if (row.presence == Presence::Visible) {
            shapes_.DrawBorder(row.border, {0, top, row.size});
            DrawCells(row, table.column_widths, top);
        }
        top += row.size.height;
    }
}

void CXFAPageWalk::DrawCells(const TableRow& row, const std::vector<double>& column_widths, double top)
{
    // Columns are always taken from the left. From right to left it is the cells that are read
    // from the last to the first. With columns of 50, 30 and 20, a first cell that spans two is 80
    // wide and the next one begins at 80. Cells beyond the last column get no width.
    qv_rect place(0, top, 0, row.size.height);
    std::size_t column = 0;
    for (std::size_t number = 0; number < row.cells.size(); ++number) {
        const TableCell& cell = row.cells[row.is_right_to_left ? row.cells.size() - 1 - number : number];
        place.width = 0;
        for (std::int32_t span = std::max(cell.span, 1); span > 0 && column < column_widths.size(); --span)
            place.width += column_widths[column++];
        std::optional<Drawing::ClipGuard> clip;
        if (!row.is_right_to_left) clip.emplace(target_, *Drawing::Geometry::CreateRectangle(place));
        if (cell.node) DrawNode(*cell.node, place);
        place.x += place.width;
    }
}

/// The whole page is one block.
class CXFARendering final : public IRenderer {
public:
    // The page is kept as a reference and has to outlive the rendering. The options are copied
    // because the drawing goes through a context of its own.
    CXFARendering(IDrawingContextEx& context, const IPage& page)
        : context_target_(&context.GetTarget()),
          context_(MakeRef<IDrawingContextEx>(CreateRenderTarget(context))),
          page_(page)
    {
        context_->SetOptions(context.GetOptions());
    }

    void StartRendering(const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags) override
    {
        Drawing::Target& target = context_->GetTarget();
        // The matrix applies first, then the transform that the context has when the rendering
        // starts. The clip is set after it, so the area is measured in the units of the page.
        target.SetTransform((matrix ? *matrix : qv_matrix()) * context_target_->GetTransform());
        if (area) area_.emplace(target, *Drawing::Geometry::CreateRectangle(*area));
        walk_.emplace(*context_, flags & (PDFRenderFlag::Printing | PDFRenderFlag::PrintableOnly));
    }
    bool RenderNextBlock() override
    {
        // Marked as drawn before the drawing begins, so a page that failed halfway isn't drawn
        // over itself by another call.
        if (walk_ && !std::exchange(is_drawn_, true)) walk_->DrawPage(page_);
        return false;
    }
    std::uint32_t GetResultCode() const override { return walk_ ? walk_->GetResultCode() : 0; }

private:
    Drawing::TargetPtr context_target_;
    ISmartPtr<IDrawingContextEx> context_;
    const IPage& page_;
    // Declared after the context, so that clip and walk are gone before the target they refer to.
    std::optional<Drawing::ClipGuard> area_;
    std::optional<CXFAPageWalk> walk_;
    bool is_drawn_ = false;
};

} // namespace

RendererPtr CreateXFARenderer(IDrawingContextEx& context, const IPage& page)
{
    return std::make_unique<CXFARendering>(context, page);
}

bool IDrawingContextEx::DrawXFAPage(const IPage& page, const qv_matrix* matrix, std::uint32_t flags)
{
    // The page is drawn on return, as starting a rendering also runs its first block and there is
    // only one.
    return StartRendering(CreateXFARenderer(*this, page), matrix, nullptr, flags);
}

} // namespace QV::Graphics
