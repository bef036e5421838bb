// Fonts of a package.
#pragma once

#include "codecs/packages/OpcPackage.h"
#include "platform/text/FontFile.h"
#include "xps/ResourcesEx.h"

namespace QV::XPS {

class CXPSFont final : public CRefCounter<IFontEx> {
public:
    CXPSFont(const ISmartPtr<OPC::Part>& part, std::string key, std::uint32_t face)
        : part_(part),
          key_(std::move(key)),
          face_(face)
    {}

    std::uint32_t GetKind() const override { return KindXPSFont; }
    std::u16string GetFontName() override { return GetProgram()->GetName(); }
    std::uint16_t GetWeight() override { return GetProgram()->GetWeight(); }
    std::uint16_t GetStretch() override { return GetProgram()->GetWidthClass(); }
    bool IsItalic() override { return GetProgram()->IsItalic(); }
    StreamPtr GetFontStream() override;
    const std::string& GetKey() const override { return key_; }

    /// Never null: code 0x4005 for what is no font.
    const ISmartPtr<IFontFile>& GetProgram();
    std::uint32_t GetFace() const { return face_; }

private:
    ISmartPtr<OPC::Part> part_;
    std::string key_;
    std::uint32_t face_;
    StreamPtr stream_;
    ISmartPtr<IFontFile> program_;
};

} // namespace QV::XPS
