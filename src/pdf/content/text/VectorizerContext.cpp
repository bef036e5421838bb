/*
 * Turns the text of one request into outlines and then takes out the fonts that this made
 * needless. Streams below a page, form or annotation are collected by a walk through the resources
 * and then pass through VectorizeStream into the same Vectorize as the top content, which notes
 * them in `done_` and `owners_`. Glyphs that are content themselves become forms on demand, and
 * the text in those forms is vectorized in turn. Finish has to come last, because RemoveFonts
 * judges by `done_` and the remembered choices whether a dictionary is still needed by others.
 */
#include "pdf/content/text/VectorizerContext.h"

#include "base/Guards.h"
#include "pdf/content/Limits.h"
#include "pdf/content/interpreter/ContentBounds.h"
#include "pdf/content/interpreter/ContentRewriter.h"
#include "pdf/content/interpreter/TextCodes.h"
#include "pdf/content/operators/ContentResources.h"
#include "pdf/content/operators/ResourceWalker.h"
#include "pdf/content/text/FontVectorizer.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/App.h"

namespace QV::PDF::Content {

// Worked out once for each font and remembered, since it can mean loading the font program and
// asking the machine for the font. An entry starts as false and turns true only if the request
// means the font and there are outlines to draw.
bool VectorizerContext::IsChosen(IFontEx& font)
{
    const auto [choice, is_new] = choices_.try_emplace(&font, false);
    if (is_new && IsSelected(font)) {
        const ISmartPtr<IFontFile> program = font.GetFontProgram(Substitutes::Allowed);
        // The glyphs of a Type 3 font are content streams, so it counts even if its program is not
        // valid as a font file.
        choice->second = program && (program->IsValid() || QueryInterface<IType3Glyphs>(program.Get()));
    }
    return choice->second;
}

bool VectorizerContext::IsChosen(IDictionary* font)
{
    const ISmartPtr<IFontEx> wrapper = IFontEx::FromObject(font);
    return wrapper && IsChosen(*wrapper);
}

// When neither the given font nor its type decides, an embedded font is judged by the Embedded bit
// alone, another by Installed or Missing. With a selection of 0x2000, a font that isn't embedded
// passes only if FindCustomFont doesn't find it; 0x6000 takes it either way.
bool VectorizerContext::IsSelected(IFontEx& font) const
{
    if (&font == font_ || selection_ & std::uint32_t(font.GetFontType())) return true;
    if (font.IsEmbedded()) return selection_ & FontSelection::Embedded;
    return selection_ &
           (CApp::Instance().FindCustomFont(font.GetName(), false) ? FontSelection::Installed : FontSelection::Missing);
}

bool VectorizerContext::Vectorize(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources)
{
    done_.insert(&owner);
    // Listed even if no text changes, because the resources may still name chosen fonts that
    // Finish can remove.
    owners_.push_back(&owner);
    return VectorizeText(*this, content, owner, resources);
}

void VectorizerContext::VectorizeStream(IStreamObject& stream, IDictionary* resources)
{
    // An image has no operators, and a stream that is reached by several ways must be converted
    // only once.
    if (stream.GetNameValue("Subtype") == "Image" || done_.contains(&stream)) return;
    const ISmartPtr<IXOFormEx> form = CXOForm::FromObject(&stream);
    if (!form) return;
    const ISmartPtr<CContentStream> content = form->GetContentStream();
    // Content that is not complete can't be written back.
    if (!content->IsValid()) return;
    IDictionary* own = stream.GetDictionary("Resources");
    if (!Vectorize(content, stream, own ? own : resources)) return;
    content->SetModified(true);
    QueryInterface<IDocObject>(form.Get())->Flush();
}

namespace {

/// Finds what is drawn, glyphs aside: they become forms where they are shown.
class CStreamCollector final : public IResourceCallback {
public:
    bool OnXObject(IStreamObject& object) override
    {
        if (!glyphs_.contains(&object)) streams.push_back(&object);
        return true;
    }
    bool OnFont(IDictionary& font) override
    {
        // Noted so that OnXObject can pass over these streams if the walk reports them as well.
        if (IDictionary* glyphs = font.GetDictionary("CharProcs"))
            for (const auto& entry : glyphs->GetEntries()) glyphs_.insert(ResolveObject(entry.value));
        return true;
    }

