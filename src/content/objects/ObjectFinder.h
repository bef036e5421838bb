// Which object lies under a point, in a rectangle, in a tagged piece of the page.
#pragma once

#include "content/objects/RichTrunk.h"
#include "content/objects/RichVector.h"

namespace QV::Content {

/// Goes through the objects depth first, and on from the last answer at the next call. Changing them during a search
/// makes it pass over some, or find them twice.
class CObjectFinder final : public CRefCounter<IObjectFinder> {
public:
    explicit CObjectFinder(CRichContent& content) : content_(&content) {}

    void FindAtPoint(const qv_point& point, std::uint32_t options) override;
    void FindInRect(const qv_rect& rect, std::uint32_t options) override;
    void FindObject(const IRichObject& object, std::uint32_t options) override;
    void FindByMCID(std::int32_t id, std::uint32_t options) override;
    ISmartPtr<IObjectTrunk> FindNext() override;
    double GetTolerance() const override { return tolerance_; }
    void SetTolerance(double distance) override { tolerance_ = distance; }

private:
    enum class Mode { None, Point, Rectangle, Object, MCID };

    /// A list that is being gone through.
    struct Level {
        const CRichCollection* objects;
        std::uint32_t next = 0;
        /// From the objects' parent to the view of the root content.
        qv_matrix matrix;
        /// What is looked for, in the space of the objects' parent; nothing when no object there can be hit.
        qv_quad area;
        qv_rect area_bounds;
        bool can_be_hit = false;
        /// The group or composite that holds the list; null for the root.
        CBaseObject* holder = nullptr;
        /// Keeps the list of a composite.
        ISmartPtr<CRichContent> content;
        /// The holder is an answer when nothing inside is.
        bool reports_holder = false;
        bool has_found = false;
    };

    void Start(Mode mode, std::uint32_t options);
    bool HasOption(std::uint32_t option) const { return (options_ & option) != 0; }
    void Enter(const CRichCollection& objects, const qv_matrix& matrix, CBaseObject* holder, bool reports_holder);
    CBaseObject* GetNextObject(Level& level);
    /// True when the object itself is the next answer.
    bool Visit(CBaseObject& object);
    bool CanReport(const CBaseObject& object) const;
    ISmartPtr<IObjectTrunk> Report(CBaseObject& object);

    bool IsHit(CBaseObject& object, const Level& level) const;
    bool IsHitByPoint(CBaseObject& object, const Level& level) const;
    /// `matrix` leads from the object to the view of the root content.
    bool IsOnLine(const CRichVector& object, const qv_matrix& matrix) const;
    bool IsHitByRect(CBaseObject& object, const Level& level) const;

    ISmartPtr<CRichContent> content_;
    std::vector<Level> levels_;
    Mode mode_ = Mode::None;
    std::uint32_t options_ = 0;
    std::uint32_t searched_in_forms_ = 0;
    double tolerance_ = 5;
    qv_rect rect_;
    qv_point point_;
    std::int32_t id_ = 0;
    const IRichObject* object_ = nullptr;
};

} // namespace QV::Content
