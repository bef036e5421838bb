// One function for each kind of control. The control is placed, and the state of the target is kept, by whoever calls.
#pragma once

#include "graphics/appearance/controls/ControlPainter.h"

namespace QV::Graphics {

/// Only while they are edited.
void DrawTextBox(const CControlPainter& painter, Controls::IControlTextBox& box);
void DrawList(const CControlPainter& painter, Controls::IControlList& list);
/// The drop-down button, with the open list and the text that is typed.
void DrawCombo(const CControlPainter& painter, Controls::IControlCombo& combo);
void DrawFreeText(const CControlPainter& painter, Controls::IControlFreeText& control, bool is_edited);
void DrawRichTextBox(const CControlPainter& painter, Controls::IControlRichTextBox& control);
void DrawPopup(IDrawingContextEx& context, const Controls::ControlLook& look, Controls::IControlPopup& popup,
               bool is_edited);
/// The text, its frame, and what moves it while it is dragged.
void DrawPageText(const CControlPainter& painter, Controls::IControlRCText& control);
void DrawCalendar(const CControlPainter& painter, Controls::IControlCalendar& calendar);

} // namespace QV::Graphics
