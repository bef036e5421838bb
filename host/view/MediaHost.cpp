/*
 * Turns clicks on sounds, films and buttons into orders for a single player. GetOrder reads the
 * place, the file and the operation from the annotation or its actions, and Click either starts
 * that place anew or steers the player that is there. Start copies the data into memory, opens it
 * and puts the picture on the page through Place. player_ and playing_ are set and dropped
 * together, so a place equal to playing_ means that there is a player. When it stops, OnStatus
 * clears both.
 */
#include "MediaHost.h"

#include "pdf/annots/icons/Icons.h"
#include "pdf/annots/media/Media.h"
#include "pdf/annots/media/Renditions.h"
#include "pdf/annots/media/RichMedia.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/navigation/actions/ActionKinds.h"
#include "platform/AppFactory.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;
using Media::PlayerState;

namespace {

/// Choices may contain themselves in damaged files.
constexpr int DeepestChoice = 8;

// Follows a rendition down to its file. A section of a clip leads to the clip that it was cut
// from, until one with data is reached; a choice is searched in its own order, and the first file
// found wins.
ISmartPtr<PDF::IFileRef> FindFile(const ISmartPtr<PDF::IMediaRendition>& rendition, int depth = 0)
{
    if (auto* single = QueryInterface<PDF::ISingleRendition>(rendition.Get())) {
        ISmartPtr<PDF::IMediaClip> clip = single->GetMediaClip();
        while (auto* section = QueryInterface<PDF::IMediaSection>(clip.Get())) clip = section->GetTarget();
        const auto* data = QueryInterface<PDF::IMediaData>(clip.Get());
        return data ? data->GetFileSpec() : nullptr;
    }
    const auto* choice = QueryInterface<PDF::IRenditionChoice>(rendition.Get());
    // The first rendition has depth 0, so choices at depths 0 to 7 are opened and one at depth 8
    // is not. A single rendition at depth 8 is still read above.
    if (!choice || depth == DeepestChoice) return nullptr;
    for (auto next = choice->GetNextRendition(nullptr); next; next = choice->GetNextRendition(next.Get()))
        if (const auto file = FindFile(next, depth + 1)) return file;
    return nullptr;
}

// Each kind of annotation keeps its file elsewhere. Rich media takes the asset of the first
// instance in its configuration, and a missing link on the way gives null. A sound ends up with
// null, too, as ReadData gets its data from the annotation itself.
ISmartPtr<PDF::IFileRef> FindFile(PDF::IAnnot& annotation)
{
    if (const auto* movie = QueryInterface<PDF::IMovie>(&annotation)) return movie->GetFile();
    if (const auto* screen = QueryInterface<PDF::IScreen>(&annotation)) return FindFile(screen->GetRendition());
    const auto* media = QueryInterface<PDF::IRichMedia>(&annotation);
    const auto scene = media ? media->GetConfiguration() : nullptr;
    const auto file = scene ? scene->GetNextInstance(nullptr) : nullptr;
    return file ? file->GetAsset() : nullptr;
}

/// Empty when the document only says where the film lies.
StreamPtr ReadData(PDF::IAnnot& place, const PDF::IFileRef* file)
{
    const StreamPtr data = EntryPoint()->GetFactory().CreateMemoryStream();
    if (const auto* sound = QueryInterface<PDF::ISound>(&place))
        sound->ExportWave(data);
    else if (file)
        file->WriteData(data);
    // Writing has left the position at the end, and the player has to read from the beginning.
    data->Rewind();
    return data;
}

/// What a click is to do, and with whom.
struct SOrder {
    ISmartPtr<PDF::IAnnot> place;
    ISmartPtr<PDF::IFileRef> file;
    /// Nothing for a click on the place itself, which plays or pauses.
    std::optional<PDF::RenditionOperation> operation;
};

// Brings both kinds of action to the same form, with the operations of movies put into those of
// renditions. An empty order means that the action plays nothing or names no place.
SOrder ReadAction(PDF::IPDFAction& action)
{
    using PDF::RenditionOperation;
    if (auto* rendition = QueryInterface<PDF::IActionRendition>(&action))
        return {rendition->GetAnnotation(), FindFile(rendition->GetRendition(false, false)), rendition->GetOperation()};
    const auto* movie = QueryInterface<PDF::IActionPlayMovie>(&action);
    const auto place = movie ? movie->GetAnnotation() : nullptr;
    if (!place) return {};
    switch (movie->GetOperation()) {
    // These three concern a player that exists already, so no file is looked up for them.
    case PDF::MovieOperation::Stop: return {place, nullptr, RenditionOperation::Stop};
    case PDF::MovieOperation::Pause: return {place, nullptr, RenditionOperation::Pause};
    case PDF::MovieOperation::Resume: return {place, nullptr, RenditionOperation::Resume};
    default: return {place, FindFile(*place), RenditionOperation::Play};
    }
}

/// Without a place for what has nothing to do with playing.
SOrder GetOrder(PDF::IAnnot& annotation)
{
    if (annotation.GetType() & CMediaHost::GetAnnotTypes())
        return {ISmartPtr<PDF::IAnnot>(&annotation), FindFile(annotation), std::nullopt};
    const ISmartPtr<PDF::IPDFActions> actions = annotation.GetActions(PDF::ActionTrigger::MouseUp);
    // The first action with a place is the one that counts; those after it aren't read.
    for (std::uint32_t index = 0; index < actions->GetCount(); ++index)
        if (const SOrder order = ReadAction(*actions->GetAction(index)); order.place) return order;
    return {};
}

} // namespace

