// Where hosts make their objects.
#pragma once

#include "platform/graphics/BitmapData.h"
#include "platform/graphics/ColorValue.h"
#include "platform/graphics/DrawingContext.h"
#include "platform/graphics/Ink.h"
#include "platform/graphics/MatrixService.h"
#include "platform/graphics/Region.h"
#include "platform/streams/Stream.h"
#include "platform/text/TextBox.h"

#include <functional>
#include <string_view>
#include <vector>

namespace QV {

class ICryptoCert;
class ICryptoKey;
class IAcquisitionDocument;
class IComStream;
class ICompositeDocument;
class IFragmentDocument;
class IImageDocument;
class ITextDocument;
namespace Barcode {
class IBarcode;
}
namespace FB {
class IPackage;
}
namespace Graphics {
class IDrawingContextEx;
}
namespace Layout {
class IDocument;
}
namespace Media {
class IMedia;
}
namespace Media3D {
class I3D;
}
namespace NAV {
class INavPackage;
}
namespace OCF {
class IPackage;
}
namespace OOXML {
class IPackage;
}
namespace PALM {
class IPackage;
}
namespace PDF {
class IDocumentEx;
}
namespace Viewer {
class IViewer;
class IWinViewer;
} // namespace Viewer
namespace XHTML {
class IRichTextDocumentEx;
}
namespace XMP {
class IDocument;
}
namespace XPS {
class IPackageEx;
}
namespace ZIP {
class IPackage;
}
namespace ZUGFeRD {
class IInvoiceDocument;
class IInvoiceStream;
} // namespace ZUGFeRD

/// Objects arrive with one reference, which the caller's pointer holds. They belong to one thread at a time.
class IAppFactory {
public:
    virtual StreamPtr CreateMemoryStream() = 0;
    virtual StreamPtr OpenFileForReading(std::u16string_view path) = 0;
    /// Creates the file, or empties it. It can't be read, which signing asks for: save signed documents by their path.
    /// What was there is lost at once, even if nothing can be written: `ReplaceFile` keeps it.
    virtual StreamPtr CreateFileForWriting(std::u16string_view path) = 0;
    /// A stream whose position may lie behind its end, over one of the host's; see `platform/streams/ComStream.h`.
    virtual ISmartPtr<IComStream> CreateComStream(const StreamPtr& stream) = 0;
    /// Empty; load a file or add pages.
    virtual ISmartPtr<PDF::IDocumentEx> CreatePDFDocument() = 0;
    /// An empty one.
    virtual Graphics::RegionPtr CreateRegion() = 0;
    /// Without a target: `CreateBitmapTarget` binds a picture. See `graphics/contexts/DrawingContext.h`; either kind
    /// will do. Code 0x4007 for others.
    virtual ISmartPtr<Graphics::IDrawingContextEx> CreateDrawingContext(Graphics::ContextKind kind) = 0;

    /// A picture of these pixels, which are copied: rows from the top without gaps. Code 0x4007 for indexed formats.
    virtual ISmartPtr<Graphics::IBitmapDataEx> CreateStreamBitmap(std::uint32_t width, std::uint32_t height,
                                                                  Graphics::PixelFormat format, const void* pixels) = 0;
    /// The picture in a BMP, GIF, JPEG, JPEG 2000, JPEG XR, PNG or TIFF file. Code 0x4005 for what can't be read.
    virtual ISmartPtr<Graphics::IBitmapDataEx> CreateWICObject(const StreamPtr& file) = 0;
    /// A copy for drawing: `PixelBGRA32`, with colour key and alpha applied.
    virtual ISmartPtr<Graphics::IBitmapDataEx> CreateWICObjectEx(Graphics::IBitmapDataEx& picture) = 0;

