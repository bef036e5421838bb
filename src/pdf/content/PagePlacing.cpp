// New content around what a page shows already.
//
// The old content streams stay as they are: shared, damaged or huge, they are never rewritten. Two streams around them
// keep their graphics state to themselves.
#include "pdf/content/PDFGraphics.h"
#include "pdf/content/Page.h"
#include "pdf/core/StreamData.h"
#include "pdf/core/ValueConversions.h"

namespace QV::PDF {

using namespace Content;

namespace {

/// Stands at the start of pages that were wrapped already. Older documents have it too.
constexpr std::string_view WrapMarker = "qvstart";

// Looks for the marker in the first stream only. Any doubt counts as not wrapped: the page then
// gets one more pair of streams around it, which does no harm.
bool IsWrapped(IArray& streams)
{
    // The stream with the marker is short. A longer first stream is page content and is not worth
    // decoding.
    constexpr std::uint64_t most = 2000;
    IStreamObject* first = streams.GetCount() ? streams.GetStream(0) : nullptr;
    if (!first || !first->GetDataSlot() || first->GetDataSlot()->GetSize() > most) return false;
    try {
        const auto content = MakeRef<CContentStream>(first->GetDecodedData(), nullptr);
        const auto is_marker = [](const IOperator* op) {
            return op->GetId() == OperatorId::MP && static_cast<const Operator_MP*>(op)->tag == WrapMarker;
        };
        const auto& operators = content->GetOperators();
        return std::any_of(operators.begin(), operators.end(), is_marker);
    } catch (const CException&) {
        return false;
    }
}

} // namespace

// Call this before "Contents" is rearranged. The changes below build on the streams, and operators
// still waiting in memory would be missing there.
void CPage::FlushUnrecorded()
{
    // What was changed before belongs to no step that could be undone now.
    const ISmartPtr<IUndoPDFOperation> scope = BeginUndoOperation(&GetObject());
    Flush();
}

IArray& CPage::MakeContentArray()
{
    IObject* raw = GetObject().GetRaw("Contents");
    // Only a direct array is surely this page's own. One with an object number may serve other
    // pages too, so its elements are copied to a new array and the shared one stays as it is. A
    // single stream becomes an array of one, and a page without content gets an empty array.
    if (IArray* own = As<IArray>(raw); own && !own->IsIndirect()) return *own;
    IArray* streams = GetFactory().MakeArray();
    IObject* old = ResolveObject(raw);
    if (IArray* shared = As<IArray>(old)) {
        for (IObject* element : shared->GetElements()) streams->Add(element);
    } else if (As<IStreamObject>(old)) {
        streams->Add(GetFactory().MakeReference(old));
    }
    GetObject().Set("Contents", streams);
    return *streams;
}

// Returns a reference to a new stream, ready to be put into the array of "Contents".
IObject* CPage::MakeContentPart(const CContentStream& content)
{
    const StreamPtr data = CreateMemoryStream();
    // Other programs join the parts of a page without a blank.
    data->Write("\n", 1);
    const StreamPtr text = content.Write();
    CopyStreamRange(*text, *data, text->GetSize());
    return GetFactory().MakeReference(WriteStreamData(GetService(), data));
}

// The first stamp on a page turns [old] into [before, old, after + stamp]. A second one finds the
// marker and balanced states and is just added at the end, so wrappers do not pile up with each
// stamp.
void CPage::AddContent(CContentStream& content, bool under)
{
    FlushUnrecorded();
    const ISmartPtr<CContentStream> old = GetContentStream();
    // Taken before the array changes, because it has to describe the old content without the new
    // parts.
    const CContentStream::Nesting nesting = old->GetNesting();
    IArray& streams = MakeContentArray();
    if (under) {
        streams.Insert(MakeContentPart(content), 0);
        return;
    }
    // An empty list proves an empty page only if reading succeeded. A damaged page may show
    // something that is not in the list, and is wrapped.
    const bool is_empty = old->IsValid() && old->GetOperators().empty();
    if (!is_empty && !(nesting.IsBalanced() && IsWrapped(streams))) {
        CContentStream before, after;
        before.Add<Operator_MP>(WrapMarker);
        nesting.Open(before);
        nesting.Close(after);
        // The closing operators go ahead of the new content in the same stream, so it is drawn
        // after the old state was restored.
        after.MoveOperatorsTo(content, true);
        streams.Insert(MakeContentPart(before), 0);
    }
    streams.Add(MakeContentPart(content));
}

// `matrix` works around the object's own centre, and the result is then moved to the centre of the
// page. An image of 300 by 200 with a neutral matrix on a page of 600 by 800 covers 150 to 450
// across and 300 to 500 upwards.
void CPage::PlaceXObject(IStreamObject& object, const qv_matrix& matrix, bool under)
{
    const bool is_image = object.GetNameValue("Subtype") == "Image";
    qv_rect area(0, 0, 1, 1);
    qv_matrix place;
    if (is_image) {
        // Images are drawn in a unit square, so this centres the square and gives it one unit per
        // pixel.
        place = qv_matrix::Translation(-0.5, -0.5) *
                qv_matrix::Scaling(object.GetNumber("Width", 0), object.GetNumber("Height", 0));
    } else {
        area = ArrayToRect(object.GetArray("BBox"));
        // A form is shown through its own matrix, so its box has to be measured after that.
        area.Transform(ArrayToMatrix(object.GetArray("Matrix")));
        place = qv_matrix::Translation(-area.GetCenter().x, -area.GetCenter().y);
    }
    place *= matrix;
    // A page without a size takes that of the first thing it shows.
    if (!GetObject().Get("Contents") && GetMediaBox().IsEmpty()) {
        area.Transform(place);
        GetObject().Set("MediaBox", RectToArray(GetFactory(), {0, 0, area.width, area.height}));
    }
    // Asked only now, since the media box may have been set just above.
    const qv_point center = GetBoxRect().GetCenter();
    place *= qv_matrix::Translation(center.x, center.y);
    const auto graphics = MakeRef<CPDFGraphics>(GetObject());
    graphics->DrawXObject(object, &place, nullptr, true);
    AddContent(graphics->GetContent(), under);
}

void CPage::TransformContent(const qv_matrix& matrix)
{
    FlushUnrecorded();
    if (!GetObject().Get("Contents")) return;
    const CContentStream::Nesting nesting = GetContentStream()->GetNesting();
    CContentStream before, after;
    nesting.Open(before);
    // Stands behind the opening operators, so that the closing ones undo the matrix and later
    // additions to the page are not transformed.
    before.AddMatrix<Operator_cm>(matrix);
    nesting.Close(after);
    IArray& streams = MakeContentArray();
    streams.Insert(MakeContentPart(before), 0);
    streams.Add(MakeContentPart(after));
}

void CPage::Transform(double scale_x, double scale_y)
{
    // Checked before anything is flushed or changed.
    if (IsNearZero(scale_x) || IsNearZero(scale_y)) ThrowError(Error::InvalidParam);
    TransformContent(qv_matrix::ScalingAt(GetBoxRect().GetCenter(), scale_x, scale_y));
}

void CPage::RotateContent(double degrees)
{
    TransformContent(qv_matrix().RotateAt(GetBoxRect().GetCenter(), degrees, true));
}

} // namespace QV::PDF
