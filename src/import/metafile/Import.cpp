#include "import/metafile/Import.h"

#include "import/metafile/GDIImporter.h"
#include "import/metafile/TextLine.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/MetafileFlags.h"
#include "platform/Log.h"

namespace QV::Metafile {

/// Texts stand in front of the fonts that they need, so these are loaded first.
static void LoadFonts(GDI::CEMFReader reader, PDF::CLoadedFonts& fonts)
{
    while (const std::optional<GDI::SRecord> record = reader.ReadNext()) {
        if (record->type != GDI::Record::Comment || GDI::GetCommentKind(record->data) != GDI::CommentKind::SpooledFonts)
            continue;
        GDI::ReadSpooledFonts(record->data, [&](const GDI::SSpooledFont& font) {
            Log::WriteLine(4, "Spool font");
            if (font.is_delta) Log::WriteLine(2, "Font delta package");
            const std::span<const std::uint8_t> bytes = font.program.GetBytes();
            if (!bytes.empty()) fonts.LoadFontProgram(CreateMemoryStream(bytes.data(), bytes.size()), font.package_key);
        });
    }
}

ISmartPtr<PDF::IXOFormEx> CImport::Run(const CRecordData& file, double resolution)
{
    const CDepthGuard guard(depth_, Limits::MetafileDepth);
    GDI::CEMFReader reader(file);
    const std::optional<CRecordData> header = reader.ReadHeader();
    if (!header) ThrowError(Error::InvalidFormat);
    LoadFonts(reader, fonts_);
    return PDF::CGDIImporter(*this, PDF::CGDIImporter::ReadFrame(*header, resolution)).Run(reader);
}

CImport::CImport(PDF::IDOMService& document, std::uint64_t size, std::uint32_t flags)
    : document_(document),
      flags_(flags),
      budget_(document),
      fonts_(document),
      shared_images_before_(document.GetDocProps().GetImageDeduplication())
{
    budget_->drawing.Add(size / Limits::BytesOfPoint);
    budget_->pixels.Add(size * Limits::PixelBytesOfByte);
    document.GetDocProps().SetImageDeduplication(true);
}

CImport::~CImport()
{
    document_.GetDocProps().SetImageDeduplication(shared_images_before_);
}

const CTextFace& CImport::FindFace(const SFontChoice& wanted)
{
    std::unique_ptr<CTextFace>& face = faces_[wanted];
    if (!face) face = std::make_unique<CTextFace>(*this, wanted);
    // Pictures that are metafiles themselves may have any fonts.
    if (!face->has_name && depth_ == 1 && flags_ & PDF::MetafileFlag::RefuseOtherFonts) {
        Log::WriteLine(2, "GDI import, unknown font: ", wanted.family);
        ReportLoss(PDF::MetafileFlag::RefuseOtherFonts);
    }
    return *face;
}

void CImport::FinishFonts()
{
    for (const auto& [key, font] : used_fonts_)
        if (const ISmartPtr<PDF::IFontBuilder> builder = font->GetFontBuilder(); builder->HasNewText())
            builder->Finish(true);
    used_fonts_.clear();
}

} // namespace QV::Metafile

namespace QV::PDF {

static ISmartPtr<IXOForm> RunImport(IDOMService& document, IStream& source, std::int32_t resolution,
                                    std::uint32_t flags)
{
    const std::uint64_t start = source.GetPosition();
    std::uint32_t length = 0;
    const std::uint8_t* bytes = source.GetDirectBuffer(length, start);
    std::string copy;
    if (!bytes) {
        copy = ReadStreamPart(source, start, source.GetSize() - start);
        bytes = reinterpret_cast<const std::uint8_t*>(copy.data());
        length = std::uint32_t(copy.size());
    }
    Metafile::CImport import(document, length, flags);
    const ISmartPtr<IXOFormEx> form = import.Run(Metafile::CRecordData({bytes, length}), std::uint32_t(resolution));
    import.FinishFonts();
    return import.GetLosses() ? nullptr : ISmartPtr<IXOForm>(form);
}

ISmartPtr<IXOForm> CDocProps::ImportEMF(const StreamPtr& source, std::int32_t resolution, std::uint32_t flags)
{
    constexpr std::uint64_t header_size = 100;
    const StreamPtr stream = TakeHostStream(source);
    if (!stream) ThrowError(Error::InvalidParam);
    if (stream->GetSize() <= stream->GetPosition() + header_size) ThrowError(Error::InvalidUse);
    try {
        if (ISmartPtr<IXOForm> form = RunImport(GetService(), *stream, resolution, flags)) return form;
        Log::WriteLine(2, "EMF import: failed");
    } catch (const CException&) {
        Log::WriteLine(2, "EMF import: unk exc");
    }
    ThrowError(Error::InvalidFormat);
}

} // namespace QV::PDF
