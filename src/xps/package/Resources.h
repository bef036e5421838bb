// The resource parts of a package as objects, one for each.
#pragma once

#include "graphics/text/GlyphsMeasure.h"
#include "platform/documents/ConversionBudget.h"
#include "xps/package/Fonts.h"
#include "xps/package/Images.h"
#include "xps/package/PartNames.h"

#include <functional>
#include <map>
#include <unordered_map>

namespace QV::XPS {

class IPackageEx;

/// What writers put into the dictionary that many pages share. The numbers are those of files.
enum class SharedResource : std::uint32_t { LinearGradient = 2, RadialGradient = 3, Visual = 5 };

class CResources final : public IResourcesEx, public Graphics::IGlyphsOwner {
public:
    CResources(IPackageEx& owner, OPC::Package& package) : owner_(owner), package_(package) {}
    CResources(const CResources&) = delete;
    CResources& operator=(const CResources&) = delete;

    // IResourcesEx

    void Reset(bool clear) override;
    std::uint32_t GetImageCount() const override { return std::uint32_t(images_.size()); }
    std::string GetImageName(std::uint32_t index) const override;
    ISmartPtr<IImageEx> GetImage(std::string_view name) override { return FindImage(name); }
    ISmartPtr<IImageEx> AddImage(const StreamPtr& data, Graphics::ImageContainer kind, std::string_view name) override;
    ISmartPtr<IImageEx> AddBitmap(const ISmartPtr<Graphics::IBitmapData>& bitmap, Graphics::ImageContainer kind,
                                  std::string_view name) override;
    std::uint32_t GetFontCount() const override { return std::uint32_t(fonts_.size()); }
    std::string GetFontName(std::uint32_t index) const override;
    ISmartPtr<IFontEx> GetFont(std::string_view name) override { return FindFont(name); }
    ISmartPtr<IFontEx> GetSystemFont(std::u16string_view family, std::uint32_t weight, std::uint32_t style,
                                     std::uint32_t stretch, std::string_view name) override;
    ISmartPtr<IFontEx> AddFont(const StreamPtr& data, std::string_view name) override;

    // Finding: null for what isn't there.

    OPC::Package& GetPackage() const { return package_; }
    /// The part that a name in markup means, seen from the folder of the part that says it.
    std::string ResolvePartName(std::string_view folder, std::u16string_view reference) const;
    ISmartPtr<CXPSImage> FindImage(std::string_view name);
    /// "font.ttc#1" is the second font of a collection.
    ISmartPtr<CXPSFont> FindFont(std::string_view key);
    ISmartPtr<CColorTransformer> GetColorTransformer(std::string_view name);
    /// The root of a dictionary part; it lives as long as the resources.
    XML::Node* GetDictionaryRoot(std::string_view name);
    /// The pixels of a picture, kept until others need the room. `profile` names the part of one, or is empty.
    ISmartPtr<Graphics::IBitmapDataEx> GetPixels(std::string_view name, std::string_view profile);

    /// For the pictures of all pages together.
    COutputBudget& GetPixelBudget();
    /// For those who leave out what brushes show, since it would take too long.
    void SetLackingVisuals() { lacks_visuals_ = true; }
    /// Whether pictures or visuals were left out.
    bool IsAbridged() const { return pixel_budget_.HasRefused() || lacks_visuals_; }

    // Writing

    /// Answers the name of the part.
    std::string AddColorProfile(const StreamPtr& data);
    /// An element of the shared dictionary with this key and nothing else in it, whatever it was before.
    XML::Node& SetSharedResource(std::u16string_view key, SharedResource kind);
    /// One that was never merged.
    void RemoveSharedResource(std::u16string_view key);
    /// For an entry that is complete. Where an earlier one says the same, this one goes. Answers the key of the one
    /// that stays, so that pages can be written again and again.
    std::u16string MergeSharedResource(std::u16string_view key);
    /// "/" and the name of that dictionary; empty while there is none.
    std::u16string GetSharedDictionaryName();
    /// A key that the shared dictionary doesn't have yet, nor has it been answered before.
    std::u16string MakeUniqueKey(std::u16string_view prefix);

    /// Takes a part out that no page names, with all that was made of it.
    void RemovePart(const std::string& name);
    bool IsSharedDictionary(std::string_view part_name) const;
    /// Asks for each entry of the shared dictionary, from the last one on, whether it stays.
    void CleanSharedDictionary(
        const std::function<bool(std::u16string_view key, XML::Node& entry, const std::string& part_name)>& is_used);

    // Graphics::IGlyphsOwner

    std::string ResolveFontPartName(std::string_view base, std::u16string_view uri) override
    {
        return ResolvePartName(base, uri);
    }
    StreamPtr OpenFontPart(const std::string& name, ISmartPtr<IRefObject>& part) override;
    ISmartPtr<Text::MemoryFonts> GetFontCollection() override { return font_cache_; }

private:
    template<class T>
    using ByName = std::map<std::string, T, ZIP::NameOrder>;
    struct SPixels {
        ISmartPtr<Graphics::IBitmapDataEx> bitmap;
        bool is_damaged = false;
        std::uint64_t bytes = 0;
        std::uint64_t last_use = 0;
    };
    struct SSystemFont {
        std::u16string family;
        std::uint32_t style;
        ISmartPtr<IFontEx> font;
    };

    ISmartPtr<CXPSFont> WriteFont(const StreamPtr& data, std::string_view name, std::uint32_t face);
    std::string MakePartName(std::string_view pattern);
    void DropPixels(std::uint64_t room);
    XML::Node* OpenSharedDictionary(bool create);

    IPackageEx& owner_;
    OPC::Package& package_;
    ByName<ISmartPtr<CXPSFont>> fonts_;
    ByName<ISmartPtr<CXPSImage>> images_;
    /// Null for what is no profile.
    ByName<ISmartPtr<CColorTransformer>> transformers_;
    ByName<ISmartPtr<OPC::XmlPart>> dictionaries_;
    ByName<SPixels> pixels_;
    std::uint64_t pixel_uses_ = 0;
    COutputBudget pixel_budget_{QV::Limits::PixelBytes};
    bool lacks_visuals_ = false;
    /// Bytes of the package that the budget has grown with.
    std::uint64_t budget_size_ = 0;
    std::vector<SSystemFont> system_fonts_;
    ISmartPtr<Text::MemoryFonts> font_cache_ = MakeRef<Text::MemoryFonts>();
    ISmartPtr<OPC::XmlPart> shared_dictionary_;
    std::unordered_map<std::u16string, XML::Node*> shared_keys_;
    /// What entries say, and the first key under which they say it.
    std::map<std::string, std::u16string> shared_entries_;
    bool knows_entries_ = false;
    std::uint32_t next_key_ = 1;
};

} // namespace QV::XPS
