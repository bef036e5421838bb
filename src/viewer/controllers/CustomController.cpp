#include "viewer/controllers/CustomController.h"

#include "content/Objects.h"
#include "pdf/content/xoforms/ContentHolder.h"
#include "platform/documents/MappedPages.h"
#include "viewer/OptionsGuard.h"

namespace QV::Viewer {

CLinkItem::CLinkItem(const ISmartPtr<IHotSpot>& hot_spot)
    : hot_spot_(hot_spot),
      local_(QueryInterface<IHotSpotLocalLink>(hot_spot.Get())),
      external_(QueryInterface<IHotSpotExtLink>(hot_spot.Get()))
{}

std::uint32_t CLinkItem::GetPageIndex() const
{
    if (!local_) ThrowError(Error::InvalidUse);
    qv_point point;
    return std::uint32_t(local_->GetDestination(point));
}

qv_point CLinkItem::GetPoint() const
{
    if (!local_) ThrowError(Error::InvalidUse);
    qv_point point;
    local_->GetDestination(point);
    return point;
}

std::u16string CLinkItem::GetTarget() const
{
    if (local_) ThrowError(Error::InvalidUse);
    return external_ ? external_->GetTarget() : std::u16string();
}

bool CLinkItem::IsSameLink(IHotSpot& other) const
{
    if (other.GetHotSpotType() != hot_spot_->GetHotSpotType() || other.GetOwner() != hot_spot_->GetOwner())
        return false;
    if (other.GetOwner()) return true;
    const CLinkItem item{ISmartPtr<IHotSpot>(&other)};
    if (!local_) return item.GetTarget() == GetTarget();
    return item.IsLocal() && item.GetPageIndex() == GetPageIndex() && item.GetPoint() == GetPoint();
}

CCustomController::CCustomController(CCanvas& canvas, CViewerConfig& config, IBaseDocument& source,
                                     IDocumentProvider& viewable)
    : canvas_(canvas),
      config_(config),
      source_(&source),
      viewable_(&viewable)
{}

bool CCustomController::IsXPS() const
{
    return source_->GetKind() == KindXPSPackage || source_->GetKind() == KindXPSDocument;
}

std::uint32_t CCustomController::GetAnnotationMask() const
{
    return IsXPS() ? config_.GetConfigXPS().GetFlags() : config_.GetConfigPDF().GetAnnotMaskA();
}

qv_matrix CCustomController::GetPageMatrix(std::int32_t page) const
{
    return viewable_->GetPageMatrix(std::uint32_t(page), 1, 0, 0, 0, viewable_->GetUnitsPerInch());
}

bool CCustomController::DrawPage(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_point& origin)
{
    const qv_matrix matrix =
        viewable_->GetPageMatrix(std::uint32_t(page), canvas_.GetZoom(), std::int32_t(canvas_.GetRotation()), origin.x,
                                 origin.y, config_.GetResolution());
    return viewable_->DrawPageEx(std::uint32_t(page), target, matrix, config_.GetPDFInteractionFlags(),
                                 GetAnnotationMask());
}

void CCustomController::DrawPageImage(Graphics::IDrawingContextEx& context, std::int32_t page, const qv_matrix& matrix,
                                      bool /*draw_controls*/)
{
    OptionsGuard options(context);
    options.DrawInOneGo();
    viewable_->DrawPageEx(std::uint32_t(page), context, GetPageMatrix(page) * matrix, 0, GetAnnotationMask());
    if (IDynNotesController* notes = canvas_.GetActiveDynNotes()) notes->DrawPage(context, page, matrix);
}

void CCustomController::DrawOverlay(Graphics::IDrawingContextEx& target)
{
    if (IDynNotesController* notes = canvas_.GetActiveDynNotes()) notes->Draw(target, NoteLayer::All);
}

bool CCustomController::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    IDynNotesController* notes = canvas_.GetActiveDynNotes();
    if (notes && notes->OnMouse(x, y, message, NoteInput::All)) return true;
    if (is_tool_mode_) return false;
    switch (Pointer::GetKind(message)) {
    case Pointer::LeftPress: OnLinkPress(); break;
    case Pointer::LeftRelease:
        OnLinkHover(x, y);
        OnLinkRelease();
        break;
    case Pointer::Move: OnLinkHover(x, y); break;
    default: break;
    }
    return false;
}

bool CCustomController::OnKey(std::uint32_t key, std::uint32_t flags)
{
    IDynNotesController* notes = canvas_.GetActiveDynNotes();
    return notes && notes->OnKey(key, flags);
}

