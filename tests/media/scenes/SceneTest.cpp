// Scenes with three dimensions: what other programs write, what it becomes, and damage that must not hurt.
#include "media/scenes/NumberDecoder.h"
#include "media/scenes/SceneGraph.h"
#include "media/scenes/SceneNodes.h"
#include "media/scenes/SceneResources.h"
#include "pdf/annots/media/Artwork3D.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"
#include "platform/App.h"

#include "TestTools.h"
#include "media/scenes/SceneWriter.h"
#include "pdf/PDFFiles.h"

#include <ctime>
#include <random>

using namespace QV;
using namespace QV::U3D;
using Tools::CNumberEncoder;
using Tools::CSceneData;
using Tools::MakeBlock;
using Tools::MakeChain;
using Tools::MakeSceneHeader;

namespace {

constexpr std::uint32_t Group = 0xFFFFFF21, Model = 0xFFFFFF22, Light = 0xFFFFFF23, View = 0xFFFFFF24;
constexpr std::uint32_t Priority = 0xFFFFFF15, Mesh = 0xFFFFFF31;
constexpr std::uint32_t LineSet = 0xFFFFFF37, MoreOfMesh = 0xFFFFFF3B, MoreLines = 0xFFFFFF3F, Shading = 0xFFFFFF45;
constexpr std::uint32_t LightResource = 0xFFFFFF51, ViewResource = 0xFFFFFF52, Shader = 0xFFFFFF53;
constexpr std::uint32_t Material = 0xFFFFFF54, Texture = 0xFFFFFF55, MoreOfTexture = 0xFFFFFF5C;
// Bits of the profile in the header. With 4, the numbers of lines are written plainly instead of
// packed; with 8, the header also has units, which turn the fog_far of 10 in MakeRichScene into
// 20.
constexpr std::uint32_t IsNotPacked = 4, HasUnits = 8;

ISmartPtr<ISceneGraph> Load(const StreamPtr& stream)
{
    const auto scene = CApp::Instance().GetFactory().GetMedia3DService()->LoadScene(stream);
    return QueryInterface<U3D::IScene>(scene)->GetSceneGraph();
}

ISmartPtr<ISceneGraph> Load(const std::string& file)
{
    return Load(Tools::MakeStream(file));
}

template<class I>
ISmartPtr<I> Find(ISceneGraph& graph, PaletteKind kind, std::u16string_view name)
{
    const IPalette& palette = *graph.GetPalette(kind);
    const std::uint32_t index = palette.Find(name);
    return index == IPalette::NotFound ? nullptr : QueryInterface<I>(palette.GetEntry(index));
}

template<class I = IGroupNode>
ISmartPtr<I> FindNode(ISceneGraph& graph, std::u16string_view name)
{
    return Find<I>(graph, PaletteKind::Node, name);
}

/// Below each of the parents, the first one moved by 1, the second by 2; then whatever belongs to its kind.
std::string MakeNode(std::uint32_t type, const std::string& name, const std::vector<std::string>& parents,
                     const std::string& more = {})
{
    CSceneData data;
    data.Text(name).U32(std::uint32_t(parents.size()));
    float place = 0;
    // The shift ends up in element 12 of the matrix. Since it differs for each parent, a test can
    // tell from it which link is left: a 2 means the second parent, wherever that one stands in
    // the list by then.
    for (const std::string& parent : parents) data.Text(parent).Matrix(++place, 0, 0);
    return MakeBlock(type, data.Bytes(more));
}

/// The artwork of the first 3D annotation in a sample.
StreamPtr GetSample()
{
    std::ifstream file(SHARED_CORPUS "/pdf/annotation-u3d.pdf", std::ios::binary);
    const auto document = Tools::LoadPDF(std::string(std::istreambuf_iterator<char>(file), {}));
    const auto annotations = document->GetPages()->GetPage(0)->GetAnnots();
    // The loop has no end of its own: it counts on the first page having a 3D annotation.
    for (std::uint32_t index = 0;; ++index)
        if (const auto artwork = QueryInterface<PDF::I3DArtwork>(annotations->GetItem(index)))
            return artwork->GetScene(false)->GetData();
}

// Lines

/// Random lines, packed as they are made. What a reader has to expect is worked out anew for each number.
class CLineWriter {
public:
    explicit CLineWriter(bool is_packed) : is_packed_(is_packed) {}

