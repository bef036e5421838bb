// The colours of a shading, as its functions give them.
#pragma once

#include "pdf/content/colors/Function.h"

namespace QV::PDF {

/// One function for all components, or one for each.
class CShadingFunction {
public:
    /// The entry "Function".
    explicit CShadingFunction(IObject* object)
    {
        IArray* array = As<IArray>(object);
        if (!array) functions_.push_back(CPDFFunction::Create(object));
        for (std::uint32_t index = 0; array && index < array->GetCount(); ++index)
            functions_.push_back(CPDFFunction::Create(array->Get(index)));
    }
    bool IsUsable() const { return !functions_.empty() && functions_[0]; }
    const CPDFFunction& GetFirst() const { return *functions_[0]; }

    /// What can't be worked out stays as it was.
    void Evaluate(std::span<const float> inputs, FunctionNumbers& components)
    {
        if (functions_.size() == 1) {
            functions_[0]->Evaluate(inputs, components);
            return;
        }
        components.assign(functions_.size(), 0);
        for (std::size_t index = 0; index < functions_.size(); ++index)
            if (functions_[index] && functions_[index]->Evaluate(inputs, output_) && !output_.empty())
                components[index] = output_[0];
    }

private:
    std::vector<std::unique_ptr<CPDFFunction>> functions_;
    FunctionNumbers output_;
};

} // namespace QV::PDF
