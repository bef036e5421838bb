#include "fonts/matching/SystemFaces.h"

#include "fonts/matching/FaceStretches.h"
#include "fonts/matching/FontSubstitution.h"
#include "platform/App.h"

namespace QV::OS {

namespace {

class CSystemFaceSource final : public CRefCounter<Text::FaceSource> {
public:
    Text::FacePtr GetFace(const SFontChoice& wanted) override
    {
        SFontChoice choice = wanted;
        return FindSystemFont(choice);
    }
    std::vector<Text::FaceStretch> GetFaces(std::u16string_view text, std::span<const Text::Boundary> boundaries,
                                            std::uint32_t first, std::uint32_t end, const SFontChoice& wanted) override
    {
        std::vector<Text::FaceStretch> faces;
        for (const SFaceStretch& stretch : FindFaces(text, boundaries, first, end, wanted))
            faces.push_back({stretch.end, stretch.face ? stretch.face->GetTextFace() : nullptr});
        return faces;
    }
};

bool CopyFontFile(const SFontStream& file, IStream& target, std::uint32_t& index)
{
    if (!file) return false;
    CopyStreamData(*file.stream, target);
    index = file.index;
    return true;
}

} // namespace

Text::FontData GetFontData(const StreamPtr& font)
{
    if (!font || font->GetSize() == 0) return {};
    std::uint32_t length = 0;
    const std::uint8_t* direct = font->GetDirectBuffer(length, 0);
    if (direct && length == font->GetSize()) return {{direct, length}, std::make_shared<StreamPtr>(font)};
    const auto copy = std::make_shared<std::vector<std::uint8_t>>(std::size_t(font->GetSize()));
    font->Rewind();
    copy->resize(font->Read(copy->data(), std::uint32_t(copy->size())));
    return {*copy, copy};
}

Text::FacePtr CreateFontFaceFromStream(const StreamPtr& font, std::uint32_t index)
{
    return Text::Face::Create(GetFontData(font), index);
}

Text::FacePtr FindSystemFont(SFontChoice& choice)
{
    const SharedFacePtr face = CApp::FindFace(choice);
    return face ? face->GetTextFace() : nullptr;
}

ISmartPtr<Text::FaceSource> GetSystemFaces()
{
    return MakeRef<CSystemFaceSource>();
}

bool ReadSystemFontFile(const SFontChoice& choice, IStream& target, std::uint32_t& index)
{
    return CopyFontFile(CApp::Instance().GetSystemFontStream(choice), target, index);
}

bool ReadFontFileByPanose(std::span<const std::uint8_t, 10> panose, IStream& target, std::uint32_t& index)
{
    return CopyFontFile(CApp::Instance().GetSystemFontStreamEx(panose), target, index);
}

std::uint32_t CountSupportedChars(std::u16string_view text, const SFontChoice& choice)
{
    const CLockScope lock(GetGlobalLock());
    const SharedFacePtr face = CFontSubstitution::OpenSystemFont(choice);
    return face ? std::uint32_t(MeasureCoverage(face.Get(), text).count) : 0;
}

bool HasRightToLeft(std::u16string_view text, bool right_to_left, std::vector<std::uint8_t>* levels)
{
    std::vector<std::uint8_t> found = Text::GetBidiLevels(text, right_to_left);
    const bool has_odd = std::any_of(found.begin(), found.end(), [](std::uint8_t level) { return level & 1; });
    if (levels) *levels = std::move(found);
    return has_odd;
}

} // namespace QV::OS