    std::string MakeDeclaration() const
    {
        // After two zeros come the highest counts of lines, positions, normals, two kinds of
        // colours and texture coordinates, then the number of shadings. The first shading has two
        // layers, of 2 and 3 dimensions, and the id 77. The floats .5 and .25 are the steps that
        // PutPosition uses for positions and normals, so they must change together. 1200 positions
        // bring at most 3600 normals and fewer than 3600 lines, well below 9000.
        return MakeBlock(LineSet, CSceneData()
                                      .Text("Wires")
                                      .Numbers({0, 0, 9000, 2000, 9000, 0, 0, 0, 2})
                                      .Numbers({0, 2, 2, 3, 77})
                                      .Numbers({0, 0, 78})
                                      .Numbers({0, 0, 0})
                                      .Floats(.5, .25, 2, .125, 4)
                                      .Numbers({0, 0, 0}));
    }
    // Writes the positions from start up to, but not including, end, with a new encoder for each
    // block. Calls must follow on from each other, because a position refers to earlier ones by
    // index: after (0, 700) comes (700, 1200).
    std::string MakeContinuation(std::uint32_t start, std::uint32_t end)
    {
        CNumberEncoder numbers(is_packed_);
        numbers_ = &numbers;
        for (std::uint32_t position = start; position < end; ++position) PutPosition(position);
        return MakeBlock(MoreLines, CSceneData().Text("Wires").Numbers({0, start, end}).Bytes(numbers.Finish()));
    }

    SLineSet lines;

private:
    /// Mostly small, sometimes too large to be counted.
    std::uint32_t PickDistance() { return random_() % 100 ? random_() % 9 : 65000 + random_() % 2000; }
    // Writes the signs as one number, a bit for each part, then the distances, each in a context
    // of its own. The result is what a reader must arrive at: from an expected 1, with a set sign
    // bit, a distance of 4 and a scale of .5, it is 1 - 4 * .5 = -1.
    template<std::size_t Count>
    std::array<float, Count> PutDifference(std::uint32_t sign_context, std::uint32_t context, float scale,
                                           std::array<float, Count> expected)
    {
        const std::uint32_t signs = random_() % (1u << Count);
        numbers_->U8(sign_context, signs);
        for (std::size_t index = 0; index < Count; ++index) {
            const std::uint32_t distance = PickDistance();
            numbers_->U32(context + std::uint32_t(index), distance);
            expected[index] += (signs >> index & 1 ? -1 : 1) * float(distance) * scale;
        }
        return expected;
    }
    /// Of the normals that lines have at a position.
    SLineSet::Vector SumNormals(std::uint32_t position)
    {
        SLineSet::Vector sum{};
        // Goes through all lines so far and adds a normal once for each line end at the position,
        // so one that two lines share counts twice. A position without lines gives zero.
        for (std::size_t line = 0; line < lines.line_normals.size(); ++line)
            for (std::size_t end = 0; end < 2; ++end)
                for (std::size_t part = 0; lines.line_positions[line][end] == position && part < 3; ++part)
                    sum[part] += lines.normals[lines.line_normals[line][end]][part];
        return sum;
    }

    // The order of the numbers is the format: index of an earlier position, difference from it,
    // count of normals, the normals, count of lines, the lines. Positions and normals are
    // predicted from what is already in lines, so that list has to grow just as the numbers are
    // written.
    void PutPosition(std::uint32_t position)
    {
        // The first position has none before it. It writes index 0 out of a range of 1, as a range
        // of 0 would have no index, and starts from the origin.
        const std::uint32_t split = position ? random_() % position : 0;
        numbers_->Index(split, std::max(position, 1u));
        const auto neighbour = position ? lines.positions[split] : SLineSet::Vector{};
        lines.positions.push_back(PutDifference(20, 21, .5f, neighbour));

        // The prediction is the sum of the normals at the earlier position, brought to length 1:
        // {0, 3, 4} becomes {0, .6, .8}. It has to be taken before PutLine adds lines that may end
        // there. Without any line the sum stays zero, because dividing by its length would give
        // NaN.
        auto normal = SumNormals(split);
        if (const float length = std::hypot(normal[0], normal[1], normal[2]); length > 0)
            for (float& part : normal) part /= length;
        const std::uint32_t normals = 1 + random_() % 3, first_normal = std::uint32_t(lines.normals.size());
        numbers_->U32(40, normals);
        for (std::uint32_t index = 0; index < normals; ++index)
            lines.normals.push_back(PutDifference(41, 42, .25f, normal));

        // The first position can't have lines, because the other end of a line must come earlier,
        // and PutLine takes a remainder by the position.
        const std::uint32_t count = position ? random_() % 4 : 0;
        numbers_->U32(1, count);
        for (std::uint32_t index = 0; index < count; ++index) PutLine(position, first_normal, normals);
    }
    // Needs a position above 0. For both ends, normals are written as indexes among those of the
    // new position but stored as indexes into the whole list: with first_normal 10, a written 2
    // becomes 12. The earlier end stands first in each pair.
    void PutLine(std::uint32_t position, std::uint32_t first_normal, std::uint32_t normals)
    {
        const std::uint32_t shading = random_() % 2, first = random_() % position;
        numbers_->U32(1, shading);
        numbers_->Index(first, position);
        SLineSet::Ends normal;
        for (std::uint32_t& end : normal) {
            const std::uint32_t index = random_() % normals;
            numbers_->U32(45, index);
            end = first_normal + index;
        }
        lines.line_positions.push_back({first, position});
        lines.line_shadings.push_back(shading);
        lines.line_normals.push_back(normal);
    }

