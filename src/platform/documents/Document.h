// What all documents have in common, whatever their format.
#pragma once

#include "platform/documents/DocEvents.h"
#include "platform/streams/Stream.h"

namespace QV {

class IPrintProvider;
class ISearchProvider;

namespace Viewer {
class IDocumentProvider;
}

/// Where a print job goes. It needs a name. An empty printer name means the default printer; with a stream the pages go
/// there instead.
struct SPrintTarget {
    std::u16string job_name;
    std::u16string printer_name;
    std::string printer_settings;
    StreamPtr output;
};

/// Documents without content refuse the three creating operations with code 0x4008.
class IBaseDocument : public IRefObject {
public:
    /// What viewers, printers and converters draw from.
    virtual ISmartPtr<Viewer::IDocumentProvider> CreateViewable() = 0;
    virtual ISmartPtr<ISearchProvider> CreateSearchProvider() = 0;
    virtual ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) = 0;
    virtual IDocEvents* GetEventSink() const = 0;
    /// No reference is taken: remove the sink before it goes. Null removes it.
    virtual void SetEventSink(IDocEvents* sink) = 0;
    /// Back to an empty document.
    virtual void Reset() = 0;
    /// Whether something was left out so far, such as pictures, since all of it would have taken far more time or
    /// memory than the size of its file gives reason to expect. Pages may be made late: ask again after converting
    /// them.
    virtual bool IsAbridged() const { return false; }
};

/// How the parts of a document raise its events. All answer whether somebody handled the event.
class IBaseDocEvents {
public:
    virtual bool FireEvent(IDocEvent& event) = 0;
    virtual bool FireDocEvent(std::uint32_t code) = 0;
    virtual bool FirePageEvent(std::uint32_t code, IRefObject* page) = 0;
    virtual bool FireCJKFontEvent(bool has_resources, bool has_font, std::u16string_view font_name,
                                  IRefObject* font) = 0;
    /// -1 in every document.
    virtual std::int32_t QueryEvent(std::uint32_t) const { return -1; }

protected:
    ~IBaseDocEvents() = default;
};

} // namespace QV
