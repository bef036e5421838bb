#include "import/vector/svg/Fragment.h"

#include "import/vector/svg/Tree.h"

namespace QV::SVG {

static bool IsMath(const XML::Node& root)
{
    return root.GetLocalName() == u"math";
}

void CFragment::Load(IStream& file)
{
    const XML::DocumentPtr document = MakeRef<XML::Document>();
    // A blank between two words of a text may be all that stands between two elements.
    document->SetLoadOptions(XML::LoadOption::WhiteSpace);
    document->Load(file);
    const XML::Node* root = document->GetRoot();
    const bool is_known = root && (IsMath(*root) || (IsSvgElement(*root) && root->GetLocalName() == u"svg"));
    if (!is_known) ThrowError(Error::InvalidFormat);
    document_ = document;
}

bool CFragment::IsFormula() const
{
    const XML::Node* root = GetRoot();
    return root && IsMath(*root);
}

} // namespace QV::SVG
