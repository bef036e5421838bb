// What archives ask of JPEG 2000 pictures.
#pragma once

#include <string_view>

namespace QV::PDF {

/// Whether they take a file as it is: with one, three or four colours of one depth. Without a colour space in the
/// document, it has to say in a usual way what these mean.
bool IsArchiveJpx(std::string_view file, bool has_color_space);

} // namespace QV::PDF
