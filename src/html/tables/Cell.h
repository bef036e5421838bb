// One cell of a table, with what stands in it.
#pragma once

#include "html/flow/PlaceContext.h"
#include "html/tables/CellGrid.h"
#include "html/tables/ColumnWidths.h"

#include <functional>
#include <memory>

namespace QV::XHTML {

/// The width of a picture whose element doesn't say it.
using PictureMeasure = std::function<double(CEntity&)>;

class CTCell final : public CBaseHTMLObject {
public:
    /// `element`: the cell's own, that of a caption, or the body of the page.
    explicit CTCell(const ISmartPtr<CEntity>& element);
    ~CTCell() override;

    ObjectType GetObjectType() const override { return ObjectType::Cell; }
    IStyle* GetStyle() const override { return style_.Get(); }
    const StylePtr& GetStylePtr() const { return style_; }
    const ISmartPtr<CEntity>& GetElement() const { return element_; }

    void AddContent(const HTMLObjectPtr& item);
    /// For the body of a page, which may be long and needs no measuring: its content comes from here, one item after
    /// the other, as it is taken. Null at the end.
    void SetSource(std::function<HTMLObjectPtr()> source) { GetDetails().source = std::move(source); }
    /// What stands in it, one after the other: elements, and tables that are built. An element that has content comes
    /// twice, open and closed. Null at the end; each item comes once.
    HTMLObjectPtr TakeContent();

    /// All of its content stands in its context. It has no element from then on.
    void CloseFilling();

    /// Where its content is laid out; null until `OpenContext`.
    const PlaceContextPtr& GetContext() const { return context_; }
    const PlaceContextPtr& OpenContext(double width);
    /// All that was in the context before is on pages.
    void SetContext(const PlaceContextPtr& context) { context_ = context; }
    /// All of it is on pages, and needs no more memory.
    void CloseContext() { context_.Release(); }

    /// Once all of it is there, and before `GetNeeds`: pictures and tables inside.
    void Measure(const PictureMeasure& measure_picture);
    const SCellNeeds& GetNeeds() const { return needs_; }
    /// Nothing for captions.
    const std::optional<SCellPlace>& GetPlace() const { return place_; }
    void SetPlace(const SCellPlace& place) { place_ = place; }

private:
    /// What few cells have.
    struct SDetails {
        std::function<HTMLObjectPtr()> source;
        /// Elements that came open and are not closed yet.
        std::vector<CEntity*> open_elements;
        /// With what stands beside them.
        std::vector<std::pair<HTMLObjectPtr, double>> unmeasured;
    };
    /// What only the filling needs.
    struct SFilling {
        std::vector<HTMLObjectPtr> contents;
        std::size_t next_content = 0;
        /// What the blocks that are open take at the sides of their text.
        double indent = 0;
        /// The last text, when its last word may go on in the next one, and the width of what that word had before.
        HTMLObjectPtr open_text;
        double open_width = 0;
        std::unique_ptr<SDetails> details;
    };
    SDetails& GetDetails();
    /// Lines don't end between texts without a blank, as in "H<sub>2</sub>O".
    void JoinWords(const HTMLObjectPtr& item, double indent);

    ISmartPtr<CEntity> element_;
    StylePtr style_;
    std::unique_ptr<SFilling> filling_ = std::make_unique<SFilling>();
    PlaceContextPtr context_;
    SCellNeeds needs_;
    std::optional<SCellPlace> place_;
};

using CellPtr = ISmartPtr<CTCell>;

} // namespace QV::XHTML
