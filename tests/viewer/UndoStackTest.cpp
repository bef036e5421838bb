/*
 * Checks the undo stack with operations that overwrite one integer and remember the number before
 * and after them. The integer shows after a call where the stack stands, so no test has to look at
 * what it stores. Operations arrive already carried out, alone or gathered in a transaction that
 * ends with its scope and then counts as one step. A stack keeps steps only after SetDepth has
 * given it room, which the last test shows from the other side.
 */
#include "viewer/UndoStack.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace QV;
using namespace QV::Viewer;

namespace {

/// Writes a number; the state is the last one written.
class CWriting final : public CRefCounter<IUndoOperation> {
public:
    // The members are set before the body runs, so before_ still gets the old number although the
    // body overwrites it at once.
    CWriting(int& state, int value, bool fails = false) : state_(state), before_(state), after_(value), fails_(fails)
    {
        state = value;
    }
    void Undo() override
    {
        if (fails_) ThrowError(Error::InvalidUse);
        state_ = before_;
    }
    void Redo() override { state_ = after_; }
    // Odd numbers count as touching whatever is asked about: Clean drops 1 and 3, and keeps 2 and
    // 4.
    bool Touches(const RichContentSet&) override { return after_ % 2; }
    bool IsEmpty() const override { return false; }

private:
    int& state_;
    int before_, after_;
    bool fails_;
};

} // namespace

TEST(UndoStack, GoesBackAndForthThroughRandomEdits)
{
    CUndoStack stack;
    stack.SetDepth(5);
    int state = 0, number = 0;
    // What the stack should lead to, and where it is.
    std::vector<int> states{0};
    std::size_t place = 0;
    std::srand(3);
    for (int round = 0; round < 2000; ++round) {
        const int choice = std::rand() % 5;
        if (choice < 2) {
            EXPECT_EQ(stack.Undo(), place > 0);
            if (place) --place;
        } else if (choice == 2) {
            EXPECT_EQ(stack.Redo(), place + 1 < states.size());
            if (place + 1 < states.size()) ++place;
        } else {
            // Several edits in transactions within each other are one step.
            const auto outer = choice == 3 ? stack.BeginTransaction() : nullptr;
            const auto inner = choice == 3 ? stack.BeginTransaction() : nullptr;
            for (int edit = choice == 3 ? 3 : 1; edit > 0; --edit) stack.Push(MakeRef<CWriting>(state, ++number));
            states.resize(place + 1);
            states.push_back(state);
            ++place;
        }
        // A depth of five allows six states, with the one at the start. A seventh pushes out the
        // oldest, and place moves down with the others.
        if (states.size() > 6) states.erase(states.begin()), --place;
        ASSERT_EQ(state, states[place]) << round;
    }
}

TEST(UndoStack, AStepThatFailsLeavesAllAsItWas)
{
    CUndoStack stack;
    stack.SetDepth(5);
    int state = 0;
    {
        const auto transaction = stack.BeginTransaction();
        stack.Push(MakeRef<CWriting>(state, 2, true));
        stack.Push(MakeRef<CWriting>(state, 4));
    }
    EXPECT_THROW(stack.Undo(), CException);
    // If the later operation is taken back first, the state is 2 when the other one throws, and
    // only doing it again brings back 4.
    EXPECT_EQ(state, 4);
    EXPECT_EQ(stack.GetUndoCount(), 1u);
}

TEST(UndoStack, AHostThatFailsKeepsItsStep)
{
    int state = 0;
    CUndoStack stack;
    stack.SetDepth(10);
    stack.SetObserver([](CUndoStack::Event) { ThrowError(Error::InvalidUse); });
    {
        // Nothing may be thrown where this ends.
        const auto transaction = stack.BeginTransaction();
        stack.Push(MakeRef<CWriting>(state, 1));
    }
    EXPECT_EQ(stack.GetUndoCount(), 1u);
}

TEST(UndoStack, DropsWhatRefersToContentsThatGo)
{
    CUndoStack stack;
    stack.SetDepth(9);
    int state = 0;
    for (int value = 1; value <= 4; ++value) stack.Push(MakeRef<CWriting>(state, value));
    stack.Undo();
    stack.Clean({});
    // Before Clean, 1 to 3 could be undone and 4 redone. The odd ones go, so one is left on each
    // side.
    EXPECT_EQ(stack.GetUndoCount(), 1u);
    EXPECT_EQ(stack.GetRedoCount(), 1u);
}

TEST(UndoStack, NothingOfAnEarlierDocumentStays)
{
    CUndoStack stack;
    stack.SetDepth(5);
    int state = 0;
    {
        const auto transaction = stack.BeginTransaction();
        stack.Push(MakeRef<CWriting>(state, 1));
        stack.Clear();
        stack.Push(MakeRef<CWriting>(state, 2));
    }
    // Clear reaches into the open transaction too: 2 is pushed after it, and still isn't kept when
    // the scope ends.
    EXPECT_EQ(stack.GetUndoCount(), 0u);
    stack.Push(MakeRef<CWriting>(state, 3));
    EXPECT_EQ(stack.GetUndoCount(), 1u);
}

TEST(UndoStack, IsOffAtFirst)
{
    CUndoStack stack;
    int state = 0;
    stack.Push(MakeRef<CWriting>(state, 1));
    EXPECT_FALSE(stack.BeginTransaction());
    EXPECT_FALSE(stack.Undo());
}