    const bool is_packed_;
    // The fixed seed gives the same lines in each run, and the same ones to a packed and a plain
    // writer asked for the same positions.
    std::mt19937 random_{5};
    CNumberEncoder* numbers_ = nullptr;
};

// The tolerance grows with the number, as sums of large distances lose digits in a float: around 0
// it is 0.0001, around 33000 it is 3.3.
template<std::size_t Count>
void ExpectNear(const std::vector<std::array<float, Count>>& values,
                const std::vector<std::array<float, Count>>& wanted)
{
    ASSERT_EQ(values.size(), wanted.size());
    for (std::size_t index = 0; index < values.size(); ++index)
        for (std::size_t part = 0; part < Count; ++part)
            ASSERT_NEAR(values[index][part], wanted[index][part], 1e-4 * (1 + std::abs(wanted[index][part]))) << index;
}

/// A little of everything that is read.
std::string MakeRichScene(std::uint32_t profile = 0)
{
    CLineWriter writer(true);
    // Neighbouring numbers differ, so that a field read from the wrong place is noticed: the
    // registration is 3 and 4, the scale 5 and 6.
    const CSceneData layer = CSceneData().Text("Sky").Floats(.5, 0, 1, 2, 3, 4, 5, 6);
    const std::string view =
        CSceneData().Text("Look").U32(0).Floats(2, 500, 45, 640, 480, 10, 20).U32(1).Bytes(layer).U32(0);
    const CSceneData texture =
        CSceneData().Text("Wood").F32(.5).U8(1).U8(2).F32(.25).U8(3).Matrix(1, 0, 0).Matrix(2, 0, 0).U8(1);
    // Some parts are incomplete or out of range: Others is a parent without a block, Blue a shader
    // that only the Shading block names, and the 7 in Wires, the 2.5 in Red and the ~0u in Paint
    // come back cut down. The 4 in Red is a mask of layers: only bit 2 is set, so the one texture
    // that follows belongs to layer 2, the last of three.
    return MakeSceneHeader(profile) + MakeBlock(Priority, CSceneData().U32(0)) +
           MakeChain("Body", 1, MakeBlock(Mesh, CSceneData().Text("Body").U32(0))) +
           MakeBlock(MoreOfMesh, CSceneData().Text("Body").U32(0)) +
           MakeChain("Things", 0, MakeNode(Group, "Things", {""})) +
           MakeChain(
               "Wires", 0,
               MakeNode(Model, "Wires", {"Things", "Others"}, CSceneData().Text("Wires").U32(7)) +
                   MakeBlock(Shading, CSceneData().Text("Wires").Numbers({1, 0, 1, 2}).Text("Red").Text("Blue"))) +
           MakeNode(Light, "Lamp", {"Things"}, CSceneData().Text("Bulb")) + MakeNode(View, "Front", {""}, view) +
           MakeBlock(LightResource,
                     CSceneData().Text("Bulb").U32(3).U8(2).Floats(1, .5, .25, 1).Floats(1, 2, 3).Floats(60, .75)) +
           MakeBlock(ViewResource,
                     CSceneData().Text("Look").U32(1).Text("Things").Numbers({1, 2}).Floats(1, 1, 1, 1, 5, 10)) +
           MakeBlock(
               Shader,
               CSceneData().Text("Red").U32(1).F32(2.5).Numbers({0x617, 0x606, 1, 4, 0}).Text("Paint").Bytes(texture)) +
           MakeBlock(Material,
                     CSceneData().Text("Paint").U32(~0u).Floats(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, .5, .75)) +
           MakeBlock(Texture, CSceneData().Text("Wood").Numbers({1, 1})) +
           MakeBlock(MoreOfTexture, CSceneData().Text("Wood").U32(0).Text("pixels")) + writer.MakeDeclaration() +
           writer.MakeContinuation(0, 40);
}

} // namespace

TEST(Scenes, HaveWhatAnotherProgramWrote)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    const auto graph = Load(GetSample());
    const auto model = FindNode<IModelNode>(*graph, u"Solid__1");
    EXPECT_EQ(model->GetResourceName(), u"Solid__1");
    EXPECT_EQ(model->GetVisibility(), 1u);
    EXPECT_EQ(model->GetParent(0)->GetName(), u"rotor_prt");
    EXPECT_EQ(model->GetParent(0)->GetParent(0)->GetChildCount(), 2u);
    EXPECT_EQ(Find<ILightResource>(*graph, PaletteKind::Light, u"AmbientLight")->GetProperties().spot_angle, 90);
    const auto shader = Find<ILitTextureShader>(*graph, PaletteKind::Shader, u"mat__Solid__11");
    const auto material = Find<IMaterialResource>(*graph, PaletteKind::Material, shader->GetProperties().material);
    EXPECT_FLOAT_EQ(material->GetProperties().diffuse.GetFloats()[1], .49803922f);
}

