/*
 * Turns rendition and clip dictionaries into objects whose class depends on the name under "S",
 * and translates their settings between dictionaries and plain structs. A single rendition leads
 * to its clip, a section to the clip that it is cut from, and a choice to a list of further
 * renditions. Setters of settings first read the old values, return if nothing differs, then check
 * the new ones, and create dictionaries last, so a refused value leaves the document as it was.
 * The old values go along to the writing functions, which use them to leave alone what the structs
 * can't express exactly.
 */
#include "pdf/annots/media/MediaClips.h"

#include "base/Guards.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/objects/EntryTable.h"
#include "pdf/core/objects/ListOwner.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/navigation/MultiLangText.h"

namespace QV::PDF {

ISmartPtr<IXOForm> GetShownForm(IStreamObject* object)
{
    if (!object || object->GetNameValue("Subtype") != "Image") return CXOForm::FromObject(object);
    // Only to be looked at.
    const CQuietEdits quiet(object->GetOwner());
    return object->GetOwner().GetDocProps().CreateFormFromImage(CXOImage::FromObject(object));
}

namespace {

constexpr CTextEntry Name{"N"}, ContentType{"CT"}, BaseURL{"BU"};
constexpr std::string_view DataClip = "MCD", SectionClip = "MCS";

std::string_view GetKey(Obligation obligation)
{
    return obligation == Obligation::MustHonour ? "MH" : "BE";
}

// `section` matters for a new clip alone. One that exists is returned as it is, even if it is of
// the other kind.
ISmartPtr<IMediaClip> GetOrMakeClip(IDictionary& owner, std::string_view key, bool create, bool section)
{
    IDictionary* clip = owner.GetDictionary(key);
    if (!clip && create) {
        clip = &EnsureDictionary(owner, key, true);
        // Has to come before `GetMediaClipOf`, which reads this name to pick the class. Without it
        // a new section would be wrapped as a data clip.
        clip->Set("S", owner.GetFactory().MakeName(section ? SectionClip : DataClip));
    }
    return GetMediaClipOf(clip);
}

// Clips

template<class I>
class CMediaClip : public CDocObjectT<I> {
public:
    std::optional<std::u16string> GetName() const override { return Name.Get(&this->GetObject()); }
    void SetName(std::u16string_view name) override { Name.Set(this->GetObject(), name); }
    ISmartPtr<IMultiLangText> GetAlternateTexts() const override { return CreateMultiLangText(this->GetObject()); }

protected:
    explicit CMediaClip(IDictionary* dictionary) : CDocObjectT<I>(dictionary) {}
};

/// Readers look at two letters only.
constexpr std::string_view Policies[] = {"TEMPNEVER", "TEMPEXTRACT", "TEMPACCESS", "TEMPALWAYS"};

class CMediaData final : public CMediaClip<IMediaData> {
public:
    explicit CMediaData(IDictionary* dictionary) : CMediaClip(dictionary) {}
    bool IsSection() const override { return false; }

