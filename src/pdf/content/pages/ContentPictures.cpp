#include "pdf/content/pages/ContentPictures.h"

#include "pdf/content/Page.h"
#include "pdf/content/images/XObject.h"
#include "pdf/content/interpreter/ContentWalker.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/graphics/Region.h"

namespace QV::PDF {

std::uint32_t CContentPictures::FindAtPoint(const qv_point& point, std::uint32_t from) const
{
    for (Get(from); from < pictures_.size(); ++from)
        if (Graphics::IsPointInQuad(pictures_[from].quad, point)) return from;
    return None;
}

std::uint32_t CContentPictures::FindInRect(const qv_rect& rect, std::uint32_t from, bool whole) const
{
    for (Get(from); from < pictures_.size(); ++from) {
        const qv_quad& quad = pictures_[from].quad;
        if (whole ? Graphics::IsQuadInRect(quad, rect) : Graphics::QuadIntersectsRect(quad, rect)) return from;
    }
    return None;
}

namespace {

class CPictureCollector final : public Content::IContentReceiver {
public:
    CPictureCollector(IDOMService& service, CContentPictures& pictures, bool with_forms)
        : walker_(*this, service),
          pictures_(pictures),
          with_forms_(with_forms)
    {}

    void Run(const ISmartPtr<Content::CContentStream>& content, IDictionary* resources, IDictionary* owner)
    {
        walker_.Begin(content, resources, owner);
        walker_.Run();
    }

private:
    void DrawImage(IStreamObject& image) override { Add(image, {0, 0, 1, 1}); }
    bool BeginForm(IStreamObject& form) override
    {
        if (with_forms_) Add(form, ArrayToRect(form.GetArray("BBox")));
        return true;
    }
    void Add(IStreamObject& object, const qv_rect& box)
    {
        const ISmartPtr<IImageObject> wrapper = GetXObject(&object);
        if (wrapper) pictures_.Add(wrapper, qv_quad(box, false).Transform(walker_.GetState().matrix));
    }

    Content::CContentWalker walker_;
    CContentPictures& pictures_;
    bool with_forms_;
};

} // namespace

ISmartPtr<IPictures> CPage::GetPictures(bool with_forms)
{
    const ISmartPtr<CContentPictures> pictures = MakeRef<CContentPictures>();
    CPictureCollector(GetService(), *pictures, with_forms)
        .Run(GetContentStream(), GetResourceDictionary(), &GetObject());
    return pictures;
}

} // namespace QV::PDF
