// How a PDF file carries an invoice: as an attached file, and in what its metadata say of that.
#pragma once

#include "metadata/invoices/InvoiceDocument.h"

namespace QV::PDF {
class CDocProps;
class IFileRef;
} // namespace QV::PDF

namespace QV::ZUGFeRD {

class CInvoiceStream;

/// `Valid` when the metadata say all that they must; `profile` then gets 1 basic, 2 comfort or 3 extended.
OpenStatus CheckPacket(PDF::CDocProps& document, std::uint32_t& profile);
/// Keeps all else that the metadata say, if they can be read.
void WritePacket(PDF::CDocProps& document, std::uint32_t profile);

bool HasInvoice(PDF::CDocProps& document);
/// Null unless it is attached as it must be.
ISmartPtr<PDF::IFileRef> FindAttachedInvoice(PDF::CDocProps& document);
/// Puts it into the place of the one that is there, if any.
void EmbedInvoice(PDF::CDocProps& document, CInvoiceStream& invoice);

} // namespace QV::ZUGFeRD
