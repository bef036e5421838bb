// What was typed into fields, and is not in them because their scripts or formats refuse it.
#pragma once

#include "platform/documents/DocEvents.h"

#include <map>
#include <string>

namespace Host {

class CRefusals {
public:
    /// After the field's script has run. A refusal is kept until its field takes another value. True when there is
    /// something else to say now.
    bool Note(const QV::IDocFieldEventEx& event);
    /// Which field has refused which text, behind a message that may be empty.
    std::string AppendTo(std::string message) const;
    void Clear() { sentences_.clear(); }
    /// Of all so far, also those that are no longer kept.
    unsigned GetCount() const { return count_; }

private:
    /// By the full name of the field.
    std::map<std::u16string, std::string> sentences_;
    unsigned count_ = 0;
};

} // namespace Host
