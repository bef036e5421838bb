// Makes content independent of layers.
#pragma once

#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/Containers.h"

#include <unordered_set>

namespace QV::PDF::Content {

/// Layers count as they show now on the screen. For one page with its forms, or for several pages.
class CLayerFlattener {
public:
    /// `keep_visible`: what shows loses its mark and always shows from then on. `remove_hidden`: what doesn't show
    /// goes. With `target`, a layer or a rule, only what belongs to that.
    CLayerFlattener(bool keep_visible, bool remove_hidden, IDictionary* target)
        : keep_visible_(keep_visible),
          remove_hidden_(remove_hidden),
          target_(target)
    {}

    /// False when the content, and that of all its forms, is as it was. Forms are written at once, the content itself
    /// is left to the caller. `owner` has the resources, or borrows those given.
    bool Flatten(const ISmartPtr<CContentStream>& content, IDictionary& owner, IDictionary* resources);
    /// False when some of the forms could not be read to their end. They are as they were, and may hide something.
    bool IsWhole() const { return is_whole_; }

    // For those who go through content.

    enum class Fate { Keep, Remove, /** Without its mark. */ Unmark };
    /// `layer` may be null.
    Fate GetFate(IDictionary* layer) const;
    /// Also for all else that is drawn as forms are: cells of patterns, groups of masks. Null changes nothing.
    bool FlattenForm(IStreamObject* form, IDictionary* resources);
    /// Of fonts whose glyphs are content.
    bool FlattenGlyphs(IDictionary& font, IDictionary* resources);

private:
    bool keep_visible_;
    bool remove_hidden_;
    IDictionary* target_;
    /// And fonts.
    std::unordered_set<const IObject*> forms_;
    bool is_whole_ = true;
};

} // namespace QV::PDF::Content
