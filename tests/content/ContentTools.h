// Contents made for a test.
#pragma once

#include "codecs/images/StreamBitmap.h"
#include "content/RCHolder.h"
#include "content/objects/ContentWalk.h"
#include "content/objects/ObjectFinder.h"
#include "content/objects/RichGroup.h"
#include "content/objects/RichRaster.h"
#include "content/objects/RichText.h"
#include "content/objects/ShapeBase.h"
#include "viewer/UndoStack.h"

#include "TestTools.h"

namespace Tools {

/// Records the edits of objects.
class CSteps final : public QV::Viewer::CUndoStack {
public:
    CSteps()
    {
        SetDepth(1000);
        SetOption(QV::Viewer::UndoOption::RecordsContent, true);
    }
};

/// A picture of one grey.
inline QV::ISmartPtr<QV::Graphics::IBitmapData> MakePicture(std::uint32_t width, std::uint32_t height,
                                                            std::uint8_t grey = 128)
{
    const auto picture = QV::Graphics::CStreamBitmap::Create(width, height, QV::Graphics::PixelGrey8);
    for (std::uint32_t row = 0; row < height; ++row) {
        std::fill_n(picture->GetRow(row), width, grey);
        picture->CommitRow(row);
    }
    return picture;
}

template<class Object>
Object& Add(QV::Content::IRichCollection& objects, std::uint32_t index = 0xFFFFFFFF)
{
    return static_cast<Object&>(*QV::Content::CBaseObject::FromInterface(
        &objects.CreateObject(std::min(index, objects.GetCount()), Object::Type)));
}

/// A filled rectangle; on PDF pages its place is counted from the upper left corner.
inline QV::Content::CRichVector& AddBox(QV::Content::IRichCollection& objects, const QV::qv_rect& place)
{
    auto& box = Add<QV::Content::CRichVector>(objects);
    auto& path = objects.GetContent().CreatePath();
    path.AddRectangle(place, true, true);
    box.SetPath(path);
    box.SetFillBrush(&objects.GetContent().CreateBrush(QV::Content::BrushKind::Solid));
    return box;
}

} // namespace Tools
