/*
 * Lets one player at a time play for the canvas and keeps its video over a rectangle of a page.
 * Each change is announced with a pair of events, and their handlers may activate another player.
 * So the state is settled before an event goes out and `player_` is compared again after those
 * that begin a player.
 */
#include "viewer/canvas/MediaPlace.h"

#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

void CMediaPlace::Activate(Media::IPlayerEx* player, std::int32_t page, const qv_rect* rect)
{
    if (player_ == player) return;
    // Holds the player while the events of `Stop` run.
    const ISmartPtr<Media::IPlayerEx> next(player);
    Stop();
    // The host may have answered with another one.
    if (!next || player_) return;
    if (!next->GetSession()) ThrowError(Error::InvalidUse);
    player_ = next;
    page_ = rect ? page : -1;
    rect_ = rect ? *rect : qv_rect();

    MediaEvent begins(EventCode::Media, *next, true);
    canvas_.SendEvent(begins);
    if (player_ != next) return;
    // A cancelled start is dropped without the events that end one.
    if (begins.IsCancelled()) return Forget();
    UpdatePosition();
    MediaEvent has_begun(EventCode::MediaActivated, *next, true);
    canvas_.SendEvent(has_begun);
    if (player_ != next) return;
    const ISmartPtr<OS::IMediaSession> session = next->GetSession();
    if (!session || !session->HasVideo()) rect_ = {};
}

void CMediaPlace::Stop()
{
    if (!player_) return;
    const ISmartPtr<Media::IPlayerEx> player = player_;
    // Comes before the events, so a nested `Activate` finds nothing left to stop.
    Forget();
    MediaEvent ends(EventCode::Media, *player, false);
    canvas_.SendEvent(ends);
    MediaEvent has_ended(EventCode::MediaActivated, *player, false);
    canvas_.SendEvent(has_ended);
}

void CMediaPlace::Forget()
{
    player_ = nullptr;
    page_ = -1;
    rect_ = {};
}

void CMediaPlace::UpdatePosition()
{
    if (!player_ || rect_.IsEmpty() || !canvas_.HasPage(page_)) return;
    const ISmartPtr<OS::IMediaSession> session = player_->GetSession();
    if (!session) return;
    // Transforms a copy, since `rect_` must stay in units of the page for the next move.
    qv_rect place = rect_;
    place.Transform(canvas_.GetPageViewMatrix(page_));
    qv_rect page;
    // Where other pages are shown, it goes out of sight until its own one is back.
    if (!canvas_.GetPageRect(page_, page)) place.x = -place.width - 1;
    session->SetVideoRect(place);
    session->RepaintVideo();
}

} // namespace QV::Viewer
