/*
 * Resolves layers in content: what a hidden layer draws can go, and what a visible one draws can
 * lose its mark. `CContentFlattener` rewrites a single stream; its callbacks note what an operator
 * refers to, and `Replace` then uses that. For forms, patterns, masks and glyphs it turns to
 * `CLayerFlattener`, which starts another rewriter for each and shares one set of visited objects
 * among them. `FlattenAppearanceLayers` does this for the appearances of an annotation.
 */
#include "pdf/transform/LayerFlattener.h"

#include "pdf/content/annotations/Annotation.h"
#include "pdf/content/interpreter/ContentRewriter.h"
#include "pdf/core/LayerUse.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/StreamData.h"

namespace QV::PDF::Content {

namespace {

class CContentFlattener final : public CContentRewriter {
public:
    CContentFlattener(CLayerFlattener& flattener, const ISmartPtr<CContentStream>& content, IDictionary& owner,
                      IDictionary* resources)
        : CContentRewriter(content, owner, resources),
          flattener_(flattener)
    {}

    bool HasChangedForms() const { return has_changed_forms_; }

private:
    using Fate = CLayerFlattener::Fate;

    void BeginMarkedContent(std::string_view tag, IDictionary* properties) override
    {
        // This has to come before `Replace` sees the same operator. Other tags leave the fate at
        // `Keep`, so their marks survive unless they stand in hidden content.
        if (tag == "OC") next_fate_ = flattener_.GetFate(properties);
    }
    void DrawImage(IStreamObject& image) override { object_ = &image; }
    bool BeginForm(IStreamObject& form) override
    {
        object_ = &form;
        // The form is only noted here; `ReplaceObject` goes into it once it is clear that it
        // stays.
        return false;
    }
    void ApplySettings(IDictionary& settings) override
    {
        // The group of a soft mask is drawn like a form. Settings can choose a font too, hence the
        // look at the glyphs.
        if (const IDictionary* mask = settings.GetDictionary("SMask")) FlattenDrawn(mask->GetStream("G"));
        FlattenGlyphs();
    }

    IOperator* Replace(IOperator& op) override
    {
        switch (op.GetId()) {
        case OperatorId::BMC:
        case OperatorId::BDC: return BeginMark(op);
        case OperatorId::EMC: return EndMark(op);
        case OperatorId::Do: return ReplaceObject(static_cast<Operator_Do&>(op));
        // A plain color or a pattern that is no stream gives null here, which `FlattenForm`
        // ignores.
        case OperatorId::SCN: FlattenDrawn(As<IStreamObject>(GetState().stroke_color.pattern)); return &op;
        case OperatorId::scn: FlattenDrawn(As<IStreamObject>(GetState().fill_color.pattern)); return &op;
        case OperatorId::Tf: FlattenGlyphs(); return &op;
        // What sets a state stays: what follows the layer may rely on it.
        default: return hidden_depth_ && Paints(op.GetId()) ? Remove(op) : &op;
        }
    }

    IOperator* BeginMark(IOperator& op)
    {
        // Each beginning adds an entry, whatever its tag, so that `EndMark` finds the fate of its
        // own partner.
        marks_.push_back(std::exchange(next_fate_, Fate::Keep));
        // Counts the open marks that hide. In a hidden layer with a plain mark inside, the depth
        // is 1 for both, so both beginnings and the inner end go; the outer end goes too and
        // brings the depth back to 0.
        hidden_depth_ += marks_.back() == Fate::Remove;
        return hidden_depth_ || marks_.back() != Fate::Keep ? nullptr : &op;
    }
    IOperator* EndMark(IOperator& op)
    {
        // An end without a beginning stays as it was.
        if (marks_.empty()) return &op;
        // Decided before the depth falls, as otherwise the end of a hidden layer would stay
        // without its beginning.
        const bool is_kept = hidden_depth_ == 0 && marks_.back() == Fate::Keep;
        hidden_depth_ -= marks_.back() == Fate::Remove;
        marks_.pop_back();
        return is_kept ? &op : nullptr;
    }

    IOperator* ReplaceObject(Operator_Do& op)
    {
        // Taken out even in hidden content, so that no later `Do` meets an old object.
        IStreamObject* object = std::exchange(object_, nullptr);
        if (hidden_depth_) return nullptr;
        if (!object) return &op;
        const Fate fate = flattener_.GetFate(object->GetDictionary("OC"));
        if (fate == Fate::Remove) return nullptr;
        // Pictures have a width, forms don't; only the latter have content to go through.
        if (!object->GetNumeric("Width")) FlattenDrawn(object);
        return fate == Fate::Unmark ? Unmark(*object) : &op;
    }

