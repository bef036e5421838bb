// Pages of PDF documents on their way into XPS documents, with their fonts and pictures.
#include "graphics/contexts/BitmapContext.h"
#include "graphics/pages/ContentPainter.h"
#include "graphics/pages/ViewablePDF.h"
#include "pdf/content/images/ImageReader.h"
#include "platform/streams/MemoryStream.h"
#include "xps/Document.h"
#include "xps/convert/PDFToMarkup.h"

namespace QV::XPS {

const std::string& CPartsFromPDF::GetFont(PDF::IFontEx& font)
{
    const auto [place, is_new] = fonts_.try_emplace(&font);
    SFont& known = place->second;
    if (!is_new) return known.part;
    known.font = ISmartPtr<PDF::IFontEx>(&font);
    const ISmartPtr<IFontFile> program = font.GetFontProgram(PDF::Substitutes::Allowed);
    if (!program) return known.part;
    GlyphWidths widths;
    CharacterGlyphs characters;
    font.GetEncoding().CollectGlyphWidths(widths, font.GetGlyphMetrics());
    font.GetEncoding().BuildUnicodeToGlyphMap(characters);
    const StreamPtr data = CreateMemoryStream();
    program->WriteTrueType(*data, widths.empty() ? nullptr : &widths, characters.empty() ? nullptr : &characters);
    if (!data->GetSize()) return known.part;
    data->Rewind();
    return known.part = resources_.AddFont(data, {})->GetKey();
}

const std::string& CPartsFromPDF::GetImage(PDF::IStreamObject& image, const PDF::Content::GraphicsState& state)
{
    std::uint32_t color = 0;
    if (PDF::IsStencil(image)) {
        float rgb[3] = {};
        state.fill_color.Convert(rgb, state.intent);
        for (const float part : rgb) color = color << 8 | std::uint32_t(std::clamp(part, 0.0f, 1.0f) * 255);
    }
    const auto [place, is_new] = images_.try_emplace({&image, color});
    if (is_new) place->second = WriteImage(image, state);
    return place->second;
}

std::string CPartsFromPDF::WriteImage(PDF::IStreamObject& image, const PDF::Content::GraphicsState& state)
{
    if (const StreamPtr photograph = PDF::GetPhotograph(image, service_, state.device_spaces)) {
        photograph->Rewind();
        return resources_.AddImage(photograph, Graphics::ImageContainer::JPEG, {})->GetName();
    }
    const double width = image.GetNumber("Width", 0), height = image.GetNumber("Height", 0);
    if (!(width >= 1 && height >= 1)) return {};
    constexpr double most_pixels = 1 << 25, longest_side = 16000;
    const double scale =
        std::min({1.0, std::sqrt(most_pixels / (width * height)), longest_side / std::max(width, height)});
    const std::uint32_t columns = std::uint32_t(std::max(width * scale, 1.0)),
                        rows = std::uint32_t(std::max(height * scale, 1.0));
    const auto context = Graphics::CBitmapContext::Create(columns, rows, {96, 96}, false);
    PDF::Content::GraphicsState plain = state;
    plain.matrix = {};
    plain.fill_alpha = 1;
    {
        Graphics::CContentPainter painter(context->GetTarget(), service_,
                                          {double(columns), 0, 0, -double(rows), 0, double(rows)});
        painter.PaintImage(plain, image);
    }
    const ISmartPtr<Graphics::IBitmapDataEx> pixels = context->CreateBitmapData(false);
    pixels->SetResolution(96);
    return resources_.AddBitmap(pixels, Graphics::ImageContainer::PNG, {})->GetName();
}

namespace {

class CPDFToXPSCombiner final : public CSinglePageCombiner {
public:
    CPDFToXPSCombiner(const ISmartPtr<PDF::CDoc>& source, CDocument& target)
        : source_(source),
          target_(&target),
          parts_(source->GetDOMService(), target.GetResources())
    {}

    void AddPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) override
    {
        const ISmartPtr<PDF::IPageEx> source = source_->GetPages()->GetPage(source_index);
        if (!added_.insert(source_index).second) ThrowError(Error::InvalidUse);
        const ISmartPtr<IPageEx> page = target_->InsertNewPage(target_index);
        try {
            const ISmartPtr<CPage> target = target_->GetOwnPage(target_index);
            const qv_size size = source->GetDisplaySize();
            const auto to_units = [](double points) { return std::max(std::round(points * 96 / 72), 1.0); };
            target->SetSize({to_units(size.width), to_units(size.height)});
            CPDFToMarkup(parts_, *source, *target, annotation_mask).Convert();
            target->Unload();
        } catch (...) {
            added_.erase(source_index);
            target_->RemovePage(target_index);
            throw;
        }
    }
    void Finish() override {}

private:
    std::uint32_t GetSourceCount() override { return source_->GetPages()->GetCount(); }

    ISmartPtr<PDF::CDoc> source_;
    ISmartPtr<CDocument> target_;
    CPartsFromPDF parts_;
    std::set<std::uint32_t> added_;
};

} // namespace

} // namespace QV::XPS

namespace QV::PDF {

ISmartPtr<ICombiner> CViewablePDF::CreateCombinerToXPS(IBaseDocument& target, std::uint32_t)
{
    auto* document = dynamic_cast<XPS::CDocument*>(&target);
    return document ? MakeRef<XPS::CPDFToXPSCombiner>(document_, *document) : nullptr;
}

} // namespace QV::PDF
