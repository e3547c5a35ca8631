# What `cmake --install` gives a service: libraries, headers, schema files, and a
# package for find_package(parcel).
include(CMakePackageConfigHelpers)

set(package_dir ${CMAKE_INSTALL_LIBDIR}/cmake/parcel)

install(TARGETS parcel parcel_state parcel_schema zilo_common EXPORT parcel
  LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR}
  FILE_SET HEADERS DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/parcel)
install(DIRECTORY ${PROJECT_SOURCE_DIR}/proto/ DESTINATION ${CMAKE_INSTALL_DATADIR}/parcel/proto
  FILES_MATCHING PATTERN *.proto)

install(EXPORT parcel NAMESPACE parcel:: DESTINATION ${package_dir} FILE parcelTargets.cmake)
write_basic_package_version_file(parcelConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_SOURCE_DIR}/cmake/parcelConfig.cmake
              ${CMAKE_CURRENT_BINARY_DIR}/parcelConfigVersion.cmake
  DESTINATION ${package_dir})
