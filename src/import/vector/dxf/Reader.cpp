#include "import/vector/dxf/Reader.h"

namespace QV::DXF {

void CDXFReader::SkipSection()
{
    do groups_.Require();
    while (!groups_.Is(0, "ENDSEC"));
}

void CDXFReader::ReadSection()
{
    groups_.Require();
    if (groups_.Is(2, "HEADER"))
        ReadHeaderSection(groups_, header_);
    else if (groups_.Is(2, "TABLES"))
        ReadTablesSection(groups_, tables_);
    else if (groups_.Is(2, "ENTITIES"))
        ReadEntities();
    else if (groups_.GetCode() == 2)
        SkipSection();
    else
        ThrowError(Error::InvalidFormat);
}

void CDXFReader::Read()
{
    groups_.Require();
    if (!groups_.Is(0, "SECTION")) ThrowError(Error::InvalidFormat);
    // Some files lack their last mark, and in some a section goes on behind its end.
    do {
        if (groups_.Is(0, "EOF")) return;
        if (groups_.Is(0, "SECTION")) ReadSection();
    } while (groups_.Next());
}

} // namespace QV::DXF
