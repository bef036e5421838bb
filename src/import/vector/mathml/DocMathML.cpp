// What a document does with formulas.
#include "content/RCHolder.h"
#include "import/vector/mathml/Converter.h"
#include "pdf/content/xoforms/FormDrawing.h"
#include "pdf/core/DocProps.h"
#include "platform/Log.h"

namespace QV::PDF {

// Lays the formula out in content of its own at 12 points, then writes that into a form as large
// as the formula. At a resolution of 72 a pixel is one point.
static ISmartPtr<IXOForm> ImportFormula(IDOMService& document, const XML::Node& formula)
{
    CRCHolder holder;
    const ISmartPtr<QV::Content::CRichContent> content =
        holder.CreateRichContent(0, 0, QV::Content::ContentOption::ComplexText);
    const SFontChoice font{u"Cambria Math", RegularStyle};
    const SVG::MathBoxPtr box = SVG::CMathMLConverter(*content, font, 12).Convert(formula, 72);
    if (!box) ThrowError(Error::InvalidFormat);
    // The baseline lies at 0, with y upwards.
    const double top = std::min(box->top, box->ink_top), bottom = std::max(box->bottom, box->ink_bottom);
    // Turns the box over: a top of -9.6 and a bottom of 3 give a form that starts at y -3 and is
    // 12.6 high.
    CFormDrawing form(document, {box->left, -bottom, box->GetWidth(), bottom - top});
    // The matrix mirrors y at the baseline, to match the form's rectangle.
    WriteRichContent(*content, *form, {1, 0, 0, -1, 0, 0}, false);
    return form.Finish();
}

// Gives null for a missing node and where a CException stops the import; exceptions of other types
// pass through.
ISmartPtr<IXOForm> CDocProps::ImportMathMLNode(XML::Node* formula)
{
    if (!formula) return nullptr;
    try {
        return ImportFormula(GetService(), *formula);
    } catch (const CException& error) {
        Log::WriteLine(3, "MathML import failed: ", error.GetCode());
        return nullptr;
    }
}

ISmartPtr<IXOForm> CDocProps::ImportMathMLXml(const StreamPtr& source)
{
    const StreamPtr stream = TakeHostStream(source);
    if (!stream) ThrowError(Error::InvalidParam);
    XML::Document document;
    // Has to come before Load, which parses with these options.
    document.SetLoadOptions(XML::LoadOption::NamedCharacters);
    document.Load(*stream);
    const ISmartPtr<IXOForm> form = ImportMathMLNode(document.GetRoot());
    // The cause has only been logged by then, so callers get InvalidFormat for each failed import.
    if (!form) ThrowError(Error::InvalidFormat);
    return form;
}

} // namespace QV::PDF
