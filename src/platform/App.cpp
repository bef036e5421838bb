/*
 * Gives a host the one application object through the exported `EntryPoint`, which passes on the
 * address of what `Instance` makes. The small services here mostly forward to the log, the system
 * or the XML classes; the two character tests work from their arguments alone.
 */
#include "platform/App.h"

#include "base/Unicode.h"
#include "platform/Log.h"
#include "platform/Version.h"
#include "platform/xml/XmlDocument.h"
#include "system/Timer.h"

namespace QV {

CApp& CApp::Instance()
{
    // The static is a reference to a heap object, so no destructor runs at exit and pointers given
    // to hosts stay valid.
    static CApp& application = *new CApp;
    return application;
}

CApp::CApp() : section_(OS::CreateCritSection()) {}

std::u16string CApp::GetVersion() const
{
    return LibraryVersion;
}

void CApp::WriteHostLog(std::u16string_view text)
{
    Log::CLog* log = Log::CLog::Instance();
    if (log && log->IsEnabled(1)) log->Write(u"QV# ", text);
}

void CApp::PumpEvents()
{
    OS::PumpEvents();
}

ISmartPtr<XML::Document> CApp::CreateXmlDocument()
{
    return MakeRef<XML::Document>();
}

std::uint8_t CApp::LookupCodeTable(char16_t character)
{
    // A character without a byte becomes 0, which the test for 32 and above turns into the answer
    // 0. U+20AC gives 0x80, which decodes to something other than 0x80 and so counts as assigned.
    const unsigned char byte = ToWindows1252(character).value_or(0);
    // Six bytes without a character of their own show a bullet.
    const bool is_assigned = byte >= 32 && byte != 127 && (byte < 128 || byte >= 160 || FromWindows1252(byte) != byte);
    return is_assigned ? byte : 0;
}

bool CApp::HasCJKCharacters(std::u16string_view text)
{
    static constexpr std::pair<char16_t, char16_t> ranges[] = {{0x1100, 0x11FF}, {0x2E80, 0xA4CF}, {0xA960, 0xA97F},
                                                               {0xAC00, 0xD7FF}, {0xF900, 0xFAFF}, {0xFE30, 0xFE4F},
                                                               {0xFF66, 0xFFBF}};
    return std::any_of(text.begin(), text.end(), [](char16_t unit) {
        // The lowest range must stay first: its start, 0x1100, turns away Latin text before the
        // ranges are searched.
        return unit >= ranges[0].first && std::any_of(std::begin(ranges), std::end(ranges), [unit](const auto& range) {
                   return unit >= range.first && unit <= range.second;
               });
    });
}

} // namespace QV

extern "C" __attribute__((visibility("default"))) QV::IApplication* EntryPoint()
{
    return &QV::CApp::Instance();
}
