#include "graphics/printing/PrintOutput.h"

#include "base/Unicode.h"
#include "platform/streams/ByteStreams.h"
#include "system/Printers.h"

namespace QV::Print {

namespace {

StreamPtr CreateFile()
{
    const ISmartPtr<ISmartStream> file = CreateMemoryStream();
    file->SetMemoryLimit(64 << 20);
    return file;
}

/// Half a file is of no use to anybody, so the stream gets it when it is complete.
class CStreamOutput final : public IPrintOutput {
public:
    explicit CStreamOutput(const StreamPtr& stream) : stream_(stream) {}
    StreamPtr BeginFile(const qv_size&) override { return file_ = CreateFile(); }
    bool CanHoldBoth(const qv_size&, const qv_size&) const override { return true; }
    void Finish() override
    {
        if (!file_) return;
        file_->Rewind();
        std::exchange(file_, nullptr)->CopyTo(*stream_, UINT64_MAX);
    }

private:
    StreamPtr stream_, file_;
};

/// A queue takes one paper a job, so a job with several papers becomes several. They are sent when all of them are
/// there.
class CQueueOutput final : public IPrintOutput {
public:
    explicit CQueueOutput(OS::SPrintJob job) : job_(std::move(job)) {}

    StreamPtr BeginFile(const qv_size& page) override
    {
        files_.push_back({page, CreateFile()});
        return files_.back().data;
    }
    bool CanHoldBoth(const qv_size& size, const qv_size& other) const override
    {
        // Pages may lie on their side.
        const auto sides = [](const qv_size& page) { return std::minmax({page.width, page.height}); };
        const auto [short1, long1] = sides(size);
        const auto [short2, long2] = sides(other);
        return std::fabs(short1 - short2) < 1 && std::fabs(long1 - long2) < 1;
    }
    void Finish() override
    {
        for (File& file : files_) {
            CStreamSource source(file.data);
            job_.paper = file.page;
            job_.file = &source;
            OS::Print(job_);
        }
        files_.clear();
    }

private:
    struct File {
        qv_size page;
        StreamPtr data;
    };

    OS::SPrintJob job_;
    std::vector<File> files_;
};

} // namespace

std::unique_ptr<IPrintOutput> OpenPrintJob(const SPrintTarget& target)
{
    if (target.output) return std::make_unique<CStreamOutput>(target.output);
    OS::SPrintJob job{ToUtf8(target.printer_name), ToUtf8(target.job_name), target.printer_settings, {}, {}};
    if (!OS::GetPrinterInfo(job.printer, job.settings)) return nullptr;
    return std::make_unique<CQueueOutput>(std::move(job));
}

} // namespace QV::Print
