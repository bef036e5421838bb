// Navigators as files: a ZIP archive with a description, tables of strings and all that the navigator needs.
#include "base/Unicode.h"
#include "codecs/packages/Navigator.h"
#include "codecs/packages/ZipArchive.h"
#include "platform/App.h"
#include "platform/files/FileSystem.h"
#include "platform/xml/XmlDocument.h"

#include <algorithm>
#include <set>

namespace QV::NAV {

namespace {

constexpr std::string_view TypeEntry = "mimetype", DescriptionEntry = "navigator.xml";
/// By its first bytes programs tell such a package from other archives.
constexpr std::string_view TypeBytes = "application/vnd.adobe.pdf-navigator";

// Keeps two layers: the archive base has the entries as bytes, `parts_` has those that were opened
// as XML. Edits change the documents alone and reach the entries in Save. The navigator, its lists
// and its locales are small objects made on request; they hold a reference to the package and keep
// their state here.
class CPackage final : public CRefCounter<INavPackage>, private ZIP::Archive {
public:
    ~CPackage() override
    {
        // Documents are counted and may outlive the package, but they report to `watcher_`, which
        // goes away with it.
        for (const auto& [name, part] : parts_) part->SetNotify(nullptr);
    }

    std::u16string GetName() const override { return path_; }
    bool IsModified() const override { return watcher_.is_modified; }
    void Load(const StreamPtr& stream) override;
    void LoadFromFile(std::u16string_view path) override
    {
        const StreamPtr file = CApp::Instance().GetFactory().OpenFileForReading(path);
        if (!file) ThrowError(Error::InvalidParam);
        Load(file);
        // Set after Load, because Load clears the path. When Load throws, this line is not
        // reached.
        path_ = path;
    }
    std::uint64_t Save(const StreamPtr& stream) override;
    void SaveToFile(std::u16string_view path) override
    {
        // The path is not taken over: GetName goes on to name the file that was loaded.
        OS::SaveToFile(path, [&](const StreamPtr& file) { Save(file); });
    }
    ISmartPtr<INavigator> GetNavigator() override;
    ISmartPtr<XML::Document> GetXmlFile(std::u16string_view name, bool create) override;
    ISmartPtr<IResources> GetResources() override;

    // For the navigator

    XML::Node& GetDescription() { return *GetXmlFile(FromUtf8(DescriptionEntry), false)->GetRoot(); }
    // A reference, so that all CLocales objects of the package read and change the same choice.
    // Empty means that none has been made yet.
    std::u16string& GetCurrentLocale() { return current_locale_; }
    /// No resource may take the place of such a file.
    void Reserve(std::u16string_view name) { reserved_.insert(EncodeName(name)); }

    const std::vector<std::u16string>& GetResourceNames() const { return resources_; }
    StreamPtr ReadResource(std::u16string_view name)
    {
        // Looks among all entries, not just the listed resources, and gives null for a name that
        // is not there.
        const Entry* entry = FindEntry(EncodeName(name));
        return entry ? entry->Extract() : nullptr;
    }
    void AddResource(std::u16string_view name, const StreamPtr& data);
    void RemoveResource(std::u16string_view name);

private:
    // Collects changes from all documents of the package. A document that reports itself
    // unmodified does not reset the flag, since another may still have changes; Save and Empty
    // reset it.
    struct SWatcher final : XML::INotifyMod {
        void OnModified(bool modified) override { is_modified |= modified; }
        bool is_modified = false;
    };

    void GetWriteOrder(std::vector<Entry*>& order) override;
    void ListResources();
    void Empty();
    /// Who still has the document edits it for himself.
    void ForgetPart(std::string_view name);

