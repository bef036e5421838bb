// Which pictures and forms a document shows anywhere.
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
        Run(content, resources);
        IArray* annotations = page.GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
            if (IDictionary* annotation = annotations->GetDictionary(index))
                if (IDictionary* appearances = annotation->GetDictionary("AP")) AddAppearances(*appearances);
    }

    void AddForm(IStreamObject& form, IDictionary* borrowed)
    {
        if (!found.insert(&form).second) return;
        IDictionary* own = form.GetDictionary("Resources");
        IDictionary* resources = own ? own : borrowed;
        try {
            Run(GetSharedContent(form, resources), resources);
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
    void Run(const ISmartPtr<CContentStream>& content, IDictionary* resources)
    {
        CContentWalker walker(*this, service_);
        CContentWalker* const outer = std::exchange(walker_, &walker);
        walker.Begin(content, resources);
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
};

} // namespace

DrawnObjects FindDrawnObjects(IDOMService& service)
{
    CDrawnObjects objects(service);
    for (IDictionary* page : service.GetDocProps().GetPages()->GetPageList()) objects.AddPage(*page);
    return std::move(objects.found);
}

DrawnObjects FindDrawnObjects(IStreamObject& form, IDictionary* resources)
{
    CDrawnObjects objects(form.GetOwner());
    objects.AddForm(form, resources);
    return std::move(objects.found);
}

} // namespace QV::PDF::Content
