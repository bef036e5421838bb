#include "base/Unicode.h"
#include "platform/App.h"
#include "platform/ClusterHeap.h"
#include "platform/files/FileSystem.h"
#include "platform/streams/ComStream.h"
#include "platform/streams/StreamReaders.h"

#include "TestTools.h"

#include <grp.h>
#include <random>
#include <sys/stat.h>
#include <unistd.h>

using namespace QV;
using namespace Tools;

namespace {

/// The same random operations on a stream and on a plain byte string.
void CompareWithBytes(IStream& stream, std::uint32_t seed)
{
    std::mt19937 random(seed);
    std::string model;
    std::uint64_t position = 0;
    for (int step = 0; step < 2000; ++step) {
        const std::uint32_t count = random() % 700;
        switch (random() % 5) {
        case 0:
        case 1: {
            const std::string data(count, char(random()));
            stream.Write(data.data(), count);
            if (model.size() < position + count) model.resize(position + count);
            model.replace(position, count, data);
            position += count;
            break;
        }
        case 2: {
            std::string data(count + 1, '\0');
            const std::uint32_t got = stream.Read(data.data(), count);
            ASSERT_EQ(data.substr(0, got), model.substr(position, count));
            position += got;
            break;
        }
        case 3: {
            const auto origin = SeekOrigin(1 + random() % 4);
            stream.Seek(count, origin);
            position = ResolveSeek(position, model.size(), count, origin);
            break;
        }
        case 4: {
            const std::uint64_t size = model.size() - std::min<std::uint64_t>(model.size(), count % 50);
            stream.SetSize(size);
            model.resize(size);
            position = std::min(position, size);
            break;
        }
        }
        ASSERT_EQ(stream.GetPosition(), position);
        ASSERT_EQ(stream.GetSize(), model.size());
    }
    EXPECT_EQ(ReadAll(stream), model);
}

StreamPtr MakeBytes(std::size_t size)
{
    std::string bytes(size, '\0');
    for (std::size_t index = 0; index < size; ++index) bytes[index] = char(index * 7 + index / 256);
    return CreateMemoryStream(bytes.data(), bytes.size());
}

} // namespace

TEST(Stream, AllKindsAgreeWithPlainBytes)
{
    CompareWithBytes(*CreateMemoryStream(), 1);
    CompareWithBytes(*CreateTempFileStream(), 2);
    const ISmartPtr<ISmartStream> spilling = CreateMemoryStream();
    spilling->SetMemoryLimit(3000);
    CompareWithBytes(*spilling, 3);
    std::uint32_t length;
    EXPECT_EQ(spilling->GetDirectBuffer(length, 0), nullptr);
}

TEST(Stream, SectionGivesWhatItsSourceHas)
{
    const StreamPtr source = MakeBytes(120);
    const ISmartPtr<ISmartStream> section = CreateStreamSection(source, 50, 100);
    EXPECT_EQ(section->GetSize(), 100u);
    EXPECT_EQ(ReadAll(*section), ReadAll(*source).substr(50));
    EXPECT_EQ(CodeOf([&] { section->Write("x", 1); }), Error::Library);
    const StreamPtr copy = CreateMemoryStream();
    CopyStreamData(*section, *copy);
    EXPECT_EQ(copy->GetSize(), 70u);
    EXPECT_EQ(ReadAll(*CreateStreamSection(source, 500, 10)), "");
}

TEST(Stream, IteratorWalksMemoryAndFilesAlike)
{
    const StreamPtr memory = MakeBytes(3'000'000);
    const StreamPtr file = CreateTempFileStream();
    CopyStreamData(*memory, *file);
    const std::string bytes = ReadAll(*memory);
    for (const StreamPtr& stream : {memory, file}) {
        CStreamIterator iterator(stream, 0);
        std::mt19937 random(5);
        std::uint64_t position = 0;
        for (int step = 0; step < 3000; ++step) {
            const std::uint32_t distance = random() % 100'000;
            const bool forward = random() % 2;
            const auto move = [&] { forward ? iterator.Advance(distance) : iterator.Back(distance); };
            if (forward ? position + distance > bytes.size() : distance > position) {
                ASSERT_EQ(CodeOf(move), Error::OutOfRange);
            } else {
                move();
                position = forward ? position + distance : position - distance;
            }
            ASSERT_EQ(iterator.GetPosition(), position);
            ASSERT_EQ(iterator.PeekByte(), position < bytes.size() ? std::uint8_t(bytes[position]) : 0);
        }
    }
}

