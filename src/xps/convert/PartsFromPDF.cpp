#include "xps/convert/PartsFromPDF.h"

#include "base/Ascii.h"
#include "codecs/cryptography/Hashes.h"
#include "codecs/images/ImageFiles.h"
#include "codecs/packages/OpcRelationships.h"
#include "content/convert/ImageWriter.h"
#include "fonts/embedding/WrittenPrograms.h"
#include "fonts/matching/SharedFace.h"
#include "fonts/programs/TrueTypeFont.h"
#include "graphics/contexts/BitmapContext.h"
#include "pdf/content/images/ImageBitmap.h"
#include "pdf/content/images/ImageReader.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/interpreter/TextCodes.h"
#include "platform/App.h"
#include "platform/streams/MemoryStream.h"
#include "system/Random.h"
#include "xps/Document.h"
#include "xps/Package.h"
#include "xps/convert/MaskPicture.h"
#include "xps/convert/PackageParts.h"

namespace QV::XPS {

using PDF::Content::GraphicsState;

static const std::string& NoPart()
{
    static const std::string none;
    return none;
}

static std::string GetDigest(IStream& data)
{
    Encoders::CEncoderMD5 digest;
    std::array<std::uint8_t, 1 << 14> bytes;
    data.Rewind();
    for (std::uint64_t left = data.GetSize(); left;) {
        const std::uint32_t size = std::uint32_t(std::min<std::uint64_t>(left, bytes.size()));
        data.Read(bytes.data(), size);
        digest.UpdateData(bytes.data(), size);
        left -= size;
    }
    data.Rewind();
    return digest.Final();
}

/// The same for the same font.
static std::string MakeFontName(std::string_view key)
{
    Encoders::CEncoderMD5 hasher;
    hasher.UpdateData(key.data(), key.size());
    std::string name = "Resources/";
    for (const char byte : hasher.Final()) Ascii::AppendHex(name, std::uint8_t(byte), 2, Ascii::SmallDigits);
    return name + ".ttf";
}

void CPartsFromPDF::ContinuePage(CPage& page)
{
    continues_page_ = true;
    const CPackageParts& shown = page.GetOwnDocument().GetOwner().GetObjectParts();
    std::set<std::string> names = shown.GetUsedParts();
    if (const ISmartPtr<OPC::RelsPart> relationships = page.GetXmlPart()->GetRelsPart(false))
        for (std::string& name : relationships->ListParts()) names.insert(std::move(name));
    for (const std::string& name : names) {
        try {
            KeepPart(name);
        } catch (const CException& error) {
            // A damaged one is nothing to go on with.
            if (error.GetCode() == Error::OutOfMemory) throw;
        }
    }
    for (const auto& [parts, picture] : shown.ListPictures())
        if (PDF::IStreamObject* image = Content::FindSharedImage(service_, *picture))
            images_.try_emplace(image, SImage{parts.image, {}, parts.profile});
}

void CPartsFromPDF::KeepPart(const std::string& name)
{
    const std::string type = resources_.GetPackage().GetContentType(name.substr(0, name.find('#'))).value_or("");
    if (type == ContentType::Font || type == ContentType::ObfuscatedFont) {
        if (const ISmartPtr<CXPSFont> font = resources_.FindFont(name))
            fonts_.try_emplace(font->GetProgram()->GetDigest(), SFont{name, nullptr, {}, {}});
    } else if (type == ContentType::Profile || GetImageKind(type)) {
        if (const ISmartPtr<OPC::Part> part = resources_.GetPackage().GetPart(name))
            data_parts_.try_emplace(GetDigest(*part->ReadData()), name);
    }
}

// Fonts

CPartsFromPDF::SFont* CPartsFromPDF::AddFont(const IFontFile& program, const std::string& key,
                                             const GlyphWidths& widths, const CharacterGlyphs& characters)
{
    const auto [place, is_new] = fonts_.try_emplace(key);
    SFont& font = place->second;
    if (is_new && continues_page_) {
        font.part = MakeFontName(key);
        if (resources_.GetPackage().PartExists(font.part)) return &font;
    }
    if (is_new) {
        font.program = CreateMemoryStream();
        program.WriteTrueType(*font.program, widths.empty() ? nullptr : &widths,
                              characters.empty() ? nullptr : &characters);
        font.program->Rewind();
        if (font.part.empty()) font.part = "Resources/" + OS::NewGuidText() + ".ttf";
    }
    return !font.program || font.program->GetSize() ? &font : nullptr;
}

CPartsFromPDF::SFont* CPartsFromPDF::FindFont(PDF::IFontEx& font)
{
    const auto [place, is_new] = fonts_of_document_.try_emplace(&font);
    SFontOfDocument& known = place->second;
    if (!is_new) return known.written;
    known.font = ISmartPtr<PDF::IFontEx>(&font);
    const ISmartPtr<IFontFile> program = font.GetFontProgram(PDF::Substitutes::Allowed);
    if (!program) return nullptr;
    GlyphWidths widths;
    CharacterGlyphs characters;
    font.GetEncoding().CollectGlyphWidths(widths, font.GetGlyphMetrics());
    font.GetEncoding().BuildUnicodeToGlyphMap(characters);
    std::string key = program->GetDigest();
    // Instances of one program fit their letters into the widths of each font.
    if (key.empty() || program->IsMultipleMaster()) key = "font " + std::to_string(fonts_of_document_.size());
    // Documents have OpenType fonts that nobody else can read, while outlines written anew are always sound.
    const IFontFile* outlines = font.IsEmbedded() ? PDF::GetCFFOutlines(*program) : nullptr;
    return known.written = AddFont(outlines ? *outlines : *program, key, widths, characters);
}

static void NoteWidth(GlyphWidths& widths, PDF::IFontEx& font, std::uint16_t glyph, double width)
{
    if (width > 0 && !font.GetGlyphMetrics().IsVertical()) widths.try_emplace(glyph, width);
}

CPartsFromPDF::SLetter CPartsFromPDF::GetLetter(PDF::IFontEx& font, std::uint16_t glyph, double width)
{
    SFont* known = FindFont(font);
    if (!known) return {NoPart(), 0};
    known->glyphs.insert(glyph);
    NoteWidth(known->widths, font, glyph, width);
    return {known->part, glyph};
}

CPartsFromPDF::SLetter CPartsFromPDF::GetClearLetter(PDF::IFontEx& font, std::u16string_view text, double width)
{
    if (!clear_program_) {
        SFontChoice choice{u"Arial", RegularStyle};
        const ISmartPtr<CSharedFace> face = CApp::FindFace(choice);
        clear_program_ = face ? face->GetProgram() : nullptr;
        if (!clear_program_) return {NoPart(), 0};
    }
    // Each has widths of its own, and no outlines at all.
    const auto [place, is_new] = fonts_of_document_.try_emplace(&font);
    SFontOfDocument& known = place->second;
    if (is_new) {
        known.font = ISmartPtr<PDF::IFontEx>(&font);
        // Drawings may be of any size in em space, while readers tell blanks by the size of the letters.
        if (const double height = PDF::Content::LineShape(font).height; height > 0) known.size = height;
        known.written = AddFont(*clear_program_, "clear " + std::to_string(fonts_of_document_.size()), {}, {});
        if (known.written) known.written->glyphs.insert(0);
    }
    if (!known.written) return {NoPart(), 0};
    const std::uint16_t glyph = text.empty() ? std::uint16_t(0) : clear_program_->GetGlyphIndex(text.front());
    NoteWidth(known.written->widths, font, glyph, width / known.size);
    return {known.written->part, glyph, known.size};
}

void CPartsFromPDF::FinishFonts()
{
    for (auto& [digest, font] : fonts_) {
        if (font.glyphs.empty() || !font.program) continue;
        StreamPtr data = font.program;
        if (!continues_page_) {
            data = CreateMemoryStream();
            MakeRef<CTrueTypeFont>(font.program)->WriteWithGlyphs(*data, font.glyphs, font.widths);
            data->Rewind();
        }
        resources_.AddFont(data, font.part);
        font.program = nullptr;
    }
}

// Pictures

/// Beyond it pictures are written smaller.
static constexpr double MostPixels = 1 << 25;

const CPartsFromPDF::SImage& CPartsFromPDF::GetImage(PDF::IStreamObject& image, const GraphicsState& state)
{
    const auto [place, is_new] = images_.try_emplace(&image);
    if (is_new) place->second = WriteImage(image, state);
    return place->second;
}

std::optional<SMarkupPicture> CPartsFromPDF::FindMask(const PDF::IDictionary& mask) const
{
    const auto picture = continues_page_ ? FindMaskPicture(service_, mask) : std::nullopt;
    const auto known = picture ? images_.find(picture->image) : images_.end();
    if (known == images_.end() || known->second.colors.empty() || !known->second.mask.empty()) return std::nullopt;
    return SMarkupPicture{known->second.colors, picture->matrix};
}

std::string CPartsFromPDF::AddPicture(const StreamPtr& data, Graphics::ImageContainer kind)
{
    std::string& part = data_parts_[GetDigest(*data)];
    if (part.empty()) part = resources_.AddImage(data, kind, {})->GetName();
    return part;
}

std::string CPartsFromPDF::AddPicture(const ISmartPtr<Graphics::IBitmapData>& pixels)
{
    pixels->SetResolution(96);
    const StreamPtr data = CreateMemoryStream();
    constexpr std::uint32_t quality = 50;
    pixels->SaveToStream(data, Graphics::ImageContainer::PNG, quality);
    return AddPicture(data, Graphics::ImageContainer::PNG);
}

const std::string& CPartsFromPDF::GetProfile(PDF::IObject* color_space)
{
    const PDF::IArray* space = continues_page_ ? PDF::As<PDF::IArray>(PDF::ResolveObject(color_space)) : nullptr;
    const PDF::IName* family = space && space->GetCount() > 1 ? space->GetName(0) : nullptr;
    if (!family || family->GetName() != "ICCBased") return NoPart();
    const auto [place, is_new] = profiles_.try_emplace(color_space);
    PDF::IStreamObject* profile = is_new ? space->GetStream(1) : nullptr;
    if (!profile) return place->second;
    const StreamPtr data = profile->GetDecodedData();
    std::string& part = data_parts_[GetDigest(*data)];
    if (part.empty()) part = resources_.AddColorProfile(data);
    return place->second = part;
}

std::string CPartsFromPDF::WriteMask(PDF::IStreamObject& mask)
{
    const ISmartPtr<Graphics::CStreamBitmap> samples = PDF::DecodeToBitmap(mask, service_);
    samples->SetResolution(96);
    const StreamPtr data = CreateMemoryStream();
    Graphics::EncodeAlphaMask(*samples, data);
    return AddPicture(data, Graphics::ImageContainer::PNG);
}

/// Readers of packages smooth what they enlarge, while the few large pixels of a drawing or a code have to stay sharp.
/// 1 for pictures that need no more pixels than they have.
static double GetMagnification(PDF::IStreamObject& image, const GraphicsState& state, double width, double height)
{
    constexpr double sharp_from = 3, most = 32, most_pixels = 1 << 21;
    const PDF::IBoolean* is_smooth = image.GetBoolean("Interpolate");
    const qv_point size = state.matrix.GetScaleFactors();
    const double units = std::min({size.x / width, size.y / height, std::sqrt(most_pixels / (width * height)), most});
    return units < sharp_from || (is_smooth && is_smooth->GetValue()) ? 1 : std::ceil(units);
}

CPartsFromPDF::SImage CPartsFromPDF::WriteImage(PDF::IStreamObject& image, const GraphicsState& state)
{
    const double width = image.GetNumber("Width", 0), height = image.GetNumber("Height", 0);
    if (!(width >= 1 && height >= 1)) return {};
    const auto object = QueryInterface<PDF::CXOImage>(PDF::CXOImage::FromObject(&image));
    const ISmartPtr<PDF::IXOImage> mask = object ? object->GetMaskImage() : nullptr;
    PDF::IStreamObject* mask_image =
        mask ? PDF::As<PDF::IStreamObject>(&QueryInterface<PDF::IDocObject>(mask.Get())->GetObject()) : nullptr;
    const bool is_plain = object && width * height <= MostPixels && !object->HasMatte() && !image.GetArray("Mask") &&
                          !image.GetNumber("SMaskInData", 0) && !state.device_spaces;
    const double magnification = GetMagnification(image, state, width, height);
    if (!is_plain || magnification > 1) return PaintImage(image, state, magnification);
    try {
        if (PDF::IsStencil(image)) return {{}, WriteMask(image)};
        SImage written;
        if (mask_image) written.mask = WriteMask(*mask_image);
        if (const StreamPtr photograph = PDF::GetPhotograph(image, service_, state.device_spaces, true)) {
            written.colors = AddPicture(photograph, Graphics::ImageContainer::JPEG);
        } else {
            const auto pixels = PDF::DecodeToBitmap(image, service_);
            if (!PDF::HoldsJpeg(image)) {
                written.colors = AddPicture(pixels);
                return written;
            }
            // Without their losses photographs would grow twentyfold.
            const StreamPtr data = CreateMemoryStream();
            pixels->SetResolution(96);
            pixels->SaveToStream(data, Graphics::ImageContainer::JPEG, Graphics::UnseenLossQuality);
            written.colors = AddPicture(data, Graphics::ImageContainer::JPEG);
        }
        return written;
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory) throw;
        return PaintImage(image, state, 1);
    }
}