CMediaHost::~CMediaHost()
{
    Forget();
}

std::uint32_t CMediaHost::GetAnnotTypes()
{
    using namespace PDF::AnnotationType;
    return Sound | Movie | Screen | RichMedia;
}

void CMediaHost::Forget()
{
    // The old player must not report to this object any more: it may live on elsewhere, and its
    // stop would clear the player that came after it. The destructor depends on this, too.
    if (player_) player_->SetStatusSink(nullptr);
    player_ = nullptr;
    playing_ = nullptr;
}

// Nothing is returned when the click has no bearing on playing, so the caller can try something
// else. An empty text means that it was dealt with, and any other text says why it can't be
// played.
std::optional<std::string> CMediaHost::Click(Viewer::IViewer& viewer, PDF::IAnnot& annotation)
{
    using enum PDF::RenditionOperation;
    const SOrder order = GetOrder(annotation);
    if (!order.place) return std::nullopt;
    // Set before anything else, because Start, Place and OnStatus all work with this viewer.
    viewer_ = &viewer;
    const bool begins_anew = order.operation == Play;
    if (playing_ != order.place || begins_anew) {
        // Another place is only started by a click on itself or by an order to play. Stop, Pause
        // or Resume for something that isn't playing does nothing and is no error.
        const bool plays = !order.operation || begins_anew || order.operation == PlayOrResume;
        return plays ? Start(*order.place, order.file.Get()) : std::string();
    }
    // It forgets the player when that stops.
    const ISmartPtr<Media::IPlayerEx> player = player_;
    // A click on the place itself alternates: while it plays, it pauses, and on the next click the
    // state isn't Playing, so it goes on. Resume changes nothing while the player is running.
    const bool is_running = player->GetState() == PlayerState::Playing;
    if (order.operation == Stop)
        player->Stop();
    else if (order.operation == Pause || (!order.operation && is_running))
        player->Pause();
    else if (!is_running)
        player->Play(0);
    return std::string();
}

std::string CMediaHost::Start(PDF::IAnnot& place, const PDF::IFileRef* file)
{
    const StreamPtr data = ReadData(place, file);
    if (data->GetSize() == 0) return "It lies outside of the document";
    Media::IMedia& service = *EntryPoint()->GetFactory().GetMediaService();
    const ISmartPtr<Media::IClipStream> clip = service.CreateClipStream();
    try {
        clip->Open(data);
    } catch (const CException& error) {
        return error.GetCode() == Error::NotImplemented ? "GStreamer isn't installed" : "GStreamer can't play it";
    }
    // Only now, when the new clip is open. If it couldn't be opened, what was playing before goes
    // on undisturbed.
    Forget();
    player_ = service.CreatePlayer();
    playing_ = ISmartPtr<PDF::IAnnot>(&place);
    const bool is_open = player_->Open(clip, true);
    if (is_open) Place(place);
    if (is_open && player_->Play(0)) {
        // The sink comes last, so that no status from opening or starting can reach Forget while
        // this method still uses player_.
        player_->SetStatusSink(this);
        return {};
    }
    // Place may have given the player to the viewer already, so a start that failed has to take it
    // back.
    viewer_->ActivateMedia(nullptr, -1, nullptr);
    Forget();
    return "GStreamer can't play it";
}

// Looks for the annotation on the visible pages only. If it is on none of them, the viewer gets no
// picture to show, but Start still plays the clip.
void CMediaHost::Place(PDF::IAnnot& annotation) const
{
    const Viewer::IViewerCanvas& canvas = viewer_->GetCanvas();
    for (std::uint32_t index = 0; index < canvas.GetVisiblePageCount(); ++index) {
        const std::int32_t number = canvas.GetVisiblePage(index);
        const ISmartPtr<PDF::IPageEx> page = document_->GetPages()->GetPage(std::uint32_t(number));
        if (page->GetAnnots()->IndexOf(annotation) < 0) continue;
        constexpr double points = 72;
        qv_rect rect = annotation.GetRect().value_or(qv_rect());
        // The annotation's rectangle is in the coordinates of the page, while the viewer gets it
        // as the page is displayed.
        rect.Transform(page->GetDisplayMatrix(1, 0, 0, 0, points));
        return viewer_->ActivateMedia(player_.Get(), number, &rect);
    }
}

bool CMediaHost::OnStatus(PlayerState state, std::uint32_t)
{
    // The page shows again what stands there.
    if (state == PlayerState::Stopped) {
        Forget();
        viewer_->ActivateMedia(nullptr, -1, nullptr);
    }
    return true;
}

} // namespace Host