TEST(Stream, IteratorNoticesThatMemoryMoved)
{
    const StreamPtr stream = CreateMemoryStream("abc", 3);
    CStreamIterator iterator(stream, 0);
    EXPECT_EQ(iterator.Next(), 'a');
    stream->Seek(3);
    const std::string more(1'000'000, 'z');
    stream->Write(more.data(), std::uint32_t(more.size()));
    EXPECT_EQ(iterator.Next(), 'b');
    iterator.Advance(1000);
    EXPECT_EQ(iterator.PeekByte(), 'z');
}

TEST(Stream, IteratorFollowsAStreamThatSpills)
{
    const ISmartPtr<ISmartStream> stream = CreateMemoryStream("abcdef", 6);
    CStreamIterator iterator(stream, 0);
    EXPECT_EQ(iterator.Next(), 'a');
    stream->SetMemoryLimit(3);
    EXPECT_EQ(iterator.Next(), 'b');
    stream->MoveToMemory();
    EXPECT_EQ(iterator.Next(), 'c');
}

TEST(Stream, IteratorEndsWhereASectionHasNoMoreBytes)
{
    CStreamIterator iterator(CreateStreamSection(MakeBytes(120), 118, 1ull << 40), 0);
    iterator.Next();
    iterator.Next();
    EXPECT_TRUE(iterator.IsAtEnd());
    EXPECT_EQ(CodeOf([&] { iterator.Next(); }), Error::OutOfRange);
}

TEST(Stream, CopiesWithinOneStream)
{
    for (const std::uint32_t limit : {0u, 150u, 1000u}) {
        const ISmartPtr<ISmartStream> stream = CreateMemoryStream(std::string(100, 'x').data(), 100);
        stream->SetMemoryLimit(limit);
        stream->Seek(100);
        CopyStreamRange(*CreateStreamSection(stream, 0, 100), *stream, 100);
        EXPECT_EQ(ReadAll(*stream), std::string(200, 'x')) << limit;
    }
}

TEST(Stream, WindowsLeaveTheirSourceWhereItStands)
{
    for (const bool on_file : {false, true}) {
        const StreamPtr source = MakeStream("0123456789", on_file);
        source->Seek(7);
        const StreamPtr window = CreateStreamSection(CreateStreamSection(source, 1, 8), 1, 4);
        EXPECT_EQ(ReadAll(*window), "2345");
        EXPECT_EQ(CStreamIterator(window, 2).Next(), '4');
        EXPECT_EQ(source->GetPosition(), 7u) << on_file;
    }
}

TEST(Stream, IteratorsSeeWhatIsOverwrittenAhead)
{
    const auto check = [](const StreamPtr& stream, const StreamPtr& read) {
        CStreamIterator iterator(read, 0);
        EXPECT_EQ(iterator.Next(), 'a');
        stream->Seek(1);
        stream->Write("B", 1);
        EXPECT_EQ(iterator.Next(), 'B');
        stream->SetSize(2);
        EXPECT_TRUE(iterator.IsAtEnd());
    };
    for (const bool on_file : {false, true}) {
        const StreamPtr stream = MakeStream("abc", on_file);
        check(stream, stream);
        const StreamPtr other = MakeStream("abc", on_file);
        check(other, CreateStreamSection(other, 0, 3));
    }
    const ISmartPtr<ISmartStream> spilled = CreateMemoryStream("abc", 3);
    spilled->SetMemoryLimit(1);
    check(spilled, spilled);
}

TEST(Stream, HostsMayAnswerLessThanIsAskedFor)
{
    struct CHesitant final : CRefCounter<IStream> {
        std::uint64_t GetSize() override { return data->GetSize(); }
        void Rewind() override { data->Rewind(); }
        std::uint32_t Read(void* buffer, std::uint32_t count) override
        {
            return data->Read(buffer, std::min(count, 3u));
        }
        std::uint32_t Write(const void* bytes, std::uint32_t count) override { return data->Write(bytes, count); }
        std::uint64_t GetPosition() override { return data->GetPosition(); }
        void Seek(std::uint64_t distance, SeekOrigin origin) override { data->Seek(distance, origin); }
        void SetSize(std::uint64_t size) override { data->SetSize(size); }
        void CopyTo(IStream& target, std::uint64_t count) override { data->CopyTo(target, count); }
        std::uint8_t* GetDirectBuffer(std::uint32_t&, std::uint64_t) override { return nullptr; }
        StreamPtr data = MakeStream("0123456789");
    };
    const StreamPtr host = MakeRef<CHesitant>();
    char bytes[11] = "";
    EXPECT_EQ(TakeHostStream(host)->Read(bytes, 11), 10u);
    EXPECT_STREQ(bytes, "0123456789");
    EXPECT_EQ(CreateStreamSection(host, 1, 8)->Read(bytes, 8), 8u);
    EXPECT_EQ(host->GetPosition(), 10u);
    // Eight rows of one pixel each, read as one block.
    const auto picture = CApp::Instance().CreateBitmap(1, 8, Graphics::PixelGrey8, host);
    std::vector<std::uint8_t> pixels(32);
    picture->ReadBGRA(0, 0, 1, 8, pixels);
    EXPECT_EQ(pixels[28], '7');
}