/// No sample has lines, but the triangles of this one went through the same coder.
TEST(Scenes, NumbersAreThoseOfAnotherProgram)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    const StreamPtr artwork = GetSample();
    const std::string file = Tools::ReadAll(*artwork);
    // A block begins with three numbers of 4 bytes, its type first, so the data start 12 bytes
    // after the place that was found.
    const std::size_t start = file.find(CSceneData().U32(MoreOfMesh)) + 12;
    // The reader gets all the rest of the file as the size of the block. The last check makes up
    // for that: the numbers have to end close to the end of the file.
    CBlockReader data(artwork, {MoreOfMesh, start, std::uint32_t(file.size() - start)});
    data.ReadString();
    data.ReadU32();
    const std::uint32_t faces = data.ReadU32(), positions = data.ReadU32(), normals = data.ReadU32();
    data.Advance(8);
    const std::uint32_t coordinates = data.ReadU32();
    // Three floats for a position or a normal, four for a texture coordinate. All of them have to
    // be passed over, as the packed faces begin right behind.
    data.Advance(12 * positions + 12 * normals + 16 * coordinates);
    CStepBudget budget(1'000'000);
    CNumberDecoder numbers(data, true, budget);
    std::vector<bool> used(positions);
    for (std::uint32_t face = 0; face < faces; ++face) {
        ASSERT_LT(numbers.ReadU32(1), 2u) << "one of two shaders";
        for (int corner = 0; corner < 3; ++corner) {
            // A single wrong number would hardly show, since each is read for a given range. The
            // whole shows it: every position must turn up in some face, and fewer than 16 bytes
            // may be left.
            used[numbers.ReadIndex(positions)] = true;
            numbers.ReadIndex(normals);
            numbers.ReadIndex(coordinates);
        }
    }
    EXPECT_EQ(std::count(used.begin(), used.end(), true), positions);
    EXPECT_LT(file.size() - data.GetPosition(), 16u);
}

TEST(Scenes, HaveEachFieldInItsPlace)
{
    const auto graph = Load(MakeRichScene());
    const auto wires = FindNode<IModelNode>(*graph, u"Wires");
    EXPECT_EQ(wires->GetNodeType(), NodeType::Model);
    // Written as 7; only the two lowest bits are kept.
    EXPECT_EQ(wires->GetVisibility(), 3u);
    EXPECT_EQ(wires->GetParent(0), FindNode(*graph, u"Things"));
    EXPECT_EQ(wires->GetParent(1)->GetName(), u"Others") << "which nobody declared";
    EXPECT_EQ(wires->GetTransform(1)[12], 2);
    // Things and Front, the two nodes that name the empty parent. Others isn't put below it.
    EXPECT_EQ(FindNode(*graph, u"")->GetChildCount(), 2u);
    EXPECT_EQ(FindNode<ILightNode>(*graph, u"Lamp")->GetResourceName(), u"Bulb");

    const auto view = FindNode<IViewNode>(*graph, u"Front");
    EXPECT_EQ(view->GetViewProjection().far_clip, 500);
    EXPECT_EQ(view->GetViewProjection().field_of_view, 45);
    EXPECT_EQ(view->GetViewProjection().view_port, qv_rect(10, 20, 640, 480));
    ASSERT_EQ(view->GetBackdrops().size(), 1u);
    EXPECT_EQ(view->GetBackdrops()[0].registration, qv_point(3, 4));
    EXPECT_EQ(view->GetBackdrops()[0].scale.y, 6);
    const auto look = Find<IViewResource>(*graph, PaletteKind::View, view->GetResourceName());
    EXPECT_EQ(look->GetProperties().at(0).root_node, u"Things");
    EXPECT_EQ(look->GetProperties().at(0).fog_far, 10);
    const auto doubled = Find<IViewResource>(*Load(MakeRichScene(HasUnits)), PaletteKind::View, u"Look");
    EXPECT_EQ(doubled->GetProperties().at(0).fog_far, 20);

    const SLight light = Find<ILightResource>(*graph, PaletteKind::Light, u"Bulb")->GetProperties();
    EXPECT_EQ(light.type, 2u);
    EXPECT_EQ(light.attenuation[2], 3);
    EXPECT_EQ(light.intensity, .75);
    const SLitTexture red = Find<ILitTextureShader>(*graph, PaletteKind::Shader, u"Red")->GetProperties();
    // Written as 2.5 and limited to 1.
    EXPECT_EQ(red.alpha_test_reference, 1);
    ASSERT_EQ(red.layers.size(), 3u);
    EXPECT_EQ(red.layers[2].texture, u"Wood");
    EXPECT_EQ(red.layers[2].wrap_transform[12], 2);
    EXPECT_EQ(red.layers[2].repeat, 1);
    EXPECT_TRUE(Find<ILitTextureShader>(*graph, PaletteKind::Shader, u"Blue")) << "which only a model names";
    const SMaterial paint = Find<IMaterialResource>(*graph, PaletteKind::Material, red.material)->GetProperties();
    // The file sets all 32 bits; the lowest six are kept.
    EXPECT_EQ(paint.attributes, 0x3Fu);
    EXPECT_EQ(paint.emissive.GetFloats()[0], 10);
    EXPECT_EQ(paint.opacity, .75);
    EXPECT_TRUE(Find<ITextureResource>(*graph, PaletteKind::Texture, u"Wood"));
}

