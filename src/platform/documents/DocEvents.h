// What documents tell their host, and the sink that hears it.
#pragma once

#include "base/RefObject.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace QV::PDF {
class CPDFEvent;
class IFormField;
} // namespace QV::PDF

namespace QV {

class IBaseDocument;

namespace DocEvent {
constexpr std::uint32_t Destroyed = 1;
constexpr std::uint32_t Reset = 2;
/// The first change since the document was loaded or saved.
constexpr std::uint32_t Modified = 3;
constexpr std::uint32_t ContentIsReplaced = 4;
constexpr std::uint32_t ContentWasReplaced = 5;
constexpr std::uint32_t SaveBegins = 6;
constexpr std::uint32_t SaveHasEnded = 7;
constexpr std::uint32_t PrintBegins = 8;
constexpr std::uint32_t PrintHasEnded = 9;
// With the page.
constexpr std::uint32_t PageInserted = 10;
constexpr std::uint32_t PageIsRemoved = 11;
constexpr std::uint32_t PageMoved = 12;
/// A box, the rotation or the unit was set.
constexpr std::uint32_t PageChanged = 13;
/// The page can be edited as objects from now on.
constexpr std::uint32_t PageObjectsMade = 14;
/// Edits of its objects are the page's content now.
constexpr std::uint32_t PageObjectsWritten = 15;
// The same for a form.
constexpr std::uint32_t FormObjectsMade = 50;
constexpr std::uint32_t FormObjectsWritten = 51;
constexpr std::uint32_t Field = 52;
constexpr std::uint32_t CJKFont = 53;
} // namespace DocEvent

/// Lives only while it is raised: a sink copies what it wants to keep.
class IDocEvent {
public:
    virtual std::uint32_t GetCode() const = 0;
    virtual bool IsHandled() const = 0;
    /// Keeps the document's own handler from running.
    virtual void SetHandled(bool handled) = 0;
    virtual ISmartPtr<IBaseDocument> GetDocument() const = 0;

protected:
    virtual ~IDocEvent() = default;
};

class IDocPageEvent : public IDocEvent {
public:
    virtual IRefObject* GetPage() const = 0;
};

/// A font needs Chinese, Japanese or Korean characters. The host may then supply the resource pack or a font.
class IDocCJKFontEvent : public IDocEvent {
public:
    virtual bool IsCJKResourceAvailable() const = 0;
    virtual bool IsFontAvailable() const = 0;
    virtual std::u16string GetFontName() const = 0;
    virtual ISmartPtr<IRefObject> GetFont() const = 0;
};

enum class FieldEvent : std::uint32_t { Keystroke = 1, Format = 2, Calculate = 3 };

/// A form field runs a script. Keystrokes that are not rejected are raised a second time, to be validated.
class IDocFieldEventEx : public IDocEvent {
public:
    virtual FieldEvent GetEventKind() const = 0;
    virtual ISmartPtr<PDF::IFormField> GetField() const = 0;
    virtual std::u16string GetValue() const = 0;
    virtual void SetValue(std::u16string_view value) = 0;
    /// -1 without a selection.
    virtual std::int32_t GetSelectionStart() const = 0;
    virtual std::int32_t GetSelectionEnd() const = 0;
    virtual PDF::CPDFEvent& GetScriptEvent() = 0;
    virtual bool IsRejected() const = 0;
    virtual void Reject() = 0;
    /// Runs the field's script if it is one of those that the library knows; marks the event as handled then.
    virtual void RunScript() = 0;
    /// The bounds that the value violated; empty when it did not.
    virtual std::u16string GetLimitText(bool lower) const = 0;
    virtual void SetLimitTexts(std::u16string_view lower, std::u16string_view upper) = 0;
    /// Goes on from the keystroke to its validation.
    virtual void BeginValidation() = 0;
};

/// Events that are built before their document is known.
class IBaseDocEvent {
public:
    virtual void SetDocument(IBaseDocument& document) = 0;

protected:
    ~IBaseDocEvent() = default;
};

/// Implemented by hosts.
class IDocEvents {
public:
    virtual void OnEvent(IDocEvent& event) = 0;

protected:
    ~IDocEvents() = default;
};

} // namespace QV
