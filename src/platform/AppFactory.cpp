#include "platform/App.h"
#include "platform/FileSystem.h"

namespace QV {

StreamPtr CAppFactory::CreateMemoryStream()
{
    return QV::CreateMemoryStream();
}

StreamPtr CAppFactory::OpenFileForReading(std::u16string_view path)
{
    return OS::CFileSystem::Instance().OpenFile(path, OS::OpenMode::Existing, OS::ReadAccess);
}

StreamPtr CAppFactory::CreateFileForWriting(std::u16string_view path)
{
    return OS::CFileSystem::Instance().OpenFile(path, OS::OpenMode::Create, OS::WriteAccess);
}

Graphics::RegionPtr CAppFactory::CreateRegion()
{
    return MakeRef<Graphics::CRegion>();
}

} // namespace QV
