/*
 * Implements highlights, text notes and ink notes on top of their markup. Setters write to the XML
 * element at once, and getters parse it again, with two exceptions: the region and the loaded ink
 * image are kept in memory after first use. Changes to the ink image reach the markup through
 * CommitInk, while GetInkData already shows them. Popup contents pass through GetBytes and
 * SetBytes, which store them as Base64.
 */
#include "xps/notes/Notes.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "platform/App.h"
#include "platform/streams/Base64.h"
#include "platform/streams/MemoryStream.h"
#include "platform/text/SelectionIndexes.h"
#include "platform/xml/XmlFunctions.h"
#include "xps/Values.h"
#include "xps/notes/Annots.h"
#include "xps/package/Dates.h"
#include "xps/pages/Page.h"

namespace QV::XPS {

CNoteBase::CNoteBase(CAnnots& owner, const ISmartPtr<CPage>& page, const CNoteMarkup& markup)
    : owner_(&owner),
      page_(page),
      markup_(markup)
{}

CNoteBase::~CNoteBase() = default;

// Built from the stored segments on first use and then kept. A note without segments gets an empty
// region, not null.
const Graphics::RegionPtr& CNoteBase::GetOwnRegion()
{
    CheckOwner();
    if (region_) return region_;
    const auto region = MakeRef<Graphics::CRegion>();
    const std::vector<CNoteMarkup::SSegment> segments = markup_.GetSegments();
    if (!segments.empty()) {
        Graphics::CSelectionIndexes& text = owner_->GetPageText(*page_);
        for (const CNoteMarkup::SSegment& segment : segments) {
            // The ends lie between two letters: only those inside count.
            const qv_point length = segment.end - segment.start;
            // Moves both ends inwards by half a unit, but by no more than a quarter of the length.
            // A length of 100 gives the factor 0.005 and an inset of 0.5; a length of 1 gives
            // 0.25, so half of the segment remains. The lower bound of 1e-6 avoids a division by
            // zero for a segment without length.
            const qv_point inset = length * std::min(0.25, 0.5 / std::max(length.GetLength(), 1e-6));
            text.SelectBetweenPoints(segment.start + inset, segment.end - inset, false);
            text.CopyQuads(*region, true);
        }
    }
    // Stored last, so that an exception on the way leaves it null and the next call starts again.
    region_ = region;
    return region_;
}

void CNoteBase::SetOwnRegion(const Graphics::RegionPtr& region)
{
    CheckOwner();
    if (!region) ThrowError(Error::InvalidParam);
    std::vector<CNoteMarkup::SSegment> segments;
    // Each merged line becomes one segment along its middle. With p0 (10,20), p1 (110,20), p2
    // (10,32) and p3 (110,32) it runs from (10,26) to (110,26).
    for (const qv_quad& line : Graphics::MergeQuads({.flip = true, .gap = 0.5}, region->GetQuads()))
        segments.push_back({(line.p0 + line.p2) * 0.5, (line.p1 + line.p3) * 0.5});
    markup_.SetSegments(segments);
    // The caller's region is kept as it is, not the merged lines, so GetOwnRegion returns this
    // same object without selecting text again.
    region_ = region;
}

// All notes

template<class Interface, std::uint32_t Type>
IPageEx& CAnnot<Interface, Type>::GetPage() const
{
    CheckOwner();
    return *GetOwnPage();
}

template<class Interface, std::uint32_t Type>
IDocumentEx& CAnnot<Interface, Type>::GetDocument() const
{
    // Goes through GetPage for its owner check, so a detached note throws here too.
    return GetPage().GetDocument();
}

template<class Interface, std::uint32_t Type>
void CAnnot<Interface, Type>::SetId(std::u16string_view id)
{
    if (id.empty()) ThrowError(Error::InvalidParam);
    GetMarkup().SetText(u"Id", id);
}

template<class Interface, std::uint32_t Type>
bool CAnnot<Interface, Type>::GetCreationTime(qv_datetime& time) const
{
    return ParseW3CDTF(GetMarkup().GetText(u"CreationTime"), time);
}

template<class Interface, std::uint32_t Type>
bool CAnnot<Interface, Type>::GetModificationTime(qv_datetime& time) const
{
    return ParseW3CDTF(GetMarkup().GetText(u"LastModificationTime"), time);
}

template<class Interface, std::uint32_t Type>
void CAnnot<Interface, Type>::SetModificationTime(const qv_datetime& time)
{
    GetMarkup().SetText(u"LastModificationTime", FormatW3CDTF(time));
}

// Highlights

CColorValue CTextMarkup::GetColor() const
{
    const XML::Node* colors = GetMarkup().FindCargo({}, u"Colors");
    const std::u16string_view text = colors ? colors->GetAttributeValue(u"Background") : std::u16string_view();
    // Without a stored colour the result is green with alpha 0. Highlights still show, since their
    // drawing sets its own opacity.
    if (text.empty()) return {ColorKind::RGBA, {0, 1, 0, 0}};
    std::uint8_t bytes[4] = {};
    try {
        // The leading # is optional. Three bytes are RGB and opaque: "#FF0000" is red with alpha
        // 1. Otherwise the order is alpha, red, green, blue: "#80FF0000" is red with alpha
        // 128/255, about 0.5. Bytes that weren't read stay 0.
        const std::size_t count = ParseHexBytes(text.substr(text.starts_with(u'#')), bytes);
        if (count == 3) return {ColorKind::RGBA, {bytes[0] / 255.0f, bytes[1] / 255.0f, bytes[2] / 255.0f, 1}};
    } catch (const CException&) {
        // What could be read counts.
    }
    return {ColorKind::RGBA, {bytes[1] / 255.0f, bytes[2] / 255.0f, bytes[3] / 255.0f, bytes[0] / 255.0f}};
}

void CTextMarkup::SetColor(const CColorValue& color)
{
    const CColorValue rgba = color.ToRGBA();
    // The span doesn't own its floats, so the converted colour has to stay in a variable for as
    // long as they are read.
    const std::span<const float> parts = rgba.GetFloats();
    std::u16string text = u"#";
    for (const float part : {parts[3], parts[0], parts[1], parts[2]}) {
        // Clamping keeps the value within two hex digits; the fraction is cut off, so 0.5 gives
        // 127 and "7f". Alpha comes first, as GetColor expects, and opaque red becomes
        // "#ffff0000".
        const int byte = int(std::clamp(part, 0.0f, 1.0f) * 255);
        text.append({u"0123456789abcdef"[byte >> 4], u"0123456789abcdef"[byte & 15]});
    }
    GetMarkup().MakeCargo({}, u"Colors").SetAttribute(u"Background", text);
}

// Notes with a window

template<class Interface, std::uint32_t Type>
bool CPopup<Interface, Type>::GetPopupRect(qv_rect& rect) const
{
    const XML::Node* data = this->GetMarkup().FindCargo(u"Meta Data", u"MetaData");
    if (!data) return false;
    rect = {ParseNumberText(GetBaseAttribute(*data, u"Left")), ParseNumberText(GetBaseAttribute(*data, u"Top")),
            ParseNumberText(GetBaseAttribute(*data, u"Width")), ParseNumberText(GetBaseAttribute(*data, u"Height"))};
    // A rectangle without width or height counts as none, though rect has been overwritten by
    // then. Without the MetaData element rect keeps its old value.
    return rect.width != 0 && rect.height != 0;
}

template<class Interface, std::uint32_t Type>
void CPopup<Interface, Type>::SetPopupRect(const qv_rect& rect)
{
    XML::Node& data = this->GetMarkup().MakeCargo(u"Meta Data", u"MetaData");
    const std::pair<std::u16string_view, double> values[] = {
        {u"Left", rect.x}, {u"Top", rect.y}, {u"Width", rect.width}, {u"Height", rect.height}};
    for (const auto& [name, value] : values) SetBaseAttribute(data, name, FromUtf8(FormatFixed(value, 5)));
}

template<class Interface, std::uint32_t Type>
bool CPopup<Interface, Type>::IsExpanded() const
{
    const XML::Node* data = this->GetMarkup().FindCargo(u"Meta Data", u"MetaData");
    // Just the exact spelling "True" counts; a missing element or attribute means collapsed.
    return data && GetBaseAttribute(*data, u"IsExpanded") == u"True";
}

template<class Interface, std::uint32_t Type>
void CPopup<Interface, Type>::SetExpanded(bool expanded)
{
    SetBaseAttribute(this->GetMarkup().MakeCargo(u"Meta Data", u"MetaData"), u"IsExpanded",
                     expanded ? u"True" : u"False");
}

template<class Interface, std::uint32_t Type>
std::optional<std::string> CPopup<Interface, Type>::GetBytes(std::u16string_view name,
                                                             std::u16string_view content) const
{
    const XML::Node* element = this->GetMarkup().FindCargo(name, content);
    if (!element || !element->GetFirstChild()) return std::nullopt;
    return DecodeBase64(ToUtf8(XML::GetInnerText(element)));
}

template<class Interface, std::uint32_t Type>
void CPopup<Interface, Type>::SetBytes(std::u16string_view name, std::u16string_view content, std::string_view bytes)
{
    // Removes the whole named resource rather than leaving an empty element, so GetBytes then
    // returns nothing.
    if (bytes.empty()) return this->GetMarkup().RemoveCargo(name);
    XML::Node& element = this->GetMarkup().MakeCargo(name, content);
    element.ClearChildren();
    element.AppendText(FromUtf8(EncodeBase64(bytes)));
}

// Texts are windows-1252, as other programs have them, or UTF-8 behind this mark.
constexpr std::string_view utf8_mark = "\xEF\xBB\xBF";

std::u16string CTextStickyNote::GetText() const
{
    const std::string bytes = GetBytes(u"Text Data", u"Text").value_or("");
    if (bytes.starts_with(utf8_mark)) return FromUtf8(std::string_view(bytes).substr(utf8_mark.size()));
    std::u16string text;
    // The cast keeps bytes from 0x80 up positive where char is signed: 0xE9 has to arrive as 233,
    // not as -23.
    for (const char byte : bytes) text += FromWindows1252(static_cast<unsigned char>(byte));
    return text;
}

void CTextStickyNote::SetText(std::u16string_view text)
{
    std::string bytes;
    for (const char16_t unit : text) {
        const auto byte = ToWindows1252(unit);
        if (!byte) {
            // One character outside windows-1252 switches the whole text to UTF-8, and the bytes
            // gathered so far are dropped. "é" alone is stored as E9, but "éЖ" as EF BB BF C3 A9
            // D0 96.
            bytes = std::string(utf8_mark) + ToUtf8(text);
            break;
        }
        bytes += char(*byte);
    }
    SetBytes(u"Text Data", u"Text", bytes);
}

// Ink

StreamPtr CInkStickyNote::GetInkData()
{
    // Unsaved strokes are written to a fresh stream and the markup stays as it was. The stream is
    // rewound because writing leaves it at its end.
    if (ink_ && ink_->IsModified()) {
        const StreamPtr data = CreateMemoryStream();
        ink_->WriteTo(*data);
        data->Rewind();
        return data;
    }
    const auto bytes = GetBytes(u"Ink Data", u"Ink");
    return bytes ? CreateMemoryStream(bytes->data(), bytes->size()) : nullptr;
}

void CInkStickyNote::SetInkData(const StreamPtr& data)
{
    SetBytes(u"Ink Data", u"Ink", data ? ReadWholeStream(*data) : std::string());
    // Drops the loaded image, which would otherwise hide the new data from GetInk and GetInkData.
    ink_ = nullptr;
}

ISmartPtr<Graphics::IInkImageEx> CInkStickyNote::GetInk()
{
    // With no image loaded, GetInkData reads the markup, and gives null for a note without ink.
    if (!ink_) ink_ = CApp::Instance().GetFactory().CreateInkImage(GetInkData());
    return ink_;
}

void CInkStickyNote::CommitInk(bool discard)
{
    // Comes before the check for a loaded image, because discarding removes the stored ink even if
    // nobody has called GetInk.
    if (discard) return SetInkData(nullptr);
    if (!ink_) return;
    // An image without strokes removes the stored ink but stays loaded for further drawing.
    if (ink_->GetStrokeCount() == 0) return SetBytes(u"Ink Data", u"Ink", {});
    const StreamPtr data = CreateMemoryStream();
    ink_->WriteTo(*data);
    data->Rewind();
    SetBytes(u"Ink Data", u"Ink", ReadWholeStream(*data));
}

// The template bodies are in this source file, so a new pair of interface and kind needs its own
// instantiation here to link elsewhere.
template class CAnnot<ITextMarkup, NoteKind::Highlight>;
template class CPopup<IStickyNote, NoteKind::Text>;
template class CPopup<IInkNote, NoteKind::Ink>;

} // namespace QV::XPS
