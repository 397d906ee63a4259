# The module that shows windows on a real display. Only it needs the display library, and it is loaded only where there
# is a display.
pkg_check_modules(SDL REQUIRED IMPORTED_TARGET sdl2 x11 xcb xi xkbcommon)
add_library(orvex_display MODULE platform/display/sdl.cpp platform/display/desktop.cpp platform/display/enlarged.cpp
            platform/display/keys.cpp platform/display/lost_connection.cpp platform/display/stylus.cpp
            platform/display/rich_clipboard.cpp)
set_target_properties(orvex_display PROPERTIES OUTPUT_NAME orvex-display PREFIX "")
target_include_directories(orvex_display PRIVATE ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
target_link_libraries(orvex_display PRIVATE PkgConfig::SDL ${CMAKE_DL_LIBS})
install(TARGETS orvex_display LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
