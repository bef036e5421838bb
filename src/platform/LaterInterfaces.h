// Interfaces of subsystems that are still to come. Who builds one moves its interface into a header of its own.
#pragma once

#include "base/RefObject.h"

namespace QV {

class ITextDocument : public IRefObject {};

namespace FB {
class IPackage : public IRefObject {};
} // namespace FB
namespace OCF {
class IPackage : public IRefObject {};
} // namespace OCF
namespace OOXML {
class IPackage : public IRefObject {};
} // namespace OOXML
namespace PALM {
class IPackage : public IRefObject {};
} // namespace PALM
namespace Viewer {
class IViewer;
class ITouchSupport;
class IWinViewer;
} // namespace Viewer
namespace XHTML {
class IRichTextDocumentEx : public IRefObject {};
} // namespace XHTML
namespace XPS {
class IPackageEx : public IRefObject {};
} // namespace XPS

} // namespace QV
