#include "pdf/core/security/DocSecurity.h"

#include "base/Unicode.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/security/SecurityCustom.h"
#include "pdf/core/security/SecurityPKI.h"
#include "pdf/core/security/SecurityPassword.h"
#include "platform/Log.h"

namespace QV::PDF {

namespace {

bool IsPublicKey(std::string_view sub_filter)
{
    return sub_filter == "adbe.pkcs7.s3" || sub_filter == "adbe.pkcs7.s4" || sub_filter == "adbe.pkcs7.s5";
}

} // namespace

/// The strings of a document are read as they are asked for, some before it is opened.
class CDocSecurity::CStringFilter final : public ICryptoFilter {
public:
    explicit CStringFilter(const CDocSecurity& security) : security_(security) {}
    bool ProcessString(std::string& text, std::uint32_t number, std::uint32_t generation) override
    {
        return GetFilter().ProcessString(text, number, generation);
    }
    bool ProcessStream(IStream& input, IStream& output, std::uint32_t number, std::uint32_t generation) override
    {
        return GetFilter().ProcessStream(input, output, number, generation);
    }
    bool IsIdentity() const override { return GetFilter().IsIdentity(); }

private:
    ICryptoFilter& GetFilter() const
    {
        IStandardSecurityHandler* handler = security_.GetLoadedHandler();
        ICryptoFilter* filter = handler ? handler->GetCryptFilter(CryptoDataKind::Strings) : nullptr;
        if (!filter) ThrowError(Error::DocSecurity);
        return *filter;
    }

