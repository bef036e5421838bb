#include "pdf/navigation/actions/Actions.h"

#include "pdf/content/Page.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/ActionChain.h"
#include "pdf/navigation/actions/DestEntry.h"
#include "pdf/navigation/actions/OwnActions.h"

#include <algorithm>
#include <bit>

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

class CActions final : public CRefCounter<IPDFActions> {
public:
    CActions(IDictionary& owner, std::uint32_t trigger, ActionPlace place)
        : owner_(&owner),
          trigger_(trigger),
          key_(GetNameOfBit(TriggerKeys, trigger)),
          place_(place)
    {}

    std::uint32_t GetCount() override { return std::uint32_t(GetSlot().List().size()); }
    ISmartPtr<IPDFAction> GetAction(std::uint32_t index) override
    {
        const std::vector<IDictionary*> actions = GetOwnActions(GetSlot());
        if (index >= actions.size()) ThrowError(Error::OutOfRange);
        return CreateAction(actions[index]);
    }
    ISmartPtr<IPDFAction> AddAction(std::uint32_t type, const IPDFAction* before) override;
    void RemoveAction(const IPDFAction& action) override;

private:
    /// What a mouse click starts has a place of its own, and hides the trigger of the same name.
    SActionSlot GetSlot() const
    {
        const bool is_activation = trigger_ == ActionTrigger::MouseUp && owner_->GetDictionary("A");
        return {owner_.Get(), is_activation ? "A" : key_, !is_activation};
    }

    CObjectHandle<IDictionary> owner_;
    std::uint32_t trigger_;
    std::string_view key_;
    ActionPlace place_;
};

ISmartPtr<IPDFAction> CActions::AddAction(std::uint32_t type, const IPDFAction* before)
{
    constexpr std::uint32_t for_scripts = 0xF3E;
    const std::string_view name = GetNameOfBit(TypeNames, type);
    if (trigger_ & for_scripts && type != ActionType::JavaScript) ThrowError(Error::InvalidParam);
    const SActionSlot slot = GetSlot();
    const IDictionary* next = before ? FindOwnAction(slot, GetDictionaryOf(*before, *owner_)) : nullptr;
    if (before && !next) ThrowError(Error::InvalidParam);
    TakeOwnActions(slot);
    const std::vector<SActionPlace> actions = slot.List();

    CObjectStorage& storage = owner_->GetFactory();
    IDictionary* action = storage.MakeDictionary();
    action->Set("S", storage.MakeName(name));
    NoteOwnAction(*action);
    IObject* reference = storage.MakeReference(action);
    if (next) {
        const auto found = std::ranges::find(actions, next, &SActionPlace::action);
        if (found == actions.end()) ThrowError(Error::InvalidParam);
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
    const SActionSlot slot = GetSlot();
    const IDictionary* removed = FindOwnAction(slot, GetDictionaryOf(action, *owner_));
    if (!removed) ThrowError(Error::InvalidParam);
    TakeOwnActions(slot);
    FilterActions(*slot.FindHolder(), slot.key, [&](const IDictionary& one) { return &one != removed; });
    if (slot.is_trigger && slot.FindHolder()->GetCount() == 0) owner_->Remove("AA");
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
    return PDF::GetDest(GetCatalog(), "OpenAction");
}

ISmartPtr<IPDFAction> CDocProps::GetOpenAction()
{
    return CreateAction(GetOwnAction(GetCatalog(), "OpenAction"));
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
