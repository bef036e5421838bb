#include "MediaHost.h"

#include "pdf/annots/icons/Icons.h"
#include "pdf/annots/media/Media.h"
#include "pdf/annots/media/Renditions.h"
#include "pdf/annots/media/RichMedia.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/document/FileRef.h"
#include "platform/AppFactory.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;
using Media::PlayerState;

namespace {

/// Choices may contain themselves in damaged files.
constexpr int DeepestChoice = 8;

ISmartPtr<PDF::IFileRef> FindFile(const ISmartPtr<PDF::IMediaRendition>& rendition, int depth = 0)
{
    if (auto* single = QueryInterface<PDF::ISingleRendition>(rendition.Get())) {
        ISmartPtr<PDF::IMediaClip> clip = single->GetMediaClip();
        while (auto* section = QueryInterface<PDF::IMediaSection>(clip.Get())) clip = section->GetTarget();
        const auto* data = QueryInterface<PDF::IMediaData>(clip.Get());
        return data ? data->GetFileSpec() : nullptr;
    }
    const auto* choice = QueryInterface<PDF::IRenditionChoice>(rendition.Get());
    if (!choice || depth == DeepestChoice) return nullptr;
    for (auto next = choice->GetNextRendition(nullptr); next; next = choice->GetNextRendition(next.Get()))
        if (const auto file = FindFile(next, depth + 1)) return file;
    return nullptr;
}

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
StreamPtr ReadData(PDF::IAnnot& annotation)
{
    const StreamPtr data = EntryPoint()->GetFactory().CreateMemoryStream();
    if (const auto* sound = QueryInterface<PDF::ISound>(&annotation))
        sound->ExportWave(data);
    else if (const auto file = FindFile(annotation))
        file->WriteData(data);
    data->Rewind();
    return data;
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
    if (player_) player_->SetStatusSink(nullptr);
    player_ = nullptr;
    playing_ = nullptr;
}

std::string CMediaHost::Click(Viewer::IViewer& viewer, PDF::IAnnot& annotation)
{
    if (playing_.Get() == &annotation) {
        player_->GetState() == PlayerState::Playing ? player_->Pause() : player_->Play(0);
        return {};
    }
    const StreamPtr data = ReadData(annotation);
    if (data->GetSize() == 0) return "It lies outside of the document";
    Media::IMedia& service = *EntryPoint()->GetFactory().GetMediaService();
    const ISmartPtr<Media::IClipStream> clip = service.CreateClipStream();
    try {
        clip->Open(data);
    } catch (const CException& error) {
        return error.GetCode() == Error::NotImplemented ? "GStreamer isn't installed" : "GStreamer can't play it";
    }
    Forget();
    viewer_ = &viewer;
    player_ = service.CreatePlayer();
    playing_ = ISmartPtr<PDF::IAnnot>(&annotation);
    const bool plays = player_->Open(clip, true);
    if (plays) Place(annotation);
    if (plays && player_->Play(0)) {
        player_->SetStatusSink(this);
        return {};
    }
    viewer.ActivateMedia(nullptr, -1, nullptr);
    Forget();
    return "GStreamer can't play it";
}

void CMediaHost::Place(PDF::IAnnot& annotation) const
{
    const Viewer::IViewerCanvas& canvas = viewer_->GetCanvas();
    for (std::uint32_t index = 0; index < canvas.GetVisiblePageCount(); ++index) {
        const std::int32_t number = canvas.GetVisiblePage(index);
        const ISmartPtr<PDF::IPageEx> page = document_->GetPages()->GetPage(std::uint32_t(number));
        if (page->GetAnnots()->IndexOf(annotation) < 0) continue;
        constexpr double points = 72;
        qv_rect rect = annotation.GetRect().value_or(qv_rect());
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
