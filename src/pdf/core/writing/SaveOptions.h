// What a document's next save does beside writing its objects.
#pragma once

#include <cstdint>
#include <string>

namespace QV::PDF {

/// The value of `pdfa_level` for a loaded document whose claim nobody has read yet.
constexpr std::uint32_t PDFALevelUndecided = 255;

struct CCommonDocProps {
    std::uint32_t revision_count = 1;
    /// 0 is the oldest.
    std::uint32_t selected_revision = 0;
    /// From the header; the catalog may name a later one.
    std::string version = "1.7";
    /// The file as loaded or last saved.
    bool is_linearized = false;
    bool is_modified = false;
    /// Something was removed for good, redacted text for instance, that an update would leave in the file; or the file
    /// is too damaged for one.
    bool needs_full_save = false;

    // Set by the host.
    bool update_id = true;
    bool update_mod_date = true;
    bool update_metadata = false;
    /// A protection that the document's version doesn't know becomes the best that it does. Without this the save fails
    /// with code 0x400B instead.
    bool encryption_flag = true;
    bool reset_modified_on_save = true;
    std::uint32_t pdfa_level = 0;
    bool linearize = false;
};

} // namespace QV::PDF
