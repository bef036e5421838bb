// A package in a viewer.
#include "viewer/ViewerTools.h"
#include "xps/Navigation.h"
#include "xps/TestPackages.h"
#include "xps/notes/Annots.h"

using namespace Tools;
using namespace QV;
using namespace QV::Viewer;

namespace {

struct CEvents final : IViewerEvents {
    void OnEvent(ViewerEvent& event) override
    {
        if (event.GetCode() == EventCode::XPSLink) ++links;
    }
    int links = 0;
};

} // namespace

TEST(XPSViewer, ShowsPagesNotesAndWhereLinksLead)
{
    const std::string page = "<Path Data='M10,10 H40 V40 H10 Z' Fill='#FF0000' FixedPage.NavigateUri='#2'/>"
                             "<Glyphs FontUri='/gone.ttf' FontRenderingEmSize='20' OriginX='50' OriginY='40' "
                             "UnicodeString='abcd' Fill='#000000'/>";
    const auto package = XPS::MakePackage({page, ""});
    const auto note =
        QueryInterface<XPS::ITextMarkup>(package->GetAnnotations().CreateAnnotation(0, XPS::NoteKind::Highlight));
    note->SetColor(CColorValue(ColorKind::RGB, {0, 0, 1}));
    note->SetAnchorRegion(MakeRef<Graphics::CRegion>(XPS::GetPage(*package, 0)->GetTextRegion(0)->GetQuads()));

    const auto viewer = MakeRef<CViewer>();
    CEvents events;
    viewer->GetConfig().SetResolution(96);
    viewer->SetViewSize(100, 100);
    viewer->SetDocument(package->CreateViewable().Get());
    viewer->SetEventSink(&events);
    DrawView(*viewer);
    EXPECT_EQ(GetColorAt(*viewer, 0, {25, 25}), (std::vector<int>{255, 0, 0}));
    const std::vector<int> marked = GetColorAt(*viewer, 0, {70, 35});
    EXPECT_EQ(marked[2], 255);
    EXPECT_NEAR(marked[0], 255 * 0.7, 2);

    const qv_point place = qv_point(25, 25).Transformed(viewer->GetCanvas().GetPageViewMatrix(0));
    for (const std::uint32_t kind : {Pointer::Move, Pointer::LeftPress, Pointer::LeftRelease})
        viewer->OnMouse(std::int32_t(place.x), std::int32_t(place.y), kind);
    EXPECT_GT(events.links, 0);
    EXPECT_EQ(viewer->GetCanvas().GetCurrentPage(), 1);
    viewer->SetEventSink(nullptr);
}

TEST(XPSViewer, LinksIntoDocumentsThatArentShownLeadNowhere)
{
    const ISmartPtr<XPS::CPackage> package = XPS::MakeLinkedDocuments();
    const std::pair<ISmartPtr<IDocumentProvider>, int> cases[] = {
        {package->CreateViewable(), 3}, {package->GetDocuments().GetOwnDocument(0)->CreateViewable(), 0}};
    for (const auto& [shown, page] : cases) {
        const auto viewer = MakeRef<CViewer>();
        viewer->GetConfig().SetResolution(96);
        viewer->SetViewSize(100, 100);
        viewer->SetDocument(shown.Get());
        DrawView(*viewer);
        const qv_point place = qv_point(25, 25).Transformed(viewer->GetCanvas().GetPageViewMatrix(0));
        for (const std::uint32_t kind : {Pointer::Move, Pointer::LeftPress, Pointer::LeftRelease})
            viewer->OnMouse(std::int32_t(place.x), std::int32_t(place.y), kind);
        EXPECT_EQ(viewer->GetCanvas().GetCurrentPage(), page);
    }
}
