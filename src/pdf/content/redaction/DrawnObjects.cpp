// Which pictures and forms a document shows anywhere.
#include "pdf/content/Limits.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/content/redaction/AreaEraser.h"
#include "pdf/content/xoforms/ContentCache.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF::Content {

namespace {

/// Runs everything once: what was found stays found.
class CDrawnObjects final : private IContentReceiver {
public:
    explicit CDrawnObjects(IDOMService& service) : service_(service) {}

    void AddPage(IDictionary& page)
    {
        IDictionary* resources = GetInherited<IDictionary>(&page, "Resources");
        const auto content = MakeRef<CContentStream>();
        content->LoadContents(page.Get("Contents"), resources);
        Run(content, resources, &page);
        IArray* annotations = page.GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
            if (IDictionary* annotation = annotations->GetDictionary(index))
                if (IDictionary* appearances = annotation->GetDictionary("AP")) AddAppearances(*appearances);
    }

    void AddForm(IStreamObject& form, IDictionary* borrowed)
    {
        // What lies deeper is never shown.
        if (depth_ >= Limits::ContentDepth || !found.insert(&form).second) return;
        const CDepthGuard guard(depth_, Limits::ContentDepth);
        IDictionary* own = form.GetDictionary("Resources");
        IDictionary* resources = own ? own : borrowed;
        try {
            Run(GetSharedContent(form, resources), resources, nullptr);
        } catch (const CException& error) {
            // What can't be read shows nothing.
            if (error.GetCode() == Error::OutOfMemory) throw;
        }
    }

    DrawnObjects found;

private:
    /// Streams, or dictionaries of streams by the annotation's state.
    void AddAppearances(IDictionary& appearances)
    {
        for (const auto& entry : appearances.GetEntries()) {
            IObject* value = ResolveObject(entry.value);
            if (IStreamObject* form = As<IStreamObject>(value)) AddForm(*form, nullptr);
            if (IDictionary* states = As<IDictionary>(value))
                for (const auto& state : states->GetEntries())
                    if (IStreamObject* form = As<IStreamObject>(ResolveObject(state.value))) AddForm(*form, nullptr);
        }
    }
    void Run(const ISmartPtr<CContentStream>& content, IDictionary* resources, IDictionary* page)
    {
        CContentWalker walker(*this, service_);
        CContentWalker* const outer = std::exchange(walker_, &walker);
        walker.Begin(content, resources, page);
        walker.Run();
        walker_ = outer;
    }

    void NoteState()
    {
        const GraphicsState& state = walker_->GetState();
        for (IDictionary* pattern : {state.fill_color.pattern, state.stroke_color.pattern})
            if (IStreamObject* cell = As<IStreamObject>(pattern)) AddForm(*cell, walker_->GetResources());
        if (IStreamObject* group = state.soft_mask ? state.soft_mask->GetStream("G") : nullptr)
            AddForm(*group, walker_->GetResources());
    }

    void PaintPath(const PathPaint& paint) override
    {
        if (paint.fill || paint.stroke) NoteState();
    }
    void ShowGlyph(const ShownGlyph& glyph) override
    {
        NoteState();
        if (IStreamObject* procedure = GetGlyphProcedure(glyph.font, glyph.code)) found.insert(procedure);
    }
    bool WantsGlyphContent() const override { return true; }
    void DrawImage(IStreamObject& image) override
    {
        NoteState();
        found.insert(&image);
        for (const std::string_view key : {"SMask", "Mask"})
            if (IStreamObject* mask = image.GetStream(key)) found.insert(mask);
    }
    bool BeginForm(IStreamObject& form) override
    {
        NoteState();
        return found.insert(&form).second;
    }

    IDOMService& service_;
    CContentWalker* walker_ = nullptr;
    std::uint32_t depth_ = 0;
};

class CRepeatedForms final : public IContentReceiver {
public:
    bool BeginForm(IStreamObject& form) override
    {
        const bool is_new = met_.insert(&form).second;
        if (!is_new) repeated.insert(&form);
        return is_new;
    }

    DrawnObjects repeated;

private:
    DrawnObjects met_;
};

/// Since the document was opened.
struct CErasedObjects : CBaseMemObject {
    DrawnObjects objects;
};

} // namespace

DrawnObjects FindDrawnObjects(IStreamObject& form, IDictionary* resources)
{
    CDrawnObjects objects(form.GetOwner());
    objects.AddForm(form, resources);
    return std::move(objects.found);
}

DrawnObjects FindRepeatedForms(IDictionary& page, const ISmartPtr<CContentStream>& content, IDictionary* resources)
{
    const std::vector<IOperator*>& operators = content->GetOperators();
    if (std::ranges::none_of(operators, [](const IOperator* op) { return op->GetId() == OperatorId::Do; })) return {};
    CRepeatedForms forms;
    CContentWalker walker(forms, page.GetOwner());
    walker.Begin(content, resources, &page);
    walker.Run();
    return std::move(forms.repeated);
}

void NoteErasedObjects(IDOMService& service, const DrawnObjects& objects)
{
    if (!objects.empty()) service.GetCache<CErasedObjects>().objects.insert(objects.begin(), objects.end());
}

} // namespace QV::PDF::Content

namespace QV::PDF {

/// Resources that several pages share go on naming what none of them draws any more.
std::vector<IStreamObject*> IDOMService::ListErasedObjects()
{
    const Content::DrawnObjects& objects = GetCache<Content::CErasedObjects>().objects;
    if (objects.empty()) return {};
    Content::CDrawnObjects drawn(*this);
    for (IDictionary* page : GetDocProps().GetPages()->GetPageList()) drawn.AddPage(*page);
    std::vector<IStreamObject*> erased;
    for (IStreamObject* object : objects)
        if (!drawn.found.contains(object)) erased.push_back(object);
    return erased;
}

void IDOMService::ClearErasedObjects()
{
    for (IStreamObject* object : ListErasedObjects()) Content::ClearObject(*object);
}

} // namespace QV::PDF
