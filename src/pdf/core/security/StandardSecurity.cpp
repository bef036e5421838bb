/*
 * Holds what password and certificate protection have in common: the settings, the table of crypt
 * filters, and the reading and writing of the encryption dictionary. Loading runs through
 * `ReadEncryptDict`, which fills the table with filters that lack a key until a derived class
 * finds it and calls `SetKeyOnFilters`. Saving runs through `PrepareEncryptDict`, which fits the
 * settings to the file version, starts a new table and builds the dictionary; the derived class
 * adds its own entries and the key. `EndSave` then keeps or restores the settings. Later additions
 * to the same file use a copy of the table from `CreateUpdateHandler`.
 */
#include "pdf/core/security/StandardSecurity.h"

#include "pdf/core/objects/ObjectStorage.h"
#include "platform/Log.h"

namespace QV::PDF {

namespace {

constexpr std::string_view Identity = "Identity";

// Files write the permission word with a sign or without.
std::uint32_t GetWord(IDictionary& dictionary, std::string_view key, std::uint32_t otherwise = 0)
{
    const INumeric* number = dictionary.GetNumeric(key);
    // Cutting 64 bits down to 32 makes both spellings equal: -44 and 4294967252 give 0xFFFFFFD4.
    return number ? std::uint32_t(number->GetInteger64()) : otherwise;
}

std::string GetFilterName(IDictionary& encryption, std::string_view key, std::string_view otherwise)
{
    const IName* name = encryption.GetName(key);
    return std::string(name ? name->GetName() : otherwise);
}

// Files write the "Length" of RC4 keys in bits, or in bytes.
std::uint32_t CountBits(std::uint32_t length)
{
    // 40 bits is the shortest key, so a smaller number must be bytes: 5 gives 40 and 16 gives 128,
    // while 40 and 128 stay.
    return length < 40 ? length * 8 : length;
}

std::uint32_t GetRC4Bits(IDictionary& filter, IDictionary& encryption)
{
    // The filter's own "Length" goes before that of the dictionary, and 128 stands in when both
    // are missing. A length of 4 counts as 32 bits and is lifted to 40.
    return std::clamp(CountBits(GetWord(filter, "Length", GetWord(encryption, "Length", 128))), 40u, 128u);
}

} // namespace

// A new table enciphers nothing: every kind of data points to "Identity" until other filters are
// added and assigned.
CCryptFilterTable::CCryptFilterTable()
{
    filters_.emplace(Identity, std::make_unique<CCryptoFilter>());
    AssignAll(std::string(Identity));
}

CCryptoFilter* CCryptFilterTable::Find(std::string_view name) const
{
    const auto found = filters_.find(name);
    return found == filters_.end() ? nullptr : found->second.get();
}

CCryptoFilter* CCryptFilterTable::Find(CryptoDataKind kind) const
{
    // Kinds count from 1 and the names from 0. The result is null when the assigned name has no
    // filter, which callers must expect for damaged files.
    return Find(names_[std::size_t(kind) - 1]);
}

void CCryptFilterTable::Add(const std::string& name, CryptoAlgorithm algorithm, bool for_writing)
{
    // A filter already there under this name is replaced, and its key goes with it.
    filters_[name] = std::make_unique<CCryptoFilter>(algorithm, for_writing);
}

void CCryptFilterTable::SetKey(std::string_view key)
{
    for (auto& [name, filter] : filters_)
        if (!filter->IsIdentity()) filter->SetKey(key);
}

std::string CCryptFilterTable::GetKey() const
{
    // The first filter that enciphers speaks for all, as `SetKey` gives them the same key. Empty
    // when there is only "Identity".
    for (const auto& [name, filter] : filters_)
        if (!filter->IsIdentity()) return filter->GetKey();
    return {};
}

// Makes new filters with the same algorithms and key, but in the enciphering direction. "Identity"
// is skipped because the new table already has its own.
CCryptFilterTable CCryptFilterTable::CloneForWriting() const
{
    CCryptFilterTable copy;
    copy.names_ = names_;
    for (const auto& [name, filter] : filters_) {
        if (filter->IsIdentity()) continue;
        copy.Add(name, filter->GetAlgorithm(), true);
        copy.filters_[name]->SetKey(filter->GetKey());
    }
    return copy;
}

namespace {

/// Appends to a file: its filters, its key, and nothing that could change either.
class CUpdateHandler final : public IStandardSecurityHandler {
public:
    explicit CUpdateHandler(CCryptFilterTable filters) : filters_(std::move(filters)) {}
    ICryptoFilter* FindCryptFilter(std::string_view name) override { return filters_.Find(name); }
    ICryptoFilter* GetCryptFilter(CryptoDataKind kind) override { return filters_.Find(kind); }
    bool IsKeyed() const override { return true; }
    // What is appended must be readable with the dictionary already in the file, so a new one is
    // refused.
    IDictionary* PrepareEncryption(IDictionary&, SFileVersion&, bool) override { ThrowError(Error::InvalidUse); }
    void EndSave(bool) override {}
    std::unique_ptr<IStandardSecurityHandler> CreateUpdateHandler() override
    {
        return std::make_unique<CUpdateHandler>(filters_.CloneForWriting());
    }
    bool IsChanged(std::string_view) const override { return false; }

private:
    CCryptFilterTable filters_;
};

} // namespace

// The filter name serves as key in the table and, from format version 4 on, as the entry below
// "CF". Certificate protection looks for its recipients under the same name.
template<class Interface>
CStandardSecurityT<Interface>::CStandardSecurityT(bool is_public_key)
    : is_public_key_(is_public_key),
      filter_name_(is_public_key ? "DefaultCryptFilter" : "StdCF")
{}

template<class Interface>
void CStandardSecurityT<Interface>::SetAlgorithm(CryptoAlgorithm algorithm)
{
    if (IsLoaded()) ThrowError(Error::InvalidUse);
    if (algorithm != CryptoAlgorithm::RC4 && algorithm != CryptoAlgorithm::AES) ThrowError(Error::InvalidParam);
    settings_.algorithm = algorithm;
    // The settings are now the caller's choice, so `FitToVersion` may lower them instead of
    // raising the version.
    settings_.from_file = false;
    MarkChanged();
}

template<class Interface>
void CStandardSecurityT<Interface>::SetKeyLength(std::uint32_t bits)
{
    if (IsLoaded()) ThrowError(Error::InvalidUse);
    const bool is_long = bits == 256 || bits == 384 || bits == 512;
    if (bits != 40 && bits != 128 && !is_long) ThrowError(Error::InvalidParam);
    // 128 bits go with both algorithms, 40 only with RC4 and the long keys only with AES. The
    // algorithm must therefore be set first: asking for 256 while RC4 is set throws.
    if (bits != 128 && is_long != (settings_.algorithm == CryptoAlgorithm::AES)) ThrowError(Error::InvalidUse);
    // 384 and 512 are accepted, but the key gets 256 bits.
    settings_.key_length = is_long ? 256 : bits;
    settings_.from_file = false;
    MarkChanged();
}

template<class Interface>
void CStandardSecurityT<Interface>::SetPermissions(std::uint32_t permissions)
{
    if (is_retired_) ThrowError(Error::InvalidUse);
    // In a loaded document only somebody with full access may change permissions. That right is
    // added again below, so the call can't take it from its own caller.
    if (IsLoaded() && !this->HasFullAccess()) ThrowError(Error::DocSecurity);
    settings_.permissions = (permissions & Permission::All) | Permission::FullAccess;
    MarkChanged();
}

// Where only attachments are enciphered, the pages open without a password.
template<class Interface>
bool CStandardSecurityT<Interface>::IsKeyed() const
{
    const auto is_open = [this](CryptoDataKind kind) {
        const ICryptoFilter* filter = filters_.Find(kind);
        // A kind whose filter is missing counts as locked, not as open.
        return filter && filter->IsIdentity();
    };
    return keyed_ || (is_open(CryptoDataKind::Strings) && is_open(CryptoDataKind::Streams));
}

template<class Interface>
void CStandardSecurityT<Interface>::SetKeyOnFilters(std::string_view key)
{
    std::string file_key(key);
    // Old programs promise short keys there, but fill them up before they encipher anything.
    constexpr std::size_t full_size = 16;
    // The key is filled up with zero bytes: one of 5 bytes gets 11 of them. Without this, such
    // files would be deciphered to nonsense.
    if (encryption_ && GetWord(*encryption_, "V") == 4 && file_key.size() < full_size) file_key.resize(full_size);
    filters_.SetKey(file_key);
    keyed_ = true;
}

template<class Interface>
void CStandardSecurityT<Interface>::TakeKey(const IStandardSecurityHandler& opened)
{
    // Null for a handler of the other sort, password against certificate. Then, as with an empty
    // key, this document simply stays locked.
    const auto* own = dynamic_cast<const CStandardSecurityT*>(&opened);
    const std::string key = own ? own->filters_.GetKey() : std::string();
    if (!key.empty()) SetKeyOnFilters(key);
}

template<class Interface>
void CStandardSecurityT<Interface>::ReadEncryptDict(IDictionary& encryption)
{
    encryption_ = &encryption;
    const std::uint32_t version = GetWord(encryption, "V");
    settings_.permissions = GetWord(encryption, "P");
    Log::WriteLine(3, "Encryption info: V=", version, ", R=", GetWord(encryption, "R"),
                   " Permissions=", std::int32_t(settings_.permissions));
    if (version == 1 || version == 2) {
        // Version 1 means 40 bits whatever "Length" says. The mask rounds down to whole bytes, so
        // 60 becomes 56.
        const std::uint32_t bits = version == 1 ? 40 : CountBits(GetWord(encryption, "Length", 40)) & 0xF8;
        settings_.key_length = std::clamp(bits, 40u, 128u);
        filters_.Add(filter_name_, CryptoAlgorithm::RC4, false);
        filters_.AssignAll(filter_name_);
    } else if (version == 4 || version == 5) {
        ReadCryptFilters(encryption);
    } else {
        ThrowError(Error::DocSecurity);
    }
}

template<class Interface>
void CStandardSecurityT<Interface>::ReadCryptFilters(IDictionary& encryption)
{
    const std::string streams = GetFilterName(encryption, "StmF", Identity);
    const std::string strings = GetFilterName(encryption, "StrF", Identity);
    const std::string files = GetFilterName(encryption, "EFF", streams);
    // The filter that decides algorithm and key length for the settings: that of the streams, else
    // of the strings, else of the attachments. When only "EFF" names a real filter, it is that
    // one.
    const std::string& main = streams != Identity ? streams : strings != Identity ? strings : files;

    IDictionary* list = encryption.GetDictionary("CF");
    for (std::uint32_t i = 0; list && i < list->GetCount(); ++i) {
        const std::string name(list->GetKey(i));
        IDictionary* filter = list->GetDictionary(name);
        const std::string_view method = filter ? filter->GetNameValue("CFM") : std::string_view();
        // Filters with other methods aren't added. Data assigned to one finds null later, and
        // `FindCryptFilter` turns that into an error for a stream.
        if (method != "V2" && method != "AESV2" && method != "AESV3") continue;
        const CryptoAlgorithm algorithm = method == "V2" ? CryptoAlgorithm::RC4 : CryptoAlgorithm::AES;
        filters_.Add(name, algorithm, false);
        // The other filters remain usable, but leave the settings alone.
        if (name != main) continue;
        settings_.algorithm = algorithm;
        settings_.key_length = method == "V2" ? GetRC4Bits(*filter, encryption) : method == "AESV2" ? 128 : 256;
    }

    IDictionary* main_filter = list ? list->GetDictionary(main) : nullptr;
    // Certificate protection keeps this switch in the crypt filter, password protection in the
    // dictionary itself. When it is missing, metadata counts as enciphered.
    const IBoolean* encrypts = is_public_key_ && main_filter ? main_filter->GetBoolean("EncryptMetadata") : nullptr;
    if (!encrypts) encrypts = encryption.GetBoolean("EncryptMetadata");
    settings_.encrypts_metadata = !encrypts || encrypts->GetValue();

    filters_.Assign(CryptoDataKind::Strings, strings);
    filters_.Assign(CryptoDataKind::Streams, streams);
    filters_.Assign(CryptoDataKind::Metadata, settings_.encrypts_metadata ? streams : std::string(Identity));
    filters_.Assign(CryptoDataKind::EmbeddedFiles, files);
}

template<class Interface>
void CStandardSecurityT<Interface>::RaiseVersion(SFileVersion& version) const
{
    const bool is_aes = settings_.algorithm == CryptoAlgorithm::AES;
    // The lowest version for each strength: RC4 above 40 bits needs 1.4, AES with 128 bits 1.6 and
    // with 256 bits 1.7. A file of version 1.4 with 256 bits thus becomes 1.7, with extension
    // level 8 from the step below.
    const char* const needed = !is_aes ? "1.4" : settings_.key_length > 128 ? "1.7" : "1.6";
    if (settings_.key_length > 40 && version.version < needed) version.version = needed;
    if (settings_.key_length > 128 && version.version < "2.0")
        version.extension_level = std::max(version.extension_level, 8u);
}

template<class Interface>
void CStandardSecurityT<Interface>::FitToVersion(SFileVersion& version, bool may_adjust)
{
    if (settings_.from_file) return RaiseVersion(version);
    // The first lowering throws when adjusting isn't allowed, before any setting has changed.
    const auto lower = [&](CryptoAlgorithm algorithm, std::uint32_t bits) {
        if (!may_adjust) ThrowError(Error::DocSecurity);
        Log::WriteLine(2, "Protection lowered to fit PDF version ", version.version);
        settings_.algorithm = algorithm;
        settings_.key_length = bits;
    };
    if (version.version >= "2.0" || (version.version >= "1.7" && version.extension_level >= 3)) return;
    // The order of these three steps matters. AES 256 for version 1.5 first drops to AES 128, then
    // to RC4 128. For version 1.3 it goes from AES 128 to RC4 40, and the last step no longer
    // applies; run earlier, that step would have to be followed by another cut.
    if (settings_.key_length > 128) lower(settings_.algorithm, 128);
    if (version.version < "1.4" && settings_.key_length > 40) lower(CryptoAlgorithm::RC4, 40);
    if (version.version < "1.6" && settings_.algorithm == CryptoAlgorithm::AES) lower(CryptoAlgorithm::RC4, 128);
}

template<class Interface>
int CStandardSecurityT<Interface>::GetFormatVersion() const
{
    // Length is asked first, since AES occurs in two versions: 256 bits give 5, AES 128 gives 4,
    // RC4 gives 2 for 128 bits and 1 for 40.
    if (settings_.key_length > 128) return 5;
    if (settings_.algorithm == CryptoAlgorithm::AES) return 4;
    return settings_.key_length > 40 ? 2 : 1;
}

/// Revision 2 knows fewer permissions: it does when these are all granted.
static bool FitsRevision2(std::uint32_t permissions)
{
    constexpr std::uint32_t later =
        Permission::FillForms | Permission::ExtractForAccessibility | Permission::Assemble | Permission::PrintWell;
    return (permissions & later) == later;
}

template<class Interface>
int CStandardSecurityT<Interface>::GetRevision(const SFileVersion& version) const
{
    switch (GetFormatVersion()) {
    case 1: return FitsRevision2(settings_.permissions) ? 2 : 3;
    case 2: return 3;
    case 4: return 4;
    // With 256 bits, version 1.7 at extension level 3 gets revision 5, while level 8 or version
    // 2.0 gets 6. The version must be final by now, as `FitToVersion` may have raised it.
    default: return version.version > "1.7" || version.extension_level >= 8 ? 6 : 5;
    }
}

template<class Interface>
IDictionary& CStandardSecurityT<Interface>::PrepareEncryptDict(IDictionary& trailer, SFileVersion& version,
                                                               bool may_adjust)
{
    if (IsLoaded()) ThrowError(Error::InvalidUse);
    // Must come before the fitting, which may lower the settings: a failed save then gets back
    // what the caller had chosen.
    settings_before_save_ = settings_;
    FitToVersion(version, may_adjust);
    settings_.encrypts_metadata = true;
    settings_.changed = false;
    // A new table drops the filters and key of an earlier save. The filter added here has no key
    // until the derived class calls `SetKeyOnFilters`, so nothing may be enciphered before that.
    filters_ = CCryptFilterTable();
    filters_.Add(filter_name_, settings_.algorithm, true);
    filters_.AssignAll(filter_name_);

    CObjectStorage& storage = trailer.GetFactory();
    IDictionary& encryption = *storage.MakeDictionary();
    encryption.Set("Length", storage.MakeNumber(settings_.key_length));
    encryption.Set("V", storage.MakeNumber(GetFormatVersion()));
    if (GetFormatVersion() >= 4) AddCryptFilter(encryption);
    // Certificate protection writes neither entry here: each envelope brings the permissions of
    // its own recipients.
    if (!is_public_key_) {
        encryption.Set("R", storage.MakeNumber(GetRevision(version)));
        // Written with a sign, so 0xFFFFFFD4 appears as -44.
        encryption.Set("P", storage.MakeNumber(std::int32_t(GetStoredPermissions(settings_.permissions))));
    }
    return encryption;
}

template<class Interface>
void CStandardSecurityT<Interface>::AddCryptFilter(IDictionary& encryption) const
{
    CObjectStorage& storage = encryption.GetFactory();
    const std::uint32_t bits = settings_.key_length;
    IDictionary& filter = *storage.MakeDictionary();
    filter.Set("CFM", storage.MakeName(bits > 128 ? "AESV3" : "AESV2"));
    // For 128 bits, certificate protection writes 128 and password protection 16.
    filter.Set("Length", storage.MakeNumber(is_public_key_ ? bits : bits / 8));
    IDictionary& list = *storage.MakeDictionary();
    list.Set(filter_name_, &filter);
    encryption.Set("CF", &list);
    // No "EFF" is written: attachments then follow "StmF", as `ReadCryptFilters` assumes too.
    encryption.Set("StrF", storage.MakeName(filter_name_));
    encryption.Set("StmF", storage.MakeName(filter_name_));
}

template<class Interface>
void CStandardSecurityT<Interface>::EndSave(bool written)
{
    // The backup exists only between preparing and ending a save, so a stray call changes nothing.
    if (!written && settings_before_save_) settings_ = *settings_before_save_;
    settings_before_save_.reset();
}

template<class Interface>
std::unique_ptr<IStandardSecurityHandler> CStandardSecurityT<Interface>::CreateUpdateHandler()
{
    // The key is copied at this moment, so the filters must have received theirs before.
    return std::make_unique<CUpdateHandler>(filters_.CloneForWriting());
}

// The member functions are defined in this source file, so each interface in use must be
// instantiated here; a further one without its line would fail to link.
template class CStandardSecurityT<IPasswordSecurity>;
template class CStandardSecurityT<IPKISecurity>;

} // namespace QV::PDF