    TempFilePolicy GetTempFilePolicy() const override
    {
        const IDictionary* permissions = GetObject().GetDictionary("P");
        const IString* text = permissions ? permissions->GetString("TF") : nullptr;
        // More than five bytes are needed for two full letters at position 4. "TEMPACCESS" gives
        // "AC"; a missing or shorter text gives an empty name, which matches no policy.
        const std::string_view name = text && text->GetBytes().size() > 5 ? text->GetBytes().substr(4, 2) : "";
        // The position in `Policies` is the value of the enum, so both must keep the same order.
        // The search starts at 1 because `Never` is also the answer for whatever isn't recognised.
        for (std::uint32_t index = 1; index < std::size(Policies); ++index)
            if (Policies[index].substr(4, 2) == name) return TempFilePolicy(index);
        return TempFilePolicy::Never;
    }
    void SetTempFilePolicy(TempFilePolicy policy) override
    {
        // Comes before the lookup in `Policies`, which a number above 3 would overrun.
        if (policy > TempFilePolicy::Always) ThrowError(Error::InvalidParam);
        if (policy == GetTempFilePolicy()) return;
        EnsureDictionary(GetObject(), "P", false).Set("TF", GetFactory().MakeString(Policies[std::size_t(policy)]));
    }
    ISmartPtr<IFileRef> GetFileSpec() const override
    {
        // A stream is a form.
        IObject* media = GetObject().Get("D");
        return media && media->GetType() == ObjectType::Dictionary ? GetFileRef(AsDictionary(media)) : nullptr;
    }
    void SetFileSpec(const IFileRef& file) override { SetReference(GetObject(), "D", file); }
    std::optional<std::u16string> GetContentType() const override { return ContentType.Get(&GetObject()); }
    void SetContentType(std::u16string_view type) override { ContentType.Set(GetObject(), type); }
    ISmartPtr<IXOForm> GetForm() const override { return GetShownForm(GetObject().GetStream("D")); }
    // Files and forms share the key "D", so a form replaces the file and the other way round.
    void SetForm(const IXOForm& form) override
    {
        SetReference(GetObject(), "D", form);
        // The type described the file that was there before and would be wrong for a form.
        GetObject().Remove(ContentType.key);
    }
    std::optional<std::u16string> GetBaseURL(Obligation obligation) const override
    {
        return BaseURL.Get(GetObject().GetDictionary(GetKey(obligation)));
    }
    void SetBaseURL(Obligation obligation, std::optional<std::u16string_view> address) override
    {
        // No address equals a missing one, so taking away what isn't there returns here and leaves
        // no empty dictionary behind.
        if (address != GetBaseURL(obligation))
            BaseURL.Write(EnsureDictionary(GetObject(), GetKey(obligation), false), address);
    }
};

class CMediaSection final : public CMediaClip<IMediaSection> {
public:
    explicit CMediaSection(IDictionary* dictionary) : CMediaClip(dictionary) {}
    bool IsSection() const override { return true; }
    // Walks the whole chain to find loops, but returns the next clip, not the last. With sections
    // A and B and data C, A to B to C stops at C and gives B; A to B to A meets A again and gives
    // null.
    ISmartPtr<IMediaClip> GetTarget(bool create, bool section) override
    {
        CVisitedSet<const IDictionary*> visited;
        for (const IDictionary* clip = &GetObject(); clip; clip = clip->GetDictionary("D")) {
            if (!visited.Enter(clip)) return nullptr;
            if (clip->GetNameValue("S") != SectionClip) break;
        }
        return GetOrMakeClip(GetObject(), "D", create, section);
    }
};

// Settings

constexpr CEntryTable Criteria{SField{&SMediaCriteria::wants_descriptions, CFlagEntry{"A"}},
                               SField{&SMediaCriteria::wants_captions, CFlagEntry{"C"}},
                               SField{&SMediaCriteria::wants_overdubs, CFlagEntry{"O"}},
                               SField{&SMediaCriteria::wants_subtitles, CFlagEntry{"S"}},
                               SField{&SMediaCriteria::bandwidth, CIntegerEntry<std::uint32_t>{"R"}}};
// These keys belong to the inner dictionaries, "D" for the colour depth and "Z" for the screen
// size. That is why they aren't part of the table above.
constexpr CIntegerEntry<std::uint32_t> Value{"V"}, Monitor{"M"};

/// What is larger stands for no monitor that is known, and can't be set.
constexpr std::uint32_t UnknownMonitor = 7;
std::uint32_t GetMonitor(const IDictionary* owner)
{
    // A file with monitor 12 reads as 7, so callers see one number for all unknown monitors.
    return std::min(Monitor.Get(owner), UnknownMonitor);
}
void CheckMonitor(std::uint32_t monitor, std::uint32_t old)
{
    // 7 may stay where it was read, so that a caller can read settings, change another field and
    // hand them back.
    if (monitor == UnknownMonitor && monitor != old) ThrowError(Error::InvalidParam);
}

/// Width and height in an array.
struct CSizeEntry : CEntry<CSizeEntry, qv_size> {
    constexpr CSizeEntry(std::string_view name) : key(name) {}
    qv_size Get(const IDictionary* owner) const
    {
        // The array is read as points, and the first one holds both sides: [640 480] becomes x 640
        // and y 480, thus 640 wide and 480 high. No owner, no array or an empty one gives an empty
        // size.
        const std::vector<qv_point> points = ArrayToPoints(owner ? owner->GetArray(key) : nullptr);
        return points.empty() ? qv_size() : qv_size(points[0].x, points[0].y);
    }
    void Write(IDictionary& owner, qv_size size) const
    {
        if (!(std::isfinite(size.width) && std::isfinite(size.height))) ThrowError(Error::InvalidParam);
        const double sides[] = {size.width, size.height};
        // An empty size is stored as no entry, which `Get` reads back as the same empty size.
        if (size == qv_size())
            owner.Remove(key);
        else
            owner.Set(key, MakeNumberArray(owner.GetFactory(), sides));
    }

