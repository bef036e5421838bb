// Marks on text, links and watermarks, as hosts hold them.
#pragma once

#include "pdf/annots/Annots.h"

namespace QV::PDF {

class IDest;
enum class BorderStyle : std::uint32_t;
enum class HighlightMode : std::uint32_t;

/// A highlight, a wave, or a line under or through text. A piece of text is given by its corners: the upper ones first,
/// from left to right.
class ITextMarkup : public IMarkupAnnot {
public:
    /// Nothing when it marks no text; then its place can be set by itself.
    virtual std::optional<qv_quad_list> GetQuadPoints() const = 0;
    /// Its place follows, and it is drawn anew. Code 0x4007 for none.
    virtual void SetQuadPoints(const qv_quad_list& text) = 0;

protected:
    ~ITextMarkup() = default;
};

/// A place in the text where something is missing.
class ICaret : public IMarkupAnnot {
public:
    /// How far the sign stays away from the sides of its place. Code 0x4007 for margins that leave nothing of it.
    virtual void GetRectDifferences(double& left, double& top, double& right, double& bottom) const = 0;
    virtual void SetRectDifferences(double left, double top, double right, double bottom) = 0;
    /// Whether a new paragraph begins there.
    virtual bool IsParagraph() const = 0;
    /// At the start or end of a text, as large as its letters, and turned with them. See `ITextMarkup`; code 0x4007 for
    /// none.
    virtual void PlaceAtText(const qv_quad_list& text, bool is_paragraph, bool at_start) = 0;

protected:
    ~ICaret() = default;
};

/// Where it leads stands here, or in the action of a click. See `ActionTrigger::MouseUp`. In many files links share
/// their actions: one that is to lead elsewhere than the others gets a new action instead of another address.
class ILink : public IAnnot {
public:
    /// Of a place that has one.
    virtual std::optional<std::u16string> GetDestName() const = 0;
    /// Code 0x4007 for a name that the document doesn't have.
    virtual void SetDestName(std::u16string_view name) = 0;
    /// Null for a place with a name, and without any.
    virtual ISmartPtr<IDest> GetDest() const = 0;
    /// Leads nowhere yet.
    virtual ISmartPtr<IDest> CreateDest() = 0;
    /// The address on the web from which the place in this document was made.
    virtual std::optional<std::u16string> GetPreviousURI() const = 0;
    /// Code 0x4007 for an empty one.
    virtual void SetPreviousURI(std::u16string_view address) = 0;

    /// The areas that can be clicked, see `ITextMarkup`; nothing when that is the whole place.
    virtual std::optional<qv_quad_list> GetQuadPoints() const = 0;
    /// The place follows. Nothing takes them away; code 0x4007 for an empty list.
    virtual void SetQuadPoints(const std::optional<qv_quad_list>& areas) = 0;
    /// See `Design.h`.
    virtual HighlightMode GetHighlightMode() const = 0;
    virtual void SetHighlightMode(HighlightMode mode) = 0;
    virtual double GetBorderWidth() const = 0;
    virtual void SetBorderWidth(double width) = 0;
    virtual BorderStyle GetBorderStyle() const = 0;
    virtual void SetBorderStyle(BorderStyle style) = 0;
    virtual CColorValue GetBorderColor() const = 0;
    virtual void SetBorderColor(const CColorValue& color) = 0;

protected:
    ~ILink() = default;
};

/// May keep its place on paper of any size.
class IWatermark : public IAnnot {
public:
    virtual bool HasFixedPrint() const = 0;
    /// Without it, matrix and offsets are forgotten.
    virtual void SetFixedPrint(bool fixed) = 0;
    /// Of the lower left corner, as parts of the page's sides from 0 to 1; others are clamped.
    virtual double GetHorizontalOffset() const = 0;
    virtual void SetHorizontalOffset(double offset) = 0;
    virtual double GetVerticalOffset() const = 0;
    virtual void SetVerticalOffset(double offset) = 0;
    /// Scales the place. What is shown fills that, upright.
    virtual qv_matrix GetMatrix() const = 0;
    virtual void SetMatrix(const qv_matrix& matrix) = 0;

protected:
    ~IWatermark() = default;
};

/// An answer to another annotation; see `Replies.h`.
class IReply : public IMarkupAnnot {
public:
    /// Null when that is missing.
    virtual ISmartPtr<IAnnot> GetInReplyTo() const = 0;
    /// Whether both are one, such as the caret and the strike-out of a replaced word.
    virtual bool IsGroup() const = 0;
    virtual void SetGroup(bool grouped) = 0;

protected:
    ~IReply() = default;
};

} // namespace QV::PDF