TEST(Stream, ViewsForOtherThreadsStayAsTheyWere)
{
    for (const std::uint32_t limit : {0u, 1000u}) {
        const ISmartPtr<ISmartStream> stream = CreateMemoryStream("0123456789", 10);
        stream->SetMemoryLimit(limit);
        const StreamPtr view = CreateStreamView(*CreateStreamSection(stream, 2, 5));
        stream->Rewind();
        EXPECT_EQ(view->GetPosition(), 0u);
        EXPECT_EQ(ReadAll(*view), "23456");
    }
}

TEST(Stream, ComStreamsGoBehindTheirEnd)
{
    const ISmartPtr<IComStream> stream = CreateComStream(MakeStream("abc"));
    char byte;
    stream->Seek(5);
    EXPECT_EQ(stream->Read(&byte, 1), 0u);
    EXPECT_EQ(CodeOf([&] { stream->CopyTo(*CreateMemoryStream(), 1); }), Error::InvalidParam);
    stream->Write("z", 1);
    EXPECT_EQ(ReadAll(*stream), std::string("abc\0\0z", 6));
    stream->Seek(2, SeekOrigin::End);
    EXPECT_EQ(stream->GetPosition(), 4u);
}

TEST(Files, ErrorsTellWhatHappened)
{
    OS::CFileSystem& files = OS::CFileSystem::Instance();
    EXPECT_EQ(CodeOf([&] { files.OpenFile(u"/no/such/file", OS::OpenMode::Existing); }), Error::PathNotFound);
    EXPECT_EQ(CodeOf([&] { files.OpenFile(u"/tmp", OS::OpenMode::Existing); }), Error::AccessDenied);
    EXPECT_EQ(CodeOf([&] { files.OpenFile(u"", OS::OpenMode::Existing); }), Error::InvalidParam);
    const StreamPtr full = files.OpenFile(u"/dev/full", OS::OpenMode::Existing, OS::WriteAccess);
    EXPECT_EQ(CodeOf([&] { full->Write("x", 1); }), Error::OutOfSpace);
    files.SetTempFilesEnabled(false);
    EXPECT_EQ(CreateTempFileStream(), nullptr);
    // What a pipe delivers needs none.
    const CTempFolder folder;
    ASSERT_TRUE(folder.Run("mkfifo pipe && (sh -c 'echo -n text > pipe' >/dev/null 2>&1 &)"));
    EXPECT_EQ(ReadAll(*files.OpenFile(FromUtf8(folder / "pipe"), OS::OpenMode::Existing)), "text");
    files.SetTempFilesEnabled(true);
}

TEST(Files, SavingFollowsLinksToFilesThatAreNotThereYet)
{
    const CTempFolder folder;
    ASSERT_TRUE(folder.Run("mkdir far && ln -s second first && ln -s far/new second && ln -s circle circle"));
    const auto save = [&](const std::string& name) {
        OS::SaveToFile(FromUtf8(folder / name), [](const StreamPtr& stream) { stream->Write("x", 1); });
    };
    save("first");
    EXPECT_EQ(folder.Read("far/new"), "x");
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "first") && std::filesystem::is_symlink(folder / "second"));
    EXPECT_NE(CodeOf([&] { save("circle"); }), 0u);
}

TEST(Files, SavingIntoPipesWithoutAName)
{
    int ends[2];
    ASSERT_EQ(::pipe(ends), 0);
    OS::SaveToFile(u"/dev/fd/" + FromUtf8(std::to_string(ends[1])),
                   [](const StreamPtr& stream) { stream->Write("text", 4); });
    ::close(ends[1]);
    char text[8];
    EXPECT_EQ(::read(ends[0], text, sizeof text), 4);
    ::close(ends[0]);
}

