#include "pdf/transform/archives/PDFAConverter.h"

#include "base/Unicode.h"
#include "fonts/embedding/FontUsage.h"
#include "pdf/content/Page.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/xoforms/BorrowedNames.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/CatalogToPDFA.h"
#include "pdf/core/document/CutPages.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/actions/Outline.h"
#include "pdf/navigation/files/EmbeddedFiles.h"
#include "pdf/transform/archives/BlendingCover.h"
#include "pdf/transform/archives/ContentToPDFA.h"
#include "pdf/transform/archives/EntriesToPDFA.h"
#include "pdf/transform/archives/LayersToPDFA.h"
#include "pdf/transform/archives/MissingGlyphs.h"
#include "platform/Log.h"

namespace QV::PDF {

using Content::CContentStream;

namespace {

bool IsValidBlendMode(std::uint32_t level, std::string_view mode)
{
    if (mode == "Normal" || mode == "Compatible") return true;
    return level >> 4 > 1 && Content::BlendModeFromName(mode) != -1;
}

/// For forms, cells, and fonts whose glyphs are content.
bool DrawsWithNames(IDictionary& drawn)
{
    const auto uses_resources = [](IObject* stream) {
        const ISmartPtr<IXOFormEx> form = CXOForm::FromObject(stream);
        return form && UsesResources(*form->GetContentStream());
    };
    if (drawn.GetType() == ObjectType::Stream) return uses_resources(&drawn);
    IDictionary* glyphs = drawn.GetDictionary("CharProcs");
    return glyphs && std::ranges::any_of(glyphs->GetEntries(), uses_resources, &IDictEntries::Entry::value);
}

} // namespace

CPDFAConverter::CPDFAConverter(CDocProps& properties, std::uint32_t level, IPDFAMessages* messages)
    : properties_(properties),
      level_(level),
      messages_(messages)
{}

void CPDFAConverter::ReportError(std::uint32_t message)
{
    const std::uint32_t number = message & 0xFFF;
    if (message & PDFAMessage::Error)
        Log::WriteLine(2, "PDF/A error: ", number);
    else if (message & PDFAMessage::Warning)
        Log::WriteLine(4, "PDF/A warning: ", number);
    if (messages_ && !messages_->OnMessage(message)) ThrowError(Error::BreakProcessing);
    if (message & PDFAMessage::Error) ThrowError(Error::NonConform);
}

void CPDFAConverter::Run()
{
    ReportError(PDFAMessage::Information | 1);
    try {
        // Of what stands behind a cut nobody knows the fonts, nor whether it blends.
        const CWholePages whole(GetService());
        ConvertDocument();
        whole.Check();
    } catch (const CException& error) {
        switch (error.GetCode()) {
        // What a damaged file makes of its parts.
        case Error::InvalidFormat:
        case Error::InvalidParam:
        case Error::InvalidUse:
        case Error::OutOfRange: Refuse(PDFASubject::Other); break;
        default: throw;
        }
    }
    ReportError(PDFAMessage::Information | 2);
}

void CPDFAConverter::ConvertDocument()
{
    ConvertCatalogToPDFA(properties_, *this);
    colors_.ReadIntent();

    if (const auto outlines = properties_.GetOutlines()) outlines->RepairForPDFA(*this);
    if (!IsFirstPart())
        ConvertLayerConfigurations(properties_.GetCatalog(), *this);
    else if (const auto layers = properties_.GetLayers())
        layers->RemoveAllForPDFA(*this);
    // All pages first: they may share what blends, and the first one that is converted takes it from the others.
    if (IsFirstPart())
        for (IDictionary* page : properties_.GetPageList())
            if (const ISmartPtr<IPageEx> object = CPage::FromObject(page); object && CoverBlending(*object))
                Warn(PDFASubject::Transparency);
    if (const auto files = properties_.GetEmbeddedFiles()) files->RepairForPDFA(*this);
    properties_.GetFormFields()->ConvertToPDFA(*this);
    for (IDictionary* page : properties_.GetPageList()) {
        pages_.insert(page);
        const ISmartPtr<IPageEx> object = CPage::FromObject(page);
        if (!object) ThrowError(Error::InvalidFormat);
        const double unit = object->GetUserUnit();
        if (IsFirstPart() && unit != 1)
            enlarged_pages_[page] = qv_matrix::ScalingAt(object->GetBoxRect().GetCenter(), unit, unit);
        object->ConvertToPDFA(*this);
        CheckPageSize(*object);
    }
    RemoveInheritedResources();
    RemoveUnfitForms();
    ConvertFonts();
    properties_.GetObject().Walk(*this, WalkFlag::FlushWrappers);
    files_.Convert();
    if (IsFirstPart()) return;
    if (inks_.DescribeMixed()) Warn(PDFASubject::Inks);
    if (!inks_.AreConsistent()) Refuse(PDFASubject::Inks);
}

/// Each page has its own by now.
void CPDFAConverter::RemoveInheritedResources()
{
    CVisitedSet<const IObject*> visited;
    for (const IDictionary* page : properties_.GetPageList())
        for (IDictionary* node = page->GetDictionary("Parent"); node && visited.Enter(node);
             node = node->GetDictionary("Parent"))
            node->Remove("Resources");
}

void CPDFAConverter::CheckPageSize(const IPageEx& page)
{
    constexpr double smallest = 3, largest = 14400;
    if (IsFirstPart()) return;
    for (const qv_rect& box : {page.GetMediaBox(), page.GetBoxRect()}) {
        const auto [low, high] = std::minmax(box.width, box.height);
        if (low < smallest || high > largest) Refuse(PDFASubject::Other);
    }
}

// All at once: fonts share programs, and may be of another kind afterwards.
void CPDFAConverter::ConvertFonts()
{
    CFontUsageCollector collector(GetService(), {}, this);
    collector.CollectDocument();
    for (const CFontUsageCollector::Usage& usage : collector.GetUsages())
        for (const ISmartPtr<IFontEx>& font : usage.fonts) font->ConvertForPDFA(*this, usage);
}

void CPDFAConverter::WalkPage(IDictionary& page)
{
    CopyInheritedAttributes(page);
    IDictionary& resources = EnsureDictionary(page, "Resources", false);
    const ISmartPtr<IPageEx> object = CPage::FromObject(&page);
    const ISmartPtr<CContentStream> content = object->GetContentStream();
    const std::uint32_t colors = ConvertContent(content, page);
    if (content->IsModified()) QueryInterface<IDocObject>(object.Get())->Flush();
    ConvertGroup(page);
    colors_.Cover(resources, colors);
    resources_.WalkPage(page, true);
}

std::uint32_t CPDFAConverter::ConvertContent(const ISmartPtr<CContentStream>& content, IDictionary& owner)
{
    // Whatever is left out shows, or hides, something else.
    if (!content->IsValid() || !HasWholeContent(owner)) {
        unfit_.insert(&owner);
        return 0;
    }
    IDictionary* resources = owner.GetDictionary("Resources");
    if (RemoveMissingGlyphs(content, owner, resources)) {
        // Forms and appearances are converted with the first page that has them.
        Log::WriteLine(3, "PDF/A: letters that no font shows are gone from page ", std::uint64_t(pages_.size()));
        Warn(PDFASubject::MissingGlyph);
    }
    const SContentForPDFA result = ConvertContentToPDFA(*content, GetService(), level_ >> 4);
    for (const std::uint32_t message : result.messages) ReportError(message);
    const IDictionary* drawings = resources ? resources->GetDictionary("XObject") : nullptr;
    for (const std::string& name : result.drawn)
        if (drawings) drawn_.insert(drawings->Get(name));
    if (result.is_beyond_bounds) unfit_.insert(&owner);
    return result.device_colors;
}

void CPDFAConverter::RemoveUnfitForms()
{
    if (unfit_.empty()) return;
    std::set<const IObject*> removed;
    for (IDictionary* drawings : drawings_) {
        std::vector<std::string> names;
        for (const auto& entry : drawings->GetEntries()) {
            const IObject* form = ResolveObject(entry.value);
            if (!unfit_.contains(form) || drawn_.contains(form)) continue;
            names.emplace_back(entry.key);
            removed.insert(form);
        }
        for (const std::string& name : names) drawings->Remove(name);
    }
    if (removed != unfit_) Refuse(PDFASubject::Other);
    Warn(PDFASubject::Other);
}

/// Some things have resources of their own, and still use those of whoever shows them.
static void FillGaps(IDictionary& drawn, IDictionary& resources)
{
    if (drawn.GetType() != ObjectType::Stream) return;
    CContentResources own(drawn);
    // What draws itself shows nothing there.
    for (const auto& [category, borrowed] : std::set(FindBorrowedNames(drawn, resources)))
        if (CContentResources::Find(&resources, category, borrowed) != &drawn)
            own.TakeBorrowed(resources, category, borrowed);
}

// Readers disagree on whose resources things without any draw with.
bool CPDFAConverter::OnResources(IDictionary& resources)
{
    for (const std::string_view category : {"XObject", "Pattern", "Font"}) {
        IDictionary* entries = resources.GetDictionary(category);
        if (!entries) continue;
        if (category == "XObject") drawings_.push_back(entries);
        for (const auto& entry : entries->GetEntries()) {
            IDictionary* drawn = AsDictionary(ResolveObject(entry.value));
            const std::string_view kind = drawn ? drawn->GetNameValue("Subtype") : std::string_view();
            if (drawn && drawn->GetDictionary("Resources") && kind != "Image" && completed_.Enter(drawn))
                FillGaps(*drawn, resources);
            if (!drawn || drawn->GetDictionary("Resources")) continue;
            const bool draws =
                category == "Font" ? kind == "Type3" : drawn->GetType() == ObjectType::Stream && kind != "Image";
            if (!draws) continue;
            if (!DrawsWithNames(*drawn)) {
                drawn->Set("Resources", drawn->GetFactory().MakeDictionary());
                continue;
            }
            CContentResources own(*drawn);
            own.KeepBorrowed(&resources);
            // What draws itself shows nothing there.
            own.RemoveResource(category == "Font"      ? Resource::Font
                               : category == "Pattern" ? Resource::Pattern
                                                       : Resource::XObject,
                               std::string(entry.key));
        }
    }
    colors_.CoverOwn(resources);
    return true;
}

bool CPDFAConverter::OnExtGState(IDictionary& settings)
{
    if (!IsValidRenderingIntent(settings.Get("RI"))) Remove(settings, "RI", PDFASubject::RenderingIntent);
    if (settings.Get("BM") && !IsValidBlendMode(level_, settings.GetNameValue("BM"))) ConvertBlendMode(settings);
    for (const std::string_view key : {"TR", "HTP", "HT"}) Remove(settings, key, PDFASubject::DeviceSettings);
    if (settings.Get("TR2") && settings.GetNameValue("TR2") != "Default")
        Remove(settings, "TR2", PDFASubject::DeviceSettings);
    if (!IsFirstPart()) {
        Remove(settings, "OPM", PDFASubject::OverprintMode);
        return true;
    }
    Remove(settings, "SMask", PDFASubject::SoftMask);
    Remove(settings, "CA", PDFASubject::Transparency);
    Remove(settings, "ca", PDFASubject::Transparency);
    return true;
}

// Of several modes readers take the first one that they know.
void CPDFAConverter::ConvertBlendMode(IDictionary& settings)
{
    std::string mode;
    const IArray* modes = settings.GetArray("BM");
    for (std::uint32_t index = 0; modes && mode.empty() && index < modes->GetCount(); ++index)
        if (const IName* name = modes->GetName(index); name && IsValidBlendMode(level_, name->GetName()))
            mode = name->GetName();
    if (mode.empty())
        settings.Remove("BM");
    else
        settings.Set("BM", settings.GetFactory().MakeName(mode));
    Warn(PDFASubject::DeviceSettings);
}

bool CPDFAConverter::OnXObject(IStreamObject& object)
{
    if (const ISmartPtr<IXOImage> image = CXOImage::FromObject(&object))
        image->ConvertToPDFA(*this);
    else
        ConvertForm(object);
    return true;
}

void CPDFAConverter::ConvertForm(IStreamObject& stream)
{
    const ISmartPtr<IXOFormEx> form = CXOForm::FromObject(&stream);
    if (!form) ThrowError(Error::InvalidFormat);
    form->ConvertToPDFA(*this);
    ConvertGroup(stream);
    const std::uint32_t colors = ConvertContent(form->GetContentStream(), stream);
    QueryInterface<IDocObject>(form.Get())->Flush();
    // Glyphs have those of their font, as long as they bring none.
    if (stream.GetDictionary("Resources") || !colors_.IsCovered(colors))
        colors_.Cover(EnsureDictionary(stream, "Resources", false), colors);
}

void CPDFAConverter::ConvertGroup(IDictionary& owner)
{
    if (IDictionary* group = owner.GetDictionary("Group")) colors_.ConvertSpace(*group, "CS");
}

/// The walk goes only where somebody has been before.
static void LoadChildren(IObject& container)
{
    const auto load = [](IObject* value) { (void)ResolveObject(value); };
    if (IArray* array = As<IArray>(&container))
        for (IObject* value : array->GetElements()) load(value);
    if (IDictionary* dictionary = AsDictionary(&container))
        for (const auto& entry : dictionary->GetEntries()) load(entry.value);
}

/// Pages that were removed stay in the file as long as tags or bookmarks lead to them.
void CPDFAConverter::EmptyLostPage(IDictionary& dictionary)
{
    if (dictionary.GetNameValue("Type") != "Page" || pages_.contains(&dictionary)) return;
    for (const std::string_view key : {"Contents", "Annots", "Thumb"}) dictionary.Remove(key);
    dictionary.Set("Resources", dictionary.GetFactory().MakeDictionary());
}

bool CPDFAConverter::OnObject(IObject* object)
{
    if (object->IsContainer() && !checked_.Enter(object)) return false;
    LoadChildren(*object);
    if (IDictionary* dictionary = As<IDictionary>(object)) {
        if (ShortenTags(*dictionary)) Warn(PDFASubject::TagType);
        if (MendLanguage(*dictionary, level_ >> 4)) Warn(PDFASubject::Language);
        EmptyLostPage(*dictionary);
        RemoveLostPlaces(*dictionary);
        // Only the document's own are brought in line with the standard.
        if (dictionary->GetStream("Metadata") && dictionary != &properties_.GetCatalog())
            Remove(*dictionary, "Metadata", PDFASubject::Metadata);
        // Tags may have files of their own.
        if (IsFirstPart()) Remove(*dictionary, "AF", PDFASubject::AttachedFiles);
    }
    if (!IsWithinArchiveBounds(*object, level_ >> 4)) Refuse(PDFASubject::Other);
    if (IsFirstPart()) RoundGreatNumbers(*object, GetService().GetObjectStorage());
    if (IStreamObject* stream = As<IStreamObject>(object)) ConvertStream(*stream);
    if (IArray* array = As<IArray>(object)) {
        if (const auto page = enlarged_pages_.find(array->GetCount() ? array->Get(0) : nullptr);
            page != enlarged_pages_.end())
            MovePlace(*array, page->second);
        if (!IsFirstPart() && MendInkNames(*array)) Warn(PDFASubject::Other);
        inks_.Add(*array);
        const IName* family = array->GetCount() > 1 ? array->GetName(0) : nullptr;
        const IArray* inks = family && family->GetName() == "DeviceN" ? array->GetArray(1) : nullptr;
        if (family && family->GetName() == "ICCBased") colors_.ConvertProfile(*array);
        if (inks && inks->GetCount() > (IsFirstPart() ? 8u : 32u)) Refuse(PDFASubject::Other);
        const IDictionary* attributes = inks && array->GetCount() > 4 ? array->GetDictionary(4) : nullptr;
        if (IDictionary* process = attributes ? attributes->GetDictionary("Process") : nullptr)
            colors_.ConvertSpace(*process, "ColorSpace");
    }
    if (IDictionary* dictionary = As<IDictionary>(object)) files_.Add(*dictionary);
    return true;
}

void CPDFAConverter::ConvertStream(IStreamObject& stream)
{
    for (const std::string_view key : {"F", "FFilter", "FDecodeParms"}) Remove(stream, key, PDFASubject::ExternalData);
    if (ReplaceForbiddenFilters(stream)) Warn(PDFASubject::Filter);
}

void CDoc::ConvertToPDFA(std::uint32_t level, std::uint32_t, IPDFAMessages* messages)
{
    constexpr std::uint32_t levels[] = {0x1A, 0x1B, 0x2A, 0x2B, 0x2C, 0x3A, 0x3B, 0x3C};
    if (std::ranges::find(levels, level) == std::end(levels)) ThrowError(Error::InvalidParam);
    // Steps back would bring back what archives forbid.
    dom_->ClearUndoStacks();
    dom_->GetDocProps().ConvertToPDFA(level, messages);
}

void CDocProps::ConvertToPDFA(std::uint32_t level, IPDFAMessages* messages)
{
    const std::shared_ptr<IDOMService> kept = GetCatalog().GetOwner().Keep();
    GetSaveOptions().pdfa_level = 0;
    CPDFAConverter(*this, level, messages).Run();
    options_.pdfa_level = level;
    // An update would keep the old header and what was taken out.
    options_.needs_full_save = true;
}

} // namespace QV::PDF
