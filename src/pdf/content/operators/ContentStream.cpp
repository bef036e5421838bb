/*
 * Keeps content as a list of operators that lie in shared heaps, and turns decoded data into that
 * list and the list back into bytes. Loading puts the data into a reader, which `ReadMore` drains
 * at once or in portions; when it is done or fails, it is dropped and the flags tell how good the
 * list is. The list holds bare pointers, so operators of another stream need that stream's heap
 * kept as well. `GetContentData` joins the parts of a page before any reading starts.
 */
#include "pdf/content/operators/ContentStream.h"

#include "pdf/content/operators/ContentReader.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/Limits.h"
#include "pdf/core/document/CutPages.h"
#include "pdf/core/writing/StreamWriter.h"
#include "platform/Log.h"

namespace QV::PDF::Content {

CContentStream::CContentStream() : heap_(std::make_shared<OS::CClusterHeap>(4, 256)) {}

CContentStream::CContentStream(const std::shared_ptr<OS::CClusterHeap>& heap) : heap_(heap) {}

CContentStream::~CContentStream() = default;

bool CContentStream::Load(const StreamPtr& data, IDictionary* resources)
{
    if (data) reader_ = std::make_unique<CContentReader>(data, *heap_, resources);
    // Most forms hold a handful, and pages have thousands of them.
    if (operators_.empty()) operators_.reserve(8);
    ReadMore(0);
    return is_valid_;
}

bool CContentStream::LoadContents(IObject* contents, IDictionary* resources)
{
    BeginContents(contents, resources);
    ReadMore(0);
    return is_valid_;
}

void CContentStream::BeginContents(IObject* contents, IDictionary* resources)
{
    bool is_complete = true;
    const StreamPtr data = GetContentData(contents, &is_complete);
    if (data) reader_ = std::make_unique<CContentReader>(data, *heap_, resources);
    // An earlier failure sticks: sound data appended later don't make the list valid again.
    is_valid_ = is_valid_ && is_complete;
}

bool CContentStream::ReadMore(std::uint32_t operators)
{
    if (!reader_) return false;
    try {
        if (reader_->ReadOperators(operators_, operators)) return true;
        is_valid_ = is_valid_ && reader_->IsSound();
        has_oddities_ |= reader_->HasOddities();
    } catch (const CException& error) {
        // Lack of memory goes on to the caller. Other errors only end the reading, and nothing
        // here takes back the operators already listed.
        if (error.GetCode() == Error::OutOfMemory) throw;
        is_valid_ = false;
    }
    // To be asked before the reader is dropped, as it alone knows why it stopped.
    is_cut_off_ |= !is_valid_ && reader_->IsTooLarge();
    reader_.reset();
    if (!is_valid_) Log::WriteLine(2, "Invalid content stream");
    return false;
}

COperandDict* CContentStream::MakeOperandDict(IDictionary& dictionary)
{
    return MakeOperand(*heap_, &dictionary).GetDictionary();
}

void CContentStream::AddDashes(std::span<const float> dashes, double phase)
{
    COperandArray* array = heap_->New<COperandArray>();
    for (const float dash : dashes) array->Add(*heap_, COperand(dash));
    Add<Operator_d>(array, phase);
}

void CContentStream::AddText(std::span<const TextItem> items)
{
    COperandArray* array = heap_->New<COperandArray>();
    for (const TextItem& item : items) {
        if (item.bytes.empty() && item.adjustment == 0) continue;
        // Texts and moves take turns: a move without text gets an empty string before it unless it
        // is the first item, and a 0 is written between two texts. The items "A" with 0 and "B"
        // with -50 become [(A) 0 (B) -50].
        if (!item.bytes.empty() || &item != &items.front())
            array->Add(*heap_, {OperandKind::String, KeepBytes(*heap_, item.bytes)});
        if (item.adjustment != 0 || &item != &items.back()) array->Add(*heap_, COperand(float(item.adjustment)));
    }
    Add<Operator_TJ>(array);
}

StreamPtr CContentStream::Write() const
{
    const ISmartPtr<ISmartStream> output = CreateMemoryStream();
    IStreamWriter writer(output);
    for (const IOperator* op : operators_) WriteOperator(writer, *op);
    writer.WriteChar(' ');
    writer.Flush()->Rewind();
    return output;
}

CContentStream::Nesting CContentStream::GetNesting() const
{
    Nesting nesting;
    // What can't be read may be anything.
    nesting.has_content = !operators_.empty() || !is_valid_;
    for (const IOperator* op : operators_) {
        if (op->GetId() == OperatorId::q) ++nesting.end;
        // The low point is taken after each closing: `Q q q` passes -1, 0 and 1, so lowest is -1
        // and end is 1.
        if (op->GetId() == OperatorId::Q) nesting.lowest = std::min(nesting.lowest, --nesting.end);
    }
    return nesting;
}

void CContentStream::Nesting::Open(CContentStream& before) const
{
    // Level 0 counts too, so even balanced content gets one pair around it. For lowest -1 and end
    // 1 this adds two `q`, and `Close` three `Q`: 2 + 1 - 3 = 0.
    for (std::int32_t level = lowest; level <= 0; ++level) before.Add<Operator_q>();
}

void CContentStream::Nesting::Close(CContentStream& after) const
{
    for (std::int32_t level = lowest; level <= end; ++level) after.Add<Operator_Q>();
}

void CContentStream::MoveOperatorsTo(CContentStream& target, bool prepend)
{
    if (operators_.empty() || &target == this) return;
    // The operators stay where they were allocated. Without this heap the target's pointers would
    // dangle once this stream is gone.
    target.KeepAlive(*this);
    target.operators_.insert(prepend ? target.operators_.begin() : target.operators_.end(), operators_.begin(),
                             operators_.end());
    target.is_modified_ = true;
    operators_.clear();
}

namespace {

/// Null for what is no stream or can't be decoded.
StreamPtr DecodeContent(IObject* object, COutputBudget& budget, bool* is_complete)
{
    IStreamObject* stream = As<IStreamObject>(object);
    if (!stream) return nullptr;
    try {
        return stream->GetOwner().DecodeStream(*stream, false, &budget);
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory || error.GetCode() == Error::DocSecurity) throw;
        Log::WriteLine(2, "Content stream of a page is damaged");
        if (is_complete) *is_complete = false;
        if (budget.HasRefused()) CCutPages::Note(stream->GetOwner());
        return nullptr;
    }
}

} // namespace

StreamPtr GetContentData(IObject* contents, bool* is_complete)
{
    contents = ResolveObject(contents);
    // An array may name the same stream a hundred thousand times.
    constexpr std::uint64_t most = PDF::Limits::DecodedStream;
    COutputBudget budget(most);
    // An array is no stream and goes on to the loop. A single damaged stream gets there as well,
    // matches no array and ends as empty data.
    if (StreamPtr only = DecodeContent(contents, budget, is_complete)) return only;
    const ISmartPtr<ISmartStream> data = CreateMemoryStream();
    if (IArray* streams = As<IArray>(contents)) {
        for (std::uint32_t index = 0; index < streams->GetCount(); ++index) {
            const StreamPtr part = DecodeContent(streams->Get(index), budget, is_complete);
            if (!part) continue;
            // The parts before this one stay; it and those behind it are left out.
            if (data->GetSize() + part->GetSize() > most) {
                if (is_complete) *is_complete = false;
                break;
            }
            CopyStreamRange(*part, *data, part->GetSize());
            // A token never reaches from one stream into the next.
            data->Write("\n", 1);
        }
    }
    data->Rewind();
    return data;
}

} // namespace QV::PDF::Content
