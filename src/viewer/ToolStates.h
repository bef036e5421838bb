// Tools as their hosts see them: what each kind adds to `IToolState`.
//
// A tool tells its steps with `ToolEvent`, and the host asks `GetActivity` which one it is. Each interface lists its
// own. A step that the host refuses isn't done, and the tool finishes.
#pragma once

#include "pdf/annots/Annots.h"
#include "platform/graphics/Region.h"
#include "viewer/Tools.h"

namespace QV::Viewer {

class ITrackerStyle;

/// Selects text. What is selected is the canvas's highlight.
class IToolTextSelect : public IToolState {
public:
    /// Hosts know the numbers.
    enum Activity : std::uint32_t {
        Begun = 2,
        /** Something is selected. */ Completed = 3,
        Changed = 20,
        HandleTaken = 21,
        /** A press while nothing is selected. */ AboutToBegin = 22
    };

    virtual bool GetIgnoreDoubleClick() const = 0;
    virtual void SetIgnoreDoubleClick(bool on) = 0;
    /// A press selects the character under it at once.
    virtual bool GetWordMode() const = 0;
    virtual void SetWordMode(bool on) = 0;
    /// See `PDF::Content::TextOption`. Counts from the next page on.
    virtual std::uint32_t GetTextFlags() const = 0;
    virtual void SetTextFlags(std::uint32_t flags) = 0;
    /// Where it was pressed, on the page.
    virtual qv_point GetBeginPoint() const = 0;
    virtual std::u16string GetSelectedText() const = 0;
    /// On the page as it is shown at zoom 1; null without a selection.
    virtual Graphics::RegionPtr GetSelectionRegion() const = 0;
    /// In word mode: the press lies nearer to the end of the character.
    virtual bool IsEndInSecondHalf() const = 0;

protected:
    ~IToolTextSelect() = default;
};

/// Selects annotations of one page, and moves and resizes them together. While a change of the selection is told,
/// nothing can be selected: code 0x4008.
class IToolAnnot : public IToolState {
public:
    enum Activity : std::uint32_t {
        /** There was no selection before. */ Begun = 2,
        /** Something was moved or resized. */ Edited = 3,
        PageChanged = 5,
        SelectionChanged = 30,
        // These are about to be done.
        Move = 31,
        Resize = 32
    };
    /// What a change of the selection means for one annotation.
    enum class Change : std::uint32_t { None = 0, Added = 1, Removed = 2 };

    virtual ITrackerStyle& GetTracker() = 0;
    /// Several can be selected, by Control and by dragging a frame.
    virtual bool GetMultiSelect() const = 0;
    virtual void SetMultiSelect(bool on) = 0;
    /// The kinds that it takes, one bit each. Hidden ones get a frame meanwhile.
    virtual std::uint32_t GetAnnotMask() const = 0;
    virtual void SetAnnotMask(std::uint32_t mask) = 0;

    virtual std::uint32_t GetSelectedCount() const = 0;
    /// Code 0x4003 for an index that isn't there, here and below.
    virtual ISmartPtr<PDF::IAnnot> GetSelected(std::uint32_t index) const = 0;
    virtual Change GetSelectedChange(std::uint32_t index) const = 0;
    /// The one that was clicked last among several; -1 for none.
    virtual std::int32_t GetPrimaryIndex() const = 0;
    /// Code 0x4008 without a page, and for annotations of other pages.
    virtual void SelectAnnot(PDF::IAnnot& annotation) = 0;
    virtual void DeselectAnnot(const PDF::IAnnot& annotation) = 0;
    /// On the page as it is shown at zoom 1; empty without a selection.
    virtual qv_rect GetSelectionRect() const = 0;
    /// What `Move` and `Resize` will do, with the way to that page.
    virtual qv_matrix GetTransform() const = 0;

protected:
    ~IToolAnnot() = default;
};

} // namespace QV::Viewer
