// What has come to a document since it was signed.
#pragma once

namespace QV::PDF {

class CDocProps;

/// Between the signed state and a later one. Besides time stamps of the document, which must not show on a page, only
/// the data that prove signatures later on may be new, and what every save renews: version, producer, dates and
/// identity of the file. A form that had no defaults for its texts may get them while nothing is drawn with them.
bool HasOnlyTimeStampsSince(CDocProps& signed_state, CDocProps& later_state);

} // namespace QV::PDF
