// One cell of a table, with what stands in it.
#pragma once

#include "html/flow/PlaceContext.h"

namespace QV::XHTML {

class CTCell final : public CBaseHTMLObject {
public:
    /// The first of the columns and rows that it covers, and how many these are.
    struct SPlace {
        std::uint32_t column = 0, row = 0;
        std::uint32_t columns = 1, rows = 1;

        std::uint32_t GetEndColumn() const { return column + columns; }
        std::uint32_t GetEndRow() const { return row + rows; }
        bool operator==(const SPlace&) const = default;
    };

    /// `element`: the cell's own, that of a caption, or the body of the page.
    CTCell(const ISmartPtr<CEntity>& element, const SPlace& place);
    ~CTCell() override;

    ObjectType GetObjectType() const override { return ObjectType::Cell; }
    IStyle* GetStyle() const override { return style_.Get(); }
    const ISmartPtr<CEntity>& GetElement() const { return element_; }
    const SPlace& GetPlace() const { return place_; }
    void SetPlace(const SPlace& place) { place_ = place; }

    void AddContent(const HTMLObjectPtr& item) { contents_.push_back(item); }
    /// What stands in it, one after the other: elements, and tables that are built. An element that has content comes
    /// twice, open and closed. Null at the end; each item comes once.
    HTMLObjectPtr TakeContent();

    /// Where its content is laid out; null until `OpenContext`.
    const PlaceContextPtr& GetContext() const { return context_; }
    const PlaceContextPtr& OpenContext(double width);
    /// All of it is on pages, and needs no more memory.
    void CloseContext() { context_.Release(); }

private:
    ISmartPtr<CEntity> element_;
    StylePtr style_;
    SPlace place_;
    std::vector<HTMLObjectPtr> contents_;
    std::size_t next_content_ = 0;
    /// Elements that came open and are not closed yet.
    std::vector<CEntity*> open_elements_;
    PlaceContextPtr context_;
};

using CellPtr = ISmartPtr<CTCell>;

} // namespace QV::XHTML
