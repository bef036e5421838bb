/*
 * Turns a stream of tagged items into the strokes and bounds of an image. Items for attributes,
 * descriptors and transforms fill three tables or select an entry in them, and a stroke takes
 * whatever is current in each, so the order of items matters. All methods share one iterator.
 * Blocks narrow its end while they are read and widen it again afterwards, which lets loops run
 * until their own block is used up. Damaged data end the reading with an exception.
 */
#include "base/Guards.h"
#include "media/InkColumns.h"
#include "media/InkFormat.h"
#include "media/InkNumbers.h"
#include "media/InkRecords.h"
#include "media/Limits.h"

#include <bit>

namespace QV::ISF {

namespace {

/// Strokes that say nothing of it have what was named last; what nobody named is as usual.
template<class T>
class CTable {
public:
    // Goes back to the first entry, so strokes after a table of three use entry 0 until an index
    // names another.
    void Add(const T& entry)
    {
        entries_.push_back(entry);
        current_ = 0;
    }
    // An index behind the table is ignored and the former choice stays. The writer depends on this
    // when it names entry 0 of attributes that it left out as usual.
    void Select(std::size_t index)
    {
        if (index < entries_.size()) current_ = index;
    }
    T Get() const { return entries_.empty() ? T() : entries_[current_]; }

private:
    std::vector<T> entries_;
    std::size_t current_ = 0;
};

/// Starts with its length. While this lives, the data end where the block does.
class CBlock {
public:
    // An empty block is an error. The length is compared with the bytes left, not added to the
    // position first. The end moves only after the check: when the constructor throws, no
    // destructor runs to restore it.
    explicit CBlock(CStreamIterator& data) : data_(data), former_end_(data.GetEnd())
    {
        const std::uint32_t length = ReadMultiByte(data);
        if (length == 0 || length > former_end_ - data.GetPosition()) ThrowError(Error::InvalidFormat);
        data.SetEnd(data.GetPosition() + length);
    }
    // Restores the end but not the position, so whoever opens a block must also read or skip all
    // of it. Blocks have to end in the reverse order of their start, as scopes do; a copy would
    // restore the end twice.
    ~CBlock() { data_.SetEnd(former_end_); }
    CBlock(const CBlock&) = delete;
    CBlock& operator=(const CBlock&) = delete;

    std::uint64_t GetBytesLeft() const { return data_.GetEnd() - data_.GetPosition(); }
    bool IsAtEnd() const { return GetBytesLeft() == 0; }
    void SkipRest() { data_.SetPosition(data_.GetEnd()); }

private:
    CStreamIterator& data_;
    std::uint64_t former_end_;
};

class CInkReader {
public:
    CInkReader(const StreamPtr& source, CInkImage& image) : data_(source), image_(image) {}
    void Read();

private:
    void ReadItem(Tag tag);
    void ReadInkSpace();
    SAttributes ReadAttributes();
    // Called right after a width or height, whose fraction may follow.
    void SkipMantissa(const CBlock& block);
    bool ReadDescriptor();
    qv_matrix ReadTransform(Tag tag, bool is_double);
    void ReadTransforms(bool are_double);
    void ReadPersistentFormat();
    void ReadStroke();
    double ReadFloat(bool is_double);
    template<class Read>
    void ReadTable(Read read)
    {
        for (CBlock table(data_); !table.IsAtEnd();) read();
    }

