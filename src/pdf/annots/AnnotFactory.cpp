// Which class stands for which kind of annotation.
#include "pdf/annots/Widgets.h"
#include "pdf/annots/icons/IconAnnots.h"
#include "pdf/annots/marks/LinkAnnot.h"
#include "pdf/annots/marks/ReplyAnnot.h"
#include "pdf/annots/marks/TextMarks.h"
#include "pdf/annots/marks/WatermarkAnnot.h"
#include "pdf/annots/media/MediaAnnots.h"
#include "pdf/annots/media/Scenes3D.h"
#include "pdf/annots/shapes/InkAnnot.h"
#include "pdf/annots/shapes/LineAnnot.h"
#include "pdf/annots/shapes/PolygonAndPolyline.h"
#include "pdf/annots/shapes/SquareAndCircle.h"
#include "pdf/annots/texts/FreeTextAnnot.h"
#include "pdf/annots/texts/RedactAnnot.h"

namespace QV::PDF {

namespace {

/// Kinds without a class of their own: listed, moved, removed, and drawn from what the file has.
class CPlainAnnot final : public CAnnot<IAnnot> {
public:
    // The bit is handed in by `MakeObject`, since one class stands for many kinds and can't tell
    // from itself which one it is.
    CPlainAnnot(IDictionary* dictionary, std::uint32_t type) : CAnnot(dictionary), type_(type) {}
    std::uint32_t GetType() const override { return type_; }

private:
    std::uint32_t type_;
};

// Used when the type has a bit in the `Markup` mask, so that hosts can still ask for
// `IMarkupAnnot` and reach author, colour and window of a kind without a class of its own.
class CPlainMarkup final : public CMarkupAnnot<IMarkupAnnot> {
public:
    CPlainMarkup(IDictionary* dictionary, std::uint32_t type) : CMarkupAnnot(dictionary), type_(type) {}
    std::uint32_t GetType() const override { return type_; }

private:
    std::uint32_t type_;
};

/// A maker answers the object, whose first reference the dictionary holds.
using Maker = IAnnotEx* (*)(IDictionary&);
// Turns a constructor into a plain function whose address fits into the constant table below. `T`
// needs a constructor that takes the dictionary's pointer.
template<class T>
IAnnotEx* Make(IDictionary& annotation)
{
    return new T(&annotation);
}

struct SKind {
    /// One kind or several.
    std::uint32_t type;
    Maker make;
};
// Looked through from the top: the first row that shares a bit with the type wins, so a row whose
// mask overlaps another one must stand in the right order. Widgets have no row, because their
// objects come from their form fields.
constexpr SKind Kinds[] = {
    {AnnotationType::Movie, Make<CMovie>},
    {AnnotationType::Screen | AnnotationType::TrapNet, Make<CScreen>},
    {AnnotationType::Artwork3D, Make<C3DArtwork>},
    {AnnotationType::RichMedia, Make<CRichMedia>},
    {AnnotationType::Text, Make<CStickyNote>},
    {AnnotationType::Stamp, Make<CStamp>},
    {AnnotationType::Popup, Make<CPopup>},
    {AnnotationType::FileAttachment, Make<CAttachment>},
    {AnnotationType::Sound, Make<CSound>},
    {AnnotationType::Line, Make<CLine>},
    {AnnotationType::Square | AnnotationType::Circle, Make<CSquareOrCircle>},
    {AnnotationType::Polygon, Make<CPolygon>},
    {AnnotationType::PolyLine, Make<CPolyline>},
    {AnnotationType::Ink, Make<CInk>},
    {AnnotationType::TextMarkup, Make<CTextMarkup>},
    {AnnotationType::Caret, Make<CCaret>},
    {AnnotationType::Link, Make<CLink>},
    {AnnotationType::Watermark, Make<CWatermark>},
    {AnnotationType::Reply, Make<CReply>},
    {AnnotationType::FreeText, Make<CFreeText>},
    {AnnotationType::Redact, Make<CRedaction>},
};

IAnnotEx* MakeObject(IDictionary& annotation)
{
    // A type of 0 shares no bit with any mask, so it passes all tests below and ends as a
    // `CPlainAnnot` of type 0.
    const std::uint32_t type = GetAnnotTypeBit(annotation);
    for (const SKind& kind : Kinds)
        if (kind.type & type) return kind.make(annotation);
    // `MakeFormField` leaves the widget's object at the dictionary, from where it is fetched here.
    // When it answers false, the widget goes on to the plain classes below.
    if (type == AnnotationType::Widget && MakeFormField(annotation))
        return QueryInterface<IAnnotEx>(annotation.GetDocObject());
    // Must come after the table, which has classes of their own for many markup kinds.
    if (type & AnnotationType::Markup) return new CPlainMarkup(&annotation, type);
    return new CPlainAnnot(&annotation, type);
}

} // namespace

// An object that the dictionary already has is used again, so that hosts who ask twice share one
// object and its state. The answer is null when that object isn't an annotation; callers have to
// check.
ISmartPtr<IAnnotEx> CreateAnnot(IDictionary& annotation)
{
    IRefObject* known = annotation.GetDocObject();
    return ISmartPtr<IAnnotEx>(known ? QueryInterface<IAnnotEx>(known) : MakeObject(annotation));
}

} // namespace QV::PDF