    std::u16string path_;
    std::u16string current_locale_;
    // One document per encoded name, so that everyone who asks for a file edits the same tree.
    std::map<std::string, XML::DocumentPtr, ZIP::NameOrder> parts_;
    // Type and description are reserved from the start; the files of the locales join them as they
    // are found or added.
    std::set<std::string, ZIP::NameOrder> reserved_{std::string(TypeEntry), std::string(DescriptionEntry)};
    // Decoded names of the entries that are not reserved, in the order in which they were listed
    // or added.
    std::vector<std::u16string> resources_;
    SWatcher watcher_;
};

/// Holds the package, and looks its own elements up each time: only setters make those that are missing.
class CPartOfPackage {
public:
    explicit CPartOfPackage(CPackage& package) : package_(&package) {}

protected:
    CPackage& GetPackage() const { return *package_; }
    // Needs a description with a root element. Load refuses a package without one, and
    // GetNavigator makes it for a new package.
    XML::Node* Find(std::u16string_view name) const { return package_->GetDescription().FindChild(name); }
    XML::Node& Ensure(std::u16string_view name) const
    {
        XML::Node* found = Find(name);
        return found ? *found : *package_->GetDescription().AddChild(name);
    }

private:
    // Counted, so the package lives as long as any navigator, list or locale that a caller still
    // holds.
    ISmartPtr<CPackage> package_;
};

// A missing node and a missing attribute both give no value, which differs from an attribute that
// is there but empty.
std::optional<std::u16string> ReadAttribute(const XML::Node* node, std::u16string_view name)
{
    const XML::Attribute* attribute = node ? node->FindAttribute(name) : nullptr;
    return attribute ? std::optional(std::u16string(attribute->GetValue())) : std::nullopt;
}

// Gives the first match, or null. A child without the attribute does not match even an empty
// value, and a null parent counts as one without children.
XML::Node* FindByAttribute(const XML::Node* parent, std::u16string_view attribute, std::u16string_view value)
{
    XML::Node* child = parent ? parent->GetFirstChild() : nullptr;
    while (child && ReadAttribute(child, attribute) != value) child = child->GetNextSibling();
    return child;
}

// Looks at the first child only; an element without text gives no value rather than an empty
// string.
std::optional<std::u16string> ReadText(const XML::Node* element)
{
    const XML::Node* text = element ? element->GetFirstChild() : nullptr;
    const bool is_text = text && text->GetType() == XML::NodeType::Text;
    return is_text ? std::optional(std::u16string(text->GetValue())) : std::nullopt;
}

void WriteText(XML::Node& element, std::u16string_view text)
{
    // The first child is overwritten in place, so writing twice does not add a second text.
    if (XML::Node* old = element.GetFirstChild())
        old->SetValue(text);
    else
        element.AppendText(text);
}

// Allows 0 to count - 1; with a count of 0 every index is refused.
void CheckIndex(std::uint32_t index, std::uint32_t count)
{
    if (index >= count) ThrowError(Error::OutOfRange);
}

void CheckName(std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
}

// Strings of one language. The root `asf` has a `str` element for each string, with its name as
// attribute, and the text stands in that element's first child. Two objects for the same file
// share the table, so each sees what the other sets.
class CLocale final : public CRefCounter<ILocale> {
public:
    CLocale(CPackage& package, const XML::DocumentPtr& table) : package_(&package), table_(table) {}

    std::u16string GetLocaleName() const override { return std::u16string(GetRoot().GetAttributeValue(u"locale")); }
    std::uint32_t GetStringCount() const override { return GetRoot().GetChildCount(); }
    std::u16string GetStringName(std::uint32_t index) const override
    {
        CheckIndex(index, GetStringCount());
        return std::u16string(GetRoot().GetChild(index)->GetAttributeValue(u"name"));
    }
    // An unknown name and a string without text both give no value; an empty name is an error,
    // raised in Find.
    std::optional<std::u16string> GetString(std::u16string_view name) const override
    {
        const XML::Node* string = Find(name);
        return string ? ReadText(string->GetFirstChild()) : std::nullopt;
    }
    void SetString(std::u16string_view name, std::u16string_view text) override
    {
        XML::Node* string = Find(name);
        // A new name gets an element of its own, a known one keeps its place and has just its text
        // replaced.
        if (!string) {
            string = GetRoot().AddChild(u"str");
            string->SetAttribute(u"name", name);
        }
        XML::Node* value = string->GetFirstChild();
        WriteText(value ? *value : *string->AddChild(u"val"), text);
    }
    void RemoveString(std::u16string_view name) override
    {
        XML::Node* string = Find(name);
        // An unknown name is an error here, while RemoveLocale and RemoveField ignore one.
        if (!string) ThrowError(Error::InvalidParam);
        GetRoot().RemoveChild(*string);
    }

private:
    XML::Node& GetRoot() const { return *table_->GetRoot(u"asf"); }
    XML::Node* Find(std::u16string_view name) const
    {
        CheckName(name);
        return FindByAttribute(&GetRoot(), u"name", name);
    }

