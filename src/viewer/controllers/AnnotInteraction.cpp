#include "viewer/controllers/AnnotInteraction.h"

#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/forms/Fields.h"
#include "pdf/navigation/actions/Actions.h"
#include "viewer/CreateControl.h"

#include <unordered_set>

namespace QV::Viewer {

using namespace PDF;
using Controls::IControl;

/// What a controller mode of the configuration allows; see `IViewerConfigPDF`.
constexpr std::uint32_t OnePopupMode = 1;
constexpr std::uint32_t WritingMode = 3;

CAnnotInteraction::CAnnotInteraction(CCanvas& canvas, CViewerConfig& config, IDocumentEx& document)
    : canvas_(canvas),
      config_(config),
      document_(document),
      life_(&document.GetDOMService().GetObjectStorage().GetLifeMark()),
      events_(canvas, document),
      finder_(canvas, config, document)
{}

std::uint32_t CAnnotInteraction::GetLiveTypes()
{
    using namespace AnnotationType;
    return AnnotationType::Text | FreeText | Line | Square | Circle | Polygon | PolyLine | Ink | Widget | Redact;
}

// Records

/// Fields stand for their first place.
CAnnotInteraction::AnnotPtr CAnnotInteraction::ToAnnot(IRefObject* object)
{
    if (auto* annotation = QueryInterface<IAnnot>(object)) return AnnotPtr(annotation);
    auto* field = QueryInterface<IFormField>(object);
    return field ? field->GetFirstWidget() : nullptr;
}

CAnnotInteraction::AnnotPtr CAnnotInteraction::ToAnnot(IDictionary& annotation)
{
    return QueryInterface<IAnnot>(CreateAnnot(annotation));
}

const CAnnotInteraction::Record* CAnnotInteraction::FindRecord(const IAnnot& annotation) const
{
    const auto* object = QueryInterface<const IDocObject>(&annotation);
    if (!object) return nullptr;
    const IDictionary* dictionary = &object->GetObject();
    const auto found = std::find_if(records_.begin(), records_.end(),
                                    [&](const Record& record) { return record.annotation.Get() == dictionary; });
    return found == records_.end() ? nullptr : &*found;
}

CAnnotInteraction::ControlPtr CAnnotInteraction::FindControl(const IAnnot& annotation) const
{
    const Record* record = FindRecord(annotation);
    return record ? record->control : nullptr;
}

bool CAnnotInteraction::CanFocus(const IAnnot& annotation) const
{
    return annotation.GetType() & config_.GetConfigPDF().GetAnnotMaskC();
}

void CAnnotInteraction::PrepareRecords(std::int32_t further_page)
{
    std::vector<std::int32_t> pages = canvas_.GetVisiblePages();
    const auto has = [](const std::vector<std::int32_t>& list, std::int32_t page) {
        return std::find(list.begin(), list.end(), page) != list.end();
    };
    if (further_page >= 0 && !has(pages, further_page)) pages.push_back(further_page);
    if (pages == pages_ || (further_page < 0 && canvas_.GetVisiblePages() == pages_)) return;
    const std::uint64_t session = session_;
    DropRecords([&](const Record& record) { return !has(pages, record.page); });
    if (session != session_) return;
    const std::vector<std::int32_t> before = std::exchange(pages_, pages);
    for (const std::int32_t page : pages) {
        if (!has(before, page)) AddRecords(page);
    }
    RedrawLayer();
}

void CAnnotInteraction::DropRecords(const std::function<bool(const Record&)>& is_dropped)
{
    const ControlPtr focused = GetFocusControl();
    std::vector<Record> dropped;
    std::vector<Record> kept;
    for (Record& record : records_) (is_dropped(record) ? dropped : kept).push_back(std::move(record));
    records_ = std::move(kept);
    if (!dropped.empty()) RedrawLayer();
    for (const Record& record : dropped) {
        if (!record.control) continue;
        if (record.control == focused) SetFocusControl(nullptr, -1);
        if (record.control == hot_control_) hot_control_ = nullptr;
        if (IsPopup(record.control) && record.control->IsVisible()) HidePopup(*record.control);
    }
}

void CAnnotInteraction::AddRecords(std::int32_t page)
{
    std::unordered_set<const IDictionary*> known;
    for (const Record& record : records_) known.insert(record.annotation.Get());
    const IViewerConfigPDF& config = config_.GetConfigPDF();
    const ISmartPtr<IPageEx> shown = document_.GetPages()->GetPage(std::uint32_t(page));
    const IArray* annotations = shown->GetDictionary().GetArray("Annots");
    std::vector<Record> fields;
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (!annotation || !known.insert(annotation).second) continue;
        const std::uint32_t type = CAnnotInfo(*annotation).GetType();
        Record record{CObjectHandle<IDictionary>(annotation), type, page};
        if (type & config.GetAnnotMaskC())
            record.control = CreateControlFor(*annotation, type);
        else if (!(type & config.GetAnnotMaskA() & GetLiveTypes()))
            continue;
        (type == AnnotationType::Widget ? fields : records_).push_back(record);
        if (type != AnnotationType::Redact || !(type & config.GetAnnotMaskC())) continue;
        record.control = Controls::CreateRedactionControl(ToAnnot(*annotation));
        if (!record.control) continue;
        record.control->SetVisible(true);
        records_.push_back(record);
    }
    records_.insert(records_.end(), fields.begin(), fields.end());
}

