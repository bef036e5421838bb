// Formatted text for hosts.
#include "content/richtext/XHTMLText.h"
#include "content/richtext/XHTMLTextBox.h"
#include "platform/App.h"

namespace QV {

// Each call makes a new, empty text.
ISmartPtr<XHTML::IRichTextEx> CApp::CreateRichText()
{
    return MakeRef<XHTML::CXHTMLText>();
}

// The box makes its text only at the first call of GetRichText.
ISmartPtr<XHTML::ITextBox> CAppFactory::CreateXHTMLTextBox()
{
    return MakeRef<XHTML::CXHTMLTextBox>();
}

} // namespace QV
