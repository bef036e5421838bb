// Work that waits until the program has nothing else to do.
#pragma once

#include <glib.h>

#include <functional>
#include <utility>

namespace Host {

class CIdleTask {
public:
    /// `run` answers whether it is to be called again, and must not throw.
    explicit CIdleTask(std::function<bool()> run) : run_(std::move(run)) {}
    ~CIdleTask() { Stop(); }
    CIdleTask(const CIdleTask&) = delete;
    CIdleTask& operator=(const CIdleTask&) = delete;

    /// Nothing happens when it waits already.
    void Start()
    {
        const auto call = [](void* data) -> int { return static_cast<CIdleTask*>(data)->Run(); };
        if (!source_) source_ = g_idle_add(call, this);
    }
    void Stop()
    {
        is_stopped_ = true;
        if (const unsigned id = std::exchange(source_, 0)) g_source_remove(id);
    }
    bool IsWaiting() const { return source_ != 0; }

private:
    int Run()
    {
        // It may be started anew meanwhile.
        const unsigned own = std::exchange(source_, 0);
        is_stopped_ = false;
        const bool goes_on = run_() && !source_ && !is_stopped_;
        if (goes_on) source_ = own;
        return goes_on;
    }

    std::function<bool()> run_;
    unsigned source_ = 0;
    bool is_stopped_ = false;
};

} // namespace Host
