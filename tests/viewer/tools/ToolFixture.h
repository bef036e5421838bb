// A tool in the hands of a user, and the host that hears of its steps.
#pragma once

#include "pdf/annots/Annots.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "viewer/ToolKinds.h"

#include "viewer/ViewerTools.h"

namespace Tools {

using namespace QV::Viewer;
using namespace QV::PDF;

/// What goes wrong with places shows on pages that are turned, cut and in other units.
constexpr const char* TurnedPage = "/Rotate 90/CropBox[10 10 600 780]/UserUnit 2";

// Puts a document built from strings into a viewer, sends it mouse messages at places given in
// page coordinates and records the activity that the tool reports with each Tool event. Show or
// Open has to come first, because they set the document and viewer that the rest uses; Take then
// chooses the tool and empties the record.
class ToolFixture : public testing::Test, protected IViewerEvents {
protected:
    void TearDown() override
    {
        // The viewer holds this fixture as its sink and must let go of it before the fixture ends.
        // A test that opened nothing has no viewer.
        if (viewer) viewer->SetEventSink(nullptr);
    }

    /// A page of 612 x 792 with these annotations, which are objects 5 and following, and this content.
    void Show(const char* page_entries, const std::vector<std::string>& annotations = {},
              const std::string& content = {}, const std::string& resources = {})
    {
        std::string list;
        // Catalog, page tree, page and content are objects 1 to 4, so two annotations give "5 0 R
        // 6 0 R ".
        for (std::size_t index = 0; index < annotations.size(); ++index) list += std::to_string(5 + index) + " 0 R ";
        std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<<" +
                                             resources + ">>/Annots[" + list + "]" + page_entries + ">>",
                                         MakeStreamObject("", content)};
        objects.insert(objects.end(), annotations.begin(), annotations.end());
        Open(objects);
    }
    void Open(const std::vector<std::string>& objects)
    {
        document = LoadPDF(MakePDF(objects));
        viewer = MakeRef<CViewer>();
        viewer->SetViewSize(900, 900);
        viewer->SetDocument(document->CreateViewable().Get());
        viewer->GetCanvas().SetZoomMode(ZoomMode::FitPage);
        // Set after the document and the zoom, so events of that set-up don't reach OnEvent.
        viewer->SetEventSink(this);
        DrawView(*viewer);
    }
    template<class State>
    State& Take(std::uint32_t kind)
    {
        viewer->SetTool(kind);
        // Drops what choosing the tool reported. The cast below throws std::bad_cast if the tool
        // has another kind of state.
        activities.clear();
        return dynamic_cast<State&>(viewer->GetTool()->GetToolState());
    }

    void OnEvent(ViewerEvent& event) override
    {
        if (event.GetCode() != EventCode::Tool) return;
        IToolState& tool = static_cast<ToolEvent&>(event).tool;
        activities += std::to_string(tool.GetActivity()) + " ";
        // Recorded before it is answered, so steps that the answer sets off are listed after this
        // one.
        if (answer) answer(event, tool.GetActivity());
    }
    std::string TakeActivities() { return std::exchange(activities, {}); }

    ISmartPtr<IPageEx> GetPage(std::uint32_t page = 0) { return document->GetPages()->GetPage(page); }
    /// From the page, as the file has it, to the view.
    qv_point ToView(const qv_point& point, std::int32_t page = 0)
    {
        // Asked anew at each call, so the place follows the view as it is now.
        const qv_matrix display = GetPage(std::uint32_t(page))->GetDisplayMatrix(1, 0, 0, 0, 72);
        return point.Transformed(display * viewer->GetCanvas().GetPageViewMatrix(page));
    }
    void Send(const qv_point& point, std::uint32_t message)
    {
        const qv_point place = ToView(point);
        // Rounded, not cut off: 10.6 becomes 11. A place can still be half a pixel off.
        viewer->OnMouse(std::int32_t(std::lround(place.x)), std::int32_t(std::lround(place.y)), message);
    }
    void Click(const qv_point& point, std::uint32_t keys = 0)
    {
        Send(point, Pointer::LeftPress | keys);
        Send(point, Pointer::LeftRelease | keys);
        DrawView(*viewer);
    }
    // The way must not be empty. Its first and last points also get a move: two points give a
    // press, two moves and a release.
    void Drag(const std::vector<qv_point>& way, std::uint32_t keys = 0)
    {
        Send(way.front(), Pointer::LeftPress | keys);
        for (const qv_point& point : way) Send(point, Pointer::Move | keys);
        Send(way.back(), Pointer::LeftRelease | keys);
        DrawView(*viewer);
    }
    std::vector<int> GetColor(const qv_point& point)
    {
        return GetColorAt(*viewer, 0, point.Transformed(GetPage()->GetDisplayMatrix(1, 0, 0, 0, 72)));
    }

    // Counts annotations from 0, not by object number, and throws if there is no rectangle.
    qv_rect GetRect(std::uint32_t annotation) { return GetPage()->GetAnnots()->GetItem(annotation)->GetRect().value(); }
    static void ExpectNear(const qv_rect& rect, const qv_rect& expected, double tolerance = 2)
    {
        EXPECT_TRUE(rect.IsEqual(expected, tolerance))
            << rect.x << " " << rect.y << " " << rect.width << " " << rect.height;
    }

    ISmartPtr<CDoc> document;
    ISmartPtr<CViewer> viewer;
    std::string activities;
    std::function<void(ViewerEvent&, std::uint32_t activity)> answer;
};

} // namespace Tools
