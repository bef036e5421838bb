// What each type of action says, as hosts read and change it: ask an `IPDFAction` for its interface with
// `QueryInterface`. Nothing here carries an action out.
//
// What is missing, or of another kind, reads as nothing, false or null. Setters write only what differs from that,
// unless they say otherwise. Codes: 0x4007 for empty texts that an action can't have, and for objects of other kinds;
// 0x4008 for objects of another document.
#pragma once

#include "pdf/navigation/actions/Actions.h"
#include "pdf/navigation/actions/FormDataFlags.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class I3DView;
class IAnnot;
class IArticlePage;
class IDest;
class IEmbRelationship;
class IFieldsList;
class IFileRef;
class IDocPart;
class ILayer;
class IMediaRendition;
class IPageTransition;
class ISoundStream;

/// To a place that has a name, or to one of its own.
class IActionGoTo : public IPDFAction {
public:
    virtual std::optional<std::u16string> GetDestName() const = 0;
    /// Always writes. Code 0x4007 for a name that this document doesn't have; those of other documents aren't asked.
    virtual void SetDestName(std::u16string_view name) = 0;
    virtual ISmartPtr<IDest> GetDest() const = 0;
    /// Leads to no page yet, or to the first one of the other document.
    virtual ISmartPtr<IDest> CreateDest() = 0;
};

/// To a place in another file.
class IActionGoToRemote : public IActionGoTo {
public:
    virtual ISmartPtr<IFileRef> GetFile() const = 0;
    virtual void SetFile(const IFileRef& file) = 0;
    virtual bool GetNewWindow() const = 0;
    virtual void SetNewWindow(bool on) = 0;
};

/// To a place in a file that is attached here, or in the one that this one is attached to.
class IActionGoToEmbedded : public IActionGoToRemote {
public:
    virtual ISmartPtr<IEmbRelationship> GetTarget(bool create) = 0;
};

/// To a part of an article that goes on over several pages.
class IActionGoToThread : public IPDFAction {
public:
    virtual ISmartPtr<IFileRef> GetFile() const = 0;
    virtual void SetFile(const IFileRef& file) = 0;
    /// Null for one that isn't there.
    virtual ISmartPtr<IArticlePage> GetBead() const = 0;
    /// Always writes. Code 0x4007 for a bead without a thread.
    virtual void SetBead(const IRefObject& bead) = 0;
};

class IActionGoToURI : public IPDFAction {
public:
    virtual std::optional<std::u16string> GetURI() const = 0;
    /// In an address with a scheme, characters that no address may hold are written as "%20" and the like.
    virtual void SetURI(std::u16string_view address) = 0;
    /// Whether the place of the click is added to the address.
    virtual bool GetIsMap() const = 0;
    virtual void SetIsMap(bool on) = 0;
};

enum class ViewKind : std::uint32_t { None = 0, First = 1, Next = 2, Previous = 3, Last = 4 };

class IActionGoTo3DView : public IPDFAction {
public:
    virtual ISmartPtr<IAnnot> GetTargetAnnot() const = 0;
    /// Always writes, as do the other setters here. Code 0x4007 for an annotation of another document.
    virtual void SetTargetAnnot(const IAnnot& annotation) = 0;
    /// Null for the views that `GetViewKind` tells. See `pdf/annots/media/Artwork3D.h`.
    virtual ISmartPtr<I3DView> GetView() const = 0;
    virtual void SetView(const IRefObject& view) = 0;
    /// None for the default view, too.
    virtual ViewKind GetViewKind() const = 0;
    /// Unknown kinds stand for the default view. Code 0x4007 for none.
    virtual void SetViewKind(ViewKind kind) = 0;
};

/// Opens or prints a file with the program for it.
class IActionLaunch : public IPDFAction {
public:
    virtual ISmartPtr<IFileRef> GetFile() const = 0;
    virtual void SetFile(const IFileRef& file) = 0;
    virtual bool GetNewWindow() const = 0;
    virtual void SetNewWindow(bool on) = 0;

    // What Windows is told instead.

    /// Code 0x4005 when there are parameters without a file.
    virtual std::optional<std::u16string> GetWinFile() const = 0;
    virtual void SetWinFile(std::u16string_view name) = 0;
    virtual std::optional<std::u16string> GetWinDirectory() const = 0;
    virtual void SetWinDirectory(std::u16string_view name) = 0;
    virtual std::optional<std::u16string> GetWinParams() const = 0;
    virtual void SetWinParams(std::u16string_view text) = 0;
    virtual bool GetWinPrint() const = 0;
    virtual void SetWinPrint(bool on) = 0;
};

class IActionPlaySound : public IPDFAction {
public:
    /// See `pdf/annots/media/Sounds.h`.
    virtual ISmartPtr<ISoundStream> GetSound() const = 0;
    /// From -1 to 1; others are clamped.
    virtual double GetVolume() const = 0;
    virtual void SetVolume(double volume) = 0;
    /// Whether everything else waits for the end.
    virtual bool GetSynchronous() const = 0;
    virtual void SetSynchronous(bool on) = 0;
    virtual bool GetRepeat() const = 0;
    virtual void SetRepeat(bool on) = 0;
    /// Whether other sounds go on.
    virtual bool GetMix() const = 0;
    virtual void SetMix(bool on) = 0;
};

enum class MovieOperation : std::uint32_t { Play = 0, Stop = 1, Pause = 2, Resume = 3 };

