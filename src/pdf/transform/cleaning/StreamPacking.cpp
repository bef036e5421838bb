#include "pdf/transform/cleaning/StreamPacking.h"

#include "pdf/content/images/XOImage.h"
#include "pdf/core/objects/FilterParamsDom.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/transform/cleaning/ObjectList.h"
#include "platform/App.h"

namespace QV::PDF {

namespace {

class CStreamPacker {
public:
    CStreamPacker(IStreamObject& stream, std::uint32_t filters) : stream_(stream), filters_(filters) {}

    void Run()
    {
        steps_ = GetFilterSteps(stream_);
        if (!ChooseSteps()) return;
        const StreamPtr old_data = stream_.GetRawData();
        if (!old_data) return;
        // The name of a filter takes room as well.
        constexpr std::uint64_t name_size = 20;
        size_ = old_data->GetSize();
        if (steps_.empty() && size_ <= name_size) return;
        if (steps_.empty()) size_ -= name_size;

        const FilterStep* last = undone_ ? &steps_[undone_ - 1] : nullptr;
        Offer(Undo(old_data, false), nullptr);
        // Pictures and tables are shorter as differences, if somebody has found the right ones already.
        if (last && last->params && last->params->GetNumber("Predictor", 1) > 1)
            Offer(Undo(old_data, true), last->params);
        if (data_) SetEncodedData(stream_, data_, new_steps_);
    }

private:
    /// How many filters are to be undone. False when the stream stays as it is.
    bool ChooseSteps()
    {
        bool is_chosen = steps_.empty() && filters_ & 1, takes_pictures = false;
        std::size_t plain_count = 0;
        for (std::size_t index = 0; index < steps_.size(); ++index) {
            const ImageFilter filter = GetImageFilter(steps_[index].name);
            if (filter == ImageFilter::Unknown || filter == ImageFilter::Crypt) return false;
            const bool is_wanted = filters_ >> std::uint32_t(filter) & 1, is_plain = filter <= ImageFilter::RunLength;
            is_chosen |= is_wanted;
            takes_pictures |= is_wanted && !is_plain;
            if (is_plain && plain_count == index) ++plain_count;
            if (filter == ImageFilter::JPX && is_wanted && !HasOwnDescription()) return false;
        }
        undone_ = takes_pictures ? steps_.size() : plain_count;
        // Only such data can be read again whose meaning is in the file itself.
        const bool is_in_file = !stream_.GetRaw("F") && stream_.GetNameValue("Type") != "Metadata";
        return is_chosen && is_in_file && (undone_ || steps_.empty());
    }

    /// Otherwise the data alone say what the samples mean.
    bool HasOwnDescription() const
    {
        return stream_.Get("ColorSpace") && stream_.Get("BitsPerComponent") && !stream_.Get("SMaskInData");
    }

    StreamPtr Undo(StreamPtr data, bool keeps_differences) const
    {
        COutputBudget budget(CApp::Instance().GetSettings().GetStreamLimit());
        for (std::size_t index = 0; index < undone_; ++index) {
            const ISmartPtr<ISmartStream> output = CreateMemoryStream();
            constexpr std::uint64_t most_in_memory = 64 << 20;
            output->SetMemoryLimit(most_in_memory);
            if (keeps_differences && index + 1 == undone_) {
                Filters::CFilterParams params;
                params.SetInteger("EarlyChange", std::int32_t(steps_[index].params->GetNumber("EarlyChange", 1)));
                const std::unique_ptr<Filters::IFilter> filter = Filters::CreateFilter(steps_[index].name);
                filter->SetParams(&params);
                filter->SetBudget(&budget);
                filter->Decode(data, *output);
            } else {
                ApplyFilter(steps_[index], data, *output, &stream_, &budget);
            }
            data = output;
        }
        return data;
    }

    /// Takes these data if they are the shortest so far. `params` tell what is still to be undone in them.
    void Offer(const StreamPtr& plain, IDictionary* params)
    {
        Filters::CFilterParams best;
        best.SetInteger("Level", 9);
        const EncodingStep flate{"FlateDecode", &best, Copy(params)};
        const StreamPtr packed = EncodeData(plain, {&flate, 1});
        const bool is_packed = packed->GetSize() < plain->GetSize() || undone_ == steps_.size();
        const StreamPtr& data = is_packed ? packed : plain;
        if (data->GetSize() >= size_) return;
        size_ = data->GetSize();
        data_ = data;
        new_steps_.clear();
        if (is_packed) new_steps_.push_back({flate.filter, nullptr, flate.decode_params});
        for (std::size_t index = undone_; index < steps_.size(); ++index)
            new_steps_.push_back({steps_[index].name, nullptr, Copy(steps_[index].params)});
    }

    /// The old ones go with the list that they stand in.
    static IDictionary* Copy(IDictionary* params)
    {
        return params ? static_cast<IDictionary*>(params->Clone(params->GetFactory())) : nullptr;
    }

    IStreamObject& stream_;
    std::uint32_t filters_;
    std::vector<FilterStep> steps_;
    std::size_t undone_ = 0;
    /// Of the shortest data so far.
    std::uint64_t size_ = 0;
    StreamPtr data_;
    std::vector<EncodingStep> new_steps_;
};

} // namespace

void PackStreams(IDictionary& trailer, std::uint32_t filters)
{
    for (IObject* object : ListObjects(trailer)) {
        IStreamObject* stream = As<IStreamObject>(object);
        if (!stream) continue;
        try {
            CStreamPacker(*stream, filters).Run();
        } catch (const CException&) {
            Log::WriteLine(2, "A stream can't be packed, num=", stream->GetObjectNumber());
        }
    }
}

} // namespace QV::PDF
