/*
 * Runs timers whose callbacks count, stop, fail or dawdle while events are pumped by hand.
 */
#include "system/Timer.h"

#include "TestTools.h"

#include <chrono>
#include <thread>

using namespace QV;

namespace {

struct CCounter : OS::ITimer {
    void OnTimer() override
    {
        // Lets the timer be released from within its own callback. As the count starts at 1, a
        // last of 0 never releases it.
        if (++ticks == last) timer = nullptr;
        if (throws) ThrowError(Error::InvalidUse);
        std::this_thread::sleep_for(work);
    }
    int ticks = 0;
    int last = 0;
    bool throws = false;
    std::chrono::milliseconds work{0};
    ISmartPtr<IRefObject> timer;
};

} // namespace

TEST(Timer, TicksUntilItIsReleased)
{
    CCounter own, other;
    own.last = 3;
    other.throws = true;
    own.timer = OS::CreateTimer(&own, 2);
    other.timer = OS::CreateTimer(&other, 5);
    for (int step = 0; step < 40; ++step) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        OS::PumpEvents();
    }
    EXPECT_EQ(own.ticks, 3);
    // An error thrown by a callback must not end its timer.
    EXPECT_GE(other.ticks, 3);
    EXPECT_EQ(Tools::CodeOf([&] { OS::CreateTimer(&own, 0); }), Error::InvalidUse);
}

TEST(Timer, PumpingEndsThoughACallIsAlwaysDue)
{
    CCounter slow;
    slow.work = std::chrono::milliseconds(3);
    slow.last = 100;
    slow.timer = OS::CreateTimer(&slow, 1);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    // Each call outlasts the interval, so the next is already due on return; pumping must still
    // stop after one.
    OS::PumpEvents();
    EXPECT_EQ(slow.ticks, 1);
}
