// Which objects a save writes, and under which numbers.
#pragma once

#include "pdf/core/DocProps.h"
#include "pdf/core/reading/XRefTable.h"

namespace QV::PDF {

/// One object of a save, with its place in the output once it is written.
struct SaveObjectEntry {
    XRefEntry entry;
    std::uint32_t number = 0;
    std::uint32_t old_number = 0;
    std::uint16_t old_flags = 0;
};

/// Finds the objects and gives them their numbers. Unless `Commit` is called, the destructor gives back the old numbers
/// and marks, so a save that fails has changed nothing.
///
/// In a full save everything is listed that the roots lead to, in the order in which it is met, and loaded on the way.
/// In an update only what is new and needed, and then what was changed, in the order of numbers; nothing is loaded.
/// What was changed counts even when nothing leads to it any more: what has not been loaded may do so.
class CSaveWalker final : private IObjectWalker {
public:
    /// `first_number` is for the first new object. `loads` in an update: the numbers of the loaded file are not those
    /// of the output, so that an object that comes back must be complete.
    CSaveWalker(SaveKind kind, std::uint32_t first_number, bool loads)
        : kind_(kind),
          next_number_(first_number),
          walk_flags_(WalkFlag::OneLevel | (loads ? 0 : WalkFlag::LoadedOnly))
    {}
    ~CSaveWalker() override;
    CSaveWalker(const CSaveWalker&) = delete;
    CSaveWalker& operator=(const CSaveWalker&) = delete;

    /// `changed` is for an update: the objects that the file has in another form.
    void Run(const std::vector<IObject*>& roots, const std::vector<IObject*>& changed = {});
    /// For an object that the save itself makes, such as a cross-reference stream, or the encryption dictionary.
    SaveObjectEntry& Add(IObject* object);
    std::vector<SaveObjectEntry>& GetObjects() { return objects_; }
    std::uint32_t GetNextNumber() const { return next_number_; }

    /// Everything is written: the objects are as the output has them.
    void ClearMarks();
    void Commit() { is_committed_ = true; }

private:
    bool OnObject(IObject* object) override;
    void Enter(IObject* object);
    void WalkListed();
    void Note(IObject* object);

    SaveKind kind_;
    std::uint32_t next_number_;
    std::uint32_t walk_flags_;
    std::vector<SaveObjectEntry> objects_;
    /// The object whose content is being walked.
    IObject* current_ = nullptr;
    bool is_committed_ = false;
};

} // namespace QV::PDF
