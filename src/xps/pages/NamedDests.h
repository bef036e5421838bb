// The names of places in a document.
#pragma once

#include "xps/Navigation.h"
#include "xps/pages/Page.h"

#include <map>

namespace QV::XPS {

/// The document lists them with its pages; where they are, elements of the pages say.
class CNamedDests final : public INamedDestsEx {
public:
    explicit CNamedDests(CDocument& document);
    CNamedDests(const CNamedDests&) = delete;
    CNamedDests& operator=(const CNamedDests&) = delete;

    std::uint32_t GetCount() const override { return std::uint32_t(targets_.size()); }
    std::u16string GetName(std::uint32_t index) const override;
    bool HasTarget(std::u16string_view name) const override { return targets_.contains(name); }
    std::uint32_t GetTargetPage(std::u16string_view name) const override;
    std::uint32_t GetTarget(std::u16string_view name, qv_point& point) override;
    void AddTarget(std::u16string_view name, std::uint32_t page, const qv_point& point) override;
    void RemoveTarget(std::u16string_view name) override;

    /// Lists a name that some element of the page has already. Answers it, with a number behind it when it is taken.
    std::u16string AddUniqueTarget(std::u16string_view name, std::uint32_t page);
    std::vector<std::u16string> GetPageTargets(const CPage& page) const;
    /// It takes its names along.
    void ForgetPage(const CPage& page);

private:
    CPage& FindPage(std::u16string_view name) const;
    void List(std::u16string_view name, std::uint32_t page);

    CDocument& document_;
    std::map<std::u16string, CPage*, std::less<>> targets_;
};

} // namespace QV::XPS
