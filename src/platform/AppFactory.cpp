/*
 * Implements the factory's streams, files and regions by handing each call to the stream
 * functions, the file system or the region class, and keeps no state of its own.
 */
#include "platform/App.h"
#include "platform/files/FileSystem.h"
#include "platform/streams/ComStream.h"

namespace QV {

StreamPtr CAppFactory::CreateMemoryStream()
{
    // The `QV::` is needed: without it the name would mean this method, which would call itself
    // forever.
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

void CAppFactory::ReplaceFile(std::u16string_view path, const std::function<void(const StreamPtr& file)>& write)
{
    OS::SaveToFile(path, write, OS::Flush::OldFiles);
}

ISmartPtr<IComStream> CAppFactory::CreateComStream(const StreamPtr& stream)
{
    return QV::CreateComStream(stream);
}

Graphics::RegionPtr CAppFactory::CreateRegion()
{
    return MakeRef<Graphics::CRegion>();
}

} // namespace QV
