/*
 * Goes through the content and resources of pages and notes for each font which glyphs, CIDs and
 * widths are shown. The interpreter reports glyphs to ShowGlyph, and the resource walk reports
 * fonts and forms that no operator may have reached; both end in FindUsage, which gives fonts over
 * one descendant a common record. Content that can't be read doesn't stop the collection but marks
 * it incomplete. Finish must therefore come after all pages, since one failure makes every font
 * keep all its glyphs.
 */
#include "fonts/embedding/FontUsage.h"

#include "fonts/embedding/ShownGlyphs.h"
#include "fonts/encodings/CompositeFontEncoding.h"
#include "fonts/encodings/SimpleFontEncoding.h"
#include "pdf/content/Page.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/PDFAContext.h"

namespace QV::PDF {

/// Whether a Type 3 font has something to draw for a code.
static bool HasProcedure(const Content::ShownGlyph& glyph)
{
    const ISmartPtr<IFontFile> program = glyph.font.GetFontProgram(Substitutes::Refused);
    IType3Glyphs* glyphs = QueryInterface<IType3Glyphs>(program.Get());
    return glyphs && glyphs->GetGlyphProcedure(glyph.code);
}

CFontUsageCollector::CFontUsageCollector(IDOMService& service, FontList only, IPDFAContext* reporter)
    : service_(service),
      only_(std::move(only)),
      reporter_(reporter)
{
    // The listed fonts get their records before any content is read. Their descendants are known
    // from then on, so FindUsage can admit other fonts over them.
    for (IDictionary* one : only_)
        if (const ISmartPtr<IFontEx> font = IFontEx::FromObject(one)) FindUsage(*font);
}

void CFontUsageCollector::CollectDocument()
{
    for (IDictionary* page : service_.GetDocProps().GetPageList()) CollectPage(*page);
    KeepAllGlyphs(service_.GetDocProps().GetFormDefaults().resources);
    Finish();
}

void CFontUsageCollector::Finish()
{
    // Fonts without an embedded program that get the same substitute are joined by its digest. If
    // one shows glyphs 1 and 5 and another 1 and 9, both end up with 1, 5 and 9, and one subset
    // serves both.
    std::map<std::string, GlyphSet> programs;
    for (Usage& usage : usages_) {
        usage.needs_all_glyphs |= !is_complete_;
        if (usage.fonts[0]->IsEmbedded() || !usage.GetSelection()) continue;
        if (const auto program = usage.fonts[0]->GetFontProgram(Substitutes::Allowed))
            programs[program->GetDigest()].insert(usage.glyphs.begin(), usage.glyphs.end());
    }
    // This needs a loop of its own, because a union is complete only when all fonts have added to
    // it.
    for (Usage& usage : usages_)
        if (!usage.fonts[0]->IsEmbedded() && usage.GetSelection())
            if (const auto program = usage.fonts[0]->GetFontProgram(Substitutes::Allowed))
                usage.glyphs = programs[program->GetDigest()];
}

void CFontUsageCollector::CollectPage(IDictionary& dictionary)
{
    const ISmartPtr<IPageEx> page = CPage::FromObject(&dictionary);
    if (!page) {
        is_complete_ = false;
        return;
    }
    // This must be set before the walks below, as OnXObject falls back on it.
    page_resources_ = page->GetResourceDictionary();
    // The content is opened inside Walk, so that a failure to open it is caught there too.
    Walk([&] { return page->GetContentStream(); }, page_resources_, &dictionary);
    // What no operator shows, or only under conditions.
    resources_.WalkPage(dictionary, true);
    CollectFieldFonts(dictionary);
}

// Some fields have a font that the form's defaults lack.
void CFontUsageCollector::CollectFieldFonts(const IDictionary& page)
{
    const IArray* annotations = page.GetArray("Annots");
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        const IDictionary* annotation = annotations->GetDictionary(index);
        if (!annotation || annotation->GetNameValue("Subtype") != "Widget") continue;
        const IDictionary* appearances = annotation->GetDictionary("AP");
        // Only an appearance that is itself a stream counts here. Where N holds a dictionary of
        // states, nothing is kept.
        const IStreamObject* appearance = appearances ? appearances->GetStream("N") : nullptr;
        if (appearance) KeepAllGlyphs(appearance->GetDictionary("Resources"), true);
    }
}

void CFontUsageCollector::Walk(const ContentSource& open, IDictionary* resources, IDictionary* owner)
{
    try {
        Content::CContentWalker walker(*this, service_);
        const ISmartPtr<Content::CContentStream> content = open();
        walker.Begin(content, resources, owner);
        walker.Run();
        // Once false, this stays false, whatever later content says.
        is_complete_ &= walker.IsComplete() && !walker.IsCutOff();
    } catch (const CException&) {
        is_complete_ = false;
    }
    // This stands outside the try block, so an exception from the reporter ends the collection
    // instead of passing for unreadable content.
    Report();
}

// The form is marked but never refused here, even when it is drawn again. The mark keeps OnXObject
// from walking it a second time from the resources.
bool CFontUsageCollector::BeginForm(IStreamObject& form)
{
    (void)walked_.Enter(&form);
    return true;
}

void CFontUsageCollector::Report()
{
    // The list is emptied before the first report, so nothing is reported twice if the reporter
    // throws. Without a reporter nothing is ever added to it, and the null pointer isn't used.
    for (const std::uint32_t message : std::exchange(messages_, {})) reporter_->ReportError(message);
}

