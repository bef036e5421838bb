// The commands of the program. Each only passes on to public operations of the library.
#pragma once

#include "Arguments.h"
#include "pdf/core/DocumentEx.h"

#include <chrono>

namespace Host {

void ShowInfo(const CArguments& arguments);
void RenderPages(const CArguments& arguments);
void SaveDocument(const CArguments& arguments);
void VerifySignatures(const CArguments& arguments);

/// Loads the file that the arguments name, and opens it with "--password" when it is protected.
QV::ISmartPtr<QV::PDF::IDocumentEx> OpenDocument(const CArguments& arguments);
/// The library takes and gives UTF-16.
std::u16string ToWide(const std::string& text);
std::string ToNarrow(const std::u16string& text);

/// A line on a terminal when work takes longer than a second.
class CProgress {
public:
    CProgress();
    ~CProgress();
    void Show(std::uint32_t done, std::uint32_t total);

private:
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
    bool is_terminal_;
    bool is_shown_ = false;
};

} // namespace Host
