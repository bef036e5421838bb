// Rules by which the pages of a layout's source come onto sheets, as hosts set them.
//
// A layout document makes them, and each holds its document. Code 0x4007 for settings that leave no room.
#pragma once

#include "composed/sheets/Layout.h"

#include <string_view>

namespace QV::Layout {

/// Layouts store these numbers.
enum class ProviderType : std::uint32_t {
    /** A sheet for each page. */ Basic = 1,
    Office = 2,
    Poster = 10,
    Booklet = 11,
    Table = 12,
    /** As the basic one. */ Reference = 21,
    /** Makes no sheets. */ Multi = 22
};

class IProvider : public IRefObject {
public:
    virtual ProviderType GetType() const = 0;
    /// Makes the sheets and inserts them there; answers how many. When it fails nothing is inserted. Codes: 0x4003 for
    /// an index beyond the end, 0x4007 for far more sheets than the source has pages.
    virtual std::uint32_t Layout(std::uint32_t index) = 0;

protected:
    ~IProvider() = default;
};

enum class PageChoice : std::uint32_t {
    All = 1,
    Odd = 2,
    Even = 3,
    EvenToo = 4,
    /** The third, the fifth and so on. */ OddAfterFirst = 5,
    First = 6,
    Last = 7,
    /** By its index. */ One = 8,
    /** Such as "1-3;5", in that order. */ Range = 9,
    /** All pages when the range has an error. */ AllButRange = 10
};

/// How a page gets the size of its cell. "Shrink" never enlarges.
enum class FitMode : std::uint32_t {
    None = 1,
    Fit = 2,
    Shrink = 3,
    FitWidth = 4,
    ShrinkToWidth = 5,
    FitHeight = 6,
    ShrinkToHeight = 7,
    Stretch = 8
};

/// Left or top, middle, right or bottom.
enum class Alignment : std::uint32_t { Start = 1, Center = 2, End = 3 };

struct SFit {
    FitMode mode = FitMode::Fit;
    Alignment horizontal = Alignment::Start;
    Alignment vertical = Alignment::Start;
};

struct SMargins {
    double left = 0, top = 0, right = 0, bottom = 0;
};

class IBasicProvider : public IProvider {
public:
    virtual void SetPages(PageChoice choice, std::u16string_view range, std::uint32_t page) = 0;
    virtual void SetDecoBack(const DecoPtr& decoration) = 0;
    virtual void SetDecoOver(const DecoPtr& decoration) = 0;

protected:
    ~IBasicProvider() = default;
};

enum class Collation : std::uint32_t { /** In reading order. */ Pairs = 1,
                                       /** To be folded. */ Booklet = 2,
                                       BookletToo = 3 };

/// Two pages side by side.
class IBookletProvider : public IProvider {
public:
    virtual void SetPages(PageChoice choice, std::u16string_view range, std::uint32_t page) = 0;
    /// The inner margins lie at the fold.
    virtual void SetSheet(const qv_size& size, const SMargins& margins, double left_inner, double right_inner) = 0;
    virtual void SetCollate(Collation collation) = 0;
    virtual void SetAlignment(FitMode mode, Alignment left_horizontal, Alignment left_vertical,
                              Alignment right_horizontal, Alignment right_vertical) = 0;
    virtual void SetDecoBack(const DecoPtr& decoration, bool right) = 0;
    virtual void SetDecoOver(const DecoPtr& decoration, bool right) = 0;

protected:
    ~IBookletProvider() = default;
};

enum class FillOrder : std::uint32_t {
    Rows = 1,
    RowsFromRight = 2,
    RowsFromBottom = 3,
    RowsFromBottomRight = 4,
    Columns = 5,
    ColumnsFromRight = 6,
    ColumnsFromBottom = 7,
    ColumnsFromBottomRight = 8
};

/// Several pages on a sheet. Code 0x4003 for a cell that isn't there.
class ITableProvider : public IProvider {
public:
    virtual void SetPages(PageChoice choice, std::u16string_view range, std::uint32_t page) = 0;
    virtual void SetSheet(const qv_size& size, const SMargins& margins, double horizontal_gap, double vertical_gap) = 0;
    /// Up to 100 each way. All cells become plain ones.
    virtual void SetGrid(std::uint32_t columns, std::uint32_t rows, FillOrder order) = 0;
    virtual void SetCell(std::uint32_t column, std::uint32_t row, const SFit& fit) = 0;
    virtual void SetCellDisabled(std::uint32_t column, std::uint32_t row, bool disabled) = 0;
    virtual void SetCellDecoBack(std::uint32_t column, std::uint32_t row, const DecoPtr& decoration) = 0;
    virtual void SetCellDecoOver(std::uint32_t column, std::uint32_t row, const DecoPtr& decoration) = 0;

protected:
    ~ITableProvider() = default;
};

/// One page on many sheets, to be glued together. Colours of no kind switch off what they are for. Code 0x4008 without
/// a page, and for posters below 100 points.
class IPosterProvider : public IProvider {
public:
    virtual void SetPage(std::uint32_t page, double scale, Alignment horizontal, Alignment vertical) = 0;
    virtual void SetPagePadding(const SMargins& padding) = 0;
    /// With `rotates` the sheets are turned when fewer are needed then.
    virtual void SetSheet(const qv_size& size, const SMargins& margins, bool rotates) = 0;
    /// What two neighbours share. With `crops` only one of them shows it.
    virtual void SetGlueZone(double width, const CColorValue& color, bool crops) = 0;
    virtual void SetGlueLine(double width, const CColorValue& color, std::uint32_t style) = 0;
    virtual void SetCutLine(double width, const CColorValue& color, std::uint32_t style) = 0;
    /// Kept with the other settings, but not drawn. So are the styles of the lines. Without a family all but colour and
    /// slant are the usual ones.
    virtual void SetNumLabel(double height, const CColorValue& color, std::u16string_view family, std::uint32_t weight,
                             bool italic, std::uint32_t stretch) = 0;
    virtual std::uint32_t GetColumnCount() = 0;
    virtual std::uint32_t GetRowCount() = 0;

protected:
    ~IPosterProvider() = default;
};

/// Pages at their own size, with a cover, a background, a header and a footer.
class IOfficeProvider : public IProvider {
public:
    virtual void SetPages(PageChoice choice, std::u16string_view range, std::uint32_t page) = 0;
    /// Becomes the first sheet of the layout. The size is in units of the source; none without size.
    virtual void SetCover(const DecoPtr& decoration, const qv_size& size) = 0;
    virtual void SetBackground(const DecoPtr& decoration, const SFit& fit) = 0;
    /// Answers where to draw it; null when it is switched off.
    /// The width of numbers is kept with the other settings.
    virtual ISmartPtr<Content::IRichContent> SetHeader(bool enabled, Alignment alignment, bool on_first_page,
                                                       double number_width) = 0;
    virtual ISmartPtr<Content::IRichContent> SetFooter(bool enabled, Alignment alignment, bool on_first_page,
                                                       double number_width) = 0;
    /// Only kept: it has no sheet, and no place in files.
    virtual void SetSecondCover(const DecoPtr& decoration, const qv_size& size) = 0;

protected:
    ~IOfficeProvider() = default;
};

} // namespace QV::Layout
