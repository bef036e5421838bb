// What has come to a document since it was signed.
#pragma once

namespace QV::PDF {

class IDictionary;

/// From the catalogs of the signed state and of a later one. Besides time stamps of the document, which must not show
/// on a page, only the data that prove signatures later on may be new, and what every save renews: metadata and
/// version.
bool HasOnlyTimeStampsSince(IDictionary& signed_catalog, IDictionary& catalog);

} // namespace QV::PDF
