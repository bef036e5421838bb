#include "fonts/embedding/FontRepair.h"
#include "fonts/embedding/ProgramCheck.h"
#include "fonts/embedding/WrittenPrograms.h"
#include "fonts/programs/Type1Font.h"
#include "pdf/core/objects/StreamData.h"

namespace QV::PDF {

/// By glyph, as the document states them; 0 says nothing where no text shows it. Other codes may lead to a glyph that
/// is shown, and state another width: they count last.
GlyphWidths CProgramRepair::CollectWidths()
{
    GlyphWidths widths;
    if (!has_old_numbers_) widths = usage_.widths;
    widths.erase(0);
    if (font_.IsComposite()) return widths;
    for (std::uint32_t code = 0; code < 256; ++code) {
        const std::uint16_t glyph = font_.GetEncoding().GetGlyphIndex(code);
        const double width = font_.GetGlyphMetrics().GetWidth(code);
        if (glyph && width != 0 && is_shown_[code]) widths.try_emplace(glyph, width);
    }
    return widths;
}

// The widths of the document hold; the program in it must say the same.
GlyphWidths CProgramRepair::FindWrongWidths()
{
    constexpr double tolerance = 0.001;
    const ISmartPtr<IFontFile> program = font_.GetFontProgram(Substitutes::Allowed);
    if (!program) return {};
    const GlyphWidths widths = CollectWidths();
    const bool has_difference = std::any_of(widths.begin(), widths.end(), [&](const auto& entry) {
        return std::fabs(entry.second - program->GetAdvanceWidth(entry.first)) > tolerance;
    });
    return has_difference ? widths : GlyphWidths();
}

/// Readers go by the key under which the program stands, and by the kind that the font says it is. Some forgive
/// nothing.
bool CProgramRepair::NeedsNewProgram() const
{
    const IDictionary* descriptor = font_.GetDescriptor();
    const ISmartPtr<IFontFile> program = font_.GetFontProgram(Substitutes::Refused);
    if (!descriptor || !program || font_.GetFontType() == FontType::Type3) return false;
    const FontKind kind = program->GetFontKind();
    // Another font over the same descendant may have made it another kind.
    const IDictionary* descendant = font_.GetDescendantFont();
    const std::string_view type = (descendant ? descendant : &dictionary_)->GetNameValue("Subtype");
    const bool wants_truetype = type == "TrueType" || type == "CIDFontType2";
    if (wants_truetype || kind == FontKind::TrueType) {
        IStreamObject* stream = descriptor->GetStream("FontFile2");
        if (!wants_truetype || kind != FontKind::TrueType || !stream) return true;
        const ProgramState state = CheckTrueType(ReadWholeStream(*stream->GetDecodedData()));
        if (state == ProgramState::Endless) context_.ReportError(PDFAMessage::Error | PDFASubject::EmbeddedFont);
        return state != ProgramState::Sound;
    }
    // Only TrueType programs show glyph 0 under another number.
    if (!font_.IsComposite() && usage_.shows_missing_glyph) return true;
    if (kind == FontKind::Type1) {
        IStreamObject* stream = descriptor->GetStream("FontFile");
        const auto* type1 = dynamic_cast<const CType1Font*>(program.Get());
        return !stream || (type1 && !type1->HasUsualForm()) ||
               !IsSoundType1(ReadWholeStream(*stream->GetDecodedData()));
    }
    const IStreamObject* stream = descriptor->GetStream("FontFile3");
    const CCFFFont* cff = GetCFFOutlines(*program);
    const bool is_opentype = kind == FontKind::OpenTypeCFF;
    return !stream || (is_opentype && GetPart() == 1) || (cff && !cff->HasUsualForm()) ||
           (stream->GetNameValue("Subtype") == "OpenType") != is_opentype;
}

void CProgramRepair::EmbedProgram()
{
    // Readers take another font where the program can't be read.
    const bool is_unreadable =
        font_.IsEmbedded() && font_.GetFontType() != FontType::Type3 && !font_.GetFontProgram(Substitutes::Refused);
    if (is_unreadable) font_.RemoveEmbeddedProgram();
    const bool was_embedded = font_.IsEmbedded();
    const bool needs_new = was_embedded && NeedsNewProgram();
    const GlyphWidths widths = needs_new ? CollectWidths() : FindWrongWidths();
    if (was_embedded && widths.empty() && !needs_new) return;
    // Cut to what is shown, damaged tables are made anew.
    const FontUsage* usage = !was_embedded || (needs_new && !has_old_numbers_) ? &usage_ : nullptr;
    const bool is_done = font_.EmbedFontProgram(usage, widths.empty() && !needs_new ? nullptr : &widths);
    if (!was_embedded || (needs_new && !is_done))
        context_.ReportError((is_done ? PDFAMessage::Warning : PDFAMessage::Error) | PDFASubject::EmbeddedFont);
    else
        Warn(PDFASubject::FontWidths);
}

void CProgramRepair::CompleteWidths()
{
    // Readers have the widths of the standard fonts by heart; archives don't count on that.
    if (font_.HasWidthsOf(is_shown_)) return;
    font_.WriteSimpleWidths(0, 255, nullptr);
    Warn(PDFASubject::MissingWidths);
}

} // namespace QV::PDF
