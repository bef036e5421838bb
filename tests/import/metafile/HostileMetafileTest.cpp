#include "import/metafile/MetafileTools.h"

using namespace QV;
using Tools::CImportedMetafile;
using Tools::CMetafile;
using Tools::Pack;

namespace {

/// 0 for a form.
std::uint32_t Import(const CMetafile& file)
{
    return Tools::CodeOf([&] { CImportedMetafile drawing(file); });
}

} // namespace

TEST(HostileMetafiles, RecordsAreReadFromTheirLeastSizeOn)
{
    const std::pair<std::uint32_t, std::size_t> sizes[] = {
        {9, 16},    {15, 20},   {17, 12},  {26, 16}, {30, 24},  {32, 24},  {34, 12},  {35, 32},  {36, 36},
        {37, 12},   {38, 28},   {39, 24},  {41, 28}, {42, 24},  {44, 32},  {45, 40},  {47, 40},  {49, 16},
        {54, 16},   {2, 28},    {7, 32},   {56, 28}, {76, 100}, {77, 108}, {78, 128}, {79, 140}, {80, 76},
        {81, 80},   {82, 104},  {83, 76},  {84, 76}, {92, 28},  {94, 32},  {95, 52},  {96, 40},  {108, 52},
        {114, 108}, {116, 108}, {118, 36}, {71, 64}, {72, 72},  {75, 16}};
    for (const auto& [type, size] : sizes) {
        const auto make = [&, type = type](std::size_t length) {
            CMetafile file;
            return file.AddBytes(type, std::string(length - 8, '\0'));
        };
        EXPECT_EQ(Import(make(size)), 0u) << type;
        // A shorter region is none.
        if (type == 75) continue;
        EXPECT_EQ(Import(make(size - 4)), Error::InvalidFormat) << type;
    }
}

TEST(HostileMetafiles, CountsAreCheckedBeforeMemoryIsAskedFor)
{
    const std::pair<std::uint32_t, std::size_t> counts[] = {
        {2, 24},  {3, 24},  {86, 24}, {7, 24},  {7, 28},   {90, 28},  {56, 24},  {71, 40},
        {72, 48}, {95, 48}, {83, 44}, {84, 44}, {108, 16}, {118, 24}, {118, 28}, {96, 36}};
    for (const auto& [type, offset] : counts) {
        std::string data(200, '\0');
        data.replace(offset - 8, 4, Pack(0xFFFFFFFF));
        CMetafile file;
        EXPECT_EQ(Import(file.AddBytes(type, data)), Error::InvalidFormat) << type;
    }
    const std::pair<std::uint16_t, std::size_t> plus[] = {{0x400A, 16}, {0x400B, 12}, {0x400C, 16},
                                                          {0x400D, 12}, {0x4016, 20}, {0x4018, 24},
                                                          {0x401B, 36}, {0x401C, 20}, {0x4036, 24}};
    for (const auto& [type, offset] : plus) {
        std::string data(100, '\0');
        data.replace(offset - 12, 4, Pack(0xFFFFFFFF));
        CMetafile file;
        EXPECT_EQ(Import(file.Plus(0x4001, 0, Pack(0, 1, 96, 96)).Plus(type, 0, data)), Error::InvalidFormat) << type;
    }
}

TEST(HostileMetafiles, NumbersThatAreNoneEndTheImport)
{
    CMetafile file;
    const float none = std::nanf("");
    EXPECT_EQ(Import(file.Plus(0x4001, 0, Pack(0, 1, 96, 96)).Plus(0x400A, 0x8000, Pack(~0u, 1, none, 0.f, 1.f, 1.f))),
              Error::InvalidFormat);
}

TEST(HostileMetafiles, EndSoon)
{
    // A large path, painted by very many short records.
    CMetafile path;
    path.Brush(0xFF).Add(59);
    std::string points;
    for (int index = 0; index < 20'000; ++index) points += Pack(short(index % 97), short(index % 89));
    path.AddBytes(86, Pack(0, 0, 0, 0, 20'000) + points).Add(60);
    for (int index = 0; index < 10'000; ++index) path.Add(62, 0, 0, 0, 0);
    // Regions in regions, and one joined from pieces that never come.
    std::string region = Pack(0x10000000, 0.f, 0.f, 50.f, 50.f);
    for (int index = 0; index < 150; ++index)
        region = Pack(3) + region + Pack(0x10000000, 1.f * index, 0.f, 50.f, 50.f);
    CMetafile regions;
    regions.Plus(0x4001, 0, Pack(0, 1, 96, 96)).Plus(0x4008, 0x400, Pack(0, 0) + region).Plus(0x4034, 0x100, "");
    regions.Plus(0x4008, 0x8500, Pack(0xFFFFFFFF, 0, 2, 3)).Plus(0x400A, 0x8000, Pack(~0u, 1, 0.f, 0.f, 1.f, 1.f));
    CMetafile deep;
    std::string tower;
    for (int index = 0; index < 100'000; ++index) tower += Pack(1);
    deep.Plus(0x4001, 0, Pack(0, 1, 96, 96)).Plus(0x4008, 0x400, Pack(0, 0) + tower);
    CMetafile states;
    for (int index = 0; index < 100'000; ++index) states.Add(33);

    EXPECT_EQ(Import(path), Error::InvalidFormat);
    EXPECT_EQ(Import(regions), 0u);
    EXPECT_EQ(Import(deep), Error::InvalidFormat);
    EXPECT_EQ(Import(states), Error::InvalidFormat);
}

TEST(HostileMetafiles, MetafilesInThemselvesEnd)
{
    std::string inner = CMetafile().Get();
    for (int depth = 0; depth < 20; ++depth) {
        CMetafile outer;
        const std::string image = Pack(0, 2, 4, std::uint32_t(inner.size())) + inner;
        outer.Plus(0x4001, 0, Pack(0, 1, 96, 96)).Plus(0x4008, 0x500, image);
        inner = outer.Plus(0x401A, 0, Pack(9, 2, 0.f, 0.f, 9.f, 9.f, 0.f, 0.f, 100.f, 100.f)).Get();
    }
    EXPECT_EQ(Tools::CodeOf([&] { CImportedMetafile drawing(inner); }), 0u);
}
