// What the writer and the readers of session files have in common.
#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <string_view>

struct AddMovieOptions;
struct MovieListEntry;
struct SessionFileContent;
struct SessionFileReader;
struct SessionSnapshot;
struct XmlElement;
class XmlWriter;

constexpr std::string_view SessionNamespace = "http://www.quorvane.example/ns/session/3.0";

/// Attributes "userData" are at most this long: a reader refuses a longer one.
constexpr size_t UserDataLimit = 4096;
bool CheckUserDataLength(std::string_view text); ///< logs it when it is too long

// Texts of the stereo settings by their numbers
constexpr std::array<std::string_view, 5> StereoLayoutTexts = {"side-by-side", "composite", "interlaced",
                                                               "top-bottom", "CheckerBoard"};
constexpr std::array<std::string_view, 4> StereoEyesTexts = {"stereoEyesBoth", "stereoEyesLeft",
                                                             "stereoEyesRight", "stereoEyesSwapped"};
constexpr std::array<std::string_view, 3> StereoAspectTexts = {
    "stereoAspectRatio_1to1", "stereoAspectRatio_2to1", "stereoAspectRatio_1to2"};

// An item's notes and drawings, one element a frame
void WriteAnnotations(XmlWriter& xml, const SessionSnapshot& snapshot, const MovieListEntry& movie,
                      bool drawings);
void ReadAnnotations(const XmlElement& media, const SessionFileReader& reader, AddMovieOptions& options);

/// With the zeros that it may lack at its start; empty for what is no hash.
std::string ReadHash(const std::string& text);

/// An id from a file travels in lines between quotes: what would break one becomes "_".
std::string SafeObjectId(std::string id);

void ReadSessionV3(const XmlElement& session, const SessionFileReader& reader, SessionFileContent& content);
void ReadSessionV2(const XmlElement& session, const SessionFileReader& reader, SessionFileContent& content);