    std::string_view key;
};
constexpr CSizeEntry ScreenSize{"V"};

SMediaCriteria ReadCriteria(const IDictionary* criteria)
{
    SMediaCriteria values;
    Criteria.Read(criteria, values);
    // Either dictionary may be missing, and `criteria` too. The entries accept null and then give
    // their defaults.
    const IDictionary* depth = criteria ? criteria->GetDictionary("D") : nullptr;
    const IDictionary* size = criteria ? criteria->GetDictionary("Z") : nullptr;
    values.color_depth = Value.Get(depth);
    values.depth_monitor = GetMonitor(depth);
    values.screen_size = ScreenSize.Get(size);
    values.size_monitor = GetMonitor(size);
    return values;
}

void WriteCriteria(IDictionary& criteria, const SMediaCriteria& values, const SMediaCriteria& old)
{
    Criteria.Write(criteria, values);
    Value.Set(criteria, "D", values.color_depth);
    // Written only on a change: a 12 in the file was read as 7, and writing that back would
    // replace the real number.
    if (values.depth_monitor != old.depth_monitor) Monitor.Set(criteria, "D", values.depth_monitor);
    ScreenSize.Set(criteria, "Z", values.screen_size);
    if (values.size_monitor != old.size_monitor) Monitor.Set(criteria, "Z", values.size_monitor);
}

constexpr CEntryTable Playing{
    SField{&SPlaySettings::volume, CIntegerEntry<std::uint32_t>{"V", 100}},
    SField{&SPlaySettings::shows_controls, CFlagEntry{"C"}},
    SField{&SPlaySettings::fit, CCodeEntry<MediaFit>{"F", MediaFit::Hidden, MediaFit::Default}},
    SField{&SPlaySettings::starts_at_once, CFlagEntry{"A", true}},
    SField{&SPlaySettings::repeat_count, CIntegerEntry<std::uint32_t>{"RC", 1}}};
constexpr CNumberEntry Seconds{"V"};

// Durations come in three kinds: "F" is forever, "T" a span of time, and anything else, also a
// missing one, leaves 0 for the length of the clip.
SPlaySettings ReadPlaying(const IDictionary* set)
{
    SPlaySettings values;
    Playing.Read(set, values);
    const IDictionary* duration = set ? set->GetDictionary("D") : nullptr;
    const std::string_view kind = duration ? duration->GetNameValue("S") : "";
    values.plays_forever = kind == "F";
    // `duration` can't be null here, as the kind was read from it. A negative span counts as 0,
    // which keeps the promise of the struct.
    if (kind == "T") values.duration = std::max(Seconds.Get(duration->GetDictionary("T")), 0.0);
    return values;
}

void WritePlaying(IDictionary& set, const SPlaySettings& values, const SPlaySettings& old)
{
    Playing.Write(set, values);
    // If neither field differs, the dictionary stays untouched, whatever kind it has.
    if (values.plays_forever == old.plays_forever && values.duration == old.duration) return;
    CObjectStorage& storage = set.GetFactory();
    IDictionary& duration = EnsureDictionary(set, "D", false);
    // Forever wins over a span. A duration of 12.5 gives "T" with 12.5 in the inner dictionary; 0
    // gives "I".
    duration.Set("S", storage.MakeName(values.plays_forever ? "F" : values.duration > 0 ? "T" : "I"));
    // A duration that comes along with `plays_forever` isn't stored. An older span may stay under
    // "T", but `ReadPlaying` ignores it unless the kind is "T".
    if (values.plays_forever || values.duration <= 0) return;
    IDictionary& span = EnsureDictionary(duration, "T", false);
    span.Set("S", storage.MakeName("S"));
    Seconds.Write(span, values.duration);
}

constexpr CCodeEntry<MediaWindow> Window{"W", MediaWindow::Hidden, MediaWindow::Annotation};
constexpr CNumberEntry WindowOpacity{"O", 1};

SScreenSettings ReadScreen(const IDictionary* set)
{
    SScreenSettings values;
    values.window = Window.Get(set);
    values.monitor = GetMonitor(set);
    // Leaves the background without any colour, which is how `WriteScreen` recognises that there
    // is nothing to store.
    if (values.window == MediaWindow::Hidden) return values;
    const IArray* color = set ? set->GetArray("B") : nullptr;
    // Missing parts and those that aren't numbers count as 0, so a window without a colour reads
    // as black.
    const auto get = [&](std::uint32_t index) {
        const INumeric* part = color && index < color->GetCount() ? color->GetNumeric(index) : nullptr;
        return part ? float(part->GetValue()) : 0;
    };
    // Full screens are opaque whatever "O" says.
    const float alpha = values.window == MediaWindow::FullScreen ? 1 : float(WindowOpacity.Get(set));
    values.background = {ColorKind::RGBA, {get(0), get(1), get(2), alpha}};
    return values;
}

void WriteScreen(IDictionary& set, const SScreenSettings& values, const SScreenSettings& old)
{
    Window.Set(set, values.window);
    const bool is_hidden = values.window == MediaWindow::Hidden, is_full = values.window == MediaWindow::FullScreen;
    // Without a colour, neither key may stay, or the old background would be read again once the
    // window is shown.
    if (is_hidden || !values.background.GetCount()) {
        for (const std::string_view key : {"B", "O"}) set.Remove(key);
    } else if (const CColorValue color = values.background.ToRGBA(); !color.IsEqual(old.background)) {
        set.Set("B", ColorToArray(set.GetFactory(), color));
        if (!is_full) WindowOpacity.Set(set, double(color.GetFloats()[3]));
    }
    // Needed even if the colour is unchanged: a window that goes from opacity 0.5 to full screen
    // with the same background skips the branch above and would keep its old "O".
    if (is_full) set.Remove("O");
    // As with the criteria, an unknown monitor keeps its number from the file. Here the key sits
    // in `set` itself, not one level below.
    if (values.monitor != old.monitor) Monitor.Write(set, values.monitor);
}

// Keys of the inner dictionary "F". They are separate from those around it: "O" is the opacity
// there, but here it says what happens off the screen.
constexpr CEntryTable FloatingWindow{
    SField{&SFloatingWindow::size, CSizeEntry{"D"}},
    SField{&SFloatingWindow::relative_to, CIntegerEntry<std::uint32_t>{"RT"}},
    SField{&SFloatingWindow::position, CIntegerEntry<std::uint32_t>{"P", 4}},
    SField{&SFloatingWindow::off_screen, CIntegerEntry<std::uint32_t>{"O", 1}},
    SField{&SFloatingWindow::has_title, CFlagEntry{"T", true}},
    SField{&SFloatingWindow::can_be_closed, CFlagEntry{"UC", true}},
    SField{&SFloatingWindow::sizing, CCodeEntry<WindowSizing>{"R", WindowSizing::Free, WindowSizing::Fixed}}};

// Renditions

template<class I>
class CRendition : public CDocObjectT<I> {
public:
    std::optional<std::u16string> GetName() const override { return Name.Get(&this->GetObject()); }
    void SetName(std::u16string_view name) override
    {
        // An empty name becomes no value, so that the entry is removed instead of holding an empty
        // string.
        Name.Set(this->GetObject(), name.empty() ? std::nullopt : std::optional(name));
    }
    std::optional<SMediaCriteria> GetCriteria(Obligation obligation) const override
    {
        const IDictionary* holder = this->GetObject().GetDictionary(GetKey(obligation));
        // A holder without "C" gives default criteria, not nothing: the file has the dictionary
        // but asks for nothing special.
        return holder ? std::optional(ReadCriteria(holder->GetDictionary("C"))) : std::nullopt;
    }
    void SetCriteria(Obligation obligation, const SMediaCriteria& criteria) override
    {
        const SMediaCriteria old = GetCriteria(obligation).value_or(SMediaCriteria());
        if (criteria == old) return;
        CheckMonitor(criteria.depth_monitor, old.depth_monitor);
        CheckMonitor(criteria.size_monitor, old.size_monitor);
        const qv_size& size = criteria.screen_size;
        // Refuses a size with just one side of 0, such as 640 by 0. Both sides 0 mean any screen.
        // An odd size from the file passes while it is unchanged, so the other criteria can still
        // be edited.
        if (size != old.screen_size && (size.width == 0) != (size.height == 0)) ThrowError(Error::InvalidParam);
        ScreenSize.Check(this->GetFactory(), size);
        IDictionary& holder = EnsureDictionary(this->GetObject(), GetKey(obligation), true);
        WriteCriteria(EnsureDictionary(holder, "C", false), criteria, old);
    }

protected:
    explicit CRendition(IDictionary* dictionary) : CDocObjectT<I>(dictionary) {}
};

class CSingleRendition final : public CRendition<ISingleRendition> {
public:
    explicit CSingleRendition(IDictionary* dictionary) : CRendition(dictionary) {}
    bool IsChoice() const override { return false; }
    ISmartPtr<IMediaClip> GetMediaClip(bool create, bool section) override
    {
        return GetOrMakeClip(GetObject(), "C", create, section);
    }

