// A place in a document, as hosts read and change it. See `pdf/content/links/Destination.h` for reading alone.
#pragma once

#include "base/RefObject.h"
#include "pdf/content/links/DestView.h"

#include <string>
#include <string_view>

namespace QV::PDF {

class IArray;
class ILogObject;
class IPageEx;

/// Leads to a page or a structure element of its document, or else to a page number, or the name of an element, in
/// another one. Which of the two it is was decided when it was made; code 0x4008 for setting the other kind.
class IDest : public IRefObject {
public:
    /// Null when it leads elsewhere.
    virtual ISmartPtr<IPageEx> GetPage() const = 0;
    /// Code 0x4007 for a page of another document.
    virtual void SetPage(const IPageEx& page) = 0;
    /// In another document; -1 when it leads elsewhere.
    virtual std::int32_t GetPageNumber() const = 0;
    virtual void SetPageNumber(std::uint32_t number) = 0;
    virtual ISmartPtr<ILogObject> GetStructElement() const = 0;
    /// Code 0x4007 for what belongs to no dictionary of this document.
    virtual void SetStructElement(const IRefObject& element) = 0;
    virtual std::optional<std::u16string> GetStructElementId() const = 0;
    virtual void SetStructElementId(std::u16string_view id) = 0;

    virtual DestFit GetFitType() const = 0;
    /// Forgets zoom and coordinates, even if it is the present one. Code 0x4007 for `Unknown`.
    virtual void SetFitType(DestFit fit) = 0;
    /// 0 for the viewer's own.
    virtual double GetZoom() const = 0;
    /// Codes: 0x4007 below 0, 0x4008 unless the fit is `XYZ`.
    virtual void SetZoom(double zoom) = 0;
    virtual SDestParams GetParams() const = 0;
    /// Those that the fit doesn't have are ignored.
    virtual void SetParams(const SDestParams& params) = 0;
};

/// Over an array of the document. An empty one becomes a destination that leads nowhere yet, or to the first page of
/// another document.
ISmartPtr<IDest> CreateDest(IArray& array, bool remote = false);

} // namespace QV::PDF
