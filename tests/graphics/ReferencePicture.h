// Pictures that somebody has looked at once, and with which drawings are compared from then on.
#pragma once

#include "graphics/contexts/BitmapContext.h"
#include "platform/App.h"

#include "TestTools.h"

#include <gtest/gtest.h>

namespace Tools {

/// The share of pixels that look different.
inline double CompareLooks(QV::Graphics::IBitmapDataEx& left, QV::Graphics::IBitmapDataEx& right)
{
    const std::uint32_t width = left.GetWidth(), height = left.GetHeight();
    if (right.GetWidth() != width || right.GetHeight() != height) return 1;
    std::vector<std::uint8_t> before(width * height * 4), after(before.size());
    left.ReadBGRA(0, 0, width, height, before);
    right.ReadBGRA(0, 0, width, height, after);
    std::uint32_t different = 0;
    for (std::size_t pixel = 0; pixel < before.size(); pixel += 4) {
        int distance = 0;
        for (std::size_t channel = 0; channel < 3; ++channel)
            distance = std::max(distance, std::abs(before[pixel + channel] - after[pixel + channel]));
        different += distance > 40;
    }
    return double(different) / (width * height);
}

/// `folder` has the reference. A drawing that looks different is left for whoever wants to see it.
inline void ExpectLook(const QV::Graphics::CBitmapContext& context, const std::string& folder, const std::string& name)
{
    std::ifstream file(folder + "/" + name, std::ios::binary);
    const std::string data{std::istreambuf_iterator<char>(file), {}};
    const auto drawn = context.CreateBitmapData(true);
    const double difference =
        data.empty() ? 1 : CompareLooks(*QV::CApp::Instance().GetFactory().CreateWICObject(MakeStream(data)), *drawn);
    if (difference < 0.0005) return;
    const std::string left = (std::filesystem::temp_directory_path() / name).string();
    const QV::StreamPtr stream = MakeStream({});
    drawn->SaveToStream(stream, QV::Graphics::ImageContainer::PNG, 100);
    std::ofstream(left, std::ios::binary) << ReadAll(*stream);
    ADD_FAILURE() << difference << " of the pixels differ; see " << left;
}

} // namespace Tools
