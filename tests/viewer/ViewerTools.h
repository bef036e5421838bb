// A viewer with a document, and what it shows.
#pragma once

#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"
#include "platform/App.h"
#include "viewer/Viewer.h"

#include "pdf/PDFFiles.h"

namespace Tools {

using namespace QV;

/// Pages of these sizes, each with a cross and its number. The first one is object 3, the second one object 5.
inline ISmartPtr<PDF::CDoc> MakeDocument(const std::vector<qv_size>& sizes, const std::string& page_entries = {},
                                         const std::string& catalog_entries = {})
{
    std::vector<std::string> objects(2);
    objects[0] = "<</Type/Catalog/Pages 2 0 R" + catalog_entries + ">>";
    std::string kids;
    for (std::size_t page = 0; page < sizes.size(); ++page) {
        const std::string width = std::to_string(sizes[page].width), height = std::to_string(sizes[page].height);
        const std::string content = "0 0 m " + width + " " + height + " l S 0 " + height + " m " + width +
                                    " 0 l S BT /F1 24 Tf 20 20 Td (Page " + std::to_string(page) + ") Tj ET";
        kids += std::to_string(objects.size() + 1) + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 " + width + " " + height + "]/Contents " +
                          std::to_string(objects.size() + 2) + " 0 R" + page_entries +
                          "/Resources<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>");
        objects.push_back(MakeStreamObject("", content));
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(sizes.size()) + "/Kids[" + kids + "]>>";
    return LoadPDF(MakePDF(objects));
}

/// Two pages of 300 x 300 with fields, a link from the first to the second one, and a note.
inline ISmartPtr<PDF::CDoc> MakeForm()
{
    const auto field = [](const char* name, const char* rest) {
        return "<</Subtype/Widget/P 3 0 R/FT/Tx/T(" + std::string(name) + ")" + rest + ">>";
    };
    return LoadPDF(MakePDF({
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R 7 0 R 8 0 R 9 0 R]/DA(/Helv 12 Tf 0 g)>>>>",
        "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[5 0 R 6 0 R 7 0 R 8 0 R 10 0 R 11 0 R]>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[9 0 R]>>",
        field("one", "/Rect[10 250 110 270]"),
        field("locked", "/Rect[10 220 110 240]/Ff 1"),
        field("hidden", "/Rect[10 190 110 210]/F 2"),
        field("two", "/Rect[10 160 110 180]"),
        "<</Subtype/Widget/P 4 0 R/FT/Btn/T(three)/Rect[10 250 110 270]>>",
        "<</Subtype/Link/Rect[10 100 110 120]/Dest[4 0 R/Fit]>>",
        "<</Subtype/Text/Rect[150 100 170 120]/Contents(Note)>>",
    }));
}

inline ISmartPtr<Viewer::CViewer> ShowDocument(PDF::CDoc& document, std::uint32_t width = 800,
                                               std::uint32_t height = 600)
{
    auto viewer = MakeRef<Viewer::CViewer>();
    viewer->SetViewSize(width, height);
    viewer->SetDocument(document.CreateViewable().Get());
    return viewer;
}

inline ISmartPtr<Graphics::IBitmapDataEx> DrawView(Viewer::CViewer& viewer)
{
    while (viewer.Draw(nullptr, false, nullptr)) {
    }
    return viewer.GetViewImage();
}

/// What is shown at a place of the page, which is measured from the upper left corner.
inline std::vector<int> GetColorAt(Viewer::CViewer& viewer, std::int32_t page, const qv_point& place)
{
    const qv_point point = place.Transformed(viewer.GetCanvas().GetPageViewMatrix(page));
    const auto view = DrawView(viewer);
    const std::uint8_t* pixel = view->GetRow(std::uint32_t(point.y)) + std::size_t(point.x) * 3;
    return {pixel, pixel + 3};
}

} // namespace Tools
