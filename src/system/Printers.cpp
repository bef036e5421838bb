#include "system/Printers.h"

#include "base/Exception.h"
#include "system/Module.h"
#include "system/PrintingModule.h"

namespace QV::OS {

std::optional<SPrinterInfo> GetPrinterInfo(const std::string& printer, const std::string& settings)
{
    const SPrintingModule* module = OpenModule<SPrintingModule>();
    SPrinterInfo info;
    if (!module || !module->read_printer(printer, settings, info)) return std::nullopt;
    return info;
}

void Print(const SPrintJob& job)
{
    const SPrintingModule* module = OpenModule<SPrintingModule>();
    if (!module || !module->print(job)) ThrowError(Error::System);
}

} // namespace QV::OS
