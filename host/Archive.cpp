#include "Commands.h"
#include "Errors.h"
#include "Output.h"

#include "pdf/core/document/PDFAContext.h"

#include <algorithm>
#include <map>

namespace Host {

using namespace QV;

namespace {

std::uint32_t ParseLevel(const std::string& text)
{
    if (text.size() == 2 && text[0] >= '1' && text[0] <= '3') {
        const auto part = std::uint32_t(text[0] - '0') << 4;
        if (text[1] == 'a' || text[1] == 'b') return part | std::uint32_t(text[1] - 'a' + 0xA);
        if (text[1] == 'u' && text[0] != '1') return part | 0xC;
    }
    throw CUsageError("--level takes 1a, 1b, 2a, 2b, 2u, 3a, 3b or 3u");
}

/// What the subjects of messages are called.
constexpr std::pair<std::uint32_t, const char*> Subjects[] = {
    {PDF::PDFASubject::Encryption, "the protection"},
    {PDF::PDFASubject::Version, "the version"},
    {PDF::PDFASubject::FileIdentifier, "the file's identifier"},
    {PDF::PDFASubject::DocumentActions, "actions of the document"},
    {PDF::PDFASubject::Layers, "layers"},
    {PDF::PDFASubject::FieldAppearances, "looks of fields that were to be drawn anew"},
    {PDF::PDFASubject::FieldActions, "actions of fields"},
    {PDF::PDFASubject::AnnotAppearance, "looks of annotations"},
    {PDF::PDFASubject::Portfolio, "the portfolio"},
    {PDF::PDFASubject::AttachedFiles, "attached files"},
    {PDF::PDFASubject::XMLForm, "the XML form"},
    {PDF::PDFASubject::TagMark, "the mark of tagged documents"},
    {PDF::PDFASubject::NamedScripts, "scripts of the document"},
    {PDF::PDFASubject::Language, "the language"},
    {PDF::PDFASubject::TagTree, "the tree of tags"},
    {PDF::PDFASubject::OutputIntent, "the output intent"},
    {PDF::PDFASubject::AnnotKind, "annotations of forbidden kinds"},
    {PDF::PDFASubject::Action, "actions"},
    {PDF::PDFASubject::WidgetActions, "actions of widgets"},
    {PDF::PDFASubject::AnnotOpacity, "the opacity of annotations"},
    {PDF::PDFASubject::AnnotFlags, "flags of annotations"},
    {PDF::PDFASubject::PageActions, "actions of pages"},
    {PDF::PDFASubject::AlternateImages, "alternate pictures"},
    {PDF::PDFASubject::ImageProxy, "proxies of pictures"},
    {PDF::PDFASubject::Interpolation, "smoothed pictures"},
    {PDF::PDFASubject::RenderingIntent, "rendering intents"},
    {PDF::PDFASubject::EmbeddedFont, "embedded fonts"},
    {PDF::PDFASubject::FormProxy, "proxies of forms"},
    {PDF::PDFASubject::PostScript, "PostScript in forms"},
    {PDF::PDFASubject::ReferencedPage, "pages of other files"},
    {PDF::PDFASubject::SoftMask, "soft masks"},
    {PDF::PDFASubject::Transparency, "transparency"},
    {PDF::PDFASubject::JPEG2000, "JPEG 2000 pictures"},
    {PDF::PDFASubject::Filter, "filters of data"},
    {PDF::PDFASubject::ExternalData, "data in other files"},
    {PDF::PDFASubject::Permissions, "permissions"},
    {PDF::PDFASubject::DeviceSettings, "settings for devices"},
    {PDF::PDFASubject::MissingWidths, "missing widths of letters"},
    {PDF::PDFASubject::CIDSet, "lists of a font's glyphs"},
    {PDF::PDFASubject::ToUnicode, "characters of a font's codes"},
    {PDF::PDFASubject::PageUnit, "units of pages"},
    {PDF::PDFASubject::MissingGlyph, "letters that no font shows"},
    {PDF::PDFASubject::TagType, "types of tags"},
    {PDF::PDFASubject::TagLanguage, "languages of tags"},
    {PDF::PDFASubject::ForbiddenFile, "attached files that aren't allowed"},
    {PDF::PDFASubject::Renditions, "films and sounds by name"},
    {PDF::PDFASubject::AlternatePresentations, "alternate presentations"},
    {PDF::PDFASubject::PresentationSteps, "steps of presentations"},
    {PDF::PDFASubject::FileRelationship, "relations of attached files"},
    {PDF::PDFASubject::FontDescriptor, "descriptions of fonts"},
    {PDF::PDFASubject::FontWidths, "widths of letters"},
    {PDF::PDFASubject::DeviceColor, "colours without a profile"},
    {PDF::PDFASubject::StencilColors, "colours of stencils"},
    {PDF::PDFASubject::StencilDepth, "depths of stencils"},
    {PDF::PDFASubject::StencilMask, "masks of stencils"},
    {PDF::PDFASubject::CharSet, "lists of a font's characters"},
    {PDF::PDFASubject::Signature, "signatures"},
    {PDF::PDFASubject::UnnamedGlyph, "letters without a name"},
    {PDF::PDFASubject::Metadata, "metadata of parts"},
    {PDF::PDFASubject::OverprintMode, "overprinting"},
    {PDF::PDFASubject::FileEntries, "names of attached files"},
    {PDF::PDFASubject::FontOutlines, "outlines of fonts"},
    {PDF::PDFASubject::Inks, "spot colours"},
    {PDF::PDFASubject::CMapName, "names of character maps"},
    {PDF::PDFASubject::Other, "what was damaged or out of bounds"},
};

/// Thousands of glyphs may have one fault.
class CMessageCounter final : public PDF::IPDFAMessages {
public:
    bool OnMessage(std::uint32_t message) override
    {
        if (!(message & PDF::PDFAMessage::Information)) ++counts_[message];
        return true;
    }
    void Show() const
    {
        for (const auto& [message, count] : counts_) {
            const auto known =
                std::ranges::find(Subjects, message & 0xFFF, &std::pair<std::uint32_t, const char*>::first);
            const char* subject = known == std::end(Subjects) ? "something else" : known->second;
            Print("%s: %s, %u times\n", message & PDF::PDFAMessage::Error ? "refused" : "mended", subject, count);
        }
    }

private:
    std::map<std::uint32_t, std::uint32_t> counts_;
};

} // namespace

void ConvertToPDFA(const CArguments& arguments)
{
    const std::string path = GetPDFTarget(arguments);
    const std::uint32_t level = ParseLevel(arguments.Get("--level", "2b"));
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    CheckSignatures(*document, arguments.GetFile());
    CMessageCounter messages;
    try {
        document->ConvertToPDFA(level, 0, &messages);
    } catch (const CException& error) {
        messages.Show();
        if (error.GetCode() != Error::NonConform) throw;
        throw CFileError{arguments.GetFile(), "can't be made PDF/A"};
    }
    messages.Show();
    WriteDocument(*document, path, false);
}

} // namespace Host
