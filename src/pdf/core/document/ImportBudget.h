// What drawings that are imported into a document count against.
#pragma once

#include "pdf/core/DOMService.h"
#include "platform/documents/ConversionBudget.h"

namespace QV::PDF {

/// Held while something is imported. In a document that belongs to a conversion it is the budget of that, see `Attach`.
/// Elsewhere each import has its own, as hosts add drawings for as long as they like; drawings within the drawing share
/// it.
class CImportBudget {
public:
    explicit CImportBudget(IDOMService& document) : known_(document.GetCache<SKnown>().budget), is_own_(!known_)
    {
        if (is_own_) known_ = std::make_shared<SConversionBudget>();
    }
    ~CImportBudget()
    {
        if (is_own_) known_ = nullptr;
    }
    CImportBudget(const CImportBudget&) = delete;
    CImportBudget& operator=(const CImportBudget&) = delete;

    /// It ends with this import.
    bool IsOwn() const { return is_own_; }
    SConversionBudget& operator*() const { return *known_; }
    SConversionBudget* operator->() const { return known_.get(); }

    /// All imports into the document from now on.
    static void Attach(IDOMService& document, ConversionBudgetPtr budget)
    {
        document.GetCache<SKnown>().budget = std::move(budget);
    }

private:
    struct SKnown final : CBaseMemObject {
        ConversionBudgetPtr budget;
    };

    ConversionBudgetPtr& known_;
    bool is_own_;
};

} // namespace QV::PDF
