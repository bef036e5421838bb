// Reshapes one object of a page: point by point, or by its frame.
#pragma once

#include "content/objects/RichTrunk.h"
#include "content/objects/RichVector.h"
#include "content/objects/ShapeBase.h"
#include "content/paint/FigureShape.h"
#include "viewer/canvas/Canvas.h"
#include "viewer/tracking/Tracker.h"

namespace QV::Viewer {

/// The tool that edits the content of pages. It brings pointer and drawing to the shape tool, and lets go of it when
/// something else is selected.
class IShapeToolOwner {
public:
    /// With `pages` the object has changed, else what is drawn over it.
    virtual void Invalidate(bool pages) = 0;
    virtual void NotifyFigureChanged() = 0;
    virtual void NotifyShapeCreated() = 0;
    virtual void NotifyShapeChanged() = 0;

protected:
    ~IShapeToolOwner() = default;
};

/// Lines, polylines and polygons have a handle at each point, and their edges can be dragged; all other figures have a
/// frame, and shapes handles of their own. Selecting changes nothing, and each drag is one step to undo.
///
/// Points are pixels of the view. Handles are hit where they were drawn last.
class CRichShapeTool {
public:
    using TrunkPtr = ISmartPtr<Content::IObjectTrunk>;
    /// An object's box before it was turned, and its place without the turn.
    struct Frame {
        qv_rect rect;
        double angle = 0;
        qv_matrix matrix;
    };

    /// Without an object a new shape is to be drawn: the owner attaches it. The matrix leads from the content to the
    /// page as it is shown at zoom 1.
    CRichShapeTool(IShapeToolOwner& owner, CTracker& tracker, CCanvas& canvas, std::int32_t page,
                   const qv_matrix& content_matrix, const TrunkPtr& object);
    ~CRichShapeTool();
    CRichShapeTool(const CRichShapeTool&) = delete;
    CRichShapeTool& operator=(const CRichShapeTool&) = delete;

    void SetScroller(IAutoScroller* scroller) { scroller_ = scroller; }
    /// A shape, which may be the one that is being drawn.
    void AttachObject(const TrunkPtr& object);

    bool OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message);
    void Draw(Graphics::IDrawingContextEx& context);
    /// See `CTracker::GetCursor`; 0 for none.
    std::uint32_t GetCursorAt(const qv_point& point) const;
    /// The point lies beside the object.
    bool IsOutside(const qv_point& point) const;

    /// Around what is seen, or around all that the object paints.
    static Frame ComputeFrame(Content::IObjectTrunk& object, bool seen_only = true);
    /// Moves the points of the only figure of a path, through a path of its own, so that it can be undone.
    static void MoveVertices(Content::CRichVector& vector, const std::vector<qv_point>& vertices, bool closed);

private:
    enum class Drag { None, Vertex, Edge };

    bool IsAlive() const { return object_ && object_->IsValid(); }
    bool HasVertices() const;
    bool IsClosed() const { return kind_ == Content::FigureShape::Polygon; }
    void ReadFigure();
    std::vector<qv_point> ReadVertices() const;
    qv_matrix GetContentView() const;
    qv_matrix GetObjectView() const { return object_->GetMatrix() * GetContentView(); }
    double GetTolerance() const { return tracker_.GetHitMargin() + tracker_.CTrackerStyle::GetHandleLook().size; }

    std::vector<qv_point> GetDraggedVertices() const;
    void DrawVertices(Graphics::IDrawingContextEx& context);
    void DrawFrame(Graphics::IDrawingContextEx& context);
    bool SendToVertices(const qv_point& point, std::uint32_t message);
    bool SendToFrame(const qv_point& point, std::uint32_t message);
    bool SendToShape(const qv_point& point, std::uint32_t message);
    bool PressShape(const qv_point& point);
    bool MoveShape(const qv_point& point, std::uint32_t message);
    bool ReleaseShape(const qv_point& point);

    std::int32_t FindVertex(const qv_point& point) const;
    std::int32_t FindEdge(const qv_point& point) const;
    qv_point ToFigure(const qv_point& point, bool snaps) const;
    void WriteVertices(const std::vector<qv_point>& vertices);
    void MoveObject(const qv_matrix& matrix);
    void ApplyFrame(std::uint32_t hit);

    IShapeToolOwner& owner_;
    CTracker& tracker_;
    CCanvas& canvas_;
    IAutoScroller* scroller_ = nullptr;
    const std::int32_t page_;
    const qv_rect page_rect_;
    const qv_matrix content_matrix_;
    const bool had_modifiers_;
    /// A shape is being drawn that wasn't there before.
    const bool is_creating_;

    TrunkPtr object_;
    /// One of the two, or none.
    Content::CRichVector* vector_ = nullptr;
    Content::CBaseShape* shape_ = nullptr;
    Content::FigureShape kind_ = Content::FigureShape::Empty;
    /// Only its whole shape can be changed: it gets a frame, and nothing to take hold of.
    bool is_part_ = false;

    // Of a figure that is edited point by point. Places are those of the last drawing.
    std::vector<qv_point> seen_vertices_;
    std::vector<qv_rect> handles_;
    Drag drag_ = Drag::None;
    std::int32_t active_ = -1;
    qv_point pressed_;
    qv_point current_;

    // Of a shape.
    std::int32_t handle_ = -1;
    std::int32_t hot_handle_ = -1;
    bool is_dragging_ = false;
    bool has_moved_ = false;
    ISmartPtr<IUndoTransaction> step_;
};

} // namespace QV::Viewer
