/*
 * Keeps scanned pictures as the pages of a document by wrapping a composite document that has one
 * picture document per page. Page numbers are therefore member numbers, and viewing, searching,
 * printing, moving and removing are passed on to the composite. Pictures come in through
 * `InsertImage`, which splits them into frames; `Acquire` collects them from a device and hands
 * them to it.
 */
#include "composed/AcquisitionDocument.h"

#include "base/Numbers.h"
#include "composed/CompositeDocument.h"
#include "composed/ImageDocument.h"
#include "composed/ViewableImage.h"
#include "platform/App.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/PrintProvider.h"
#include "platform/documents/SearchProvider.h"
#include "platform/graphics/BitmapData.h"

namespace QV {

namespace {

class CAcquisitionDocument final : public CBaseEventDocument<IAcquisitionDocument> {
public:
    std::uint32_t GetKind() const override { return KindAcquisitionDocument; }

    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override { return pages_->CreateViewable(); }
    ISmartPtr<ISearchProvider> CreateSearchProvider() override { return pages_->CreateSearchProvider(); }
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override
    {
        return pages_->CreatePrintProvider(target);
    }
    void Reset() override { pages_->Reset(); }

    std::uint32_t GetPageCount() const override { return pages_->GetMemberCount(); }
    ISmartPtr<Graphics::IBitmapDataEx> GetPageImage(std::uint32_t index) const override
    {
        // The cast holds because `pages_` is private and `InsertImage` puts nothing but picture
        // documents into it.
        return static_cast<IImageDocument&>(*pages_->GetMember(index)).GetImage();
    }
    void InsertImage(const ISmartPtr<Graphics::IBitmapDataEx>& picture, std::uint32_t position) override
    {
        constexpr std::uint32_t usual = 96;
        if (position > GetPageCount()) ThrowError(Error::OutOfRange);
        if (!picture) ThrowError(Error::InvalidParam);
        // The position moves on with each frame, so the frames keep their order.
        for (const ISmartPtr<Graphics::IBitmapDataEx>& frame : ListFrames(picture)) {
            const std::uint32_t resolution = ClampTo<std::uint32_t>(frame->GetResolution());
            const ISmartPtr<IImageDocument> page = CreateFrameDocument();
            // 300 is kept, while 0 or 100000 become 96.
            page->SetImage(frame, resolution >= 16 && resolution <= 65536 ? resolution : usual);
            pages_->InsertMember(page, position++);
        }
    }
    void MovePage(std::uint32_t from, std::uint32_t to) override { pages_->MoveMember(from, to); }
    void RemovePage(std::uint32_t index) override { pages_->RemoveMember(index); }
    std::uint32_t Acquire(IAcquisitionDevice& device, std::uint32_t position) override
    {
        // Checked before the device starts, so that a wrong position costs no scan.
        if (position > GetPageCount()) ThrowError(Error::OutOfRange);
        const std::uint32_t old_count = GetPageCount();
        std::vector<ISmartPtr<Graphics::IBitmapDataEx>> pictures;
        const auto insert = [&] {
            // Counts the pages added so far, since a picture may bring several. With 5 old pages
            // and position 2, a picture of 3 frames takes 2 to 4 and the next begins at 2 + 8 - 5
            // = 5.
            for (const ISmartPtr<Graphics::IBitmapDataEx>& picture : pictures)
                InsertImage(picture, position + GetPageCount() - old_count);
        };
        try {
            device.Acquire(pictures);
        } catch (...) {
            // `pictures` is filled by reference, so it holds what arrived before the failure. The
            // caller still gets the error, not a count.
            insert();
            throw;
        }
        insert();
        return GetPageCount() - old_count;
    }
    ISmartPtr<IAcquisitionDevices> GetDevices(std::uint32_t version) override
    {
        return CreateAcquisitionDevices(version);
    }

private:
    ISmartPtr<ICompositeDocument> pages_ = CApp::Instance().GetFactory().CreateCompositeDocument();
};

} // namespace

ISmartPtr<IAcquisitionDocument> CAppFactory::CreateAcquisitionDocument()
{
    return MakeRef<CAcquisitionDocument>();
}

} // namespace QV
