// How text in editable content looks, as hosts and editors see it.
#pragma once

#include "content/Paint.h"

#include <string>
#include <string_view>

namespace QV::Content {

/// A face by its name.
class IFont {
public:
    /// The family; empty when only the font program knows it.
    virtual std::u16string GetFaceName() const = 0;
    virtual std::u16string GetFullName() const = 0;
    virtual bool IsItalic() const = 0;
    /// 100 to 900.
    virtual std::uint32_t GetWeight() const = 0;
    /// 1 to 9; 5 is normal.
    virtual std::uint32_t GetStretch() const = 0;

protected:
    ~IFont() = default;
};

/// The look of a stretch of text. Several stretches share a style: whoever wants to change one of them clones it first.
/// Lengths are those of the text's own space.
class ITextStyle : public IResource {
public:
    virtual const IFont& GetFont() const = 0;
    /// Finds the font or the nearest to it; "Arial" where there is none. Code 0x4007 without a name.
    virtual void SetFontByName(std::u16string_view face, double size, std::uint32_t weight, bool italic,
                               std::uint32_t stretch) = 0;
    /// A font file; code 0x4005 for anything else.
    virtual void LoadFontProgram(const StreamPtr& stream) = 0;
    virtual double GetFontSize() const = 0;
    virtual void SetFontSize(double size) = 0;
    /// In percent; negative ones mirror. Code 0x4007 for nearly nothing.
    virtual double GetHorizontalScaling() const = 0;
    virtual void SetHorizontalScaling(double percent) = 0;
    virtual double GetTextRise() const = 0;
    virtual void SetTextRise(double rise) = 0;
    virtual double GetCharSpacing() const = 0;
    virtual void SetCharSpacing(double spacing) = 0;
    virtual double GetWordSpacing() const = 0;
    virtual void SetWordSpacing(double spacing) = 0;
    /// From one baseline to the next. What is set below 1 leaves it to the font.
    virtual double GetLineHeight() const = 0;
    virtual void SetLineHeight(double height) = 0;

    /// The colour of a solid fill; none for other brushes.
    virtual CColorValue GetFillColor() const = 0;
    virtual void SetFillColor(const CColorValue& color) = 0;
    virtual IBrush* GetFillBrush() const = 0;
    virtual void SetFillBrush(IBrush* brush) = 0;
    virtual IBrush* GetStrokeBrush() const = 0;
    virtual void SetStrokeBrush(IBrush* brush) = 0;
    /// For the outlines of letters.
    virtual IPen* GetPen() const = 0;
    virtual void SetPen(IPen* pen) = 0;

    virtual bool IsRightToLeft() const = 0;
    virtual void SetRightToLeft(bool right_to_left) = 0;
    virtual bool IsVertical() const = 0;
    virtual void SetVertical(bool vertical) = 0;

    virtual ITextStyle& Clone() = 0;
    virtual bool IsEqual(const ITextStyle& other) const = 0;

protected:
    ~ITextStyle() = default;
};

} // namespace QV::Content
