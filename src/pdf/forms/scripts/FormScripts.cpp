#include "pdf/forms/scripts/FormScripts.h"

#include "pdf/forms/FieldTree.h"
#include "platform/Log.h"

namespace QV::PDF {

static const SFormScriptFunction* FindFunction(std::u16string_view name)
{
    for (const auto& functions :
         {GetNumberFunctions(), GetDateFunctions(), GetSpecialFunctions(), GetCalculationFunctions()})
        for (const SFormScriptFunction& function : functions)
            if (function.name == name) return &function;
    return nullptr;
}

ScriptResult RunFormScript(IDocFieldEventEx& event, IDictionary& field, std::u16string_view script,
                           std::uint32_t trigger)
{
    const std::optional<CScriptCall> call = CScriptCall::Parse(script);
    const SFormScriptFunction* function = call ? FindFunction(call->GetName()) : nullptr;
    if (!function || function->trigger != trigger) return ScriptResult::Unknown;
    Log::WriteLine(3, "Emulate JS Script:", call->GetName());
    if (function->needs_value && event.GetValue().empty()) return ScriptResult::Done;
    return function->handler({event, field, *call});
}

} // namespace QV::PDF
