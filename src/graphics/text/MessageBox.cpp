#include "platform/MessageBox.h"

#include "base/Unicode.h"
#include "graphics/contexts/BitmapContext.h"
#include "graphics/text/TextDrawer.h"
#include "platform/Log.h"
#include "system/DialogModule.h"
#include "system/Module.h"

namespace QV::OS {

namespace {

using Graphics::CBitmapContext;
using Graphics::CTextDrawer;
using Graphics::TextDrawStyle;

constexpr double Margin = 16, ButtonWidth = 92, ButtonHeight = 30, SignSize = 36;

struct SAnswer {
    const char16_t* label;
    std::uint32_t answer;
};

std::vector<SAnswer> GetAnswers(std::uint32_t buttons)
{
    using namespace MessageAnswer;
    switch (buttons) {
    case MessageStyle::OKCancel: return {{u"OK", OK}, {u"Cancel", Cancel}};
    case MessageStyle::YesNo: return {{u"Yes", Yes}, {u"No", No}};
    case MessageStyle::YesNoCancel: return {{u"Yes", Yes}, {u"No", No}, {u"Cancel", Cancel}};
    case MessageStyle::RetryCancel: return {{u"Retry", Retry}, {u"Cancel", Cancel}};
    case MessageStyle::AbortRetryIgnore: return {{u"Abort", Abort}, {u"Retry", Retry}, {u"Ignore", Ignore}};
    default: return {{u"OK", OK}};
    }
}

struct SSign {
    const char16_t* text;
    CColorValue color;
};

SSign GetSign(std::uint32_t sign)
{
    const auto rgb = [](std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
        return CColorValue::FromBytes(ColorKind::RGB8, {red, green, blue});
    };
    switch (sign) {
    case MessageStyle::Stop: return {u"×", rgb(200, 40, 40)};
    case MessageStyle::Information: return {u"i", rgb(40, 100, 200)};
    case MessageStyle::Question: return {u"?", rgb(40, 100, 200)};
    case MessageStyle::Warning: return {u"!", rgb(220, 150, 0)};
    default: return {nullptr, {}};
    }
}

/// Lays the window out and paints it.
class CMessagePicture {
public:
    CMessagePicture(std::u16string_view text, std::uint32_t style)
        : text_(text),
          sign_(GetSign(style & 0xFF00)),
          answers_(GetAnswers(style & 0xFF))
    {
        qv_rect measured;
        drawer_->Measure(text_, {480, 600}, style_, measured);
        text_left_ = sign_.text ? SignSize + 2 * Margin : Margin;
        const double body = std::max(measured.height, sign_.text ? SignSize : 0);
        const double buttons = double(answers_.size()) * (ButtonWidth + Margin) + Margin;
        size_ = {std::ceil(std::max({text_left_ + measured.width + Margin, buttons, 240.0})),
                 std::ceil(body + ButtonHeight + 3 * Margin)};
    }

    std::uint32_t Ask(const SDialogModule& module, std::u16string_view caption)
    {
        SDialog dialog;
        dialog.caption = ToUtf8(caption);
        dialog.width = int(size_.width);
        dialog.height = int(size_.height);
        const auto context =
            CBitmapContext::Create(std::uint32_t(size_.width), std::uint32_t(size_.height), {96, 96}, false);
        Paint(*context, dialog);
        dialog.pixels = context->GetBitmap()->GetPixels(0);
        dialog.stride = int(context->GetBitmap()->GetStride());
        dialog.cancel_button = int(answers_.size()) - 1;
        const int button = module.show(dialog);
        return button < 0 ? MessageAnswer::Ignore : answers_[std::size_t(button)].answer;
    }

private:
    void Paint(CBitmapContext& context, SDialog& dialog)
    {
        const CColorValue white = CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255});
        const CColorValue grey = CColorValue::FromBytes(ColorKind::RGB8, {225, 225, 225});
        context.EraseBackground(CColorValue::FromBytes(ColorKind::RGB8, {245, 245, 245}), 1, false);
        const TextDrawStyle centered = GetCenteredStyle(13);
        if (sign_.text) {
            const qv_rect circle(Margin, Margin, SignSize, SignSize);
            context.DrawEllipse(circle.GetCenter(), {SignSize / 2, SignSize / 2}, {.color = sign_.color});
            context.DrawText(GetCenteredStyle(24), circle, sign_.text, white);
        }
        drawer_->Draw(context.GetTarget(), {text_left_, Margin}, {});
        double x = size_.width - double(answers_.size()) * (ButtonWidth + Margin);
        for (const SAnswer& answer : answers_) {
            const qv_rect button(x, size_.height - Margin - ButtonHeight, ButtonWidth, ButtonHeight);
            context.DrawRoundedRectangle(button, {4, 4}, {.color = grey});
            context.DrawText(centered, button, answer.label, {});
            dialog.buttons.push_back({int(button.x), int(button.y), int(button.width), int(button.height)});
            x += ButtonWidth + Margin;
        }
    }
    static TextDrawStyle GetCenteredStyle(double size)
    {
        TextDrawStyle style{.font_size = size, .family = u"Arial"};
        style.horizontal_placement = 1;
        style.vertical_placement = 5;
        return style;
    }

    std::u16string_view text_;
    SSign sign_;
    std::vector<SAnswer> answers_;
    TextDrawStyle style_{.font_size = 13, .family = u"Arial"};
    ISmartPtr<CTextDrawer> drawer_ = MakeRef<CTextDrawer>();
    double text_left_ = 0;
    qv_size size_;
};

} // namespace

std::uint32_t ShowMessage(std::u16string_view text, std::u16string_view caption, std::uint32_t style)
{
    Log::WriteLine(1, caption, " ", text);
    // Painting opens fonts, which a host without a screen has no use for.
    const bool has_screen = std::getenv("DISPLAY") != nullptr;
    const SDialogModule* module = has_screen ? OpenModule<SDialogModule>() : nullptr;
    return module ? CMessagePicture(text, style).Ask(*module, caption) : MessageAnswer::Ignore;
}

} // namespace QV::OS
