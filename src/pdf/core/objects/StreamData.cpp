/*
 * Takes stream data through their filters in both directions. For reading, DecodeStream deciphers
 * the stored bytes, lets GetFilterSteps list the chain and applies one filter after the other
 * within a budget. For writing, EncodeData applies the filters from the last to the first, and
 * SetEncodedData then stores the bytes together with the entries that describe them.
 * WriteStreamData serves new data and may leave the packing to CLateFlate, whose plain data
 * DecodeStream can use directly. EncodeStream keeps the filters that a stream already has.
 */
#include "pdf/core/objects/StreamData.h"

#include "base/Numbers.h"
#include "codecs/filters/FlateFilter.h"
#include "pdf/core/Dom.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/FilterParamsDom.h"
#include "pdf/core/objects/LateFlate.h"
#include "platform/App.h"
#include "platform/Log.h"

namespace QV::PDF {

// The dictionary from the file wins; after it come values set on this object, and last the
// caller's default.
std::int32_t CFilterParamsDom::GetInteger(std::string_view name, std::int32_t otherwise) const
{
    const INumeric* number = dictionary_ ? dictionary_->GetNumeric(name) : nullptr;
    return number ? number->GetInteger() : CFilterParams::GetInteger(name, otherwise);
}

bool CFilterParamsDom::GetBoolean(std::string_view name, bool otherwise) const
{
    const IBoolean* value = dictionary_ ? dictionary_->GetBoolean(name) : nullptr;
    return value ? value->GetValue() : CFilterParams::GetBoolean(name, otherwise);
}

// Unlike the numbers, this has no second source: without a stream in the dictionary the result is
// null.
StreamPtr CFilterParamsDom::GetObject(std::string_view name) const
{
    IStreamObject* stream = dictionary_ ? dictionary_->GetStream(name) : nullptr;
    return stream ? stream->GetDecodedData() : nullptr;
}

// The steps hold views of the names and plain pointers to the parameters, so they are good only
// while those objects live. No filter gives an empty list; an array that is too long, or has an
// element that is no name, raises NotImplemented.
std::vector<FilterStep> GetFilterSteps(IDictionary& stream)
{
    IObject* filter = stream.Get("Filter");
    if (!filter) filter = stream.Get("F");
    IObject* params = stream.Get("DecodeParms");
    if (!params) params = stream.Get("DP");
    if (const IName* name = As<IName>(filter)) {
        // With a single name, only the first element of a parameter array can belong to it; an
        // empty array means no parameters.
        if (IArray* list = As<IArray>(params)) params = list->GetCount() ? list->Get(0) : nullptr;
        return {{name->GetName(), As<IDictionary>(params)}};
    }
    std::vector<FilterStep> steps;
    IArray* names = As<IArray>(filter);
    if (!names) return steps;
    if (names->GetCount() > Limits::FiltersOfStream) {
        Log::WriteLine(2, "Unknown filter.");
        ThrowError(Error::NotImplemented);
    }
    IArray* list = As<IArray>(params);
    for (std::uint32_t index = 0; index < names->GetCount(); ++index) {
        const IName* name = names->GetName(index);
        if (!name) ThrowError(Error::NotImplemented);
        // Parameters pair with filters by index, and their list may be shorter: with two filters
        // and one element, the second filter gets null.
        const bool has_params = list && index < list->GetCount();
        // Some writers give the parameters of a single filter without the array around them.
        IDictionary* own = has_params               ? list->GetDictionary(index)
                           : names->GetCount() == 1 ? As<IDictionary>(params)
                                                    : nullptr;
        steps.push_back({name->GetName(), own});
    }
    return steps;
}

static bool DecodesPictures(std::string_view name)
{
    return name == "DCTDecode" || name == "DCT" || name == "JPXDecode" || name == "JBIG2Decode" ||
           name == "CCITTFaxDecode" || name == "CCF";
}

void ApplyFilter(const FilterStep& step, const StreamPtr& input, IStream& output, IDictionary* image,
                 COutputBudget* budget)
{
    const std::unique_ptr<Filters::IFilter> filter = Filters::CreateFilter(step.name);
    CFilterParamsDom params(step.params);
    // The size goes to the picture filters alone, and only as a fallback for what the step's own
    // parameters say.
    if (image && DecodesPictures(step.name))
        for (const std::string_view key : {"Width", "Height"})
            if (const INumeric* value = image->GetNumeric(key)) params.SetInteger(key, value->GetInteger());
    filter->SetParams(&params);
    filter->SetBudget(budget);
    filter->Decode(input, output);
}

static ISmartPtr<ISmartStream> CreateScratchStream()
{
    ISmartPtr<ISmartStream> stream = CreateMemoryStream();
    stream->SetMemoryLimit(64 << 20);
    return stream;
}

StreamPtr CDom::GetStreamData(IStreamObject& stream)
{
    // Data that need no deciphering come back as the stream's own slot, not as a copy, and the
    // slot may be null, so the caller has to check.
    if (!stream.HasFlag(ObjectFlag::Enciphered) || !stream.GetDataSlot()) return stream.GetDataSlot();
    IStandardSecurityHandler* handler = security_.GetLoadedHandler();
    if (!handler) ThrowError(Error::DocSecurity);
    ICryptoFilter& filter = FindCryptFilter(*handler, stream);
    if (filter.IsIdentity()) return stream.GetDataSlot();
    const ISmartPtr<ISmartStream> plain = CreateScratchStream();
    // PDF's older ciphers mix the object and generation numbers into the key, so the ones that
    // belong to the enciphered bytes are needed.
    filter.ProcessStream(*stream.GetDataSlot(), *plain, stream.GetCipherNumber(), stream.GetCipherGeneration());
    plain->Rewind();
    return plain;
}

/// Pictures may take what their size asks for, with up to four colours of 16 bits.
static std::uint64_t GetPictureSize(IStreamObject& stream)
{
    constexpr double bytes_of_pixel = 8;
    if (stream.GetNameValue("Subtype") != "Image") return 0;
    // Worked in double, so that a huge width and height can't overflow an integer. A picture of
    // 1000 by 800 may take 6,400,000 bytes; the budget's default is the most, and a missing width
    // or height gives 0.
    const double size = stream.GetNumber("Width", 0) * stream.GetNumber("Height", 0) * bytes_of_pixel;
    return ClampTo<std::uint64_t>(std::min(size, double(COutputBudget::Default)));
}

/// What was packed by `WriteStreamData` and lies here as it was before, with a position of its own. Null for others.
static StreamPtr FindPlainData(IStream& data, std::span<const FilterStep> steps)
{
    const auto* late = dynamic_cast<const CLateFlate*>(&data);
    const StreamPtr plain = late ? late->GetPlainData() : nullptr;
    // The plain data count only while the dictionary still names the one filter they were packed
    // with. With another chain, the stored bytes have to be decoded as that chain says.
    const bool is_plain_flate = steps.size() == 1 && steps[0].name == "FlateDecode" && !steps[0].params;
    return plain && is_plain_flate ? CreateStreamSection(plain, 0, plain->GetSize()) : nullptr;
}

StreamPtr CDom::DecodeStream(IStreamObject& stream, bool copy, COutputBudget* budget)
{
    try {
        // Deciphering comes before the filters because PDF enciphers what the filters have made.
        StreamPtr data = GetStreamData(stream);
        if (!data) ThrowError(Error::InvalidParam);
        // Used when the caller brings no budget. The same budget goes to every step, rather than a
        // fresh one to each.
        COutputBudget own_budget(std::max(CApp::Instance().GetSettings().GetStreamLimit(), GetPictureSize(stream)));
        bool is_own = false;
        std::vector<FilterStep> steps = GetFilterSteps(stream);
        if (const StreamPtr plain = FindPlainData(*data, steps)) {
            (budget ? budget : &own_budget)->Take(plain->GetSize());
            data = plain;
            // Skips the loop below. `is_own` stays false, so a caller who wants a copy still gets
            // one.
            steps.clear();
        }
        for (const FilterStep& step : steps) {
            // The security handler has done its part already.
            if (step.name == "Crypt") continue;
            const ISmartPtr<ISmartStream> output = CreateScratchStream();
            ApplyFilter(step, data, *output, &stream, budget ? budget : &own_budget);
            data = output;
            is_own = true;
        }
        if (copy && !is_own) {
            const ISmartPtr<ISmartStream> output = CreateScratchStream();
            CopyStreamData(*data, *output);
            data = output;
        }
        data->Rewind();
        return data;
    } catch (const CException&) {
        Log::WriteLine(1, "Decode failed, stream obj =", stream.GetObjectNumber());
        throw;
    }
}

StreamPtr EncodeData(const StreamPtr& plain, std::span<const EncodingStep> steps)
{
    if (!plain) ThrowError(Error::InvalidParam);
    StreamPtr data = plain;
    // The steps are in decoding order, so encoding runs backwards: for ASCII85Decode and
    // FlateDecode, Flate packs first and ASCII85 wraps its output. The test comes before the
    // decrement, so index 0 is still handled and the loop ends after it.
    for (std::size_t index = steps.size(); index-- > 0;) {
        // The save enciphers.
        if (steps[index].filter == "Crypt") continue;
        const std::unique_ptr<Filters::IFilter> filter = Filters::CreateFilter(steps[index].filter);
        filter->SetParams(steps[index].params);
        const ISmartPtr<ISmartStream> output = CreateScratchStream();
        data->Rewind();
        filter->Encode(data, *output);
        data = output;
    }
    // Nothing was encoded, as there were no steps or only Crypt. The copy keeps the result apart
    // from the caller's stream.
    if (data == plain) {
        data = CreateScratchStream();
        CopyStreamData(*plain, *data);
    }
    data->Rewind();
    return data;
}

StreamPtr PackData(const StreamPtr& plain)
{
    const EncodingStep steps[] = {{"FlateDecode"}};
    return EncodeData(plain, steps);
}

void SetEncodedData(IStreamObject& stream, const StreamPtr& data, std::span<const EncodingStep> steps)
{
    CObjectStorage& storage = stream.GetFactory();
    const bool has_params =
        std::any_of(steps.begin(), steps.end(), [](const EncodingStep& step) { return step.decode_params; });
    stream.SetRawData(data);
    if (steps.empty()) {
        stream.Remove("Filter");
    } else if (steps.size() == 1) {
        stream.Set("Filter", storage.MakeName(steps[0].filter));
    } else {
        IArray* names = storage.MakeArray();
        // EncodeStream passes names that may come from the old entry, so the array is complete
        // before Set replaces that entry.
        for (const EncodingStep& step : steps) names->Add(storage.MakeName(step.filter));
        stream.Set("Filter", names);
    }
    if (!has_params) {
        stream.Remove("DecodeParms");
    } else if (steps.size() == 1) {
        stream.Set("DecodeParms", steps[0].decode_params);
    } else {
        // Readers pair parameters with filters by index, so a filter without any gets an empty
        // dictionary to keep the places right.
        IArray* params = storage.MakeArray();
        for (const EncodingStep& step : steps)
            params->Add(step.decode_params ? step.decode_params : storage.MakeDictionary());
        stream.Set("DecodeParms", params);
    }
    // Short names are for inline images, but some files use them here; "F" may be a file as well.
    if (stream.GetName("F") || stream.GetArray("F")) stream.Remove("F");
    stream.Remove("DP");
    // A save writes how long they really are.
    const auto* late = dynamic_cast<const CLateFlate*>(data.Get());
    // For data that are packed late the plain size stands here until then: 5000 plain bytes give
    // 5000.
    const StreamPtr plain = late ? late->GetPlainData() : nullptr;
    stream.Set("Length", storage.MakeNumber(double((plain ? plain : data)->GetSize())));
}

/// A filter's parameters without the predictor, which encoding does not apply. Several streams may share the old ones.
static IDictionary* DropPredictor(IDictionary* params)
{
    if (!params || !params->GetRaw("Predictor")) return params;
    auto* own = static_cast<IDictionary*>(params->Clone(params->GetFactory()));
    // Left in, this entry would make readers undo a prediction that was never applied.
    own->Remove("Predictor");
    // When Predictor was the only entry, null says that the filter has no parameters any more.
    return own->GetCount() ? own : nullptr;
}

void IDOMService::EncodeStream(IStreamObject& stream, const StreamPtr& plain, const Filters::IFilterParams* params)
{
    constexpr std::size_t most_filters = 2;
    try {
        const std::vector<FilterStep> filters = GetFilterSteps(stream);
        if (filters.size() > most_filters) ThrowError(Error::NotImplemented);
        std::vector<CFilterParamsDom> own_params;
        // The steps keep pointers into this vector. Without the reserved room, growing for the
        // second filter could move the first element and leave its pointer dangling.
        own_params.reserve(filters.size());
        std::vector<EncodingStep> steps;
        for (const FilterStep& filter : filters) {
            IDictionary* decode_params = DropPredictor(filter.params);
            own_params.emplace_back(decode_params);
            // Parameters from the caller replace those of every encoder, while readers still get
            // the stream's own ones.
            steps.push_back({filter.name, params ? params : &own_params.back(), decode_params});
        }
        SetEncodedData(stream, EncodeData(plain, steps), steps);
    } catch (const CException&) {
        Log::WriteLine(1, "Encode stream failed!");
        throw;
    }
}

IStreamObject* WriteStreamData(IDOMService& service, const StreamPtr& plain, IStreamObject* stream,
                               Compression compression)
{
    if (!plain) ThrowError(Error::InvalidParam);
    // The filter's own bytes would make the shortest data longer.
    constexpr std::uint64_t worth_packing = 11;
    const EncodingStep flate{"FlateDecode"};
    // So 10 bytes stay plain and 11 are packed. The span below covers one step or none to match,
    // which keeps the stored bytes and the named filter in agreement.
    const bool is_packed = compression == Compression::Flate && plain->GetSize() >= worth_packing;
    const std::span<const EncodingStep> steps(&flate, is_packed ? 1 : 0);
    StreamPtr data = is_packed ? CLateFlate::Create(plain) : nullptr;
    // Without packing this only copies; where CLateFlate gives null, it packs at once.
    if (!data) data = EncodeData(plain, steps);
    // Made only after encoding, so a failure there leaves no empty stream behind, and an old one
    // keeps its bytes.
    if (!stream) stream = service.GetObjectStorage().MakeStream(nullptr);
    SetEncodedData(*stream, data, steps);
    return stream;
}

} // namespace QV::PDF
