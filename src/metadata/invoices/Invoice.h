// Electronic invoices as hosts see them: one XML text that a bookkeeping program takes as it is.
#pragma once

#include "metadata/invoices/InvoiceElements.h"
#include "platform/streams/Stream.h"

namespace QV::ZUGFeRD {

/// What is wrong with an invoice.
namespace ValidationFinding {
constexpr std::uint32_t AgainstSchema = 1;
/// An attribute that doesn't belong there.
constexpr std::uint32_t WrongAttribute = 2;
/// An element that doesn't belong there.
constexpr std::uint32_t WrongElement = 3;
constexpr std::uint32_t MissingAttribute = 4;
constexpr std::uint32_t MissingElement = 5;
/// Of an element that must stand there once.
constexpr std::uint32_t SecondElement = 6;
/// Of an element that may stand there once.
constexpr std::uint32_t SecondOptionalElement = 7;
constexpr std::uint32_t NoValue = 8;
constexpr std::uint32_t WrongValue = 9;
/// More than the invoice's profile has.
constexpr std::uint32_t HigherProfile = 10;
} // namespace ValidationFinding

/// Holds only while it is told.
class IValidationMessage {
public:
    /// Otherwise a warning.
    virtual bool IsError() const = 0;
    /// See `ValidationFinding`.
    virtual std::uint32_t GetNumber() const = 0;
    /// Where: the names of the elements down to that one, and "@" with an attribute.
    virtual std::u16string_view GetText() const = 0;

protected:
    ~IValidationMessage() = default;
};

class IValidationStatus {
public:
    /// False ends the validation.
    virtual bool OnMessage(const IValidationMessage& message) = 0;

protected:
    ~IValidationStatus() = default;
};

namespace ValidationOption {
constexpr std::uint32_t Schema = 1;
constexpr std::uint32_t Structure = 2;
/// Values that are in no list are errors, not warnings.
constexpr std::uint32_t StrictValues = 4;
/// So is what belongs to a higher profile.
constexpr std::uint32_t StrictProfile = 8;
} // namespace ValidationOption

/// Code 0x4008 while the stream has no invoice.
class IInvoice {
public:
    virtual bool IsTest() = 0;
    virtual void SetTest(bool is_test) = 0;
    virtual IProfileElement* GetProfile(bool create) = 0;
    virtual IHeader* GetHeader(bool create) = 0;
    virtual ITradeTransaction* GetTradeTransaction(bool create) = 0;
    /// First puts what was changed in order. False when the schema was asked for and the invoice isn't valid.
    /// `status` hears all; without one, or when it answers false, an error ends it with code 0x4009 or 0x400A.
    virtual bool Validate(std::uint32_t options, IValidationStatus* status) = 0;

protected:
    ~IInvoice() = default;
};

class IInvoiceStream : public IRefObject {
public:
    /// Null until there is one. It belongs to the stream.
    virtual IInvoice* GetInvoice() = 0;
    /// An empty invoice of the basic profile, with one line item.
    virtual void New() = 0;
    /// Code 0x4005 for XML that is no invoice of one of the three profiles, 0x4008 for what can't be read at all. Then
    /// the stream has none.
    virtual void Load(const StreamPtr& source) = 0;
    /// In UTF-8, at the stream's position.
    virtual void Save(ISequentialStream& target) = 0;
};

} // namespace QV::ZUGFeRD
