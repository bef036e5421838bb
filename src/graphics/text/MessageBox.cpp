#include "platform/MessageBox.h"

#include "graphics/text/DialogPicture.h"
#include "graphics/text/TextDrawer.h"
#include "platform/Log.h"

namespace QV::OS {

namespace {

using Graphics::CDialogPicture;
using Graphics::CTextDrawer;
using Graphics::TextDrawStyle;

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
std::uint32_t Ask(std::u16string_view text, std::u16string_view caption, std::uint32_t style)
{
    constexpr double margin = CDialogPicture::Margin, button_height = CDialogPicture::ButtonHeight;
    constexpr double button_width = 92, sign_size = 36;
    const SSign sign = GetSign(style & 0xFF00);
    const std::vector<SAnswer> answers = GetAnswers(style & 0xFF);

    const TextDrawStyle text_style{.font_size = CDialogPicture::TextSize, .family = u"Arial"};
    const auto drawer = MakeRef<CTextDrawer>();
    qv_rect measured;
    drawer->Measure(text, {480, 600}, text_style, measured);
    const double text_left = sign.text ? sign_size + 2 * margin : margin;
    const double body = std::max(measured.height, sign.text ? sign_size : 0);
    const double buttons = double(answers.size()) * (button_width + margin) + margin;
    const qv_size size(std::ceil(std::max({text_left + measured.width + margin, buttons, 240.0})),
                       std::ceil(body + button_height + 3 * margin));

    CDialogPicture picture(size);
    if (sign.text) {
        const qv_rect circle(margin, margin, sign_size, sign_size);
        picture.GetContext().DrawEllipse(circle.GetCenter(), {sign_size / 2, sign_size / 2}, {.color = sign.color});
        picture.DrawText(circle, sign.text, 24, CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255}));
    }
    drawer->Draw(picture.GetContext().GetTarget(), {text_left, margin}, {});
    double x = size.width - double(answers.size()) * (button_width + margin);
    for (const SAnswer& answer : answers) {
        picture.AddButton({x, size.height - margin - button_height, button_width, button_height}, answer.label);
        x += button_width + margin;
    }
    const int button = picture.Ask(caption, 0, int(answers.size()) - 1);
    return button < 0 ? MessageAnswer::Ignore : answers[std::size_t(button)].answer;
}

} // namespace

std::uint32_t ShowMessage(std::u16string_view text, std::u16string_view caption, std::uint32_t style)
{
    Log::WriteLine(1, caption, " ", text);
    return Graphics::HasScreen() ? Ask(text, caption, style) : MessageAnswer::Ignore;
}

} // namespace QV::OS