    ISmartPtr<CPackage> package_;
    XML::DocumentPtr table_;
};

/// In the description, or in a file of their own that it names.
class CLocales final : public CRefCounter<ILocales>, private CPartOfPackage {
public:
    using CPartOfPackage::CPartOfPackage;

    // A description without a list counts as one with no locales.
    std::uint32_t GetCount() const override { return FindList() ? FindList()->GetChildCount() : 0; }
    ISmartPtr<ILocale> GetLocaleAt(std::uint32_t index) const override
    {
        CheckIndex(index, GetCount());
        return Open(*FindList()->GetChild(index));
    }
    ISmartPtr<ILocale> GetLocale(std::u16string_view name) const override
    {
        const XML::Node* entry = FindByAttribute(FindList(), u"id", name);
        return entry ? Open(*entry) : nullptr;
    }
    ISmartPtr<ILocale> AddLocale(std::u16string_view name) override;
    void RemoveLocale(std::u16string_view name) override
    {
        // Removes the entry from the list only. The file with the strings stays in the package,
        // where AddLocale finds it again under the same name.
        if (XML::Node* entry = FindByAttribute(FindList(), u"id", name)) FindList()->RemoveChild(*entry);
    }
    ISmartPtr<ILocale> GetCurrentLocale() const override
    {
        std::u16string& current = GetPackage().GetCurrentLocale();
        // Until a locale is chosen the first in the list is current, and it is remembered in the
        // package from then on.
        if (current.empty() && GetCount()) current = FindList()->GetFirstChild()->GetAttributeValue(u"id");
        return GetLocale(current);
    }
    void SetCurrentLocale(std::u16string_view name) override
    {
        // Accepts listed locales only; a later removal from the list is not noticed here, and
        // GetCurrentLocale then gives null.
        if (!FindByAttribute(FindList(), u"id", name)) ThrowError(Error::InvalidParam);
        GetPackage().GetCurrentLocale() = name;
    }

    /// All files that the list leads to.
    std::vector<std::u16string> ListFiles() const
    {
        std::vector<std::u16string> files;
        // The list itself may be such a file, named by `src`; each entry names another one in
        // `strings`.
        if (const auto file = ReadAttribute(Find(u"locales"), u"src")) files.push_back(*file);
        for (const XML::Node* entry = FindList() ? FindList()->GetFirstChild() : nullptr; entry;
             entry = entry->GetNextSibling())
            if (const auto file = ReadAttribute(entry, u"strings")) files.push_back(*file);
        return files;
    }

private:
    // With a `src` attribute the list is the root of the named file, otherwise the element itself.
    // It is looked up anew for every call, so callers need not know which of the two they have.
    XML::Node* FindList() const
    {
        XML::Node* list = Find(u"locales");
        const std::optional<std::u16string> file = ReadAttribute(list, u"src");
        return file ? GetPackage().GetXmlFile(*file, false)->GetRoot() : list;
    }
    ISmartPtr<ILocale> Open(const XML::Node& entry) const
    {
        return MakeRef<CLocale>(GetPackage(), GetPackage().GetXmlFile(entry.GetAttributeValue(u"strings"), false));
    }
};

// Makes the table of strings first and the entry in the list after it, so that an entry is not
// added when the table cannot be opened.
ISmartPtr<ILocale> CLocales::AddLocale(std::u16string_view name)
{
    CheckName(name);
    if (FindByAttribute(FindList(), u"id", name)) ThrowError(Error::InvalidParam);
    // The name "de" gives strings\de\strings.asfx.
    const std::u16string file = u"strings\\" + std::u16string(name) + u"\\strings.asfx";
    const XML::DocumentPtr table = GetPackage().GetXmlFile(file, true);
    // A file left from a removed locale of this name already has a root and keeps its strings;
    // only a new table is set up here.
    if (!table->GetRoot()) {
        XML::Node* root = table->GetRoot(u"asf");
        root->SetAttribute(u"version", u"1.0");
        root->SetAttribute(u"locale", name);
        const std::u16string space = CApp::Instance().GetSettings().GetNavigatorStringsNamespace();
        if (!space.empty()) root->SetAttribute(u"xmlns", space);
    }
    XML::Node* list = FindList();
    // An existing list is used wherever it stands, also in a file of its own. Without one, the
    // element is made in the description.
    XML::Node* entry = (list ? *list : Ensure(u"locales")).AddChild(u"locale");
    entry->SetAttribute(u"id", name);
    entry->SetAttribute(u"strings", file);
    // From here on AddResource refuses this name, so the strings cannot be replaced by other data.
    GetPackage().Reserve(file);
    return MakeRef<CLocale>(GetPackage(), table);
}

/// Texts stand in the description, or have a name there and stand among the strings of the current language.
class CLocalText : protected CPartOfPackage {
protected:
    using CPartOfPackage::CPartOfPackage;

