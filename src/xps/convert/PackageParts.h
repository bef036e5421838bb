// What objects of pages have in the place of parts.
#pragma once

#include "content/RCHolder.h"
#include "content/paint/SharedBitmap.h"
#include "content/text/TextFont.h"
#include "xps/convert/PageResourceCache.h"

#include <set>

namespace QV::XPS {

class CPageObjects;

/// One for all pages of a package.
class CPackageParts {
public:
    explicit CPackageParts(CResources& resources) : resources_(resources) {}
    CPackageParts(const CPackageParts&) = delete;
    CPackageParts& operator=(const CPackageParts&) = delete;

    /// Has the contents of all pages: others can't show each other.
    CRCHolder& GetHolder() { return holder_; }

    /// Names of parts; most pictures have no profile.
    struct SPicture {
        std::string image, profile;
        auto operator<=>(const SPicture&) const = default;
    };
    /// Null for one that can't be read.
    ISmartPtr<Content::ISharedBitmap> LoadPicture(const SPicture& parts);
    /// Those that still show what their parts hold.
    std::vector<std::pair<SPicture, ISmartPtr<Content::ISharedBitmap>>> ListPictures() const;

    /// Code 0x4005 for what is no font.
    Content::TextFontPtr LoadFont(CXPSFont& font);
    /// For colours with a profile; null for others.
    PDF::IObject* GetProfileSpace(const SColor& color);
    /// The parts of these fonts and profiles, whether pages list them or not.
    const std::set<std::string>& GetUsedParts() const { return used_parts_; }

    /// Those that somebody edits, or may.
    std::set<CPageObjects*> pages;
    bool HasPendingEdits() const;
    /// Brings all edits into the markup of their pages.
    void CommitPages();

private:
    CResources& resources_;
    CRCHolder holder_;
    struct SLoadedPicture {
        ISmartPtr<Content::CSharedBitmap> picture;
        /// It gets another number when somebody changes it.
        std::uint64_t id;

        bool IsUnchanged() const { return picture->GetId() == id; }
    };
    struct SLoadedFont {
        ISmartPtr<CXPSFont> part;
        Content::TextFontPtr font;
    };
    std::map<SPicture, SLoadedPicture> pictures_;
    std::map<CXPSFont*, SLoadedFont> fonts_;
    std::set<std::string> used_parts_;
    std::optional<PDF::CPageResourceCache> spaces_;
};

} // namespace QV::XPS
