// The settings of a scanner as SANE has them: a list of options with names, which changes with every value that is set.
#pragma once

#include <sane/sane.h>

#include <string>
#include <vector>

namespace QV::OS {

/// One option, until the next one is set. One that the scanner doesn't have, or not now, answers 0 or an empty text,
/// and ignores what it is given.
class CScannerOption {
public:
    CScannerOption(SANE_Handle scanner, const char* name);

    explicit operator bool() const { return descriptor_ != nullptr; }
    double GetNumber() const;
    /// Takes the nearest value that is allowed.
    void SetNumber(double value) const;
    std::string GetText() const;
    void SetText(const std::string& text) const;

    /// All that is allowed, where that is a list.
    std::vector<double> GetNumbers() const;
    std::vector<std::string> GetTexts() const;
    double GetLowest() const;
    double GetHighest() const;
    bool IsInPixels() const { return descriptor_ && descriptor_->unit == SANE_UNIT_PIXEL; }

private:
    bool IsNumber() const;
    double FromWord(SANE_Word word) const;
    void Set(void* value) const;

    SANE_Handle scanner_;
    SANE_Int index_ = 0;
    const SANE_Option_Descriptor* descriptor_ = nullptr;
};

} // namespace QV::OS
