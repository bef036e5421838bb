// Dates and times.
#include "pdf/forms/scripts/FormScripts.h"
#include "pdf/forms/scripts/ScriptDates.h"

namespace QV::PDF {

namespace {

/// Nothing for an index beyond the list.
template<std::size_t count>
std::optional<std::u16string> GetPicture(const std::u16string_view (&pictures)[count], std::int32_t index)
{
    return index >= 0 && std::size_t(index) < count ? std::optional(std::u16string(pictures[index])) : std::nullopt;
}

std::optional<std::u16string> GetDatePicture(const SFormScript& script)
{
    constexpr std::u16string_view pictures[] = {
        u"m/d",      u"m/d/yy", u"mm/dd/yy", u"mm/yy",       u"d-mmm",        u"d-mmm-yy",       u"dd-mmm-yy",
        u"yy-mm-dd", u"mmm-yy", u"mmmm-yy",  u"mmm d, yyyy", u"mmmm d, yyyy", u"m/d/yy h:MM tt", u"m/d/yy HH:MM"};
    return GetPicture(pictures, script.call.GetInteger(0));
}

ScriptResult RejectPicture(const SFormScript& script, std::u16string_view picture)
{
    script.event.SetLimitTexts({}, picture);
    return script.Reject(ScriptResult::NoDate);
}

ScriptResult FormatDate(const SFormScript& script, const std::optional<std::u16string>& picture)
{
    if (!picture) return ScriptResult::Unknown;
    const std::optional<qv_datetime> date = ReadDate(script.event.GetValue(), *picture);
    if (!date) return script.Reject();
    script.event.SetValue(WriteDate(*date, *picture));
    return ScriptResult::Done;
}

ScriptResult CheckDate(const SFormScript& script, const std::optional<std::u16string>& picture)
{
    if (!picture) return ScriptResult::Unknown;
    return ReadDate(script.event.GetValue(), *picture) ? ScriptResult::Done : RejectPicture(script, *picture);
}

// AFDate_Format (number of a picture)
ScriptResult DoDateFormat(const SFormScript& script)
{
    return FormatDate(script, GetDatePicture(script));
}

// AFDate_FormatEx (picture)
ScriptResult DoDateFormatEx(const SFormScript& script)
{
    return FormatDate(script, script.call.GetText(0));
}

// AFDate_Keystroke (number of a picture)
ScriptResult DoDateKeystroke(const SFormScript& script)
{
    return CheckDate(script, GetDatePicture(script));
}

// AFDate_KeystrokeEx (picture)
ScriptResult DoDateKeystrokeEx(const SFormScript& script)
{
    return CheckDate(script, script.call.GetText(0));
}

// AFTime_Format (number of a picture)
ScriptResult DoTimeFormat(const SFormScript& script)
{
    constexpr std::u16string_view pictures[] = {u"HH:MM", u"h:MM tt", u"HH:MM:ss", u"h:MM:ss tt"};
    const std::optional<std::u16string> picture = GetPicture(pictures, script.call.GetInteger(0));
    if (!picture) return ScriptResult::Unknown;
    const std::optional<qv_datetime> time = ReadTime(script.event.GetValue());
    if (!time) return script.Reject(ScriptResult::NoDate);
    script.event.SetValue(WriteDate(*time, *picture));
    return ScriptResult::Done;
}

// AFTime_FormatEx (picture)
ScriptResult DoTimeFormatEx(const SFormScript& script)
{
    const std::u16string picture = script.call.GetText(0);
    const std::optional<qv_datetime> time = ReadTime(script.event.GetValue());
    if (!time) return RejectPicture(script, picture);
    script.event.SetValue(WriteDate(*time, picture));
    return ScriptResult::Done;
}

// AFTime_Keystroke (-)
ScriptResult DoTimeKeystroke(const SFormScript& script)
{
    return ReadTime(script.event.GetValue()) ? ScriptResult::Done : script.Reject();
}

} // namespace

std::span<const SFormScriptFunction> GetDateFunctions()
{
    static constexpr SFormScriptFunction functions[] = {
        {u"AFDate_Format", ActionTrigger::Format, DoDateFormat},
        {u"AFDate_FormatEx", ActionTrigger::Format, DoDateFormatEx},
        {u"AFDate_Keystroke", ActionTrigger::Keystroke, DoDateKeystroke},
        {u"AFDate_KeystrokeEx", ActionTrigger::Keystroke, DoDateKeystrokeEx},
        {u"AFTime_Format", ActionTrigger::Format, DoTimeFormat},
        {u"AFTime_FormatEx", ActionTrigger::Format, DoTimeFormatEx},
        {u"AFTime_Keystroke", ActionTrigger::Keystroke, DoTimeKeystroke}};
    return functions;
}

} // namespace QV::PDF
