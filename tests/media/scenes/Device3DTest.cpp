/*
 * Draws through a 3D device into real X windows and reads the pixels back from the server. Where a
 * window is shown, a test gives the device that window and a size, then clears, presents and waits
 * for the wanted colour. OpenGL is also called directly, through a library handle in the fixture,
 * to disturb the device's state or to look at it. Without a screen the fixture's tests are
 * skipped.
 */
#include "media/scenes/Device3D.h"

#include "Screen.h"
#include "TestTools.h"
#include "Variable.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

using namespace QV;
using Media3D::SMeshSubset;

namespace {

class Device3D : public testing::Test {
protected:
    void SetUp() override
    {
        screen_ = Tools::CScreen::Get();
        if (!screen_) GTEST_SKIP() << "no server for screens";
        device_ = Media3D::CreateDevice();
        ASSERT_TRUE(device_ && library_);
    }

    /// As hosts call OpenGL in between.
    template<class Function>
    Function* Find(const char* name) const
    {
        return reinterpret_cast<Function*>(dlsym(library_.get(), name));
    }

    // Declared before device_, so it is closed only after the device is gone. If dlopen gives
    // null, unique_ptr doesn't call dlclose, and the assertion in SetUp reports it.
    const std::unique_ptr<void, int (*)(void*)> library_{dlopen("libOpenGL.so.0", RTLD_NOW), &dlclose};
    Tools::CScreen* screen_ = nullptr;
    ISmartPtr<Media3D::IDevice> device_;
};

} // namespace

TEST_F(Device3D, AWindowShowsTheColourAtEachSize)
{
    const xcb_window_t window = screen_->CreateHost(120, 80);
    EXPECT_EQ(Tools::CodeOf([&] { device_->Present(); }), Error::InvalidUse);
    device_->CreateSurface(window);
    // Compares the whole picture, its size included, so pixels taken at an old size don't pass:
    // 120 by 80 needs exactly 9600 equal values.
    const auto shows = [&](std::uint32_t width, std::uint32_t height, std::uint32_t color) {
        return screen_->WaitFor([&] {
            return screen_->GetPixels(window) == std::vector<std::uint32_t>(std::size_t(width) * height, color);
        });
    };
    device_->Resize({0, 80, 120, 80});
    // Green is 0.2 * 255 = 51, which is 0x33, so the window must show 0xFF3300.
    device_->Clear(CColorValue(ColorKind::RGB, {1, 0.2f, 0}));
    device_->Present();
    EXPECT_TRUE(shows(120, 80, 0xFF3300));

    const std::uint32_t size[] = {300, 200};
    xcb_configure_window(screen_->GetServer(), window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, size);
    screen_->HandleEvents();
    device_->Resize({0, 200, 300, 200});
    constexpr std::uint32_t framebuffer = 0x8D40;
    // Binds framebuffer 0, as a host may do between two calls. It runs before Clear and again
    // before Present, so neither can count on what was bound earlier.
    const auto draw_elsewhere = [&] { Find<void(std::uint32_t, std::uint32_t)>("glBindFramebuffer")(framebuffer, 0); };
    draw_elsewhere();
    device_->Clear({});
    draw_elsewhere();
    device_->Present();
    EXPECT_TRUE(shows(300, 200, 0));

    device_->ReleaseSurface();
    EXPECT_EQ(Tools::CodeOf([&] { device_->Clear({}); }), Error::InvalidUse);
}

// Toolkits give them to programs that draw their own frames.
TEST_F(Device3D, WindowsWithAlphaShowTheColourToo)
{
    xcb_connection_t* server = screen_->GetServer();
    const xcb_screen_t& root = *xcb_setup_roots_iterator(xcb_get_setup(server)).data;
    xcb_depth_iterator_t depth = xcb_screen_allowed_depths_iterator(&root);
    while (depth.rem && depth.data->depth != 32) xcb_depth_next(&depth);
    if (!depth.rem || !depth.data->visuals_len) GTEST_SKIP() << "no such windows here";
    const xcb_visualid_t visual = xcb_depth_visuals(depth.data)->visual_id;
    const xcb_colormap_t colors = xcb_generate_id(server);
    xcb_create_colormap(server, XCB_COLORMAP_ALLOC_NONE, colors, root.root, visual);
    const xcb_window_t window = xcb_generate_id(server);
    // The values go in the order of the mask's bits. A window whose depth differs from its
    // parent's needs its own border pixel and a colormap for its visual, or the server answers
    // with a match error.
    const std::uint32_t values[] = {0, colors};
    xcb_create_window(server, 32, window, root.root, 0, 0, 40, 30, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, visual,
                      XCB_CW_BORDER_PIXEL | XCB_CW_COLORMAP, values);
    xcb_map_window(server, window);
    screen_->HandleEvents();
    device_->CreateSurface(window);
    device_->Resize({0, 30, 40, 30});
    device_->Clear(CColorValue(ColorKind::RGB, {1, 0.2f, 0}));
    device_->Present();
    EXPECT_TRUE(
        screen_->WaitFor([&] { return screen_->GetPixels(window) == std::vector<std::uint32_t>(40 * 30, 0xFF3300); }));
    device_->ReleaseSurface();
}

TEST_F(Device3D, BindsTheLastBuffersOfAMesh)
{
    std::uint32_t buffers[3];
    Find<void(int, std::uint32_t*)>("glGenBuffers")(3, buffers);
    // The third has no buffer in first place, so its stride of 36 must not count: the second is
    // the last one bound, with 24.
    const SMeshSubset subsets[] = {{buffers[0], 12, buffers[1]}, {buffers[2], 24, 0}, {0, 36, 0}};
    constexpr std::uint32_t lines = 1, stride_of_binding = 0x82D8;
    EXPECT_EQ(device_->BindMesh(Media3D::MeshKind::Lines, subsets), lines);
    int stride = 0;
    Find<void(std::uint32_t, std::uint32_t, int*)>("glGetIntegeri_v")(stride_of_binding, 0, &stride);
    EXPECT_EQ(stride, 24);
    EXPECT_EQ(device_->BindMesh(Media3D::MeshKind(7), subsets), std::nullopt);
}

TEST(NoDevice3D, IsThereWithoutAScreen)
{
    const Tools::CVariable no_screen("DISPLAY", nullptr);
    EXPECT_FALSE(Media3D::CreateDevice());
}
