// What tools ask of their host.
#pragma once

#include "content/Objects.h"
#include "pdf/annots/shapes/Shapes.h"
#include "platform/text/TextBox.h"
#include "viewer/tools/ToolFixture.h"

namespace Tools {

/// Makes what the tool wants to draw into, and opens the text that was edited last.
inline void ServeTool(IToolState& tool, CDoc& document)
{
    // Read once, so all checks below judge the step that was reported, even if serving moves the
    // tool on.
    const std::uint32_t activity = tool.GetActivity();
    // Without a page there is nowhere to create anything, and the cast below would turn -1 into
    // 4294967295.
    if (tool.GetPageIndex() < 0) return;
    const auto make = [&](std::uint32_t type) {
        return document.GetPages()->GetPage(std::uint32_t(tool.GetPageIndex()))->GetAnnots()->CreateItem(type);
    };
    // Each interface numbers its own activities, so a number is compared only after the cast has
    // told which tool it is.
    if (auto* ink = dynamic_cast<IToolInk*>(&tool); ink && activity == IToolInk::Begun)
        ink->SetAnnot(*make(AnnotationType::Ink));
    if (auto* eraser = dynamic_cast<IToolEraser*>(&tool); eraser && activity == IToolEraser::Begun) {
        const auto ink = make(AnnotationType::Ink);
        const qv_point line[] = {{10, 10}, {190, 190}};
        // The stroke crosses the page from corner to corner and is added before the eraser gets
        // the ink, so there is something to rub out.
        dynamic_cast<IInkEx&>(*ink).AddStroke(line);
        eraser->AddInk(*ink);
    }
    if (auto* shape = dynamic_cast<IToolShape*>(&tool); shape && activity == IToolShape::Wanted)
        shape->SetAnnot(make(AnnotationType::Square).Get());
    if (auto* text = dynamic_cast<IToolFreeText*>(&tool); text && activity == IToolFreeText::Wanted)
        text->SetAnnotation(make(AnnotationType::FreeText).Get());
    if (auto* box = dynamic_cast<IToolTextBox*>(&tool); box && activity == IToolTextBox::Wanted)
        box->SetTextBox(CApp::Instance().GetFactory().CreateXHTMLTextBox().Get());
    auto* content = dynamic_cast<IToolPageContent*>(&tool);
    const auto object = content && content->GetSelectionCount() == 1 ? content->GetSelected(0) : nullptr;
    const auto* text = object && object->IsValid() ? object->GetObject() : nullptr;
    // If text is set, content is set too and has exactly one valid object selected, so content
    // needs no check of its own.
    if (activity == IToolPageContent::Edited && text && text->GetType() == QV::Content::ObjectType::Text)
        content->SetMode(ContentMode::EditText);
}

} // namespace Tools
