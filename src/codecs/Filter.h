// Stream filters: the bytes of one stream become the bytes of another.
#pragma once

#include "base/Guards.h"
#include "platform/streams/Stream.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace QV::Filters {

/// The decode parameters of one filter, by their PDF names.
class IFilterParams {
public:
    virtual ~IFilterParams() = default;
    virtual std::int32_t GetInteger(std::string_view name, std::int32_t otherwise) const = 0;
    virtual bool GetBoolean(std::string_view name, bool otherwise) const = 0;
    /// The decoded data of a stream that a parameter names, or null.
    virtual StreamPtr GetObject(std::string_view name) const = 0;
};

/// Parameters that the caller sets himself.
class CFilterParams : public IFilterParams {
public:
    void SetInteger(std::string_view name, std::int32_t value) { values_[std::string(name)] = {value, false}; }
    void SetBoolean(std::string_view name, bool value) { values_[std::string(name)] = {value, value}; }

    std::int32_t GetInteger(std::string_view name, std::int32_t otherwise) const override;
    bool GetBoolean(std::string_view name, bool otherwise) const override;
    StreamPtr GetObject(std::string_view) const override { return nullptr; }

private:
    struct Value {
        std::int32_t integer;
        bool boolean;
    };
    std::map<std::string, Value, std::less<>> values_;
};

class IFilter {
public:
    virtual ~IFilter() = default;
    /// Keeps a pointer only: the parameters must outlive the work. Null: all defaults.
    virtual void SetParams(const IFilterParams* params) = 0;
    /// What the filter may put out, counted together with whoever shares the budget. Without one: 2 GiB for this
    /// filter.
    virtual void SetBudget(COutputBudget* budget) = 0;
    /// Reads the whole input, whatever its position, and writes at the output's position. Code 0x4006 where a filter
    /// has no such direction, 0x4005 for data that can't be read; some filters keep what they have instead.
    virtual void Decode(const StreamPtr& input, IStream& output) = 0;
    /// Hand over an input at its start and an empty output: Flate begins at the input's position, the others go back to
    /// the start, and the filters for pictures empty the output.
    virtual void Encode(const StreamPtr& input, IStream& output) = 0;
};

class CBaseFilter : public IFilter {
public:
    void SetParams(const IFilterParams* params) override { params_ = params; }
    void SetBudget(COutputBudget* budget) override { budget_ = budget; }
    void Decode(const StreamPtr&, IStream&) override { ThrowError(Error::NotImplemented); }
    void Encode(const StreamPtr&, IStream&) override { ThrowError(Error::NotImplemented); }

protected:
    std::int32_t ParamInteger(std::string_view name, std::int32_t otherwise) const
    {
        return params_ ? params_->GetInteger(name, otherwise) : otherwise;
    }
    bool ParamBoolean(std::string_view name, bool otherwise) const
    {
        return params_ ? params_->GetBoolean(name, otherwise) : otherwise;
    }
    StreamPtr ParamObject(std::string_view name) const { return params_ ? params_->GetObject(name) : nullptr; }
    COutputBudget& GetBudget() { return budget_ ? *budget_ : own_budget_; }
    /// Writes against the budget.
    void Put(IStream& output, const void* data, std::uint32_t count)
    {
        GetBudget().Take(count);
        output.Write(data, count);
    }

private:
    const IFilterParams* params_ = nullptr;
    COutputBudget* budget_ = nullptr;
    COutputBudget own_budget_;
};

/// By the full or the short name of a PDF filter. Only its first letters are looked at, so callers handle "Crypt"
/// themselves. Code 0x4006, and a line in the log, for a name that selects none.
std::unique_ptr<IFilter> CreateFilter(std::string_view name);

} // namespace QV::Filters
