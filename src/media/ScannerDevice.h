/*
 * Declares one scanning device that works on a copy of its settings. The copy is loaded by
 * `ReadSettings` at first need, changed by the setters and sent to the device by `Acquire`, which
 * opens it for the whole scan.
 */
#pragma once

#include "media/Scanners.h"
#include "platform/Kinds.h"
#include "system/ScanningModule.h"

namespace QV::Media {

class CScannerDevice final : public CRefCounter<IAcquisitionDevice> {
public:
    CScannerDevice(std::shared_ptr<OS::IScanners> scanners, const OS::SScannerInfo& info);

    std::uint32_t GetKind() const override { return KindDefault; }
    const std::u16string& GetName() const override { return name_; }
    const std::u16string& GetId() const override { return id_; }
    std::uint32_t GetResolution() override;
    void SetResolution(std::uint32_t dots_per_inch) override;
    Graphics::PixelFormat GetColorMode() override;
    void SetColorMode(Graphics::PixelFormat mode) override;
    bool GetCropBox(qv_rect& area) override;
    void SetCropBox(const qv_rect& area) override;
    ScannerKind GetDeviceKind() const override;
    bool GetShowDialog() const override { return shows_dialog_; }
    void SetShowDialog(bool show, std::uintptr_t window) override;
    void Acquire(std::vector<ISmartPtr<Graphics::IBitmapDataEx>>& pictures) override;

private:
    // Raises `AccessDenied` rather than returning null. The caller owns the scanner, and the
    // device stays open as long as it lives.
    std::unique_ptr<OS::IScanner> Open() const;
    void ReadSettings();
    void ReadSettings(OS::IScanner& scanner);
    /// Whether it goes on with the next sheet by itself.
    bool HasFeeder() const;

    // Shared with the list that made this device, so it can still be opened after the list is
    // gone.
    std::shared_ptr<OS::IScanners> scanners_;
    OS::SScannerInfo info_;
    std::u16string name_, id_;
    // Until this is set, `settings_` and `choices_` hold nothing from the device.
    bool has_settings_ = false;
    OS::SScanSettings settings_;
    OS::SScanChoices choices_;
    bool shows_dialog_ = false;
    std::uintptr_t window_ = 0;
};

} // namespace QV::Media
