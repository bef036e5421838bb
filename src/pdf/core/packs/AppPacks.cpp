// The resource packs, as the application object hands them out.
#include "codecs/images/ColorProfile.h"
#include "pdf/core/packs/Storage.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/files/MappedFile.h"
#include "platform/streams/SharedBytes.h"

namespace QV {

namespace {

/// What was opened, and what was not found. Hold the global lock.
struct SOpenPacks {
    // A null pointer marks a pack that could not be opened, so that it isn't tried again.
    std::map<std::u16string, ISmartPtr<PDF::CStorage>, std::less<>> packs;
    // Streams already opened from the main pack; callers get views of them, not the streams
    // themselves.
    std::map<std::u16string, StreamPtr, std::less<>> main_entries;
};

SOpenPacks& GetOpenPacks()
{
    // Never destroyed, so that it can still be used while other static objects go away at exit.
    static auto& packs = *new SOpenPacks;
    return packs;
}

ISmartPtr<PDF::CStorage> OpenPack(std::u16string_view name)
{
    std::u16string path = CApp::Instance().GetSettings().GetPathSetting();
    if (!path.empty() && path.back() != u'/' && path.back() != u'\\') path += u'/';
    path += name;
    Log::WriteLine(3, "LoadStorage: ", path);
    try {
        const StreamPtr file = OpenMappedFile(OS::ToSystemPath(path));
        return file ? PDF::CStorage::Open(file) : nullptr;
    } catch (const std::exception&) {
        // A damaged pack counts as a missing one.
        return nullptr;
    }
}

PDF::CStorage* FindPack(std::u16string_view pack)
{
    // Held while the pack is opened, so that two threads can't open it twice. The pointer returned
    // stays owned by the map.
    const OS::CLockScope lock(OS::GetGlobalLock());
    auto& packs = GetOpenPacks().packs;
    auto known = packs.find(pack);
    if (known == packs.end()) known = packs.emplace(pack, OpenPack(pack)).first;
    return known->second.Get();
}

} // namespace

IStorage* CApp::LoadStorage(std::u16string_view pack)
{
    return FindPack(pack);
}

bool CApp::IsStorageMissing(std::u16string_view pack)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    const auto& packs = GetOpenPacks().packs;
    const auto known = packs.find(pack);
    // True only after a failed attempt; a pack that nobody has asked for yet is not reported as
    // missing.
    return known != packs.end() && !known->second;
}

StreamPtr CApp::OpenStorageStream(std::u16string_view pack, std::u16string_view entry)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    // Takes the global lock a second time, so that lock must allow the same thread to enter again.
    IStorage* storage = LoadStorage(pack);
    if (!storage) return nullptr;
    try {
        return storage->OpenEntry(entry);
    } catch (const CException& error) {
        // A folder missing on the way is an ordinary "not there"; other errors go on to the
        // caller.
        if (error.GetCode() != Error::PathNotFound) throw;
        return nullptr;
    }
}

StreamPtr CApp::OpenMainStorageStream(std::u16string_view entry)
{
    const OS::CLockScope lock(OS::GetGlobalLock());
    auto& entries = GetOpenPacks().main_entries;
    if (const auto known = entries.find(entry); known != entries.end()) return CreateStreamView(*known->second);
    try {
        PDF::CStorage* pack = FindPack(ResourcePack::Main);
        // Not an own copy: uncompressed data is read where it lies in the pack, which suits one
        // reader only. Hence the stream is shared below, before views of it are handed out.
        const StreamPtr stream = pack ? pack->OpenEntry(entry, false) : nullptr;
        // Unlike a missing pack, a missing entry isn't remembered and is looked up again next
        // time.
        if (!stream) return nullptr;
        return CreateStreamView(*entries.emplace(entry, ShareStream(stream)).first->second);
    } catch (const CException&) {
        return nullptr;
    }
}

ISmartPtr<Encoders::CColorProfile> CApp::GetDefaultIccProfile(std::uint32_t kind)
{
    static constexpr std::u16string_view entries[] = {u"icm/rgb4.icm", u"icm/rgb.icm", u"icm/cmyk.icm"};
    // Kinds count from 1, so 3 gives the last entry; 0 and anything above 3 have no profile.
    if (kind < 1 || kind > std::size(entries)) return nullptr;
    const StreamPtr stream = OpenMainStorageStream(entries[kind - 1]);
    if (!stream) return nullptr;
    std::uint32_t length = 0;
    const std::uint8_t* bytes = stream->GetDirectBuffer(length, 0);
    return bytes ? Encoders::CColorProfile::Create({bytes, length}) : nullptr;
}

} // namespace QV
