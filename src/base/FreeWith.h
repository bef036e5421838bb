// For `std::unique_ptr` to what C libraries hand out.
#pragma once

namespace QV {

template<auto Free>
struct SFreeWith {
    template<class T>
    void operator()(T* object) const
    {
        Free(object);
    }
};

} // namespace QV