TEST(Files, WhatIsReadCannotBeOverwritten)
{
    OS::CFileSystem& files = OS::CFileSystem::Instance();
    const std::u16string name = files.GetTempFolder() + u"locked";
    files.OpenFile(name, OS::OpenMode::Create, OS::WriteAccess)->Write("old", 3);
    const StreamPtr reader = files.OpenFile(name, OS::OpenMode::Existing);
    EXPECT_EQ(CodeOf([&] { files.OpenFile(name, OS::OpenMode::Create, OS::WriteAccess); }), Error::AccessDenied);
    EXPECT_EQ(ReadAll(*reader), "old");
    EXPECT_TRUE(files.DeleteFile(name));
    EXPECT_FALSE(files.DeleteFile(name));
}

TEST(Files, SavingReplacesWholeOrNotAtAll)
{
    OS::CFileSystem& files = OS::CFileSystem::Instance();
    const std::u16string name = files.GetTempFolder() + u"saved";
    OS::SaveToFile(name, [](const StreamPtr& stream) { stream->Write("first", 5); });
    ASSERT_EQ(chmod(OS::ToSystemPath(name).c_str(), 0640), 0);
    const StreamPtr reader = files.OpenFile(name, OS::OpenMode::Existing);
    const auto fail_half_way = [&] {
        OS::SaveToFile(name, [](const StreamPtr& stream) {
            stream->Write("sec", 3);
            ThrowError(Error::OutOfSpace);
        });
    };
    EXPECT_EQ(CodeOf(fail_half_way), Error::OutOfSpace);
    EXPECT_EQ(ReadAll(*files.OpenFile(name, OS::OpenMode::Existing)), "first");
    const StreamPtr saved = OS::SaveToFile(name, [](const StreamPtr& stream) { stream->Write("second", 6); });
    EXPECT_EQ(ReadAll(*files.OpenFile(name, OS::OpenMode::Existing)), "second");
    EXPECT_EQ(ReadAll(*saved), "second");
    EXPECT_EQ(ReadAll(*reader), "first");
    struct stat status;
    ASSERT_EQ(stat(OS::ToSystemPath(name).c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    files.DeleteFile(name);
}

TEST(Files, WhatAColleagueSavesStaysWithTheGroup)
{
    if (geteuid() != 0) GTEST_SKIP() << "only the administrator can become somebody else";
    constexpr gid_t team = 2000;
    constexpr uid_t ada = 2001, ben = 2002;
    const CTempFolder folder;
    const std::string file = folder.Write("plan", "first");
    ASSERT_EQ(chown((folder / "").c_str(), ada, team), 0);
    ASSERT_EQ(chmod((folder / "").c_str(), 0770), 0);
    ASSERT_EQ(chown(file.c_str(), ada, team), 0);
    ASSERT_EQ(chmod(file.c_str(), 0660), 0);
    const auto save_as_ben = [&] {
        if (setgroups(1, &team) != 0 || setgid(ben) != 0 || setuid(ben) != 0) _exit(1);
        OS::SaveToFile(FromUtf8(file), [](const StreamPtr& stream) { stream->Write("second", 6); });
        _exit(0);
    };
    ASSERT_EXIT(save_as_ben(), testing::ExitedWithCode(0), "");
    struct stat status;
    ASSERT_EQ(stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_uid, ben);
    EXPECT_EQ(status.st_gid, team);
    EXPECT_EQ(status.st_mode & 0777, 0660u);
}

TEST(ClusterHeap, DestroysInOrderOfCreation)
{
    static std::vector<int> gone;
    struct Noted {
        explicit Noted(int which) : number(which) {}
        ~Noted() { gone.push_back(number); }
        int number;
    };
    {
        OS::CClusterHeap heap(2);
        for (int number = 0; number < 3; ++number) heap.New<Noted>(number);
        void* large = heap.Alloc(50'000'000);
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(large) % 16, 0u);
        EXPECT_EQ(CodeOf([&] { heap.Alloc(~std::size_t(0) - 3); }), Error::OutOfMemory);
    }
    EXPECT_EQ(gone, (std::vector{0, 1, 2}));
}

TEST(ClusterHeap, OutlivesRequestsThatCannotBeMet)
{
    OS::CClusterHeap heap(2);
    while (heap.GetReservedSize() < 8 * 50'000'000ull) heap.Alloc(50'000'000);
    const std::uint64_t reserved = heap.GetReservedSize();
    for (int count = 0; count < 70; ++count)
        ASSERT_EQ(CodeOf([&] { heap.Alloc(~std::size_t(0) / 4); }), Error::OutOfMemory);
    for (int count = 0; count < 100; ++count) heap.Alloc(100'000);
    EXPECT_LT(heap.GetReservedSize(), reserved + 100'000'000);
}