bool CFontUsageCollector::OnXObject(IStreamObject& object)
{
    // Entering the form before it is walked also ends the recursion when a form's resources lead
    // back to itself.
    if (object.GetNameValue("Subtype") == "Image" || !walked_.Enter(&object)) return true;
    IDictionary* resources = object.GetDictionary("Resources");
    if (!resources) resources = page_resources_;
    Walk([&] { return MakeRef<Content::CContentStream>(object.GetDecodedData(), resources); }, resources, &object);
    return true;
}

bool CFontUsageCollector::OnFont(IDictionary& dictionary)
{
    const ISmartPtr<IFontEx> font = IFontEx::FromObject(&dictionary);
    // Without a reporter an embedded font gets no record from resources alone; ShowGlyph makes one
    // once text uses it.
    if (font && (reporter_ || !font->IsEmbedded())) FindUsage(*font);
    return true;
}

/// Fields take letters that the document doesn't have yet.
// Composite fonts stand in for letters that the field's own font lacks. Nobody types in them, and whole they are large.
void CFontUsageCollector::KeepAllGlyphs(const IDictionary* resources, bool simple_fonts_only)
{
    IDictionary* fonts = resources ? resources->GetDictionary("Font") : nullptr;
    if (!fonts) return;
    // With a list of fonts FindUsage may give null, and such fonts are passed over. A record that
    // needs all glyphs already keeps that, even if this call would spare its font.
    for (const IDictEntries::Entry& entry : fonts->GetEntries())
        if (const auto font = IFontEx::FromObject(As<IDictionary>(ResolveObject(entry.value))))
            if (Usage* usage = FindUsage(*font)) usage->needs_all_glyphs |= !simple_fonts_only || !font->IsComposite();
}

void CFontUsageCollector::ShowGlyph(const Content::ShownGlyph& glyph)
{
    Usage* usage = FindUsage(glyph.font);
    if (!usage) return;
    const std::uint16_t number = glyph.font.GetEncoding().GetGlyphIndex(glyph.code);
    usage->glyphs.insert(number);
    usage->shows_missing_glyph |= number == 0;
    bool is_vertical = false;
    if (glyph.font.IsComposite()) {
        const auto& encoding = static_cast<const CCompositeFontEncoding&>(glyph.font.GetEncoding());
        usage->cids[encoding.CodeToCID(glyph.code)] = number;
        is_vertical = encoding.IsVertical();
    }
    // The first width met for a glyph is kept. Vertical text adds none, since its advances don't
    // run along the line of horizontal widths.
    if (!is_vertical) usage->widths.try_emplace(number, glyph.width);
    if (number == 0 && reporter_) NoteMissingGlyph(glyph, *usage);
}

// Simple fonts can be mended. A code without a width, as composite fonts have them for line ends, shows nothing anyway.
void CFontUsageCollector::NoteMissingGlyph(const Content::ShownGlyph& glyph, Usage& usage)
{
    const FontType type = glyph.font.GetFontType();
    // Glyphs that are content have no numbers.
    if (type == FontType::Type3 && HasProcedure(glyph)) return;
    if (type == FontType::CIDFontType2 && glyph.width == 0) return;
    // The code is marked before the last test, so each code of a record is judged once, however
    // often it is shown.
    if (!usage.missing_codes.insert(glyph.code).second) return;
    if (ShowsFirstGlyph(glyph.font, glyph.code)) return;
    // Composite fonts, and Type 3 fonts without a procedure for the code, give an error; the other
    // simple fonts give a warning. A simple font's code without a glyph name gives two messages,
    // one for the name and one for the glyph.
    const bool is_mendable = type == FontType::Type1 || type == FontType::TrueType;
    const std::uint32_t severity = is_mendable ? PDFAMessage::Warning : PDFAMessage::Error;
    if (!glyph.font.IsComposite()) {
        const auto& encoding = static_cast<const CSimpleFontEncoding&>(glyph.font.GetEncoding());
        const std::string_view name = encoding.GetGlyphName(glyph.code);
        if (name.empty() || name == ".notdef") messages_.push_back(severity | PDFASubject::UnnamedGlyph);
    }
    messages_.push_back(severity | PDFASubject::MissingGlyph);
}

// The pointer holds only until the next call, because a new record can move the others in the
// vector. That is why the two maps store positions. The record owns its fonts, so the addresses
// used as keys stay valid.
CFontUsageCollector::Usage* CFontUsageCollector::FindUsage(IFontEx& font)
{
    if (const auto found = numbers_.find(&font); found != numbers_.end()) return &usages_[found->second];
    const IDictionary* descendant = static_cast<CFont&>(font).GetDescendantFont();
    const auto shared = descendant ? descendants_.find(descendant) : descendants_.end();
    const bool is_shared = shared != descendants_.end();
    // A font outside the list is still admitted if its descendant has a record, because both draw
    // on the same glyphs.
    if (!is_shared && !only_.empty() && std::ranges::find(only_, &static_cast<CFont&>(font).GetObject()) == only_.end())
        return nullptr;
    const std::size_t number = is_shared ? shared->second : usages_.size();
    if (!is_shared) usages_.emplace_back();
    Usage& usage = usages_[number];
    usage.fonts.emplace_back(&font);
    numbers_.emplace(&font, number);
    if (descendant) descendants_.emplace(descendant, number);
    if (is_shared) {
        // The result isn't needed; the call comes first so that the first font has looked for its
        // program before the other one shares it.
        usage.fonts[0]->GetFontProgram(Substitutes::Allowed);
        static_cast<CFont&>(font).ShareProgram(static_cast<CFont&>(*usage.fonts[0]));
    }
    return &usage;
}

} // namespace QV::PDF
