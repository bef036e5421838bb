#include "pdf/transform/archives/BlendingCover.h"

#include "pdf/content/PagesEx.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/interpreter/ContentBounds.h"
#include "pdf/content/operators/ContentResources.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/CutPages.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"

#include <cmath>

namespace QV::PDF {

using namespace Content;

namespace {

/// Pixels for a unit of the page.
double GetPictureScale(const qv_rect& area)
{
    constexpr double most_pixels = 3e7;
    return std::min(300 / 72., std::sqrt(most_pixels / area.GetArea()));
}

/// As it looks on white paper, and as sharp as that place needs it.
void ReplaceByPicture(IStreamObject& stream, const qv_rect& place)
{
    const ISmartPtr<IXOFormEx> form = CXOForm::FromObject(&stream);
    const qv_rect box = form ? form->GetBBox() : qv_rect();
    if (box.IsEmpty() || place.IsEmpty()) return;
    const double scale = GetPictureScale(place) * std::sqrt(place.GetArea() / box.GetArea());
    const qv_matrix matrix(scale, 0, 0, -scale, -box.x * scale, (box.y + box.height) * scale);
    const CWholePages whole(stream.GetOwner());
    const auto picture = ISmartPtr<Graphics::IBitmapDataEx>(
        QueryInterface<Graphics::IBitmapDataEx>(form->RenderToBitmap({}, &matrix, 0).Get()));
    whole.Check();
    const ISmartPtr<IXOImage> image =
        stream.GetOwner().GetDocProps().CreateImageFromBitmap(picture, ImageFilter::Flate, 0, false);

    for (const std::string_view key : {"Resources", "Group"}) stream.Remove(key);
    const std::string name =
        CContentResources(stream).AddResource(Resource::XObject, &QueryInterface<IDocObject>(image.Get())->GetObject());
    const auto content = MakeRef<CContentStream>();
    content->AddMatrix<Operator_cm>({box.width, 0, 0, box.height, box.x, box.y});
    content->Add<Operator_Do>(name);
    WriteStreamData(stream.GetOwner(), content->Write(), &stream);
}

/// A field can't become a part of the page.
void CoverBlendingWidget(IDictionary& widget)
{
    const IDictionary* appearances = widget.GetDictionary("AP");
    IObject* normal = appearances ? appearances->Get("N") : nullptr;
    std::vector<IStreamObject*> forms{As<IStreamObject>(normal)};
    if (IDictionary* states = As<IDictionary>(normal))
        for (const auto& entry : states->GetEntries()) forms.push_back(As<IStreamObject>(ResolveObject(entry.value)));
    for (IStreamObject* form : forms)
        if (form && CanBlend(form->GetDictionary("Resources")))
            ReplaceByPicture(*form, ArrayToRect(widget.GetArray("Rect")));
}

void FlattenBlendingAnnotations(IPageEx& page)
{
    const IArray* annotations = page.GetDictionary().GetArray("Annots");
    std::vector<IDictionary*> found;
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        constexpr std::uint32_t kept = AnnotationType::Widget | AnnotationType::Link | AnnotationType::Popup;
        const std::uint32_t type = annotation ? GetAnnotTypeBit(*annotation) : 0;
        if (type == AnnotationType::Widget) CoverBlendingWidget(*annotation);
        if (!annotation || type & kept) continue;
        const IDictionary* appearances = annotation->GetDictionary("AP");
        const IStreamObject* form = appearances ? appearances->GetStream("N") : nullptr;
        const bool is_drawn_by_viewer = !form && annotation->GetNumber("CA", 1) < 1;
        if (is_drawn_by_viewer || (form && CanBlend(form->GetDictionary("Resources")))) found.push_back(annotation);
    }
    for (IDictionary* annotation : found) page.Flatten(0, annotation);
}

/// Where something can be painted that leaves what follows alone.
struct SGap {
    std::size_t index = 0;
    /// User space there.
    qv_matrix matrix;
};

/// The first one behind an operator where no state, text or mark is open; nothing when only the end is left. A clip
/// that nobody takes off would cut what is painted there.
std::optional<SGap> FindGap(const CContentStream& content, std::uint32_t behind)
{
    const std::vector<IOperator*>& operators = content.GetOperators();
    std::vector<qv_matrix> outer;
    qv_matrix matrix;
    std::uint32_t marks = 0;
    for (std::size_t index = 0; index < operators.size(); ++index) {
        const IOperator& op = *operators[index];
        switch (op.GetId()) {
        case OperatorId::q: outer.push_back(matrix); break;
        case OperatorId::Q:
            if (outer.empty()) return std::nullopt;
            matrix = outer.back();
            outer.pop_back();
            break;
        case OperatorId::cm: matrix = static_cast<const Operator_cm&>(op).GetMatrix() * matrix; break;
        case OperatorId::W:
        case OperatorId::W_a:
            if (outer.empty()) return std::nullopt;
            break;
        case OperatorId::BMC:
        case OperatorId::BDC: ++marks; break;
        case OperatorId::EMC:
            if (marks) --marks;
            break;
        default: break;
        }
        const bool is_end = op.GetId() == OperatorId::Q || op.GetId() == OperatorId::EMC;
        if (index >= behind && is_end && outer.empty() && !marks && matrix.IsInvertible())
            return SGap{index + 1, matrix};
    }
    return std::nullopt;
}

/// What the page shows in a part of it.
ISmartPtr<IXOImage> TakePicture(IPageEx& page, const qv_rect& area)
{
    const double scale = GetPictureScale(area);
    IDictionary& dictionary = page.GetDictionary();
    CObjectStorage& storage = dictionary.GetFactory();
    IObject* box = dictionary.GetRaw("CropBox");
    dictionary.Set("CropBox", RectToArray(storage, area));
    const auto restore = [&] {
        if (box)
            dictionary.Set("CropBox", box);
        else
            dictionary.Remove("CropBox");
    };
    const qv_matrix matrix(scale, 0, 0, -scale, -area.x * scale, (area.y + area.height) * scale);
    const CWholePages whole(dictionary.GetOwner());
    ISmartPtr<Graphics::IBitmapDataEx> picture;
    try {
        picture = ISmartPtr<Graphics::IBitmapDataEx>(
            QueryInterface<Graphics::IBitmapDataEx>(page.RenderToBitmap({}, &matrix, 0, 0).Get()));
    } catch (...) {
        restore();
        throw;
    }
    restore();
    whole.Check();
    return dictionary.GetOwner().GetDocProps().CreateImageFromBitmap(picture, ImageFilter::Flate, 0, false);
}

} // namespace

