#include "ooxml/sheets/Worksheet.h"

#include <gtest/gtest.h>

using QV::OOXML::Excel::CAxis;

TEST(SheetAxis, KnowsWhereEachRowBegins)
{
    CAxis axis(10);
    const CAxis::SSize read[] = {{0, 10}, {2, 0}, {3, 0}, {5, 0.1}, {6, 0.1}, {7, 0.1}, {1048575, 20}};
    axis.SetSizes(read);
    const CAxis::SSize grown[] = {{1, 30}, {5, 0.1}, {9, 10}};
    axis.SetSizes(grown);

    double start = 0;
    std::uint32_t index = 0;
    for (const double size : {10., 30., 0., 0., 10., .1, .1, .1, 10., 10., 10.}) {
        EXPECT_EQ(axis.GetSize(index), size) << index;
        EXPECT_NEAR(axis.GetStart(index), start, 1e-9) << index;
        // Of several that begin at one place all but the last are hidden.
        if (size > 0) {
            EXPECT_EQ(axis.Find(axis.GetStart(index)), index);
            EXPECT_EQ(axis.Find(axis.GetStart(index) + size / 2), index);
        }
        start += size;
        ++index;
    }
    EXPECT_EQ(axis.GetSize(1048575), 20);
    EXPECT_EQ(axis.GetSize(1048576), 10);
    EXPECT_EQ(axis.Find(-1), 0u);
}
