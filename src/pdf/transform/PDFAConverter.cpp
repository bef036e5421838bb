/*
 * Converts a document in place to a PDF/A level and reports each change or obstacle by number.
 * `Run` frames the work and turns damage into a refusal; `ConvertDocument` does the parts of the
 * document in a fixed order and then walks all objects, with the `On...` methods and `WalkPage` as
 * callbacks. Along the way, device colors that the output intent doesn't cover get default color
 * spaces with a profile. A warning lets the work go on, while an error leaves by an exception, so
 * the document may then be half converted.
 */
#include "pdf/transform/PDFAConverter.h"

#include "base/Unicode.h"
#include "fonts/embedding/FontUsage.h"
#include "pdf/content/Page.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/PDFAConversion.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/EmbeddedFiles.h"
#include "pdf/navigation/Outline.h"
#include "pdf/transform/BlendingCover.h"
#include "pdf/transform/ContentToPDFA.h"
#include "platform/App.h"
#include "platform/Log.h"

#include <cmath>

namespace QV::PDF {

using Content::CContentStream;

namespace {

bool IsValidBlendMode(std::uint32_t level, std::string_view mode)
{
    if (mode == "Normal" || mode == "Compatible") return true;
    // The part of the standard stands above the low four bits: a level of 0x21 gives 2, and known
    // modes pass; 0x11 gives 1, and only the two names above do.
    return level >> 4 > 1 && Content::BlendModeFromName(mode) != -1;
}

/// What the samples of pictures, the steps of gradients and the groups of forms name.
std::uint32_t FindColorsOfResources(const IDictionary& resources)
{
    std::uint32_t colors = 0;
    const auto add = [&](std::string_view category, const auto& find) {
        IDictionary* entries = resources.GetDictionary(category);
        if (!entries) return;
        // Colors are bits, so the finds of all entries simply add up.
        for (const auto& entry : entries->GetEntries()) colors |= find(entry.key, ResolveObject(entry.value));
    };
    const auto of_space = [](IDictionary* holder, std::string_view key) {
        return holder ? FindDeviceColors(holder->Get(key)) : 0;
    };
    add("ColorSpace",
        [](std::string_view key, IObject* space) { return key.starts_with("Default") ? 0 : FindDeviceColors(space); });
    add("XObject", [&](std::string_view, IObject* object) {
        IDictionary* drawn = AsDictionary(object);
        return of_space(drawn, "ColorSpace") | of_space(drawn ? drawn->GetDictionary("Group") : nullptr, "CS");
    });
    add("Shading", [&](std::string_view, IObject* object) { return of_space(AsDictionary(object), "ColorSpace"); });
    add("Pattern", [&](std::string_view, IObject* object) {
        IDictionary* pattern = AsDictionary(object);
        // Only patterns made of a shading have this entry; others add nothing here.
        return of_space(pattern ? AsDictionary(pattern->Get("Shading")) : nullptr, "ColorSpace");
    });
    return colors;
}

/// Objects that stand for the same, up to this depth. Each placed page brings its own copy of an ink.
bool AreEqual(IObject* a, IObject* b, std::uint32_t depth)
{
    a = ResolveObject(a), b = ResolveObject(b);
    // At depth 0 things count as equal, which also ends the comparison of objects that refer to
    // themselves. Starting at 5, the items of an array are compared at 4, and theirs at 3.
    if (a == b || depth == 0) return true;
    // A missing object and an explicit null are the same here.
    const ObjectType type = a ? a->GetType() : ObjectType::Null;
    if (type != (b ? b->GetType() : ObjectType::Null)) return false;
    const auto has_equal_entries = [&](IDictionary& first, IDictionary& second, bool is_stream) {
        const auto is_equal = [&](const IDictEntries::Entry& entry) {
            // How the data is packed doesn't matter, as streams are compared by their decoded data
            // below.
            const bool is_packing = is_stream && (entry.key == "Length" || entry.key == "Filter" ||
                                                  entry.key == "DecodeParms" || entry.key == "DL");
            return is_packing || AreEqual(entry.value, second.GetRaw(entry.key), depth - 1);
        };
        return std::ranges::all_of(first.GetEntries(), is_equal);
    };
    switch (type) {
    case ObjectType::Null: return true;
    case ObjectType::Boolean: return static_cast<IBoolean*>(a)->GetValue() == static_cast<IBoolean*>(b)->GetValue();
    case ObjectType::Numeric: return static_cast<INumeric*>(a)->GetValue() == static_cast<INumeric*>(b)->GetValue();
    case ObjectType::Name: return static_cast<IName*>(a)->GetName() == static_cast<IName*>(b)->GetName();
    case ObjectType::String: return static_cast<IString*>(a)->GetBytes() == static_cast<IString*>(b)->GetBytes();
    case ObjectType::Array: {
        IArray &first = *static_cast<IArray*>(a), &second = *static_cast<IArray*>(b);
        if (first.GetCount() != second.GetCount()) return false;
        for (std::uint32_t index = 0; index < first.GetCount(); ++index)
            if (!AreEqual(first.GetRaw(index), second.GetRaw(index), depth - 1)) return false;
        return true;
    }
    case ObjectType::Dictionary: {
        IDictionary &first = *static_cast<IDictionary*>(a), &second = *static_cast<IDictionary*>(b);
        // Each direction only sees the keys of its first dictionary. If the second has one more,
        // the first check passes and the reverse one finds it.
        return has_equal_entries(first, second, false) && has_equal_entries(second, first, false);
    }
    case ObjectType::Stream: {
        IStreamObject &first = *static_cast<IStreamObject*>(a), &second = *static_cast<IStreamObject*>(b);
        // The data comes last, so that it is decoded only when the dictionaries agree.
        return has_equal_entries(first, second, true) && has_equal_entries(second, first, true) &&
               ReadWholeStream(*first.GetDecodedData()) == ReadWholeStream(*second.GetDecodedData());
    }
    default: return false;
    }
}

/// Panels offer all layers, and nothing but the user switches them.
void ConvertLayerConfigurations(IDictionary& catalog, IPDFAContext& context)
{
    IDictionary* layers = catalog.GetDictionary("OCProperties");
    IArray* groups = layers ? layers->GetArray("OCGs") : nullptr;
    if (!groups) return;
    CObjectStorage& storage = catalog.GetFactory();
    // The default configuration is made if it is missing. Being first, it keeps its name when
    // another has the same.
    std::vector<IDictionary*> configurations{&EnsureDictionary(*layers, "D", false)};
    if (const IArray* others = layers->GetArray("Configs"))
        for (std::uint32_t index = 0; index < others->GetCount(); ++index)
            if (IDictionary* other = others->GetDictionary(index)) configurations.push_back(other);
    bool has_changed = false;
    std::set<std::u16string> names;
    for (IDictionary* configuration : configurations) {
        has_changed |= configuration->Remove("AS");
        const IString* name = configuration->GetString("Name");
        // The insertion is check and reservation in one: it fails for a name that an earlier
        // configuration has.
        if (!name || name->GetText().empty() || !names.insert(name->GetText()).second) {
            std::u16string fresh;
            // With one name taken, the first try is "Layers 2", and if that is taken too, "Layers
            // 3". The condition inserts the name, so the loop ends with it reserved.
            for (std::size_t number = names.size() + 1; fresh.empty() || !names.insert(fresh).second; ++number)
                fresh = u"Layers " + FromUtf8(std::to_string(number));
            configuration->Set("Name", storage.MakeTextString(fresh));
            has_changed = true;
        }
        // Holds the arrays as well as the layers, so nested lists that contain each other don't
        // keep the loop going.
        CVisitedSet<const IObject*> listed;
        std::vector<IArray*> pending{&EnsureArray(*configuration, "Order")};
        while (!pending.empty()) {
            IArray* list = pending.back();
            pending.pop_back();
            if (!listed.Enter(list)) continue;
            for (std::uint32_t index = 0; index < list->GetCount(); ++index) {
                if (IDictionary* group = list->GetDictionary(index)) (void)listed.Enter(group);
                if (IArray* nested = list->GetArray(index)) pending.push_back(nested);
            }
        }
        for (std::uint32_t index = 0; index < groups->GetCount(); ++index) {
            IDictionary* group = groups->GetDictionary(index);
            // False for layers that the order has, and for those that `OCGs` lists twice; the
            // others are added once, at the end of the top level.
            if (!group || !listed.Enter(group)) continue;
            configuration->GetArray("Order")->Add(storage.MakeReference(group));
            has_changed = true;
        }
    }
    if (has_changed) context.ReportError(PDFAMessage::Warning | 0x07);
}

} // namespace

CPDFAConverter::CPDFAConverter(CDocProps& properties, std::uint32_t level, IPDFAMessages* messages)
    : properties_(properties),
      level_(level),
      messages_(messages)
{}

void CPDFAConverter::ReportError(std::uint32_t message)
{
    // The low 12 bits are the number, and the kind of message stands above them.
    const std::uint32_t number = message & 0xFFF;
    if (message & PDFAMessage::Error)
        Log::WriteLine(2, "PDF/A error: ", number);
    else if (message & PDFAMessage::Warning)
        Log::WriteLine(4, "PDF/A warning: ", number);
    // The receiver is asked first and can stop the work at any message, even a mere information.
    // An error throws in any case, so callers don't get control back after one.
    if (messages_ && !messages_->OnMessage(message)) ThrowError(Error::BreakProcessing);
    if (message & PDFAMessage::Error) ThrowError(Error::NonConform);
}

void CPDFAConverter::Run()
{
    constexpr std::uint32_t unreadable = 0x45;
    ReportError(PDFAMessage::Information | 1);
    try {
        ConvertDocument();
    } catch (const CException& error) {
        // The codes listed here become a refusal. What `ReportError` throws, a break or a lack of
        // conformance, isn't among them and reaches the caller unchanged.
        switch (error.GetCode()) {
        // What a damaged file makes of its parts.
        case Error::InvalidFormat:
        case Error::InvalidParam:
        case Error::InvalidUse:
        case Error::OutOfRange: Refuse(unreadable); break;
        default: throw;
        }
    }
    ReportError(PDFAMessage::Information | 2);
}

void CPDFAConverter::ConvertDocument()
{
    // This has to be first: the lines below read the output intent and its profile without a
    // check.
    ConvertCatalogToPDFA(properties_, *this);
    IDictionary& catalog = properties_.GetCatalog();
    const IDictionary* intent = catalog.GetArray("OutputIntents")->GetDictionary(0);
    const double components = intent->GetStream("DestOutputProfile")->GetNumber("N", 3);
    // Three components cover RGB, four cover CMYK, and any other number covers neither. It must be
    // set before pages and forms are walked, since `CoverDeviceColors` relies on it.
    covered_colors_ = components == 3 ? DeviceColor::RGB : components == 4 ? DeviceColor::CMYK : 0;

    if (const auto outlines = properties_.GetOutlines()) outlines->RepairForPDFA(*this);
    // The first part of the standard knows no layers, so there they go; later parts keep them in a
    // stricter form.
    if (!IsFirstPart())
        ConvertLayerConfigurations(catalog, *this);
    else if (const auto layers = properties_.GetLayers())
        layers->RemoveAllForPDFA(*this);
    if (const auto files = properties_.GetEmbeddedFiles()) files->RepairForPDFA(*this);
    properties_.GetFormFields()->ConvertToPDFA(*this);
    for (IDictionary* page : properties_.GetPageList()) {
        const ISmartPtr<IPageEx> object = CPage::FromObject(page);
        if (!object) ThrowError(Error::InvalidFormat);
        if (IsFirstPart() && CoverBlending(*object)) Warn(0x22);
        object->ConvertToPDFA(*this);
    }
    CheckSeparations();
    ConvertFonts();
    // The walk comes after the steps above, so it also meets the objects that they have added.
    properties_.GetObject().Walk(*this, WalkFlag::FlushWrappers);
}

// All at once: fonts share programs, and may be of another kind afterwards.
void CPDFAConverter::ConvertFonts()
{
    // Usage is gathered from the whole document before the first font changes, so that fonts of
    // one usage are all converted by the same data.
    CFontUsageCollector collector(GetService(), nullptr, this);
    collector.CollectDocument();
    for (const CFontUsageCollector::Usage& usage : collector.GetUsages())
        for (const ISmartPtr<IFontEx>& font : usage.fonts) font->ConvertForPDFA(*this, usage);
}

void CPDFAConverter::WalkPage(IDictionary& page)
{
    // Inherited entries have to be copied first. Otherwise the next line could give the page an
    // empty `Resources` that hides those of its parents.
    CopyInheritedAttributes(page);
    IDictionary& resources = EnsureDictionary(page, "Resources", false);
    const ISmartPtr<IPageEx> object = CPage::FromObject(&page);
    const ISmartPtr<CContentStream> content = object->GetContentStream();
    std::uint32_t colors = ConvertContent(*content);
    if (content->IsModified()) QueryInterface<IDocObject>(object.Get())->Flush();
    // The color space of the page's group counts as a use, even if no operator names it.
    if (IDictionary* group = page.GetDictionary("Group")) colors |= FindDeviceColors(group->Get("CS"));
    // Before the walk through the page, which then finds the new default spaces in place.
    CoverDeviceColors(resources, colors);
    resources_.WalkPage(page, true);
}

std::uint32_t CPDFAConverter::ConvertContent(CContentStream& content)
{
    // Whatever is left out shows, or hides, something else.
    if (!content.IsValid()) Refuse(0x45);
    const SContentForPDFA result = ConvertContentToPDFA(content, GetService());
    // Messages are gathered during the conversion and reported here; an error among them throws,
    // and no colors are returned.
    for (const std::uint32_t message : result.messages) ReportError(message);
    return result.device_colors;
}

// Readers disagree on whose resources things without any draw with.
bool CPDFAConverter::OnResources(IDictionary& resources)
{
    for (const std::string_view category : {"XObject", "Pattern", "Font"}) {
        IDictionary* entries = resources.GetDictionary(category);
        if (!entries) continue;
        for (const auto& entry : entries->GetEntries()) {
            IDictionary* drawn = AsDictionary(ResolveObject(entry.value));
            if (!drawn || drawn->GetDictionary("Resources")) continue;
            const std::string_view kind = drawn->GetNameValue("Subtype");
            // Glyphs of Type 3 fonts, forms and tiling patterns draw. Pictures don't, and neither
            // do shading patterns, which are no streams.
            const bool draws =
                category == "Font" ? kind == "Type3" : drawn->GetType() == ObjectType::Stream && kind != "Image";
            if (draws) CContentResources(*drawn).KeepBorrowed(&resources);
        }
    }
    CoverDeviceColors(resources, FindColorsOfResources(resources));
    return true;
}

bool CPDFAConverter::OnExtGState(IDictionary& settings)
{
    if (!IsValidRenderingIntent(settings.Get("RI"))) Remove(settings, "RI", 0x1C);
    // An array of modes has no name value, so it goes to `ConvertBlendMode` like an unknown name.
    if (settings.Get("BM") && !IsValidBlendMode(level_, settings.GetNameValue("BM"))) ConvertBlendMode(settings);
    for (const std::string_view key : {"TR", "HTP", "HT"}) Remove(settings, key, 0x28);
    // `TR2` may stay only as `Default`, which asks for no transfer function of the file's own.
    if (settings.Get("TR2") && settings.GetNameValue("TR2") != "Default") Remove(settings, "TR2", 0x28);
    if (!IsFirstPart()) {
        Remove(settings, "OPM", 0x40);
        return true;
    }
    // The first part allows no transparency, so the mask and both opacities go.
    Remove(settings, "SMask", 0x21);
    Remove(settings, "CA", 0x22);
    Remove(settings, "ca", 0x22);
    return true;
}

// Of several modes readers take the first one that they know.
void CPDFAConverter::ConvertBlendMode(IDictionary& settings)
{
    std::string mode;
    const IArray* modes = settings.GetArray("BM");
    // Ends at the first mode that the level permits: of an unknown name followed by `Multiply`, a
    // later part keeps `Multiply`, while the first part finds none.
    for (std::uint32_t index = 0; modes && mode.empty() && index < modes->GetCount(); ++index)
        if (const IName* name = modes->GetName(index); name && IsValidBlendMode(level_, name->GetName()))
            mode = name->GetName();
    if (mode.empty())
        settings.Remove("BM");
    else
        settings.Set("BM", settings.GetFactory().MakeName(mode));
    Warn(0x28);
}

bool CPDFAConverter::OnColorSpace(IObject& space)
{
    IArray* array = As<IArray>(&space);
    // Only arrays that begin with two names can name a single ink; the rest is left alone.
    if (!array || array->GetCount() < 2 || !array->GetName(0) || !array->GetName(1)) return true;
    const std::string_view ink = array->GetName(1)->GetName();
    // These two name no ink.
    if (array->GetName(0)->GetName() == "Separation" && ink != "All" && ink != "None")
        separations_[std::string(ink)].push_back(array);
    return true;
}

void CPDFAConverter::CheckSeparations()
{
    if (IsFirstPart()) return;
    constexpr std::uint32_t depth = 5;
    for (const auto& [ink, spaces] : separations_)
        for (IArray* space : spaces)
            for (std::uint32_t part = 2; part < 4; ++part) {
                // An array that is too short gives null, and null equals only null.
                const auto get = [&](IArray* array) { return part < array->GetCount() ? array->Get(part) : nullptr; };
                if (!AreEqual(get(spaces[0]), get(space), depth)) Refuse(0x43);
            }
}

bool CPDFAConverter::OnXObject(IStreamObject& object)
{
    // What can't be opened as a picture is taken for a form, and refused if it isn't one either.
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
    const std::uint32_t colors = ConvertContent(*form->GetContentStream());
    // Written back before the resources get their default spaces.
    QueryInterface<IDocObject>(form.Get())->Flush();
    CoverDeviceColors(EnsureDictionary(stream, "Resources", false), colors);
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
    spaces.Set(key, MakeProfileSpace(color));
    Warn(0x37);
}

IObject* CPDFAConverter::MakeProfileSpace(std::uint32_t color)
{
    CObjectStorage& storage = GetService().GetObjectStorage();
    // A reference into the cache, so that the assignment below fills it. The profile is written
    // once for each color, and later calls only refer to the same array.
    IArray*& space = default_spaces_[color];
    if (!space) {
        const bool is_rgb = color == DeviceColor::RGB;
        const StreamPtr profile = CApp::Instance().OpenMainStorageStream(is_rgb ? u"icm/rgb.icm" : u"icm/cmyk.icm");
        // `Refuse` must not return here, as the profile is used right after.
        if (!profile) Refuse(0x37);
        IStreamObject* stream = WriteStreamData(GetService(), profile);
        stream->Set("N", storage.MakeNumber(is_rgb ? 3 : 4));
        space = storage.MakeArray();
        space->Add(storage.MakeName("ICCBased"));
        space->Add(storage.MakeReference(stream));
    }
    return storage.MakeReference(space);
}

bool CPDFAConverter::OnObject(IObject* object)
{
    // Containers are checked once, however many references lead to them, which also ends circles.
    // Simple values hold nothing further and are checked at each visit.
    if (object->IsContainer() && !checked_.Enter(object)) return false;
    CheckBounds(*object);
    if (IStreamObject* stream = As<IStreamObject>(object)) ConvertStream(*stream);
    return true;
}

void CPDFAConverter::CheckBounds(const IObject& object)
{
    constexpr std::size_t longest_name = 127;
    // The limits themselves still pass: in the first part a string of 65535 bytes is accepted and
    // one of 65536 refused.
    const std::size_t longest_string = IsFirstPart() ? 65535 : 32767;
    const auto check_name = [&](std::string_view name) {
        if (name.size() > longest_name) Refuse(0x45);
    };
    if (object.GetType() == ObjectType::Name) check_name(static_cast<const IName&>(object).GetName());
    if (object.GetType() == ObjectType::String &&
        static_cast<const IString&>(object).GetBytes().size() > longest_string)
        Refuse(0x45);
    // Keys are names too, but not objects that the walk meets, so they are checked with their
    // dictionary. The cast is only for `GetEntries`; nothing is changed.
    if (object.GetType() == ObjectType::Dictionary || object.GetType() == ObjectType::Stream)
        for (const auto& entry : const_cast<IDictionary&>(static_cast<const IDictionary&>(object)).GetEntries())
            check_name(entry.key);
}

void CPDFAConverter::ConvertStream(IStreamObject& stream)
{
    // These entries place the data of a stream in another file, while PDF/A wants everything
    // inside.
    for (const std::string_view key : {"F", "FFilter", "FDecodeParms"}) Remove(stream, key, 0x26);
    if (ReplaceForbiddenFilters(stream)) Warn(0x24);
}

void CDocProps::ConvertToPDFA(std::uint32_t level, std::uint32_t, IPDFAMessages* messages)
{
    // The level is set again only after `Run` has returned. If it throws, the level stays 0, and a
    // half converted document isn't marked as conforming.
    options_.pdfa_level = 0;
    CPDFAConverter(*this, level, messages).Run();
    options_.pdfa_level = level;
    // An update would keep the old header and what was taken out.
    options_.needs_full_save = true;
}

} // namespace QV::PDF
