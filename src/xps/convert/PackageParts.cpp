#include "xps/convert/PackageParts.h"

#include "xps/convert/PageObjects.h"

namespace QV::XPS {

using Content::CSharedBitmap;
using Content::ISharedBitmap;

/// Null for one that can't be read.
static ISmartPtr<CSharedBitmap> MakePicture(CXPSImage& image, IColorTransformer* profile, COutputBudget& budget)
{
    const auto picture = MakeRef<CSharedBitmap>();
    if (!profile && image.GetImageKind() == Graphics::ImageContainer::JPEG) {
        try {
            picture->SetEncodedStream(image.GetStream());
            return picture;
        } catch (const CException& error) {
            if (error.GetCode() == Error::OutOfMemory) throw;
        }
    }
    const ISmartPtr<Graphics::IBitmapDataEx> pixels = image.Decode(profile, &budget);
    if (!pixels) return nullptr;
    picture->SetBitmap(pixels);
    return picture;
}

ISmartPtr<ISharedBitmap> CPackageParts::LoadPicture(const SPicture& parts)
{
    const auto known = pictures_.find(parts);
    if (known != pictures_.end() && known->second.IsUnchanged()) return known->second.picture;
    // Pictures hold their pixels: those of pages that nobody edits any more go.
    std::erase_if(pictures_, [](const auto& entry) { return !entry.second.picture->IsInUse(); });
    const ISmartPtr<CXPSImage> image = resources_.FindImage(parts.image);
    if (!image) return nullptr;
    const ISmartPtr<CColorTransformer> profile =
        parts.profile.empty() ? nullptr : resources_.GetColorTransformer(parts.profile);
    const ISmartPtr<CSharedBitmap> picture = MakePicture(*image, profile.Get(), resources_.GetPixelBudget());
    if (picture) pictures_.insert_or_assign(parts, SLoadedPicture{picture, picture->GetId()});
    return picture;
}

std::vector<std::pair<CPackageParts::SPicture, ISmartPtr<ISharedBitmap>>> CPackageParts::ListPictures() const
{
    std::vector<std::pair<SPicture, ISmartPtr<ISharedBitmap>>> pictures;
    for (const auto& [parts, loaded] : pictures_)
        if (loaded.IsUnchanged() && resources_.GetPackage().PartExists(parts.image) &&
            (parts.profile.empty() || resources_.GetPackage().PartExists(parts.profile)))
            pictures.emplace_back(parts, loaded.picture);
    return pictures;
}

Content::TextFontPtr CPackageParts::LoadFont(CXPSFont& font)
{
    const auto known = fonts_.find(&font);
    if (known != fonts_.end()) return known->second.font;
    const Content::TextFontPtr made = Content::CTextFont::FromFile(font.GetFontStream(), font.GetFace());
    used_parts_.insert(font.GetKey());
    fonts_.emplace(&font, SLoadedFont{ISmartPtr<CXPSFont>(&font), made});
    return made;
}

PDF::IObject* CPackageParts::GetProfileSpace(const SColor& color)
{
    if (!color.profile) return nullptr;
    used_parts_.insert(color.profile->GetName());
    if (!spaces_) spaces_.emplace(holder_.GetDocument().GetDOMService());
    return spaces_->GetColorSpace(color);
}

bool CPackageParts::HasPendingEdits() const
{
    return std::ranges::any_of(pages, [](const CPageObjects* page) { return page->HasPendingEdits(); });
}

void CPackageParts::CommitPages()
{
    // Hosts hear of each page, and may let go of others.
    const std::set<CPageObjects*> all = pages;
    for (CPageObjects* page : all)
        if (pages.contains(page)) page->SaveContent();
}

} // namespace QV::XPS
