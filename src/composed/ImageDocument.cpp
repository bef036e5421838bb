/*
 * Turns a bitmap and the bitmaps attached to it into a document whose pages are the frames.
 * SetImage has to come first: without a picture, and again after Reset, CreateViewable throws, and
 * the search and print providers fail with it because they are built on its result. ListFrames
 * supplies the pages unless the document was created for a single frame.
 */
#include "composed/ImageDocument.h"

#include "composed/ViewableImage.h"
#include "graphics/printing/PrintProvider.h"
#include "platform/App.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/TextSearch.h"

namespace QV {

namespace {

class CImageDocument final : public CBaseEventDocument<IImageDocument> {
public:
    explicit CImageDocument(bool has_one_page) : has_one_page_(has_one_page) {}

    std::uint32_t GetKind() const override { return KindImageDocument; }

    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override
    {
        if (!picture_) ThrowError(Error::InvalidUse);
        // The viewable holds a reference that keeps this document alive, and its own list of
        // frames, so a later Reset or SetImage leaves its pages as they are.
        return MakeRef<CViewableImage>(ISmartPtr<IBaseDocument>(this), GetFrames());
    }
    ISmartPtr<ISearchProvider> CreateSearchProvider() override { return MakeRef<CSearchProvider>(CreateViewable()); }
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override
    {
        return MakeRef<Print::CPrintProvider>(CreateViewable(), target);
    }
    void Reset() override { picture_ = nullptr; }

    ISmartPtr<Graphics::IBitmapDataEx> GetImage() const override { return picture_; }
    void SetImage(const ISmartPtr<Graphics::IBitmapDataEx>& picture, std::uint32_t dots_per_inch) override
    {
        // Checked before anything is stored, so a refused call keeps the former picture.
        if (!picture || dots_per_inch < 16 || dots_per_inch > 65536) ThrowError(Error::InvalidParam);
        picture_ = picture;
        for (const auto& frame : GetFrames()) frame->SetResolutionFrom(dots_per_inch);
    }

private:
    std::vector<ISmartPtr<Graphics::IBitmapDataEx>> GetFrames() const
    {
        // With one page, attachments are neither shown nor given a resolution by SetImage.
        return has_one_page_ ? std::vector{picture_} : ListFrames(picture_);
    }

    ISmartPtr<Graphics::IBitmapDataEx> picture_;
    bool has_one_page_;
};

} // namespace

std::vector<ISmartPtr<Graphics::IBitmapDataEx>> ListFrames(const ISmartPtr<Graphics::IBitmapDataEx>& picture)
{
    std::vector<ISmartPtr<Graphics::IBitmapDataEx>> frames;
    // Ends at the first attachment that is missing or no bitmap; a null picture gives an empty
    // list.
    for (auto frame = picture; frame; frame = QueryInterface<Graphics::IBitmapDataEx>(frame->GetAttachment()))
        frames.push_back(frame);
    return frames;
}

ISmartPtr<IImageDocument> CreateFrameDocument()
{
    return MakeRef<CImageDocument>(true);
}

ISmartPtr<IImageDocument> CAppFactory::CreateImageDocument()
{
    return MakeRef<CImageDocument>(false);
}

} // namespace QV
