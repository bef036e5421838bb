// What the module for printed pages offers: the functions of cairo that write PDF files.
#pragma once

#include <cairo-pdf.h>

#include <cstdint>

namespace QV::OS {

#define QV_CAIRO_FUNCTIONS(X)                                                                                          \
    X(clip)                                                                                                            \
    X(close_path)                                                                                                      \
    X(create)                                                                                                          \
    X(curve_to)                                                                                                        \
    X(destroy)                                                                                                         \
    X(fill)                                                                                                            \
    X(font_face_destroy)                                                                                               \
    X(font_face_get_user_data)                                                                                         \
    X(font_face_set_user_data)                                                                                         \
    X(get_group_target)                                                                                                \
    X(image_surface_create_for_data)                                                                                   \
    X(line_to)                                                                                                         \
    X(mask)                                                                                                            \
    X(move_to)                                                                                                         \
    X(new_path)                                                                                                        \
    X(paint_with_alpha)                                                                                                \
    X(pattern_add_color_stop_rgba)                                                                                     \
    X(pattern_create_for_surface)                                                                                      \
    X(pattern_create_linear)                                                                                           \
    X(pattern_create_radial)                                                                                           \
    X(pattern_create_rgba)                                                                                             \
    X(pattern_destroy)                                                                                                 \
    X(pattern_set_extend)                                                                                              \
    X(pattern_set_filter)                                                                                              \
    X(pattern_set_matrix)                                                                                              \
    X(pdf_surface_create_for_stream)                                                                                   \
    X(pdf_surface_set_size)                                                                                            \
    X(pop_group)                                                                                                       \
    X(push_group)                                                                                                      \
    X(restore)                                                                                                         \
    X(save)                                                                                                            \
    X(scaled_font_get_font_face)                                                                                       \
    X(set_dash)                                                                                                        \
    X(set_fill_rule)                                                                                                   \
    X(set_font_face)                                                                                                   \
    X(set_font_matrix)                                                                                                 \
    X(set_line_cap)                                                                                                    \
    X(set_line_join)                                                                                                   \
    X(set_line_width)                                                                                                  \
    X(set_matrix)                                                                                                      \
    X(set_miter_limit)                                                                                                 \
    X(set_operator)                                                                                                    \
    X(set_source)                                                                                                      \
    X(show_glyphs)                                                                                                     \
    X(show_text_glyphs)                                                                                                \
    X(show_page)                                                                                                       \
    X(status)                                                                                                          \
    X(stroke)                                                                                                          \
    X(surface_destroy)                                                                                                 \
    X(surface_finish)                                                                                                  \
    X(surface_set_device_offset)                                                                                       \
    X(surface_set_fallback_resolution)                                                                                 \
    X(surface_set_mime_data)                                                                                           \
    X(surface_status)                                                                                                  \
    X(user_font_face_create)                                                                                           \
    X(user_font_face_set_init_func)                                                                                    \
    X(user_font_face_set_render_glyph_func)

struct SPagesModule {
    static constexpr const char* Name = "pages";
    static constexpr std::uint32_t Version = 4;

    std::uint32_t version;
#define QV_CAIRO_MEMBER(name) decltype(&cairo_##name) name;
    QV_CAIRO_FUNCTIONS(QV_CAIRO_MEMBER)
#undef QV_CAIRO_MEMBER
};

} // namespace QV::OS
