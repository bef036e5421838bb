// Finds everything that pages, forms, patterns, fonts and annotations can draw with.
#pragma once

#include "base/Guards.h"
#include "pdf/core/objects/Containers.h"

#include <vector>

namespace QV::PDF {

/// Each object is reported once, before what it leads to. Answering false ends the walk.
class IResourceCallback {
public:
    virtual ~IResourceCallback() = default;
    /// A dictionary of resources, before anything in it.
    virtual bool OnResources(IDictionary&) { return true; }
    virtual bool OnExtGState(IDictionary&) { return true; }
    /// A name, an array or a dictionary.
    virtual bool OnColorSpace(IObject&) { return true; }
    virtual bool OnPattern(IDictionary&) { return true; }
    virtual bool OnShading(IDictionary&) { return true; }
    /// Pictures, forms and all other streams that are drawn: cells of patterns, glyphs, groups of soft masks,
    /// appearances.
    virtual bool OnXObject(IStreamObject&) { return true; }
    virtual bool OnFont(IDictionary&) { return true; }
};

/// What a walk reports and enters.
namespace ResourceKind {
constexpr std::uint32_t ExtGState = 0x01;
constexpr std::uint32_t ColorSpace = 0x02;
constexpr std::uint32_t Pattern = 0x04;
constexpr std::uint32_t Shading = 0x08;
constexpr std::uint32_t XObject = 0x10;
constexpr std::uint32_t Font = 0x20;
constexpr std::uint32_t All = 0x3F;
} // namespace ResourceKind

/// Changes nothing in the document, and remembers what it has met: several walks report what they share once. All
/// operations take null, and answer false when the callback ended the walk.
class CResourceWalker {
public:
    CResourceWalker(IResourceCallback& callback, std::uint32_t kinds) : callback_(callback), kinds_(kinds) {}

    bool WalkResources(IDictionary* resources) { return Walk({Kind::Resources, resources}); }
    bool WalkExtGState(IDictionary* settings) { return Walk({Kind::ExtGState, settings}); }
    bool WalkPattern(IDictionary* pattern) { return Walk({Kind::Pattern, pattern}); }
    bool WalkXObject(IStreamObject* object) { return Walk({Kind::XObject, object}); }
    bool WalkFont(IDictionary* font) { return Walk({Kind::Font, font}); }
    /// A page that ends the walk ends it for itself only: the next one goes on.
    void WalkPage(IDictionary& page, bool with_annotations);
    /// The appearances.
    void WalkAnnotation(IDictionary& annotation);

    /// The next walk sees everything again.
    void ResetVisited() { visited_ = {}; }

private:
    enum class Kind : std::uint8_t { Resources, ExtGState, ColorSpace, Pattern, Shading, XObject, Font };
    struct Item {
        Kind kind;
        IObject* object;
    };

    bool Walk(const Item& first);
    bool Visit(const Item& item);
    bool Has(std::uint32_t kinds) const { return kinds_ & kinds; }
    void Push(Kind kind, IObject* object) { pending_.push_back({kind, object}); }
    void PushCategory(IDictionary& resources, std::uint32_t wanted, std::string_view category, Kind kind);

    bool VisitResources(IDictionary& resources);
    bool VisitExtGState(IDictionary& settings);
    bool VisitPattern(IDictionary& pattern);
    bool VisitXObject(IStreamObject& object);
    bool VisitFont(IDictionary& font);

    IResourceCallback& callback_;
    std::uint32_t kinds_;
    CVisitedSet<const IObject*> visited_;
    /// Forms lie in forms in files as deep as somebody wants: the walk keeps its own stack.
    std::vector<Item> pending_;
};

} // namespace QV::PDF
