// PROJ knows the coordinate systems and their planes, its geodesics the lengths and areas on the ellipsoid.
#include "system/MapsModule.h"

#include <geodesic.h>
#include <proj.h>

#include <numbers>
#include <vector>

namespace QV::OS {

namespace {

// One deleter for both kinds of handle; the overload is chosen by the type of the pointer.
struct SDelete {
    void operator()(PJ_CONTEXT* context) const { proj_context_destroy(context); }
    void operator()(PJ* object) const { proj_destroy(object); }
};
using Context = std::unique_ptr<PJ_CONTEXT, SDelete>;
using Object = std::unique_ptr<PJ, SDelete>;

} // namespace

/// Descriptions from documents may name grids of corrections anywhere on the disk.
static PROJ_FILE_HANDLE* RefuseFile(PJ_CONTEXT*, const char*, PROJ_OPEN_ACCESS, void*)
{
    // A null handle tells PROJ that the file can't be opened, so it goes on as if the grid were
    // missing.
    return nullptr;
}

// The order of the steps counts: the path of the register is asked for while PROJ can still look
// at the disk, and set again once the callbacks hide all files.
static Context MakeContext()
{
    Context context(proj_context_create());
    // Keeps PROJ from fetching grids over the network.
    proj_context_set_enable_network(context.get(), 0);
    // Messages are swallowed; callers learn of failures from null results and return values.
    proj_log_func(context.get(), nullptr, [](void*, int, const char*) {});
    // The register itself is opened in another way.
    if (const char* found = proj_context_get_database_path(context.get())) {
        // A copy, because the string belongs to the context, whose path is set anew below.
        const std::string path = found;
        PROJ_FILE_API files{};
        files.version = 1;
        files.open_cbk = RefuseFile;
        // No handle ever comes from RefuseFile, so the callbacks for open files have nothing to
        // work on. They are here because PROJ takes the table only when it is filled completely.
        files.read_cbk = [](PJ_CONTEXT*, PROJ_FILE_HANDLE*, void*, std::size_t, void*) { return std::size_t(0); };
        files.write_cbk = [](PJ_CONTEXT*, PROJ_FILE_HANDLE*, const void*, std::size_t, void*) {
            return std::size_t(0);
        };
        files.seek_cbk = [](PJ_CONTEXT*, PROJ_FILE_HANDLE*, long long, int, void*) { return 0; };
        files.tell_cbk = [](PJ_CONTEXT*, PROJ_FILE_HANDLE*, void*) { return 0ull; };
        files.close_cbk = [](PJ_CONTEXT*, PROJ_FILE_HANDLE*, void*) {};
        files.exists_cbk = [](PJ_CONTEXT*, const char*, void*) { return 0; };
        files.mkdir_cbk = [](PJ_CONTEXT*, const char*, void*) { return 0; };
        files.unlink_cbk = [](PJ_CONTEXT*, const char*, void*) { return 0; };
        files.rename_cbk = [](PJ_CONTEXT*, const char*, const char*, void*) { return 0; };
        proj_context_set_fileapi(context.get(), &files, nullptr);
        proj_context_set_database_path(context.get(), path.c_str(), nullptr, nullptr);
    }
    return context;
}

/// Opening the register takes long, so each thread does it once.
static PJ_CONTEXT* GetContext()
{
    // Destroyed when its thread ends, so objects that outlive the thread must be given another
    // context before they are used.
    thread_local const Context context = MakeContext();
    return context.get();
}

namespace {

/// How a system writes its places, in degrees.
struct SScale {
    // Degrees in one unit of the system: 0.9 for gons. The defaults, degrees counted from
    // Greenwich, leave places as they are.
    double unit = 1;
    // Where the system's longitude 0 lies, in degrees east of Greenwich.
    double meridian = 0;
};

// Places have the longitude in x and the latitude in y. ToPlane takes and FromPlane gives them in
// the system's own unit and from its own meridian; ToDegrees must come before GetDistance and
// GetArea, which expect degrees. Though the methods are const, Transform changes the context of
// the projection, so two threads must not use one object at the same time.
class CMapSystem final : public IMapSystem {
public:
    CMapSystem(Object projection, const geod_geodesic& ellipsoid, const SScale& scale)
        : projection_(std::move(projection)),
          ellipsoid_(ellipsoid),
          scale_(scale)
    {}
    // Whoever made it may be another thread, and gone.
    ~CMapSystem() override
    {
        // Destroying the projection uses its context. The member goes after this body has run, so
        // by then it has that of the current thread.
        if (projection_) proj_assign_context(projection_.get(), GetContext());
    }

