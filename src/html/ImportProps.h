// The page that a text is laid out on, and its usual letters.
#pragma once

#include "base/Geometry.h"
#include "html/RichTextDocument.h"

namespace QV::XHTML {

/// Arial in 12 points on an A4 page without margins, unless something else is set. Each layout works with a copy, which
/// also knows the column that comes next.
class CImportProps {
public:
    CImportProps();

    /// Copies share them.
    const RichTextStylePtr& GetLetters() const { return letters_; }
    /// Gives this copy letters of its own, in the font that will really show them. Code 0x4007 for letters that can't
    /// be shown.
    void Prepare();

    /// Code 0x4007, and the old values stay, when there is no room for content. A gap below 0 means one column.
    void SetPageSetup(const SPageSetup& setup, double column_gap);
    std::uint32_t GetFlags() const { return flags_; }
    void SetFlags(std::uint32_t flags) { flags_ = flags; }
    bool HasFlag(std::uint32_t flag) const { return flags_ & flag; }
    bool IsWrapping() const { return HasFlag(ImportFlag::Wrap); }
    bool IsJustified() const { return HasFlag(ImportFlag::Justify); }
    bool IsRightToLeft() const { return HasFlag(ImportFlag::RightToLeft); }
    /// Dots per inch; 0 when the source decides.
    std::uint32_t GetResolution() const { return resolution_; }
    void SetResolution(std::uint32_t resolution) { resolution_ = resolution; }

    double GetPageWidth() const { return setup_.width; }
    double GetPageHeight() const { return setup_.height; }
    double GetTopMargin() const { return setup_.top; }
    double GetBottomMargin() const { return setup_.bottom; }
    double GetContentHeight() const { return setup_.height - setup_.top - setup_.bottom; }
    bool HasTwoColumns() const { return column_gap_ >= 0; }
    double GetColumnWidth() const;
    qv_size GetColumnSize() const { return {GetColumnWidth(), GetContentHeight()}; }
    /// The first one, or the second.
    qv_rect GetColumnRect(bool is_first) const;

    /// The next column begins a page.
    bool IsFirstColumn() const { return is_first_column_; }
    void SwitchColumn() { is_first_column_ = !is_first_column_; }
    /// Of the next column.
    double GetColumnLeft() const { return GetColumnRect(is_first_column_).x; }
    /// From its right edge to that of the page.
    double GetColumnRightInset() const { return setup_.width - GetColumnLeft() - GetColumnWidth(); }

private:
    RichTextStylePtr letters_;
    SPageSetup setup_;
    double column_gap_ = -1;
    std::uint32_t flags_ = ImportFlag::Wrap;
    std::uint32_t resolution_ = 96;
    bool is_first_column_ = true;
};

} // namespace QV::XHTML
