#include "html/layout/LayoutSource.h"

#include "platform/Log.h"
#include "platform/web/DataUrl.h"
#include "platform/web/UrlText.h"

namespace QV::XHTML {

std::u16string GetLinkTarget(CUri address, bool omit_fragment)
{
    const std::u16string query = address.GetQuery();
    address.Unescape();
    // Names hold any character, but those of an address have to be read as such by others.
    if (address.HasScheme()) {
        const std::u16string fragment = address.GetFragment();
        address.Escape();
        address.SetFragment(fragment);
        address.SetQuery(query);
    }
    return address.ToString(omit_fragment);
}

void CLayoutSource::SetLoader(ILoadProvider* loader)
{
    loader_ = loader;
    doc_loader_ = dynamic_cast<IDocLoader*>(loader);
    if (!doc_loader_) return;
    id_ = doc_loader_->GetDocumentId();
    const CUri address(doc_loader_->GetDocumentPath());
    path_ = address.IsEmpty() ? std::u16string() : GetLinkTarget(address, true);
    base_ = CUri(doc_loader_->GetBase());
    folder_ = base_.GetParent();
}

template<class Object, class Make>
ISmartPtr<Object> CLayoutSource::Find(std::u16string key, Make make)
{
    auto& known = document_.GetResourceCache();
    if (const auto found = known.find(key); found != known.end())
        return ISmartPtr<Object>(static_cast<Object*>(found->second.Get()));
    ISmartPtr<Object> made;
    try {
        made = make();
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory) throw;
        Log::WriteLine(4, "XHTML resource is wrong: ", key.substr(0, 200));
    }
    known.emplace(std::move(key), made);
    return made;
}

ImagePtr CLayoutSource::LoadImage(std::u16string_view path, double reference_width, std::uint32_t resolution)
{
    const auto load = [&](const StreamPtr& stream) {
        return stream ? CXHTMLImage::Create(stream, reference_width, loader_, document_, resolution) : nullptr;
    };
    if (IsDataUrl(path))
        return Find<CXHTMLImage>(u"image " + std::u16string(path), [&] { return load(OpenDataUrl(path)); });
    if (!loader_ || path.empty()) return nullptr;
    // Pictures inside of a book have names, not addresses.
    const std::u16string name =
        path.starts_with(u'#') ? std::u16string(path) : GetLinkTarget(CUri(path, &folder_), true);
    if (name.empty()) return nullptr;
    return Find<CXHTMLImage>(u"image " + name, [&] { return load(loader_->OpenFile(path, u"image/*")); });
}

Content::TextFontPtr CLayoutSource::FindFont(std::u16string_view path)
{
    return Find<Content::CTextFont>(u"font " + std::u16string(path), [&]() -> Content::TextFontPtr {
        const StreamPtr stream = IsDataUrl(path) ? OpenDataUrl(path)
                                 : loader_       ? loader_->OpenFile(path, u"*/*")
                                                 : nullptr;
        return stream ? Content::CTextFont::FromFile(stream) : nullptr;
    });
}

Content::TextFontPtr CLayoutSource::RegisterFont(std::u16string_view name, const StreamPtr& stream)
{
    const std::u16string key = u"host font " + std::u16string(name);
    if (!stream && !document_.GetResourceCache().contains(key)) return nullptr;
    return Find<Content::CTextFont>(key, [&] { return Content::CTextFont::FromFile(stream); });
}

} // namespace QV::XHTML
