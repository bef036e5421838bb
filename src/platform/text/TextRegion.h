// A run of text with the place of each character.
#pragma once

#include "base/Geometry.h"
#include "base/RefObject.h"

#include <string>
#include <string_view>
#include <vector>

namespace QV {

/// One quadrilateral for each UTF-16 unit, in a space that the maker chooses. Positions out of range throw 0x4003.
/// Operations are virtual for hosts, to whom the library exports no names.
class CTextRegion : public CRefCounter<IRefObject> {
public:
    static constexpr std::uint32_t NoWord = 0xFFFFFFFF;

    /// Code 0x4007 when there is not one quadrilateral for each unit.
    CTextRegion(std::u16string text, qv_quad_list quads);

    std::uint32_t GetLength() const { return std::uint32_t(text_.size()); }
    virtual char16_t GetChar(std::uint32_t index) const;
    virtual const qv_quad& GetCharQuad(std::uint32_t index) const;
    const std::u16string& GetText() const { return text_; }
    const qv_quad_list& GetQuads() const { return quads_; }
    /// Of at least one unit.
    virtual std::u16string GetText(std::uint32_t start, std::uint32_t end) const;
    virtual qv_quad_list GetQuads(std::uint32_t start, std::uint32_t end) const;

    /// Moves the position to the start of the word there and answers its end; `NoWord` behind the text. On a separator
    /// it is the next word.
    virtual std::uint32_t FindWord(std::uint32_t& position) const;
    /// Puts another text in place of `count` units. `quads` holds its quadrilaterals and then, if the replacement moved
    /// them, those of the units that follow. Code 0x4007 for fewer, and nothing has changed.
    virtual void Replace(std::uint32_t position, std::uint32_t count, std::u16string_view text,
                         const qv_quad_list& quads);

private:
    std::u16string text_;
    qv_quad_list quads_;
};

} // namespace QV
