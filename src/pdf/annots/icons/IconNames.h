// Under which names icons and stamps stand in files, and which ready-made picture shows them.
#pragma once

#include "pdf/annots/icons/Icons.h"

#include <span>

namespace QV::PDF {

template<class Icon>
struct SIcon {
    std::string_view name;
    Icon icon;
    /// See `IDOMService::GetAppearanceTemplate`.
    std::int32_t picture;
};

/// Those that are known, by kind.
std::span<const SIcon<NoteIcon>> GetIcons(NoteIcon);
std::span<const SIcon<StampIcon>> GetIcons(StampIcon);
std::span<const SIcon<AttachmentIcon>> GetIcons(AttachmentIcon);
std::span<const SIcon<SoundIcon>> GetIcons(SoundIcon);

/// What shows where the file names none.
template<class Icon>
constexpr Icon UsualIcon = Icon::Other;
template<>
inline constexpr NoteIcon UsualIcon<NoteIcon> = NoteIcon::Note;
template<>
inline constexpr StampIcon UsualIcon<StampIcon> = StampIcon::Draft;
template<>
inline constexpr AttachmentIcon UsualIcon<AttachmentIcon> = AttachmentIcon::PushPin;
template<>
inline constexpr SoundIcon UsualIcon<SoundIcon> = SoundIcon::Speaker;

/// Null for a name that isn't known.
template<class Icon>
const SIcon<Icon>* FindIcon(std::string_view name)
{
    // Some programs mark the names of stamps.
    if (std::is_same_v<Icon, StampIcon> && name.starts_with("SB")) name.remove_prefix(2);
    for (const SIcon<Icon>& icon : GetIcons(Icon()))
        if (icon.name == name) return &icon;
    return nullptr;
}
/// Null for `Other`.
template<class Icon>
const SIcon<Icon>* FindIcon(Icon value)
{
    for (const SIcon<Icon>& icon : GetIcons(Icon()))
        if (icon.icon == value) return &icon;
    return nullptr;
}

} // namespace QV::PDF
