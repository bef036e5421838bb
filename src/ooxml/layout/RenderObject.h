// What stands in a column, a cell or a header when it has been laid out.
#pragma once

#include "base/Geometry.h"
#include "ooxml/layout/Attributes.h"

#include <memory>

namespace QV::OOXML {

class CDrawingContext;

/// A paragraph, or the part of it that a column holds, or a table, or some of its rows. Its place is that in the space
/// of its column, cell or header; what it consists of counts from its own place, so moving it is cheap.
class CRenderObject {
public:
    virtual ~CRenderObject() = default;

    /// Null for tables.
    virtual const CParagraphAttributes* GetParagraphAttributes() const { return nullptr; }
    /// With the space below it.
    virtual double GetHeight() const = 0;
    /// `origin`: where the object's own place is on the page.
    virtual void Paint(CDrawingContext& context, const qv_point& origin) const = 0;

    /// The lines or rows that end above `height`, and all others; either may be null. With `force` the first one counts
    /// as such in any case. Rows stay whole where they can, unless `cuts_rows` is set. The object itself stays as it
    /// is.
    struct SParts {
        std::shared_ptr<CRenderObject> upper, lower;
    };
    virtual SParts Split(double height, bool force, bool cuts_rows) const = 0;

    const qv_point& GetPosition() const { return position_; }
    void SetPosition(const qv_point& position) { position_ = position; }
    double GetBottom() const { return position_.y + GetHeight(); }

private:
    qv_point position_;
};
using RenderObjectPtr = std::shared_ptr<CRenderObject>;

} // namespace QV::OOXML
