include(CMakeFindDependencyMacro)
find_dependency(Protobuf 3.21)
include(${CMAKE_CURRENT_LIST_DIR}/parcelTargets.cmake)
