// What PDF objects and everything built on them ask of their document.
#pragma once

#include "base/Guards.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/core/objects/Undo.h"
#include "platform/CritSection.h"

#include <functional>
#include <map>
#include <memory>
#include <typeindex>

namespace QV {
class CCMap;
class CUMap;
class IBaseDocEvents;
class IFontFile;
class IRGBHelper;
} // namespace QV
namespace QV::Encoders {
class CColorProfile;
}
namespace QV::Filters {
class IFilterParams;
}

namespace QV::PDF {

class CDocProps;
class CDocSecurity;
class CQuietEdits;
class ICSTransformer;
class IFontEx;
class ILayer;
enum class ColorSpaceFamily : std::uint32_t;
struct SFontOptions;
struct SFontRequest;

/// Any edit may raise an event, and hosts answer with anything. Whoever goes on with the objects after a call that has
/// failed, or that runs code of the host, holds what `Keep` gives.
class IDOMService : public std::enable_shared_from_this<IDOMService> {
public:
    /// The document's objects live at least as long. Null for those that somebody else holds.
    std::shared_ptr<IDOMService> Keep() { return weak_from_this().lock(); }
    virtual IRelay& GetRelay() = 0;
    virtual CObjectStorage& GetObjectStorage() = 0;
    /// The file that the document was loaded from or last saved to, whether it can be updated or not. Null for a new
    /// one, and when the document doesn't keep what it was saved to.
    virtual StreamPtr GetSourceStream() = 0;
    /// Rises with each save. What was found out about the file holds until then.
    virtual std::uint32_t GetSaveNumber() = 0;
    /// Whether a host or a viewer listens to the document.
    virtual bool HasAudience() = 0;
    /// Lets those who listen hear of something, by one call of `raise`. They may load the document anew, reset or close
    /// it meanwhile: what was going on then ends with 0x4008. The objects live until that error has been dealt with.
    virtual void Announce(const std::function<void(IBaseDocEvents& events)>& raise) = 0;

    /// Marks the document as changed; the first time its listeners hear of it.
    virtual void SetModified() = 0;
    /// The open recorder or null. With `mark_modified` the document counts as changed first.
    virtual IUndoPDFTransaction* GetUndoRecorder(bool mark_modified) = 0;

    /// All filters undone, within the application's limit for one stream or the budget given. With `copy` a stream of
    /// its own even when there is no filter.
    virtual StreamPtr DecodeStream(IStreamObject& stream, bool copy, COutputBudget* budget = nullptr) = 0;
    /// The bytes as stored, deciphered.
    virtual StreamPtr GetStreamData(IStreamObject& stream) = 0;
    /// What belongs to the document as a whole: catalog, pages, information, collections.
    virtual CDocProps& GetDocProps() = 0;
    virtual CDocSecurity& GetSecurity() = 0;

    /// Replaces the data of a stream and keeps its filters, two at most (code 0x4006). `params` are for the encoders,
    /// in place of the stream's own. A failure changes nothing.
    void EncodeStream(IStreamObject& stream, const StreamPtr& plain, const Filters::IFilterParams* params = nullptr);
    /// For hosts that let several threads work with one document: the library itself never takes it.
    OS::ICriticalSection& GetCritSection() { return *section_; }

    // What the folders below do for a document. Each operation is defined there.

    /// The object itself when it is at home here, else its copy.
    IObject* Import(IObject* object);
    /// Made once for each colour space, and once for each family that needs no object. Null when there is none such.
    ISmartPtr<ICSTransformer> GetColorSpace(ColorSpaceFamily family, IObject* object);
    ISmartPtr<IRGBHelper> GetColorTransformer(bool to_cmyk);
    /// 1 RGB with four channels, 2 RGB, 3 CMYK; null for other kinds.
    ISmartPtr<Encoders::CColorProfile> GetIccProfile(std::uint32_t kind);
    /// What was erased from pages and is drawn nowhere any more: it stays for undo, but must not leave the document.
    std::vector<IStreamObject*> ListErasedObjects();
    void ClearErasedObjects();
    /// Whether content that belongs to this layer, or set of layers, is shown. True without one.
    bool IsLayerVisible(IDictionary* layer);
    /// What an "OC" entry names; null for null, and for what is no layer of this document.
    ISmartPtr<ILayer> GetOptionalContent(IDictionary* layer);
    /// The ready-made appearance of an icon or stamp; null when there is none.
    IStreamObject* GetAppearanceTemplate(std::int32_t icon);
    ISmartPtr<CCMap> GetCMap(IObject* object);
    ISmartPtr<CUMap> GetUnicodeMap(IObject* object);
    /// A font to write new text with, the same for the same request; null when there is none such. See `FontRequest.h`.
    ISmartPtr<IFontEx> CreateFont(const SFontRequest& request);
    /// Null for CFF programs that are not part of an OpenType font.
    ISmartPtr<IFontEx> CreateFontFromProgram(const ISmartPtr<IFontFile>& program, const SFontOptions& options);

    /// Where a folder keeps what it has made for this document: one `T`, on `CBaseMemObject`, made at the first call.
    /// It goes before the objects do, and when another revision is chosen.
    template<class T>
    T& GetCache()
    {
        std::unique_ptr<CBaseMemObject>& cache = caches_[std::type_index(typeid(T))];
        if (!cache) cache = std::make_unique<T>();
        return static_cast<T&>(*cache);
    }

    /// Quiet edits keep the document as it counts, modified or not. See `CQuietEdits`.
    bool IsEditingQuietly() const { return quiet_depth_ != 0; }
    void NoteQuietEdit(CContainer& changed);
    /// What was changed quietly is saved like any other change from now on.
    void CommitQuietEdits();
    bool HasQuietEdits() const { return !quietly_changed_.empty(); }

protected:
    ~IDOMService() = default;
    void ClearCaches() { std::exchange(caches_, {}).clear(); }

private:
    friend class CQuietEdits;

    struct CDestroySection {
        void operator()(OS::ICriticalSection* section) const { section->Destroy(); }
    };

    std::unique_ptr<OS::ICriticalSection, CDestroySection> section_{OS::CreateCritSection()};
    std::uint32_t quiet_depth_ = 0;
    std::vector<CContainer*> quietly_changed_;
    std::map<std::type_index, std::unique_ptr<CBaseMemObject>> caches_;
};

/// While one lives, edits are made but not announced, recorded or marked: for what the program completes on its own
/// while it only shows a document. The first real edit of one of the objects touched makes all of them count.
class CQuietEdits {
public:
    explicit CQuietEdits(IDOMService& service) : service_(service) { ++service_.quiet_depth_; }
    ~CQuietEdits() { --service_.quiet_depth_; }
    CQuietEdits(const CQuietEdits&) = delete;
    CQuietEdits& operator=(const CQuietEdits&) = delete;

private:
    IDOMService& service_;
};

} // namespace QV::PDF
