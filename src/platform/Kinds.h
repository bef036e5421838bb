// What an object says it is: the answer of `IRefObject::GetKind`.
#pragma once

#include <cstdint>

namespace QV {

// Gives each kind of object a fixed number that fits the 32-bit answer of `GetKind`. The values
// are written out and have gaps, such as 8 and 10, so a new entry needs a number of its own and
// must not shift the others: the smart streams answer a plain 3 for `KindStream`. Of the run from
// 19 to 23 only the two ends have names, so 20 to 22 can only be met by comparing with both.
enum Kind : std::uint32_t {
    KindDocumentScripts = 0,
    KindDefault = 1,
    KindText = 2,
    KindStream = 3,
    KindKey = 4,
    KindCertificate = 5,
    KindBitmap = 6,
    KindRegion = 7,
    KindDrawingContext = 9,
    KindPDFDocument = 11,
    KindPage = 12,
    KindXObject = 13,
    KindImageList = 14,
    KindFont = 15,
    KindOutlineItem = 18,
    KindFieldFirst = 19,
    KindFieldLast = 23,
    KindAnnotation = 24,
    KindDestination = 25,
    KindEmbeddedFiles = 26,
    KindPartDocument = 27,
    KindPortfolioNavigator = 29,
    KindSearch = 32,
    KindInvoiceDocument = 33,
    KindXPSPackage = 34,
    KindXPSDocument = 35,
    KindDynamicComment = 40,
    KindImageDocument = 41,
    KindFragmentDocument = 42,
    KindPlayer = 43,
    KindRichContent = 44,
    KindTrunk = 45,
    KindCompositeDocument = 46,
    KindTextDocument = 47,
    KindAcquisitionDocument = 48,
    KindLayoutDocument = 49,
    KindMetadata = 51,
    KindRichTextDocument = 52,
    KindOOXMLDocument = 53,
    KindHTMLFirst = 998,
    KindHTMLLast = 999,
    KindControl = 0x2000,
    KindTextSelection = 0x2001,
    KindDecorationDocument = 0x4010
};

} // namespace QV
