// Equal streams that are there once.
#include "codecs/cryptography/Hashes.h"
#include "pdf/core/objects/ObjectComparison.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/transform/cleaning/ObjectList.h"
#include "pdf/transform/cleaning/StreamPacking.h"

namespace QV::PDF {

/// Forms are edited where they are, and then show the same everywhere. Contents of pages get a new stream.
static bool MayBeShared(const IStreamObject& stream)
{
    return stream.GetNameValue("Subtype") != "Form" && !stream.Get("PatternType") && !stream.GetDocObject();
}

void ShareEqualStreams(IDictionary& trailer)
{
    std::unordered_map<std::string, IStreamObject*> known;
    std::unordered_map<const IObject*, IObject*> repeated;
    for (IObject* object : ListObjects(trailer)) {
        IStreamObject* stream = As<IStreamObject>(object);
        const StreamPtr data = stream && MayBeShared(*stream) ? stream->GetRawData() : nullptr;
        if (!data) continue;
        data->Rewind();
        Encoders::CEncoderSHA hasher(256);
        const auto [first, is_new] = known.try_emplace(Encoders::DigestStream(hasher, *data), stream);
        if (!is_new && AreEqual(first->second, stream)) repeated.emplace(stream, first->second);
    }
    RedirectReferences(trailer.GetFactory(), repeated);
}

} // namespace QV::PDF
