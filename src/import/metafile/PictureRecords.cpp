/*
 * Draws the bitmap records of a GDI metafile as image objects on a PDF canvas. ReadPicture brings
 * a record into one common form, Draw picks an SLook by its raster operation, and Place builds or
 * reuses an image and puts it on the page. Operations that make sense only together are found by
 * looking ahead. What is known of them stays in sequence_, light_mask_ and coverage_ between calls
 * of Handle, so records have to arrive in the order of the file.
 */
#include "import/metafile/PictureRecords.h"

#include "codecs/cryptography/Hashes.h"
#include "codecs/images/StreamBitmap.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/MetafileFlags.h"

namespace QV::GDI {

using Graphics::IBitmapDataEx;
using Graphics::PathEnd;
using BitmapPtr = ISmartPtr<IBitmapDataEx>;

namespace {

/// Codes of raster operations. In their names D is what is there, S the source, P the brush.
enum RasterOperation : std::uint32_t {
    Blackness = 0x42,
    Whiteness = 0xFF0062,
    PatternCopy = 0xF00021,
    PatternInvert = 0x5A0049,
    PatternAnd = 0xA000C9,
    SourceCopy = 0xCC0020,
    SourceInvert = 0x660046,
    SourceAnd = 0x8800C6,
    SourcePaint = 0xEE0086,
    /// The brush where the source is black, or where it is white.
    BrushAtBlack = 0xB8074A,
    BrushAtWhite = 0xE20746,
    Nothing = 0xAA0029
};

enum RecordType : std::uint32_t {
    BitBlt = 76,
    StretchBlt = 77,
    MaskBlt = 78,
    PlgBlt = 79,
    SetDIBitsToDevice = 80,
    StretchDIBits = 81,
    AlphaBlend = 114,
    TransparentBlt = 116
};

// Takes (0, 0) to the origin and (1, 1) to the opposite corner. A negative size mirrors: origin
// (10, 20) and size (30, -40) put (1, 1) at (40, -20).
qv_matrix ToUnitSquare(const qv_point& origin, const qv_point& size)
{
    return {size.x, 0, 0, size.y, origin.x, origin.y};
}

/// The same picture without one of its colours.
BitmapPtr MakeClear(IBitmapDataEx& bitmap, ColorRef clear)
{
    const std::uint32_t width = bitmap.GetWidth();
    const auto result = Graphics::CStreamBitmap::Create(width, bitmap.GetHeight(), Graphics::PixelRGBA32);
    std::vector<std::uint8_t> row(std::size_t(width) * 4);
    const Graphics::CBitmapRows rows(*result);
    bool is_opaque = true;
    for (std::uint32_t y = 0; y < bitmap.GetHeight(); ++y) {
        bitmap.ReadBGRA(0, y, width, 1, row);
        std::uint8_t* out = result->GetRow(y);
        for (std::size_t x = 0; x < row.size(); x += 4, out += 4) {
            // Rows are read as BGRA and written as RGBA, so red and blue change places.
            out[0] = row[x + 2];
            out[1] = row[x + 1];
            out[2] = row[x];
            // A ColorRef has red in its lowest byte: red 255, green 128 and blue 0 make 0x0080FF.
            // Only an exact match becomes transparent.
            const bool is_clear = ColorRef(out[0] | out[1] << 8 | out[2] << 16) == clear;
            out[3] = is_clear ? 0 : 255;
            is_opaque = is_opaque && !is_clear;
        }
        result->CommitRow(y);
    }
    // If no pixel had the colour, the copy is dropped and the picture goes on in its own format,
    // without an alpha channel.
    return is_opaque ? BitmapPtr(&bitmap) : BitmapPtr(result);
}

/// As light as the picture, or light where that is dark.
BitmapPtr MakeMask(IBitmapDataEx& bitmap, bool is_inverted)
{
    const std::uint32_t width = bitmap.GetWidth();
    const auto mask = Graphics::CStreamBitmap::Create(width, bitmap.GetHeight(), Graphics::PixelGrey8);
    std::vector<std::uint8_t> row(std::size_t(width) * 4);
    const Graphics::CBitmapRows rows(*mask);
    for (std::uint32_t y = 0; y < bitmap.GetHeight(); ++y) {
        bitmap.ReadBGRA(0, y, width, 1, row);
        std::uint8_t* out = mask->GetRow(y);
        for (std::size_t x = 0; x < width; ++x) {
            const std::uint8_t grey = Graphics::GetGrey(row[4 * x + 2], row[4 * x + 1], row[4 * x]);
            // 255 shows the picture in a soft mask, so inverting lets the black parts of the mask
            // show it.
            out[x] = is_inverted ? std::uint8_t(255 - grey) : grey;
        }
        mask->CommitRow(y);
    }
    return mask;
}

/// The share of pixels that are 0 in a picture of black and white.
double MeasureCoverage(IBitmapDataEx& bitmap)
{
    // Anything but one bit per pixel counts as full coverage, which leaves the opacity of the next
    // picture as it is.
    if (bitmap.GetPixelFormat() != Graphics::PixelIndexed1) return 1;
    std::uint64_t set = 0;
    const Graphics::CBitmapRows rows(bitmap);
    for (std::uint32_t y = 0; y < bitmap.GetHeight(); ++y) {
        const std::uint8_t* row = bitmap.GetRow(y);
        // The highest bit is the leftmost pixel: x = 10 is bit 5 of byte 1.
        for (std::uint32_t x = 0; x < bitmap.GetWidth(); ++x) set += row[x / 8] >> (7 - x % 8) & 1;
    }
    // A pattern of 8 by 8 with 16 ones gives 1 - 16 / 64 = 0.75.
    return 1 - double(set) / (double(bitmap.GetWidth()) * bitmap.GetHeight());
}

} // namespace

/// What all eight records say.
struct CPictureRecords::SPicture {
    // Stays a plain copy for the types from which ReadPicture takes no operation.
    std::uint32_t operation = SourceCopy;
    /// From the unit square, whose y runs down, to logical units, or to pixels.
    qv_matrix destination;
    // Then only the size counts in pixels of the device; the origin is still logical, and
    // GetPixelPlace brings the two together.
    bool is_in_pixels = false;
    /// From the unit square to the pixels of the source.
    qv_matrix source;
    // The y of the source is measured from the lowest row; CutSource turns it round unless the
    // bitmap is stored top-down.
    bool counts_from_bottom = false;
    // The mask is filled for MaskBlt and PlgBlt only.
    SDib dib, mask;
    // The rows that the record holds when it brings just a part of the bitmap; only
    // SetDIBitsToDevice sets it.
    std::optional<SScanLines> band;
    bool has_alpha = false;
    float opacity = 1;
    std::optional<ColorRef> clear_color;
};

/// How a source is drawn.
struct CPictureRecords::SLook {
    // Pixels of this colour are left out, so what lies below stays visible.
    std::optional<ColorRef> clear_color = {};
    /// Pictures in black and white paint one of them with the present brush.
    std::optional<ColorRef> painted_color = {};
    /// The source shows where this one is black, or light.
    const SPicture *black_mask = nullptr, *light_mask = nullptr;
    /// Nothing shows outside; in pixels of the device.
    const Metafile::CArea* within = nullptr;
};

// Only references are kept, so all three objects must outlive this one.
CPictureRecords::CPictureRecords(CGDIPainter& painter, CShapeRecords& shapes, COutputBudget& pixels)
    : painter_(painter),
      shapes_(shapes),
      pixels_(pixels)
{}

// Null for types that aren't in the table; a record too short for its fixed fields throws. Offsets
// count from the start of the record, with its type and size in the first 8 bytes.
std::optional<CPictureRecords::SPicture> CPictureRecords::ReadPicture(const SRecord& record)
{
    // Each size reaches to the end of the last fixed field. BitBlt ends at 100 behind the four
    // numbers that locate its bitmap; StretchBlt has the size of the source there and so ends at
    // 108.
    constexpr std::pair<std::uint32_t, std::uint32_t> least_sizes[] = {
        {BitBlt, 100},           {StretchBlt, 108},   {MaskBlt, 128},    {PlgBlt, 140},
        {SetDIBitsToDevice, 76}, {StretchDIBits, 80}, {AlphaBlend, 108}, {TransparentBlt, 108}};
    // Above them stand flags for windows and mirrored devices.
    constexpr std::uint32_t operation_bits = 0xFFFFFF;
    const CRecordData& data = record.data;
    const auto found = std::ranges::find(least_sizes, record.type, [](const auto& row) { return row.first; });
    if (found == std::end(least_sizes)) return std::nullopt;
    if (data.GetSize() < found->second) ThrowError(Error::InvalidFormat);
    const auto get = [&](std::uint64_t offset) { return data.Get<std::uint32_t>(offset); };
    const auto get_point = [&](std::uint64_t offset) { return data.GetPoint<std::int32_t>(offset); };

    SPicture picture;
    if (record.type == StretchDIBits || record.type == SetDIBitsToDevice) {
        picture.counts_from_bottom = true;
        picture.source = ToUnitSquare(get_point(32), get_point(40));
        picture.dib = ReadDib(data, 48, get(64));
        picture.is_in_pixels = record.type == SetDIBitsToDevice;
        // SetDIBitsToDevice doesn't scale, so the size of its source at 40 is also that of the
        // destination; StretchDIBits has one of its own at 72.
        picture.destination = ToUnitSquare(get_point(24), get_point(picture.is_in_pixels ? 40 : 72));
        // Offset 68 has two meanings: the first scan line for SetDIBitsToDevice, the raster
        // operation for StretchDIBits.
        if (picture.is_in_pixels)
            picture.band = SScanLines{get(68), get(72)};
        else
            picture.operation = get(68) & operation_bits;
        return picture;
    }
    if (record.type == PlgBlt) {
        // Three corners give the origin and both axes of a parallelogram: (10, 10), (30, 10) and
        // (10, 50) make the axes (20, 0) and (0, 40).
        const qv_point origin = get_point(24), x = get_point(32) - origin, y = get_point(40) - origin;
        picture.destination = {x.x, x.y, y.x, y.y, origin.x, origin.y};
        // The rectangle is in logical units of the source's own context, so its matrix has to come
        // second to arrive at pixels.
        picture.source = ToUnitSquare(get_point(48), get_point(56)) * Metafile::ReadMatrix(data, 64);
        picture.dib = ReadDib(data, 96, get(92));
        picture.mask = ReadDib(data, 124, get(120));
        return picture;
    }
    // These two copy without scaling and have no size for the source; that of the destination at
    // 32 serves for both.
    const bool has_source_size = record.type != BitBlt && record.type != MaskBlt;
    picture.destination = ToUnitSquare(get_point(24), get_point(32));
    picture.source =
        ToUnitSquare(get_point(44), get_point(has_source_size ? 100 : 32)) * Metafile::ReadMatrix(data, 52);
    picture.dib = ReadDib(data, 84, get(80));
    // Offset 40 depends on the type: an operation here, a colour for TransparentBlt, and for
    // AlphaBlend four bytes, of which the third is the constant opacity and the fourth tells
    // whether pixels have alpha. An opacity byte of 51 gives 0.2.
    if (record.type == BitBlt || record.type == StretchBlt) picture.operation = get(40) & operation_bits;
    if (record.type == MaskBlt) picture.mask = ReadDib(data, 112, get(108));
    if (record.type == TransparentBlt) picture.clear_color = get(40) & White;
    if (record.type == AlphaBlend) {
        picture.opacity = float(data.Get<std::uint8_t>(42)) / 255;
        picture.has_alpha = data.Get<std::uint8_t>(43) == 1;
    }
    return picture;
}

// A sequence already begun comes first, then a waiting mask, then the search for a new sequence,
// and only then is the picture drawn by itself. True also for records that are merely held back.
bool CPictureRecords::Handle(const SRecord& record, const CEMFReader& next)
{
    if (sequence_ && ContinueSequence(record)) return true;
    const std::optional<SPicture> picture = ReadPicture(record);
    if (!picture) return false;
    // The mask is used up by this picture, whichever it is; IsMask has already seen that it is the
    // "and" at the same place.
    if (const auto mask = std::exchange(light_mask_, nullptr)) {
        Place(*picture, {.light_mask = mask.get()});
        return true;
    }
    if (painter_.GetFlags() & PDF::MetafileFlag::RasterSequences) {
        const bool may_begin = picture->operation == SourceInvert || picture->operation == PatternInvert;
        // Nothing is drawn yet. The records in sequence_ are views, so the bytes of the metafile
        // must stay in place until the sequence ends.
        if (may_begin && (sequence_ = FindSequence(record, next))) return true;
        if (picture->operation == SourcePaint && IsMask(*picture, next)) {
            // The picture is local to this call and has to last until the next one. The shared
            // pointer takes its deleter here, where SPicture is complete; the header only declares
            // the type.
            light_mask_ = std::make_shared<const SPicture>(*picture);
            return true;
        }
    }
    Draw(*picture);
    return true;
}

// Sequences

bool CPictureRecords::IsMask(const SPicture& picture, const CEMFReader& next)
{
    // The mix given here has no effect, because GetMix is not asked.
    const std::optional<SRecord> record = CDrawingsAhead(next, CDeviceContext::CopyMix).ReadNext();
    const std::optional<SPicture> shown = record ? ReadPicture(*record) : std::nullopt;
    return shown && shown->operation == SourceAnd && shown->destination == picture.destination;
}

// Looks for an inversion, a middle record and the same inversion again. Inverting twice restores
// what was there, except where the middle made it black: (D ^ S) ^ S is D, but 0 ^ S is S. So the
// source, or the brush, shows exactly in the black parts of the middle one.
std::optional<CPictureRecords::SSequence> CPictureRecords::FindSequence(const SRecord& first, const CEMFReader& next)
{
    CDrawingsAhead ahead(next, CDeviceContext::CopyMix);
    SRecord following[2];
    for (SRecord& record : following) {
        const std::optional<SRecord> found = ahead.ReadNext();
        if (!found) return std::nullopt;
        record = *found;
    }
    if (!IsSame(first, following[1])) return std::nullopt;
    const SSequence sequence{first, following[0], following[1]};
    // The first is known to be a picture, since Handle has read it before; the second is null when
    // it is a shape.
    const std::optional<SPicture> picture = ReadPicture(first), mask = ReadPicture(following[0]);
    if (mask) {
        const bool fits = mask->operation == SourceAnd && mask->destination == picture->destination;
        return fits ? std::optional(sequence) : std::nullopt;
    }
    // Whether the shape really fills with black depends on the brush at that time, so
    // ContinueSequence decides it.
    const bool fits = picture->operation == SourceInvert && CShapeRecords::FillsShape(following[0].type);
    return fits ? std::optional(sequence) : std::nullopt;
}

// The whole result is drawn at the middle record. The first has been held back by Handle, and the
// last is swallowed here.
bool CPictureRecords::ContinueSequence(const SRecord& record)
{
    if (IsOne(record, sequence_->last)) {
        sequence_.reset();
        return true;
    }
    // State records in between go their usual way while the sequence stays open.
    if (!IsOne(record, sequence_->middle)) return false;
    const std::optional<SPicture> picture = ReadPicture(sequence_->first), mask = ReadPicture(record);
    // With a brush, (D ^ P) & S ^ P is P where the source is black and D where it is white, so one
    // stencil of the black pixels does it.
    if (mask && picture->operation == PatternInvert) {
        Place(*mask, {.painted_color = 0});
        return true;
    }
    if (mask) {
        Place(*picture, {.black_mask = &*mask});
        return true;
    }
    // The shape is captured instead of drawn, and its area becomes the clip of the picture.
    if (shapes_.FillsBlack(record)) {
        const Metafile::CArea shape(painter_.Capture([&] { shapes_.Handle(record); }));
        Place(*picture, {.within = &shape});
        return true;
    }
    // Each for itself, then.
    sequence_.reset();
    // The picture held back is drawn now, ahead of the shape. False lets the caller draw the
    // shape, and the closing record will be treated as a new one.
    Draw(*picture);
    return false;
}

// Drawing

void CPictureRecords::Draw(const SPicture& picture)
{
    // Without a sequence, each operation is replaced by the nearest thing that can be painted;
    // has_losses_ is set where the result may differ from GDI.
    switch (picture.operation) {
    case Nothing: return;
    case Blackness: return FillDestination(picture, {CBrush::Solid, 0, 0, nullptr, false});
    case Whiteness: return FillDestination(picture, {CBrush::Solid, White, 0, nullptr, false});
    case PatternCopy: return FillDestination(picture, painter_.GetContext().GetState().brush);
    case PatternInvert: has_losses_ = true; return;
    case PatternAnd: return KeepCoverage(picture);
    case BrushAtBlack: return Place(picture, {.painted_color = 0});
    case BrushAtWhite: return Place(picture, {.painted_color = White});
    case SourceCopy: return Place(picture, {.clear_color = picture.clear_color});
    // White leaves D as it is under "and", so it can be clear; other colours are painted over
    // instead of being combined.
    case SourceAnd: has_losses_ = true; return Place(picture, {.clear_color = White});
    case SourceInvert:
    // Black is what changes nothing here: D ^ 0 and D | 0 are both D.
    case SourcePaint: has_losses_ = true; return Place(picture, {.clear_color = 0});
    default: has_losses_ = true; return Place(picture, {});
    }
}

void CPictureRecords::FillDestination(const SPicture& picture, const CBrush& brush)
{
    // The destination is logical here; SetDIBitsToDevice, the type in pixels, is always a copy and
    // doesn't come this way.
    painter_.FillArea(*Drawing::Geometry::CreateRectangle({0, 0, 1, 1})->Transformed(picture.destination), brush);
}

void CPictureRecords::KeepCoverage(const SPicture& picture)
{
    // Draws nothing. Ones of the pattern keep what is there and zeros blacken it for the source
    // painted next, so the share of zeros serves Place as the opacity of that source.
    const CBrush& brush = painter_.GetContext().GetState().brush;
    if (!brush.pattern || !(painter_.GetFlags() & PDF::MetafileFlag::RasterSequences)) return;
    // The budget is charged before the pattern is walked through pixel by pixel.
    TakePixels(pixels_, brush.pattern->GetWidth(), brush.pattern->GetHeight());
    coverage_ = {picture.destination, MeasureCoverage(*brush.pattern)};
}

/// The part that a record shows, and from its unit square to that of the destination. Null when there is none.
BitmapPtr CPictureRecords::CutSource(const SPicture& picture, qv_matrix& matrix)
{
    const PalettePtr& palette = painter_.GetContext().GetState().palette;
    const SDibPicture decoded = DecodeDib(picture.dib, palette, picture.has_alpha, pixels_, picture.band);
    if (!decoded) return nullptr;
    qv_matrix source = picture.source;
    // From the bottom to the top: in a bitmap 100 high, y = 10 with a size of 20 becomes 100 - 10
    // - 20 = 70.
    if (picture.counts_from_bottom && !decoded.is_top_down) source.f = double(decoded.height) - source.f - source.d;
    // A source without width or height has no inverse, which is needed below, and shows nothing.
    if (!source.IsInvertible()) return nullptr;
    const double width = decoded.bitmap->GetWidth(), height = decoded.bitmap->GetHeight();
    // Where the decoded rows lie in the whole bitmap, from the top: 30 rows with 20 below them in
    // a height of 100 begin at 50.
    const qv_rect rows(0, double(decoded.height - decoded.bottom) - height, width, height);
    qv_rect shown(0, 0, 1, 1);
    shown.Transform(source);
    shown.Intersect(rows);
    // Rounded outwards to whole pixels, so that pixels shown in part are kept: 2.3 to 7.6 becomes
    // 2 to 8. MakeImage notes when this reaches beyond the destination.
    const double left = std::floor(shown.x), top = std::floor(shown.y);
    const qv_rect cut(left, top, std::ceil(shown.GetMaxX()) - left, std::ceil(shown.GetMaxY()) - top);
    if (cut.width < 1 || cut.height < 1) return nullptr;
    // Images in PDF have y running up, hence the negative height. If the source is 200 by 100 and
    // the bitmap 100 by 100, (1, 1) goes to pixel (100, 0) and then to (0.5, 0): the picture fills
    // the left half.
    matrix = qv_matrix(cut.width, 0, 0, -cut.height, cut.x, cut.GetMaxY()) * source.GetInverse();
    if (cut == rows) return decoded.bitmap;
    // The bitmap starts with its first decoded row, so y is counted from there.
    return decoded.bitmap->CopyRect(std::uint32_t(cut.x), std::uint32_t(cut.y - rows.y), std::uint32_t(cut.width),
                                    std::uint32_t(cut.height));
}

// The pointer in the result stays null when there is nothing to show. Opacity and clip are left to
// Place, so that one image can serve several uses.
CPictureRecords::SImage CPictureRecords::MakeImage(const SPicture& picture, const SLook& look)
{
    SImage image;
    BitmapPtr bitmap = CutSource(picture, image.matrix), mask;
    if (!bitmap) return image;
    // The mask needs no matrix: a soft mask is stretched over the same unit square as its image,
    // whatever its size in pixels.
    qv_matrix unused;
    if (const SPicture* other = look.black_mask ? look.black_mask : look.light_mask) {
        mask = CutSource(*other, unused);
        if (mask) mask = MakeMask(*mask, look.black_mask);
    } else if (!picture.mask.IsEmpty()) {
        // Ones show the source, whatever their colour is.
        mask = DecodeDib(picture.mask, nullptr, false, pixels_).bitmap;
        if (mask && mask->GetPixelFormat() == Graphics::PixelIndexed1) mask = MakeStencil(*mask, 0);
    }
    if (bitmap->GetPixelFormat() == Graphics::PixelIndexed1) {
        const ColorRef colors[] = {GetPaletteColor(*bitmap, 0), GetPaletteColor(*bitmap, 1)};
        // One colour has to be 0, as other pairs also differ in all bits, such as 0x00FFFF and
        // 0xFF0000.
        const bool is_black_and_white = (colors[0] ^ colors[1]) == White && (colors[0] == 0 || colors[1] == 0);
        const auto paint = [&](std::uint32_t index) {
            bitmap = MakeStencil(*bitmap, index);
            image.is_stencil = true;
        };
        if (look.painted_color && is_black_and_white) {
            // The index of the painted colour: with white at 0 and black at 1, painting black
            // gives 1. No colour is set, so Place takes the present brush.
            paint(colors[1] == *look.painted_color);
        } else if (look.clear_color && (colors[0] == *look.clear_color || colors[1] == *look.clear_color)) {
            // The index of the colour that isn't clear: 1 when entry 0 is clear, otherwise 0. It
            // keeps its own colour instead of the brush's.
            const std::uint32_t shown = colors[0] == *look.clear_color;
            image.color = colors[shown];
            paint(shown);
        }
    } else if (look.clear_color) {
        bitmap = MakeClear(*bitmap, *look.clear_color);
    }
    PDF::IDOMService& document = painter_.GetCanvas().GetDocument();
    // The calls below change the object, so sharing is asked for only when neither of them
    // follows.
    const bool is_shared = !mask && !image.is_stencil;
    const ISmartPtr<PDF::IXOImage> object =
        document.GetDocProps().CreateImageFromBitmap(bitmap, PDF::ImageFilter::Unknown, 0, is_shared);
    if (image.is_stencil) object->SetImageMask(true);
    if (mask) object->SetSoftMask(PDF::CreateSoftMask(document, *mask).Get());
    // A plain pointer without ownership; the object has to live on in the document as long as
    // images_ is used.
    image.image = &static_cast<PDF::IStreamObject&>(QueryInterface<PDF::IDocObject>(object.Get())->GetObject());
    qv_rect covered(0, 0, 1, 1);
    covered.Transform(image.matrix);
    // True when rounding to whole pixels made the image larger than the destination; Place then
    // clips it. The tolerance absorbs errors of the inverse matrix.
    image.reaches_out = !covered.IsEqual({0, 0, 1, 1}, 1e-6) && !qv_rect(0, 0, 1, 1).ContainsRect(covered);
    return image;
}

/// Programs record a picture anew for each use.
std::string CPictureRecords::GetDigest(const SPicture& picture, const SLook& look)
{
    // The key of images_. Whatever MakeImage depends on must be added here, or a picture would get
    // the image of another. The area in `within` and the opacity are missing because only Place
    // uses them.
    Encoders::CEncoderSHA hasher(1);
    const auto add = [&](const auto& value) { hasher.UpdateData(&value, sizeof value); };
    const auto add_dib = [&](const SDib& dib) {
        for (const CRecordData& part : {dib.info, dib.bits}) {
            // The size goes first, so that the same bytes divided differently between header and
            // pixels give another digest.
            add(part.GetSize());
            hasher.UpdateData(part.GetBytes().data(), part.GetSize());
        }
        add(dib.usage);
    };
    const auto add_source = [&](const SPicture& shown) {
        add_dib(shown.dib);
        const qv_matrix& source = shown.source;
        for (const double value : {source.a, source.b, source.c, source.d, source.e, source.f}) add(value);
        add(shown.has_alpha);
        add(shown.counts_from_bottom);
        add(shown.band ? shown.band->first + 1 : 0);
        add(shown.band ? shown.band->count : 0);
    };
    add_source(picture);
    add_dib(picture.mask);
    // No colour has its top byte set, so ~0u can stand for none.
    add(look.clear_color.value_or(~0u));
    add(look.painted_color.value_or(~0u));
    if (look.black_mask) add_source(*look.black_mask);
    if (look.light_mask) add_source(*look.light_mask);
    // Tells a light mask from a black one with the same contents.
    add(look.light_mask != nullptr);
    const PalettePtr& palette = painter_.GetContext().GetState().palette;
    if (picture.dib.usage != SDib::Colors && palette)
        hasher.UpdateData(palette->data(), std::uint32_t(palette->size() * sizeof(ColorRef)));
    return hasher.Final();
}

void CPictureRecords::Place(const SPicture& picture, const SLook& look)
{
    // An empty result is kept as well, so a picture that shows nothing isn't decoded again.
    const auto [known, is_new] = images_.try_emplace(GetDigest(picture, look));
    if (is_new) known->second = MakeImage(picture, look);
    const SImage& image = known->second;
    if (!image.image) return;

    const CDeviceContext::SState& state = painter_.GetContext().GetState();
    CFormCanvas& canvas = painter_.GetCanvas();
    const qv_matrix to_device = picture.is_in_pixels ? GetPixelPlace(picture)
                                                     : picture.destination * painter_.GetContext().GetLogicalToDevice();
    // A copy, so the clip of the state stays as it was for the records that follow.
    Metafile::CArea clip = state.clip;
    const auto cut = [&](const Metafile::CArea& area) {
        clip = Metafile::CArea::Combine(clip, area, Metafile::CArea::Mode::Intersect, canvas.GetPoints(), 0.1);
    };
    if (look.within) cut(*look.within);
    if (image.reaches_out)
        cut(Metafile::CArea(Drawing::Geometry::CreateRectangle({0, 0, 1, 1})->Transformed(to_device)));
    // From the image to the unit square of the destination, to the device and to the page; the
    // order of the factors matters.
    if (!canvas.Begin(clip, state.meta_region, image.matrix * to_device * canvas.GetDeviceMatrix())) return;

    double opacity = picture.opacity;
    // Coverage counts once, and only for a picture painted with "or" on exactly the same place: a
    // share of 0.75 makes an opacity of 1 into 0.75.
    if (picture.operation == SourcePaint && coverage_ && coverage_->first == picture.destination)
        opacity *= std::exchange(coverage_, std::nullopt)->second;
    canvas->SetOpacity(float(opacity), 1);
    // Stencils have no colours of their own and need one set before they are drawn; if the brush
    // can't be set, nothing is painted.
    if (image.color)
        painter_.SetColor(*image.color);
    else if (image.is_stencil && !painter_.SetBrush(state.brush))
        return;
    canvas->DrawXObject(*image.image);
}

/// One pixel of the source on one of the device, from where the first one comes to.
qv_matrix CPictureRecords::GetPixelPlace(const SPicture& picture) const
{
    // Only the origin goes through the logical transformation. If that doubles everything, a box
    // of 50 by 30 at (10, 10) lands at (20, 20) and is still 50 by 30.
    const qv_matrix& box = picture.destination;
    const qv_point origin = qv_point(box.e, box.f).Transformed(painter_.GetContext().GetLogicalToDevice());
    return {box.a, 0, 0, box.d, origin.x, origin.y};
}

} // namespace QV::GDI
