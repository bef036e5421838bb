#include "ooxml/OfficeFile.h"

#include <gtest/gtest.h>

using namespace QV;

TEST(SlideLayouter, EachSlideThatIsThereHasAPage)
{
    const auto lay_out = [](const std::string& size) {
        Tools::COfficeFile file("ppt/presentation.xml", "presentationml.presentation",
                                Tools::MakeRoot("p", size + "<sldIdLst><sldId r:id=\"a\"/><sldId r:id=\"missing\"/>"
                                                            "<sldId/><sldId r:id=\"b\"/></sldIdLst>"));
        file.AddRelated("a", "slide", "slides/slide1.xml", "<sld/>");
        file.AddRelated("b", "slide", "slides/slide2.xml", "<sld/>");
        return file.Open()->CreateDocument(nullptr);
    };
    for (const auto& [size, width] : {std::pair("<sldSz cx=\"12192000\" cy=\"6858000\"/>", 960.0),
                                      {"", 720.0},
                                      {"<sldSz cx=\"-1\" cy=\"6858000\"/>", 720.0},
                                      {"<sldSz cx=\"1e30\" cy=\"6858000\"/>", 14400.0}}) {
        const auto document = lay_out(size);
        EXPECT_EQ(document->GetPageCount(), 2u);
        EXPECT_EQ(document->CreateViewable()->GetPageSize(1).width, width) << size;
    }
}
