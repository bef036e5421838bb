// What EMF+ drawings are made with. Objects never change once they are read.
#pragma once

#include "import/metafile/Area.h"
#include "import/metafile/ArgbColors.h"
#include "import/metafile/EMFPlusReader.h"
#include "import/metafile/Import.h"

#include <array>
#include <memory>
#include <string>
#include <variant>

namespace QV::GDIPlus {

class CGDIPlusBrush;
using BrushPtr = std::shared_ptr<CGDIPlusBrush>;
using PathPtr = Drawing::GeometryPtr;

/// The end of a line as a drawing of its own: y runs out of the line, from its end on, and a unit is as long as the pen
/// is wide.
struct SLineCap {
    PathPtr area, line;
    /// So much of the line is covered, in widths of the pen.
    double inset = 0;
    double line_width = 1;
    std::uint32_t join = 0;
    float miter_limit = 10;
};
using LineCapPtr = std::shared_ptr<const SLineCap>;

struct CGDIPlusPen {
    enum : std::uint32_t { Flat, Square, Round };

    double width = 1;
    std::uint32_t start_cap = Flat, end_cap = Flat, join = 0;
    float miter_limit = 10;
    std::uint32_t line_style = 0;
    std::uint32_t dash_cap = 0;
    float dash_offset = 0;
    std::vector<float> dashes;
    bool is_inset = false;
    LineCapPtr start, end;
    BrushPtr brush;
};

struct CGDIPlusFont {
    std::u16string family;
    float size = 0;
    std::uint32_t unit = 0;
    bool is_bold = false, is_italic = false, is_underlined = false, is_struck_out = false;
};

struct CGDIPlusStringFormat {
    enum : std::uint32_t { RightToLeft = 1, Vertical = 2, NoWrap = 0x1000, LineLimit = 0x2000, NoClip = 0x4000 };
    enum : std::uint32_t { Near, Center, Far };

    std::uint32_t flags = 0;
    std::uint32_t alignment = Near, line_alignment = Near;
    std::vector<float> tab_stops;
    float leading_margin = 0, trailing_margin = 0, tracking = 0;
    std::uint32_t trimming = 0;
};

struct CGDIPlusImageAttributes {
    std::uint32_t wrap_mode = 0;
    ArgbColor clamp_color = 0;
};

/// A picture, or a metafile. Made when it is first drawn, since many never are.
class CGDIPlusImage {
public:
    explicit CGDIPlusImage(const CRecordData& data) : data_(data) {}

    struct SImage {
        /// Null for what can't be shown.
        PDF::IStreamObject* object = nullptr;
        /// In pixels of the picture.
        qv_rect frame;
        /// From the object's own units to these pixels, whose y runs down.
        qv_matrix matrix;
    };
    const SImage& Get(Metafile::CImport& import);

private:
    void ReadBitmap(CDataCursor cursor, Metafile::CImport& import);
    void ReadMetafile(CDataCursor cursor, Metafile::CImport& import);
    void SetObject(PDF::IDocObject& object);

    CRecordData data_;
    std::optional<SImage> image_;
};
using ImagePtr = std::shared_ptr<CGDIPlusImage>;

/// In the order of their numbers in files, from 1 on.
using Object = std::variant<std::monostate, BrushPtr, std::shared_ptr<const CGDIPlusPen>, PathPtr, Metafile::CArea,
                            ImagePtr, CGDIPlusFont, CGDIPlusStringFormat, CGDIPlusImageAttributes>;

/// Reads what an object record holds; nothing for kinds that nobody draws. Code 0x4005 for one that is cut off.
class CObjectReader {
public:
    explicit CObjectReader(Metafile::CImport& import) : import_(import) {}

    Object ReadObject(const CRecordData& record);

    /// Null for unknown kinds.
    BrushPtr ReadBrush(CDataCursor& cursor);
    PathPtr ReadPath(CDataCursor& cursor);

private:
    std::shared_ptr<const CGDIPlusPen> ReadPen(CDataCursor& cursor);
    LineCapPtr ReadLineCap(CDataCursor cursor);
    LineCapPtr ReadArrowCap(CDataCursor& cursor);
    std::optional<Metafile::CArea> ReadRegion(CDataCursor& cursor);
    CGDIPlusFont ReadFont(CDataCursor& cursor);
    CGDIPlusStringFormat ReadStringFormat(CDataCursor& cursor);

    Metafile::CImport& import_;
    std::uint32_t region_depth_ = 0;
};

} // namespace QV::GDIPlus