    CStreamIterator data_;
    CInkImage& image_;
    CTable<SAttributes> attributes_;
    /// Whether strokes have more than their x and y.
    CTable<bool> descriptors_;
    CTable<qv_matrix> transforms_;
    // One budget for the whole file: each stroke takes its points from it.
    CStepBudget points_{Media::Limits::InkPoints};
};

} // namespace

void CInkReader::Read()
{
    // The data start with a 0, then the length of all that follows. It must match exactly, so
    // trailing bytes are refused as well as missing ones. The two bytes 00 00 are a valid picture
    // without strokes.
    if (ReadMultiByte(data_) != 0) ThrowError(Error::InvalidFormat);
    const std::uint32_t length = ReadMultiByte(data_);
    if (length != data_.GetStreamSize() - data_.GetPosition()) ThrowError(Error::InvalidFormat);
    // Blocks compare their length with this end, so it has to be set before the first item.
    data_.SetEnd(data_.GetStreamSize());
    while (data_.GetPosition() < data_.GetEnd()) ReadItem(Tag(ReadMultiByte(data_)));
}

void CInkReader::ReadItem(Tag tag)
{
    switch (tag) {
    case Tag::InkSpace: return ReadInkSpace();
    case Tag::AttributesTable: return ReadTable([&] { attributes_.Add(ReadAttributes()); });
    case Tag::AttributesBlock: return attributes_.Add(ReadAttributes());
    case Tag::DescriptorTable: return ReadTable([&] { descriptors_.Add(ReadDescriptor()); });
    case Tag::DescriptorBlock: return descriptors_.Add(ReadDescriptor());
    case Tag::AttributesIndex: return attributes_.Select(ReadMultiByte(data_));
    case Tag::DescriptorIndex: return descriptors_.Select(ReadMultiByte(data_));
    case Tag::TransformIndex: return transforms_.Select(ReadMultiByte(data_));
    case Tag::Stroke: return ReadStroke();
    case Tag::TransformTable: return ReadTransforms(false);
    case Tag::DoubleTransformTable: return ReadTransforms(true);
    case Tag::GeneralTransform:
    case Tag::UniformScale:
    case Tag::Scale:
    case Tag::Rotation:
    case Tag::Translation:
    case Tag::ScaleAndTranslation: return transforms_.Add(ReadTransform(tag, false));
    // A bare number without a length. It has no use here but must be consumed, or the code below
    // would take it for a length.
    case Tag::MetricIndex: ReadMultiByte(data_); return;
    case Tag::PersistentFormat: return ReadPersistentFormat();
    }
    // Other tags are expected to have a length, by which they are skipped.
    const std::uint32_t length = ReadMultiByte(data_);
    data_.Advance(length);
}

void CInkReader::ReadInkSpace()
{
    double edges[4];
    for (double& edge : edges) edge = ReadSignedMultiByte(data_);
    // The file has left, top, right and bottom: 10, 20, 110, 70 become a rectangle at (10, 20) of
    // 100 by 50. As doubles, the differences cannot overflow.
    const qv_rect bounds(edges[0], edges[1], edges[2] - edges[0], edges[3] - edges[1]);
    if (!bounds.IsEmpty()) image_.SetBounds(bounds);
}

SAttributes CInkReader::ReadAttributes()
{
    SAttributes attributes;
    for (CBlock block(data_); !block.IsAtEnd();) {
        // The property is read before its value, since declarators are evaluated from left to
        // right. Unknown properties are dropped together with their one value.
        const std::uint32_t property = ReadMultiByte(data_), value = ReadMultiByte(data_);
        switch (property) {
        case Property::Color: attributes.color = value & 0xFFFFFF; break;
        case Property::Alpha: attributes.alpha = std::uint8_t(value); break;
        case Property::Flags: attributes.flags |= value; break;
        case Property::PenTip: attributes.flags |= value ? SAttributes::RectangularTip : 0; break;
        case Property::Width:
            // A width alone counts for the height too. A height that follows replaces it: width 5,
            // then height 3 gives 5 by 3.
            attributes.width = attributes.height = value;
            SkipMantissa(block);
            break;
        case Property::Height:
            attributes.height = value;
            SkipMantissa(block);
            break;
        }
    }
    return attributes;
}

// Looks at the next property and steps back if it is not a fraction, so that the loop in
// ReadAttributes reads it. The fraction itself is dropped.
void CInkReader::SkipMantissa(const CBlock& block)
{
    if (block.IsAtEnd()) return;
    const std::uint64_t position = data_.GetPosition();
    if (ReadMultiByte(data_) != Property::Mantissa) return data_.SetPosition(position);
    // The number is one less than the count of bytes: 3 skips four. In 64 bits the addition cannot
    // wrap to 0.
    const std::uint64_t length = std::uint64_t(1) + ReadMultiByte(data_);
    data_.SetPosition(data_.GetPosition() + length);
}

bool CInkReader::ReadDescriptor()
{
    bool has_more = false;
    for (CBlock block(data_); !block.IsAtEnd();) {
        // Those without x or y, buttons, and what belongs to x and y.
        const std::uint32_t property = ReadMultiByte(data_);
        // A block with nothing but 8 gives false; one that also has 12 gives true, and strokes may
        // then carry bytes behind their y.
        has_more |= property != 7 && property != 8 && property != 6 && property != 11;
    }
    return has_more;
}

/// What is missing at the end counts as 0.
double CInkReader::ReadFloat(bool is_double)
{
    // Bytes come lowest first: 00 00 80 3F is 0x3F800000, the float 1.
    std::uint64_t bits = 0;
    for (unsigned shift = 0; shift < (is_double ? 64 : 32) && !data_.IsAtEnd(); shift += 8)
        bits |= std::uint64_t(data_.Next()) << shift;
    const double value = is_double ? std::bit_cast<double>(bits) : std::bit_cast<float>(std::uint32_t(bits));
    if (!std::isfinite(value)) ThrowError(Error::InvalidFormat);
    return value;
}

// Fills as many numbers as MakeTransform uses for this tag; the others stay unset. A rotation is a
// float even in a table of doubles.
qv_matrix CInkReader::ReadTransform(Tag tag, bool is_double)
{
    double numbers[6];
    for (std::size_t index = 0; index < GetTransformSize(tag); ++index)
        numbers[index] = ReadFloat(is_double && tag != Tag::Rotation);
    return MakeTransform(tag, numbers);
}

void CInkReader::ReadTransforms(bool are_double)
{
    ReadTable([&] {
        const Tag tag = Tag(ReadMultiByte(data_));
        // The transform tags are the unbroken range 16 to 21. GetTransformSize would take any
        // other tag for a general matrix with six numbers.
        if (tag < Tag::GeneralTransform || tag > Tag::ScaleAndTranslation) ThrowError(Error::InvalidFormat);
        transforms_.Add(ReadTransform(tag, are_double));
    });
}

// Accepts a block with the single number 0 and nothing else.
void CInkReader::ReadPersistentFormat()
{
    const CBlock block(data_);
    if (ReadMultiByte(data_) != 0 || !block.IsAtEnd()) ThrowError(Error::InvalidFormat);
}

void CInkReader::ReadStroke()
{
    CBlock block(data_);
    const std::uint32_t count = ReadMultiByte(data_);
    // At most eight points for each byte left, so 10 bytes allow 80. This stops an absurd count
    // before memory is taken for it.
    if (count > 8 * block.GetBytesLeft()) ThrowError(Error::InvalidFormat);
    points_.Take(count);
    // Both columns advance the same iterator, so x must be decoded before y.
    const std::vector<std::int32_t> x = DecodePacketColumn(data_, count), y = DecodePacketColumn(data_, count);
    // Further columns are skipped when the descriptor announces them; otherwise leftover bytes
    // mean damage.
    if (descriptors_.Get()) block.SkipRest();
    if (!block.IsAtEnd()) ThrowError(Error::InvalidFormat);
    if (count == 0) return;

    std::vector<qv_point> points(count);
    for (std::uint32_t index = 0; index < count; ++index) points[index] = qv_point(x[index], y[index]);
    // A stroke has a single width, so the smaller side of the pen is taken, raised to the 1 that
    // SetWidth demands: 5 by 3 gives 3.
    const SAttributes attributes = attributes_.Get();
    auto stroke = MakeRef<CInkStroke>();
    stroke->SetPoints(std::move(points));
    stroke->SetTransform(transforms_.Get());
    stroke->SetColor(CColorValue::FromBytes(ColorKind::RGBA8,
                                            {std::uint8_t(attributes.color >> 16), std::uint8_t(attributes.color >> 8),
                                             std::uint8_t(attributes.color), attributes.alpha}));
    stroke->SetFlags(attributes.flags);
    // Hairlines have a width of 0.
    stroke->SetWidth(std::max(std::min(attributes.width, attributes.height), 1.0));
    image_.AddStroke(std::move(stroke));
}

// Strokes read before an error stay in the image, so a caller that catches it should drop the
// image.
void DecodeInk(const StreamPtr& source, CInkImage& image)
{
    if (image.GetStrokeCount()) ThrowError(Error::InvalidUse);
    CInkReader(source, image).Read();
}

} // namespace QV::ISF
