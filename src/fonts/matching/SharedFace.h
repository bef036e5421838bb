// A font of this machine or of the host, opened once for all.
#pragma once

#include "platform/text/FontFile.h"
#include "system/text/Face.h"

#include <array>
#include <memory>
#include <optional>
#include <vector>

namespace QV {

/// Who measures, shapes, draws or embeds asks the same object, so all speak of the same glyphs. One for each thread,
/// since counted objects belong to one; the bytes are the same for all. `CApp::FindFace` gives it.
class CSharedFace final : public CRefCounter<IRefObject> {
public:
    /// `file` is read-only; it may be a collection, in which `index` counts.
    CSharedFace(const StreamPtr& file, std::uint32_t index) : file_(file), index_(index) {}

    SFontStream OpenFile() const { return {CreateStreamView(*file_), index_}; }
    /// Parsed at the first call; null for what is no font. `lookup_by_code` is for the symbolic fonts of PDF files, and
    /// gives another object.
    const ISmartPtr<IFontFile>& GetProgram(bool lookup_by_code = false);
    /// Null for what is no font.
    const Text::FacePtr& GetTextFace();
    /// Quick for those that were asked for before.
    bool HasCharacter(char32_t character);

private:
    bool FindCharacter(char32_t character);

    template<class Object>
    struct SLazy {
        bool is_known = false;
        ISmartPtr<Object> object;
    };

    StreamPtr file_;
    std::uint32_t index_;
    SLazy<IFontFile> programs_[2];
    SLazy<Text::Face> text_face_;
    /// What was asked for each character: whether this is known, and the answer. By the page of 256 that it is on.
    using CharacterPage = std::array<std::optional<bool>, 256>;
    std::vector<std::unique_ptr<CharacterPage>> characters_;
};

using SharedFacePtr = ISmartPtr<CSharedFace>;

/// How many units of a text a font can show, how many of them before the first character that it can't, and that one.
struct SCoverage {
    std::size_t count = 0;
    std::size_t beginning = 0;
    char32_t missing = 0;
};
/// Without a font: what needs none, such as tabs.
SCoverage MeasureCoverage(CSharedFace* font, std::u16string_view text);

} // namespace QV
