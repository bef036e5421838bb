/*
 * Lists, finds, adds and removes the scripts in the catalog's "JavaScript" name tree, whose values
 * it hands out as actions.
 */
#include "pdf/navigation/actions/DocScripts.h"

#include "pdf/core/document/CatalogTree.h"
#include "pdf/navigation/KeptObject.h"
#include "pdf/navigation/actions/Actions.h"
#include "platform/Kinds.h"

namespace QV::PDF {

namespace {

class CDocScripts final : public CRefCounter<IDocScripts> {
public:
    explicit CDocScripts(IDictionary& catalog) : catalog_(&catalog) {}

    std::uint32_t GetKind() const override { return KindDocumentScripts; }
    std::uint32_t GetCount() const override { return GetTree().GetCount(); }
    std::u16string GetScriptName(std::uint32_t index) const override { return GetTree().GetKeyAt(index); }
    ISmartPtr<IPDFAction> GetScript(std::u16string_view name) const override
    {
        IObject* script = GetTree().LookupRaw(name);
        if (!script) ThrowError(Error::InvalidParam);
        // The tree's raw value may be a reference, so it is resolved first; what is then no
        // dictionary reaches CreateAction as null.
        return CreateAction(As<IDictionary>(ResolveObject(script)), ActionType::JavaScript);
    }
    ISmartPtr<IPDFAction> AddScript(std::u16string_view name) override
    {
        CObjectStorage& storage = catalog_->GetFactory();
        IDictionary* script = storage.MakeDictionary();
        script->Set("S", storage.MakeName("JavaScript"));
        // The tree gets a reference to the dictionary that the returned action is made over, so
        // that both mean the same script.
        if (!InsertIntoCatalogTree(*catalog_, Tree, name, storage.MakeReference(script)))
            ThrowError(Error::InvalidParam);
        return CreateAction(script, ActionType::JavaScript);
    }
    void RemoveScript(std::u16string_view name) override { RemoveFromCatalogTree(*catalog_, Tree, name); }

private:
    static constexpr std::string_view Tree = "JavaScript";
    // Looked up for each call instead of kept, so that changes made elsewhere in the catalog are
    // seen.
    CNameTree GetTree() const { return GetCatalogTree(*catalog_, Tree); }

    CObjectHandle<IDictionary> catalog_;
};

} // namespace

ISmartPtr<IDocScripts> CDocProps::GetDocScripts()
{
    return GetKeptObject<CDocScripts>(*this);
}

} // namespace QV::PDF
