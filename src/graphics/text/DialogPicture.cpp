#include "graphics/text/DialogPicture.h"

#include "base/Unicode.h"
#include "graphics/text/TextDrawer.h"
#include "system/Module.h"

namespace QV::Graphics {

static CColorValue GetGreyColor(std::uint8_t grey)
{
    return CColorValue::FromBytes(ColorKind::RGB8, {grey, grey, grey});
}

CDialogPicture::CDialogPicture(const qv_size& size)
    : context_(CBitmapContext::Create(std::uint32_t(size.width), std::uint32_t(size.height), {96, 96}, false))
{
    Clear();
}

void CDialogPicture::Clear()
{
    context_->EraseBackground(GetGreyColor(245), 1, false);
    dialog_.buttons.clear();
}

void CDialogPicture::DrawText(const qv_rect& place, std::u16string_view text, double size, const CColorValue& color)
{
    TextDrawStyle style{.font_size = size, .family = u"Arial"};
    style.horizontal_placement = 1;
    style.vertical_placement = 5;
    context_->DrawText(style, place, text, color);
}

void CDialogPicture::AddButton(const qv_rect& place, std::u16string_view label)
{
    context_->DrawRoundedRectangle(place, {4, 4}, {.color = GetGreyColor(225)});
    DrawText(place, label);
    dialog_.buttons.push_back({int(place.x), int(place.y), int(place.width), int(place.height)});
}

int CDialogPicture::Ask(std::u16string_view caption, int default_button, int cancel_button, std::uintptr_t owner,
                        std::function<bool(int button)> press)
{
    const OS::SDialogModule* module = HasScreen() ? OS::OpenModule<OS::SDialogModule>() : nullptr;
    if (!module) return -1;
    const ISmartPtr<Drawing::Bitmap>& bitmap = context_->GetBitmap();
    dialog_.caption = ToUtf8(caption);
    dialog_.pixels = bitmap->GetPixels(0);
    dialog_.width = bitmap->GetSize().width;
    dialog_.height = bitmap->GetSize().height;
    dialog_.stride = int(bitmap->GetStride());
    dialog_.default_button = default_button;
    dialog_.cancel_button = cancel_button;
    dialog_.owner = owner;
    dialog_.press = std::move(press);
    return module->show(dialog_);
}

bool HasScreen()
{
    return std::getenv("DISPLAY") != nullptr;
}

} // namespace QV::Graphics
