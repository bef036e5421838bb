/*
 * Turns the running scroll counters that XInput reports into wheel steps of 120 a notch. GetSteps
 * gets the device's scroll axes from GetAxes, which reads them from the server once and keeps them
 * until Clear, and compares the new counter with the one kept in the axis. After ForgetPositions
 * the next value of an axis merely sets a new starting point and gives no steps.
 */
#include "PointerDevices.h"

#include <cmath>

namespace QV::Windows {

static double ToNumber(const xcb_input_fp3232_t& value)
{
    return value.integral + value.frac / 4294967296.0;
}

std::vector<CPointerDevices::Axis>& CPointerDevices::GetAxes(xcb_input_device_id_t device)
{
    // The entry is made before the server is asked, so a device without scroll axes, or one whose
    // query failed, stays an empty list and isn't queried again at the next motion.
    const auto [found, is_new] = devices_.try_emplace(device);
    std::vector<Axis>& axes = found->second;
    if (!is_new) return axes;
    const Reply<xcb_input_xi_query_device_reply_t> reply(
        xcb_input_xi_query_device_reply(server_, xcb_input_xi_query_device(server_, device), nullptr));
    if (!reply) return axes;
    auto infos = xcb_input_xi_query_device_infos_iterator(reply.get());
    if (infos.rem == 0) return axes;
    auto classes = xcb_input_xi_device_info_classes_iterator(infos.data);
    for (; classes.rem > 0; xcb_input_device_class_next(&classes)) {
        if (classes.data->type != XCB_INPUT_DEVICE_CLASS_TYPE_SCROLL) continue;
        const auto* scroll = reinterpret_cast<const xcb_input_scroll_class_t*>(classes.data);
        const double increment = ToNumber(scroll->increment);
        // GetSteps divides by the increment.
        if (increment != 0)
            axes.push_back({scroll->number, scroll->scroll_type == XCB_INPUT_SCROLL_TYPE_VERTICAL, increment});
    }
    return axes;
}

void CPointerDevices::ForgetPositions()
{
    for (auto& [device, axes] : devices_) {
        for (Axis& axis : axes) axis.position.reset(), axis.rest = 0;
    }
}

CPointerDevices::Steps CPointerDevices::GetSteps(const xcb_input_motion_event_t& event)
{
    Steps steps;
    std::vector<Axis>& axes = GetAxes(event.sourceid);
    if (axes.empty()) return steps;
    const std::uint32_t* mask = xcb_input_button_press_valuator_mask(&event);
    const xcb_input_fp3232_t* values = xcb_input_button_press_axisvalues(&event);
    // Only those that have changed are there, one behind the other.
    for (std::uint32_t number = 0, index = 0; number < event.valuators_len * 32u; ++number) {
        if (!(mask[number / 32] >> (number % 32) & 1)) continue;
        // The index has to move on for each set bit, also for axes that don't scroll, or later
        // values would go to the wrong axis.
        const double position = ToNumber(values[index++]);
        for (Axis& axis : axes) {
            if (axis.number != number) continue;
            const double before = axis.position.value_or(position);
            axis.position = position;
            // With an increment of 15, a counter that goes from 100 to 100.1 has moved 0.8: whole
            // is 0 and 0.8 waits in rest. Another 0.1 makes 1.6, which gives 1 and leaves 0.6.
            const double moved = axis.rest + (position - before) / axis.increment * 120;
            const double whole = std::trunc(moved);
            axis.rest = moved - whole;
            // A jump means that the device has begun to count anew.
            if (std::abs(whole) > 120 * 100) continue;
            if (axis.is_vertical)
                steps.vertical -= std::int32_t(whole);
            else
                steps.horizontal += std::int32_t(whole);
        }
    }
    return steps;
}

} // namespace QV::Windows
