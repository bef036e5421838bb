#include "system/PagesModule.h"

extern "C" __attribute__((visibility("default"))) const QV::OS::SPagesModule* GetModuleTable()
{
    static const QV::OS::SPagesModule table{QV::OS::SPagesModule::Version,
#define QV_CAIRO_ADDRESS(name) &cairo_##name,
                                            QV_CAIRO_FUNCTIONS(QV_CAIRO_ADDRESS)
#undef QV_CAIRO_ADDRESS
    };
    return &table;
}
