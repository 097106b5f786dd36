# The libraries that folder() knows, each under a short name: library_NAME. All come from Debian's packages
# (packages.txt).

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
find_package(OpenSSL REQUIRED)
find_package(CURL REQUIRED)
find_package(ZLIB REQUIRED)
find_package(Boost CONFIG REQUIRED COMPONENTS serialization)
find_package(Freetype REQUIRED)
find_package(OpenGL REQUIRED COMPONENTS OpenGL GLX)
find_package(wxWidgets 3.2 REQUIRED COMPONENTS gl core base)

function(library name)
    add_library(library_${name} INTERFACE)
    target_link_libraries(library_${name} INTERFACE ${ARGN})
endfunction()

# Headers of libraries are system headers: their warnings are not ours to mend.
function(packaged name)
    pkg_check_modules(${name} REQUIRED IMPORTED_TARGET ${ARGN})
    library(${name} PkgConfig::${name})
endfunction()

library(openssl OpenSSL::SSL OpenSSL::Crypto)
library(curl CURL::libcurl)
library(zlib ZLIB::ZLIB)
library(boost Boost::boost Boost::serialization)
library(freetype Freetype::Freetype)
library(fribidi fribidi)
library(opengl OpenGL::OpenGL OpenGL::GLX OpenGL::GLU X11)
library(tinyxml tinyxml)
library(expat expat)
library(libharu hpdf)
library(freeimage freeimage tiff gomp)   # which it reads TIFF files with, and which starts its threads
packaged(ffmpeg libavformat libavcodec libavutil libswscale libswresample)
packaged(sdl2 sdl2)
packaged(openexr OpenEXR)
library(libdeflate deflate)
library(lcms lcms2)
packaged(poppler poppler-cpp)
packaged(opencolorio OpenColorIO)
packaged(libyaml yaml-0.1)
packaged(glib glib-2.0)
packaged(fontconfig fontconfig)
packaged(pango pangocairo)
packaged(gtk gtk+-3.0 x11)

library(wxwidgets ${wxWidgets_LIBRARIES} library_gtk)
target_include_directories(library_wxwidgets SYSTEM INTERFACE ${wxWidgets_INCLUDE_DIRS})
target_compile_options(library_wxwidgets INTERFACE ${wxWidgets_CXX_FLAGS})
# Texts cross the toolkit's border only through ToWx and FromWx: the implicit conversions turn "é" into an
# empty text in the C locale.
target_compile_definitions(library_wxwidgets INTERFACE ${wxWidgets_DEFINITIONS}
    wxNO_IMPLICIT_WXSTRING_ENCODING wxNO_UNSAFE_WXSTRING_CONV)
