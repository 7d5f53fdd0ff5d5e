# Builds Windows DLLs on Debian: clang with the headers and the runtime of the mingw packages.
set(CMAKE_SYSTEM_NAME Windows)
set(CMAKE_SYSTEM_PROCESSOR x86_64)
set(target x86_64-w64-mingw32)

if(NOT CMAKE_CXX_COMPILER) # hosts may choose MinGW's GCC
  set(CMAKE_CXX_COMPILER clang++-19)
endif()
if(NOT CMAKE_C_COMPILER) # of the same kind: most hosts' projects ask for one
  string(REPLACE -g++ -gcc CMAKE_C_COMPILER ${CMAKE_CXX_COMPILER})
  string(REPLACE clang++ clang CMAKE_C_COMPILER ${CMAKE_C_COMPILER})
endif()
set(CMAKE_C_COMPILER_TARGET ${target})
set(CMAKE_CXX_COMPILER_TARGET ${target})
set(CMAKE_RC_COMPILER ${target}-windres)
add_compile_options($<$<CXX_COMPILER_ID:Clang>:-femulated-tls>) # as the standard library was built
set(CMAKE_CXX_STANDARD_LIBRARIES -lwinpthread)

set(CMAKE_FIND_ROOT_PATH /usr/${target} ${CMAKE_PREFIX_PATH})
set(CMAKE_FIND_ROOT_PATH_MODE_PROGRAM NEVER)
set(CMAKE_FIND_ROOT_PATH_MODE_LIBRARY ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_INCLUDE ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_PACKAGE ONLY)

# Header-only libraries, reached through links: the other headers of /usr/include are not for Windows.
set(Eigen3_DIR /usr/share/eigen3/cmake)
set(headers ${CMAKE_BINARY_DIR}/headers)
file(MAKE_DIRECTORY ${headers})
file(CREATE_LINK /usr/include/boost ${headers}/boost SYMBOLIC)
file(CREATE_LINK /usr/include/fmt ${headers}/fmt SYMBOLIC)
set(CMAKE_CXX_STANDARD_INCLUDE_DIRECTORIES ${headers})

set(CMAKE_CROSSCOMPILING_EMULATOR wine)
