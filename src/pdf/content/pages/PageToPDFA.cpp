// What PDF/A asks of a single page.
#include "pdf/content/Page.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/core/document/CatalogToPDFA.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

namespace {

/// The kinds that the first part of the standard knows, and those of the later ones. An answer is as good as its own
/// kind: what people wrote to each other belongs into the archive.
constexpr std::uint32_t OldAnnotations = 0x70EF3F;
constexpr std::uint32_t NewAnnotations = 0x71FFFF | AnnotationType::Watermark | AnnotationType::Redact;

/// What they show stays as a part of the page. An annotation takes its window and the answers to it along, wherever in
/// the list they stand.
void RemoveForbiddenAnnotations(IPageEx& page, std::uint32_t allowed, IPDFAContext& context)
{
    const auto find_place = [&](auto is_wanted) -> std::optional<std::uint32_t> {
        const IArray* annotations = page.GetDictionary().GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
            if (is_wanted(annotations->GetDictionary(index))) return index;
        return std::nullopt;
    };
    const auto is_forbidden = [&](IDictionary* annotation) {
        return !annotation || !(GetSubtypeBit(*annotation) & allowed);
    };
    while (const auto place = find_place(is_forbidden)) {
        IDictionary* annotation = page.GetDictionary().GetArray("Annots")->GetDictionary(*place);
        if (annotation) page.Flatten(0, annotation);
        const auto left = find_place([&](const IDictionary* other) { return other == annotation; });
        if (left) page.GetDictionary().GetArray("Annots")->Remove(*left);
        context.ReportError(PDFAMessage::Warning | PDFASubject::AnnotKind);
    }
}

/// With all that the page shows.
void MultiplySize(IPageEx& page, double factor)
{
    IDictionary& dictionary = page.GetDictionary();
    CObjectStorage& storage = dictionary.GetFactory();
    // Annotations follow content alone.
    if (!dictionary.Get("Contents"))
        dictionary.Set("Contents",
                       storage.MakeReference(WriteStreamData(dictionary.GetOwner(), CreateMemoryStream(" ", 1))));
    const qv_point center = page.GetBoxRect().GetCenter();
    page.Transform(factor, factor, true);
    for (const std::string_view key : {"MediaBox", "CropBox", "BleedBox", "TrimBox", "ArtBox"})
        if (IArray* box = GetInherited<IArray>(&dictionary, key)) {
            qv_rect area = ArrayToRect(box);
            area.Transform(qv_matrix::ScalingAt(center, factor, factor));
            dictionary.Set(key, RectToArray(storage, area));
        }
}

bool HasReferences(const IArray& box)
{
    for (std::uint32_t index = 0; index < box.GetCount(); ++index)
        if (box.GetRaw(index)->GetType() == ObjectType::Indirect) return true;
    return false;
}

/// Boxes without an area, or with one that archives don't take, become what is shown of the page. All get plain
/// numbers: some readers take references there for 0. False when there was nothing to mend.
bool MendBoxes(IPageEx& page)
{
    constexpr double smallest = 3, largest = 14400;
    IDictionary& dictionary = page.GetDictionary();
    const qv_rect shown = page.GetBoxRect();
    bool has_changed = false;
    for (const std::string_view key : {"MediaBox", "CropBox", "BleedBox", "TrimBox", "ArtBox"}) {
        const bool is_media = key == "MediaBox";
        IArray* box = GetInherited<IArray>(&dictionary, key);
        if (!box && !is_media) continue;
        const qv_rect area = ArrayToRect(box);
        const auto [low, high] = std::minmax(area.width, area.height);
        const bool is_odd = area.IsEmpty() || (!is_media && (low < smallest || high > largest));
        if (!is_odd && !HasReferences(*box)) continue;
        dictionary.Set(key, RectToArray(dictionary.GetFactory(), is_odd ? shown : area));
        has_changed = true;
    }
    return has_changed;
}

} // namespace

void CPage::ConvertToPDFA(IPDFAContext& context)
{
    CommitRichContent();
    IDictionary& page = GetObject();
    const auto remove = [&](std::string_view key, std::uint32_t message) {
        if (page.Remove(key)) context.ReportError(message);
    };
    remove("Metadata", PDFAMessage::Warning | PDFASubject::Metadata);
    if (MendBoxes(*this)) context.ReportError(PDFAMessage::Warning | PDFASubject::Other);
    // The first part of the standard knows no such entry, but the page must keep its size. Large plans need it later
    // on.
    const double unit = GetUserUnit();
    if (unit != 1 && context.GetLevel() >> 4 == 1) MultiplySize(*this, unit);
    if (unit == 1 || context.GetLevel() >> 4 == 1) remove("UserUnit", PDFAMessage::Warning | PDFASubject::PageUnit);
    remove("PresSteps", PDFAMessage::Warning | PDFASubject::PresentationSteps);

    const bool is_first_part = context.GetLevel() >> 4 == 1;
    if (is_first_part) {
        IDictionary* group = page.GetDictionary("Group");
        if (group && group->GetNameValue("S") == "Transparency")
            remove("Group", PDFAMessage::Warning | PDFASubject::Transparency);
        if (IDictionary* actions = page.GetDictionary("AA"))
            for (const std::string_view key : {"O", "C"}) RemoveDisallowedActions(*actions, key, context);
    } else {
        remove("AA", PDFAMessage::Warning | PDFASubject::PageActions);
    }
    RemoveForbiddenAnnotations(*this, is_first_part ? OldAnnotations : NewAnnotations, context);
    const IArray* annotations = page.GetArray("Annots");
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
        if (const auto annotation = CreateAnnot(*annotations->GetDictionary(index))) annotation->ConvertToPDFA(context);

    context.WalkPage(page);
}

} // namespace QV::PDF
