/*
 * Reads and writes the look of a widget or other annotation directly in its dictionary. Text
 * settings live in the default appearance, colours, captions and icons under "MK", the border
 * under "BS" with the older "Border" array as a fallback. Getters take missing entries as defaults
 * and add nothing. Setters first compare with what is there and return if nothing changes;
 * otherwise they make the sub-dictionary they need, write, and call `RefreshButton` last. Font,
 * size and text colour go through `WriteDefaultAppearance` instead. `GetIconMatrix` combines the
 * icon settings into one placement.
 */
#include "pdf/annots/AnnotDesign.h"

#include "pdf/annots/Widgets.h"
#include "pdf/annots/building/DefaultAppearance.h"
#include "pdf/content/images/XObject.h"
#include "pdf/core/FieldTypes.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/core/text/TextString.h"

namespace QV::PDF {

namespace {

constexpr SChoiceName<IconScaling> ScalingNames[] = {{"A", IconScaling::Always},
                                                     {"B", IconScaling::WhenBigger},
                                                     {"S", IconScaling::WhenSmaller},
                                                     {"N", IconScaling::Never}};
constexpr SChoiceName<BorderStyle> StyleNames[] = {{"S", BorderStyle::Solid},
                                                   {"D", BorderStyle::Dashed},
                                                   {"B", BorderStyle::Beveled},
                                                   {"I", BorderStyle::Inset},
                                                   {"U", BorderStyle::Underline}};
// "T" is what some files call the same thing.
constexpr SChoiceName<HighlightMode> HighlightNames[] = {
    {"N", HighlightMode::None}, {"O", HighlightMode::Outline}, {"P", HighlightMode::Push}, {"T", HighlightMode::Push}};

// The default of 1 also holds when "BS" exists but has no "W"; "Border" is not asked then.
constexpr CNumberEntry Width{"W", 1};
constexpr CColorEntry Background{"BG"}, BorderColor{"BC"};
constexpr CChoiceEntry<BorderStyle> Style{"S", StyleNames, BorderStyle::Solid, true};
// `Invert` has no name in the table: it is what a missing "H" means, and `SetHighlightMode` stores
// it by removing the entry.
constexpr CChoiceEntry<HighlightMode> Highlight{"H", HighlightNames, HighlightMode::Invert, true};
constexpr CChoiceEntry<IconScaling> Scaling{"SW", ScalingNames, IconScaling::Always};
constexpr CIntegerEntry<std::int32_t> ButtonCaption{"TP"};

// "Border" holds two corner radii, the width and, optionally, an array of dashes, so dashes exist
// only from four elements on. Null means that there are none.
IArray* GetOldDashes(IDictionary& owner)
{
    IArray* border = owner.GetArray("Border");
    return border && border->GetCount() > 3 ? border->GetArray(3) : nullptr;
}

// Any state other than `Down` and `Rollover` gets the normal key.
std::string_view GetKey(ButtonState state, std::string_view normal, std::string_view down, std::string_view rollover)
{
    return state == ButtonState::Down ? down : state == ButtonState::Rollover ? rollover : normal;
}

// Compares what would be stored, the component arrays. Setters use it to leave the dictionary
// untouched when the colour is already there.
bool IsSameColor(const CColorValue& one, const CColorValue& other)
{
    return one.ToComponents().IsEqual(other.ToComponents());
}

} // namespace

std::u16string DecodeSymbols(IDOMService& service, std::string_view codes)
{
    const ISmartPtr<IFontEx> symbols = FindDefaultFont(service, "ZaDb").GetFont(service);
    std::u16string text;
    // `NextCode` takes the codes off the front of `codes`, which ends the loop. Without the font
    // the loop never starts and the text stays empty.
    while (const auto code = symbols ? symbols->GetEncoding().NextCode(codes) : std::nullopt)
        symbols->GetEncoding().GetUnicode(*code, text, true);
    return text;
}

// For setters only, as it adds "MK" where there is none. Getters use `GetCharacteristics` and must
// cope with null.
IDictionary& CAnnotDesign::MakeCharacteristics()
{
    return EnsureOwnDictionary(*owner_, "MK");
}

IDictionary* CAnnotDesign::GetIconFit() const
{
    const IDictionary* look = GetCharacteristics();
    return look ? look->GetDictionary("IF") : nullptr;
}

// May add two levels, "MK" and "IF" inside it, so call it only once it is certain that something
// will be written.
IDictionary& CAnnotDesign::MakeIconFit()
{
    return EnsureOwnDictionary(MakeCharacteristics(), "IF");
}

void CAnnotDesign::RefreshButton()
{
    InvalidateButtonAppearance(*owner_);
}

// Text

ISmartPtr<IFontEx> CAnnotDesign::GetFont() const
{
    const SFirstAppearance first = ParseFirstAppearance(*owner_);
    return first.font ? GetFormFont(owner_->GetOwner(), *first.font) : nullptr;
}

void CAnnotDesign::SetFont(IFontEx& font)
{
    // The font's object and the annotation must come from the same factory, since the default
    // appearance can only name fonts of its own document.
    if (&QueryInterface<IDocObject>(&font)->GetObject().GetFactory() != &owner_->GetFactory())
        ThrowError(Error::InvalidUse);
    // The whole appearance is parsed and written back, so that size and colour survive a change of
    // font. `SetFontSize` and `SetTextColor` work the same way.
    SDefaultAppearance appearance = ParseDefaultAppearance(*owner_);
    // Of several fonts the getters name the first one, while texts have the last one.
    if (GetFont() == &font && GetFormFont(owner_->GetOwner(), appearance.font) == &font) return;
    appearance.font = AddDefaultFont(font);
    WriteDefaultAppearance(*owner_, appearance);
}

std::int32_t CAnnotDesign::GetFontSize() const
{
    return INumeric(ParseFirstAppearance(*owner_).size, 0).GetInteger();
}

void CAnnotDesign::SetFontSize(std::uint32_t size)
{
    SDefaultAppearance appearance = ParseDefaultAppearance(*owner_);
    // Both must match before the call can be skipped. With "/F 10 Tf /F 12 Tf" the getter says 10
    // but text is set in 12, so asking for 10 still rewrites the entry.
    if (ParseFirstAppearance(*owner_).size == size && appearance.size == size) return;
    appearance.size = size;
    WriteDefaultAppearance(*owner_, appearance);
}

CColorValue CAnnotDesign::GetTextColor() const
{
    // Black when the default appearance sets no colour.
    return ParseFirstAppearance(*owner_).color.value_or(CColorValue(ColorKind::Gray, {0}));
}

void CAnnotDesign::SetTextColor(const CColorValue& color)
{
    // Text can't go without a colour, unlike background and border, where `None` is let through.
    if (color.GetKind() == ColorKind::None) ThrowError(Error::InvalidParam);
    SDefaultAppearance appearance = ParseDefaultAppearance(*owner_);
    // Of several colours the getter names the first one, while texts have the last one.
    if (IsSameColor(color, GetTextColor()) && IsSameColor(color, appearance.color)) return;
    appearance.color = color;
    WriteDefaultAppearance(*owner_, appearance);
}

std::int32_t CAnnotDesign::GetQuadding() const
{
    // The value may come from further up the field tree. `SetQuadding` writes to the annotation
    // itself, but not when the inherited value is already the wanted one.
    const INumeric* quadding = GetInherited<INumeric>(&*owner_, "Q");
    return quadding ? quadding->GetInteger() : 0;
}

void CAnnotDesign::SetQuadding(std::int32_t quadding)
{
    if (quadding == GetQuadding()) return;
    owner_->Set("Q", owner_->GetFactory().MakeNumber(quadding));
    RefreshButton();
}

// Colours and border

CColorValue CAnnotDesign::GetBackgroundColor() const
{
    return Background.Get(GetCharacteristics());
}

void CAnnotDesign::SetBackgroundColor(const CColorValue& color)
{
    if (IsSameColor(color, GetBackgroundColor())) return;
    Background.Set(MakeCharacteristics(), color);
    RefreshButton();
}

CColorValue CAnnotDesign::GetBorderColor() const
{
    return BorderColor.Get(GetCharacteristics());
}

void CAnnotDesign::SetBorderColor(const CColorValue& color)
{
    if (IsSameColor(color, GetBorderColor())) return;
    BorderColor.Set(MakeCharacteristics(), color);
    RefreshButton();
}

// "BS" wins over "Border" as soon as it exists. With only "Border" [0 0 2 [4 1]] the width is 2,
// the style `Dashed` and the dashes 4 and 1.
double CAnnotDesign::GetBorderWidth() const
{
    if (const IDictionary* style = owner_->GetDictionary("BS")) return Width.Get(style);
    const IArray* border = owner_->GetArray("Border");
    const INumeric* width = border && border->GetCount() > 2 ? border->GetNumeric(2) : nullptr;
    if (width) return width->GetValue();
    // This kind of text has no box, however files spell it.
    const std::string_view intent = owner_->GetNameValue("IT");
    return intent == "FreeTextTypeWriter" || intent == "FreeTextTypewriter" ? 0 : 1;
}

void CAnnotDesign::SetBorderWidth(double width)
{
    if (width == GetBorderWidth()) return;
    // Checked before `EnsureOwnDictionary`, so that a refused width doesn't leave an empty "BS"
    // behind, which would hide the width in "Border".
    Width.Check(owner_->GetFactory(), width);
    Width.Write(EnsureOwnDictionary(*owner_, "BS"), width);
    RefreshButton();
}

BorderStyle CAnnotDesign::GetBorderStyle() const
{
    const IDictionary* style = owner_->GetDictionary("BS");
    // A "BS" without a known "S" doesn't settle the style; dashes in "Border" still count then. So
    // a "BS" made just for a width keeps an old dashed border dashed.
    if (const auto known = Style.Find(style ? style->GetNameValue("S") : std::string_view())) return *known;
    return GetOldDashes(*owner_) ? BorderStyle::Dashed : BorderStyle::Solid;
}

void CAnnotDesign::SetBorderStyle(BorderStyle style)
{
    if (style == GetBorderStyle()) return;
    Style.Check(owner_->GetFactory(), style);
    Style.Write(EnsureOwnDictionary(*owner_, "BS"), style);
    RefreshButton();
}

std::vector<float> CAnnotDesign::GetBorderDashArray() const
{
    if (GetBorderStyle() != BorderStyle::Dashed) return {};
    const IDictionary* style = owner_->GetDictionary("BS");
    const IArray* source = style ? style->GetArray("D") : nullptr;
    // Only a missing "D" leads to the old dashes. An empty "D" doesn't: it ends at the default
    // below.
    if (!source) source = GetOldDashes(*owner_);
    std::vector<float> dashes;
    for (std::uint32_t index = 0; source && index < source->GetCount(); ++index)
        if (const INumeric* dash = source->GetNumeric(index)) dashes.push_back(float(dash->GetValue()));
    // A dashed border never comes back without a dash: 3 is the PDF default, for 3 on and 3 off.
    if (dashes.empty()) dashes.push_back(3);
    return dashes;
}

std::int32_t CAnnotDesign::GetRotation() const
{
    const IDictionary* look = GetCharacteristics();
    const INumeric* number = look ? look->GetNumeric("R") : nullptr;
    const std::int32_t degrees = number ? number->GetInteger() % 360 : 0;
    // Brings any number to 0, 90, 180 or 270, rounding down: -90 becomes 270, 450 becomes 90 and
    // 135 becomes 90.
    return (degrees < 0 ? degrees + 360 : degrees) / 90 * 90;
}

void CAnnotDesign::SetRotation(std::int32_t degrees)
{
    if (degrees == GetRotation()) return;
    MakeCharacteristics().Set("R", owner_->GetFactory().MakeNumber(degrees));
    RefreshButton();
}

HighlightMode CAnnotDesign::GetHighlightMode() const
{
    return Highlight.Get(&*owner_);
}

void CAnnotDesign::SetHighlightMode(HighlightMode mode)
{
    if (mode == GetHighlightMode()) return;
    // Removing the entry is enough, as the getter reads a missing "H" as `Invert`.
    if (mode == HighlightMode::Invert)
        owner_->Remove("H");
    else
        Highlight.Set(*owner_, mode);
    RefreshButton();
}

// Buttons

std::u16string CAnnotDesign::GetCaption(ButtonState state) const
{
    return CTextEntry(GetKey(state, "CA", "AC", "RC")).Get(GetCharacteristics()).value_or(u"");
}

// Nothing for annotations that aren't buttons, but an empty string for a button without a caption.
// Push buttons have plain text; in other buttons the bytes are codes of the symbol font, so "4"
// comes out as a check mark.
std::optional<std::u16string> CAnnotDesign::GetCaptionText(ButtonState state) const
{
    if (GetFieldType(*owner_) != FieldType::Button) return {};
    const std::u16string caption = GetCaption(state);
    if (IsPushButton(*owner_) || caption.empty()) return caption;
    // The pointers go unchecked because a caption that isn't empty was just read from this very
    // key.
    const std::u16string text =
        DecodeSymbols(owner_->GetOwner(), GetCharacteristics()->GetString(GetKey(state, "CA", "AC", "RC"))->GetBytes());
    // If the font gives nothing for the codes, the plain reading is better than no caption.
    return text.empty() ? caption : text;
}

void CAnnotDesign::SetCaption(std::optional<std::u16string_view> text, ButtonState state)
{
    if (GetFieldType(*owner_) != FieldType::Button) ThrowError(Error::InvalidUse);
    const std::string_view key = GetKey(state, "CA", "AC", "RC");
    if (!text) {
        // Leaves early so that removing a caption that isn't there doesn't create "MK".
        if (!GetCharacteristics() || !GetCharacteristics()->Get(key)) return;
        MakeCharacteristics().Remove(key);
        return RefreshButton();
    }
    std::string bytes;
    if (IsPushButton(*owner_)) {
        bytes = EncodeTextString(*text);
    } else {
        const ISmartPtr<IFontEx> symbols = FindDefaultFont(owner_->GetOwner(), "ZaDb").GetFont(owner_->GetOwner());
        // The reverse of `GetCaptionText`: the symbols must have codes in the font. It throws
        // before anything is written, so the old caption stays.
        if (!symbols || !symbols->GetEncoding().EncodeText(*text, bytes)) ThrowError(Error::InvalidParam);
    }
    const IDictionary* look = GetCharacteristics();
    const IString* old = look ? look->GetString(key) : nullptr;
    // Compares bytes and not `GetCaption`, which gives an empty string for a missing entry, too.
    // Setting an empty caption where there is none therefore still stores one.
    if (old && old->GetBytes() == bytes) return;
    MakeCharacteristics().Set(key, owner_->GetFactory().MakeString(bytes));
    RefreshButton();
}

ISmartPtr<IImageObject> CAnnotDesign::GetIcon(ButtonState state) const
{
    const IDictionary* look = GetCharacteristics();
    return GetXObject(look ? look->GetStream(GetKey(state, "I", "IX", "RI")) : nullptr);
}

void CAnnotDesign::SetIcon(IImageObject* icon, ButtonState state)
{
    if (!IsPushButton(*owner_)) ThrowError(Error::InvalidUse);
    const std::string_view key = GetKey(state, "I", "IX", "RI");
    if (icon == GetIcon(state).Get()) return;
    if (icon) {
        // Stored as a reference, since a PDF stream can't stand directly inside a dictionary.
        IObject* reference = owner_->GetFactory().MakeReference(&QueryInterface<IDocObject>(icon)->GetObject());
        MakeCharacteristics().Set(key, reference);
    } else {
        MakeCharacteristics().Remove(key);
    }
    RefreshButton();
}

CaptionPlace CAnnotDesign::GetCaptionPlace() const
{
    const std::int32_t place = ButtonCaption.Get(GetCharacteristics());
    // Numbers outside 0 to 6 count as `CaptionOnly` instead of being cast to a place that doesn't
    // exist.
    return place >= 0 && place <= 6 ? CaptionPlace(place) : CaptionPlace::CaptionOnly;
}

void CAnnotDesign::SetCaptionPlace(CaptionPlace place)
{
    if (place == GetCaptionPlace()) return;
    const bool is_known = place <= CaptionPlace::Over;
    // An unknown place isn't refused but stored as 0.
    ButtonCaption.Write(MakeCharacteristics(), is_known ? std::int32_t(place) : 0);
    RefreshButton();
}

IconScaling CAnnotDesign::GetIconScaling() const
{
    return Scaling.Get(GetIconFit());
}

void CAnnotDesign::SetIconScaling(IconScaling scaling)
{
    if (scaling == GetIconScaling()) return;
    Scaling.Check(owner_->GetFactory(), scaling);
    Scaling.Write(MakeIconFit(), scaling);
    RefreshButton();
}

bool CAnnotDesign::IsIconProportional() const
{
    const IDictionary* fit = GetIconFit();
    // Only "A" stretches the icon; a missing or unknown name keeps its proportions.
    return !fit || fit->GetNameValue("S") != "A";
}

void CAnnotDesign::SetIconProportional(bool proportional)
{
    if (proportional == IsIconProportional()) return;
    MakeIconFit().Set("S", owner_->GetFactory().MakeName(proportional ? "P" : "A"));
    RefreshButton();
}

qv_point CAnnotDesign::GetIconAlignment() const
{
    const IDictionary* fit = GetIconFit();
    const IArray* alignment = fit ? fit->GetArray("A") : nullptr;
    const auto get = [&](std::uint32_t index) {
        const INumeric* number = alignment && index < alignment->GetCount() ? alignment->GetNumeric(index) : nullptr;
        // Each coordinate falls back to the middle on its own, so an array with one number still
        // counts for x.
        return number ? std::clamp(number->GetValue(), 0.0, 1.0) : 0.5;
    };
    return {get(0), get(1)};
}

void CAnnotDesign::SetIconAlignment(const qv_point& alignment)
{
    if (alignment == GetIconAlignment()) return;
    const double numbers[] = {alignment.x, alignment.y};
    MakeIconFit().Set("A", MakeNumberArray(owner_->GetFactory(), numbers));
    RefreshButton();
}

qv_matrix CAnnotDesign::GetIconMatrix(const qv_rect& icon, const qv_rect& target) const
{
    const IconScaling when = GetIconScaling();
    const bool is_larger = icon.width > target.width && icon.height > target.height;
    const bool is_smaller = target.width > icon.width || target.height > icon.height;
    const bool scales = when == IconScaling::Always || (when == IconScaling::WhenBigger && is_larger) ||
                        (when == IconScaling::WhenSmaller && is_smaller);
    double horizontal = 1, vertical = 1;
    if (scales) {
        // An icon without width or height keeps the factor 1, which avoids dividing by zero.
        horizontal = icon.width != 0 ? target.width / icon.width : 1;
        vertical = icon.height != 0 ? target.height / icon.height : 1;
        // The smaller factor lets the whole icon fit: 20 by 10 in a target of 100 by 30 gives 5
        // and 3, so 3 for both.
        if (IsIconProportional()) horizontal = vertical = std::min(horizontal, vertical);
    }
    const qv_point alignment = GetIconAlignment();
    // Moves the icon's corner to the origin, scales, then places it. The alignment shares out the
    // room left over: that icon is now 60 by 30, and in a target at (5, 5) with alignment 0.5 it
    // moves to x = 5 + 40 * 0.5 = 25 and y = 5.
    return qv_matrix::Translation(-icon.x, -icon.y) * qv_matrix::Scaling(horizontal, vertical) *
           qv_matrix::Translation(target.x + (target.width - icon.width * horizontal) * alignment.x,
                                  target.y + (target.height - icon.height * vertical) * alignment.y);
}

} // namespace QV::PDF