TEST(Scenes, LinesComeBackAsTheyWerePacked)
{
    for (const bool is_packed : {true, false}) {
        SCOPED_TRACE(is_packed);
        CLineWriter writer(is_packed);
        std::string file = MakeSceneHeader(is_packed ? 0 : IsNotPacked) + writer.MakeDeclaration();
        // Each begins to count anew.
        file += writer.MakeContinuation(0, 700);
        // Positions and line ends in this block refer back to the first one, so the reader has to
        // keep positions, normals and lines from block to block, though not the coder's counts.
        file += writer.MakeContinuation(700, 1200);
        const auto resource = Find<ILineSetResource>(*Load(file), PaletteKind::Model, u"Wires");
        const SLineSet &lines = resource->GetProperties(), &wanted = writer.lines;
        EXPECT_EQ(lines.line_positions, wanted.line_positions);
        EXPECT_EQ(lines.line_shadings, wanted.line_shadings);
        EXPECT_EQ(lines.line_normals, wanted.line_normals);
        ExpectNear(lines.positions, wanted.positions);
        ExpectNear(lines.normals, wanted.normals);
        EXPECT_EQ(lines.shadings.at(0).texture_dimensions, (std::vector<std::uint32_t>{2, 3}));
        EXPECT_EQ(lines.shadings.at(1).source_id, 78u);
    }
}

/// Each file has beside it what it was made from: a row a line, its ends, then what it has there.
TEST(Scenes, LinesHaveTheColoursAndTexturesThatAnotherProgramWrote)
{
    // Tells how many numbers a row has. Each line has two ends with 3 coordinates, perhaps 3
    // colour parts, and 2 numbers for each layer: 6 + 6 + 4 = 16 for "texture", 6 + 12 = 18 for
    // "textures".
    const struct {
        const char* name;
        bool has_colors;
        std::size_t layers;
    } files[] = {{"colours", true, 0}, {"net", true, 0}, {"texture", true, 1}, {"textures", false, 3}};
    for (const auto& file : files) {
        SCOPED_TRACE(file.name);
        const auto read = [&](const char* kind) {
            std::ifstream stream(TEST_FOLDER "/data/lines/" + std::string(file.name) + kind, std::ios::binary);
            return std::string(std::istreambuf_iterator<char>(stream), {});
        };
        const auto resource = Find<ILineSetResource>(*Load(read(".u3d")), PaletteKind::Model, u"Wires");
        const SLineSet& lines = resource->GetProperties();
        std::vector<float> found, wanted;
        for (std::size_t line = 0; line < lines.line_positions.size(); ++line) {
            const auto add = [&](const auto& list, const SLineSet::Ends& ends, std::size_t parts) {
                for (const std::uint32_t end : ends)
                    found.insert(found.end(), list.at(end).begin(), list.at(end).begin() + std::ptrdiff_t(parts));
            };
            add(lines.positions, lines.line_positions[line], 3);
            if (file.has_colors) add(lines.diffuse_colors, lines.line_diffuse_colors.at(line), 3);
            for (std::size_t layer = 0; layer < file.layers; ++layer)
                add(lines.texture_coordinates, lines.line_texture_coordinates[layer].at(line), 2);
        }
        // Leaves out the first row. The bars then become spaces, because reading a float fails at
        // a character that doesn't fit and would end the loop early; numbers lost that way would
        // show in the sizes.
        std::string rows = read(".txt").substr(read(".txt").find('\n'));
        std::ranges::replace(rows, '|', ' ');
        std::istringstream numbers(rows);
        for (float number; numbers >> number;) wanted.push_back(number);
        ASSERT_EQ(found.size(), wanted.size());
        for (std::size_t index = 0; index < found.size(); ++index)
            ASSERT_NEAR(found[index], wanted[index], 2e-4) << index;
    }
}

TEST(Scenes, ViewsHaveTheNumbersOfTheirProjection)
{
    // A 2 in the attributes makes the number a height, otherwise it is an angle. A 4 announces
    // three numbers, goes before the 2, and leaves both values as they are by default. Whatever
    // isn't given or can't be used becomes 30 or 200, as with the angle 200 and the height 0.
    const struct {
        std::uint32_t attributes;
        std::vector<float> numbers;
        float field_of_view, height;
    } cases[] = {{0, {60}, 60, 200}, {1, {60}, 60, 200}, {0, {200}, 30, 200},     {2, {50}, 30, 50},
                 {3, {50}, 30, 50},  {2, {0}, 30, 200},  {6, {1, 2, 3}, 30, 200}, {4, {1, 2, 3}, 30, 200}};
    for (const auto& test : cases) {
        // Clip distances of 0 and -1 can't be used and become 1 and 1000.
        CSceneData data = CSceneData().Text("").U32(test.attributes).Floats(0, -1);
        for (const float number : test.numbers) data.F32(number);
        // The port follows the numbers of the projection, so 7 and 8 come out right only if
        // exactly as many were read as written.
        data.Floats(7, 8, 0, 0).Numbers({0, 0});
        const auto view = FindNode<IViewNode>(*Load(MakeSceneHeader() + MakeNode(View, "V", {}, data)), u"V");
        const SViewProjection projection = view->GetViewProjection();
        EXPECT_EQ(projection.field_of_view, test.field_of_view) << test.attributes;
        EXPECT_EQ(projection.ortho_height, test.height) << test.attributes;
        EXPECT_EQ(projection.view_port, qv_rect(0, 0, 7, 8)) << test.attributes;
        EXPECT_EQ(projection.near_clip, 1);
        EXPECT_EQ(projection.far_clip, 1000);
    }
}

