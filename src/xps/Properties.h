// What a package says of itself: title, author, dates and so on.
#pragma once

#include "base/DateTime.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::XPS {

// Describes a package by sixteen properties, thirteen texts and three dates, which are all reached
// by a key. The named getters and setters aren't virtual: each passes its fixed key to one of four
// virtual methods, so an implementation supplies just those four. Keys are numbered from 0 in the
// order they stand in, with Category as 0, Version as 12, Created as 13 and LastPrinted as 15; a
// new one in front of others shifts the numbers behind it.
enum class CoreProperty {
    Category,
    ContentStatus,
    ContentType,
    Creator,
    Description,
    Identifier,
    Keywords,
    Language,
    LastModifiedBy,
    Revision,
    Subject,
    Title,
    Version,
    // Dates.
    Created,
    Modified,
    LastPrinted
};

// A package without properties gives a null pointer instead of such an object, which is a
// different state from an object in which nothing is set.
class ICoreProperties {
public:
    /// Nothing for a property that isn't set. Dates are given as they are written.
    virtual std::optional<std::u16string> GetText(CoreProperty property) const = 0;
    // The view points into the caller's memory and needn't end with a zero, so an implementation
    // has to copy what it keeps.
    virtual void SetText(CoreProperty property, std::u16string_view text) = 0;
    /// In the time zone of the application's settings. False, and zeros, for one that isn't set or can't be read.
    virtual bool GetDate(CoreProperty property, qv_datetime& time) const = 0;
    // Takes a full date and time; there is no value for "not set", and no call here takes a single
    // property away.
    virtual void SetDate(CoreProperty property, const qv_datetime& time) = 0;

    // Test the optional before using it: a property that isn't set gives nothing, which is not the
    // same as an empty text.
    std::optional<std::u16string> GetCategory() const { return GetText(CoreProperty::Category); }
    void SetCategory(std::u16string_view text) { SetText(CoreProperty::Category, text); }
    std::optional<std::u16string> GetContentStatus() const { return GetText(CoreProperty::ContentStatus); }
    void SetContentStatus(std::u16string_view text) { SetText(CoreProperty::ContentStatus, text); }
    std::optional<std::u16string> GetContentType() const { return GetText(CoreProperty::ContentType); }
    void SetContentType(std::u16string_view text) { SetText(CoreProperty::ContentType, text); }
    std::optional<std::u16string> GetCreator() const { return GetText(CoreProperty::Creator); }
    void SetCreator(std::u16string_view text) { SetText(CoreProperty::Creator, text); }
    std::optional<std::u16string> GetDescription() const { return GetText(CoreProperty::Description); }
    void SetDescription(std::u16string_view text) { SetText(CoreProperty::Description, text); }
    std::optional<std::u16string> GetIdentifier() const { return GetText(CoreProperty::Identifier); }
    void SetIdentifier(std::u16string_view text) { SetText(CoreProperty::Identifier, text); }
    std::optional<std::u16string> GetKeywords() const { return GetText(CoreProperty::Keywords); }
    void SetKeywords(std::u16string_view text) { SetText(CoreProperty::Keywords, text); }
    std::optional<std::u16string> GetLanguage() const { return GetText(CoreProperty::Language); }
    void SetLanguage(std::u16string_view text) { SetText(CoreProperty::Language, text); }
    std::optional<std::u16string> GetLastModifiedBy() const { return GetText(CoreProperty::LastModifiedBy); }
    void SetLastModifiedBy(std::u16string_view text) { SetText(CoreProperty::LastModifiedBy, text); }
    // A text like the others, so revisions have to be converted before they are compared: as
    // texts, "10" sorts before "9".
    std::optional<std::u16string> GetRevision() const { return GetText(CoreProperty::Revision); }
    void SetRevision(std::u16string_view text) { SetText(CoreProperty::Revision, text); }
    std::optional<std::u16string> GetSubject() const { return GetText(CoreProperty::Subject); }
    void SetSubject(std::u16string_view text) { SetText(CoreProperty::Subject, text); }
    std::optional<std::u16string> GetTitle() const { return GetText(CoreProperty::Title); }
    void SetTitle(std::u16string_view text) { SetText(CoreProperty::Title, text); }
    std::optional<std::u16string> GetVersion() const { return GetText(CoreProperty::Version); }
    void SetVersion(std::u16string_view text) { SetText(CoreProperty::Version, text); }
    // Differs from GetText with the same key, which leaves the date as written: for 10:00Z and a
    // zone two hours ahead, this gives 12:00. Check the result, since zeros in `time` are no date.
    bool GetCreated(qv_datetime& time) const { return GetDate(CoreProperty::Created, time); }
    void SetCreated(const qv_datetime& time) { SetDate(CoreProperty::Created, time); }
    bool GetModified(qv_datetime& time) const { return GetDate(CoreProperty::Modified, time); }
    void SetModified(const qv_datetime& time) { SetDate(CoreProperty::Modified, time); }
    bool GetLastPrinted(qv_datetime& time) const { return GetDate(CoreProperty::LastPrinted, time); }
    void SetLastPrinted(const qv_datetime& time) { SetDate(CoreProperty::LastPrinted, time); }

protected:
    // Protected and not virtual, so nobody can delete the object through this interface. It
    // belongs to the package, and hosts only borrow it.
    ~ICoreProperties() = default;
};

} // namespace QV::XPS
