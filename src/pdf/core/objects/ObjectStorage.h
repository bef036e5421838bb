// Makes and owns all PDF objects of one document.
#pragma once

#include "base/LifeMark.h"
#include "pdf/core/objects/Containers.h"

#include <unordered_set>
#include <vector>

namespace QV::PDF {

/// What keeps something of a document outside of its objects. A listener that goes earlier removes itself.
class IStorageListener {
public:
    /// The objects go, also because the document is loaded anew: copy what you need, or let go.
    virtual void OnStorageEnds(CObjectStorage& storage) = 0;
    /// The document is saved: write into its objects what they still lack.
    virtual void OnSave(CObjectStorage&) {}

protected:
    ~IStorageListener() = default;
};

/// Objects made here are new ones, unless `from_file` says otherwise. Direct values need nothing more: a value becomes
/// an indirect object when a reference to it is made.
class CObjectStorage {
public:
    explicit CObjectStorage(IDOMService& owner);
    /// Frees all objects at once, after `EndLife`.
    ~CObjectStorage();
    CObjectStorage(const CObjectStorage&) = delete;
    CObjectStorage& operator=(const CObjectStorage&) = delete;

    INull* MakeNull(bool from_file = false);
    IBoolean* MakeBoolean(bool value, bool from_file = false);
    INumeric* MakeNumber(double value, bool from_file = false);
    IName* MakeName(std::string_view name, bool from_file = false);
    IString* MakeString(std::string_view bytes, bool from_file = false);
    /// A text string: PDFDocEncoding where it has all characters, else UTF-16.
    IString* MakeTextString(std::u16string_view text, bool force_unicode = false);
    IArray* MakeArray(bool from_file = false);
    IDictionary* MakeDictionary(bool from_file = false);
    IStreamObject* MakeStream(const StreamPtr& data, bool from_file = false);
    /// Leads to `target`, or to what that leads to when it is a reference itself. The target becomes an indirect
    /// object; a container that stands directly in another one is written as a reference there, too, from now on. Code
    /// 0x4008 for a container of another document: import it.
    IIndirect* MakeReference(IObject* target);
    /// Leads to what the file has under these numbers; loaded when somebody asks.
    IIndirect* MakeReference(std::uint32_t number, std::uint32_t generation);
    /// For a value that may have to stand alone: the value itself, or a reference to it when it is indirect.
    IObject* MakeValue(IObject* object) { return object->IsIndirect() ? MakeReference(object) : object; }

    /// All references go back to the state before loading, so that they find what another revision has. Those made from
    /// an object stay.
    void ResetReferences();
    const std::vector<IIndirect*>& GetReferences() const { return references_; }

    /// Tells the listeners, releases the typed wrappers, and lets the life mark fall. The owner calls it while it can
    /// still answer those who ask.
    void EndLife();
    /// Before a save: wrappers and listeners write into their objects what they still keep to themselves.
    void FlushWrappers();
    /// The objects will be wrapped anew when somebody asks.
    void DetachWrappers();
    void AddListener(IStorageListener& listener) { listeners_.push_back(&listener); }
    void RemoveListener(IStorageListener& listener) { std::erase(listeners_, &listener); }

    /// Numbers of objects that "EF" entries of the file name or lead to: streams there are protected as attachments.
    std::unordered_set<std::uint32_t>& GetEmbeddedFiles() { return embedded_files_; }

    CLifeMark& GetLifeMark() const { return *life_mark_; }
    /// Rises when a tree of fields may have changed. Its life mark counts all changes.
    std::uint64_t GetTreeNumber() const { return tree_number_; }
    void NoteTreeChange() { ++tree_number_; }
    /// Rises with each change in an object that somebody watches: others may come by thousands meanwhile.
    std::uint64_t GetWatchedChanges() const { return watched_changes_; }
    void NoteWatchedChange() { ++watched_changes_; }
    IDOMService& GetOwner() const { return owner_; }
    OS::CClusterHeap& GetHeap() { return heap_; }
    /// A copy of the bytes that lives as long as the storage.
    std::string_view Keep(std::string_view bytes);
    /// The same for names and keys, which come again and again: they mostly share a copy.
    std::string_view KeepName(std::string_view name);

private:
    friend class IDictionary;

    template<class T, class... Arguments>
    T* Make(Arguments&&... arguments)
    {
        ++count_;
        return heap_.New<T>(std::forward<Arguments>(arguments)...);
    }

    IDOMService& owner_;
    OS::CClusterHeap heap_;
    ISmartPtr<CLifeMark> life_mark_;
    std::array<std::string_view, 256> recent_names_{};
    std::vector<IIndirect*> references_;
    std::vector<IDictionary*> wrapped_;
    std::vector<IStorageListener*> listeners_;
    std::unordered_set<std::uint32_t> embedded_files_;
    std::uint64_t count_ = 0;
    std::uint64_t tree_number_ = 0;
    std::uint64_t watched_changes_ = 0;
};

/// `object` gets a number of its own at the next save. It must not be a reference.
void MakeIndirect(IObject* object);

/// A pointer to a PDF object that may be kept beyond the document's life: using it then raises 0x4008.
template<class T>
class CObjectHandle {
public:
    CObjectHandle() = default;
    explicit CObjectHandle(T* object) : object_(object)
    {
        if (object) mark_ = ISmartPtr<CLifeMark>(&object->GetFactory().GetLifeMark());
    }
    T* Get() const
    {
        if (mark_) mark_->Check();
        return object_;
    }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
    bool IsAlive() const { return object_ && mark_->IsAlive(); }
    explicit operator bool() const { return object_ != nullptr; }

private:
    T* object_ = nullptr;
    ISmartPtr<CLifeMark> mark_;
};

} // namespace QV::PDF
