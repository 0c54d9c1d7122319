# The outside libraries, under the names that layers.txt uses.

find_package(Qt6 6.4 REQUIRED COMPONENTS Core Widgets PrintSupport Network SerialPort Svg)
find_package(ICU REQUIRED COMPONENTS uc i18n)
find_package(ZLIB REQUIRED)
find_package(OpenSSL REQUIRED)
find_package(CURL REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(LIBZIP REQUIRED IMPORTED_TARGET libzip)

set(QV_OUTSIDE_icu ICU::i18n ICU::uc)
set(QV_OUTSIDE_zlib ZLIB::ZLIB)
set(QV_OUTSIDE_openssl OpenSSL::SSL OpenSSL::Crypto)
set(QV_OUTSIDE_curl CURL::libcurl)
set(QV_OUTSIDE_libzip PkgConfig::LIBZIP)
