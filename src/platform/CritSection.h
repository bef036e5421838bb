// The lock that hosts may share with the library. Inside the library `std::mutex` does.
#pragma once

namespace QV::OS {

/// Re-entrant on the same thread.
class ICriticalSection {
public:
    virtual void Enter() = 0;
    virtual void Leave() = 0;
    /// Ends a section that the caller has made; the global lock stays.
    virtual void Destroy() = 0;

protected:
    ~ICriticalSection() = default;
};

ICriticalSection* CreateCritSection();
/// Guards what all threads share: the application's caches and font tables.
ICriticalSection& GetGlobalLock();

/// Holds a critical section for as long as it lives.
class CLockScope {
public:
    explicit CLockScope(ICriticalSection& section) : section_(section) { section_.Enter(); }
    ~CLockScope() { section_.Leave(); }
    CLockScope(const CLockScope&) = delete;
    CLockScope& operator=(const CLockScope&) = delete;

private:
    ICriticalSection& section_;
};

} // namespace QV::OS
