// Copying, cutting and pasting in a viewer's window.
#pragma once

#include "system/WindowModule.h"
#include "viewer/window/ViewerWindow.h"

#include <functional>

namespace QV::Viewer {

class IRichTextEditor;

class CWindowClipboard final : public ISystemClipboard, private OS::IClipboardReader {
public:
    explicit CWindowClipboard(IViewerCanvas& canvas) : canvas_(canvas) {}
    ~CWindowClipboard();
    CWindowClipboard(const CWindowClipboard&) = delete;
    CWindowClipboard& operator=(const CWindowClipboard&) = delete;

    bool IsEnabled() const override { return is_enabled_; }
    void SetEnabled(bool on) override { is_enabled_ = on; }
    bool CanPaste() const override;
    bool CanCopy() const override;
    bool CanCut() const override;
    void Paste() override;
    void Copy() override;
    bool Cut() override;

    /// The one that has the input, or null. What was to be pasted into another one is forgotten.
    void SetEditor(IRichTextEditor* editor);
    /// Whether the key is one of the clipboard's. `announce_text` is called before one that pastes.
    bool OnKey(std::uint32_t key, std::uint32_t flags, const std::function<void()>& announce_text);

private:
    void OnClipboardText(std::u16string_view text) override;
    bool HasSelection() const;

    IViewerCanvas& canvas_;
    IRichTextEditor* editor_ = nullptr;
    bool is_enabled_ = false;
    bool is_pasting_ = false;
};

} // namespace QV::Viewer