    SPlaySettings GetPlaySettings(Obligation obligation) const override { return ReadPlaying(Find("P", obligation)); }
    void SetPlaySettings(Obligation obligation, const SPlaySettings& settings) override
    {
        const SPlaySettings old = GetPlaySettings(obligation);
        if (settings == old) return;
        // Written as a negation so that NaN fails, too; `duration < 0` would let it through.
        // Endless playing is a matter of `plays_forever`, not of infinity.
        if (!(settings.duration >= 0) || !std::isfinite(settings.duration)) ThrowError(Error::InvalidParam);
        Playing.Check(GetFactory(), settings);
        WritePlaying(Make("P", obligation), settings, old);
    }
    SScreenSettings GetScreenSettings(Obligation obligation) const override
    {
        return ReadScreen(Find("SP", obligation));
    }
    void SetScreenSettings(Obligation obligation, const SScreenSettings& settings) override
    {
        const SScreenSettings old = GetScreenSettings(obligation);
        // The struct has no comparison of its own, so a new field must be added here, or changes
        // to it alone would be dropped.
        const bool is_same = settings.window == old.window && settings.monitor == old.monitor &&
                             settings.background.IsEqual(old.background);
        if (is_same) return;
        CheckMonitor(settings.monitor, old.monitor);
        Window.Check(GetFactory(), settings.window);
        WriteScreen(Make("SP", obligation), settings, old);
    }
    std::optional<SFloatingWindow> GetFloatingWindow(Obligation obligation) const override
    {
        const IDictionary* set = Find("SP", obligation);
        // Also shields the next lines from null: a missing set doesn't read as floating, so behind
        // this test `set` exists.
        if (Window.Get(set) != MediaWindow::Floating) return {};
        SFloatingWindow window;
        FloatingWindow.Read(set->GetDictionary("F"), window);
        // The flags have separate defaults. A file that turns the title off and says nothing about
        // closing would otherwise claim a window that can be closed without a title bar.
        window.can_be_closed = window.can_be_closed && window.has_title;
        return window;
    }
    void SetFloatingWindow(Obligation obligation, const SFloatingWindow& window) override
    {
        const std::optional<SFloatingWindow> old = GetFloatingWindow(obligation);
        // The window must be made floating first, by `SetScreenSettings` for the same obligation.
        if (!old) ThrowError(Error::InvalidUse);
        if (window == *old) return;
        // Comes after the comparison, so an unchanged window without area from the file is
        // accepted. The negation also catches NaN.
        if (!(window.size.width > 0 && window.size.height > 0)) ThrowError(Error::InvalidParam);
        FloatingWindow.Check(GetFactory(), window);
        FloatingWindow.Write(EnsureDictionary(Make("SP", obligation), "F", true), window);
    }
    // Creates nothing. A window that has just become floating has no "F" yet, so this gives null
    // until `SetFloatingWindow` has stored one.
    ISmartPtr<IMultiLangText> GetWindowTitles(Obligation obligation) override
    {
        IDictionary* set = Find("SP", obligation);
        IDictionary* window = set ? set->GetDictionary("F") : nullptr;
        return window ? CreateMultiLangText(*window) : nullptr;
    }

private:
    // The path is the key, then the obligation: "P" and "MH" for play settings that must be
    // honoured. Null if either level is missing, which the reading functions take as defaults.
    IDictionary* Find(std::string_view key, Obligation obligation) const
    {
        const IDictionary* parameters = GetObject().GetDictionary(key);
        return parameters ? parameters->GetDictionary(GetKey(obligation)) : nullptr;
    }
    IDictionary& Make(std::string_view key, Obligation obligation)
    {
        return EnsureDictionary(EnsureDictionary(GetObject(), key, true), GetKey(obligation), true);
    }
};

// Tells the list how to get from a dictionary in "R" to its object, so members of a list get the
// same wrappers as renditions found elsewhere.
struct SRenditionFinder {
    static ISmartPtr<IMediaRendition> Find(IDictionary* rendition) { return GetRenditionOf(rendition); }
};
constexpr CListEntry<IMediaRendition, SRenditionFinder> Renditions{"R"};

IDictionary& MakeRenditionDictionary(CObjectStorage& storage, bool choice)
{
    IDictionary& rendition = *storage.MakeDictionary();
    rendition.Set("Type", storage.MakeName("Rendition"));
    rendition.Set("S", storage.MakeName(choice ? "SR" : "MR"));
    return rendition;
}

class CRenditionChoice final : public CListOwner<CRendition<IRenditionChoice>> {
public:
    explicit CRenditionChoice(IDictionary* dictionary) : CListOwner(dictionary) {}
    bool IsChoice() const override { return true; }

