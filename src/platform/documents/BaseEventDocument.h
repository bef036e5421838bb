// The part of a document that raises events.
#pragma once

#include "platform/documents/Document.h"

#include <vector>

namespace QV {

template<class Interface>
class CDocEvent : public Interface {
public:
    explicit CDocEvent(std::uint32_t code, IBaseDocument* document = nullptr) : code_(code), document_(document) {}

    std::uint32_t GetCode() const override { return code_; }
    bool IsHandled() const override { return handled_; }
    void SetHandled(bool handled) override { handled_ = handled; }
    ISmartPtr<IBaseDocument> GetDocument() const override { return ISmartPtr<IBaseDocument>(document_); }

protected:
    std::uint32_t code_;
    bool handled_ = false;
    IBaseDocument* document_;
};

class CDocPageEvent final : public CDocEvent<IDocPageEvent> {
public:
    CDocPageEvent(IBaseDocument* document, std::uint32_t code, IRefObject* page)
        : CDocEvent(code, document),
          page_(page)
    {}
    IRefObject* GetPage() const override { return page_; }

private:
    IRefObject* page_;
};

class CDocCJKFontEvent final : public CDocEvent<IDocCJKFontEvent>, public IBaseDocEvent {
public:
    CDocCJKFontEvent(bool has_resources, bool has_font, std::u16string_view name, IRefObject* font)
        : CDocEvent(DocEvent::CJKFont),
          has_resources_(has_resources),
          has_font_(has_font),
          name_(name),
          font_(font)
    {}
    void SetDocument(IBaseDocument& document) override { document_ = &document; }
    bool IsCJKResourceAvailable() const override { return has_resources_; }
    bool IsFontAvailable() const override { return has_font_; }
    std::u16string GetFontName() const override { return name_; }
    ISmartPtr<IRefObject> GetFont() const override { return ISmartPtr<IRefObject>(font_); }

private:
    bool has_resources_;
    bool has_font_;
    std::u16string name_;
    IRefObject* font_;
};

/// Beside the host's one sink a document has listeners, such as the viewers that show it. They hear each event first.
class IDocEventSource {
public:
    /// No reference is taken: remove it before it goes.
    virtual void AddListener(IDocEvents& listener) = 0;
    virtual void RemoveListener(IDocEvents& listener) = 0;

protected:
    ~IDocEventSource() = default;
};
using DocListeners = std::vector<IDocEvents*>;

/// Hands an event to the listeners, then to the host's sink, and to the document's own handler, until somebody has
/// dealt with it. All listeners hear it in any case.
bool RaiseDocEvent(IDocEvent& event, IBaseDocument& document, const DocListeners& listeners, IDocEvents& own_handler);

/// Base of every document class over its own interface, which stands on `IBaseDocument`.
template<class Interface>
class CBaseEventDocument : public CRefCounter<Interface>,
                           public IBaseDocEvents,
                           public IDocEventSource,
                           private IDocEvents {
public:
    IDocEvents* GetEventSink() const override { return sink_; }
    void SetEventSink(IDocEvents* sink) override
    {
        sink_ = sink;
        OnAudienceChanged();
    }
    void AddListener(IDocEvents& listener) override
    {
        listeners_.push_back(&listener);
        OnAudienceChanged();
    }
    void RemoveListener(IDocEvents& listener) override
    {
        std::erase(listeners_, &listener);
        OnAudienceChanged();
    }

    bool FireEvent(IDocEvent& event) override { return RaiseDocEvent(event, *this, listeners_, *this); }
    bool FireDocEvent(std::uint32_t code) override
    {
        CDocEvent<IDocEvent> event(code, this);
        return FireEvent(event);
    }
    bool FirePageEvent(std::uint32_t code, IRefObject* page) override
    {
        CDocPageEvent event(this, code, page);
        return FireEvent(event);
    }
    bool FireCJKFontEvent(bool has_resources, bool has_font, std::u16string_view font_name, IRefObject* font) override
    {
        CDocCJKFontEvent event(has_resources, has_font, font_name, font);
        return FireEvent(event);
    }

protected:
    /// What the document does about an event that its host leaves alone; true when that settles it.
    virtual bool HandleEvent(IDocEvent&) { return false; }
    /// Somebody else hears the events now, or nobody.
    virtual void OnAudienceChanged() {}
    bool HasAudience() const { return sink_ || !listeners_.empty(); }

private:
    void OnEvent(IDocEvent& event) override
    {
        if (HandleEvent(event)) event.SetHandled(true);
    }

    IDocEvents* sink_ = nullptr;
    DocListeners listeners_;
};

} // namespace QV
