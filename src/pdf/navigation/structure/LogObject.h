// The logical structure of a document, as hosts read and change it: it tells headings from paragraphs and pictures, and
// in which order they are read.
#pragma once

#include "base/RefObject.h"
#include "pdf/core/objects/RawProps.h"

#include <optional>

namespace QV::PDF {

class IAnnotEx;
class IAssociatedFiles;
class IDictionary;
class IImageObject;
class IPageEx;

enum class LogKind : std::uint32_t {
    None = 0,
    Element = 1,
    List = 2,
    ContentReference = 3,
    ObjectReference = 4,
    ContentMark = 5,
};

/// An element of the structure, or something that belongs to one: see the interface for its kind.
///
/// Nothing here keeps what it has read. What isn't there is null, nothing or -1; setters raise 0x4007 for objects of
/// another document.
class ILogObject : public IRefObject {
public:
    virtual LogKind GetLogKind() const = 0;
};

/// The attributes of an element or a class, for a purpose each: layout, tables, lists. Codes: 0x4003 for an index that
/// isn't there; for entries as `IRawProps`.
class ILogAttributes : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual std::uint32_t GetEntryCount(std::uint32_t index) const = 0;
    virtual std::u16string GetEntryKey(std::uint32_t index, std::uint32_t entry) const = 0;
    virtual PropertyType GetEntryKind(std::uint32_t index, std::u16string_view key) const = 0;
    virtual std::u16string GetText(std::uint32_t index, std::u16string_view key) const = 0;
    virtual double GetNumber(std::uint32_t index, std::u16string_view key) const = 0;
    virtual bool GetBoolean(std::uint32_t index, std::u16string_view key) const = 0;
    /// With `create` an empty one is made where there is none.
    virtual ISmartPtr<IRawProps> GetArray(std::uint32_t index, std::u16string_view key, bool create) = 0;

    // The count as index adds a set of attributes; one without entries goes.

    virtual void SetText(std::uint32_t index, std::u16string_view key, std::u16string_view text, bool as_name) = 0;
    virtual void SetNumber(std::uint32_t index, std::u16string_view key, double value) = 0;
    virtual void SetBoolean(std::uint32_t index, std::u16string_view key, bool value) = 0;
    virtual void RemoveEntry(std::uint32_t index, std::u16string_view key) = 0;
};

/// A heading, a paragraph, a table and so on.
///
/// What it consists of is one thing or a list of them: further elements, references to content or objects, and marks.
/// Who takes something out of the tree clears its places in `ILogRelation` as well.
class ILogNode : public ILogObject {
public:
    /// Such as "P" or "H1", or a name that `ILogRoles` explains.
    virtual std::optional<std::u16string> GetType() const = 0;
    /// Null at the top.
    virtual ISmartPtr<ILogNode> GetParent() const = 0;
    virtual std::optional<std::u16string> GetTitle() const = 0;
    virtual void SetTitle(std::u16string_view title) = 0;
    /// What is read in place of a picture.
    virtual std::optional<std::u16string> GetAlt() const = 0;
    virtual void SetAlt(std::u16string_view text) = 0;
    virtual std::optional<std::u16string> GetLang() const = 0;
    virtual void SetLang(std::u16string_view language) = 0;
    virtual ISmartPtr<ILogAttributes> GetAttributes() = 0;
    virtual ISmartPtr<IAssociatedFiles> GetAssociatedFiles() const = 0;

    /// The page of its marks.
    virtual ISmartPtr<IPageEx> GetPage() const = 0;
    virtual void SetPage(const IPageEx& page) = 0;
    /// The mark of its content, when that is all it has.
    virtual std::int32_t GetMCID() const = 0;
    /// Code 0x4008 for an element that has other things.
    virtual void SetMCID(std::int32_t mark) = 0;

    virtual ISmartPtr<ILogObject> GetKids() const = 0;
    /// With `as_list` an empty list, or one of the single thing that was there. Else a new element of this type takes
    /// the place of all that was there; without a type nothing does.
    virtual ISmartPtr<ILogObject> SetKids(std::optional<std::u16string_view> type, bool as_list) = 0;
    /// A new reference in place of all that was there: to an object, or to marked content.
    virtual ISmartPtr<ILogObject> SetKidReference(bool to_object) = 0;
    /// A mark stays.
    virtual void RemoveKids() = 0;

    // Classes give the same attributes to many elements; see `ILogClasses`. Code 0x4003 for an index that isn't there.

    virtual std::uint32_t GetClassCount() const = 0;
    virtual std::optional<std::u16string> GetClass(std::uint32_t index) const = 0;
    virtual void AddClass(std::u16string_view name) = 0;
    virtual void RemoveClass(std::uint32_t index) = 0;
};

/// Code 0x4003 for an index that isn't there.
class ILogNodes : public ILogObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Null for what is nothing of all this.
    virtual ISmartPtr<ILogObject> GetItem(std::uint32_t index) const = 0;
    ISmartPtr<ILogNode> AppendElement(std::u16string_view type) { return InsertElement(GetCount(), type); }
    virtual ISmartPtr<ILogNode> InsertElement(std::uint32_t index, std::u16string_view type) = 0;
    /// To an object, or to marked content.
    virtual ISmartPtr<ILogObject> InsertReference(std::uint32_t index, bool to_object) = 0;
    /// In front of what is at `to` now; the count stands for the end.
    virtual void Move(std::uint32_t from, std::uint32_t to) = 0;
    virtual void Remove(std::uint32_t index) = 0;
};