TEST(Scenes, NodesFollowTheirParents)
{
    // The parent comes later, and is declared twice.
    const std::string file = MakeSceneHeader() + MakeNode(Group, "Child", {"Parent", "Parent"}) +
                             MakeNode(Group, "Parent", {"Child"}) + MakeNode(Group, "Parent", {"Root"}) +
                             MakeNode(Group, "Root", {"Child", "Root", "Other"});
    // The second declaration of Parent replaces the first, so Parent is below Root and not below
    // Child. Child stands below Parent twice. Of Root's three parents only Other is left, because
    // Child is below Root by way of Parent, and Root can't be below itself. Other was the third,
    // hence the 3 in the transform.
    auto graph = Load(file);
    const auto child = FindNode(*graph, u"Child"), root = FindNode(*graph, u"Root");
    auto parent = FindNode(*graph, u"Parent");
    EXPECT_EQ(child->GetParentCount(), 2u);
    EXPECT_EQ(parent->GetChildCount(), 2u);
    EXPECT_EQ(parent->GetParent(0), root);
    ASSERT_EQ(root->GetParentCount(), 1u) << "neither itself nor what is below";
    EXPECT_EQ(root->GetTransform(0)[12], 3);
    EXPECT_FALSE(root->AddParent(*child));

    // The second link moves up to index 0 and keeps its own shift of 2, so index 1 is gone.
    child->RemoveParent(0);
    EXPECT_EQ(parent->GetChildCount(), 1u);
    EXPECT_EQ(child->GetTransform(0)[12], 2);
    EXPECT_EQ(Tools::CodeOf([&] { child->GetParent(1); }), Error::OutOfRange);
    // Nodes hold their children but not their parents. Other was held by the graph alone, so it
    // goes away and disappears from the parents of Root.
    graph.Release();
    EXPECT_EQ(root->GetParentCount(), 0u) << "nobody holds Other any more";
    parent.Release();
    EXPECT_EQ(child->GetParentCount(), 1u) << "Root holds it";
    // Child 0 of Root is Parent. Once it is cut off, nobody holds it, so it goes away and Child
    // loses its last parent.
    root->GetChild(0)->RemoveParent(0);
    EXPECT_EQ(child->GetParentCount(), 0u);
}

TEST(Scenes, SayWhatIsWrongWithAFile)
{
    // Six numbers, then as many zeros as asked for. HasUnits calls for more data behind the
    // encoding, so the profile and the length have to agree. 106 is accepted as an encoding, 4
    // isn't.
    const auto make_header = [](std::uint32_t profile, std::uint32_t encoding, std::uint32_t more) {
        CSceneData data = CSceneData().Numbers({0, profile, 0, 0, 0, encoding});
        while (more--) data.U32(0);
        return MakeBlock(0x443355, data);
    };
    // A code of 0 means that loading ends without an error. That holds for an empty file, for a
    // block that claims more than the file has, and for an empty block, while a node that breaks
    // off after its parent's name gives 0x4003.
    const struct {
        std::string_view what;
        std::string file;
        std::uint32_t code;
    } cases[] = {
        {"nothing at all", "", 0},
        {"another format", std::string("PRC") + std::string(50, '\1'), 0x4007},
        {"a header without units", make_header(0, 106, 0), 0},
        {"units that aren't there", make_header(HasUnits, 106, 0), 0x4007},
        {"more than belongs there", make_header(0, 106, 2), 0x4007},
        {"another encoding", make_header(0, 4, 0), 0x4007},
        {"the end of a block that isn't there", MakeSceneHeader() + CSceneData().Numbers({Group, 0xFFFFFFF0, 0, 0}), 0},
        {"a block without data", MakeSceneHeader() + MakeBlock(Group, ""), 0},
        {"a mesh that nobody declared", MakeSceneHeader() + MakeBlock(MoreOfMesh, CSceneData().Text("M").U32(0)), 0},
        {"lines that nobody declared", MakeSceneHeader() + MakeBlock(MoreLines, CSceneData().Text("M").U32(0)), 0x4003},
        {"a texture that nobody declared", MakeSceneHeader() + MakeBlock(MoreOfTexture, CSceneData().Text("M")),
         0x4003},
        {"a node that breaks off", MakeSceneHeader() + MakeBlock(Group, CSceneData().Text("M").U32(1).Text("P")),
         0x4003},
    };
    for (const auto& test : cases) EXPECT_EQ(Tools::CodeOf([&] { Load(test.file); }), test.code) << test.what;
}

