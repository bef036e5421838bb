#include "content/documents/DocLinks.h"

namespace QV {

using Viewer::CHotSpotExtLink;
using Viewer::CHotSpotLocalLink;

CRCOutline::~CRCOutline()
{
    // Books may nest their chapters deeper than functions can call each other.
    std::vector<ISmartPtr<CRCOutline>> dying = std::move(children_);
    while (!dying.empty()) {
        const ISmartPtr<CRCOutline> item = std::move(dying.back());
        dying.pop_back();
        if (item->GetRefCount() > 1) continue;
        std::move(item->children_.begin(), item->children_.end(), std::back_inserter(dying));
        item->children_.clear();
    }
}

CHotSpotLocalLink* CRCOutline::GetLocalLink() const
{
    return dynamic_cast<CHotSpotLocalLink*>(link_.Get());
}

const SBookmark& CRCOutline::GetPlace() const
{
    const CHotSpotLocalLink* link = GetLocalLink();
    if (!link) ThrowError(Error::InvalidUse);
    return link->GetPlace();
}

std::u16string CRCOutline::GetTarget() const
{
    const auto* link = dynamic_cast<const CHotSpotExtLink*>(link_.Get());
    if (!link) ThrowError(Error::InvalidUse);
    return link->GetTarget();
}

ISmartPtr<IOutlineItem> CRCOutline::GetFirstChild() const
{
    if (children_.empty()) return nullptr;
    return children_.front();
}

ISmartPtr<IOutlineItem> CRCOutline::GetNextChild(const IOutlineItem& child) const
{
    for (std::size_t tried = 0; tried < children_.size(); ++tried) {
        const std::size_t index = (last_found_ + tried) % children_.size();
        if (children_[index].Get() != &child) continue;
        last_found_ = index + 1;
        if (last_found_ < children_.size()) return children_[last_found_];
        return nullptr;
    }
    return nullptr;
}

CRCOutline& CRCOutline::AddChild(std::u16string_view title)
{
    children_.push_back(MakeRef<CRCOutline>(title));
    return *children_.back();
}

void CRCOutline::SetLocalLink(const SBookmark& place, std::u16string_view name)
{
    link_ = MakeRef<CHotSpotLocalLink>(place, name);
}

void CRCOutline::SetExternalLink(std::u16string_view target)
{
    link_ = MakeRef<CHotSpotExtLink>(target);
}

std::vector<CRCOutline*> ListItems(const CRCOutline& root)
{
    std::vector<CRCOutline*> items, pending;
    const auto add = [&](const CRCOutline& item) {
        for (std::size_t index = item.GetChildren().size(); index-- > 0;)
            pending.push_back(item.GetChildren()[index].Get());
    };
    add(root);
    while (!pending.empty()) {
        items.push_back(pending.back());
        pending.pop_back();
        add(*items.back());
    }
    return items;
}

void CRCOutline::RemoveEmptyItems()
{
    const auto clean = [](CRCOutline& item) {
        std::erase_if(item.children_, [](const auto& child) { return !child->link_ && child->children_.empty(); });
        item.last_found_ = 0;
    };
    const std::vector<CRCOutline*> items = ListItems(*this);
    std::for_each(items.rbegin(), items.rend(), [&](CRCOutline* item) { clean(*item); });
    clean(*this);
}

} // namespace QV
