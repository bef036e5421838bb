#include "pdf/content/pages/UsedResources.h"

#include "base/Guards.h"
#include "pdf/content/Limits.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/content/xoforms/BorrowedNames.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/DocObject.h"

#include <algorithm>
#include <map>

namespace QV::PDF {

namespace {

struct SCategory {
    std::string_view key;
    Resource category;
};
constexpr SCategory Categories[] = {
    {"ExtGState", Resource::ExtGState},   {"ColorSpace", Resource::ColorSpace}, {"Pattern", Resource::Pattern},
    {"Shading", Resource::Shading},       {"XObject", Resource::XObject},       {"Font", Resource::Font},
    {"Properties", Resource::Properties},
};

/// Drawings with another choice of resources, so that several pages show the same copy.
struct CChosenDrawings : CBaseMemObject {
    struct Copy {
        IDictionary* copy = nullptr;
        std::uint64_t stamp = 0;
    };
    std::map<std::pair<const IDictionary*, const IDictionary*>, Copy> copies;
};

/// All that is made here stands outside of the document, so edits go past its record.
class CResourceChoice {
public:
    explicit CResourceChoice(IDictionary& shared)
        : shared_(shared),
          storage_(shared.GetFactory()),
          copies_(shared.GetOwner().GetCache<CChosenDrawings>().copies)
    {}

    /// The same dictionary when all of it stays and nothing leads to the shared one. Without names all stay.
    IDictionary* Choose(IDictionary& resources, const ResourceNames* names);

private:
    IDictionary* ChooseNames(Resource category, IDictionary& entries, const ResourceNames* names, bool& has_changed);
    IObject* CopyValue(IObject* value);
    IDictionary* Clone(IDictionary& dictionary) { return AsDictionary(dictionary.IObject::Clone(storage_)); }
    /// What stands for an entry in the copy: mostly itself.
    IDictionary* ChooseEntry(Resource category, IDictionary& entry);
    IDictionary* ChooseDrawing(IDictionary& drawing);
    IDictionary* CopyDrawing(IDictionary& drawing);

