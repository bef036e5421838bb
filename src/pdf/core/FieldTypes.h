// What kind of field a dictionary is. Fields, their widgets and the groups around them share these entries.
#pragma once

#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

/// Bits, so that sets of them are masks.
enum class FieldType : std::uint32_t { None = 0, Button = 1, Text = 2, Choice = 4, Signature = 8 };
enum class ButtonType : std::uint32_t { Push = 1, Radio = 2, CheckBox = 3 };

namespace FieldFlag {
constexpr std::uint32_t ReadOnly = 0x1, Required = 0x2, NoExport = 0x4;
constexpr std::uint32_t Multiline = 0x1000, Password = 0x2000, FileSelect = 0x100000, DoNotSpellCheck = 0x400000,
                        DoNotScroll = 0x800000, Comb = 0x1000000, RichText = 0x2000000;
constexpr std::uint32_t NoToggleToOff = 0x4000, Radio = 0x8000, PushButton = 0x10000, RadiosInUnison = 0x4000000;
constexpr std::uint32_t Combo = 0x20000, Edit = 0x40000, Sort = 0x80000, MultiSelect = 0x200000,
                        CommitOnSelChange = 0x4000000;
} // namespace FieldFlag

/// Told by the first letter, as other programs do.
FieldType GetFieldType(IDictionary& node);
std::uint32_t GetFieldFlags(IDictionary& field);
/// For a field that is a button.
ButtonType GetButtonType(IDictionary& field);
/// False for fields of other kinds, too.
bool IsPushButton(IDictionary& field);

} // namespace QV::PDF
