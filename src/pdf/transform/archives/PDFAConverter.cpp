#include "pdf/transform/archives/PDFAConverter.h"

#include "base/Unicode.h"
#include "codecs/images/ColorProfile.h"
#include "fonts/embedding/FontUsage.h"
#include "pdf/content/Page.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/xoforms/BorrowedNames.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/CatalogToPDFA.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/actions/Outline.h"
#include "pdf/navigation/files/EmbeddedFiles.h"
#include "pdf/transform/archives/BlendingCover.h"
#include "pdf/transform/archives/ContentToPDFA.h"
#include "pdf/transform/archives/EntriesToPDFA.h"
#include "pdf/transform/archives/LayersToPDFA.h"
#include "pdf/transform/archives/MissingGlyphs.h"
#include "platform/App.h"
#include "platform/Log.h"

#include <cmath>

namespace QV::PDF {

using Content::CContentStream;

namespace {

bool IsValidBlendMode(std::uint32_t level, std::string_view mode)
{
    if (mode == "Normal" || mode == "Compatible") return true;
    return level >> 4 > 1 && Content::BlendModeFromName(mode) != -1;
}

/// What the samples of pictures and the steps of gradients name.
std::uint32_t FindColorsOfResources(const IDictionary& resources)
{
    std::uint32_t colors = 0;
    const auto add = [&](std::string_view category, const auto& find) {
        IDictionary* entries = resources.GetDictionary(category);
        if (!entries) return;
        for (const auto& entry : entries->GetEntries()) colors |= find(entry.key, ResolveObject(entry.value));
    };
    const auto of_space = [](IDictionary* holder, std::string_view key) {
        return holder ? FindDeviceColors(holder->Get(key)) : 0;
    };
    add("ColorSpace",
        [](std::string_view key, IObject* space) { return key.starts_with("Default") ? 0 : FindDeviceColors(space); });
    add("XObject", [&](std::string_view, IObject* object) {
        IDictionary* drawn = AsDictionary(object);
        return of_space(drawn, "ColorSpace");
    });
    add("Shading", [&](std::string_view, IObject* object) { return of_space(AsDictionary(object), "ColorSpace"); });
    add("Pattern", [&](std::string_view, IObject* object) {
        IDictionary* pattern = AsDictionary(object);
        return of_space(pattern ? AsDictionary(pattern->Get("Shading")) : nullptr, "ColorSpace");
    });
    return colors;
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
        ConvertDocument();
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
    IDictionary& catalog = properties_.GetCatalog();
    const IDictionary* intent = catalog.GetArray("OutputIntents")->GetDictionary(0);
    const double components = intent->GetStream("DestOutputProfile")->GetNumber("N", 3);
    covered_colors_ = components == 3 ? DeviceColor::RGB : components == 4 ? DeviceColor::CMYK : 0;

    if (const auto outlines = properties_.GetOutlines()) outlines->RepairForPDFA(*this);
    if (!IsFirstPart())
        ConvertLayerConfigurations(catalog, *this);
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
        CheckPageSize(*object);
        object->ConvertToPDFA(*this);
    }
    RemoveInheritedResources();
    RemoveUnfitForms();
    ConvertFonts();
    properties_.GetObject().Walk(*this, WalkFlag::FlushWrappers);
    if (IsFirstPart()) {
        for (IDictionary* file : files_) Remove(*file, "EF", PDFASubject::AttachedFiles);
        return;
    }
    for (IDictionary* file : files_) ConvertFile(*file);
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
    const qv_rect box = page.GetMediaBox();
    const auto [low, high] = std::minmax(box.width, box.height);
    if (!IsFirstPart() && (low < smallest || high > largest)) Refuse(PDFASubject::Other);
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
    CoverDeviceColors(resources, colors);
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
    CoverDeviceColors(resources, FindColorsOfResources(resources));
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
    if (stream.GetDictionary("Resources") || (colors & ~covered_colors_))
        CoverDeviceColors(EnsureDictionary(stream, "Resources", false), colors);
}

void CPDFAConverter::ConvertGroup(IDictionary& owner)
{
    if (IDictionary* group = owner.GetDictionary("Group")) ConvertOwnSpace(*group, "CS");
}

void CPDFAConverter::ConvertOwnSpace(IDictionary& holder, std::string_view key)
{
    const std::uint32_t color = FindDeviceColors(holder.Get(key)) & ~covered_colors_;
    if (!color) return;
    holder.Set(key, holder.GetFactory().MakeReference(&GetProfileSpace(color)));
    Warn(PDFASubject::DeviceColor);
}

void CPDFAConverter::CoverDeviceColors(IDictionary& resources, std::uint32_t colors)
{
    for (const std::uint32_t color : {DeviceColor::RGB, DeviceColor::CMYK})
        if (colors & ~covered_colors_ & color) AddDefaultSpace(resources, color);
}

void CPDFAConverter::AddDefaultSpace(IDictionary& resources, std::uint32_t color)
{
    const char* key = color == DeviceColor::RGB ? "DefaultRGB" : "DefaultCMYK";
    IDictionary& spaces = EnsureDictionary(resources, "ColorSpace", false);
    // One that says nothing more helps nobody.
    if (spaces.Get(key) && !FindDeviceColors(spaces.Get(key))) return;
    spaces.Set(key, GetService().GetObjectStorage().MakeReference(&GetProfileSpace(color)));
    Warn(PDFASubject::DeviceColor);
}

IArray& CPDFAConverter::GetProfileSpace(std::uint32_t color)
{
    CObjectStorage& storage = GetService().GetObjectStorage();
    IArray*& space = default_spaces_[color];
    if (!space) {
        const bool is_rgb = color == DeviceColor::RGB;
        const StreamPtr profile = CApp::Instance().OpenMainStorageStream(is_rgb ? u"icm/rgb.icm" : u"icm/cmyk.icm");
        if (!profile) Refuse(PDFASubject::DeviceColor);
        IStreamObject* stream = WriteStreamData(GetService(), profile);
        stream->Set("N", storage.MakeNumber(is_rgb ? 3 : 4));
        space = storage.MakeArray();
        space->Add(storage.MakeName("ICCBased"));
        space->Add(storage.MakeReference(stream));
    }
    return *space;
}

/// Readers take a profile that they can't use for plain colours of so many components.
void CPDFAConverter::ConvertProfile(IArray& space)
{
    IStreamObject* stream = space.GetStream(1);
    if (!stream || !profiles_.Enter(stream) || IsArchiveProfile(*stream, level_ >> 4, false)) return;
    const std::string data = ReadWholeStream(*stream->GetDecodedData());
    ISmartPtr<Encoders::CColorProfile> profile =
        Encoders::CColorProfile::Create({reinterpret_cast<const std::uint8_t*>(data.data()), data.size()});
    const double components = stream->GetNumber("N", 0);
    // Common programs give greys the profile of a coloured space, and mean those of the device.
    constexpr float usual_grey[] = {0.9505f, 1, 1.089f, 2.2f};
    if (components == 1 && !(profile && profile->GetChannelCount() == 1))
        profile = Encoders::CColorProfile::CreateCalibrated(usual_grey);
    // One that is only too new has colours of its own.
    if (profile && profile->GetChannelCount() == components && !profile->IsSRGB()) {
        const std::string old = profile->WriteVersion2();
        if (old.empty()) Refuse(PDFASubject::Other);
        WriteStreamData(GetService(), CreateMemoryStream(old.data(), old.size()), stream);
        Warn(PDFASubject::Other);
        return;
    }
    if (components != 3 && components != 4) Refuse(PDFASubject::Other);
    const IArray& usual = GetProfileSpace(components == 3 ? DeviceColor::RGB : DeviceColor::CMYK);
    WriteStreamData(GetService(), usual.GetStream(1)->GetDecodedData(), stream);
    Warn(PDFASubject::Other);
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
        if (MendLanguage(*dictionary)) Warn(PDFASubject::Language);
        EmptyLostPage(*dictionary);
        RemoveLostPlaces(*dictionary);
        // Only the document's own are brought in line with the standard.
        if (dictionary->GetStream("Metadata") && dictionary != &properties_.GetCatalog())
            Remove(*dictionary, "Metadata", PDFASubject::Metadata);
        // Tags may have files of their own.
        if (IsFirstPart()) Remove(*dictionary, "AF", PDFASubject::AttachedFiles);
    }
    CheckBounds(*object);
    if (IsFirstPart()) RoundGreatNumbers(*object, GetService().GetObjectStorage());
    if (IStreamObject* stream = As<IStreamObject>(object)) ConvertStream(*stream);
    if (IArray* array = As<IArray>(object)) {
        if (!IsFirstPart() && MendInkNames(*array)) Warn(PDFASubject::Other);
        inks_.Add(*array);
        const IName* family = array->GetCount() > 1 ? array->GetName(0) : nullptr;
        const IArray* inks = family && family->GetName() == "DeviceN" ? array->GetArray(1) : nullptr;
        if (family && family->GetName() == "ICCBased") ConvertProfile(*array);
        if (inks && inks->GetCount() > (IsFirstPart() ? 8u : 32u)) Refuse(PDFASubject::Other);
        const IDictionary* attributes = inks && array->GetCount() > 4 ? array->GetDictionary(4) : nullptr;
        if (IDictionary* process = attributes ? attributes->GetDictionary("Process") : nullptr)
            ConvertOwnSpace(*process, "ColorSpace");
    }
    if (IDictionary* dictionary = As<IDictionary>(object)) {
        if (dictionary->GetDictionary("EF")) files_.push_back(dictionary);
        const IArray* associated = dictionary->GetArray("AF");
        for (std::uint32_t index = 0; associated && index < associated->GetCount(); ++index)
            (void)associated_.Enter(associated->Get(index));
    }
    return true;
}

