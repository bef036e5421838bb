// Objects of other documents, taken into this one.
#include "pdf/content/TreeCloner.h"
#include "pdf/core/DOMService.h"

namespace QV::PDF {

namespace {

/// What was copied from one document. True as long as that neither goes nor changes.
struct Source {
    ISmartPtr<CLifeMark> mark;
    std::uint64_t change;
    std::unique_ptr<CTreeCloner> cloner;

    bool IsCurrent() const { return mark->IsAlive() && mark->GetChangeNumber() == change; }
};

class CImports final : public CBaseMemObject {
public:
    CTreeCloner& GetCloner(CObjectStorage& source, CObjectStorage& target)
    {
        std::erase_if(sources_, [](const Source& known) { return !known.IsCurrent(); });
        CLifeMark& mark = source.GetLifeMark();
        for (const Source& known : sources_)
            if (known.mark == &mark) return *known.cloner;
        sources_.push_back(
            {ISmartPtr<CLifeMark>(&mark), mark.GetChangeNumber(), std::make_unique<CTreeCloner>(target)});
        return *sources_.back().cloner;
    }

private:
    std::vector<Source> sources_;
};

/// Fonts, pictures and the like belong to no page. Where one leads to a page all the same, the rest of its document
/// would come along.
bool LeadsToPages(IObject* value)
{
    IDictionary* dictionary = As<IDictionary>(ResolveObject(value));
    const std::string_view type = dictionary ? dictionary->GetNameValue("Type") : std::string_view();
    return type == "Page" || type == "Pages" || type == "Catalog" || type == "StructElem" || type == "StructTreeRoot";
}

} // namespace

IObject* IDOMService::Import(IObject* object)
{
    if (!object) return nullptr;
    // Names and numbers don't know where they belong.
    if (!object->IsContainer()) return object->Clone(GetObjectStorage());
    auto& container = static_cast<CContainer&>(*object);
    if (&container.GetOwner() == this) return object;
    CTreeCloner& cloner = GetCache<CImports>().GetCloner(container.GetFactory(), GetObjectStorage());
    return cloner.Copy(object, [](CTreeCloner& copying, IDictionary&, std::string_view key, IObject* value) {
        // These are numbers in the other document's tags.
        const bool is_tag = key == "StructParent" || key == "StructParents";
        return is_tag || LeadsToPages(value) ? nullptr : copying.CloneValue(value);
    });
}

} // namespace QV::PDF
