// The one walk over what a page shows.
#pragma once

#include "xps/markup/Dictionaries.h"

#include <vector>

namespace QV::XPS {

/// Goes from element to element in the order in which they lie, and can stop between two of them. Who draws, searches
/// or converts derives from it.
///
/// One element that can't be read is logged and passed over; the rest of the page still comes. Elements whose matrix
/// can't be inverted show nothing and are left out. The markup must live as long as the walk.
class CContentWalker {
public:
    /// Over all that stands in `content`; with `is_element` over that one element.
    CContentWalker(const CResourceStack& scope, SMarkup content, bool is_element = false);
    virtual ~CContentWalker() = default;
    CContentWalker(const CContentWalker&) = delete;
    CContentWalker& operator=(const CContentWalker&) = delete;

    /// From the content to wherever places count; at first as it is.
    void SetTransform(const qv_matrix& transform);
    /// Looks at so many elements, or at all for 0. True while more remain.
    bool Walk(std::uint32_t count = 0);

protected:
    // Both answer false to end the walk.

    virtual bool OnGlyphs(SMarkup) { return true; }
    virtual bool OnPath(SMarkup) { return true; }
    /// The transform is already that of what lies inside.
    virtual void OnCanvas(SMarkup) {}
    /// Called for each canvas, also when the walk is ended before its last element.
    virtual void OnCanvasEnd() {}

    /// From the element that is being visited.
    const qv_matrix& GetTransform() const { return transform_; }
    const CResourceStack& GetScope() const { return scope_; }
    /// Canvases around the element.
    std::size_t GetDepth() const { return canvases_; }
    /// For walks that are given up: closes all canvases.
    void End();

private:
    struct SLevel {
        /// Null behind the last one.
        XML::Node* next;
        std::string_view folder;
        qv_matrix transform;
        std::size_t dictionaries;
        bool is_canvas;
    };

    void Visit(SMarkup element);
    void Enter(SMarkup container, bool is_canvas);
    void Leave();
    void EnterCanvas(SMarkup canvas);
    void EnterAlternative(SMarkup alternatives);

    CResourceStack scope_;
    qv_matrix transform_;
    std::vector<SLevel> levels_;
    std::size_t canvases_ = 0;
    bool is_single_;
    bool goes_on_ = true;
};

} // namespace QV::XPS
