// A packet of metadata: its frame, and the schemes over it.
#pragma once

#include "metadata/XMPDocument.h"
#include "platform/xml/XmlDocument.h"

#include <map>

namespace QV::XMP {

// Has no packet after construction or a `Load` that fails, until `CreateEmpty` or a `Load` that
// succeeds.
class CDocument final : public CRefCounter<IDocument> {
public:
    std::uint32_t GetKind() const override;

    LoadStatus Load(const StreamPtr& stream, Validation validation) override;
    LoadStatus LoadText(std::u16string_view text, Validation validation) override;
    std::uint32_t Save(ISequentialStream& stream) override;
    OptionalText GetText() override;
    ISmartPtr<IScheme> GetScheme(SchemeType type) override;
    ISmartPtr<ICustomScheme> GetCustomScheme(std::u16string_view uri) override;
    ISmartPtr<ICustomScheme> GetNextCustomScheme(ICustomScheme* previous) override;
    void CreateEmpty() override;

    // For the library

    template<class Interface>
    ISmartPtr<Interface> Get(SchemeType type)
    {
        return QueryInterface<Interface>(GetScheme(type));
    }
    /// Null without a packet.
    XML::Node* GetRdf() const { return rdf_; }
    /// For archives, see `Declarations.h`.
    void GatherDeclarations();

private:
    void Close();
    // Leaves the members alone unless it returns `Loaded`.
    LoadStatus Take(const XML::DocumentPtr& document, Validation validation);
    void FindCustomSchemes();

    // Owns the node that `rdf_` points to, so the two are set and cleared together.
    XML::DocumentPtr document_;
    XML::Node* rdf_ = nullptr;
    // Filled on demand; a type keeps its one object until `Close` or `GatherDeclarations`.
    std::map<SchemeType, ISmartPtr<IScheme>> schemes_;
    // By namespace. `std::less<>` allows a search with a string view without making a string.
    std::map<std::u16string, ISmartPtr<ICustomScheme>, std::less<>> custom_schemes_;
};

} // namespace QV::XMP
