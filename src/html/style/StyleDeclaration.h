// One declaration of a style sheet, as it changes the style of an element.
#pragma once

#include "html/style/ComputedStyle.h"
#include "html/style/StyleValues.h"

namespace QV::XHTML {

/// Lives for one `IStyle::SetProperty`. Properties that aren't known, and values that a property doesn't take, change
/// nothing.
///
/// A property is a row in the table of `StyleDeclaration.cpp`, or of the file that its family has.
class CStyleDeclaration {
public:
    CStyleDeclaration(std::string_view name, std::string_view value, CXHTMLStyle& target);
    void Apply();

    // For the functions that know single properties. `field` is a member of `TextFields` or `BoxFields`.

    template<class Value>
    void Set(Value TextFields::*field, const Value& value)
    {
        if (!(style.GetTextFields().*field == value)) style.ChangeTextFields().*field = value;
    }
    template<class Value>
    void Set(Value BoxFields::*field, const Value& value)
    {
        style.ChangeBoxFields().*field = value;
    }
    /// When the value is "inherit": gives the fields what the parent has, and answers true.
    template<class... Fields>
    bool Inherit(Fields... fields)
    {
        if (!reader.IsInherit()) return false;
        if (const CXHTMLStyle* parent = style.GetParentStyle()) (Set(fields, GetField(*parent, fields)), ...);
        return true;
    }
    bool Keeps(std::uint32_t option) const { return style.GetTextFields().options & option; }

    /// In small letters.
    const std::string name;
    CSS::CValueReader reader;
    CXHTMLStyle& style;

private:
    template<class Value>
    static const Value& GetField(const CXHTMLStyle& style, Value TextFields::*field)
    {
        return style.GetTextFields().*field;
    }
    template<class Value>
    static const Value& GetField(const CXHTMLStyle& style, Value BoxFields::*field)
    {
        return style.GetBoxFields().*field;
    }
};

// Families of properties.

/// Names that begin with "border" and mean lines.
void ApplyBorder(CStyleDeclaration& declaration);
/// Names that begin with "background".
void ApplyBackground(CStyleDeclaration& declaration);
/// "font", and names that begin with "font-".
void ApplyFont(CStyleDeclaration& declaration);
void ApplyLineHeight(CStyleDeclaration& declaration);

} // namespace QV::XHTML
