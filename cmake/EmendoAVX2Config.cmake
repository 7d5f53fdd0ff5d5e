# What hosts find. One of the public headers, LensSoftness.h, needs those of Eigen.
include(CMakeFindDependencyMacro)
find_dependency(Eigen3)
include(${CMAKE_CURRENT_LIST_DIR}/EmendoAVX2Targets.cmake)