/// As the page shows it, whatever it is made of.
CPartsFromPDF::SImage CPartsFromPDF::PaintImage(PDF::IStreamObject& image, const GraphicsState& state,
                                                double magnification)
{
    constexpr double longest_side = 16000;
    const double width = image.GetNumber("Width", 0), height = image.GetNumber("Height", 0);
    const double scale =
        std::min({magnification, std::sqrt(MostPixels / (width * height)), longest_side / std::max(width, height)});
    const std::uint32_t columns = std::uint32_t(std::max(width * scale, 1.0)),
                        rows = std::uint32_t(std::max(height * scale, 1.0));
    const auto context = Graphics::CBitmapContext::Create(columns, rows, {96, 96}, false);
    GraphicsState plain;
    plain.device_spaces = state.device_spaces;
    {
        Graphics::CContentPainter painter(context->GetTarget(), service_,
                                          {double(columns), 0, 0, -double(rows), 0, double(rows)});
        painter.PaintImage(plain, image);
    }
    const std::string part = AddPicture(context->CreateBitmapData(false));
    return PDF::IsStencil(image) ? SImage{{}, part} : SImage{part, {}};
}

std::optional<SMarkupPicture> CPartsFromPDF::DrawPicture(const qv_rect& area, const qv_matrix& matrix,
                                                         CStepBudget& pixels,
                                                         const std::function<void(Graphics::CContentPainter&)>& draw)
{
    constexpr double most_dots = 300, most_pixels = 1 << 22, longest_side = 16000;
    const double scale = std::min({most_dots / 96, std::sqrt(most_pixels / std::max(area.width * area.height, 1e-9)),
                                   longest_side / std::max({area.width, area.height, 1e-9})});
    const double columns = std::max(std::ceil(area.width * scale), 1.0),
                 rows = std::max(std::ceil(area.height * scale), 1.0);
    // Small ones cost something, too.
    constexpr std::uint64_t least = 1 << 14;
    if (!pixels.TryTake(std::max(std::uint64_t(columns * rows), least))) return std::nullopt;
    const qv_matrix to_pixels =
        qv_matrix::Translation(-area.x, -area.y) * qv_matrix::Scaling(columns / area.width, rows / area.height);
    const auto context = Graphics::CBitmapContext::Create(std::uint32_t(columns), std::uint32_t(rows), {96, 96}, false);
    {
        Graphics::CContentPainter painter(context->GetTarget(), service_, matrix * to_pixels);
        draw(painter);
    }
    return SMarkupPicture{AddPicture(context->CreateBitmapData(false)),
                          {area.width, 0, 0, -area.height, area.x, area.GetMaxY()}};
}

} // namespace QV::XPS