bool CoverBlending(IPageEx& page)
{
    FlattenBlendingAnnotations(page);
    const ISmartPtr<CContentStream> content = page.GetContentStream();
    IDictionary& dictionary = page.GetDictionary();
    const CWholePages whole(dictionary.GetOwner());
    const auto found = FindBlending(content, dictionary, page.GetResourceDictionary(), page.GetBoxRect());
    whole.Check();
    if (!found) return false;

    std::vector<IOperator*>& operators = content->GetOperators();
    const std::optional<SGap> gap = FindGap(*content, found->last_operator);
    const std::size_t place = gap ? gap->index : operators.size();
    const std::vector<IOperator*> rest(operators.begin() + std::ptrdiff_t(place), operators.end());
    operators.resize(place);
    ISmartPtr<IXOImage> picture;
    try {
        picture = TakePicture(page, found->area);
    } catch (...) {
        operators.insert(operators.end(), rest.begin(), rest.end());
        throw;
    }

    CContentResources resources(dictionary);
    const std::string name =
        resources.AddResource(Resource::XObject, &QueryInterface<IDocObject>(picture.Get())->GetObject());
    if (!gap) {
        const auto start = MakeRef<CContentStream>();
        const CContentStream::Nesting nesting = content->GetNesting();
        nesting.Open(*start);
        nesting.Close(*content);
        start->MoveOperatorsTo(*content, true);
    }
    content->AddMark<Operator_BDC>("Artifact", *dictionary.GetFactory().MakeDictionary());
    content->Add<Operator_q>();
    if (gap) content->AddMatrix<Operator_cm>(gap->matrix.GetInverse());
    const qv_rect& area = found->area;
    content->AddMatrix<Operator_cm>({area.width, 0, 0, area.height, area.x, area.y});
    content->Add<Operator_Do>(name);
    content->Add<Operator_Q>();
    content->Add<Operator_EMC>();
    operators.insert(operators.end(), rest.begin(), rest.end());
    content->SetModified(true);
    QueryInterface<IDocObject>(&page)->Flush();
    return true;
}

} // namespace QV::PDF
