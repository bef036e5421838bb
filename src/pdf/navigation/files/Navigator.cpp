// Navigators as portfolios have them.
#include "codecs/packages/Navigator.h"

#include "base/Unicode.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/objects/Tree.h"
#include "pdf/navigation/files/Portfolio.h"
#include "platform/Kinds.h"

namespace QV::PDF {

namespace {

using NAV::FieldType;

/// A tree below the navigator, looked up each time: only the first entry makes it.
class CNavigatorTree {
public:
    // The key is kept as a view and must outlive this object; the callers here pass literals.
    CNavigatorTree(IDictionary& navigator, std::string_view key) : navigator_(&navigator), key_(key) {}

    IDictionary& GetNavigator() const { return *navigator_; }
    // Reading makes nothing: when the entry is missing, the tree is built on a null dictionary.
    CNameTree Get() const { return CNameTree(navigator_->GetDictionary(key_)); }
    std::u16string GetKeyAt(std::uint32_t index) const { return Get().GetKeyAt(index); }
    // Replaces what stands under the name, since the old value is removed before the new one goes
    // in. An empty name is refused before the tree is made, so a failed call leaves no empty tree
    // behind.
    void Set(std::u16string_view name, IObject* value) const
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        CNameTree tree(&EnsureDictionary(*navigator_, key_, true));
        tree.Remove(name);
        tree.Insert(name, value);
    }

private:
    CObjectHandle<IDictionary> navigator_;
    std::string_view key_;
};

// The name and the strings stand in the navigator itself, not in a dictionary of their own. The
// object holds no texts, so several of them for one navigator see the same state.
class CLocale final : public CRefCounter<NAV::ILocale> {
public:
    explicit CLocale(IDictionary& navigator) : strings_(navigator, "Strings") {}

    std::u16string GetLocaleName() const override { return Name.Get(&strings_.GetNavigator()).value_or(u""); }
    std::uint32_t GetStringCount() const override { return strings_.Get().GetCount(); }
    std::u16string GetStringName(std::uint32_t index) const override { return strings_.GetKeyAt(index); }
    std::optional<std::u16string> GetString(std::u16string_view name) const override
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        // A value that isn't a string counts as missing, and the caller gets nothing instead of an
        // error.
        const IString* text = As<IString>(strings_.Get().Lookup(name));
        return text ? std::optional(text->GetText()) : std::nullopt;
    }
    void SetString(std::u16string_view name, std::u16string_view text) override
    {
        strings_.Set(name, strings_.GetNavigator().GetFactory().MakeTextString(text));
    }
    void RemoveString(std::u16string_view name) override
    {
        // Stricter than the removal of resources or fields: a name that isn't there is an error.
        if (!strings_.Get().Remove(name)) ThrowError(Error::InvalidParam);
    }

    static constexpr CTextEntry Name{"Locale"};

private:
    CNavigatorTree strings_;
};

// Offers a list, though a navigator has room for one locale at most. The count is therefore 0 or
// 1, and index 0 is the only one that can be valid.
class CLocales final : public CRefCounter<NAV::ILocales> {
public:
    explicit CLocales(IDictionary& navigator) : navigator_(&navigator) {}

    std::uint32_t GetCount() const override
    {
        // Both entries are needed. A navigator with "Strings" but without "Locale" has no locale.
        return navigator_->GetString("Locale") && navigator_->GetDictionary("Strings");
    }
    ISmartPtr<NAV::ILocale> GetLocaleAt(std::uint32_t index) const override
    {
        if (index >= GetCount()) ThrowError(Error::OutOfRange);
        return MakeRef<CLocale>(*navigator_);
    }
    ISmartPtr<NAV::ILocale> GetLocale(std::u16string_view name) const override
    {
        return Has(name) ? GetLocaleAt(0) : nullptr;
    }
    ISmartPtr<NAV::ILocale> AddLocale(std::u16string_view name) override
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        // Null tells that the place is taken, even when the locale there has the same name.
        if (GetCount()) return nullptr;
        CLocale::Name.Set(*navigator_, name);
        // Made at once, although it is still empty: GetCount wants both entries, and GetLocaleAt
        // would throw without this one.
        EnsureDictionary(*navigator_, "Strings", true);
        return GetLocaleAt(0);
    }
    void RemoveLocale(std::u16string_view name) override
    {
        // Another name is no error and removes nothing.
        if (!Has(name)) return;
        // Both go together, as the strings belong to the locale that is removed.
        for (const std::string_view key : {"Locale", "Strings"}) navigator_->Remove(key);
    }
    ISmartPtr<NAV::ILocale> GetCurrentLocale() const override { return GetCount() ? GetLocaleAt(0) : nullptr; }
    void SetCurrentLocale(std::u16string_view name) override
    {
        // Nothing is stored, since the only locale is the current one anyway. The call just checks
        // that the name fits.
        if (!Has(name)) ThrowError(Error::InvalidParam);
    }