/// Leads to an annotation or a picture.
class ILogObjReference : public ILogObject {
public:
    virtual ISmartPtr<IPageEx> GetPage() const = 0;
    virtual void SetPage(const IPageEx& page) = 0;
    virtual ISmartPtr<IAnnotEx> GetAnnot() const = 0;
    virtual void SetAnnot(const IRefObject& annotation) = 0;
    virtual ISmartPtr<IImageObject> GetImage() const = 0;
    virtual void SetImage(const IRefObject& image) = 0;
};

/// Leads to a mark on its page, or in the content of an annotation or a picture.
class ILogReference : public ILogObjReference {
public:
    virtual std::int32_t GetMCID() const = 0;
    virtual void SetMCID(std::int32_t mark) = 0;
};

/// A mark on the page of the element around.
class ILogMCID : public ILogObject {
public:
    virtual std::int32_t GetMCID() const = 0;
};

/// Which elements the marks of one page belong to: mark n has place n. Code 0x4003 for a place that isn't there.
class ILogRelation : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual std::uint32_t GetUsedCount() const = 0;
    virtual ISmartPtr<ILogNode> GetNode(std::uint32_t mark) const = 0;
    /// The number for the next mark, whose content belongs to this element.
    virtual std::uint32_t AddNode(const ILogNode& node) = 0;
    virtual void SetNode(std::uint32_t mark, const ILogNode* node) = 0;
    /// The last element that consists of this mark alone.
    virtual ISmartPtr<ILogNode> FindNode(std::int32_t mark) const = 0;
};

/// The items of one type, or those with one mark, in the order of the tree.
class IObjectFinder : public IRefObject {
public:
    // Each begins a new search. Code 0x4007 for an empty type, and for -1.

    virtual void SetTypeFilter(std::u16string_view type) = 0;
    /// Finds that number on every page.
    virtual void SetMCIDFilter(std::int32_t mark) = 0;
    /// As the tree was at the first call; null at the end. Code 0x4008 without a filter.
    virtual ISmartPtr<ILogObject> GetNext() = 0;
};

/// What the types of a document's own mean, in terms that all programs know.
class ILogRoles : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4007 beyond the last one.
    virtual std::u16string GetKey(std::uint32_t index) const = 0;
    virtual std::optional<std::u16string> GetRole(std::u16string_view type) const = 0;
    virtual void SetRole(std::u16string_view type, std::u16string_view known_type) = 0;
    virtual void Remove(std::u16string_view type) = 0;
};

class ILogClasses : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4007 beyond the last one.
    virtual std::u16string GetKey(std::uint32_t index) const = 0;
    virtual ISmartPtr<ILogAttributes> GetClass(std::u16string_view name) = 0;
    /// The one that is there, or a new one.
    virtual ISmartPtr<ILogAttributes> AddClass(std::u16string_view name) = 0;
    virtual void Remove(std::u16string_view name) = 0;
};

/// To tag a page: give it a `NewParentTreeKey`, and each of its marks the number that `ILogRelation::AddNode` answers.
class ILogicalStructure : public IRefObject {
public:
    /// The document says that it is tagged throughout.
    virtual bool IsMarked() const = 0;
    virtual void SetMarked(bool is_marked) = 0;
    /// One element, or a list; null without a structure.
    virtual ISmartPtr<ILogObject> GetRootKids() const = 0;
    /// These are null without a structure.
    virtual ISmartPtr<ILogRoles> GetRoleMap() const = 0;
    virtual ISmartPtr<ILogClasses> GetClassMap() const = 0;
    /// For the number that a page has as `IPageEx::GetStructParents`.
    virtual ISmartPtr<ILogRelation> GetParentTreeEntry(std::int32_t key) const = 0;
    /// Code 0x4008 without a structure.
    virtual std::int32_t NewParentTreeKey() = 0;
    /// An empty structure in place of the old one, or with one element of this type at the top. With `remove_only`
    /// there is none afterwards.
    virtual void ResetStructure(std::optional<std::u16string_view> root_type, bool remove_only) = 0;
    virtual ISmartPtr<IObjectFinder> CreateObjectFinder() const = 0;
};

// For the library

LogKind GetLogKind(const IDictionary& item);
/// Of a reference to content, or of an element that has nothing else; -1 for others.
std::int32_t GetLogMark(const IDictionary& item);
/// Null for null, and for a dictionary that has no place in the tree.
ISmartPtr<ILogObject> LogObjectFromDictionary(IDictionary* item);
ISmartPtr<ILogNode> GetLogNode(IDictionary* element);
/// What hangs from an element, or from the root of the structure.
ISmartPtr<ILogObject> GetLogKids(IDictionary& owner);
/// Stands nowhere yet.
IDictionary* MakeLogElement(IDictionary& parent, std::u16string_view type);
ISmartPtr<ILogObject> CreateLogMark(std::int32_t mark);
ISmartPtr<IObjectFinder> CreateLogFinder(IDictionary& catalog);
/// What an entry has, which need not be there.
ISmartPtr<ILogAttributes> CreateLogAttributes(IDictionary& owner, std::string_view key);

} // namespace QV::PDF