    // An `sID` attribute makes the element a reference: its value is the name of a string in the
    // current locale, and text in the element itself is not used.
    std::optional<std::u16string> ReadLocalText(const XML::Node& parent, std::u16string_view name) const
    {
        const XML::Node* element = parent.FindChild(name);
        const std::optional<std::u16string> string = ReadAttribute(element, u"sID");
        if (!string) return ReadText(element);
        const ISmartPtr<ILocale> locale = MakeRef<CLocales>(GetPackage())->GetCurrentLocale();
        // An empty reference is caught here, because GetString throws on an empty name.
        return locale && !string->empty() ? locale->GetString(*string) : std::nullopt;
    }
    // Follows the same path as reading. A text with an `sID` is changed in the current locale
    // alone, so other languages keep theirs; one without is written into the description.
    void WriteLocalText(XML::Node& parent, std::u16string_view name, std::u16string_view text)
    {
        XML::Node* element = parent.FindChild(name);
        if (!element) element = parent.AddChild(name);
        const std::optional<std::u16string> string = ReadAttribute(element, u"sID");
        if (!string) return WriteText(*element, text);
        if (const ISmartPtr<ILocale> locale = MakeRef<CLocales>(GetPackage())->GetCurrentLocale())
            locale->SetString(*string, text);
    }
};

// The place of a word is the number of its FieldType, so the order must match that enumeration:
// "date" stands at 2 and is read as FieldType(2). The empty first word only fills place 0.
constexpr std::u16string_view FieldTypes[] = {u"",     u"text",         u"date",    u"number", u"filename",
                                              u"desc", u"creationDate", u"modDate", u"size",   u"CompressedSize"};

class CField final : public CRefCounter<IField>, private CLocalText {
public:
    // Holding the document keeps the tree alive that `field_` points into, even when the package
    // drops its own reference.
    CField(CPackage& package, XML::Node& field) : CLocalText(package), document_(&field.GetDocument()), field_(field) {}

    FieldType GetType() const override
    {
        const std::optional<std::u16string> type = ReadAttribute(&field_, u"type");
        // A field that states no type is text, which differs from one with a word that is not in
        // the table.
        if (!type) return FieldType::Text;
        // The search begins behind the empty first word, so an empty attribute gives Other and not
        // place 0.
        const auto found = std::find(std::begin(FieldTypes) + 1, std::end(FieldTypes), *type);
        return found == std::end(FieldTypes) ? FieldType::Other : FieldType(found - std::begin(FieldTypes));
    }
    std::optional<std::u16string> GetDisplayName() const override { return ReadLocalText(field_, u"displayName"); }
    void SetDisplayName(std::u16string_view name) override { WriteLocalText(field_, u"displayName", name); }
    // Other writers have the two words in capitals, too.
    bool IsVisible() const override { return field_.GetAttributeValue(u"visible").size() != 5; }
    void SetVisible(bool is_visible) override { field_.SetAttribute(u"visible", is_visible ? u"true" : u"false"); }
    // Judged by length as well: a word of four letters, true or TRUE, makes the field editable.
    // The defaults differ, since an empty value means visible but not editable.
    bool IsEditable() const override { return field_.GetAttributeValue(u"editable").size() == 4; }
    void SetEditable(bool is_editable) override { field_.SetAttribute(u"editable", is_editable ? u"true" : u"false"); }
    std::uint32_t GetIndex() const override
    {
        // The index is not stored; it is the number of siblings in front of the field.
        std::uint32_t index = 0;
        for (const XML::Node* node = field_.GetPreviousSibling(); node; node = node->GetPreviousSibling()) ++index;
        return index;
    }
    void SetIndex(std::uint32_t index) override
    {
        XML::Node* list = field_.GetParent();
        // A field that is in no list has no place to be moved from.
        if (!list) ThrowError(Error::InvalidUse);
        CheckIndex(index, list->GetChildCount());
        // Moving a field to the place it already has is skipped, so the document is not touched
        // without need.
        if (index != GetIndex()) list->MoveChild(GetIndex(), index);
    }

private:
    XML::DocumentPtr document_;
    XML::Node& field_;
};

class CFields final : public CRefCounter<IFields>, private CPartOfPackage {
public:
    using CPartOfPackage::CPartOfPackage;