private:
    bool Has(std::u16string_view name) const { return GetCount() && CLocale::Name.Get(navigator_.Get()) == name; }

    CObjectHandle<IDictionary> navigator_;
};

constexpr SChoiceName<FieldType> FieldTypes[] = {
    {"S", FieldType::Text},          {"D", FieldType::Date},           {"N", FieldType::Number},
    {"F", FieldType::FileName},      {"Desc", FieldType::Description}, {"CreationDate", FieldType::CreationDate},
    {"ModDate", FieldType::ModDate}, {"Size", FieldType::Size},        {"CompressedSize", FieldType::CompressedSize},
};
// The table serves both directions, from the name in the file to the type and back. A name that
// isn't in it is read as Other.
constexpr CChoiceEntry<FieldType> Subtype("Subtype", FieldTypes, FieldType::Other);
constexpr CTextEntry DisplayName{"N"};
// A field without "V" is visible, while one without "E" can't be edited.
constexpr CFlagEntry Visible{"V", true}, Editable{"E"};
constexpr CIntegerEntry<std::uint32_t> Order{"O"};

// Keeps no values of its own; each call reads or writes the dictionary of the field. The display
// name may differ from the key under which CFields finds the field.
class CField final : public CDocObjectT<NAV::IField> {
public:
    explicit CField(IDictionary* field) : CDocObjectT(field) {}

    FieldType GetType() const override { return Subtype.Get(&GetObject()); }
    std::optional<std::u16string> GetDisplayName() const override { return DisplayName.Get(&GetObject()); }
    void SetDisplayName(std::u16string_view name) override
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        DisplayName.Set(GetObject(), name);
    }
    bool IsVisible() const override { return Visible.Get(&GetObject()); }
    void SetVisible(bool is_visible) override { Visible.Set(GetObject(), is_visible); }
    bool IsEditable() const override { return Editable.Get(&GetObject()); }
    void SetEditable(bool is_editable) override { Editable.Set(GetObject(), is_editable); }
    std::uint32_t GetIndex() const override { return Order.Get(&GetObject()); }
    void SetIndex(std::uint32_t index) override { Order.Set(GetObject(), index); }
};

/// A dictionary of fields, where a "Type" may stand among them.
class CFields final : public CRefCounter<NAV::IFields> {
public:
    explicit CFields(IDictionary& navigator) : navigator_(&navigator) {}

    std::uint32_t GetCount() const override
    {
        const IDictionary* fields = FindList();
        // The comparison gives 1 when "Type" is there: three entries with "Type" among them are
        // two fields.
        return fields ? fields->GetCount() - (fields->GetRaw("Type") != nullptr) : 0;
    }
    std::u16string GetFieldName(std::uint32_t index) const override
    {
        if (index >= GetCount()) ThrowError(Error::OutOfRange);
        const IDictionary& fields = *FindList();
        // Keys are sorted.
        const bool is_behind = fields.GetRaw("Type") && fields.GetKey(index) >= "Type";
        return DecodeName(fields.GetKey(index + is_behind));
    }
    ISmartPtr<NAV::IField> GetField(std::u16string_view name) const override
    {
        CheckName(name);
        const IDictionary* fields = FindList();
        // Looks for the name among the keys that are there, whereas AddField encodes a new one. An
        // entry that isn't a dictionary gives null.
        return fields ? Wrap(fields->GetDictionary(FindKeyOfText(*fields, name))) : nullptr;
    }
    ISmartPtr<NAV::IField> AddField(std::u16string_view name, FieldType type) override;
    void RemoveField(std::u16string_view name) override
    {
        CheckName(name);
        IDictionary* fields = FindList();
        // When the last field goes, the whole dictionary goes with it, even if a "Type" is left in
        // it. Nothing happens when there was no such field.
        if (fields && fields->Remove(FindKeyOfText(*fields, name)) && GetCount() == 0) navigator_->Remove(Key);
    }

private:
    static constexpr std::string_view Key = "InitialFields";

    static void CheckName(std::u16string_view name)
    {
        // "Type" is refused because it describes the dictionary itself; as a field it would be
        // left out of the count.
        if (name.empty() || name == u"Type") ThrowError(Error::InvalidParam);
    }
    static ISmartPtr<NAV::IField> Wrap(IDictionary* field) { return GetWrapper<NAV::IField, CField>(field); }
    IDictionary* FindList() const { return navigator_->GetDictionary(Key); }

    CObjectHandle<IDictionary> navigator_;
};

ISmartPtr<NAV::IField> CFields::AddField(std::u16string_view name, FieldType type)
{
    // GetField also checks the name, so neither an empty one nor "Type" gets any further.
    if (GetField(name)) ThrowError(Error::InvalidParam);
    IDictionary* field = navigator_->GetFactory().MakeDictionary();
    Subtype.Write(*field, type);
    // The key serves as the display name until SetDisplayName changes it.
    DisplayName.Write(*field, name);
    // Here the dictionary of fields is made if this is the first one.
    EnsureDictionary(*navigator_, Key, false).Set(EncodeName(name), navigator_->GetFactory().MakeReference(field));
    return Wrap(field);
}