    void FlattenDrawn(IStreamObject* drawn) { has_changed_forms_ |= flattener_.FlattenForm(drawn, GetResources()); }
    void FlattenGlyphs()
    {
        if (const auto* font = QueryInterface<const IDocObject>(GetState().text.font.Get()))
            has_changed_forms_ |= flattener_.FlattenGlyphs(font->GetObject(), GetResources());
    }

    /// Other pages may show the object as well, and still have the layer.
    IOperator* Unmark(IStreamObject& object)
    {
        // The content has been flattened by now, so the copy starts from the new state.
        IObject* copy = object.IObject::Clone(GetService().GetObjectStorage());
        AsDictionary(copy)->Remove("OC");
        const std::string name = AddResource(GetOwner(), GetResources(), Resource::XObject, *copy);
        return GetHeap().New<Operator_Do>(KeepBytes(GetHeap(), name));
    }

    CLayerFlattener& flattener_;
    /// Of the mark that begins now.
    Fate next_fate_ = Fate::Keep;
    std::vector<Fate> marks_;
    std::uint32_t hidden_depth_ = 0;
    /// What the last `Do` showed.
    IStreamObject* object_ = nullptr;
    bool has_changed_forms_ = false;
};

} // namespace

CLayerFlattener::Fate CLayerFlattener::GetFate(IDictionary* layer) const
{
    // No layer, or one other than the target, changes nothing. Otherwise the two flags decide
    // apart: with only `keep_visible_`, a visible layer gives `Unmark` and a hidden one `Keep`.
    if (!layer || (target_ && layer != target_)) return Fate::Keep;
    if (IsContentShown(layer->GetOwner(), layer, OnScreen)) return keep_visible_ ? Fate::Unmark : Fate::Keep;
    return remove_hidden_ ? Fate::Remove : Fate::Keep;
}

bool CLayerFlattener::Flatten(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources)
{
    CContentFlattener flattener(*this, content, owner, resources);
    const bool has_changed = flattener.Run();
    if (has_changed) content->SetModified(true);
    return has_changed || flattener.HasChangedForms();
}

bool CLayerFlattener::FlattenForm(IStreamObject* form, IDictionary* resources)
{
    // Entered before it is read, so a form that draws itself ends here. A second visit gives false
    // as well.
    if (!form || !forms_.insert(form).second) return false;
    bool is_read = false;
    const bool has_changed =
        RewriteForm(*form, resources, [&](const ISmartPtr<CContentStream>& content, IDictionary* own) {
            is_read = true;
            return Flatten(content, *form, own);
        });
    // `is_read` stays false if `RewriteForm` never gets to the callback. One such form is enough
    // to make the whole result incomplete for good.
    is_whole_ = is_whole_ && is_read;
    return has_changed;
}

bool CLayerFlattener::FlattenGlyphs(IDictionary& font, IDictionary* resources)
{
    IDictionary *glyphs = font.GetDictionary("CharProcs"), *own = font.GetDictionary("Resources");
    // Fonts without glyph streams are not entered at all. Glyphs of a font without resources fall
    // back on those of the content that uses it.
    if (!glyphs || !forms_.insert(&font).second) return false;
    bool has_changed = false;
    for (const auto& glyph : glyphs->GetEntries())
        has_changed |= FlattenForm(As<IStreamObject>(ResolveObject(glyph.value)), own ? own : resources);
    return has_changed;
}

} // namespace QV::PDF::Content

namespace QV::PDF {

bool FlattenAppearanceLayers(IDictionary& annotation)
{
    // Both flags and no target: afterwards nothing in the appearances depends on any layer.
    Content::CLayerFlattener flattener(true, true, nullptr);
    const auto flatten = [&](IObject* object) {
        auto* appearance = As<IStreamObject>(ResolveObject(object));
        if (!appearance) return;
        // A hidden appearance becomes an empty stream instead of vanishing, so references to it
        // still hold. The layer entry goes last, as the fate is read from it.
        if (flattener.GetFate(appearance->GetDictionary("OC")) == Content::CLayerFlattener::Fate::Remove)
            WriteStreamData(appearance->GetOwner(), CreateMemoryStream(), appearance);
        else
            flattener.FlattenForm(appearance, nullptr);
        appearance->Remove("OC");
    };
    IDictionary* appearances = annotation.GetDictionary("AP");
    for (const std::string_view kind : {"N", "R", "D"}) {
        IObject* one = appearances ? appearances->Get(kind) : nullptr;
        flatten(one);
        // One for each state of a box that can be ticked.
        if (auto* states = As<IDictionary>(one))
            for (const auto& state : states->GetEntries()) flatten(state.value);
    }
    return flattener.IsWhole();
}

} // namespace QV::PDF
