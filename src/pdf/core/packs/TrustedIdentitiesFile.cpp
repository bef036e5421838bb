// The list of trusted certificates is kept in a storage, with an entry for each.
#include "base/Unicode.h"
#include "codecs/cryptography/TrustedIdentities.h"
#include "pdf/core/Limits.h"
#include "pdf/core/packs/Storage.h"

namespace QV {

namespace {

/// Files may hold folders that hold themselves.
class CIdentityReader {
public:
    explicit CIdentityReader(IStorage& storage) : storage_(storage) {}

    // Collects the certificates of a folder and all folders below it, in the order in which they
    // are listed. Paths begin with "/", since the root's own path is empty; splitting a path
    // ignores that.
    std::vector<ISmartPtr<CCryptoCert>> ReadFolder(const std::u16string& path)
    {
        // Bounds the nesting, and so the recursion.
        const CDepthGuard guard(depth_, PDF::Limits::StorageDepth);
        std::vector<ISmartPtr<CCryptoCert>> certificates;
        for (const std::u16string& name : storage_.ListFolder(path)) {
            // Counts items over all levels together. Depth alone would not do: a folder that holds
            // itself twice doubles the work at each level.
            items_.Take();
            const std::u16string item = path + u'/' + name;
            if (storage_.GetEntryType(item) == StorageItem::Folder) {
                std::ranges::move(ReadFolder(item), std::back_inserter(certificates));
                continue;
            }
            auto certificate = MakeRef<CCryptoCert>();
            certificate->Load(*storage_.OpenEntry(item));
            // Others are passed over without an error.
            if (certificate->IsValidNow()) certificates.push_back(std::move(certificate));
        }
        return certificates;
    }

private:
    IStorage& storage_;
    std::uint32_t depth_ = 0;
    CStepBudget items_{PDF::Limits::StorageItems};
};

/// Numbered, which keeps their order and equal names apart. Names of people may hold what paths may not.
std::u16string MakeEntryName(std::size_t number, std::size_t count, std::u16string_view subject)
{
    constexpr std::size_t longest_subject = 200;
    std::u16string name(subject.substr(0, longest_subject));
    for (char16_t& character : name)
        if (character < u' ' || character == u'/' || character == u'\\') character = u'_';
    std::string digits = std::to_string(number);
    // Pads to the width of the count, but at least two digits: 7 of 120 gives "007", 7 of 9 gives
    // "07". The number must not exceed the count, or the subtraction would wrap around.
    digits.insert(0, std::max<std::size_t>(std::to_string(count).size(), 2) - digits.size(), '0');
    return FromUtf8(digits) + u'.' + name + u".cer";
}

} // namespace

void CTrustedIdentities::Load(const ISmartPtr<ISequentialStream>& stream)
{
    const StreamPtr file = QueryInterface<IStream>(stream);
    if (!file) ThrowError(Error::InvalidParam);
    // Read in full before the lock is taken, so an error leaves the list as it was and others
    // needn't wait for the file.
    const auto certificates = CIdentityReader(*PDF::CStorage::Open(file)).ReadFolder({});
    const std::scoped_lock lock(mutex_);
    // Adds to what is already there, without looking for duplicates.
    certificates_.insert(certificates_.end(), certificates.begin(), certificates.end());
}

void CTrustedIdentities::Save(const ISmartPtr<ISequentialStream>& stream)
{
    const StreamPtr file = QueryInterface<IStream>(stream);
    if (!file) ThrowError(Error::InvalidParam);
    const auto storage = PDF::CStorage::Open(nullptr);
    // Held until the file is written, so that numbers, count and certificates belong to one state
    // of the list.
    const std::scoped_lock lock(mutex_);
    for (std::size_t i = 0; i < certificates_.size(); ++i) {
        const std::string& der = certificates_[i]->GetDER();
        storage->WriteEntry(MakeEntryName(i + 1, certificates_.size(), certificates_[i]->GetSubjectName()),
                            CreateMemoryStream(der.data(), der.size()));
    }
    storage->SaveStorage(file);
}

} // namespace QV
