#include "import/metafile/GDIImporter.h"

#include "pdf/core/document/MetafileFlags.h"
#include "platform/Log.h"

namespace QV::PDF {

using namespace GDI;

/// Pixels to the inch of the device that the metafile was made on.
static qv_point ReadResolution(const CRecordData& header)
{
    constexpr double least_millimeters = 10;
    const qv_point size = header.GetPoint<std::int32_t>(72), last_pixel = header.GetPoint<std::int32_t>(16);
    const qv_point frame = header.GetPoint<std::int32_t>(32) - header.GetPoint<std::int32_t>(24);
    // Some programs name the picture itself as the device, in whole millimetres. Its frame is more exact.
    const bool is_device = last_pixel.x + 1 == size.x && last_pixel.y + 1 == size.y;
    if (is_device && frame.x > 0 && frame.y > 0) return {size.x * 2540 / frame.x, size.y * 2540 / frame.y};
    const qv_point millimeters = header.GetPoint<std::int32_t>(80);
    if (millimeters.x < least_millimeters || millimeters.y < least_millimeters) {
        Log::WriteLine(2, "GDI metafile: invalid log size");
        ThrowError(Error::InvalidFormat);
    }
    return {size.x * 25.4 / millimeters.x, size.y * 25.4 / millimeters.y};
}

CGDIImporter::SFrame CGDIImporter::ReadFrame(const CRecordData& header, double resolution)
{
    constexpr double points = 72;
    const qv_point size = header.GetPoint<std::int32_t>(72), own = ReadResolution(header);
    qv_point used(resolution, resolution);
    if (resolution < 1) {
        Log::WriteLine(5, "GDI metafile, native DPI: ", own.x, "x ", own.y);
        if (own.x < 1 || own.y < 1) ThrowError(Error::InvalidFormat);
        used = own;
    }
    SFrame frame{{used, {size.x, size.y}}, {}, {}};
    const double width = size.x * points / used.x, height = size.y * points / used.y;
    Log::WriteLine(5, "GDI metafile: ", width, "x ", height);
    frame.matrix = {points / used.x, 0, 0, -points / used.y, 0, height};

    // In hundredths of a millimetre, with the last pixel.
    const qv_point scale(points / 2540 * own.x / used.x, points / 2540 * own.y / used.y);
    const qv_point from = header.GetPoint<std::int32_t>(24), to = header.GetPoint<std::int32_t>(32);
    frame.box = {from.x * scale.x, height - to.y * scale.y, (to.x - from.x) * scale.x + points / used.x,
                 (to.y - from.y) * scale.y + points / used.y};
    Log::WriteLine(5, "GDI metafile, bounds in pt: ", frame.box.x, ", ", frame.box.y, ", ", frame.box.width, ", ",
                   frame.box.height);
    return frame;
}

CGDIImporter::CGDIImporter(Metafile::CImport& import, const SFrame& frame)
    : import_(import),
      canvas_(import.GetDocument(), frame.box, frame.matrix, import.GetPoints()),
      context_(frame.device, import.GetPoints(), import.GetPixels(), import.GetFlags() & MetafileFlag::MergedRegions),
      painter_(canvas_, context_, import.GetFlags()),
      shapes_(painter_),
      cut_shapes_(painter_, shapes_),
      pictures_(painter_, shapes_, import.GetPixels()),
      texts_(import, painter_),
      emf_plus_(import, canvas_, frame.device.resolution)
{}

/// Pictures that nobody here can read: the records of GDI tell what they show.
static bool HasOldMetafiles(CEMFReader reader)
{
    while (const std::optional<SRecord> record = reader.ReadNext())
        if (record->type == Record::Comment && GetCommentKind(record->data) == CommentKind::EMFPlus &&
            GDIPlus::CEMFPlusReader::HasOldMetafile(GetEMFPlusData(record->data)))
            return true;
    return false;
}

ISmartPtr<IXOFormEx> CGDIImporter::Run(CEMFReader reader)
{
    const std::uint32_t flags = import_.GetFlags();
    wants_emf_plus_ =
        flags & MetafileFlag::EMFPlus && (flags & MetafileFlag::RefuseOldMetafiles || !HasOldMetafiles(reader));
    while (const std::optional<SRecord> record = reader.ReadNext()) {
        if (record->type == Record::Comment)
            HandleComment(record->data);
        else if (is_emf_plus_)
            continue;
        else if (record->type == Record::EndOfFile)
            break;
        else if (record->type == Record::Header)
            ThrowError(Error::InvalidFormat);
        else if (!context_.Handle(*record))
            HandleDrawing(*record, reader);
    }
    if (pictures_.HasLosses()) import_.ReportLoss(MetafileFlag::RefuseRasterOperations);
    return canvas_.Finish();
}

void CGDIImporter::HandleDrawing(const SRecord& record, const CEMFReader& next)
{
    if (!pictures_.Handle(record, next) && !cut_shapes_.Handle(record, next) && !shapes_.Handle(record))
        texts_.Handle(record);
}

void CGDIImporter::HandleComment(const CRecordData& comment)
{
    if (GetCommentKind(comment) != CommentKind::EMFPlus) return;
    const CRecordData records = GetEMFPlusData(comment);
    if (records.IsEmpty()) return;
    needs_emf_plus_ = GDIPlus::CEMFPlusReader::IsComplete(records).value_or(needs_emf_plus_);
    if (!needs_emf_plus_ && !wants_emf_plus_) return;
    Log::WriteLine(5, "GDI+ data");
    is_emf_plus_ = emf_plus_.HandleComment(records);
}

} // namespace QV::PDF