CAnnotInteraction::ControlPtr CAnnotInteraction::CreateControlFor(IDictionary& annotation, std::uint32_t type)
{
    const IViewerConfigPDF& config = config_.GetConfigPDF();
    if (type == AnnotationType::Widget) {
        const bool is_barcode = CAnnotInfo(annotation).HasPMD();
        return config.GetWidgetFlag() && !is_barcode ? Controls::CreateControl(ToAnnot(annotation)) : nullptr;
    }
    const AnnotPtr object = config.GetControllerMode() != 0 ? ToAnnot(annotation) : nullptr;
    auto* markup = QueryInterface<IMarkupAnnot>(object.Get());
    if (!markup) return nullptr;
    const ISmartPtr<PDF::IPopup> popup = markup->GetPopup();
    // Without a window of its own, a text is written where it stands; a note gets one.
    const bool can_write = config.GetControllerMode() == WritingMode && !(object->GetFlags() & AnnotFlag::ReadOnly);
    if (!popup && !can_write && type != AnnotationType::Text) return nullptr;
    const ControlPtr control = Controls::CreateControl(popup ? AnnotPtr(popup) : object);
    if (control && IsPopup(control)) PreparePopup(static_cast<Controls::IControlPopup&>(*control), *object);
    return control;
}

void CAnnotInteraction::PreparePopup(Controls::IControlPopup& control, const IAnnot& parent)
{
    const auto* markup = QueryInterface<const IMarkupAnnot>(&parent);
    const ISmartPtr<PDF::IPopup> popup = markup ? markup->GetPopup() : nullptr;
    const std::uint32_t flags = parent.GetFlags() | (popup ? popup->GetFlags() : 0);
    const bool can_write = config_.GetConfigPDF().GetControllerMode() == WritingMode;
    control.Attach(config_.GetLook(), can_write && !(flags & AnnotFlag::ReadOnly));
    if (!is_tool_mode_ && can_write && popup && popup->IsOpen()) control.SetVisible(true);
}

void CAnnotInteraction::PlaceControl(IControl& control, std::int32_t page) const
{
    const qv_size view = canvas_.GetViewSize();
    control.SetPlacement(finder_.GetViewMatrix(page), {0, 0, view}, config_.GetLook());
}

/// Controls are hit where they were placed last.
void CAnnotInteraction::PlaceControls()
{
    const std::uint64_t placed_before = std::exchange(placed_for_, canvas_.GetChangeNumber());
    if (placed_before == placed_for_) return;
    std::vector<std::pair<ControlPtr, std::int32_t>> controls;
    for (const Record& record : records_) {
        if (record.control) controls.emplace_back(record.control, record.page);
    }
    // A focused one tells the host when it gets its first place.
    const std::uint64_t session = session_;
    for (const auto& [control, page] : controls) {
        if (session != session_) return;
        if (canvas_.HasPage(page)) PlaceControl(*control, page);
    }
}

void CAnnotInteraction::Redraw()
{
    RedrawLayer();
    canvas_.RaiseEvent(EventCode::Overlay);
}

// Focus

CAnnotInteraction::ControlPtr CAnnotInteraction::GetFocusControl() const
{
    return ControlPtr(QueryInterface<IControl>(canvas_.GetHighlight()));
}

CAnnotInteraction::AnnotPtr CAnnotInteraction::GetFocusObject() const
{
    const ControlPtr control = GetFocusControl();
    const AnnotPtr annotation = ToAnnot(control ? control->GetSource().Get() : canvas_.GetHighlight());
    // The window of a note stands for the note.
    const auto popup = QueryInterface<PDF::IPopup>(annotation);
    return popup ? popup->GetParent() : annotation;
}

