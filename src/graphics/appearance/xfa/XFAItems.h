// What people see of an XML form: its texts, pictures and fields.
#pragma once

#include "graphics/appearance/xfa/XFAShapes.h"

namespace QV::Graphics {

/// The rectangles are those of the nodes. What can't be drawn is left out, as the result code tells.
class CXFAItems {
public:
    explicit CXFAItems(const CXFAShapes& shapes) : shapes_(shapes), context_(shapes.GetContext()) {}

    void DrawDraw(const XFA::IDrawNode& node, const qv_rect& rect);
    void DrawField(const XFA::IFieldNode& field, const qv_rect& rect);
    /// Bits of `RenderFailure`.
    std::uint32_t GetResultCode() const { return result_code_; }

private:
    void DrawText(std::u16string_view text, const qv_rect& rect, const XFA::Font& font, const XFA::Para& para,
                  bool wraps = true);
    void DrawValue(const XFA::Value& value, const qv_rect& rect, const XFA::Font& font, const XFA::Para& para);
    void DrawPicture(IBitmapDataEx& picture, const qv_rect& rect, XFA::ImageAspect aspect);
    void DrawCaption(const XFA::Caption& caption, const qv_rect& rect, const XFA::Font& font);

    void DrawWidget(const XFA::IFieldNode& field, const XFA::Widget& widget, const qv_rect& rect);
    void DrawCheckButton(const XFA::IFieldNode& field, const XFA::Widget& widget, const qv_rect& rect);
    void DrawMark(const XFA::Widget& widget, const qv_rect& box);
    void DrawList(const XFA::IFieldNode& field, const XFA::IChoices& choices, const qv_rect& rect);
    void DrawDropDown(const XFA::IFieldNode& field, const XFA::IChoices& choices, const qv_rect& rect);
    void DrawImageEdit(const XFA::IFieldNode& field, const qv_rect& rect);
    void DrawTextEdit(const XFA::IFieldNode& field, const XFA::Widget& widget, const qv_rect& rect);

    const CXFAShapes& shapes_;
    IDrawingContextEx& context_;
    std::uint32_t result_code_ = 0;
};

} // namespace QV::Graphics
