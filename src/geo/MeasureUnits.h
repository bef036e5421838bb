// The units of a plan, and numbers written in them.
#pragma once

#include "geo/Measures.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

/// Shows what the dictionary says at the time, so that nothing is lost when changes are taken back.
class CMeasureUnit final : public CRefCounter<IMeasureUnit> {
public:
    explicit CMeasureUnit(IDictionary* unit) : unit_(unit) {}

    std::optional<std::u16string> GetLabel() const override;
    void SetLabel(std::u16string_view label) override;
    double GetFactor() const override;
    void SetFactor(double factor) override;
    FractionStyle GetFractionStyle() const override;
    void SetFractionStyle(FractionStyle style) override;
    std::uint32_t GetPrecision() const override;
    void SetPrecision(std::uint32_t precision) override;
    bool GetForceDigits() const override;
    void SetForceDigits(bool force) override;
    std::u16string GetDecimalSeparator() const override;
    void SetDecimalSeparator(std::optional<std::u16string_view> text) override;
    std::u16string GetThousandsSeparator() const override;
    void SetThousandsSeparator(std::optional<std::u16string_view> text) override;
    std::u16string GetLabelPrefix() const override;
    void SetLabelPrefix(std::optional<std::u16string_view> text) override;
    std::u16string GetLabelSuffix() const override;
    void SetLabelSuffix(std::optional<std::u16string_view> text) override;

private:
    CObjectHandle<IDictionary> unit_;
};

/// The array under one key of a measure; whichever is there when it is asked.
class CMeasureFormatter final : public CRefCounter<IMeasureFormatter> {
public:
    CMeasureFormatter(IDictionary* measure, std::string_view key) : measure_(measure), key_(key) {}

    std::uint32_t GetCount() const override;
    ISmartPtr<IMeasureUnit> GetUnit(std::uint32_t index) override;
    ISmartPtr<IMeasureUnit> AddUnit(double factor, std::u16string_view label) override;
    void RemoveUnit(std::uint32_t index) override;

private:
    CObjectHandle<IDictionary> measure_;
    std::string_view key_;
};

/// A value in a chain of units, such as "5 ft 6 in ". With `is_converted` the value is in the first unit already. Code
/// 0x4003 for a chain without units, 0x4007 for a value that isn't finite.
std::u16string FormatMeasured(IMeasureFormatter& chain, double value, bool is_converted);

} // namespace QV::PDF
