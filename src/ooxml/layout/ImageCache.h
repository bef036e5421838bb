// The pictures of a document, each decoded once however often it is shown.
#pragma once

#include "content/documents/DocProvider.h"
#include "content/paint/SharedBitmap.h"
#include "ooxml/word/Drawing.h"

namespace QV::Content {
class CBaseObject;
}
namespace QV::OPC {
class Package;
}

namespace QV::OOXML {

class CImageCache {
public:
    /// Both must outlive it.
    CImageCache(OPC::Package& package, CRCDocProvider& pages) : package_(package), pages_(pages) {}

    /// Adds what a drawing shows to objects of a page. `frame`: where it stands there before it is turned about its
    /// middle. What can't be shown leaves its place empty, with a line in the log.
    void DrawImage(Content::CRichCollection& target, const Drawing::CGraphicData& graphic, const qv_rect& frame);

private:
    /// Pixels, or a drawing; neither for what can't be read.
    struct SImage {
        ISmartPtr<Content::CSharedBitmap> bitmap;
        ISmartPtr<Content::CRichContent> drawing;
    };
    const SImage& GetImage(const std::string& part);
    SImage Load(const StreamPtr& data);
    static Content::CBaseObject* AddImage(Content::CRichCollection& target, const SImage& image);

    OPC::Package& package_;
    CRCDocProvider& pages_;
    std::map<std::string, SImage> images_;
};

} // namespace QV::OOXML
