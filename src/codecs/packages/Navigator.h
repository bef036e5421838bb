// Navigators: small programs with texts and pictures of their own that show the files of a portfolio. They travel in
// packages, and in the portfolios themselves; both are read and changed in the same way.
#pragma once

#include "platform/streams/Stream.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV {
namespace XML {
class Document;
}
} // namespace QV

namespace QV::NAV {

// Everywhere here: an index past the end is code 0x4003, and a name without a text 0x4007. What isn't there is null or
// nothing; removing it changes nothing.

/// The strings of one language, by their names.
class ILocale : public IRefObject {
public:
    virtual std::u16string GetLocaleName() const = 0;
    virtual std::uint32_t GetStringCount() const = 0;
    virtual std::u16string GetStringName(std::uint32_t index) const = 0;
    virtual std::optional<std::u16string> GetString(std::u16string_view name) const = 0;
    virtual void SetString(std::u16string_view name, std::u16string_view text) = 0;
    /// Code 0x4007 for a string that isn't there.
    virtual void RemoveString(std::u16string_view name) = 0;
};

/// Portfolios have room for one.
class ILocales : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual ISmartPtr<ILocale> GetLocaleAt(std::uint32_t index) const = 0;
    virtual ISmartPtr<ILocale> GetLocale(std::u16string_view name) const = 0;
    /// Null where there is no room for another one; code 0x4007 for a name that is there.
    virtual ISmartPtr<ILocale> AddLocale(std::u16string_view name) = 0;
    virtual void RemoveLocale(std::u16string_view name) = 0;
    /// In which the navigator's texts are read and written: the first one, unless another was chosen. No file keeps the
    /// choice.
    virtual ISmartPtr<ILocale> GetCurrentLocale() const = 0;
    /// Code 0x4007 for one that isn't there.
    virtual void SetCurrentLocale(std::u16string_view name) = 0;
};

enum class FieldType : std::uint32_t {
    Other = 0,
    Text = 1,
    Date = 2,
    Number = 3,
    FileName = 4,
    Description = 5,
    CreationDate = 6,
    ModDate = 7,
    Size = 8,
    CompressedSize = 9,
};

/// What the navigator shows of each file at first.
class IField : public IRefObject {
public:
    virtual FieldType GetType() const = 0;
    virtual std::optional<std::u16string> GetDisplayName() const = 0;
    virtual void SetDisplayName(std::u16string_view name) = 0;
    virtual bool IsVisible() const = 0;
    virtual void SetVisible(bool is_visible) = 0;
    virtual bool IsEditable() const = 0;
    virtual void SetEditable(bool is_editable) = 0;
    /// Its place among the others.
    virtual std::uint32_t GetIndex() const = 0;
    virtual void SetIndex(std::uint32_t index) = 0;
};

class IFields : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual std::u16string GetFieldName(std::uint32_t index) const = 0;
    virtual ISmartPtr<IField> GetField(std::u16string_view name) const = 0;
    /// Code 0x4007 for a name that is there, and for `Other`.
    virtual ISmartPtr<IField> AddField(std::u16string_view name, FieldType type) = 0;
    virtual void RemoveField(std::u16string_view name) = 0;
};

/// All other files of a navigator: its program, its icon and so on.
class IResources : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual std::u16string GetName(std::uint32_t index) const = 0;
    virtual StreamPtr GetResource(std::u16string_view name) const = 0;
    /// In place of the one that is there. Code 0x4007 without a stream, and for names that the package needs itself.
    virtual void AddResource(std::u16string_view name, const StreamPtr& data) = 0;
    virtual void RemoveResource(std::u16string_view name) = 0;
};

enum class LoadType : std::uint32_t { Other = 0, Default = 1, Module = 2 };

class INavigator : public IRefObject {
public:
    virtual std::optional<std::u16string> GetName() const = 0;
    virtual void SetName(std::u16string_view name) = 0;
    virtual std::optional<std::u16string> GetDescription() const = 0;
    virtual void SetDescription(std::u16string_view text) = 0;
    virtual std::optional<std::u16string> GetID() const = 0;
    virtual void SetID(std::u16string_view id) = 0;
    virtual std::optional<std::u16string> GetVersion() const = 0;
    virtual void SetVersion(std::u16string_view version) = 0;
    virtual std::optional<std::u16string> GetAPIVersion() const = 0;
    virtual void SetAPIVersion(std::u16string_view version) = 0;
    virtual LoadType GetLoadType() const = 0;
    /// Code 0x4007 for `Other`.
    virtual void SetLoadType(LoadType type) = 0;
    /// Which of the resources is the program, and which its icon.
    virtual std::optional<std::u16string> GetSrc() const = 0;
    virtual void SetSrc(std::u16string_view name) = 0;
    virtual std::optional<std::u16string> GetIcon() const = 0;
    virtual void SetIcon(std::u16string_view name) = 0;
    virtual ISmartPtr<IFields> GetFields() = 0;
    virtual ISmartPtr<ILocales> GetLocales() = 0;
    virtual ISmartPtr<IResources> GetResources() = 0;
    /// Into an empty navigator. A portfolio gets the current language only. Codes: 0x4007 for itself; 0x4008 when this
    /// one has no program or no language, or the other one has.
    virtual void CopyTo(INavigator& target) = 0;
};

/// A file with one navigator. Everything that it hands out keeps it alive.
class INavPackage : public IRefObject {
public:
    /// The path that it was loaded from; empty for streams.
    virtual std::u16string GetName() const = 0;
    virtual bool IsModified() const = 0;
    /// Code 0x4008 for a package that has a navigator. The stream stays in use.
    virtual void Load(const StreamPtr& stream) = 0;
    virtual void LoadFromFile(std::u16string_view path) = 0;
    /// Answers the size, also without a stream.
    virtual std::uint64_t Save(const StreamPtr& stream) = 0;
    virtual void SaveToFile(std::u16string_view path) = 0;
    /// An empty one where there is none.
    virtual ISmartPtr<INavigator> GetNavigator() = 0;
    /// A file of the package as XML, the same each time; what is changed there is saved with it. Code 0x4007 when there
    /// is none and `create` is not set.
    virtual ISmartPtr<XML::Document> GetXmlFile(std::u16string_view name, bool create) = 0;
    virtual ISmartPtr<IResources> GetResources() = 0;
};

// For the library

/// See `INavigator::CopyTo`.
void CopyNavigator(INavigator& source, INavigator& target);

} // namespace QV::NAV
