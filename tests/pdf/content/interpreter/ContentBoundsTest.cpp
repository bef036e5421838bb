/*
 * Checks the rectangle that FindContentBounds reports for short pieces of page content. GetBounds
 * builds the resources the content may name, a form Fm and a layer L, runs the search in a box of
 * 300 by 300 and turns the result into text. One test goes through a table of contents and flags,
 * the other looks at the running time with deeply nested forms.
 */
#include "pdf/content/interpreter/ContentBounds.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/ValueConversions.h"

#include "TestTools.h"

#include <ctime>

using namespace QV;
using namespace QV::PDF;
using namespace QV::PDF::Content;

namespace {

std::string GetBounds(std::string_view data, std::uint32_t flags)
{
    CDom dom;
    CObjectStorage& storage = dom.GetObjectStorage();
    IStreamObject* form = storage.MakeStream(Tools::MakeStream("10 10 500 10 re f /Fm Do"));
    IArray* box = storage.MakeArray();
    for (const double value : {0, 0, 50, 50}) box->Add(storage.MakeNumber(value));
    form->Set("BBox", box);
    IDictionary* forms = storage.MakeDictionary();
    forms->Set("Fm", storage.MakeReference(form));
    IDictionary* layers = storage.MakeDictionary();
    layers->Set("L", storage.MakeDictionary());
    IDictionary* resources = storage.MakeDictionary();
    resources->Set("XObject", forms);
    resources->Set("Properties", layers);
    // The form draws Fm, which is itself, through these shared resources. A search that enters
    // forms must notice the circle to come to an end.
    form->Set("Resources", storage.MakeReference(resources));
    const auto content = MakeRef<CContentStream>(Tools::MakeStream(data), resources);
    const std::optional<qv_rect> bounds = FindContentBounds(content, *resources, resources, {0, 0, 300, 300}, flags);
    if (!bounds) return "nothing";
    std::string text;
    // Rounded to whole numbers, each followed by a space, which is why the expected texts end in
    // one.
    for (const double value : {bounds->x, bounds->y, bounds->width, bounds->height})
        text += std::to_string(std::lround(value)) + ' ';
    return text;
}

} // namespace

TEST(ContentBounds, Found)
{
    using namespace BoundsFlag;
    // The corner case: both legs rise 4 for every 3 across, so half the pen's width of 5 moves the
    // ends by 4 and 3, to 16 and 17. The tip reaches 5 / 0.6 = 8.3 above 60, and 68.3 - 17 gives
    // 51. The curve peaks at 20 + 0.75 * 40 = 50, not at its handles' 60. The entered form spans
    // 10 to 510, is cut at 50 by its BBox and then moved by 20, which leaves 30 to 70.
    const struct {
        const char* content;
        std::uint32_t flags;
        const char* expected;
    } cases[] = {
        {"q 1 w Q Q 5 5 m 6 6 l n", 0, "nothing"},
        {"2 0 0 2 0 0 cm 0 0 100 100 re f", 0, "0 0 200 200 "},
        {"0 0 900 100 re f", 0, "0 0 300 100 "},
        {"0 0 900 100 re f", EnterForms, "0 0 900 100 "},
        // Pens reach beyond lines as their ends and corners say.
        {"10 w 20 20 m 100 20 l S", 0, "20 15 80 10 "},
        {"10 w 2 J 20 20 m 100 20 l S", 0, "15 15 90 10 "},
        {"10 w 20 20 m 50 60 l 80 20 l S", 0, "16 17 68 51 "},
        {"0 w 20 20 m 100 20 l S", 0, "20 20 80 0 "},
        // Curves don't reach their handles.
        {"20 20 m 20 60 100 60 100 20 c f", 0, "20 20 80 30 "},
        {"0 -900 5 5 re f 20 20 5 5 re f", 0, "20 20 5 5 "},
        {"q 10 10 50 50 re W n 0 0 200 200 re f Q", 0, "10 10 50 50 "},
        {"10 10 50 50 re W n 0 0 200 200 re f", IgnoreClips, "0 0 200 200 "},
        {"40 0 0 30 5 5 cm BI/W 1/H 1/CS/G/BPC 8 ID x EI", 0, "5 5 40 30 "},
        {"1 0 0 1 20 0 cm /Fm Do", 0, "20 0 50 50 "},
        {"1 0 0 1 20 0 cm /Fm Do", EnterForms, "30 10 40 10 "},
        {"/OC/L BDC /X BMC EMC 0 0 9 9 re f EMC 1 1 5 5 re f", SkipLayers, "1 1 5 5 "},
        {"/OC/L BDC /X BMC EMC 0 0 9 9 re f EMC 1 1 5 5 re f", 0, "0 0 9 9 "},
    };
    for (const auto& [content, flags, expected] : cases) EXPECT_EQ(GetBounds(content, flags), expected) << content;
}

TEST(ContentBounds, FormsThatMultiplyEndSoon)
{
    CDom dom;
    CObjectStorage& storage = dom.GetObjectStorage();
    // Each draws the next one twice: a thousand million in all.
    IDictionary* resources = nullptr;
    for (int level = 0; level < 30; ++level) {
        IStreamObject* form = storage.MakeStream(Tools::MakeStream(level ? "/F Do /F Do" : "0 0 5 5 re f"));
        form->Set("BBox", RectToArray(storage, {0, 0, 9, 9}));
        // These are still the resources of the level before, so the same name F leads one level
        // deeper each time.
        if (resources) form->Set("Resources", resources);
        IDictionary* forms = storage.MakeDictionary();
        forms->Set("F", storage.MakeReference(form));
        resources = storage.MakeDictionary();
        resources->Set("XObject", forms);
    }
    const auto content = MakeRef<CContentStream>(Tools::MakeStream("/F Do"), resources);
    const std::clock_t start = std::clock();
    // The result is not looked at, since only the time matters here.
    FindContentBounds(content, *resources, resources, {0, 0, 9, 9}, BoundsFlag::EnterForms);
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 5);
}
