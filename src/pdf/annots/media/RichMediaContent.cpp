/*
 * Reads and writes rich media content through wrappers around its dictionaries. A content holds a
 * name tree of files under "Assets", a list of configurations and a list of 3D views; a
 * configuration lists instances, and an instance points to one of the files. Since a
 * configuration's dictionary doesn't say which content it belongs to, Bind passes that on whenever
 * one is handed out, and AddInstance needs it to check the file. So a file has to be added to the
 * content before a configuration can play it.
 */
#include "pdf/annots/media/RichMediaContent.h"

#include "pdf/annots/media/Scenes3D.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/objects/ListOwner.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/core/objects/Tree.h"

namespace QV::PDF {

namespace {

constexpr SChoiceName<MediaKind> Kinds[] = {{"3D", MediaKind::Artwork3D},
                                            {"Sound", MediaKind::Sound},
                                            {"Video", MediaKind::Video},
                                            {"Flash", MediaKind::Flash}};
constexpr CChoiceEntry<MediaKind> Kind{"Subtype", Kinds, MediaKind::Unknown, true};

// The kind is written before the dictionary stands in any list, so a kind that Write refuses
// leaves the lists as they were.
IDictionary& MakeItem(CObjectStorage& storage, MediaKind kind)
{
    IDictionary& item = *storage.MakeDictionary();
    Kind.Write(item, kind);
    return item;
}

class CRichMediaFile final : public CDocObjectT<IRichMediaFile> {
public:
    explicit CRichMediaFile(IDictionary* dictionary) : CDocObjectT(dictionary) {}
    MediaKind GetKindOfMedia() const override { return Kind.Get(&GetObject()); }
    ISmartPtr<IFileRef> GetAsset() const override { return GetFileRef(GetObject().GetDictionary("Asset")); }
    ISmartPtr<IRawProps> GetParams(bool create) override
    {
        // Once made, the entry is read again below, so old and new parameters take the same way
        // out. Without `create` a missing entry gives null and the file stays unchanged.
        if (create) EnsureDictionary(GetObject(), "Params", false);
        IDictionary* params = GetObject().GetDictionary("Params");
        return params ? CreateRawProps(*params) : nullptr;
    }
};

constexpr CListEntry<IRichMediaFile, CRichMediaFile> Instances{"Instances"};

class CRichMediaScene final : public CListOwner<CDocObjectT<IRichMediaScene>> {
public:
    explicit CRichMediaScene(IDictionary* dictionary) : CListOwner(dictionary) {}
    /// Whoever hands it out tells which content it belongs to: the file doesn't.
    void SetContent(IDictionary* content) { content_ = CObjectHandle(content); }

    MediaKind GetKindOfMedia() const override
    {
        // A name that is there decides, even one that isn't in Kinds. The first instance is asked
        // when there is no name at all: without "Subtype", a first instance of kind Video gives
        // Video, and an empty list gives Unknown.
        if (GetObject().GetName("Subtype")) return Kind.Get(&GetObject());
        const ISmartPtr<IRichMediaFile> first = GetNextInstance(nullptr);
        return first ? first->GetKindOfMedia() : MediaKind::Unknown;
    }
    ISmartPtr<IRichMediaFile> GetNextInstance(const IRichMediaFile* previous) const override
    {
        return GetNext(Instances, previous);
    }
    ISmartPtr<IRichMediaFile> AddInstance(MediaKind kind, const IFileRef& asset) override
    {
        IDictionary& file = GetDictionaryOf(asset, GetObject());
        const CNameTree assets(content_ ? content_->GetDictionary("Assets") : nullptr);
        // Files are compared by the dictionary itself and not by name or contents, so entries are
        // resolved first. An equal copy of a file specification doesn't count. With no entries
        // none_of is true, and the file is refused. This comes before MakeItem, so nothing is made
        // for a refused file.
        if (std::ranges::none_of(assets.GetEntries(),
                                 [&](const auto& entry) { return ResolveObject(entry.value) == &file; }))
            ThrowError(Error::InvalidParam);
        IDictionary& item = MakeItem(GetFactory(), kind);
        item.Set("Asset", GetFactory().MakeReference(&file));
        return Instances.Add(GetObject(), item);
    }
    void RemoveInstance(const IRichMediaFile* instance) override { Remove(Instances, instance); }

private:
    CObjectHandle<IDictionary> content_;
};

ISmartPtr<IRichMediaScene> Bind(const ISmartPtr<IRichMediaScene>& configuration, IDictionary* content)
{
    // The cast holds because configurations in this file are wrapped as CRichMediaScene. Null
    // passes through, as at the end of a list.
    if (configuration) static_cast<CRichMediaScene&>(*configuration).SetContent(content);
    return configuration;
}

// C3DView is local to Scenes3D.cpp, so this list gets its views through Get3DViewOf instead of
// naming the class.
struct SViewFinder {
    static ISmartPtr<I3DView> Find(IDictionary* view) { return Get3DViewOf(view); }
};

constexpr CListEntry<IRichMediaScene, CRichMediaScene> Configurations{"Configurations"};
constexpr CListEntry<I3DView, SViewFinder> ArtworkViews{"Views"};

class CRichMediaContent final : public CListOwner<CDocObjectT<IRichMediaContent>> {
public:
    explicit CRichMediaContent(IDictionary* dictionary) : CListOwner(dictionary) {}