    std::uint32_t GetCount() const override { return FindList() ? FindList()->GetChildCount() : 0; }
    std::u16string GetFieldName(std::uint32_t index) const override
    {
        CheckIndex(index, GetCount());
        return std::u16string(FindList()->GetChild(index)->GetAttributeValue(u"name"));
    }
    ISmartPtr<IField> GetField(std::u16string_view name) const override
    {
        CheckName(name);
        // An unknown name gives null, while an empty one has been refused above.
        XML::Node* field = FindByAttribute(FindList(), u"name", name);
        return field ? MakeRef<CField>(GetPackage(), *field) : nullptr;
    }
    ISmartPtr<IField> AddField(std::u16string_view name, FieldType type) override
    {
        const auto number = std::size_t(type);
        // GetField also throws on an empty name. Only numbers 1 to 9 have a word in the table; 0
        // and anything beyond are refused before the element is made.
        if (GetField(name) || number == 0 || number >= std::size(FieldTypes)) ThrowError(Error::InvalidParam);
        XML::Node* field = Ensure(u"initialFields").AddChild(u"field");
        field->SetAttribute(u"name", name);
        field->SetAttribute(u"type", FieldTypes[number]);
        return MakeRef<CField>(GetPackage(), *field);
    }
    void RemoveField(std::u16string_view name) override
    {
        CheckName(name);
        if (XML::Node* field = FindByAttribute(FindList(), u"name", name)) FindList()->RemoveChild(*field);
    }

private:
    XML::Node* FindList() const { return Find(u"initialFields"); }
};

// A view without state: names and data are in the package, so all such objects show the same list.
class CResources final : public CRefCounter<IResources>, private CPartOfPackage {
public:
    using CPartOfPackage::CPartOfPackage;

    std::uint32_t GetCount() const override { return std::uint32_t(GetPackage().GetResourceNames().size()); }
    std::u16string GetName(std::uint32_t index) const override
    {
        CheckIndex(index, GetCount());
        return GetPackage().GetResourceNames()[index];
    }
    StreamPtr GetResource(std::u16string_view name) const override { return GetPackage().ReadResource(name); }
    void AddResource(std::u16string_view name, const StreamPtr& data) override { GetPackage().AddResource(name, data); }
    void RemoveResource(std::u16string_view name) override { GetPackage().RemoveResource(name); }
};

// Has no values of its own. Every getter reads the description and every setter writes to it, so
// several navigators of one package agree.
class CNavigator final : public CRefCounter<INavigator>, private CLocalText {
public:
    explicit CNavigator(CPackage& package) : CLocalText(package) {}

