#include "codecs/packages/ZipPackage.h"

#include "platform/App.h"

#include "base/Unicode.h"
#include "codecs/packages/ZipArchive.h"

#include <deque>

namespace QV::ZIP {

namespace {

class CFile final : public IStream {
public:
    CFile(std::string_view name, const Archive::Entry& entry, std::size_t index)
        : name_(FromUtf8(name)),
          entry_(entry),
          index_(index)
    {}

    const std::u16string& GetName() const override { return name_; }
    StreamPtr GetStream() const override { return entry_.Extract(); }
    std::size_t GetIndex() const { return index_; }

private:
    std::u16string name_;
    const Archive::Entry& entry_;
    std::size_t index_;
};

class CFolder final : public IFolder {
public:
    CFolder(std::string_view name, std::size_t index) : name_(FromUtf8(name)), index_(index) {}

    const std::u16string& GetName() const override { return name_; }
    const IFolder* GetNextFolder(const IFolder* previous) const override
    {
        const std::size_t next = previous ? static_cast<const CFolder*>(previous)->index_ + 1 : 0;
        return next < folders_.size() ? folders_[next] : nullptr;
    }
    const IStream* GetNextFile(const IStream* previous) const override
    {
        const std::size_t next = previous ? static_cast<const CFile*>(previous)->GetIndex() + 1 : 0;
        return next < files_.size() ? &files_[next] : nullptr;
    }

    /// `all` owns the folders, so that a deep tree doesn't die level by level.
    CFolder& GetFolder(std::string_view name, std::deque<CFolder>& all)
    {
        CFolder*& folder = by_name_[std::string(name)];
        if (!folder) {
            folder = &all.emplace_back(name, folders_.size());
            folders_.push_back(folder);
        }
        return *folder;
    }
    void AddFile(std::string_view name, const Archive::Entry& entry)
    {
        files_.emplace_back(name, entry, files_.size());
    }

private:
    std::u16string name_;
    std::size_t index_;
    std::vector<CFolder*> folders_;
    std::deque<CFile> files_;
    std::map<std::string, CFolder*, NameOrder> by_name_;
};

class CPackage final : public CRefCounter<IPackage>, private Archive {
public:
    const IFolder* GetRootFolder() const override { return folders_.empty() ? nullptr : &folders_.front(); }
    void Open(const StreamPtr& stream) override
    {
        Read(TakeHostStream(stream));
        CFolder& root = folders_.emplace_back("", 0);
        EnumEntries([&](const std::string& name) {
            CFolder* folder = &root;
            std::string_view rest = name;
            for (std::size_t slash; (slash = rest.find('/')) != rest.npos; rest.remove_prefix(slash + 1))
                folder = &folder->GetFolder(rest.substr(0, slash), folders_);
            if (!rest.empty()) folder->AddFile(rest, GetEntry(name));
            return true;
        });
    }

private:
    std::deque<CFolder> folders_;
};

} // namespace

} // namespace QV::ZIP

namespace QV {

ISmartPtr<ZIP::IPackage> CAppFactory::CreateZipArchive()
{
    return MakeRef<ZIP::CPackage>();
}

} // namespace QV
