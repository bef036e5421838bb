// What happens when something is clicked, opened, printed and so on, as hosts read and change it.
#pragma once

#include "base/RefObject.h"

namespace QV::PDF {

class IDictionary;

/// One bit each, so that sets of them are masks.
namespace ActionType {
constexpr std::uint32_t GoTo = 0x1;
constexpr std::uint32_t GoToRemote = 0x2;
constexpr std::uint32_t GoToEmbedded = 0x4;
constexpr std::uint32_t Thread = 0x8;
constexpr std::uint32_t URI = 0x10;
constexpr std::uint32_t Launch = 0x20;
constexpr std::uint32_t Sound = 0x40;
constexpr std::uint32_t Movie = 0x80;
constexpr std::uint32_t Hide = 0x100;
constexpr std::uint32_t Named = 0x200;
constexpr std::uint32_t SubmitForm = 0x400;
constexpr std::uint32_t ResetForm = 0x800;
constexpr std::uint32_t ImportData = 0x1000;
constexpr std::uint32_t JavaScript = 0x2000;
constexpr std::uint32_t LayerState = 0x4000;
constexpr std::uint32_t Rendition = 0x8000;
constexpr std::uint32_t Transition = 0x10000;
constexpr std::uint32_t GoTo3DView = 0x20000;
constexpr std::uint32_t RichMedia = 0x40000;
constexpr std::uint32_t GoToDocPart = 0x80000;
} // namespace ActionType

/// What starts an action; one bit each.
namespace ActionTrigger {
// Of the document. All but the first run scripts only.
constexpr std::uint32_t DocumentOpened = 0x1;
constexpr std::uint32_t BeforeClosing = 0x2;
constexpr std::uint32_t BeforeSaving = 0x4;
constexpr std::uint32_t AfterSaving = 0x8;
constexpr std::uint32_t BeforePrinting = 0x10;
constexpr std::uint32_t AfterPrinting = 0x20;
// Of a page.
constexpr std::uint32_t PageOpened = 0x40;
constexpr std::uint32_t PageClosed = 0x80;
// Of a form field, for scripts only.
constexpr std::uint32_t Keystroke = 0x100;
constexpr std::uint32_t Format = 0x200;
constexpr std::uint32_t Validate = 0x400;
constexpr std::uint32_t Calculate = 0x800;
// Of an annotation. The first one is also that of a bookmark.
constexpr std::uint32_t MouseUp = 0x1000;
constexpr std::uint32_t MouseDown = 0x2000;
constexpr std::uint32_t MouseEnter = 0x4000;
constexpr std::uint32_t MouseExit = 0x8000;
constexpr std::uint32_t Focus = 0x10000;
constexpr std::uint32_t Blur = 0x20000;
constexpr std::uint32_t AnnotationPageOpened = 0x40000;
constexpr std::uint32_t AnnotationPageClosed = 0x80000;
constexpr std::uint32_t AnnotationPageVisible = 0x100000;
constexpr std::uint32_t AnnotationPageInvisible = 0x200000;
} // namespace ActionTrigger

/// One action. What its type can do stands in an interface of its own.
class IPDFAction : public IRefObject {
public:
    /// See `ActionType`.
    virtual std::uint32_t GetActionType() const = 0;
};

/// The actions that one trigger of one object starts, one after the other. Always as the document has them: two lists
/// of the same trigger see each other's changes.
class IPDFActions : public IRefObject {
public:
    virtual std::uint32_t GetCount() = 0;
    /// Codes: 0x4003 for an index that isn't there, 0x4005 for an action of an unknown type.
    virtual ISmartPtr<IPDFAction> GetAction(std::uint32_t index) = 0;
    /// In front of another one, or at the end. Code 0x4007 for a type that the trigger doesn't take, and when `before`
    /// isn't in the list.
    virtual ISmartPtr<IPDFAction> AddAction(std::uint32_t type, const IPDFAction* before = nullptr) = 0;
    /// Code 0x4007 for one that isn't in the list.
    virtual void RemoveAction(const IPDFAction& action) = 0;
};

/// The same object each time. Null for no dictionary. With type 0 the dictionary says what it is, code 0x4005 when it
/// doesn't; code 0x4007 for an unknown type.
ISmartPtr<IPDFAction> CreateAction(IDictionary* action, std::uint32_t type = 0);
/// What the dictionary says that it is; 0 for what is no action.
std::uint32_t GetActionType(const IDictionary& action);

/// Where the first action of an object goes that has none yet for this trigger.
enum class ActionPlace { Triggers, Activation };
/// For those who offer the actions of an object; they check whether it has such a trigger at all. Code 0x4007 unless
/// `trigger` is one.
ISmartPtr<IPDFActions> CreateActionList(IDictionary& owner, std::uint32_t trigger,
                                        ActionPlace place = ActionPlace::Triggers);

} // namespace QV::PDF
