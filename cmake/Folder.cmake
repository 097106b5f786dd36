# folder(PATH [LINKS folder...] [LIBRARIES name...] [PRIVATE name...])
#   makes the static library of one folder, PATH with "_" for "/", from all its *.cpp. It refuses a link to a
#   folder that was not named before, so no circle can arise, and the includes are checked against the links
#   before anything is compiled. PRIVATE are libraries that only its sources include, and no header.
# program(NAME LINKS folder...)      the program whose main stands in the folder's main.cpp
# tool(NAME LINKS folder... [LIBRARIES name...])   a small program for developers, from the *.cpp beside the caller

set(QUORVANE_FOLDERS "" CACHE INTERNAL "")
add_compile_options(-Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers)
add_compile_definitions(QUORVANE_VERSION="${PROJECT_VERSION}")
# The checks of iterators and optionals cost little beside decoding and painting, and end a silent fault early.
add_compile_definitions(_GLIBCXX_ASSERTIONS)
# What only a developer wants to hear of stands between #ifdef QUORVANE_DEBUG and #endif.
add_compile_definitions($<$<CONFIG:Debug>:QUORVANE_DEBUG>)
# Position-independent code lets the system load the program at a random address.
set(CMAKE_POSITION_INDEPENDENT_CODE ON)

function(folder_target path out)
    string(REPLACE "/" "_" target "${path}")
    set(${out} "${target}" PARENT_SCOPE)
endfunction()

function(check_links path)
    foreach(link IN LISTS ARGN)
        if(NOT link IN_LIST QUORVANE_FOLDERS)
            message(FATAL_ERROR "${path} may not link ${link}: it stands below it, or is no folder")
        endif()
    endforeach()
endfunction()

function(link_folders target scope)
    foreach(link IN LISTS ARGN)
        folder_target(${link} library)
        target_link_libraries(${target} ${scope} ${library})
    endforeach()
endfunction()

# The toolkit's headers take seconds to read: each folder that uses them reads them once.
function(precompile target)
    if(QUORVANE_PRECOMPILE)
        target_precompile_headers(${target} PRIVATE ${ARGN})
    endif()
endfunction()

function(folder path)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINKS;LIBRARIES;PRIVATE")
    check_links(${path} ${arg_LINKS})
    folder_target(${path} target)
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${path}/*.cpp)
    list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
    if(EXISTS ${CMAKE_SOURCE_DIR}/${path}/Generated.cmake)
        include(${CMAKE_SOURCE_DIR}/${path}/Generated.cmake)
        list(APPEND sources ${generated_sources})
    endif()
    if(NOT sources)
        file(WRITE ${CMAKE_BINARY_DIR}/empty/${target}.cpp "")
        set(sources ${CMAKE_BINARY_DIR}/empty/${target}.cpp)
    endif()
    add_library(${target} STATIC ${sources})
    target_include_directories(${target} PUBLIC ${CMAKE_SOURCE_DIR})
    link_folders(${target} PUBLIC ${arg_LINKS})
    list(TRANSFORM arg_LIBRARIES PREPEND library_ OUTPUT_VARIABLE libraries)
    list(TRANSFORM arg_PRIVATE PREPEND library_)
    target_link_libraries(${target} PUBLIC ${libraries} Threads::Threads PRIVATE ${arg_PRIVATE})
    if("wxwidgets" IN_LIST arg_LIBRARIES)
        precompile(${target} <wx/wx.h> <string> <vector> <functional> <memory>)
    endif()

    set(stamp ${CMAKE_BINARY_DIR}/includes/${target})
    file(GLOB headers CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${path}/*.h)
    file(GLOB written ${CMAKE_SOURCE_DIR}/${path}/*.cpp)
    add_custom_command(OUTPUT ${stamp}
        COMMAND ${CMAKE_COMMAND} -DROOT=${CMAKE_SOURCE_DIR} -DFOLDER=${path} "-DLINKS=${arg_LINKS}"
                -DSTAMP=${stamp} -P ${CMAKE_SOURCE_DIR}/cmake/CheckIncludes.cmake
        DEPENDS ${written} ${headers} ${CMAKE_SOURCE_DIR}/cmake/CheckIncludes.cmake VERBATIM
        COMMENT "Includes of ${path}")
    add_custom_target(includes_${target} DEPENDS ${stamp})
    add_dependencies(${target} includes_${target})
    set(QUORVANE_FOLDERS ${QUORVANE_FOLDERS} ${path} CACHE INTERNAL "")
endfunction()

function(program name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINKS")
    list(GET arg_LINKS 0 home)
    if(NOT EXISTS ${CMAKE_SOURCE_DIR}/${home}/main.cpp)
        return()
    endif()
    add_executable(${name} ${CMAKE_SOURCE_DIR}/${home}/main.cpp)
    link_folders(${name} PRIVATE ${arg_LINKS})
    set_target_properties(${name} PROPERTIES ENABLE_EXPORTS ON)   # names in the call stacks of crash reports
endfunction()

function(tool name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LINKS;LIBRARIES")
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
    add_executable(${name} ${sources})
    link_folders(${name} PRIVATE ${arg_LINKS})
    list(TRANSFORM arg_LIBRARIES PREPEND library_ OUTPUT_VARIABLE libraries)
    target_link_libraries(${name} PRIVATE ${libraries})
    target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR})
endfunction()