    bool HasPlane() const override { return projection_ != nullptr; }
    bool ToPlane(std::span<qv_point> places) const override { return Transform(places, PJ_FWD); }
    bool FromPlane(std::span<qv_point> points) const override { return Transform(points, PJ_INV); }
    void ToDegrees(std::span<qv_point> own_places) const override
    {
        // Works in place, so it may be applied only once. In gons from Paris, x = 1 becomes 0.9 +
        // 2.3372 = 3.2372. Latitudes are only scaled, as the meridian doesn't move them.
        for (qv_point& place : own_places) place = {place.x * scale_.unit + scale_.meridian, place.y * scale_.unit};
    }
    double GetDistance(const qv_point& from, const qv_point& to, double& bearing) const override
    {
        double distance = 0, last_bearing = 0;
        // The geodesic functions take the latitude first, hence y before x. The bearing is the one
        // at `from`, in degrees clockwise from north; the distance has the unit of the ellipsoid's
        // radius.
        geod_inverse(&ellipsoid_, from.y, from.x, to.y, to.x, &distance, &bearing, &last_bearing);
        return distance;
    }
    double GetArea(std::span<const qv_point> places) const override
    {
        std::vector<double> latitudes, longitudes;
        for (const qv_point& place : places) {
            latitudes.push_back(place.y);
            longitudes.push_back(place.x);
        }
        double area = 0, length = 0;
        geod_polygonarea(&ellipsoid_, latitudes.data(), longitudes.data(), int(places.size()), &area, &length);
        // The sign only tells which way round the corners run. The last corner is joined to the
        // first by the function itself.
        return std::fabs(area);
    }

private:
    // Overwrites the points, even when it returns false. One point that can't be transformed makes
    // the whole call fail.
    bool Transform(std::span<qv_point> points, PJ_DIRECTION direction) const
    {
        if (!projection_) return false;
        // The object may have been made or last used by another thread, whose context must not be
        // shared.
        proj_assign_context(projection_.get(), GetContext());
        constexpr std::size_t step = sizeof(qv_point);
        // Steps of a whole qv_point let PROJ walk through x and y where they lie, without copies.
        // Heights and times are left out.
        proj_trans_generic(projection_.get(), direction, &points[0].x, step, points.size(), &points[0].y, step,
                           points.size(), nullptr, 0, 0, nullptr, 0, 0);
        // PROJ marks a failed point with an infinite value, so this test finds it without asking
        // for an error code.
        return std::all_of(points.begin(), points.end(),
                           [](const qv_point& point) { return std::isfinite(point.x) && std::isfinite(point.y); });
    }

