#include "Annotations.h"

#include "pdf/annots/Design.h"
#include "pdf/annots/icons/Icons.h"
#include "pdf/annots/marks/Marks.h"
#include "pdf/annots/media/Artwork3D.h"
#include "pdf/annots/media/Media.h"
#include "pdf/annots/media/RichMedia.h"
#include "pdf/annots/texts/TextAnnots.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/document/DocProperties.h"
#include "platform/AppFactory.h"

#include <algorithm>
#include <cstdio>

namespace QV::PDF {

namespace {

/// What is done with each row: its value is set, what the getter gives is set again, or the two are compared.
enum class Step { Write, Repeat, Compare };

template<class T>
const T& Unwrap(const std::optional<T>& value)
{
    return *value;
}
template<class T>
const T& Unwrap(const T& value)
{
    return value;
}

template<class T>
bool IsSame(const T& one, const T& other)
{
    return one == other;
}
bool IsSame(const CColorValue& one, const CColorValue& other)
{
    return one.GetKind() == other.GetKind() && std::ranges::equal(one.GetFloats(), other.GetFloats());
}

/// The rows of one annotation: a setter, its getter, and a value that isn't what a missing one reads as.
class CRows {
public:
    CRows(Step step, IDocumentEx& document, std::uint32_t type) : step_(step), document_(document), type_(type) {}

    template<class I, class Getter, class Setter, class Value>
    void operator()(I& object, Getter get, Setter set, const Value& value)
    {
        ++row_;
        if (step_ == Step::Write) {
            (object.*set)(value);
        } else if (step_ == Step::Repeat) {
            const bool was_modified = document_.GetProperties().IsModified();
            (object.*set)(Unwrap((object.*get)()));
            if (!was_modified && document_.GetProperties().IsModified()) Complain("writes what it reads in");
        } else if (!IsSame(Value(Unwrap((object.*get)())), value)) {
            Complain("reads something else in");
        }
    }
    /// For setters that always write.
    template<class I, class Getter, class Setter, class Value>
    void Always(I& object, Getter get, Setter set, const Value& value)
    {
        if (step_ != Step::Repeat) (*this)(object, get, set, value);
    }

private:
    void Complain(const char* what) const { std::printf("Annotation %x %s row %u.\n", type_, what, row_); }

