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
    explicit CImportBudget(IDOMService& document) : known_(document.GetCache<SKnown>()), is_own_(!known_.budget)
    {
        if (is_own_) known_.budget = std::make_shared<SConversionBudget>();
    }
    ~CImportBudget()
    {
        if (!is_own_) return;
        known_.has_refused = known_.has_refused || known_.budget->HasRefused();
        known_.budget = nullptr;
    }
    CImportBudget(const CImportBudget&) = delete;
    CImportBudget& operator=(const CImportBudget&) = delete;

    /// It ends with this import.
    bool IsOwn() const { return is_own_; }
    SConversionBudget& operator*() const { return *known_.budget; }
    SConversionBudget* operator->() const { return known_.budget.get(); }

    /// All imports into the document from now on.
    static void Attach(IDOMService& document, ConversionBudgetPtr budget)
    {
        document.GetCache<SKnown>().budget = std::move(budget);
    }

    /// Whether imports that had a budget of their own left something out.
    static bool HasRefused(IDOMService& document) { return document.GetCache<SKnown>().has_refused; }

private:
    struct SKnown final : CBaseMemObject {
        ConversionBudgetPtr budget;
        bool has_refused = false;
    };

    SKnown& known_;
    bool is_own_;
};

} // namespace QV::PDF
