// Mice and touchpads that scroll in small steps.
#pragma once

#include "Connection.h"

#include <xcb/xinput.h>

#include <map>
#include <optional>

namespace QV::Windows {

/// Such a device counts how far it was scrolled since it is there. What matters is how the number changes while the
/// pointer is in the window.
class CPointerDevices {
public:
    explicit CPointerDevices(xcb_connection_t* server) : server_(server) {}

    struct Steps {
        /// 120 a notch, positive away from the user and to the right.
        std::int32_t vertical = 0;
        std::int32_t horizontal = 0;
    };
    Steps GetSteps(const xcb_input_motion_event_t& event);
    /// The pointer has been elsewhere.
    void ForgetPositions();
    /// Devices have changed.
    void Clear() { devices_.clear(); }

private:
    struct Axis {
        std::uint16_t number;
        bool is_vertical;
        double increment;
        std::optional<double> position{};
        /// What is left of a step.
        double rest = 0;
    };
    std::vector<Axis>& GetAxes(xcb_input_device_id_t device);

    xcb_connection_t* server_;
    std::map<xcb_input_device_id_t, std::vector<Axis>> devices_;
};

} // namespace QV::Windows