TEST(Scenes, SayWhatIsWrongWithLines)
{
    // Lines, positions, normals, diffuse colours, specular ones, texture coordinates.
    using Counts = std::array<std::uint32_t, 6>;
    const CSceneData plain = CSceneData().Numbers({0, 0, 0}), colored = CSceneData().Numbers({1, 0, 0});
    // One position without packing: index of the earlier one, signs, three distances, then how
    // many normals and lines it has. A line adds its shading, its other end and a normal for each
    // end. Where the shading has colours, a byte behind the normal can say that the last colour is
    // used again.
    const auto position = [](std::uint32_t normals, std::uint32_t lines) {
        return CSceneData().U32(0).U8(0).Numbers({0, 0, 0, normals, lines});
    };
    // Counts left out of declared are zero, so {1, 2} allows one line and two positions but no
    // normals. Each file asks for two positions. For position 1 an end of 1 is refused, because
    // the index must be below the position itself.
    const struct {
        std::string_view what;
        Counts declared;
        std::string shading, numbers;
        std::uint32_t code;
    } cases[] = {
        {"two positions", {1, 2}, plain, position(0, 0).Bytes(position(0, 0)), 0},
        {"with a line", {1, 2}, plain, position(0, 0).Bytes(position(0, 1)).Numbers({0, 0, 0, 0}), 0},
        {"one too many", {1, 1}, plain, position(0, 0).Bytes(position(0, 0)), 0x4005},
        {"a line without another end", {1, 2}, plain, position(0, 1).Numbers({0, 0, 0, 0}), 0x4005},
        {"an end behind its line", {1, 2}, plain, position(0, 0).Bytes(position(0, 1)).Numbers({0, 1, 0, 0}), 0x4005},
        {"no such shading", {1, 2}, plain, position(0, 0).Bytes(position(0, 1)).Numbers({1, 0, 0, 0}), 0x4005},
        {"no normals", {1, 2}, plain, position(1, 0).U8(0).Numbers({0, 0, 0}), 0x4005},
        {"no such normal", {1, 2, 1}, plain, position(0, 0).Bytes(position(0, 1)).Numbers({0, 0, 0, 2}), 0x4005},
        {"a normal yet to come", {1, 2, 1}, plain, position(0, 0).Bytes(position(0, 1)).Numbers({0, 0, 0, 1}), 0},
        {"the same colour as nothing",
         {1, 2, 0, 1},
         colored,
         position(0, 0).Bytes(position(0, 1)).Numbers({0, 0, 0}).U8(1),
         0x4005},
        {"nine layers", {1, 2}, CSceneData().Numbers({0, 9}), "", 0x4007},
    };
    for (const auto& test : cases) {
        CSceneData declaration = CSceneData().Text("L").Numbers({0, 0});
        for (const std::uint32_t count : test.declared) declaration.U32(count);
        declaration.U32(1).Bytes(test.shading).Numbers({0, 0, 0}).Floats(1, 1, 1, 1, 1);
        const std::string file = MakeSceneHeader(IsNotPacked) + MakeBlock(LineSet, declaration) +
                                 MakeBlock(MoreLines, CSceneData().Text("L").Numbers({0, 0, 2}).Bytes(test.numbers));
        EXPECT_EQ(Tools::CodeOf([&] { Load(file); }), test.code) << test.what;
    }
}

