// What stands in the way of an archive, as a conversion tells it.
#pragma once

#include "pdf/core/document/PDFAContext.h"

#include <vector>

namespace Tools {

class CArchiveMessages final : public QV::PDF::IPDFAContext {
public:
    /// Part 2 of the standard at level b, unless another one is asked for.
    explicit CArchiveMessages(std::uint32_t level = 0x2B) : level_(level) {}
    void SetLevel(std::uint32_t level) { level_ = level; }
    std::uint32_t GetLevel() const override { return level_; }
    void ReportError(std::uint32_t message) override { messages.push_back(message); }

    /// Without the bits that say how bad it is.
    std::vector<std::uint32_t> GetNumbers() const
    {
        std::vector<std::uint32_t> numbers;
        for (const std::uint32_t message : messages) numbers.push_back(message & 0xFFF);
        return numbers;
    }
    std::vector<std::uint32_t> messages;

private:
    std::uint32_t level_;
};

} // namespace Tools