    std::vector<IStreamObject*> streams;

private:
    std::unordered_set<const IObject*> glyphs_;
};

constexpr std::uint32_t DrawnKinds =
    ResourceKind::ExtGState | ResourceKind::Pattern | ResourceKind::XObject | ResourceKind::Font;

} // namespace

void VectorizerContext::VectorizeNested(IDictionary* resources)
{
    CStreamCollector found;
    CResourceWalker(found, DrawnKinds).WalkResources(resources);
    // Rewriting waits until the walk has ended, since it may change the resources that the walk
    // goes through.
    for (IStreamObject* stream : found.streams) VectorizeStream(*stream, resources);
}

void VectorizerContext::VectorizeAppearances(IDictionary& annotation)
{
    CStreamCollector found;
    CResourceWalker(found, DrawnKinds).WalkAnnotation(annotation);
    // There is nobody to borrow from here: an appearance has resources of its own or none.
    for (IStreamObject* stream : found.streams) VectorizeStream(*stream, nullptr);
}

namespace {

bool IsColor(const IOperator& op)
{
    switch (op.GetId()) {
    case OperatorId::CS:
    case OperatorId::cs:
    case OperatorId::SC:
    case OperatorId::SCN:
    case OperatorId::scn:
    case OperatorId::G:
    case OperatorId::g:
    case OperatorId::RG:
    case OperatorId::rg:
    case OperatorId::K:
    case OperatorId::k: return true;
    default: return false;
    }
}

/// Makes the content of a glyph the content of a form: no width, and no colours where the text gives them. Answers
/// whether it does.
bool RemoveGlyphOperators(CContentStream& content)
{
    std::vector<IOperator*>& operators = content.GetOperators();
    // Has to be known before anything is erased, as d1 goes too. With d1 a glyph states only a
    // shape, which takes its colour from the text; with d0 it brings its own colours, and they
    // stay.
    const bool has_text_color = std::any_of(operators.begin(), operators.end(),
                                            [](const IOperator* op) { return op->GetId() == OperatorId::d1; });
    std::erase_if(operators, [&](const IOperator* op) {
        const OperatorId id = op->GetId();
        return id == OperatorId::d0 || id == OperatorId::d1 || (has_text_color && IsColor(*op));
    });
    return has_text_color;
}

} // namespace

const GlyphForm& VectorizerContext::GetGlyphForm(IFontEx& font, std::uint32_t code, IDictionary* resources)
{
    IStreamObject* glyph = GetGlyphProcedure(font, code);
    IDocObject* wrapper = QueryInterface<IDocObject>(&font);
    static const GlyphForm none;
    if (!glyph || !wrapper) return none;
    // The empty entry goes in before the work starts, and a nested call for the same glyph stops
    // at it. Nested calls may add other glyphs meanwhile; in a std::map this leaves `known` and
    // references handed out earlier valid.
    const auto [known, is_new] = glyph_forms_.try_emplace(glyph);
    // A glyph that shows itself finds nothing here yet.
    if (!is_new || glyph_depth_ >= Limits::ContentDepth) return known->second;
    const CDepthGuard guard(glyph_depth_, Limits::ContentDepth);

    if (IDictionary* own = wrapper->GetObject().GetDictionary("Resources")) resources = own;
    const auto content = MakeRef<CContentStream>(glyph->GetDecodedData(), resources);
    const bool has_text_color = RemoveGlyphOperators(*content);
    IDOMService& service = glyph->GetOwner();
    // The boxes that fonts state for their glyphs are often wrong.
    const std::optional<qv_rect> bounds =
        FindContentBounds(content, *glyph, resources, {}, BoundsFlag::EnterForms | BoundsFlag::IgnoreClips);
    // The entry stays empty, so the next request for this glyph gets an empty form at once instead
    // of measuring again.
    if (!bounds) return none;
    IStreamObject& form = CreateFormXObject(service, *bounds)->GetStream();
    // A clone, because the form becomes an owner in Vectorize and Finish takes chosen fonts out of
    // its resources. Those of the font or the page must not lose theirs that way.
    if (resources) form.Set("Resources", resources->Clone(service.GetObjectStorage()));
    WriteStreamData(service, content->Write(), &form);
    // A glyph may itself show text in a chosen font. This can lead back into GetGlyphForm, which
    // is why the depth guard is still held.
    VectorizeStream(form, nullptr);
    return known->second = {&form, has_text_color};
}

void VectorizerContext::Finish()
{
    for (IDictionary* owner : owners_) RemoveFonts(*owner);
    owners_.clear();
}

void VectorizerContext::RemoveFonts(IDictionary& owner)
{
    CContentResources resources(owner);
    IDictionary* dictionary = resources.GetDictionary();
    if (!dictionary) return;
    // A borrower does no harm if its text is converted already, or if it is a chosen Type 3 font,
    // whose glyphs are drawn as forms instead. With any other borrower the whole dictionary is
    // left as it is.
    const auto is_known = [this](IDictionary& drawn) {
        return done_.contains(&drawn) || (drawn.GetNameValue("Subtype") == "Type3" && IsChosen(&drawn));
    };
    if (Content::AreResourcesBorrowed(*dictionary, is_known)) return;
    std::vector<std::string> fonts, settings;
    // Names are gathered first and removed below, since removing an entry inside the loop would
    // change the list being walked.
    if (IDictionary* entries = dictionary->GetDictionary("Font"))
        for (const auto& entry : entries->GetEntries())
            if (IsChosen(As<IDictionary>(ResolveObject(entry.value)))) fonts.emplace_back(entry.key);
    // A graphics state can set a font too, so a chosen font may hang there without standing among
    // the fonts.
    if (IDictionary* entries = dictionary->GetDictionary("ExtGState"))
        for (const auto& entry : entries->GetEntries())
            if (IsChosen(GetFontOfSettings(As<IDictionary>(ResolveObject(entry.value)))))
                settings.emplace_back(entry.key);

    for (const std::string& name : fonts) resources.RemoveResource(Resource::Font, name);
    for (const std::string& name : settings) {
        // The other settings of the state are still needed, so only its font goes. That is done on
        // a copy under the same name, because the state itself may be shared with other resources.
        IObject* copy = resources.Lookup(Resource::ExtGState, name)->Clone(owner.GetFactory());
        As<IDictionary>(copy)->Remove("Font");
        resources.RemoveResource(Resource::ExtGState, name);
        resources.GetDictionary()->GetDictionary("ExtGState")->Set(name, copy);
    }
    dictionary = resources.GetDictionary();
    IDictionary* left = dictionary->GetDictionary("Font");
    // Only a dictionary that this call has emptied goes; one that was empty before stays.
    if (!fonts.empty() && left && left->GetCount() == 0) dictionary->Remove("Font");
}

} // namespace QV::PDF::Content
