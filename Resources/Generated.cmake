# The files that are built into the program, as one table of name and bytes; and those that are installed
# beside it, in share/quorvane of the build folder.

find_file(LIBERATION_SANS LiberationSans-Regular.ttf REQUIRED
    PATHS /usr/share/fonts/truetype/liberation /usr/share/fonts/truetype/liberation2)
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