    /// The strokes of an ink file; without data an empty drawing.
    virtual ISmartPtr<Graphics::IInkImageEx> CreateInkImage(const StreamPtr& data) = 0;
    virtual ISmartPtr<ITextDocument> CreateTextDocument() = 0;
    virtual ISmartPtr<XHTML::IRichTextDocumentEx> CreateRichTextDocument() = 0;
    /// Without a picture; see `composed/ImageDocument.h`.
    virtual ISmartPtr<IImageDocument> CreateImageDocument() = 0;
    virtual ISmartPtr<XPS::IPackageEx> CreateXPSPackage() = 0;
    virtual ISmartPtr<OOXML::IPackage> CreateOOXMLPackage() = 0;
    virtual ISmartPtr<OCF::IPackage> CreateEPUBPackage() = 0;
    virtual ISmartPtr<PALM::IPackage> CreateMOBIPackage() = 0;
    virtual ISmartPtr<FB::IPackage> CreateFB2Package() = 0;
    /// Reads ZIP archives.
    virtual ISmartPtr<ZIP::IPackage> CreateZipArchive() = 0;
    /// This one and the next two show pages of other documents, none at first; see `composed/`.
    virtual ISmartPtr<IFragmentDocument> CreateFragmentDocument() = 0;
    virtual ISmartPtr<ICompositeDocument> CreateCompositeDocument() = 0;
    virtual ISmartPtr<IAcquisitionDocument> CreateAcquisitionDocument() = 0;
    /// Without sheets; see `composed/sheets/Layout.h`.
    virtual ISmartPtr<Layout::IDocument> CreateLayoutDocument() = 0;
    /// Without a document, and without an invoice; see `metadata/invoices/`.
    virtual ISmartPtr<ZUGFeRD::IInvoiceDocument> CreateInvoiceDocument() = 0;
    virtual ISmartPtr<ZUGFeRD::IInvoiceStream> CreateInvoiceStream() = 0;
    /// Without text, fill and border.
    virtual ISmartPtr<XHTML::ITextBox> CreateXHTMLTextBox() = 0;
    /// Empty; see `codecs/packages/Navigator.h`.
    virtual ISmartPtr<NAV::INavPackage> CreateNavPackage() = 0;
    /// Without a packet; see `metadata/XMPDocument.h`.
    virtual ISmartPtr<XMP::IDocument> CreateXMPDocument() = 0;
    virtual ISmartPtr<Barcode::IBarcode> CreateBarcode(std::uint32_t kind) = 0;
    virtual ISmartPtr<Viewer::IViewer> CreateViewer() = 0;
    /// `parent` is the number of the host's window, `style` its flags.
    virtual ISmartPtr<Viewer::IWinViewer> CreateViewerWindow(const qv_rect& place, std::uintptr_t parent,
                                                             std::uint32_t style) = 0;
    /// Plays and records, see `media/Media.h`. It lives as long as the application object.
    virtual Media::IMedia* GetMediaService() = 0;
    /// Reads 3D artwork, see `media/scenes/Media3D.h`. It lives as long, too.
    virtual Media3D::I3D* GetMedia3DService() = 0;

    // Of these there is one each. They live as long as the application object.
    virtual Graphics::IColor& GetColorService() = 0;
    virtual Graphics::IMatrix& GetMatrixService() = 0;

    // For both see `codecs/cryptography/Certificates.h`.

    virtual ISmartPtr<ICryptoCert> CreateCryptoCert() = 0;
    virtual ISmartPtr<ICryptoKey> CreateCryptoKey() = 0;
    /// Those of the user's own store, to let him pick one.
    virtual std::vector<ISmartPtr<ICryptoCert>> ListUserCertificates() = 0;

    /// The file gets what `write` puts into the stream, as a whole or not at all: whatever fails, the old file stays as
    /// it was, and the error is thrown on.
    virtual void ReplaceFile(std::u16string_view path, const std::function<void(const StreamPtr& file)>& write) = 0;

protected:
    ~IAppFactory() = default;
};

} // namespace QV