    IDictionary& shared_;
    CObjectStorage& storage_;
    std::map<std::pair<const IDictionary*, const IDictionary*>, CChosenDrawings::Copy>& copies_;
    std::uint32_t depth_ = 0;
};

IObject* CResourceChoice::CopyValue(IObject* value)
{
    IObject* object = ResolveObject(value);
    return object && object->IsIndirect() ? storage_.MakeReference(object) : value->Clone(storage_);
}

IDictionary* CResourceChoice::Choose(IDictionary& resources, const ResourceNames* names)
{
    IDictionary& chosen = *storage_.MakeDictionary();
    bool has_changed = false;
    for (const auto& entry : resources.GetEntries()) {
        const auto* category = std::ranges::find(Categories, entry.key, &SCategory::key);
        IDictionary* entries = AsDictionary(ResolveObject(entry.value));
        IObject* value = category == std::end(Categories) || !entries
                             ? CopyValue(entry.value)
                             : ChooseNames(category->category, *entries, names, has_changed);
        chosen.GetEntries().Set(storage_, entry.key, value);
    }
    return has_changed ? &chosen : &resources;
}

/// Thousands of pages may share thousands of pictures: only the names that stay are looked at.
IDictionary* CResourceChoice::ChooseNames(Resource category, IDictionary& entries, const ResourceNames* names,
                                          bool& has_changed)
{
    IDictionary& kept = *storage_.MakeDictionary();
    const auto keep = [&](std::string_view name, IObject* value) {
        if (!value) return;
        IDictionary* object = AsDictionary(ResolveObject(value));
        IDictionary* own = object ? ChooseEntry(category, *object) : nullptr;
        has_changed |= own != object;
        kept.GetEntries().Set(storage_, name, own == object ? CopyValue(value) : storage_.MakeReference(own));
    };
    if (!names)
        for (const auto& entry : entries.GetEntries()) keep(entry.key, entry.value);
    else
        for (auto name = names->lower_bound({category, ""}); name != names->end() && name->first == category; ++name)
            keep(name->second, entries.GetRaw(name->second));
    has_changed |= kept.GetCount() != entries.GetCount();
    return &kept;
}

IDictionary* CResourceChoice::ChooseEntry(Resource category, IDictionary& entry)
{
    if (category != Resource::ExtGState) {
        const bool draws = category == Resource::Pattern || entry.GetNameValue("Subtype") == "Form" ||
                           (category == Resource::Font && entry.GetDictionary("CharProcs"));
        return draws ? ChooseDrawing(entry) : &entry;
    }
    IDictionary* mask = entry.GetDictionary("SMask");
    IStreamObject* group = mask ? mask->GetStream("G") : nullptr;
    IDictionary* own = group ? ChooseDrawing(*group) : nullptr;
    if (own == group) return &entry;
    IDictionary *settings = Clone(entry), *own_mask = Clone(*mask);
    own_mask->GetEntries().Set(storage_, "G", storage_.MakeReference(own));
    settings->GetEntries().Set(storage_, "SMask", own_mask);
    return settings;
}

IDictionary* CResourceChoice::ChooseDrawing(IDictionary& drawing)
{
    // What lies deeper is never shown.
    if (!drawing.GetDictionary("Resources") || depth_ >= Content::Limits::ContentDepth) return &drawing;
    const CDepthGuard guard(depth_, Content::Limits::ContentDepth);
    CChosenDrawings::Copy& known = copies_[{&drawing, &shared_}];
    const std::uint64_t stamp = drawing.GetLastChange() + shared_.GetLastChange();
    if (known.copy && known.stamp == stamp) return known.copy;
    // One that shows itself meets this.
    known = {&drawing, stamp};
    return known.copy = CopyDrawing(drawing);
}

IDictionary* CResourceChoice::CopyDrawing(IDictionary& drawing)
{
    IDictionary& resources = *drawing.GetDictionary("Resources");
    IDictionary* own = nullptr;
    if (&resources != &shared_) {
        own = Choose(resources, nullptr);
    } else if (IStreamObject* stream = As<IStreamObject>(&drawing)) {
        const ResourceNames names = FindUsedNames(*stream->GetDecodedData(), shared_);
        own = Choose(shared_, &names);
    } else {
        ResourceNames names;
        for (const auto& glyph : drawing.GetDictionary("CharProcs")->GetEntries())
            if (IStreamObject* procedure = As<IStreamObject>(ResolveObject(glyph.value)))
                names.merge(FindUsedNames(*procedure->GetDecodedData(), shared_));
        own = Choose(shared_, &names);
    }
    if (own == &resources) return &drawing;
    IDictionary* copy = Clone(drawing);
    copy->GetEntries().Set(storage_, "Resources", own);
    return copy;
}

/// A page's own dictionary may still have its pictures from a list that others have, too.
bool MayBeShared(const IDictionary& page, const IDictionary& resources)
{
    if (resources.IsIndirect() || page.GetDictionary("Resources") != &resources) return true;
    return std::ranges::any_of(Categories, [&](const auto& category) {
        const IDictionary* entries = resources.GetDictionary(category.key);
        return entries && entries->IsIndirect();
    });
}

/// Appearances without resources take those of their page, in some programs.
void AddAppearanceNames(const IDictionary& page, IDictionary& resources, ResourceNames& names)
{
    const auto add = [&](IObject* value) {
        IStreamObject* form = As<IStreamObject>(value);
        if (form && !form->GetDictionary("Resources")) names.merge(ResourceNames(FindBorrowedNames(*form, resources)));
    };
    const IArray* annotations = page.GetArray("Annots");
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        const IDictionary* annotation = annotations->GetDictionary(index);
        const IDictionary* appearances = annotation ? annotation->GetDictionary("AP") : nullptr;
        IObject* normal = appearances ? appearances->Get("N") : nullptr;
        add(normal);
        if (IDictionary* states = As<IDictionary>(normal))
            for (const auto& state : states->GetEntries()) add(ResolveObject(state.value));
    }
}

} // namespace

IDictionary* GetUsedResources(IDictionary& page)
{
    IDictionary* resources = GetInherited<IDictionary>(&page, "Resources");
    if (!resources || !MayBeShared(page, *resources)) return resources;
    try {
        bool is_complete = true;
        const StreamPtr content = Content::GetContentData(page.Get("Contents"), &is_complete);
        if (!is_complete) return resources;
        ResourceNames names = FindUsedNames(*content, *resources);
        AddAppearanceNames(page, *resources, names);
        return CResourceChoice(*resources).Choose(*resources, &names);
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory) throw;
        return resources;
    }
}

} // namespace QV::PDF