    std::optional<std::u16string> GetName() const override { return ReadLocalText(GetRoot(), u"name"); }
    void SetName(std::u16string_view name) override { WriteLocalText(GetRoot(), u"name", name); }
    std::optional<std::u16string> GetDescription() const override { return ReadLocalText(GetRoot(), u"description"); }
    void SetDescription(std::u16string_view text) override { WriteLocalText(GetRoot(), u"description", text); }
    std::optional<std::u16string> GetID() const override { return ReadAttribute(&GetRoot(), u"id"); }
    void SetID(std::u16string_view id) override { GetRoot().SetAttribute(u"id", id); }
    std::optional<std::u16string> GetVersion() const override { return ReadAttribute(&GetRoot(), u"version"); }
    void SetVersion(std::u16string_view version) override { GetRoot().SetAttribute(u"version", version); }
    std::optional<std::u16string> GetAPIVersion() const override { return ReadAttribute(&GetRoot(), u"apiVersion"); }
    void SetAPIVersion(std::u16string_view version) override { GetRoot().SetAttribute(u"apiVersion", version); }
    LoadType GetLoadType() const override
    {
        // A missing attribute means the default; words other than the two known ones are reported
        // as Other.
        const std::u16string type = ReadAttribute(&GetRoot(), u"loadAs").value_or(u"default");
        return type == u"default" ? LoadType::Default : type == u"module" ? LoadType::Module : LoadType::Other;
    }
    void SetLoadType(LoadType type) override
    {
        // Other stands for words that were read but not understood, so there is nothing that could
        // be written for it.
        if (type != LoadType::Default && type != LoadType::Module) ThrowError(Error::InvalidParam);
        GetRoot().SetAttribute(u"loadAs", type == LoadType::Module ? u"module" : u"default");
    }
    std::optional<std::u16string> GetSrc() const override { return ReadAttribute(&GetRoot(), u"src"); }
    void SetSrc(std::u16string_view name) override
    {
        // The source must have a name, whereas SetIcon takes an empty one as well.
        CheckName(name);
        GetRoot().SetAttribute(u"src", name);
    }
    std::optional<std::u16string> GetIcon() const override { return ReadAttribute(Find(u"icon"), u"src"); }
    void SetIcon(std::u16string_view name) override { Ensure(u"icon").SetAttribute(u"src", name); }
    ISmartPtr<IFields> GetFields() override { return MakeRef<CFields>(GetPackage()); }
    ISmartPtr<ILocales> GetLocales() override { return MakeRef<CLocales>(GetPackage()); }
    ISmartPtr<IResources> GetResources() override { return GetPackage().GetResources(); }
    void CopyTo(INavigator& target) override { CopyNavigator(*this, target); }

private:
    XML::Node& GetRoot() const { return GetPackage().GetDescription(); }
};

void CPackage::Load(const StreamPtr& stream)
{
    // A package is loaded once: entries from an earlier load or from edits would mix with the new
    // ones.
    if (GetEntryCount()) ThrowError(Error::InvalidUse);
    try {
        Read(TakeHostStream(stream));
        // Checked before ListResources, which follows the description to the files of the locales.
        if (!GetXmlFile(FromUtf8(DescriptionEntry), false)->GetRoot()) ThrowError(Error::InvalidFormat);
        ListResources();
    } catch (...) {
        Empty();
        throw;
    }
    path_.clear();
}

/// Another file may be loaded then.
void CPackage::Empty()
{
    // The names are collected first, because removing entries during the enumeration would change
    // what is being walked through.
    std::vector<std::string> names;
    EnumEntries([&](const std::string& name) {
        names.push_back(name);
        return true;
    });
    for (const std::string& name : names) {
        ForgetPart(name);
        RemoveEntry(name);
    }
    resources_.clear();
    watcher_.is_modified = false;
}

void CPackage::ForgetPart(std::string_view name)
{
    const auto part = parts_.find(name);
    if (part == parts_.end()) return;
    // Who still holds the document can go on changing it, but that must no longer mark this
    // package as modified.
    part->second->SetNotify(nullptr);
    parts_.erase(part);
}

void CPackage::ListResources()
{
    // The files of the locales are reserved before the listing, otherwise they would appear among
    // the resources.
    for (const std::u16string& file : MakeRef<CLocales>(*this)->ListFiles()) Reserve(file);
    EnumEntries([&](const std::string& name) {
        // Of mimetype, navigator.xml and icon.png only icon.png is listed.
        if (!reserved_.contains(name)) resources_.push_back(DecodeName(name));
        return true;
    });
}

// Brings the archive up to date and then writes it: adds the type if it is missing, turns changed
// documents back into bytes, and lets the base class write the entries in the order from
// GetWriteOrder.
std::uint64_t CPackage::Save(const StreamPtr& stream)
{
    if (!FindEntry(TypeEntry)) {
        const StreamPtr type = CreateMemoryStream();
        type->Write(TypeBytes.data(), TypeBytes.size());
        GetEntry(TypeEntry, true).SetData(type, false);
    }
    for (const auto& [name, part] : parts_) {
        // Unchanged parts keep the bytes they were loaded with. A document without a root has
        // nothing to write yet.
        if (!part->IsModified() || !part->GetRoot()) continue;
        const StreamPtr text = ZIP::CreateTempStream();
        part->Save(*text, true, true);
        GetEntry(name).SetData(text, true);
    }
    StreamPtr target = stream;
    Archive::Save(target);
    // Reached only when the archive was written; after an error the package still counts as
    // modified.
    watcher_.is_modified = false;
    return target->GetSize();
}

/// The type stands first, where programs look for it without unpacking.
void CPackage::GetWriteOrder(std::vector<Entry*>& order)
{
    // Save has added this entry if it was missing, so there is one to put first.
    Entry* type = FindEntry(TypeEntry);
    order.push_back(type);
    EnumEntries([&](const std::string& name) {
        // The others follow in the order of the enumeration, without the type, which would
        // otherwise be written twice.
        if (Entry* entry = FindEntry(name); entry != type) order.push_back(entry);
        return true;
    });
}

// Opens an entry as XML on first use and gives the same document afterwards. An entry without
// bytes, as a newly created one has, becomes an empty document with a declaration but no root;
// callers add the root themselves.
ISmartPtr<XML::Document> CPackage::GetXmlFile(std::u16string_view name, bool create)
{
    const std::string key = EncodeName(name);
    if (const auto known = parts_.find(key); known != parts_.end()) return known->second;
    const StreamPtr data = GetEntry(key, create).Extract();
    const XML::DocumentPtr part = MakeRef<XML::Document>(&watcher_);
    // Loaded before it is entered in `parts_`, so a file that cannot be parsed does not leave a
    // half-read document behind.
    if (data && data->GetSize()) part->Load(*data);
    parts_.emplace(key, part);
    if (data && data->GetSize()) return part;
    XML::Node* declaration = part->GetPrologNode()->AddChild(u"xml", XML::NodeType::Declaration);
    declaration->SetAttribute(u"version", u"1.0");
    declaration->SetAttribute(u"encoding", u"utf-8");
    // A new document counts as a change even if nothing else is ever added to it.
    watcher_.is_modified = true;
    return part;
}

ISmartPtr<INavigator> CPackage::GetNavigator()
{
    const XML::DocumentPtr description = GetXmlFile(FromUtf8(DescriptionEntry), true);
    // Without a root this is a new package, and the description is begun here. A loaded one has
    // its root and is left as it is.
    if (!description->GetRoot()) {
        const std::u16string space = CApp::Instance().GetSettings().GetNavigatorNamespace();
        XML::Node* root = description->GetRoot(u"navigator");
        if (!space.empty()) root->SetAttribute(u"xmlns", space);
    }
    return MakeRef<CNavigator>(*this);
}

ISmartPtr<IResources> CPackage::GetResources()
{
    return MakeRef<CResources>(*this);
}

void CPackage::AddResource(std::u16string_view name, const StreamPtr& data)
{
    const std::string key = EncodeName(name);
    // A file that is open as XML is refused too: Save could otherwise write the old document over
    // the new data.
    if (key.empty() || !data || reserved_.contains(key) || parts_.contains(key)) ThrowError(Error::InvalidParam);
    // Must be asked before GetEntry creates the entry. A known name gets new data but no second
    // place in the list.
    const bool is_new = !FindEntry(key);
    GetEntry(key, true).SetData(TakeHostStream(data), false);
    if (is_new) resources_.emplace_back(name);
    // Set by hand, as the watcher hears from XML documents only and resources are plain bytes.
    watcher_.is_modified = true;
}

void CPackage::RemoveResource(std::u16string_view name)
{
    // Searches the listed resources, so reserved files cannot be removed this way; a name that is
    // not listed is ignored.
    const auto found = std::ranges::find(resources_, name);
    if (found == resources_.end()) return;
    resources_.erase(found);
    const std::string key = EncodeName(name);
    // A document left in `parts_` could still be changed, and Save would then ask for an entry
    // that is gone.
    ForgetPart(key);
    RemoveEntry(key);
    watcher_.is_modified = true;
}

} // namespace

} // namespace QV::NAV

namespace QV {

// The package starts without entries. Load fills it from a file, or GetNavigator begins a new
// description.
ISmartPtr<NAV::INavPackage> CAppFactory::CreateNavPackage()
{
    return MakeRef<NAV::CPackage>();
}

} // namespace QV