void CAnnotInteraction::SetFocusObject(const AnnotPtr& annotation, std::int32_t page)
{
    const AnnotPtr previous = GetFocusObject();
    if (previous == annotation) return;
    const std::uint64_t session = session_;
    if (previous) {
        SetFocusControl(nullptr, -1);
        events_.RaiseAnnotEvent(ActionTrigger::Blur, *previous);
        // The host may have gone on to something else.
        if (session != session_ || GetFocusControl()) return;
    }
    canvas_.SelectObject(nullptr, -1);
    if (session != session_ || !annotation || !CanFocus(*annotation)) return;
    if (const ControlPtr control = FindControl(*annotation))
        SetFocusControl(control, page);
    else
        canvas_.SetHighlight(annotation.Get(), page);
    RedrawLayer();
    if (session == session_) events_.RaiseAnnotEvent(ActionTrigger::Focus, *annotation);
}

void CAnnotInteraction::SetFocusControl(const ControlPtr& control, std::int32_t page)
{
    const ControlPtr previous = GetFocusControl();
    const std::uint64_t session = session_;
    if (previous != control) {
        if (previous) LeaveControl(*previous);
        if (session != session_) return;
        canvas_.SetHighlight(control.Get(), std::max(page, 0));
        RedrawLayer();
    }
    if (session != session_ || !control || control->HasFocus()) return;
    // Letters may be typed before anything is drawn.
    if (canvas_.HasPage(page)) PlaceControl(*control, page);
    if (IsPopup(control)) was_opened_by_press_ = true;
    if (IsFreeText(control)) control->SetVisible(true);
    SetControlFocus(*control, true);
}

/// Fields write their value when they lose the focus, notes if they may be written at all.
void CAnnotInteraction::SetControlFocus(IControl& control, bool focused)
{
    const ControlPtr hold(&control);
    if (control.HasFocus() == focused) return;
    control.SetFocus(focused, &canvas_.GetEventSink());
    const bool is_popup = IsPopup(hold);
    if (!focused && (!is_popup || config_.GetConfigPDF().GetControllerMode() == WritingMode)) control.Commit(false);
    if (is_popup) SuspendTool(true);
}

void CAnnotInteraction::LeaveControl(IControl& control)
{
    const ControlPtr hold(&control);
    const bool stays_open = !is_tool_mode_ && config_.GetConfigPDF().GetControllerMode() != OnePopupMode;
    if (IsPopup(hold) && !stays_open) return HidePopup(control);
    if (control.HasFocus())
        SetControlFocus(control, false);
    else if (!IsPopup(hold))
        control.Commit(false);
}

void CAnnotInteraction::HidePopup(IControl& popup)
{
    const ControlPtr hold(&popup);
    SetControlFocus(popup, false);
    popup.SetVisible(false);
    SuspendTool(false);
}

void CAnnotInteraction::ShowPopup(const ControlPtr& popup)
{
    const ControlPtr focused = GetFocusControl();
    const bool shows_one = is_tool_mode_ || config_.GetConfigPDF().GetControllerMode() == OnePopupMode;
    if (shows_one && focused && focused != popup && IsPopup(focused) && focused->IsVisible()) HidePopup(*focused);
    popup->SetVisible(true);
    SetControlFocus(*popup, true);
}

void CAnnotInteraction::SuspendTool(bool suspended)
{
    const ToolPtr tool = tool_;
    if (is_tool_mode_ && tool) tool->SetSuspended(suspended);
}

void CAnnotInteraction::SetFocused(bool focused)
{
    // A click may bring the focus between its press and its release.
    if (!focused) pressed_ = nullptr;
    const ControlPtr control = GetFocusControl();
    if (!control || control->HasFocus() == focused || (focused && !control->IsVisible())) return;
    SetControlFocus(*control, focused);
    Redraw();
}

void CAnnotInteraction::OnHighlight(bool about_to_change)
{
    if (!about_to_change) return;
    // It shows without its focus from now on.
    if (GetFocusObject()) RedrawLayer();
    const ControlPtr control = GetFocusControl();
    if (!control) return;
    if (control->HasFocus()) SetControlFocus(*control, false);
    if (IsFreeText(control)) control->SetVisible(false);
}

void CAnnotInteraction::NavigateTo(IRefObject& object, std::int32_t page)
{
    const AnnotPtr annotation = ToAnnot(&object);
    if (!annotation || !CanFocus(*annotation)) return;
    PrepareRecords(page);
    SetFocusObject(annotation, page);
    Redraw();
}