    const CDocSecurity& security_;
};

CDocSecurity::CDocSecurity(IDOMService& service)
    : service_(service),
      string_filter_(std::make_unique<CStringFilter>(*this))
{}
CDocSecurity::~CDocSecurity() = default;

SecurityKind CDocSecurity::GetSecurityKind() const
{
    return save_kind_.value_or(loaded_kind_);
}

IStandardSecurity& CDocSecurity::GetStandardSecurity()
{
    const HandlerPtr& handler = save_kind_ ? save_handler_ : loaded_handler_;
    auto* security = dynamic_cast<IStandardSecurity*>(handler.get());
    if (!security) ThrowError(Error::DocSecurity);
    return *security;
}

std::u16string CDocSecurity::GetFilter() const
{
    return encryption_ ? DecodeName(encryption_->GetNameValue("Filter")) : std::u16string();
}
std::u16string CDocSecurity::GetSubFilter() const
{
    return encryption_ ? DecodeName(encryption_->GetNameValue("SubFilter")) : std::u16string();
}

void CDocSecurity::Load(IDictionary& trailer)
{
    trailer_ = &trailer;
    encryption_ = trailer.GetDictionary("Encrypt");
    if (!encryption_) return;
    if (!encryption_->GetName("Filter")) ThrowError(Error::DocSecurity);
    const std::string_view filter = encryption_->GetNameValue("Filter");
    const std::string_view sub_filter = encryption_->GetNameValue("SubFilter");
    if (filter == "Standard") {
        Log::WriteLine(3, "Document has password security.");
        loaded_kind_ = SecurityKind::Password;
        auto handler = std::make_shared<CSecurityPassword>();
        handler->Load(*encryption_, GetFileIdentifier(trailer));
        loaded_handler_ = std::move(handler);
    } else if (IsPublicKey(sub_filter)) {
        Log::WriteLine(3, "Document has Public Key security.");
        loaded_kind_ = SecurityKind::PublicKey;
        auto handler = std::make_shared<CSecurityPKI>();
        handler->Load(*encryption_);
        loaded_handler_ = std::move(handler);
    } else {
        Log::WriteLine(2, "Document has custom security: Filter=", filter, " Subfilter=", sub_filter);
        loaded_kind_ = SecurityKind::Unopened;
    }
    source_ = {loaded_kind_, loaded_handler_, nullptr};
}

void CDocSecurity::Reset()
{
    loaded_handler_.reset();
    save_handler_.reset();
    loaded_kind_ = SecurityKind::None;
    save_kind_.reset();
    source_ = {};
}

void CDocSecurity::SetSecurity(SecurityKind kind)
{
    HandlerPtr handler;
    if (kind == SecurityKind::Password) {
        const auto* loaded = dynamic_cast<CSecurityPassword*>(loaded_handler_.get());
        handler = loaded ? loaded->CopyForSave() : std::make_unique<CSecurityPassword>();
    } else if (kind == SecurityKind::PublicKey) {
        handler = std::make_shared<CSecurityPKI>();
    } else if (kind != SecurityKind::None) {
        ThrowError(Error::InvalidUse);
    }
    service_.SetModified();
    save_handler_ = std::move(handler);
    save_kind_ = kind;
    if (loaded_handler_) loaded_handler_->Retire();
}

void CDocSecurity::SetCustomHandler(ICryptoHandler* handler)
{
    if (!handler) return;
    if (loaded_kind_ == SecurityKind::Unopened) {
        auto custom = std::make_shared<CSecurityCustom>(*encryption_, *handler, false);
        custom->Open();
        loaded_kind_ = SecurityKind::Custom;
        loaded_handler_ = std::move(custom);
        source_ = {loaded_kind_, loaded_handler_, nullptr};
        return;
    }
    IDictionary* encryption = service_.GetObjectStorage().MakeDictionary();
    service_.SetModified();
    save_handler_ = std::make_shared<CSecurityCustom>(*encryption, *handler, true);
    save_kind_ = SecurityKind::Custom;
    if (loaded_handler_) loaded_handler_->Retire();
}

void CDocSecurity::OpenLike(const CDocSecurity& newer)
{
    const HandlerPtr& opened = newer.source_.handler;
    if (!opened) return;
    if (loaded_handler_) {
        loaded_handler_->TakeKey(*opened);
    } else if (const auto* custom = dynamic_cast<const CSecurityCustom*>(opened.get()); custom && encryption_) {
        loaded_kind_ = SecurityKind::Custom;
        loaded_handler_ = std::make_shared<CSecurityCustom>(*encryption_, custom->GetHost(), false);
        source_ = {loaded_kind_, loaded_handler_, nullptr};
    }
}

// Only for a document whose protection nobody has changed: the next save shall have the same.
void CDocSecurity::DeriveSaveHandler()
{
    if (loaded_kind_ == SecurityKind::None) return;
    if (const auto* password = dynamic_cast<CSecurityPassword*>(loaded_handler_.get())) {
        if (!password->HasOwnerPassword() || !password->HasUserPassword()) ThrowError(Error::DocSecurity);
        save_handler_ = password->CopyForSave();
    } else if (loaded_kind_ == SecurityKind::Custom) {
        save_handler_ = loaded_handler_->CreateUpdateHandler();
    } else {
        ThrowError(Error::DocSecurity);
    }
    save_kind_ = loaded_kind_;
}

IStandardSecurityHandler* CDocSecurity::GetHandlerForSave(bool from_loaded)
{
    if (from_loaded && !save_kind_) DeriveSaveHandler();
    if (!save_handler_ && GetSecurityKind() != SecurityKind::None) ThrowError(Error::DocSecurity);
    return save_handler_.get();
}

void CDocSecurity::PrepareSave(IDictionary& trailer, SFileVersion& version, bool may_adjust)
{
    trailer_ = &trailer;
    IStandardSecurityHandler* handler = GetHandlerForSave(true);
    if (!handler) {
        trailer.Remove("Encrypt");
        return;
    }
    IDictionary* encryption = handler->PrepareEncryption(trailer, version, may_adjust);
    trailer.Set("Encrypt", trailer.GetFactory().MakeReference(encryption));
}

IStandardSecurityHandler* CDocSecurity::GetHandlerForUpdate()
{
    const bool is_replaced = save_kind_ && save_handler_ != source_.handler;
    const std::string identifier = trailer_ ? GetFileIdentifier(*trailer_) : std::string();
    if (is_replaced || (source_.handler && source_.handler->IsChanged(identifier))) ThrowError(Error::InvalidUse);
    if (source_.kind == SecurityKind::None) return nullptr;
    if (!source_.handler || !source_.handler->IsKeyed()) ThrowError(Error::DocSecurity);
    // The loaded handler may have got its key only now.
    if (source_.handler == loaded_handler_) source_.update_handler = loaded_handler_->CreateUpdateHandler();
    return source_.update_handler.get();
}

ICryptoFilter* CDocSecurity::GetStringFilter() const
{
    return loaded_kind_ == SecurityKind::None ? nullptr : string_filter_.get();
}

CSecuritySaveGuard::CSecuritySaveGuard(CDocSecurity& security)
    : security_(security),
      save_kind_(security.save_kind_),
      save_handler_(security.save_handler_),
      source_(security.source_)
{}

// The update handler is made at once: the next save will change the handler that it comes from.
void CSecuritySaveGuard::FollowOutput()
{
    const CDocSecurity::HandlerPtr& handler = security_.save_handler_;
    security_.source_ = {security_.GetSecurityKind(), handler, handler ? handler->CreateUpdateHandler() : nullptr};
}

CSecuritySaveGuard::~CSecuritySaveGuard()
{
    if (security_.save_handler_) security_.save_handler_->EndSave(committed_);
    if (committed_) {
        if (security_.save_kind_ && security_.loaded_handler_) security_.loaded_handler_->Retire();
        return;
    }
    security_.save_kind_ = save_kind_;
    security_.save_handler_ = save_handler_;
    security_.source_ = source_;
}

} // namespace QV::PDF
