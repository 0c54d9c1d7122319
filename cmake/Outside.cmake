# Finds the outside libraries that layers.txt names.

find_package(Qt6 6.4 REQUIRED COMPONENTS Core Widgets PrintSupport Network)
find_package(ICU REQUIRED COMPONENTS uc i18n)
find_package(ZLIB REQUIRED)
find_package(CURL REQUIRED)
find_library(QV_LIBZIP zip REQUIRED)
find_library(QV_GCRYPT gcrypt REQUIRED)

set(QV_OUTSIDE_icu ICU::i18n ICU::uc)
set(QV_OUTSIDE_zlib ZLIB::ZLIB)
set(QV_OUTSIDE_gcrypt ${QV_GCRYPT})
set(QV_OUTSIDE_curl CURL::libcurl)
set(QV_OUTSIDE_libzip ${QV_LIBZIP} ZLIB::ZLIB)
if(WIN32)
    set(QV_OUTSIDE_serial setupapi ws2_32) # ws2_32 for socket timeouts
    set(QV_OUTSIDE_dbus "")
else()
    find_package(Qt6 REQUIRED COMPONENTS SerialPort DBus)
    set(QV_OUTSIDE_serial Qt6::SerialPort)
    set(QV_OUTSIDE_dbus Qt6::DBus)
endif()
