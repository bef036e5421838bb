# The Debian libraries behind src/system, src/platform (expat) and src/codecs.
find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
pkg_check_modules(libraries REQUIRED IMPORTED_TARGET
  cairo pixman-1 fontconfig freetype2 harfbuzz icu-uc icu-i18n libpng libjpeg libtiff-4 libopenjp2 lcms2 gumbo
  expat zlib libcrypto glib-2.0 polyclipping)
set(system_libraries PkgConfig::libraries Threads::Threads ${CMAKE_DL_LIBS} gif)
