// What FB2 books keep beside their text: pictures, and titles that become a table of contents.
#pragma once

#include "platform/streams/Stream.h"

#include <string>
#include <string_view>

namespace QV {
class CRCOutline;
} // namespace QV
namespace QV::XML {
class Node;
} // namespace QV::XML

namespace QV::FB {

/// By which elements of the book name a target: "href", or "l:href" and the like.
std::u16string GetLinkAttributeName(const XML::Node& book);

/// The picture that a link such as "#cover.jpg" means; null when there is none.
StreamPtr OpenBinary(std::u16string_view link, const XML::Node& book);

/// Adds items for the titles of a body, one below the other as its sections are, and gives these sections an "id" if
/// they have none, so that the items lead there.
void BuildOutline(XML::Node& body, CRCOutline& parent);

} // namespace QV::FB
