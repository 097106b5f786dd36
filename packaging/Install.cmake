# What "cmake --install BUILD" puts beside the program: what the desktop knows it by, the guide and a manual page. All
# of it is made when the program is built, since installing is done as another user.

find_program(CMARK_GFM cmark-gfm REQUIRED)
find_program(HELP2MAN help2man REQUIRED)
set(guide ${CMAKE_BINARY_DIR}/share/doc/quorvane)
file(GLOB pages RELATIVE ${CMAKE_SOURCE_DIR} CONFIGURE_DEPENDS README.md documentation/*.md)
set(guide_pages "")
foreach(page IN LISTS pages)
    string(REGEX REPLACE "md$" "html" name ${page})
    add_custom_command(OUTPUT ${guide}/${name}
        COMMAND ${PYTHON} ${CMAKE_SOURCE_DIR}/packaging/guide-page ${CMAKE_SOURCE_DIR}/${page} ${guide}/${name}
        DEPENDS ${page} packaging/guide-page VERBATIM COMMENT "share/doc/quorvane/${name}")
    list(APPEND guide_pages ${guide}/${name})
endforeach()
add_custom_target(guide DEPENDS ${guide_pages}
    COMMAND ${CMAKE_COMMAND} -E copy_directory ${CMAKE_SOURCE_DIR}/documentation/pictures ${guide}/documentation/pictures
    COMMAND ${CMAKE_COMMAND} -E copy ${CMAKE_SOURCE_DIR}/documentation/list-notes.py ${guide}/documentation)
add_dependencies(quorvane guide)

# The manual page is what --help prints. The list of packages is for machines that get the program without building it.
# Builds for searching faults are not installed.
set(manual ${CMAKE_BINARY_DIR}/share/man/man1)
file(MAKE_DIRECTORY ${manual})
if(CMAKE_BUILD_TYPE STREQUAL Release)
    add_custom_command(TARGET quorvane POST_BUILD VERBATIM
        COMMAND ${HELP2MAN} --no-info --version-string=${PROJECT_VERSION} --name=${PROJECT_DESCRIPTION}
                --output=${manual}/quorvane.1 $<TARGET_FILE:quorvane>
        COMMAND ${CMAKE_SOURCE_DIR}/packaging/needed-packages $<TARGET_FILE:quorvane> > ${guide}/packages.txt)
endif()

install(TARGETS quorvane)
# CMake leaves a link that is there already out of the manifest, by which the program is removed.
install(CODE [[file(REMOVE "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share/quorvane/cacert.pem")]])
install(DIRECTORY ${CMAKE_BINARY_DIR}/share/quorvane ${CMAKE_BINARY_DIR}/share/doc ${CMAKE_BINARY_DIR}/share/man
    DESTINATION share)
install(FILES Resources/legal.txt DESTINATION share/doc/quorvane RENAME copyright)
install(FILES packaging/quorvane.desktop DESTINATION share/applications)
install(FILES packaging/quorvane.xml DESTINATION share/mime/packages)
foreach(size IN ITEMS 32 48 256)
    install(FILES ${CMAKE_BINARY_DIR}/rendered/mark/${size}.png
        DESTINATION share/icons/hicolor/${size}x${size}/apps RENAME quorvane.png)
endforeach()
# The desktop's tables of links and kinds of files. They are those of all programs of a machine, so none are made in a
# folder that is only collected for others.
install(CODE [[
    if("$ENV{DESTDIR}" STREQUAL "")
        set(share "${CMAKE_INSTALL_PREFIX}/share")
        execute_process(COMMAND update-desktop-database ${share}/applications RESULT_VARIABLE missing ERROR_QUIET)
        execute_process(COMMAND update-mime-database ${share}/mime RESULT_VARIABLE missing_too ERROR_QUIET)
        if(missing OR missing_too)
            message(STATUS "Links and session files do not open Quorvane yet: that needs the packages "
                "desktop-file-utils and shared-mime-info. Install them, then repeat this step.")
        endif()
    endif()]])
