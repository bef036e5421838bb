#include "pdf/navigation/actions/Actions.h"

#include "pdf/content/Page.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/ActionChain.h"
#include "pdf/navigation/actions/Dest.h"

#include <bit>
#include <unordered_set>

namespace QV::PDF {

namespace {

/// In the order of their bits.
constexpr std::string_view TypeNames[] = {
    "GoTo",        "GoToR",     "GoToE", "Thread",     "URI",       "Launch",     "Sound",
    "Movie",       "Hide",      "Named", "SubmitForm", "ResetForm", "ImportData", "JavaScript",
    "SetOCGState", "Rendition", "Trans", "GoTo3DView", "RichMedia", "GoToDp",
};
constexpr std::string_view TriggerKeys[] = {
    "WO", "WC", "WS", "DS", "WP", "DP", "O",  "C",  "K",  "F",  "V",
    "C",  "U",  "D",  "E",  "X",  "Fo", "Bl", "PO", "PC", "PV", "PI",
};

/// The text of a table that belongs to one bit. Code 0x4007 for several bits, and for one without a text.
template<std::size_t Count>
std::string_view GetNameOfBit(const std::string_view (&names)[Count], std::uint32_t bit)
{
    if (!std::has_single_bit(bit) || std::size_t(std::countr_zero(bit)) >= Count) ThrowError(Error::InvalidParam);
    return names[std::countr_zero(bit)];
}

/// Those that only one object names.
struct COwnActions : CBaseMemObject {
    std::unordered_set<const IDictionary*> actions;
};

/// Whoever changes a signed document spoils it, and who only reads it must not prepare that.
bool IsSigned(IDictionary& object)
{
    const IDictionary* form = object.GetOwner().GetDocProps().GetCatalog().GetDictionary("AcroForm");
    return form && std::uint32_t(form->GetNumber("SigFlags", 0)) & 1;
}

class CActions final : public CRefCounter<IPDFActions> {
public:
    CActions(IDictionary& owner, std::uint32_t trigger, ActionPlace place)
        : owner_(&owner),
          trigger_(trigger),
          key_(GetNameOfBit(TriggerKeys, trigger)),
          place_(place)
    {}

    std::uint32_t GetCount() override { return std::uint32_t(List().size()); }
    ISmartPtr<IPDFAction> GetAction(std::uint32_t index) override
    {
        if (index >= List().size()) ThrowError(Error::OutOfRange);
        {
            // Who only looks at an action changes nothing.
            const CQuietEdits quiet(owner_->GetOwner());
            TakeOwn();
        }
        return CreateAction(List()[index].action);
    }
    ISmartPtr<IPDFAction> AddAction(std::uint32_t type, const IPDFAction* before) override;
    void RemoveAction(const IPDFAction& action) override;

private:
    /// What a mouse click starts has a place of its own, and hides the trigger of the same name.
    bool IsActivation() const { return trigger_ == ActionTrigger::MouseUp && owner_->GetDictionary("A"); }
    /// Some programs let all links to one address share an action. Before somebody changes it, this object gets its
    /// own.
    void TakeOwn();
    std::vector<SActionPlace> List() const
    {
        if (IsActivation()) return ListActions(*owner_, "A");
        IDictionary* triggers = owner_->GetDictionary("AA");
        return triggers ? ListActions(*triggers, key_) : std::vector<SActionPlace>();
    }