    Object projection_;
    geod_geodesic ellipsoid_;
    SScale scale_;
};

} // namespace

/// Heights and shifts to other systems are no matter here.
static Object GetHorizontalSystem(PJ_CONTEXT* context, Object system)
{
    // Takes off one layer per round: a bound system around a compound one around a projected one
    // is returned in the third. Eight rounds allow seven layers; with more, or when a part can't
    // be had, the result is null.
    for (int depth = 0; system && depth < 8; ++depth) {
        const PJ_TYPE type = proj_get_type(system.get());
        if (type == PJ_TYPE_COMPOUND_CRS)
            system.reset(proj_crs_get_sub_crs(context, system.get(), 0));
        else if (type == PJ_TYPE_BOUND_CRS)
            system.reset(proj_get_source_crs(context, system.get()));
        else
            return system;
    }
    return nullptr;
}

// Expects the geodetic system, not the projected one, whose axes are lengths. What can't be found
// out keeps the default of SScale.
static SScale GetScale(PJ_CONTEXT* context, const PJ* system)
{
    constexpr double degrees = 180 / std::numbers::pi;
    SScale scale;
    double radians = 0, longitude = 0;
    const Object axes(proj_crs_get_coordinate_system(context, system));
    // PROJ gives the radians in one unit: 0.015708 for gons, times 57.2958 makes 0.9. The first
    // axis stands for both.
    if (axes &&
        proj_cs_get_axis_info(context, axes.get(), 0, nullptr, nullptr, nullptr, &radians, nullptr, nullptr, nullptr))
        scale.unit = radians * degrees;
    const Object meridian(proj_get_prime_meridian(context, system));
    // The longitude comes in a unit of its own, with its factor to radians: for Paris 2.5969213
    // gons * 0.015708 * 57.2958 = 2.3372 degrees. This overwrites `radians`, so the unit must have
    // been worked out before.
    if (meridian && proj_prime_meridian_get_parameters(context, meridian.get(), &longitude, &radians, nullptr))
        scale.meridian = longitude * radians * degrees;
    return scale;
}

// The number counts only when the description, in WKT, is empty. Null when the system is unknown,
// has no usable ellipsoid, or is projected but can't be transformed.
static std::unique_ptr<IMapSystem> CreateMapSystem(const std::string& description, std::int32_t number)
{
    PJ_CONTEXT* context = GetContext();
    const Object system = GetHorizontalSystem(
        context,
        Object(description.empty() ? proj_create_from_database(context, "EPSG", std::to_string(number).c_str(),
                                                               PJ_CATEGORY_CRS, false, nullptr)
                                   : proj_create_from_wkt(context, description.c_str(), nullptr, nullptr, nullptr)));
    if (!system) return nullptr;
    const Object ellipsoid(proj_get_ellipsoid(context, system.get()));
    double radius = 0, flattening = 0;
    // Written as !(radius > 0) so that NaN is refused, too.
    if (!ellipsoid ||
        !proj_ellipsoid_get_parameters(context, ellipsoid.get(), &radius, nullptr, nullptr, &flattening) ||
        !(radius > 0))
        return nullptr;
    geod_geodesic geodesic;
    // PROJ gives the inverse flattening, and 0 for a sphere, while geod_init wants the flattening:
    // 298.257 becomes 0.0033528, and 0 stays 0.
    geod_init(&geodesic, radius, flattening ? 1 / flattening : 0);

    Object projection;
    const Object degrees(proj_crs_get_geodetic_crs(context, system.get()));
    // Other systems keep a null projection, which HasPlane reports as having no plane. For a
    // projected one a missing projection is an error.
    if (proj_get_type(system.get()) == PJ_TYPE_PROJECTED_CRS) {
        const Object raw(
            degrees ? proj_create_crs_to_crs_from_pj(context, degrees.get(), system.get(), nullptr, nullptr) : nullptr);
        // EPSG systems often put latitude or northing first. This turns the order so that x is
        // always longitude or easting, as CMapSystem expects.
        if (raw) projection.reset(proj_normalize_for_visualization(context, raw.get()));
        if (!projection) return nullptr;
    }
    return std::make_unique<CMapSystem>(std::move(projection), geodesic,
                                        degrees ? GetScale(context, degrees.get()) : SScale());
}

} // namespace QV::OS

// The table is static and made at compile time, so the caller gets a pointer it must not free.
extern "C" __attribute__((visibility("default"))) const QV::OS::SMapsModule* GetModuleTable()
{
    static constexpr QV::OS::SMapsModule table{QV::OS::SMapsModule::Version, &QV::OS::CreateMapSystem};
    return &table;
}
