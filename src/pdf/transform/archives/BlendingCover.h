// Pages for programs that know no transparency.
#pragma once

namespace QV::PDF {

class IPageEx;

/// Covers all that blends with what lies below by a picture of how the page looks there. Text under the picture can
/// still be found. What made it blend stays and has to be taken out afterwards: nobody sees the difference then.
/// Annotations that blend become part of the content first, but for links, and for fields, which show pictures of
/// themselves from then on. False when nothing does. Code 0x4005, and no picture, where not all can be drawn in
/// the time that a page has.
bool CoverBlending(IPageEx& page);

} // namespace QV::PDF