    CObjectHandle<IDictionary> owner_;
    std::uint32_t trigger_;
    std::string_view key_;
    ActionPlace place_;
};

void CActions::TakeOwn()
{
    const std::vector<SActionPlace> actions = List();
    // Chains may lead back to where they began, and who made one meant it for this object.
    if (actions.size() != 1 || !actions[0].action->IsIndirect() || actions[0].action->Get("Next")) return;
    std::unordered_set<const IDictionary*>& own = owner_->GetOwner().GetCache<COwnActions>().actions;
    if (own.contains(actions[0].action) || IsSigned(*owner_)) return;
    IDictionary* copy = As<IDictionary>(actions[0].action->IObject::Clone(owner_->GetFactory()));
    own.insert(copy);
    actions[0].Set(owner_->GetFactory().MakeReference(copy));
}

ISmartPtr<IPDFAction> CActions::AddAction(std::uint32_t type, const IPDFAction* before)
{
    constexpr std::uint32_t for_scripts = 0xF3E;
    const std::string_view name = GetNameOfBit(TypeNames, type);
    if (trigger_ & for_scripts && type != ActionType::JavaScript) ThrowError(Error::InvalidParam);
    TakeOwn();
    const std::vector<SActionPlace> actions = List();
    const IDictionary* next = before ? &GetDictionaryOf(*before, *owner_) : nullptr;
    const auto found = std::ranges::find(actions, next, &SActionPlace::action);
    if (next && found == actions.end()) ThrowError(Error::InvalidParam);

    CObjectStorage& storage = owner_->GetFactory();
    IDictionary* action = storage.MakeDictionary();
    action->Set("S", storage.MakeName(name));
    owner_->GetOwner().GetCache<COwnActions>().actions.insert(action);
    IObject* reference = storage.MakeReference(action);
    if (next) {
        action->Set("Next", storage.MakeReference(found->action));
        found->Set(reference);
    } else if (!actions.empty()) {
        actions.back().action->Set("Next", reference);
    } else if (place_ == ActionPlace::Activation) {
        owner_->Set("A", reference);
    } else {
        EnsureDictionary(*owner_, "AA", false).Set(key_, reference);
    }
    return CreateAction(action, type);
}

void CActions::RemoveAction(const IPDFAction& action)
{
    const IDictionary& removed = GetDictionaryOf(action, *owner_);
    const auto is_kept = [&](const IDictionary& one) { return &one != &removed; };
    if (IsActivation()) {
        if (!FilterActions(*owner_, "A", is_kept)) ThrowError(Error::InvalidParam);
        return;
    }
    IDictionary* triggers = owner_->GetDictionary("AA");
    if (!triggers || !FilterActions(*triggers, key_, is_kept)) ThrowError(Error::InvalidParam);
    if (triggers->GetCount() == 0) owner_->Remove("AA");
}

} // namespace

// Files have names that are misspelt, and viewers have always looked at a few letters only.
std::uint32_t GetActionType(const IDictionary& action)
{
    const std::string_view name = action.GetNameValue("S");
    if (name.size() < 3) return 0;
    switch (name[0]) {
    case 'G':
        switch (name.size() > 4 ? name[4] : ' ') {
        case 'R': return ActionType::GoToRemote;
        case 'E': return ActionType::GoToEmbedded;
        case '3': return ActionType::GoTo3DView;
        case 'D': return ActionType::GoToDocPart;
        default: return ActionType::GoTo;
        }
    case 'H': return ActionType::Hide;
    case 'I': return ActionType::ImportData;
    case 'J': return ActionType::JavaScript;
    case 'L': return ActionType::Launch;
    case 'M': return ActionType::Movie;
    case 'N': return ActionType::Named;
    case 'R':
        if (name[1] == 'i') return ActionType::RichMedia;
        return name[2] == 's' ? ActionType::ResetForm : ActionType::Rendition;
    case 'S':
        switch (name[1]) {
        case 'o': return ActionType::Sound;
        case 'u': return ActionType::SubmitForm;
        case 'e': return ActionType::LayerState;
        default: return 0;
        }
    case 'T': return name[1] == 'r' ? ActionType::Transition : ActionType::Thread;
    case 'U': return ActionType::URI;
    default: return 0;
    }
}

ISmartPtr<IPDFActions> CreateActionList(IDictionary& owner, std::uint32_t trigger, ActionPlace place)
{
    return MakeRef<CActions>(owner, trigger, place);
}

ISmartPtr<IPDFActions> CDocProps::GetDocumentActions(std::uint32_t trigger)
{
    if (trigger > ActionTrigger::AfterPrinting) ThrowError(Error::InvalidParam);
    return CreateActionList(GetCatalog(), trigger);
}

ISmartPtr<IPDFActions> CPage::GetActions(std::uint32_t triggers)
{
    if (triggers & ActionTrigger::PageOpened) return CreateActionList(GetObject(), ActionTrigger::PageOpened);
    if (triggers & ActionTrigger::PageClosed) return CreateActionList(GetObject(), ActionTrigger::PageClosed);
    ThrowError(Error::InvalidParam);
}

ISmartPtr<IDest> CDocProps::GetOpenActionDest()
{
    IArray* place = GetCatalog().GetArray("OpenAction");
    return place ? CreateDest(*place) : nullptr;
}

ISmartPtr<IPDFAction> CDocProps::GetOpenAction()
{
    return CreateAction(GetCatalog().GetDictionary("OpenAction"));
}

ISmartPtr<IPDFAction> CDocProps::SetOpenAction(std::uint32_t type)
{
    if (type == 0) {
        GetCatalog().Remove("OpenAction");
        return nullptr;
    }
    const std::string_view name = GetNameOfBit(TypeNames, type);
    IDictionary* action = GetFactory().MakeDictionary();
    action->Set("S", GetFactory().MakeName(name));
    GetCatalog().Set("OpenAction", action);
    return CreateAction(action, type);
}

} // namespace QV::PDF