    std::uint32_t GetAssetCount() const override { return GetAssets().GetCount(); }
    std::optional<std::u16string> GetAssetName(std::uint32_t index) const override
    {
        // The index is checked first, so GetKeyAt isn't asked for a place past the end: with 2
        // assets, index 2 gives nothing.
        return index < GetAssetCount() ? std::optional(GetAssets().GetKeyAt(index)) : std::nullopt;
    }
    ISmartPtr<IFileRef> GetAsset(std::u16string_view name) const override
    {
        IObject* asset = GetAssets().Lookup(name);
        if (!asset) ThrowError(Error::InvalidParam);
        return GetFileRef(As<IDictionary>(asset));
    }
    ISmartPtr<IFileRef> AddAsset(std::u16string_view name) override
    {
        // Both checks come before the file specification is made, so a refused name leaves nothing
        // behind.
        if (name.empty() || GetAssets().Find(name)) ThrowError(Error::InvalidParam);
        ISmartPtr<IFileRef> file = GetService().GetDocProps().CreateFileSpec();
        // Has to come before Insert: GetAssets reads the entry anew, and would find no dictionary
        // for the first asset.
        EnsureDictionary(GetObject(), "Assets", false);
        // The tree refers to the dictionary of the returned file, so what the caller sets there
        // later belongs to the asset as well.
        GetAssets().Insert(name, GetFactory().MakeReference(&GetDictionaryOf(*file, GetObject())));
        return file;
    }
    void RemoveAsset(std::optional<std::u16string_view> name) override
    {
        if (name && !GetAssets().Remove(*name)) ThrowError(Error::InvalidParam);
        // An empty tree isn't kept. Of two assets, removing the first leaves the entry, and
        // removing the second brings the count to 0 and takes "Assets" away.
        if (!name || !GetAssetCount()) GetObject().Remove("Assets");
    }

    ISmartPtr<IRichMediaScene> GetNextConfiguration(const IRichMediaScene* previous) const override
    {
        return Bind(GetNext(Configurations, previous), &GetObject());
    }
    ISmartPtr<IRichMediaScene> AddConfiguration(MediaKind kind) override
    {
        return Bind(Configurations.Add(GetObject(), MakeItem(GetFactory(), kind)), &GetObject());
    }
    void RemoveConfiguration(const IRichMediaScene* configuration) override { Remove(Configurations, configuration); }

    ISmartPtr<I3DView> GetNextView(const I3DView* previous) const override { return GetNext(ArtworkViews, previous); }
    ISmartPtr<I3DView> AddView() override { return ArtworkViews.Add(GetObject(), *GetFactory().MakeDictionary()); }
    void RemoveView(const I3DView* view) override { Remove(ArtworkViews, view); }

private:
    // Made anew for each call, so it follows "Assets" when AddAsset creates the entry or
    // RemoveAsset drops it.
    CNameTree GetAssets() const { return CNameTree(GetObject().GetDictionary("Assets")); }
};

} // namespace

ISmartPtr<IRichMediaContent> GetRichMediaContentOf(IDictionary* content)
{
    return GetWrapper<IRichMediaContent, CRichMediaContent>(content);
}

ISmartPtr<IRichMediaScene> GetRichMediaSceneOf(IDictionary* configuration, IDictionary* content)
{
    return Bind(GetWrapper<IRichMediaScene, CRichMediaScene>(configuration), content);
}

} // namespace QV::PDF
