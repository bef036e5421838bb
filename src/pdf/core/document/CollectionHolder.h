// How the document properties keep what hangs from the catalog: outlines, layers, forms and so on.
#pragma once

#include "pdf/core/objects/DocObject.h"

namespace QV::PDF {

/// What the wrapper of such a collection answers beside its own interface.
class ICatalogCollection {
public:
    /// Nothing is left that the file would need it for.
    virtual bool IsEmpty() const = 0;

protected:
    ~ICatalogCollection() = default;
};

/// One entry of the catalog, or of a dictionary in it. Asking for a collection that the file lacks changes nothing: it
/// gets its place in the catalog with its first entry.
class CCollectionHolder {
public:
    constexpr CCollectionHolder(std::string_view key, std::string_view parent_key = {})
        : key_(key),
          parent_key_(parent_key)
    {}

    /// A new `Wrapper` over the entry at the first call. Null when the entry is bound to something else.
    template<class Wrapper>
    ISmartPtr<Wrapper> Get(IDictionary& catalog)
    {
        Bind(catalog);
        const ISmartPtr<Wrapper> wrapper = GetWrapper<Wrapper, Wrapper>(dictionary_);
        collection_ = wrapper.Get();
        return wrapper;
    }
    /// For the collection's first entry. Others find it in the catalog from now on, and undo takes both back. False for
    /// a dictionary that is not this collection's, or not any more.
    bool Place(IDictionary& catalog, const IDictionary& dictionary);
    /// Before a save. Removes the entry of a collection that has been emptied, and brings back what an earlier
    /// save removed. What somebody else took out of the catalog stays out.
    void WriteBack(IDictionary& catalog);

private:
    IDictionary* GetParent(IDictionary& catalog) const;
    void Bind(IDictionary& catalog);
    void Enter(IDictionary& catalog);
    /// After a save has taken it out. Undo knows nothing of that, and must find the collection where it was.
    void Return(IDictionary& catalog);

    std::string_view key_;
    std::string_view parent_key_;
    /// What the catalog has, else what it is to get.
    IDictionary* dictionary_ = nullptr;
    /// It has no place, because it was empty when it was made, or when it was saved.
    bool is_waiting_ = false;
    bool was_saved_out_ = false;
    /// The dictionary owns it.
    const ICatalogCollection* collection_ = nullptr;
};

} // namespace QV::PDF
