#include "fonts/matching/SharedFace.h"

#include "base/Unicode.h"
#include "fonts/matching/SystemFaces.h"
#include "fonts/programs/TrueTypeFont.h"
#include "system/text/Analysis.h"

namespace QV {

static ISmartPtr<IFontFile> OpenProgram(const SFontStream& file, bool lookup_by_code)
{
    TrueTypeOptions options;
    options.lookup_by_code = lookup_by_code;
    options.face.index = file.index;
    if (auto font = MakeRef<CTrueTypeFont>(file.stream, options); font->IsValid()) return font;
    return CFontFile::Create(file.stream);
}

const ISmartPtr<IFontFile>& CSharedFace::GetProgram(bool lookup_by_code)
{
    SLazy<IFontFile>& program = programs_[lookup_by_code];
    if (!std::exchange(program.is_known, true)) program.object = OpenProgram(OpenFile(), lookup_by_code);
    return program.object;
}

const Text::FacePtr& CSharedFace::GetTextFace()
{
    if (!std::exchange(text_face_.is_known, true))
        text_face_.object = OS::CreateFontFaceFromStream(CreateStreamView(*file_), index_);
    return text_face_.object;
}

bool CSharedFace::HasCharacter(char32_t character)
{
    const std::size_t page = character / 256;
    if (page >= characters_.size()) characters_.resize(page + 1);
    if (!characters_[page]) characters_[page] = std::make_unique<CharacterPage>();
    std::optional<bool>& known = (*characters_[page])[character % 256];
    if (!known) known = FindCharacter(character);
    return *known;
}

bool CSharedFace::FindCharacter(char32_t character)
{
    const auto& program = GetProgram();
    if (program && program->HasCMap()) return program->GetGlyphIndex(character) != 0;
    // Type 1 programs know their glyphs by name.
    return GetTextFace() && GetTextFace()->HasCharacter(character);
}

SCoverage MeasureCoverage(CSharedFace* font, std::u16string_view text)
{
    SCoverage coverage;
    for (std::size_t index = 0; index < text.size();) {
        const std::size_t start = index;
        const char32_t character = NextCodePoint(text, index);
        if (Text::NeedsNoGlyph(character) || (font && font->HasCharacter(character)))
            coverage.count += index - start;
        else if (coverage.missing == 0)
            coverage.missing = character;
        if (coverage.missing == 0) coverage.beginning = index;
    }
    return coverage;
}

} // namespace QV
