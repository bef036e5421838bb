// What tests of several folders need: files that vanish, and the programs that judge our files.
#pragma once

#include "platform/streams/Stream.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

namespace Tools {

/// A folder that is deleted with everything in it.
class CTempFolder {
public:
    CTempFolder()
    {
        std::string name = (std::filesystem::temp_directory_path() / "velantro-test-XXXXXX").string();
        if (!::mkdtemp(name.data())) std::abort();
        path_ = name;
    }
    ~CTempFolder()
    {
        std::error_code ignored;
        std::filesystem::remove_all(path_, ignored);
    }
    CTempFolder(const CTempFolder&) = delete;
    CTempFolder& operator=(const CTempFolder&) = delete;

    std::string operator/(const std::string& name) const { return (path_ / name).string(); }
    std::string Write(const std::string& name, std::string_view data) const
    {
        std::ofstream(path_ / name, std::ios::binary) << data;
        return *this / name;
    }
    std::string Read(const std::string& name) const
    {
        std::ifstream file(path_ / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    /// Runs a shell command in the folder; its messages are in `output`.
    bool Run(const std::string& command) const
    {
        output.clear();
        std::FILE* pipe = ::popen(("cd '" + path_.string() + "' && { " + command + "; } 2>&1 </dev/null").c_str(), "r");
        if (!pipe) return false;
        char buffer[4096];
        while (const std::size_t read = std::fread(buffer, 1, sizeof buffer, pipe)) output.append(buffer, read);
        return ::pclose(pipe) == 0;
    }
    mutable std::string output;

private:
    std::filesystem::path path_;
};

inline QV::StreamPtr MakeStream(std::string_view data, bool on_file = false)
{
    const QV::StreamPtr memory = QV::CreateMemoryStream(data.data(), data.size());
    if (!on_file) return memory;
    const QV::StreamPtr file = QV::CreateTempFileStream();
    QV::CopyStreamData(*memory, *file);
    return file;
}

inline std::string ReadAll(QV::ISequentialStream& stream)
{
    std::string data;
    char buffer[4096];
    stream.Rewind();
    while (const std::uint32_t read = stream.Read(buffer, sizeof buffer)) data.append(buffer, read);
    return data;
}

/// A disk that is full after some bytes.
class CFullDisk final : public QV::CRefCounter<QV::IStream> {
public:
    explicit CFullDisk(std::uint64_t room) : room_(room) {}
    std::uint64_t GetSize() override { return memory_->GetSize(); }
    void Rewind() override { memory_->Rewind(); }
    std::uint32_t Read(void* buffer, std::uint32_t count) override { return memory_->Read(buffer, count); }
    std::uint32_t Write(const void* data, std::uint32_t count) override
    {
        if (memory_->GetPosition() + count > room_) QV::ThrowError(QV::Error::OutOfSpace);
        return memory_->Write(data, count);
    }
    std::uint64_t GetPosition() override { return memory_->GetPosition(); }
    void Seek(std::uint64_t distance, QV::SeekOrigin origin) override { memory_->Seek(distance, origin); }
    void SetSize(std::uint64_t size) override { memory_->SetSize(size); }
    void CopyTo(QV::IStream& target, std::uint64_t count) override { memory_->CopyTo(target, count); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override
    {
        return memory_->GetDirectBuffer(length, position);
    }

private:
    QV::StreamPtr memory_ = QV::CreateMemoryStream();
    std::uint64_t room_;
};

/// The code of the exception that an action throws; 0 for none.
template<class Action>
std::uint32_t CodeOf(Action action)
{
    try {
        action();
    } catch (const QV::CException& error) {
        return error.GetCode();
    }
    return 0;
}

} // namespace Tools