void CCustomController::SetFocused(bool focused)
{
    if (IDynNotesController* notes = canvas_.GetActiveDynNotes()) notes->SetFocused(focused);
    pressed_link_ = nullptr;
}

void CCustomController::SetTool(bool tool_mode, ITool* tool)
{
    if (IDynNotesController* notes = canvas_.GetNotesController()) notes->SetTool(tool_mode, tool);
    pressed_link_ = nullptr;
    is_tool_mode_ = tool_mode;
}

void CCustomController::DropObjects()
{
    link_ = nullptr;
    pressed_link_ = nullptr;
}

void CCustomController::OnHighlight(IRefObject* object, std::int32_t page, bool about_to_change)
{
    if (IDynNotesController* notes = canvas_.GetActiveDynNotes()) notes->OnHighlight(object, page, about_to_change);
}

ISmartPtr<CTextRegion> CCustomController::GetTextRegion(std::int32_t page, qv_matrix& matrix, std::uint32_t flags)
{
    matrix = {};
    return viewable_->GetTextRegion(std::uint32_t(page), flags);
}

ISmartPtr<Content::IRichContentEx> CCustomController::GetPageContent(std::int32_t page, qv_rect& box, qv_matrix& matrix,
                                                                     std::uint32_t options, bool& uses_matrix)
{
    qv_rect known_box;
    ISmartPtr<Content::IRichContentEx> content = viewable_->GetPageContent(std::uint32_t(page), known_box, options);
    uses_matrix = content && !known_box.IsEmpty();
    if (!content) return nullptr;
    box = uses_matrix ? known_box : QueryInterface<Content::IRichContent>(content.Get())->GetBox();
    matrix = GetPageMatrix(page);
    return content;
}

// Links

void CCustomController::Navigate(IRefObject& object)
{
    auto* place = QueryInterface<IHotSpotLocalLink>(&object);
    // What leaves the document is the host's business.
    if (!place || place->GetHotSpotType() != HotSpotType::Local) return;
    qv_point point;
    std::int32_t page = place->GetDestination(point);
    const ISmartPtr<IRefObject> document = place->GetSource();
    if (page >= 0 && document && !(document.Get() == source_.Get())) {
        auto* map = dynamic_cast<IPageMap*>(source_.Get());
        const auto* shown = dynamic_cast<const IBaseDocument*>(document.Get());
        const auto found = map && shown ? map->FindPage(*shown, std::uint32_t(page), 0) : std::nullopt;
        page = found ? std::int32_t(*found) : -1;
    }
    if (page >= 0) canvas_.GoToPagePoint(page, point);
}

ISmartPtr<IHotSpot> CCustomController::FindLink(std::int32_t x, std::int32_t y) const
{
    const std::int32_t page = canvas_.GetPageAtViewPoint(x, y);
    if (page < 0) return nullptr;
    const qv_point place = qv_point(x, y).Transformed(canvas_.GetPageViewMatrix(page).GetInverse());
    return viewable_->GetHotSpots(place, std::uint32_t(page), nullptr);
}

bool CCustomController::Tell(const LinkPtr& link, LinkAction action)
{
    LinkEvent event(*link, action, IsXPS() ? EventCode::XPSLink : EventCode::Link);
    return canvas_.SendEvent(event);
}

void CCustomController::OnLinkHover(std::int32_t x, std::int32_t y)
{
    const ISmartPtr<IHotSpot> found = FindLink(x, y);
    const bool is_same = found ? link_ && link_->IsSameLink(*found) : !link_;
    if (is_same) return;
    pressed_link_ = nullptr;
    if (const LinkPtr left = std::exchange(link_, nullptr)) Tell(left, LinkAction::Leave);
    // The host may have moved the pointer over another one meanwhile.
    if (!found || link_) return;
    const LinkPtr entered = link_ = MakeRef<CLinkItem>(found);
    Tell(entered, LinkAction::Enter);
}

void CCustomController::OnLinkPress()
{
    pressed_link_ = nullptr;
    const LinkPtr link = link_;
    if (link && !Tell(link, LinkAction::Press) && link_ == link) pressed_link_ = link;
}

void CCustomController::OnLinkRelease()
{
    const LinkPtr link = std::exchange(pressed_link_, nullptr);
    if (!link || Tell(link, LinkAction::Activate) || !link->IsLocal() || !config_.GetFollowLinks()) return;
    Navigate(link->GetHotSpot());
}

} // namespace QV::Viewer
