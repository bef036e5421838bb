#include "xps/package/Resources.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "codecs/cryptography/Hashes.h"
#include "codecs/packages/OpcRelationships.h"
#include "fonts/matching/SystemFaces.h"
#include "platform/Log.h"
#include "system/Random.h"
#include "xps/Limits.h"
#include "xps/PackageEx.h"

#include <algorithm>

namespace QV::XPS {

using Graphics::IBitmapDataEx;
using Graphics::ImageContainer;

namespace {

struct ImagePart {
    std::string_view extension;
    std::string_view type;
};

ImagePart GetImagePart(ImageContainer kind)
{
    switch (kind) {
    case ImageContainer::JPEG: return {"jpg", "image/jpeg"};
    case ImageContainer::PNG: return {"png", "image/png"};
    case ImageContainer::TIFF: return {"tif", "image/tiff"};
    case ImageContainer::JPEGXR: return {"wdp", "image/vnd.ms-photo"};
    default: ThrowError(Error::InvalidParam);
    }
}

template<class Map>
std::string GetKeyAt(const Map& map, std::uint32_t index)
{
    if (index >= map.size()) ThrowError(Error::OutOfRange);
    return std::next(map.begin(), index)->first;
}

constexpr std::string_view SharedDictionaryName = "Resources/qv.dict";

} // namespace

void CResources::Reset(bool clear)
{
    if (clear) {
        fonts_.clear();
        images_.clear();
        transformers_.clear();
        dictionaries_.clear();
        pixels_.clear();
        return;
    }
    std::vector<std::string> names;
    package_.EnumParts([&](const std::string& name) {
        names.push_back(name);
        return true;
    });
    for (const std::string& name : names) {
        const std::string type = package_.GetContentType(name).value_or(std::string());
        if (type == ContentType::Font || type == ContentType::ObfuscatedFont) FindFont(name);
        if (GetImageKind(type)) FindImage(name);
    }
}

std::string CResources::GetImageName(std::uint32_t index) const
{
    return GetKeyAt(images_, index);
}

std::string CResources::GetFontName(std::uint32_t index) const
{
    return GetKeyAt(fonts_, index);
}

// Finding

std::string CResources::ResolvePartName(std::string_view folder, std::u16string_view reference) const
{
    return OPC::ResolvePartName(package_, folder, ToUtf8(reference));
}

ISmartPtr<CXPSImage> CResources::FindImage(std::string_view name)
{
    name = DropSlash(name);
    if (const auto found = images_.find(name); found != images_.end()) return found->second;
    const ISmartPtr<OPC::Part> part = package_.GetPart(name);
    if (!part || part->IsXml()) return nullptr;
    return images_[std::string(name)] = MakeRef<CXPSImage>(part, std::string(name));
}

ISmartPtr<CXPSFont> CResources::FindFont(std::string_view key)
{
    key = DropSlash(key);
    if (const auto found = fonts_.find(key); found != fonts_.end()) return found->second;
    const std::string_view name = key.substr(0, key.find('#'));
    const std::uint32_t face =
        name.size() < key.size() ? ParseNumber<std::uint16_t>(key.substr(name.size() + 1)).value_or(0) : 0;
    const ISmartPtr<OPC::Part> part = package_.GetPart(name);
    if (!part || part->IsXml()) return nullptr;
    return fonts_[std::string(key)] = MakeRef<CXPSFont>(part, std::string(key), face);
}

ISmartPtr<CColorTransformer> CResources::GetColorTransformer(std::string_view name)
{
    name = DropSlash(name);
    if (const auto found = transformers_.find(name); found != transformers_.end()) return found->second;
    const ISmartPtr<OPC::Part> part = package_.GetPart(name);
    ISmartPtr<CColorTransformer>& made = transformers_[std::string(name)];
    if (!part || part->IsXml()) return made;
    try {
        made = MakeRef<CColorTransformer>(part->ReadData(), std::string(name));
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        Log::WriteLine(1, "XPS colour profile can't be read");
    }
    return made;
}

XML::Node* CResources::GetDictionaryRoot(std::string_view name)
{
    name = DropSlash(name);
    auto found = dictionaries_.find(name);
    if (found == dictionaries_.end()) {
        const ISmartPtr<OPC::XmlPart> part = package_.OpenXmlPart(name);
        if (!part) return nullptr;
        found = dictionaries_.emplace(std::string(name), part).first;
    }
    try {
        return found->second ? found->second->GetXmlDocument()->GetRoot() : nullptr;
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        // Pages show the rest; nobody tries the same part again.
        found->second = nullptr;
        Log::WriteLine(1, "XPS dictionary can't be read");
        return nullptr;
    }
}

ISmartPtr<IBitmapDataEx> CResources::GetPixels(std::string_view name, std::string_view profile)
{
    SPixels& pixels = pixels_[std::string(DropSlash(name)).append("\n").append(DropSlash(profile))];
    pixels.last_use = ++pixel_uses_;
    // A damaged picture isn't read again for each of its hundred strips.
    if (pixels.bitmap || pixels.is_damaged) return pixels.bitmap;
    const ISmartPtr<CXPSImage> image = FindImage(name);
    if (!image) return nullptr;
    const ISmartPtr<CColorTransformer> colors = profile.empty() ? nullptr : GetColorTransformer(profile);
    pixels.bitmap = image->Decode(colors.Get(), &GetPixelBudget());
    pixels.is_damaged = !pixels.bitmap;
    if (pixels.is_damaged) return nullptr;
    pixels.bytes =
        Graphics::GetStride(pixels.bitmap->GetWidth(), pixels.bitmap->GetPixelFormat()) * pixels.bitmap->GetHeight();
    const ISmartPtr<IBitmapDataEx> answer = pixels.bitmap;
    DropPixels(Limits::KeptPixels);
    return answer;
}

COutputBudget& CResources::GetPixelBudget()
{
    // Hosts may add pictures at any time.
    const std::uint64_t size = package_.GetPackedSize();
    if (size > budget_size_) {
        pixel_budget_.Add((size - budget_size_) * QV::Limits::PixelBytesOfByte);
        budget_size_ = size;
    }
    return pixel_budget_;
}

/// The ones used longest ago go first. The last one stays in any case.
void CResources::DropPixels(std::uint64_t room)
{
    std::uint64_t bytes = 0;
    for (const auto& [name, pixels] : pixels_) bytes += pixels.bytes;
    while (bytes > room && pixels_.size() > 1) {
        const auto oldest = std::min_element(pixels_.begin(), pixels_.end(), [](const auto& a, const auto& b) {
            return a.second.last_use < b.second.last_use;
        });
        bytes -= oldest->second.bytes;
        pixels_.erase(oldest);
    }
}

StreamPtr CResources::OpenFontPart(const std::string& name, ISmartPtr<IRefObject>& part)
{
    const ISmartPtr<CXPSFont> font = FindFont(name);
    part = font;
    return font ? font->GetFontStream() : nullptr;
}

// Writing

std::string CResources::MakePartName(std::string_view pattern)
{
    return package_.MakeUniquePartName(pattern).value();
}

ISmartPtr<IImageEx> CResources::AddImage(const StreamPtr& data, ImageContainer kind, std::string_view name)
{
    if (!data) ThrowError(Error::InvalidParam);
    const ImagePart image = GetImagePart(kind);
    const std::string own =
        name.empty() ? MakePartName("Resources/image_#." + std::string(image.extension)) : std::string(DropSlash(name));
    const ISmartPtr<OPC::Part> part = package_.CreatePart(own, data, kind == ImageContainer::TIFF);
    package_.SetPartType(own, image.type);
    // An earlier picture may have had that name.
    std::erase_if(pixels_, [&](const auto& kept) { return kept.first.starts_with(own + "\n"); });
    return images_[own] = MakeRef<CXPSImage>(part, own);
}

ISmartPtr<IImageEx> CResources::AddBitmap(const ISmartPtr<Graphics::IBitmapData>& bitmap, ImageContainer kind,
                                          std::string_view name)
{
    constexpr std::uint32_t quality = 50;
    if (!bitmap) ThrowError(Error::InvalidParam);
    const StreamPtr data = CreateMemoryStream();
    bitmap->SaveToStream(data, kind, quality);
    data->Rewind();
    return AddImage(data, kind, name);
}

ISmartPtr<CXPSFont> CResources::WriteFont(const StreamPtr& data, std::string_view name, std::uint32_t face)
{
    if (!data) ThrowError(Error::InvalidParam);
    std::string own(DropSlash(name));
    if (own.empty()) own = "Resources/" + OS::NewGuidText() + ".ttf";
    const std::size_t dot = own.rfind('.'), slash = own.rfind('/');
    if (dot == own.npos || dot + 1 == own.size() || (slash != own.npos && slash > dot)) ThrowError(Error::InvalidParam);
    const ISmartPtr<OPC::Part> part = package_.CreatePart(own, data, true);
    package_.SetPartType(own, ContentType::Font);
    const std::string key = face ? own + "#" + std::to_string(face) : own;
    return fonts_[key] = MakeRef<CXPSFont>(part, key, face);
}

ISmartPtr<IFontEx> CResources::AddFont(const StreamPtr& data, std::string_view name)
{
    return WriteFont(data, name, 0);
}

ISmartPtr<IFontEx> CResources::GetSystemFont(std::u16string_view family, std::uint32_t weight, std::uint32_t style,
                                             std::uint32_t stretch, std::string_view name)
{
    const SFontChoice choice{std::u16string(family), MakeStyleWord(weight, stretch, style)};
    for (const SSystemFont& known : system_fonts_)
        if (known.style == choice.style && known.family == family) return known.font;
    const StreamPtr program = CreateMemoryStream();
    std::uint32_t face = 0;
    if (family.empty() || !OS::ReadSystemFontFile(choice, *program, face)) ThrowError(Error::InvalidParam);
    program->Rewind();
    const ISmartPtr<IFontEx> font = WriteFont(program, name, face);
    system_fonts_.push_back({choice.family, choice.style, font});
    return font;
}

std::string CResources::AddColorProfile(const StreamPtr& data)
{
    const std::string name = MakePartName("Resources/color_profile_#.icc");
    package_.CreatePart(name, data, true);
    package_.SetPartType(name, ContentType::Profile);
    return name;
}

// The shared dictionary

XML::Node* CResources::OpenSharedDictionary(bool create)
{
    if (!shared_dictionary_) shared_dictionary_ = package_.GetXmlPart(SharedDictionaryName);
    if (XML::Node* root = shared_dictionary_ ? shared_dictionary_->GetXmlDocument()->GetRoot() : nullptr) {
        if (shared_keys_.empty())
            for (XML::Node* child = root->GetFirstChild(); child; child = child->GetNextSibling())
                shared_keys_.try_emplace(std::u16string(child->GetAttributeValue(u"x:Key")), child);
        return root;
    }
    if (package_.PartExists(SharedDictionaryName)) ThrowError(Error::InvalidFormat);
    if (!create) return nullptr;
    const Format format = owner_.GetFormat();
    shared_dictionary_ = package_.CreateXmlPart(SharedDictionaryName);
    package_.SetPartType(SharedDictionaryName, ContentType::Dictionary);
    XML::Node* root = shared_dictionary_->GetXmlDocument()->GetRoot(u"ResourceDictionary");
    root->SetAttribute(u"xmlns", GetNamespace(format, Word::Markup));
    root->SetAttribute(u"xmlns:x", GetNamespace(format, Word::ResourceKey));
    return root;
}

bool CResources::IsSharedDictionary(std::string_view part_name) const
{
    return IsSamePart(DropSlash(part_name), SharedDictionaryName);
}

void CResources::CleanSharedDictionary(
    const std::function<bool(std::u16string_view key, XML::Node& entry, const std::string& part_name)>& is_used)
{
    XML::Node* root = package_.PartExists(SharedDictionaryName) ? OpenSharedDictionary(false) : nullptr;
    for (XML::Node *entry = root ? root->GetLastChild() : nullptr, *previous; entry; entry = previous) {
        previous = entry->GetPreviousSibling();
        const std::u16string key(entry->GetAttributeValue(u"x:Key"));
        if (key.empty() || is_used(key, *entry, std::string(SharedDictionaryName))) continue;
        std::erase_if(shared_entries_, [&](const auto& known) { return known.second == key; });
        RemoveSharedResource(key);
    }
}

void CResources::RemovePart(const std::string& name)
{
    if (IsSharedDictionary(name)) {
        shared_dictionary_ = nullptr;
        shared_keys_.clear();
        shared_entries_.clear();
        knows_entries_ = false;
    }
    std::erase_if(fonts_,
                  [&](const auto& font) { return IsSamePart(font.first.substr(0, font.first.find('#')), name); });
    std::erase_if(system_fonts_, [&](const SSystemFont& font) { return !fonts_.contains(font.font->GetKey()); });
    std::erase_if(pixels_, [&](const auto& kept) {
        const std::size_t end = kept.first.find('\n');
        return IsSamePart(kept.first.substr(0, end), name) || IsSamePart(kept.first.substr(end + 1), name);
    });
    images_.erase(name);
    transformers_.erase(name);
    dictionaries_.erase(name);
    package_.DeletePart(name);
}

/// All but the key.
static std::string GetEntryDigest(XML::Document& document, XML::Node& entry)
{
    const std::u16string key(entry.GetAttributeValue(u"x:Key"));
    entry.SetAttribute(u"x:Key", {});
    const StreamPtr text = CreateMemoryStream();
    document.SaveNode(*text, entry);
    entry.SetAttribute(u"x:Key", key);
    text->Rewind();
    Encoders::CEncoderMD5 digest;
    const std::string bytes = ReadWholeStream(*text);
    digest.UpdateData(bytes.data(), std::uint32_t(bytes.size()));
    return digest.Final();
}

XML::Node& CResources::SetSharedResource(std::u16string_view key, SharedResource kind)
{
    const auto get_name = [&]() -> std::u16string_view {
        switch (kind) {
        case SharedResource::LinearGradient: return u"LinearGradientBrush";
        case SharedResource::RadialGradient: return u"RadialGradientBrush";
        case SharedResource::Visual: return u"VisualBrush";
        }
        ThrowError(Error::InvalidParam);
    };
    const std::u16string_view name = get_name();
    XML::Node& root = *OpenSharedDictionary(true);
    // Later some are half written: an outer pattern waits for the inner one.
    if (!std::exchange(knows_entries_, true))
        for (const auto& [known, entry] : shared_keys_)
            shared_entries_.try_emplace(GetEntryDigest(*shared_dictionary_->GetXmlDocument(), *entry), known);
    XML::Node*& element = shared_keys_[std::u16string(key)];
    if (element) {
        std::erase_if(shared_entries_, [&](const auto& entry) { return entry.second == key; });
        element->SetName(name);
        element->ClearChildren();
        element->ReplaceAttributes({});
    } else {
        element = root.AddChild(name);
    }
    element->SetAttribute(u"x:Key", key);
    return *element;
}

void CResources::RemoveSharedResource(std::u16string_view key)
{
    const auto found = shared_keys_.find(std::u16string(key));
    if (found == shared_keys_.end()) return;
    shared_dictionary_->GetXmlDocument()->GetRoot()->RemoveChild(*found->second);
    shared_keys_.erase(found);
}

std::u16string CResources::MergeSharedResource(std::u16string_view key)
{
    XML::Document& document = *shared_dictionary_->GetXmlDocument();
    const std::u16string own(key);
    const auto [known, is_new] = shared_entries_.try_emplace(GetEntryDigest(document, *shared_keys_.at(own)), own);
    if (!is_new && known->second != own) RemoveSharedResource(own);
    return known->second;
}

std::u16string CResources::GetSharedDictionaryName()
{
    return OpenSharedDictionary(false) ? AddSlash(SharedDictionaryName) : std::u16string();
}

std::u16string CResources::MakeUniqueKey(std::u16string_view prefix)
{
    OpenSharedDictionary(false);
    for (;;) {
        std::u16string key = std::u16string(prefix) + FromUtf8(std::to_string(next_key_++));
        if (!shared_keys_.contains(key)) return key;
    }
}

} // namespace QV::XPS