/// What annotations and others attach, beside the document's own list.
void CPDFAConverter::ConvertFile(IDictionary& file)
{
    CObjectStorage& storage = file.GetFactory();
    IDictionary& data = *file.GetDictionary("EF");
    IStreamObject* stream = data.GetStream("F");
    if (!stream) stream = data.GetStream("UF");
    constexpr std::uint32_t second = 2;
    if (level_ >> 4 == second && !(stream && ClaimsPDFA(stream->GetDecodedData()))) {
        Remove(file, "EF", PDFASubject::ForbiddenFile);
        return;
    }
    const IString* name = file.GetString("UF");
    if (!name) name = file.GetString("F");
    const std::u16string text = name ? name->GetText() : std::u16string(u"file");
    bool has_changed = false;
    for (const std::string_view key : {"F", "UF"}) {
        if (file.GetString(key)) continue;
        file.Set(key, storage.MakeTextString(text, key == "UF"));
        has_changed = true;
    }
    if (level_ >> 4 > second) {
        if (stream && !stream->GetName("Subtype")) {
            stream->Set("Subtype", storage.MakeName("application/octet-stream"));
            has_changed = true;
        }
        if (!file.GetName("AFRelationship")) {
            file.Set("AFRelationship", storage.MakeName("Unspecified"));
            has_changed = true;
        }
        if (associated_.Enter(&file)) {
            EnsureArray(properties_.GetCatalog(), "AF").Add(storage.MakeReference(&file));
            has_changed = true;
        }
    }
    if (has_changed) Warn(PDFASubject::FileEntries);
}

