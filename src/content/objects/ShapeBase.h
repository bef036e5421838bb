// What all shapes share: their numbers, their outline, and the handles by which they are dragged.
#pragma once

#include "content/Shapes.h"
#include "content/objects/RichGroup.h"
#include "content/objects/RichVector.h"
#include "graphics/contexts/DrawingContext.h"

#include <optional>

namespace QV::Content {

enum class HandleKind : std::uint32_t {
    None = 0,
    LowCorner = 3,
    LowRightCorner = 4,
    HighLeftCorner = 5,
    HighCorner = 6,
    Left = 7,
    Low = 8,
    Right = 9,
    High = 10,
    /// The shape itself, for moving it.
    Body = 11,
    Rotation = 12,
    /// Changes what only this kind of shape has.
    Adjustment = 13
};

/// How a viewer shows handles, and how near a pointer has to come to them. Lengths are pixels of the view.
class IHandleStyle {
public:
    virtual double GetHandleSize(HandleKind kind) const = 0;
    /// From the shape to the handle that turns it.
    virtual double GetHandleDistance() const = 0;
    virtual double GetHitMargin() const = 0;
    virtual Graphics::ShapeStyle GetFrameStyle() const = 0;
    /// Of the line to the handle that turns the shape.
    virtual Graphics::ShapeStyle GetConnectorStyle() const = 0;
    virtual void DrawHandle(Graphics::IDrawingContextEx& context, const qv_point& center, HandleKind kind) const = 0;

protected:
    ~IHandleStyle() = default;
};

/// Made by its group and as old as the content. Its numbers stand in the properties of the group's tag, from which it
/// is made again when the page is read; its outline is that of the group's first child.
///
/// Its own space: boxes have their centre at the origin and are not turned, lines begin there. `view` leads from the
/// group to the space of a point or a quadrilateral.
class CBaseShape {
public:
    struct State {
        qv_point origin;
        qv_size size;
        double angle = 0;
        std::u16string name;
        std::uint32_t corner_style = 0;
        double corners[2] = {};
    };
    struct Handle {
        qv_point position;
        HandleKind kind = HandleKind::None;
    };

    CBaseShape(const CBaseShape&) = delete;
    CBaseShape& operator=(const CBaseShape&) = delete;

    /// Null for an unknown kind.
    static CBaseShape* Create(CRichGroup& group, std::uint32_t kind);
    virtual IShapeObject& GetInterface() = 0;
    virtual ShapeKind GetKind() const = 0;

    /// For a new group.
    void InitNew();
    /// The numbers from the group's tag.
    void Load();

    /// On the shape, or nearer than `distance`.
    virtual bool HitTest(const qv_matrix& view, const qv_point& point, double distance) const = 0;
    virtual bool IntersectsQuad(const qv_matrix& view, const qv_quad& quad) const = 0;

    void Draw(Graphics::IDrawingContextEx& context, const qv_matrix& view, const IHandleStyle& style,
              bool with_handles) const;
    /// The handle under a point, or -1.
    std::int32_t HitTestHandles(const qv_matrix& view, const qv_point& point, const IHandleStyle& style) const;
    HandleKind GetHandleKind(std::uint32_t index) const;
    /// Before the shape itself is dragged.
    void BeginMove(const qv_matrix& view, const qv_point& point);
    /// Brings a handle to the point; false when nothing changes.
    bool MoveHandle(std::uint32_t index, const qv_matrix& view, const qv_point& point);

    CRichContent& GetRootContent() const { return group_.GetRootContent(); }
    const State& GetState() const { return state_; }
    void SetState(const State& state);
    void NotifyChanged();

protected:
    explicit CBaseShape(CRichGroup& group) : group_(group) {}
    ~CBaseShape() = default;

    template<class Setter>
    void Change(const Setter& change)
    {
        Edit(*this, [&] { change(state_); });
    }
    CRichGroup& GetOwner() const { return group_; }
    double GetLineWidth() const;

    virtual qv_size GetNewSize() const = 0;
    virtual void LoadExtra(const IMarkPropertiesEx&) {}
    virtual void SaveExtra(IMarkPropertiesEx&) const {}
    /// In the shape's own space.
    virtual void AddOutline(CPath& path) const = 0;
    /// From there to the group.
    virtual qv_matrix GetMatrix(bool turned) const = 0;
    /// Always the same ones in the same order. `distance` is that of the handle that turns the shape.
    virtual std::vector<Handle> GetHandles(double distance) const = 0;
    /// Where the line to that handle begins.
    virtual qv_point GetRotationAnchor() const { return {}; }
    virtual bool DragHandle(std::uint32_t index, HandleKind kind, const qv_point& point) = 0;

    State state_;
    /// Where the shape was taken hold of, from its centre.
    qv_point grip_;

private:
    /// Writes numbers and outline.
    void Save();
    /// Null when it is no vector object.
    CRichVector* GetFirstChild() const;

    CRichGroup& group_;
    /// Filled again for each change, so that dragging needs no more memory.
    CPath* outline_ = nullptr;
};

/// Gives a shape the interface of its kind.
template<class Interface, class Base>
class CShapeObject : public Interface, public Base {
public:
    IShapeObject& GetInterface() final { return *this; }
    ShapeKind GetShapeKind() const final { return this->GetKind(); }
    IRichGroup& GetGroup() const final { return this->GetOwner(); }
    qv_point GetOrigin() const final { return this->state_.origin; }
    void SetOrigin(const qv_point& origin) final
    {
        this->Change([&](CBaseShape::State& state) { state.origin = origin; });
    }
    qv_size GetSize() const final { return this->state_.size; }
    void SetSize(const qv_size& size) final
    {
        this->Change([&](CBaseShape::State& state) { this->Resize(state, size); });
    }
    double GetAngle() const final { return this->state_.angle; }
    void SetAngle(double angle) final
    {
        this->Change([&](CBaseShape::State& state) { this->Turn(state, angle); });
    }
    std::u16string GetName() const final { return this->state_.name; }
    void SetName(std::u16string_view name) final
    {
        this->Change([&](CBaseShape::State& state) { state.name = name; });
    }

protected:
    using Base::Base;
    ~CShapeObject() = default;
};

CBaseShape& MakeBox(CRichGroup& group, ShapeKind kind);
CBaseShape& MakeLine(CRichGroup& group, ShapeKind kind);

} // namespace QV::Content
