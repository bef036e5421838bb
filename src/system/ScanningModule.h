// What the module for scanning offers: the scanners of this machine and of its network.
#pragma once

#include "base/Geometry.h"
#include "base/PixelFormat.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace QV::OS {

/// All texts are UTF-8.
struct SScannerInfo {
    /// Opens it.
    std::string id;
    /// Its maker and model.
    std::string name;
    /// In the words of its driver, such as "flatbed scanner".
    std::string type;
};

enum class ScanMode { BlackAndWhite, Halftone, Grey, Color };

struct SScanSettings {
    /// What the sheet lies on or is fed from; empty where there is no choice.
    std::string source;
    ScanMode mode = ScanMode::Color;
    /// Dots per inch; 0 for a scanner that doesn't tell.
    double resolution = 0;
    /// In points, from the upper left corner.
    qv_rect area;
};

/// What the scanner can do with its present settings.
struct SScanChoices {
    std::vector<std::string> sources;
    std::vector<ScanMode> modes;
    double lowest_resolution = 0, highest_resolution = 0;
    /// Empty for a scanner that takes all in between.
    std::vector<double> resolutions;
    qv_rect largest_area;
};

/// One pass over a sheet.
struct SScanFrame {
    std::uint32_t width = 0;
    /// PixelGrey1, PixelGrey8 or PixelRGB24.
    Graphics::PixelFormat format = 0;
    /// Some scanners send red, green and blue apart, each as a grey picture: 0 to 2. -1 for a picture that is whole.
    std::int32_t color = -1;
    /// Whether the sheet is complete after it.
    bool is_last = true;
};

enum class ScanResult { Good, EndOfFrame, NoSheets, Cancelled, Failed };

/// A scanner that is open for us alone. What goes on ends with it. Nothing here throws but for want of memory.
class IScanner {
public:
    virtual ~IScanner() = default;
    virtual SScanSettings GetSettings() = 0;
    virtual SScanChoices GetChoices() = 0;
    /// As near as the scanner can; `GetSettings` tells what came of it.
    virtual void Apply(const SScanSettings& settings) = 0;
    /// `Good`, or why there is no frame.
    virtual ScanResult StartFrame(SScanFrame& frame) = 0;
    /// Writes one row. How many there are is often known at the end only.
    virtual ScanResult ReadRow(std::uint8_t* row) = 0;
    /// What was wrong the last time, for the log.
    virtual std::string GetMessage() = 0;
};

/// Must outlive its scanners.
class IScanners {
public:
    virtual ~IScanners() = default;
    /// Takes seconds where a network is asked.
    virtual std::vector<SScannerInfo> List() = 0;
    /// Null when it is gone or busy.
    virtual std::unique_ptr<IScanner> Open(const std::string& id) = 0;
};

struct SScanningModule {
    static constexpr const char* Name = "scanning";
    static constexpr std::uint32_t Version = 1;

    std::uint32_t version;
    /// Drivers may run threads until the last user has let go of this. Null when they can't be started.
    std::shared_ptr<IScanners> (*start)();
};

} // namespace QV::OS
