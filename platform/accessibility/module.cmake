# The module that speaks with screen readers. It is loaded only where the desktop asks for accessibility.
pkg_check_modules(ATK REQUIRED IMPORTED_TARGET atk atk-bridge-2.0)
add_library(orvex_accessibility MODULE platform/accessibility/objects.cpp platform/accessibility/speaker.cpp)
set_target_properties(orvex_accessibility PROPERTIES OUTPUT_NAME orvex-accessibility PREFIX "")
target_include_directories(orvex_accessibility PRIVATE ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
target_link_libraries(orvex_accessibility PRIVATE PkgConfig::ATK)
install(TARGETS orvex_accessibility LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