class CResources final : public CRefCounter<NAV::IResources> {
public:
    explicit CResources(IDictionary& navigator) : files_(navigator, "Resources") {}

    std::uint32_t GetCount() const override { return files_.Get().GetCount(); }
    std::u16string GetName(std::uint32_t index) const override { return files_.GetKeyAt(index); }
    StreamPtr GetResource(std::u16string_view name) const override
    {
        auto* file = As<IStreamObject>(files_.Get().Lookup(name));
        // Null for a name that isn't there as well as for a value that isn't a stream.
        return file ? CreateRawProps(*file)->GetOwnStreamData() : nullptr;
    }
    void AddResource(std::u16string_view name, const StreamPtr& data) override
    {
        // Checked before the stream is written, so that a refused call adds no object to the
        // document.
        if (name.empty() || !data) ThrowError(Error::InvalidParam);
        IDictionary& navigator = files_.GetNavigator();
        IStreamObject* file = WriteStreamData(navigator.GetOwner(), TakeHostStream(data));
        // A resource that has this name already is replaced.
        files_.Set(name, navigator.GetFactory().MakeReference(file));
    }
    void RemoveResource(std::u16string_view name) override
    {
        // Removing the last one takes the tree out of the navigator, too. A name that isn't there
        // is ignored.
        if (files_.Get().Remove(name) && GetCount() == 0) files_.GetNavigator().Remove("Resources");
    }

private:
    CNavigatorTree files_;
};

constexpr CTextEntry Name{"Name"}, Description{"Desc"}, Id{"ID"}, Version{"Version"}, ApiVersion{"APIVersion"},
    Program{"SWF"}, Icon{"Icon"};
constexpr SChoiceName<NAV::LoadType> LoadTypes[] = {{"Default", NAV::LoadType::Default},
                                                    {"Module", NAV::LoadType::Module}};
// Default also stands for a missing entry or a name that isn't in the table.
constexpr CChoiceEntry<NAV::LoadType> Loading("LoadType", LoadTypes, NAV::LoadType::Default);

class CNavigator final : public CDocObjectT<NAV::INavigator> {
public:
    explicit CNavigator(IDictionary* navigator) : CDocObjectT(navigator) {}

    std::uint32_t GetKind() const override { return KindPortfolioNavigator; }
    std::optional<std::u16string> GetName() const override { return Name.Get(&GetObject()); }
    void SetName(std::u16string_view name) override { Name.Set(GetObject(), name); }
    std::optional<std::u16string> GetDescription() const override { return Description.Get(&GetObject()); }
    void SetDescription(std::u16string_view text) override { Description.Set(GetObject(), text); }
    std::optional<std::u16string> GetID() const override { return Id.Get(&GetObject()); }
    void SetID(std::u16string_view id) override { Id.Set(GetObject(), id); }
    std::optional<std::u16string> GetVersion() const override { return Version.Get(&GetObject()); }
    void SetVersion(std::u16string_view version) override { Version.Set(GetObject(), version); }
    std::optional<std::u16string> GetAPIVersion() const override { return ApiVersion.Get(&GetObject()); }
    void SetAPIVersion(std::u16string_view version) override { ApiVersion.Set(GetObject(), version); }
    NAV::LoadType GetLoadType() const override { return Loading.Get(&GetObject()); }
    void SetLoadType(NAV::LoadType type) override { Loading.Set(GetObject(), type); }
    std::optional<std::u16string> GetSrc() const override { return Program.Get(&GetObject()); }
    void SetSrc(std::u16string_view name) override
    {
        // The source can be replaced but not emptied. The other texts here go to their entries
        // without such a check.
        if (name.empty()) ThrowError(Error::InvalidParam);
        Program.Set(GetObject(), name);
    }
    std::optional<std::u16string> GetIcon() const override { return Icon.Get(&GetObject()); }
    void SetIcon(std::u16string_view name) override { Icon.Set(GetObject(), name); }
    // Here and below a new object is made for each call. They agree with each other because what
    // they show is kept in the navigator's dictionary.
    ISmartPtr<NAV::IFields> GetFields() override { return MakeRef<CFields>(GetObject()); }
    ISmartPtr<NAV::ILocales> GetLocales() override { return MakeRef<CLocales>(GetObject()); }
    ISmartPtr<NAV::IResources> GetResources() override { return MakeRef<CResources>(GetObject()); }
    // Works through the interface alone, so the target may be another kind of navigator.
    void CopyTo(NAV::INavigator& target) override { NAV::CopyNavigator(*this, target); }
};

} // namespace

// Null gives null. The wrapper works on the dictionary given, so changes go straight into the
// document.
ISmartPtr<NAV::INavigator> CreateNavigator(IDictionary* navigator)
{
    return GetWrapper<NAV::INavigator, CNavigator>(navigator);
}

} // namespace QV::PDF
