// What content calls by name: fonts, pictures, colour spaces and so on.
#pragma once

#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

/// The numbers are stored by hosts.
enum class Resource : std::uint32_t {
    ExtGState = 1,
    ColorSpace = 2,
    Pattern = 3,
    Shading = 4,
    XObject = 5,
    Font = 6,
    Properties = 8
};

constexpr Resource AllResources[] = {Resource::ExtGState, Resource::ColorSpace, Resource::Pattern,   Resource::Shading,
                                     Resource::XObject,   Resource::Font,       Resource::Properties};

/// The resources of one page, form, pattern or font. Small, and made anew wherever they are needed: everything stands
/// in the document.
///
/// Several pages may share one dictionary. Looking up never changes it; adding and removing first make a copy for this
/// owner alone, so that a stamp on one page stays off the others.
class CContentResources {
public:
    /// All dictionaries in which the owner's content finds names, the nearest first: pages see those of each node above
    /// them as well.
    static std::vector<IDictionary*> ListDictionaries(IDictionary& owner);

    /// `owner` holds the entry "Resources"; pages may inherit it.
    explicit CContentResources(IDictionary& owner) : owner_(&owner) {}

    IDictionary& GetOwner() const { return *owner_; }
    /// Null when there are none.
    IDictionary* GetDictionary() const;

    /// What the owner's resources lack may stand further up the page tree. Null when it is nowhere.
    IObject* Lookup(Resource category, std::string_view name) const;
    /// What a dictionary of resources has under a name; null for nothing.
    static IObject* Find(const IDictionary* resources, Resource category, std::string_view name);
    /// The name under which the owner's own resources list an object; empty when they don't.
    std::string GetResourceName(Resource category, IObject* object) const;
    /// The same, and a new name when there is none yet. An object of another document is copied first.
    std::string AddResource(Resource category, IObject* object);
    /// Before something is added for a form that has none: it would no longer see those of whoever shows it, which may
    /// be null.
    void KeepBorrowed(IDictionary* borrowed);
    /// From now on the owner has what a name stands for in the resources of whoever shows it.
    void TakeBorrowed(IDictionary& borrowed, Resource category, std::string_view name);
    /// For this owner the name stands for another object from now on.
    void ReplaceResource(Resource category, std::string_view name, IDictionary& object);
    /// False when there is none of that name.
    bool RemoveResource(Resource category, std::string_view name);
    /// Something here, or in a form or pattern that is drawn from here, is not simply painted over what lies below.
    bool UsesBlending() const;

private:
    IDictionary* GetCategory(Resource category) const;
    IDictionary& MakeOwnCategory(Resource category);

    CObjectHandle<IDictionary> owner_;
};

} // namespace QV::PDF