namespace {

/// Each lies in the next one.
std::string MakeChains()
{
    // Built from the inside out, because a chain has to state the size of everything in it. Each
    // has 12 bytes of header and 16 of its own data, 28 in all: the innermost states 16, the next
    // 28 + 16 = 44, and so on for 20000 levels.
    std::vector<std::string> levels;
    std::size_t inner_size = 0;
    for (int level = 0; level < 20000; ++level, inner_size += levels.back().size())
        levels.push_back(CSceneData()
                             .Numbers({0xFFFFFF14, std::uint32_t(inner_size) + 16, 0})
                             .Text("")
                             .Numbers({0, 0})
                             .Align()
                             .U32(1));
    std::string chains;
    // The outermost chain was made last and has to come first.
    for (std::size_t level = levels.size(); level-- > 0;) chains += levels[level];
    return chains;
}

constexpr int Crowd = 30000;

/// Nodes named by numbers, each below the one so far away.
std::string MakeLadder(int distance)
{
    std::string ladder;
    // With a distance of 1, node 0 is below 1, and the last one below 30000, which has no block.
    // With -1 it is the other way round: node 0 is near the top, and 29999 is the foot of the
    // stairs.
    for (int node = 0; node < Crowd; ++node)
        ladder += MakeNode(Group, std::to_string(node), {std::to_string(node + distance)});
    return ladder;
}

std::string MakeLargeFamily()
{
    std::vector<std::string> everybody;
    for (int node = 0; node < Crowd; ++node) everybody.push_back(std::to_string(node));
    return MakeNode(Group, "child", everybody);
}

/// Each has something below it when it comes to the foot of the stairs.
std::string MakeVisitors()
{
    std::string visitors;
    // The dog comes first, so the visitor already has a child when it is put below node 29999. It
    // could then close a ring, and a search that climbs from the foot takes 30000 steps for each
    // visitor, 900 million in all.
    for (int node = 0; node < Crowd; ++node) {
        const std::string name = "visitor " + std::to_string(node);
        visitors += MakeNode(Group, name + "'s dog", {name}) + MakeNode(Group, name, {std::to_string(Crowd - 1)});
    }
    return visitors;
}

std::string GoOn(std::uint32_t start, std::uint32_t end, const std::string& numbers)
{
    return MakeBlock(MoreLines, CSceneData().Text("L").Numbers({0, start, end}).Bytes(numbers));
}

/// A coder that has seen nothing but zeros takes 1 bits for thousands more.
std::string MakeZeros()
{
    // Starts as PutPosition does, with the same contexts, but promises 0xFFFFFFF0 normals and
    // writes 2000. The 1 bits are put behind the finished numbers, where a decoder that goes on
    // reading finds zeros at almost no cost in input.
    CNumberEncoder zeros(true);
    zeros.Index(0, 1);
    zeros.U8(20, 0);
    for (const std::uint32_t context : {21, 22, 23}) zeros.U32(context, 0);
    zeros.U32(40, 0xFFFFFFF0);
    for (int normal = 0; normal < 2000; ++normal) {
        zeros.U8(41, 0);
        for (const std::uint32_t context : {42, 43, 44}) zeros.U32(context, 0);
    }
    return GoOn(0, 1, zeros.Finish() + std::string(5000, '\xFF'));
}

/// Each block counts its numbers anew, and has large ones.
std::string MakeLargePositions()
{
    CNumberEncoder large(true);
    large.Index(0, 1);
    large.U8(20, 0);
    for (const std::uint32_t context : {21, 22, 23}) large.U32(context, 65000);
    // No normals and no lines, so the block consists of one position.
    large.U32(40, 0);
    large.U32(1, 0);
    const std::string position = GoOn(0, 1, large.Finish());
    std::string positions;
    for (int block = 0; block < Crowd; ++block) positions += position;
    return positions;
}

} // namespace

TEST(Scenes, DamageEndsQuickly)
{
    constexpr std::uint32_t most = 0xFFFFFFFF;
    // Declares the highest counts that fit, so the cases built on it aren't stopped by a small
    // count in the declaration.
    const std::string lines = MakeBlock(
        LineSet, CSceneData().Text("L").Numbers({0, 0, most, most, most, 0, 0, 0, 0, 0, 0, 0}).Floats(1, 1, 1, 1, 1));
    // A huge count by itself must not lead to a huge loop or allocation: the two cases that
    // promise 0xFFFFFFFF entries break off at once and give 0x4003. Too much depth or work gives
    // 0x4005, while a plain ladder of 30000 nodes still loads.
    const struct {
        std::string_view what;
        std::string blocks;
        std::uint32_t code;
    } cases[] = {
        {"chains in chains", MakeChains(), 0x4005},
        {"a ladder", MakeLadder(1), 0},
        {"a large family", MakeLargeFamily(), 0x4005},
        {"a crowd below long stairs", MakeLadder(-1) + MakeVisitors(), 0x4005},
        {"zeros without end", lines + MakeZeros(), 0x4005},
        {"the last position", lines + GoOn(most - 1, most, std::string(50, '\0')), 0x4005},
        {"many blocks with large numbers", lines + MakeLargePositions(), 0},
        {"shadings without end",
         MakeBlock(LineSet, CSceneData().Text("L").Numbers({0, 0, 1, 1, 1, 1, 1, 1, 0xFFFFFFFF, 0})), 0x4003},
        {"parents without end", MakeBlock(Group, CSceneData().Text("G").U32(0xFFFFFFFF)), 0x4003},
    };
    for (const auto& test : cases) {
        // Counts processor time, not time spent waiting, so other programs disturb it less. The
        // blocks were built before this, and the division below gives whole seconds.
        const std::clock_t start = std::clock();
        EXPECT_EQ(Tools::CodeOf([&] { Load(MakeSceneHeader() + test.blocks); }), test.code) << test.what;
        // Far from what it takes, even with sanitizers on a busy machine; far from what a missing bound would take.
        EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 30) << test.what;
    }
}

TEST(Scenes, OutliveDamagedBits)
{
    const std::string scene = MakeRichScene();
    std::mt19937 random(3);
    // Each turn starts from the intact scene, so damage doesn't add up over the turns. The fixed
    // seed makes a failing turn come back in the next run.
    for (int turn = 0; turn < 3000; ++turn) {
        std::string damaged = scene;
        // The remainder is taken before the shift, so exactly one of a byte's eight bits is
        // flipped. Two flips may hit the same bit and undo each other.
        for (int flip = 0; flip < 3; ++flip) damaged[random() % scene.size()] ^= char(1 << random() % 8);
        // The code isn't looked at, since damage may or may not be noticed. Loading only has to
        // come to an end, with a scene or with an error.
        Tools::CodeOf([&] { Load(damaged); });
    }
}
