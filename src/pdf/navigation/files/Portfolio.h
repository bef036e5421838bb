// Portfolios: documents that are shown as the files attached to them, in folders.
#pragma once

#include "base/DateTime.h"
#include "base/RefObject.h"
#include "platform/graphics/ColorValue.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::NAV {
class INavigator;
}

namespace QV::PDF {

class IDictionary;
class IFileFields;
class IFileRef;

/// What isn't there is null or nothing. Setters raise 0x4007 for a folder or file that doesn't belong where they need
/// it.
class IPortfolioFolder : public IRefObject {
public:
    /// Code 0x4008 for the root, which has none.
    virtual std::u16string GetName() const = 0;
    /// Characters that no file name may have become "_". Code 0x4007 for an empty name, and for that of another folder
    /// in the same place.
    virtual void SetName(std::u16string_view name) = 0;
    virtual std::optional<std::u16string> GetDescription() const = 0;
    /// An empty one removes it.
    virtual void SetDescription(std::u16string_view text) = 0;
    /// The number that stands in the keys of its files; see `EmbeddedFiles.h`. Code 0x4005 when the file lacks it.
    virtual std::int32_t GetID() const = 0;
    /// What the columns of the portfolio say of it.
    virtual ISmartPtr<IFileFields> GetCollectionItem() const = 0;
    virtual std::optional<qv_datetime> GetCreationDate() const = 0;
    virtual std::optional<qv_datetime> GetModDate() const = 0;

    virtual ISmartPtr<IPortfolioFolder> GetParent() const = 0;
    virtual ISmartPtr<IPortfolioFolder> GetFirstChild() const = 0;
    /// The one behind `previous`, or the first one; null at the end.
    virtual ISmartPtr<IPortfolioFolder> GetNextChild(const IPortfolioFolder* previous) const = 0;
    /// In front of another one, or at the end. Codes: 0x4007 for a name that is there, 0x4003 when no number is left.
    virtual ISmartPtr<IPortfolioFolder> CreateChild(std::u16string_view name, const IPortfolioFolder* before) = 0;
    /// With all below it. Their files go as well, or come into this folder.
    virtual void RemoveChild(const IPortfolioFolder& child, bool delete_files) = 0;
    /// With all below it and all their files. Codes: 0x4007 for the place where it is, 0x4008 for the root, and for a
    /// place below itself.
    virtual void MoveTo(IPortfolioFolder& parent, const IPortfolioFolder* before) = 0;

    virtual ISmartPtr<IFileRef> GetFirstFile() const = 0;
    virtual ISmartPtr<IFileRef> GetNextFile(const IFileRef* previous) const = 0;
    /// From the folder where it is. Code 0x4008 for a file that isn't attached.
    virtual void AddFile(const IFileRef& file) = 0;
};

/// Of kind RGB. Codes: 0x4008 for a colour that isn't set, 0x4005 for one that can't be read, 0x4007 for components
/// beyond 0 to 1.
class IPortfolioColors : public IRefObject {
public:
    virtual CColorValue GetBackground() const = 0;
    virtual void SetBackground(const CColorValue& color) = 0;
    virtual CColorValue GetCardBackground() const = 0;
    virtual void SetCardBackground(const CColorValue& color) = 0;
    virtual CColorValue GetCardBorder() const = 0;
    virtual void SetCardBorder(const CColorValue& color) = 0;
    virtual CColorValue GetPrimaryText() const = 0;
    virtual void SetPrimaryText(const CColorValue& color) = 0;
    virtual CColorValue GetSecondaryText() const = 0;
    virtual void SetSecondaryText(const CColorValue& color) = 0;
};

enum class PortfolioView : std::uint32_t { Unknown = 0, Details = 1, Tiles = 2, Hidden = 3, Navigator = 4 };

class IPortfolio : public IRefObject {
public:
    virtual PortfolioView GetView() const = 0;
    /// Code 0x4007 for `Unknown`.
    virtual void SetView(PortfolioView view) = 0;
    /// What is shown first. Null when the document doesn't say; code 0x4007 when it names a file that isn't there.
    virtual ISmartPtr<IFileRef> GetInitialFile() const = 0;
    /// Code 0x4007 for a file that isn't attached.
    virtual void SetInitialFile(const IFileRef& file) = 0;
    virtual ISmartPtr<IPortfolioFolder> GetRootFolder() = 0;
    virtual ISmartPtr<IPortfolioColors> GetColors() = 0;
    /// The program that shows the files. Null when there is none and `create` is not set.
    virtual ISmartPtr<NAV::INavigator> GetNavigator(bool create) = 0;
};

// For the library

ISmartPtr<IPortfolioFolder> GetPortfolioFolder(IDictionary* folder);
/// Null for null.
ISmartPtr<NAV::INavigator> CreateNavigator(IDictionary* navigator);

} // namespace QV::PDF
