# The files that are built into the program, as one table of name and bytes; and those that are installed
# beside it, in share/quorvane of the build folder.

# Version 2 of the font: its licence allows building it into a program, that of version 1 does not. The first folder
# is Debian 12's, where the second one may hold version 1.
find_file(LIBERATION_SANS LiberationSans-Regular.ttf REQUIRED NO_CACHE NO_DEFAULT_PATH
    PATHS /usr/share/fonts/truetype/liberation2 /usr/share/fonts/truetype/liberation)
get_property(embedded_files GLOBAL PROPERTY embedded_files)
list(APPEND embedded_files Resources/Arial.ttf=${LIBERATION_SANS})   # letters as wide as Arial's
foreach(text legal.txt license.txt safeStreamTerms.txt)
    list(APPEND embedded_files Resources/${text}=${CMAKE_SOURCE_DIR}/Resources/${text})
endforeach()

# The assembler copies the bytes as they are: no compiler has to read them.
set(number 0)
set(bytes "")
set(declarations "")
set(rows "")
set(contents "")
foreach(file IN LISTS embedded_files)
    string(REGEX MATCH "^([^=]+)=(.+)$" file "${file}")
    list(APPEND contents ${CMAKE_MATCH_2})
    math(EXPR next "${number} + 1")
    string(APPEND bytes "embedded_${number}: .incbin \"${CMAKE_MATCH_2}\"\n")
    string(APPEND declarations ", embedded_${next}[]")
    string(APPEND rows "    {\"${CMAKE_MATCH_1}\", embedded_${number}, embedded_${next}},\n")
    set(number ${next})
endforeach()
set(table ${CMAKE_BINARY_DIR}/rendered/EmbeddedTable.cpp)
file(CONFIGURE OUTPUT ${table} @ONLY CONTENT [[
#include "Resources/EmbeddedTable.h"

asm(R"(.pushsection .rodata
@bytes@embedded_@number@:
.popsection)");

extern "C" const char embedded_0[]@declarations@;
const EmbeddedFile embeddedFiles[] = {
@rows@};
const std::size_t embeddedFileCount = @number@;
]])
set_source_files_properties(${table} PROPERTIES OBJECT_DEPENDS "${contents}")
set(generated_sources ${table})

# Installed files: BUILD/share/quorvane/NAME, made by the commands that follow.
find_program(PYTHON python3 REQUIRED)
set(installed ${CMAKE_BINARY_DIR}/share/quorvane)
set(demo ${CMAKE_SOURCE_DIR}/Resources/demo)
file(MAKE_DIRECTORY ${installed}/ocioProfiles)

function(installed_file name)
    add_custom_command(OUTPUT ${installed}/${name} ${ARGN} VERBATIM COMMENT "share/quorvane/${name}")
    set_property(GLOBAL APPEND PROPERTY installed_files ${installed}/${name})
endfunction()

foreach(movie IN ITEMS test_video_1.mov=leader test_video_2.mov=balloon kitten.mp4=kitten)
    string(REPLACE "=" ";" movie ${movie})
    list(GET movie 0 name)
    list(GET movie 1 drawing)
    installed_file(${name} COMMAND ${PYTHON} ${demo}/make-movie ${installed}/${name} ${LIBERATION_SANS}
        DEPENDS ${demo}/make-movie ${demo}/${drawing}.svg)
endforeach()
set(pages ${demo}/storyboard-1.svg ${demo}/storyboard-2.svg ${demo}/storyboard-3.svg)
installed_file(test_pdf.pdf DEPENDS ${pages} ${demo}/balloon.svg ${demo}/kitten.svg
    COMMAND ${CMAKE_COMMAND} -E env SOURCE_DATE_EPOCH=0 ${RSVG_CONVERT} --format=pdf
            --output=${installed}/test_pdf.pdf ${pages})
installed_file(test_image.jpg DEPENDS ${demo}/test-card.svg
    COMMAND ${RSVG_CONVERT} --output=${CMAKE_BINARY_DIR}/rendered/test-card.png ${demo}/test-card.svg
    COMMAND ${IMAGEMAGICK_CONVERT} ${CMAKE_BINARY_DIR}/rendered/test-card.png -strip -quality 95
            -sampling-factor 4:4:4 ${installed}/test_image.jpg)
foreach(board IN ITEMS "Blackboard=#2f3d37" "Whiteboard=#ffffff")
    string(REPLACE "=" ";" board ${board})
    list(GET board 0 name)
    list(GET board 1 colour)
    installed_file(${name}.png
        COMMAND ${IMAGEMAGICK_CONVERT} -size 1920x1080 xc:${colour} -strip PNG24:${installed}/${name}.png)
endforeach()
foreach(name ocioProfiles/config.ocio safeStreamPreset0.txt safeStreamPreset1.txt safeStreamPreset2.txt
        safeStreamCustomDefault.txt)
    set(source ${CMAKE_SOURCE_DIR}/Resources/installed/${name})
    installed_file(${name} COMMAND ${CMAKE_COMMAND} -E copy ${source} ${installed}/${name} DEPENDS ${source})
endforeach()
# The system's certificates, so that its updates are the program's too.
installed_file(cacert.pem
    COMMAND ${CMAKE_COMMAND} -E create_symlink /etc/ssl/certs/ca-certificates.crt ${installed}/cacert.pem)

# Nothing is compiled from these, so only the program waits for them, not the libraries.
get_property(installed_files GLOBAL PROPERTY installed_files)
add_custom_target(installed_files ALL DEPENDS ${installed_files})
function(need_installed_files)
    foreach(target IN ITEMS quorvane test_Resources)
        if(TARGET ${target})
            add_dependencies(${target} installed_files)
        endif()
    endforeach()
endfunction()
cmake_language(DEFER CALL need_installed_files)
