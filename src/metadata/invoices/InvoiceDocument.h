// PDF files that carry an invoice: people read the pages, programs the XML beside them.
#pragma once

#include "metadata/invoices/Invoice.h"
#include "platform/documents/Document.h"
#include "platform/graphics/BitmapData.h"

namespace QV::ZUGFeRD {

enum class OpenStatus : std::uint32_t {
    Encrypted = 2,
    /// Or one that breaks the rules of PDF/A.
    NoMetadata = 3,
    /// The metadata don't say that the file is PDF/A-3, or not as they must which invoice it has.
    NotDescribed = 4,
    NotArchivable = 5,
    NotAttached = 6,
    NotReadable = 7,
    /// The metadata name another profile than the invoice.
    OtherProfile = 8,
    Valid = 10
};

/// Without a document until one is opened, made or given a page. Whatever is saved is PDF/A-3; code 0x4009 where a
/// document can't be.
class IInvoiceDocument : public IBaseDocument {
public:
    /// Null without a document. It belongs to this one.
    virtual IInvoice* GetInvoice() = 0;

    virtual OptionalText GetTitle() = 0;
    virtual void SetTitle(OptionalView text) = 0;
    virtual OptionalText GetSubject() = 0;
    virtual void SetSubject(OptionalView text) = 0;
    virtual OptionalText GetAuthor() = 0;
    virtual void SetAuthor(OptionalView text) = 0;
    virtual OptionalText GetCreator() = 0;
    virtual void SetCreator(OptionalView text) = 0;
    /// Conversions ask for PDF/A-3a where the document has a logical structure with content, else, and always with
    /// `WithoutTags`, for 3b.
    virtual std::uint32_t GetConversionFlags() const = 0;
    virtual void SetConversionFlags(std::uint32_t flags) = 0;
    static constexpr std::uint32_t WithoutTags = 1;

    /// Only a valid document stays. With `convert` it is made PDF/A again, whatever it says itself. Code 0x4007 unless
    /// the source is an `IStream`.
    virtual OpenStatus OpenStream(const ISmartPtr<ISequentialStream>& source, bool convert) = 0;
    virtual OpenStatus OpenFile(std::u16string_view path, bool convert) = 0;
    /// With a new invoice.
    virtual void CreateFromStream(const ISmartPtr<ISequentialStream>& pdf) = 0;
    virtual void CreateFromStreams(const ISmartPtr<ISequentialStream>& pdf, const StreamPtr& invoice) = 0;
    /// Converts a PDF document that the host has, and shares it. Without an invoice it gets a new one. Code 0x4007 for
    /// other documents, and for one that has an invoice.
    virtual void Attach(const ISmartPtr<IBaseDocument>& document, const StreamPtr& invoice) = 0;
    /// At the end, in its natural size.
    virtual void AddImagePage(const ISmartPtr<Graphics::IBitmapDataEx>& picture) = 0;
    virtual void SaveToStream(const ISmartPtr<ISequentialStream>& target) = 0;
    virtual void SaveToFile(std::u16string_view path) = 0;
};

} // namespace QV::ZUGFeRD
