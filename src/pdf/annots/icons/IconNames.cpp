/*
 * Holds four constant tables that tie the name of an icon in a file to its enum value and to the
 * number of its picture. The argument of `GetIcons` is a mere tag: its type picks the overload and
 * its value is not read, so `FindIcon` can pass `Icon()`. That search runs from the top and stops
 * at the first match, by name as well as by value. The arrays are static, so the spans, and the
 * pointers `FindIcon` takes from them, stay valid.
 */
#include "pdf/annots/icons/IconNames.h"

namespace QV::PDF {

std::span<const SIcon<NoteIcon>> GetIcons(NoteIcon)
{
    // Picture numbers don't follow the enum: `Comment` is 1 there but has picture 4.
    static constexpr SIcon<NoteIcon> icons[] = {
        {"Comment", NoteIcon::Comment, 4},
        {"Key", NoteIcon::Key, 8},
        {"Note", NoteIcon::Note, 10},
        {"Help", NoteIcon::Help, 6},
        {"NewParagraph", NoteIcon::NewParagraph, 9},
        {"Paragraph", NoteIcon::Paragraph, 11},
        {"Insert", NoteIcon::Insert, 7},
        {"Check", NoteIcon::Check, 2},
        {"Circle", NoteIcon::Circle, 3},
        {"Cross", NoteIcon::Cross, 5},
        {"Star", NoteIcon::Star, 14},
        {"RightArrow", NoteIcon::RightArrow, 12},
        {"UpArrow", NoteIcon::UpArrow, 15},
        {"UpLeftArrow", NoteIcon::UpLeftArrow, 16},
        {"RightPointer", NoteIcon::RightPointer, 13},
    };
    return icons;
}

std::span<const SIcon<StampIcon>> GetIcons(StampIcon)
{
    // The order counts for `Sold`, which has two rows. The name "SBSolid" loses its "SB", matches
    // the last row and gives `Sold` with picture 39; the way back from `Sold` stops at the earlier
    // row and gives "Sold".
    static constexpr SIcon<StampIcon> icons[] = {
        {"Approved", StampIcon::Approved, 31},
        {"Experimental", StampIcon::Experimental, 32},
        {"NotApproved", StampIcon::NotApproved, 33},
        {"AsIs", StampIcon::AsIs, 34},
        {"Expired", StampIcon::Expired, 35},
        {"NotForPublicRelease", StampIcon::NotForPublicRelease, 36},
        {"Confidential", StampIcon::Confidential, 37},
        {"Final", StampIcon::Final, 38},
        {"Sold", StampIcon::Sold, 39},
        {"Departmental", StampIcon::Departmental, 40},
        {"ForComment", StampIcon::ForComment, 41},
        {"TopSecret", StampIcon::TopSecret, 42},
        {"Draft", StampIcon::Draft, 43},
        {"ForPublicRelease", StampIcon::ForPublicRelease, 44},
        {"Completed", StampIcon::Completed, 45},
        {"InformationOnly", StampIcon::InformationOnly, 46},
        {"PreliminaryResults", StampIcon::PreliminaryResults, 47},
        {"Void", StampIcon::Void, 48},
        // As old files have it.
        {"Solid", StampIcon::Sold, 39},
    };
    return icons;
}

std::span<const SIcon<AttachmentIcon>> GetIcons(AttachmentIcon)
{
    static constexpr SIcon<AttachmentIcon> icons[] = {
        {"Graph", AttachmentIcon::Graph, 17},
        {"PushPin", AttachmentIcon::PushPin, 18},
        {"Paperclip", AttachmentIcon::Paperclip, 19},
        {"Tag", AttachmentIcon::Tag, 20},
    };
    return icons;
}

std::span<const SIcon<SoundIcon>> GetIcons(SoundIcon)
{
    static constexpr SIcon<SoundIcon> icons[] = {{"Speaker", SoundIcon::Speaker, 30}, {"Mic", SoundIcon::Mic, 29}};
    return icons;
}

} // namespace QV::PDF
