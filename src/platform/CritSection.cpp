#include "platform/CritSection.h"

#include "platform/Log.h"

#include <mutex>

namespace QV::OS {

namespace {

class CCritSection final : public ICriticalSection {
public:
    void Enter() override { mutex_.lock(); }
    void Leave() override { mutex_.unlock(); }
    void Destroy() override
    {
        if (this != &GetGlobalLock()) delete this;
    }

private:
    std::recursive_mutex mutex_;
};

} // namespace

ICriticalSection* CreateCritSection()
{
    Log::WriteLine(5, "New critical section");
    return new CCritSection;
}

ICriticalSection& GetGlobalLock()
{
    static CCritSection& lock = *new CCritSection;
    return lock;
}

} // namespace QV::OS
