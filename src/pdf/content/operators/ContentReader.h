// Turns the decoded bytes of a content stream into operators.
#pragma once

#include "base/Guards.h"
#include "pdf/content/Limits.h"
#include "pdf/content/operators/Operators.h"
#include "pdf/core/objects/Containers.h"
#include "pdf/core/reading/Lexer.h"

namespace QV::PDF::Content {

/// Operators and everything they hold live in the heap given here.
class CContentReader final : private CLexer {
public:
    /// The resources, which may be null, tell how many components an inline image's colour space has.
    CContentReader(const StreamPtr& data, OS::CClusterHeap& heap, IDictionary* resources);

    /// Appends operators, as many as are given or, for 0, all. True while some are left. Unknown keywords are skipped
    /// with their operands.
    bool ReadOperators(std::vector<IOperator*>& operators, std::uint32_t most = 0);
    /// Everything could be read so far. Reading goes on behind a fault, since a page that shows but for one word is
    /// better than half a page.
    bool IsSound() const { return faults_ == 0 && is_complete_; }
    /// The operators take more memory than they may: reading ends there.
    bool IsTooLarge() const { return heap_.GetReservedSize() > Limits::ContentMemory; }
    /// So far there was a keyword that is no operator, or something that others don't read as what it is.
    bool HasOddities() const { return has_oddities_ || HasOddTokens(); }

private:
    /// More than any operator takes; what stands before them is ignored.
    static constexpr std::uint32_t MaximumOperands = 33;

    /// What has more faults than this is no content.
    static constexpr std::uint32_t MaximumFaults = 1000;

    void ReadNext(std::vector<IOperator*>& operators);
    void SkipFault(std::uint64_t start);
    std::string_view Keep(std::string_view bytes) { return KeepBytes(heap_, bytes); }
    bool ReadObject(COperand& operand);
    float ReadFloat();
    COperandArray* ReadArray();
    COperandDict* ReadDictionary();

    IOperator* ReadOperator();
    template<class T>
    IOperator* Make();
    template<class T>
    void Fill(T& op);

    IOperator* ReadInlineImage();
    std::string_view ReadInlineData(const COperandDict& parameters);
    std::uint64_t GetPlainLength(const COperandDict& parameters);
    std::string_view ReadUntilEndOfImage(std::uint64_t start, bool is_text = false);
    bool IsAtEndOfImage();
    bool EndsImageBehind(std::uint64_t start, std::uint64_t length);
    bool IsBeforeContent();
    std::string_view KeepRange(std::uint64_t start, std::uint64_t end);

    OS::CClusterHeap& heap_;
    IDictionary* color_spaces_;
    COperand operands_[MaximumOperands];
    std::uint32_t count_ = 0;
    std::uint32_t depth_ = 0;
    bool is_in_image_ = false;
    /// Nobody shows what stands behind too many of them, and a few bytes can hold millions.
    std::uint32_t saved_states_ = 0;
    /// What may be decoded to find the ends of images.
    COutputBudget inline_output_{Limits::InlineOutput};
    /// How far such an end is looked for behind one that may be none.
    CStepBudget doubtful_bytes_{Limits::DoubtfulBytes};
    bool is_complete_ = true;
    bool has_oddities_ = false;
    std::uint32_t faults_ = 0;
};

/// Components of a colour space as far as its name or array tells; 0 when unknown.
std::uint32_t GetColorSpaceComponentCount(IObject* color_space);

} // namespace QV::PDF::Content