void CPDFAConverter::CheckBounds(IObject& object)
{
    const std::size_t longest_string = IsFirstPart() ? 65535 : 32767;
    const auto check_name = [&](std::string_view name) {
        if (name.size() > LongestArchiveName) Refuse(PDFASubject::Other);
    };
    if (object.GetType() == ObjectType::Name) check_name(static_cast<const IName&>(object).GetName());
    if (object.GetType() == ObjectType::String &&
        static_cast<const IString&>(object).GetBytes().size() > longest_string)
        Refuse(PDFASubject::Other);
    constexpr double greatest = 2147483647;
    const INumeric* number = As<INumeric>(&object);
    if (number && !(std::fabs(number->GetValue()) <= greatest)) Refuse(PDFASubject::Other);
    if (IsFirstPart()) {
        constexpr std::uint32_t most_elements = 8191, most_entries = 4095;
        const IArray* array = As<IArray>(&object);
        const IDictionary* dictionary = AsDictionary(&object);
        if ((array && array->GetCount() > most_elements) || (dictionary && dictionary->GetCount() > most_entries))
            Refuse(PDFASubject::Other);
    }
    if (object.GetType() == ObjectType::Dictionary || object.GetType() == ObjectType::Stream)
        for (const auto& entry : static_cast<IDictionary&>(object).GetEntries()) check_name(entry.key);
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
