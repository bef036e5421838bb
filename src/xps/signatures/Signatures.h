// The signatures of a package.
#pragma once

#include "xps/signatures/Signature.h"

namespace QV::XPS {

class CSignatures final : public ISignatures {
public:
    explicit CSignatures(CPackage& package);
    ~CSignatures();
    CSignatures(const CSignatures&) = delete;
    CSignatures& operator=(const CSignatures&) = delete;

    ISmartPtr<ISignature> GetFirstSignature() override;
    ISmartPtr<ISignature> GetNextSignature(const ISignature& signature) override;
    ISmartPtr<ISignature> FindSignature(std::u16string_view id) override;
    ISmartPtr<ISignature> CreateSignature(std::u16string_view id) override;
    void RemoveSignature(ISignature& signature) override;

private:
    using List = std::vector<ISmartPtr<CSignature>>;
    List::iterator Find(const ISignature& signature);
    /// The part that leads to all signatures; empty when there is none.
    std::string GetOrigin() const;
    std::string CreateOrigin();

    CPackage& package_;
    OPC::Package& parts_;
    List signatures_;
};

} // namespace QV::XPS