class IActionPlayMovie : public IPDFAction {
public:
    /// Null when it is no movie.
    virtual ISmartPtr<IAnnot> GetAnnotation() const = 0;
    virtual void SetAnnotation(const IAnnot& annotation) = 0;
    virtual std::optional<std::u16string> GetTitle() const = 0;
    /// An empty text removes it.
    virtual void SetTitle(std::u16string_view title) = 0;
    virtual MovieOperation GetOperation() const = 0;
    /// Others than the four play.
    virtual void SetOperation(MovieOperation operation) = 0;
};

/// Hides or shows fields and annotations. Code 0x4007 for an index that isn't there.
class IActionHide : public IPDFAction {
public:
    /// True unless the file says otherwise.
    virtual bool GetHide() const = 0;
    virtual void SetHide(bool hide) = 0;
    virtual std::uint32_t GetTargetCount() const = 0;
    /// The full name of a field; nothing for an annotation.
    virtual std::optional<std::u16string> GetTargetNameAt(std::uint32_t index) const = 0;
    /// Null for a name.
    virtual ISmartPtr<IAnnot> GetTargetAnnotAt(std::uint32_t index) const = 0;
    /// Empty ones and those that are there already are added, too.
    virtual void AddTargetName(std::u16string_view name) = 0;
    virtual void AddTargetAnnot(const IAnnot& annotation) = 0;
    virtual void RemoveTarget(std::uint32_t index) = 0;
};

/// A command of the viewer, such as "NextPage".
class IActionNamed : public IPDFAction {
public:
    virtual std::optional<std::u16string> GetActionName() const = 0;
    virtual void SetActionName(std::u16string_view name) = 0;
};

class IActionJScript : public IPDFAction {
public:
    /// Code 0x4005 without one.
    virtual std::u16string GetScript() const = 0;
    /// Always writes.
    virtual void SetScript(std::u16string_view script) = 0;
};

class IActionTransition : public IPDFAction {
public:
    /// A new object each time.
    virtual ISmartPtr<IPageTransition> GetTransition() = 0;
};

class IActionRichMedia : public IPDFAction {};

class IActionGoToDocPart : public IPDFAction {
public:
    /// Null when it leads nowhere.
    virtual ISmartPtr<IDocPart> GetDocPart() const = 0;
    /// Always writes.
    virtual void SetDocPart(const IRefObject& part) = 0;
};

/// How the data of a form are written.
enum class FormDataFormat : std::uint32_t { FDF = 1, PDF = 2, XFDF = 3, HTML = 4 };

class IActionSubmitForm : public IPDFAction {
public:
    virtual ISmartPtr<IFileRef> GetFile() const = 0;
    virtual void SetFile(const IFileRef& file) = 0;
    virtual FormDataFormat GetFormat() const = 0;
    /// Always writes, as does `SetOptions`.
    virtual void SetFormat(FormDataFormat format) = 0;
    /// See `FormDataFlag`.
    virtual std::uint32_t GetOptions() const = 0;
    virtual void SetOptions(std::uint32_t options) = 0;
    virtual ISmartPtr<IFieldsList> GetFields() = 0;
};

class IActionResetForm : public IPDFAction {
public:
    virtual ISmartPtr<IFieldsList> GetFields() = 0;
    /// Whether the list names the fields that keep their values.
    virtual bool GetExclude() const = 0;
    virtual void SetExclude(bool exclude) = 0;
};

class IActionImportForm : public IPDFAction {
public:
    virtual ISmartPtr<IFileRef> GetFile() const = 0;
    virtual void SetFile(const IFileRef& file) = 0;
};

enum class LayerStateValue : std::int32_t { Unknown = -1, Off = 0, On = 1, Toggle = 2 };

/// Switches layers, which stand behind the state that they get.
class IActionLayerState : public IPDFAction {
public:
    /// Whether only one layer of a group of radio buttons is on afterwards. True unless the file says otherwise.
    virtual bool GetPreserveRB() const = 0;
    virtual void SetPreserveRB(bool on) = 0;
    virtual std::uint32_t GetLayerCount() const = 0;
    /// Code 0x4007 for an index that isn't there.
    virtual ISmartPtr<ILayer> GetLayer(std::uint32_t index) const = 0;
    /// Code 0x4007 for a layer that isn't there.
    virtual LayerStateValue GetLayerState(const ILayer& layer) const = 0;
    /// One that is there already keeps its state.
    virtual void AddLayer(const ILayer& layer, LayerStateValue state) = 0;
    /// Among layers and states together. Code 0x4003 for a position that isn't there.
    virtual void RemoveStateEntry(std::uint32_t position) = 0;
};

enum class RenditionOperation : std::uint32_t {
    /// From where it was paused.
    PlayOrResume = 0,
    Stop = 1,
    Pause = 2,
    Resume = 3,
    /// In place of what plays there already.
    Play = 0x20,
    Unknown = 0x21
};

class IActionRendition : public IPDFAction {
public:
    virtual RenditionOperation GetOperation() const = 0;
    /// Code 0x4007 for `Unknown`.
    virtual void SetOperation(RenditionOperation operation) = 0;
    /// May stand beside the operation, or in its place.
    virtual std::optional<std::u16string> GetScript() const = 0;
    /// Always writes.
    virtual void SetScript(std::u16string_view script) = 0;
    /// Null when there is none, unless `create` is set. A new one is a choice of several with `selector`. See
    /// `pdf/annots/media/Renditions.h`.
    virtual ISmartPtr<IMediaRendition> GetRendition(bool create, bool selector) = 0;
    /// Where it is shown; null when that is no screen.
    virtual ISmartPtr<IAnnot> GetAnnotation() const = 0;
};

} // namespace QV::PDF