    Step step_;
    IDocumentEx& document_;
    std::uint32_t type_;
    std::uint32_t row_ = 0;
};

using Text = std::u16string;
const CColorValue Red(ColorKind::RGB, {1, 0, 0}), Gray(ColorKind::Gray, {0.5}), Ink(ColorKind::CMYK, {0, 0, 1, 0});
const qv_quad_list Word{{{100, 212}, {200, 212}, {100, 200}, {200, 200}}};

// One table for each class. What depends on something else stands behind it.

void Visit(CRows& rows, IAnnot& annotation)
{
    rows(annotation, &IAnnot::GetContents, &IAnnot::SetContents, Text(u"Größe"));
    rows(annotation, &IAnnot::GetName, &IAnnot::SetName, Text(u"first"));
    rows.Always(annotation, &IAnnot::GetFlags, &IAnnot::SetFlags, 4u);
    rows(annotation, &IAnnot::GetOpacity, &IAnnot::SetOpacity, 0.5);
    rows(annotation, &IAnnot::GetStructParent, &IAnnot::SetStructParent, 3);
}
void Visit(CRows& rows, IMarkupAnnot& annotation)
{
    rows(annotation, &IMarkupAnnot::GetColor, &IMarkupAnnot::SetColor, Red);
    rows(annotation, &IMarkupAnnot::GetAuthor, &IMarkupAnnot::SetAuthor, Text(u"Ada"));
    rows(annotation, &IMarkupAnnot::GetSubject, &IMarkupAnnot::SetSubject, Text(u"Maß"));
}
void Visit(CRows& rows, ITextMarkup& mark)
{
    rows(mark, &ITextMarkup::GetQuadPoints, &ITextMarkup::SetQuadPoints, Word);
}
void Visit(CRows& rows, ILink& link)
{
    rows(link, &ILink::GetPreviousURI, &ILink::SetPreviousURI, Text(u"http://example.org/"));
    rows(link, &ILink::GetHighlightMode, &ILink::SetHighlightMode, HighlightMode::Outline);
    rows(link, &ILink::GetBorderWidth, &ILink::SetBorderWidth, 2.0);
    rows(link, &ILink::GetBorderStyle, &ILink::SetBorderStyle, BorderStyle::Dashed);
    rows(link, &ILink::GetBorderColor, &ILink::SetBorderColor, Gray);
    rows(link, &ILink::GetQuadPoints, &ILink::SetQuadPoints, Word);
}
void Visit(CRows& rows, IWatermark& watermark)
{
    rows(watermark, &IWatermark::HasFixedPrint, &IWatermark::SetFixedPrint, true);
    rows(watermark, &IWatermark::GetHorizontalOffset, &IWatermark::SetHorizontalOffset, 0.25);
    rows(watermark, &IWatermark::GetVerticalOffset, &IWatermark::SetVerticalOffset, 0.5);
    rows(watermark, &IWatermark::GetMatrix, &IWatermark::SetMatrix, qv_matrix(2, 0, 0, 2, 0, 0));
}
void Visit(CRows& rows, IShapeAnnot& shape)
{
    rows(shape, &IShapeAnnot::GetBorderWidth, &IShapeAnnot::SetBorderWidth, 2.0);
    rows(shape, &IShapeAnnot::GetBorderStyle, &IShapeAnnot::SetBorderStyle, BorderStyle::Dashed);
}
void Visit(CRows& rows, IFilledShape& shape)
{
    rows(shape, &IFilledShape::GetInteriorColor, &IFilledShape::SetInteriorColor, Ink);
}
void Visit(CRows& rows, ICloudyShape& shape)
{
    rows(shape, &ICloudyShape::IsCloudy, &ICloudyShape::SetCloudy, true);
    rows(shape, &ICloudyShape::GetCloudIntensity, &ICloudyShape::SetCloudIntensity, 1.5);
}
void Visit(CRows& rows, ILineEndings& line)
{
    rows(line, &ILineEndings::GetStartEnding, &ILineEndings::SetStartEnding, LineEnding::Diamond);
    rows(line, &ILineEndings::GetEndEnding, &ILineEndings::SetEndEnding, LineEnding::ClosedArrow);
}
void Visit(CRows& rows, ILine& line)
{
    rows(line, &ILine::GetStartPoint, &ILine::SetStartPoint, qv_point(100, 300));
    rows(line, &ILine::GetEndPoint, &ILine::SetEndPoint, qv_point(300, 350));
    rows(line, &ILine::GetLeaderLineLength, &ILine::SetLeaderLineLength, -20.0);
    rows(line, &ILine::GetLeaderLineExtension, &ILine::SetLeaderLineExtension, 5.0);
    rows(line, &ILine::GetLeaderLineOffset, &ILine::SetLeaderLineOffset, 3.0);
    rows(line, &ILine::GetCaptionPosition, &ILine::SetCaptionPosition, CaptionPosition::Top);
    rows(line, &ILine::GetCaptionOffset, &ILine::SetCaptionOffset, qv_point(4, 6));
    rows(line, &ILine::GetIntent, &ILine::SetIntent, Text(u"LineDimension"));
}
void Visit(CRows& rows, IPolygonOrPolyline& polygon)
{
    rows(polygon, &IPolygonOrPolyline::GetIntent, &IPolygonOrPolyline::SetIntent, Text(u"PolygonDimension"));
}
void Visit(CRows& rows, ITextLook& text)
{
    rows(text, &ITextLook::GetFontSize, &ITextLook::SetFontSize, 14);
    rows(text, &ITextLook::GetTextColor, &ITextLook::SetTextColor, Gray);
    rows(text, &ITextLook::GetQuadding, &ITextLook::SetQuadding, 2);
}
void Visit(CRows& rows, IFreeText& text)
{
    rows(text, &IFreeText::GetTextRect, &IFreeText::SetTextRect, qv_rect(110, 410, 80, 60));
    rows(text, &IFreeText::GetRotate, &IFreeText::SetRotate, 90);
    rows(text, &IFreeText::GetIntent, &IFreeText::SetIntent, Text(u"FreeTextCallout"));
    rows(text, &IFreeText::GetLineEnding, &IFreeText::SetLineEnding, LineEnding::Circle);
}
void Visit(CRows& rows, IRedact& redaction)
{
    rows(redaction, &IRedact::GetQuadPoints, &IRedact::SetQuadPoints, Word);
    rows(redaction, &IRedact::GetMarkFillColor, &IRedact::SetMarkFillColor, Gray);
    rows(redaction, &IRedact::GetOutlineColor, &IRedact::SetOutlineColor, Red);
    rows(redaction, &IRedact::GetInteriorColor, &IRedact::SetInteriorColor, Ink);
    rows(redaction, &IRedact::GetOverlayText, &IRedact::SetOverlayText, Text(u"weg"));
    rows(redaction, &IRedact::GetRepeat, &IRedact::SetRepeat, true);
}
template<class Icon>
void VisitIcon(CRows& rows, IIconAnnot<Icon>& annotation, Icon icon)
{
    rows(annotation, &IIconAnnot<Icon>::GetIcon, &IIconAnnot<Icon>::SetIcon, icon);
}
void Visit(CRows& rows, IStickyNote& note)
{
    VisitIcon(rows, note, NoteIcon::Key);
}
void Visit(CRows& rows, IStamp& stamp)
{
    VisitIcon(rows, stamp, StampIcon::Sold);
}
void Visit(CRows& rows, IAttachment& attachment)
{
    VisitIcon(rows, attachment, AttachmentIcon::Tag);
}
void Visit(CRows& rows, ISound& sound)
{
    VisitIcon(rows, sound, SoundIcon::Mic);
}
void Visit(CRows& rows, IMovie& movie)
{
    rows(movie, &IMovie::GetTitle, &IMovie::SetTitle, Text(u"Film"));
    rows(movie, &IMovie::GetWidth, &IMovie::SetWidth, 320);
    rows(movie, &IMovie::GetHeight, &IMovie::SetHeight, 200);
    rows(movie, &IMovie::GetRotate, &IMovie::SetRotate, 90);
    rows(movie, &IMovie::GetMode, &IMovie::SetMode, PlayMode::Repeat);
}
void Visit(CRows& rows, IScreen& screen)
{
    rows(screen, &IScreen::GetTitle, &IScreen::SetTitle, Text(u"Film"));
    const ISmartPtr<IAnnotDesignEx> design = screen.GetDesign();
    rows(*design, &IAnnotDesignEx::GetBackgroundColor, &IAnnotDesignEx::SetBackgroundColor, Gray);
    rows(*design, &IAnnotDesignEx::GetBorderColor, &IAnnotDesignEx::SetBorderColor, Red);
    rows(*design, &IAnnotDesignEx::GetRotation, &IAnnotDesignEx::SetRotation, 270);
    rows(*design, &IAnnotDesignEx::GetIconScaling, &IAnnotDesignEx::SetIconScaling, IconScaling::WhenBigger);
    rows(*design, &IAnnotDesignEx::IsIconProportional, &IAnnotDesignEx::SetIconProportional, false);
    rows(*design, &IAnnotDesignEx::GetIconAlignment, &IAnnotDesignEx::SetIconAlignment, qv_point(0, 1));
}
void Visit(CRows& rows, I3DArtwork& artwork)
{
    rows(artwork, &I3DArtwork::GetInteractive, &I3DArtwork::SetInteractive, false);
    rows(artwork, &I3DArtwork::Get3DBox, &I3DArtwork::Set3DBox, qv_rect(-10, -20, 20, 40));
}
void Visit(CRows& rows, IRichMedia& media)
{
    const SRichMediaSettings settings{
        Activation::PageOpened, Deactivation::PageInvisible, Animation::Linear, 3, 2, true, true, true, true};
    rows(media, &IRichMedia::GetSettings, &IRichMedia::SetSettings, settings);
}

/// Calls the tables of all classes that the annotation belongs to.
template<class... Classes>
void VisitAll(CRows& rows, IAnnot& annotation)
{
    const auto visit = [&]<class I>(I* object) {
        if (object) Visit(rows, *object);
    };
    (visit(QueryInterface<Classes>(&annotation)), ...);
}

void VisitPage(IDocumentEx& document, Step step)
{
    const ISmartPtr<IAnnotsEx> annotations = document.GetPages()->GetPage(0)->GetAnnots();
    for (std::uint32_t index = 0; index < annotations->GetCount(); ++index) {
        const ISmartPtr<IAnnot> annotation = annotations->GetItem(index);
        CRows rows(step, document, annotation->GetType());
        VisitAll<IAnnot, IMarkupAnnot, ITextMarkup, ILink, IWatermark, IShapeAnnot, IFilledShape, ICloudyShape,
                 ILineEndings, ILine, IPolygonOrPolyline, ITextLook, IFreeText, IRedact, IStickyNote, IStamp,
                 IAttachment, ISound, IMovie, IScreen, I3DArtwork, IRichMedia>(rows, *annotation);
    }
}

/// What comes in lists, or as several values at once.
void AddPoints(IAnnot& annotation)
{
    const qv_point points[] = {{100, 500}, {200, 500}, {150, 580}};
    if (auto* polygon = QueryInterface<IPolygonOrPolyline>(&annotation))
        for (const qv_point& point : points) polygon->InsertPoint(polygon->GetCount(), point);
    if (auto* ink = QueryInterface<IInkEx>(&annotation)) ink->AddStroke(points);
    if (auto* shape = QueryInterface<ISquareOrCircle>(&annotation)) shape->SetRectDifferences(1, 2, 3, 4);
    if (auto* caret = QueryInterface<ICaret>(&annotation)) caret->SetRectDifferences(1, 2, 3, 4);
}

} // namespace

void WriteAnnotations(IApplication& application)
{
    const ISmartPtr<IDocumentEx> document = application.GetFactory().CreatePDFDocument();
    const ISmartPtr<IPageEx> page = document->GetPages()->AddPage();
    page->SetMediaBox({0, 0, 600, 800});
    for (std::uint32_t type = 1; type < AnnotationType::Reply; type <<= 1) {
        if (type & (AnnotationType::Popup | AnnotationType::Widget)) continue;
        const ISmartPtr<IAnnot> annotation = page->GetAnnots()->CreateItem(type);
        annotation->SetRect({100, 400, 200, 100});
        AddPoints(*annotation);
    }
    VisitPage(*document, Step::Write);
    document->SaveToFile(u"annotations.pdf");

    const ISmartPtr<IDocumentEx> saved = application.GetFactory().CreatePDFDocument();
    saved->LoadFromFile(u"annotations.pdf", 1 << 20);
    VisitPage(*saved, Step::Compare);
    VisitPage(*saved, Step::Repeat);
    std::printf("%u annotations\n", saved->GetPages()->GetPage(0)->GetAnnots()->GetCount());
}

} // namespace QV::PDF