// Other requests

void CAnnotInteraction::SetTool(bool tool_mode, ITool* tool)
{
    if (input_depth_ != 0) {
        next_tool_.emplace(tool_mode, ToolPtr(tool));
        return;
    }
    next_tool_.reset();
    is_tool_mode_ = tool_mode;
    tool_ = ToolPtr(tool);
    SetFocusControl(nullptr, -1);
    DropRecords([](const Record&) { return true; });
    pages_.clear();
    hot_ = nullptr;
    finder_.Forget();
}

void CAnnotInteraction::ApplyNextTool()
{
    if (input_depth_ != 0 || !next_tool_) return;
    const auto [tool_mode, tool] = *std::exchange(next_tool_, std::nullopt);
    SetTool(tool_mode, tool.Get());
}

void CAnnotInteraction::Refresh(bool tool_mode, ITool* tool)
{
    is_tool_mode_ = tool_mode;
    tool_ = ToolPtr(tool);
    std::unordered_set<const IDictionary*> present;
    const ISmartPtr<IPagesEx> pages = document_.GetPages();
    for (const std::int32_t page : pages_) {
        if (std::uint32_t(page) >= pages->GetCount()) continue;
        const IArray* annotations = pages->GetPage(std::uint32_t(page))->GetDictionary().GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
            present.insert(annotations->GetDictionary(index));
    }
    DropRecords([&](const Record& record) { return !present.contains(record.annotation.Get()); });
    pages_.clear();
    finder_.Forget();
    RedrawLayer();
}

bool CAnnotInteraction::ActivateObject(std::int32_t page, IRefObject& object, bool show)
{
    auto* popup = QueryInterface<PDF::IPopup>(&object);
    const AnnotPtr parent = popup ? popup->GetParent() : nullptr;
    if (!parent) return false;
    if (!CanFocus(*parent)) ThrowError(Error::InvalidUse);
    if (show && canvas_.IsVisible(page)) PrepareRecords();
    const Record* record = FindRecord(*parent);
    if (!record || !record->control) return false;
    if (record->page != page) ThrowError(Error::OutOfRange);
    const ControlPtr control = record->control;
    if (show) {
        ShowPopup(control);
        SetFocusObject(parent, page);
    } else {
        HidePopup(*control);
    }
    Redraw();
    return true;
}

Graphics::RegionPtr CAnnotInteraction::GetObjectRegion(IRefObject& object, std::int32_t page) const
{
    const AnnotPtr annotation = ToAnnot(&object);
    const auto* dictionary = QueryInterface<IDocObject>(annotation.Get());
    if (!dictionary || !canvas_.HasPage(page)) return nullptr;
    const ISmartPtr<IPageEx> shown = document_.GetPages()->GetPage(std::uint32_t(page));
    qv_rect rect = GetAnnotRect(CAnnotInfo(dictionary->GetObject()), finder_.GetViewMatrix(page), shown->GetBoxRect(),
                                config_.GetResolution());
    rect.Transform(shown->GetDisplayMatrix(1, 0, 0, 0, 72));
    return MakeRef<Graphics::CRegion>(qv_quad_list{qv_quad(rect, true)});
}

void CAnnotInteraction::Commit()
{
    if (const ControlPtr control = GetFocusControl()) control->Commit(false);
    if (const ToolPtr tool = tool_) tool->Commit();
}

void CAnnotInteraction::Close()
{
    // After another load the old fields can't be written any more.
    if (life_->IsAlive()) SetFocusControl(nullptr, -1);
    DropObjects();
    tool_ = nullptr;
}

void CAnnotInteraction::DropObjects()
{
    ++session_;
    const ISmartPtr<CLifeMark> previous = life_;
    life_ = ISmartPtr<CLifeMark>(&document_.GetDOMService().GetObjectStorage().GetLifeMark());
    if (GetFocusControl() || ToAnnot(canvas_.GetHighlight())) canvas_.ForgetHighlight();
    records_.clear();
    painting_ = nullptr;
    pages_.clear();
    hot_ = pressed_ = nullptr;
    hot_control_ = nullptr;
    next_tool_.reset();
    verifier_.Forget();
    finder_.Forget();
    RedrawLayer();
    // Steps from before would change objects that are gone.
    if (life_ != previous) canvas_.GetUndoStack().Clear();
}

} // namespace QV::Viewer