    ISmartPtr<IMediaRendition> GetNextRendition(const IMediaRendition* previous) const override
    {
        return GetNext(Renditions, previous);
    }
    ISmartPtr<ISingleRendition> AddRendition() override
    {
        // The new dictionary is marked "MR", for which `GetRenditionOf` makes a single rendition.
        // The query for that interface relies on it.
        return QueryInterface<ISingleRendition>(
            Renditions.Add(GetObject(), MakeRenditionDictionary(GetFactory(), false)));
    }
    void RemoveRendition(const IMediaRendition* rendition) override { Remove(Renditions, rendition); }
};

} // namespace

ISmartPtr<IMediaClip> GetMediaClipOf(IDictionary* clip)
{
    // Everything else counts as data, also a clip without "S". Null goes on to the wrapper below.
    if (clip && clip->GetNameValue("S") == SectionClip) return GetWrapper<IMediaClip, CMediaSection>(clip);
    return GetWrapper<IMediaClip, CMediaData>(clip);
}

ISmartPtr<IMediaRendition> GetRenditionOf(IDictionary* rendition)
{
    // A rendition with a missing or unknown "S" is treated as a single one.
    if (rendition && rendition->GetNameValue("S") == "SR")
        return GetWrapper<IMediaRendition, CRenditionChoice>(rendition);
    return GetWrapper<IMediaRendition, CSingleRendition>(rendition);
}

ISmartPtr<IMediaRendition> MakeRendition(IDictionary& owner, std::string_view key, bool choice)
{
    IDictionary& rendition = MakeRenditionDictionary(owner.GetFactory(), choice);
    // The owner gets a reference, so the rendition is an object of its own that others can point
    // to. Whatever was under the key before is replaced.
    owner.Set(key, owner.GetFactory().MakeReference(&rendition));
    return GetRenditionOf(&rendition);
}

} // namespace QV::PDF
