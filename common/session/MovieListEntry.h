#pragma once

#include "common/annotations/FrameIdentifier.h"
#include "common/session/AspectRatioModifiers.h"
#include "common/session/ColourSettings.h"
#include "common/session/ItemRecord.h"
#include "common/session/MediaContent.h"
#include "common/session/MediaKind.h"
#include "common/session/MovieMask.h"
#include "common/session/RemoteMovieInfo.h"
#include "common/session/SharedList.h"
#include "common/session/TrackerIds.h"
#include "common/session/ZoomState.h"

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <vector>

class FileTransferAccount;
class IDataStream;
class IMediaProbe;
struct MediaInfo;

/// A film that a sequence plays.
struct SequenceMember {
    std::string path;
    MovieIndex movieIndex;
    FileAge age; ///< of the file
};

/// One media item of a session: how everybody knows it, where this client has its copy, what was found out
/// about the file, how it is looked at, and its transfer.
///
/// Entries are values and copied freely; copies share the transfer account and the stream. The playlist's
/// lock guards those that it holds, and the three view records lock themselves.
struct MovieListEntry {
    /// Takes the next registration serial and an account of its own, without a URL.
    MovieListEntry();
    MovieListEntry(const MovieListEntry&);
    MovieListEntry(MovieListEntry&&) noexcept;
    MovieListEntry& operator=(const MovieListEntry&);
    MovieListEntry& operator=(MovieListEntry&&) noexcept;
    ~MovieListEntry();

    // -- Known to everybody

    MovieIndex movieIndex = MovieIndex_Invalid;
    std::string fileName;              ///< without a folder
    std::set<std::string> formerNames; ///< of a sequence, which is named after its films
    std::string hash;                  ///< fingerprint of the content; SetContent sets these four
    std::string fullHash;              ///< SHA-1 of the whole file; empty: not known
    FileAge age;                       ///< of a file with that content, as far as it is known
    std::string sequenceCrc;   ///< CRC-32C of the text of `hash`: names the item in the names of sequences
    std::string contentToldBy; ///< user id of the colleague who has told of that content last; empty: none
    std::vector<MediaContent> formerContents; ///< before the media was rendered again
    std::string linkedHash; ///< `hash` or `fullHash` of the item that this one is compared with; empty: none
    std::string userData;
    std::set<std::string> usersWhoHaveLocatedThis; ///< user ids of those who have the media
    RemoteMovieInfo remoteInfo;

    // -- This client's copy

    std::string fullPathFileName;        ///< empty: there is none
    std::string missingFilePath;         ///< while there is none: where it was last, or where it is expected
    std::string exportedFilePath;        ///< where the copy was before, or an exported film of the item
    MediaCopy copy;                      ///< what is in the file that was found or chosen
    std::string thumbnailPath;           ///< see GetThumbnailPath for that of a sequence
    std::vector<SequenceMember> members; ///< of a sequence that was opened, in the order of playing
    bool searchForFile = true;           ///< folders may be searched for it
    bool adoptFileHash = false;          ///< without a hash it takes that of the file that the user chooses
    bool located = false;                ///< viewed: it was played as the current item

    // -- Registration

    int registrationSerial;           ///< names the item until the server has numbered it; copies keep it
    MovieIndex offlineMovieIndex = 0; ///< its number in an off-line session that is taken on line
    int fileMovieIndex = -1;          ///< its number in the session file that it came from
    bool addedLocally = false;
    std::vector<std::string> pendingGroupNames; ///< the groups that it joins once it is numbered
    uint64_t displayNumber = 0;                 ///< 1, 2, 3 … among items of the same name

    // -- What is in the file

    MediaKind mediaKind = MediaKind_Unknown;
    int width = 0, height = 0;
    int totalFrames = 0;
    int probedFrameCount = 0; ///< as the media was first opened
    int frameDuration = 0;    ///< milliseconds
    int duration = 0;         ///< in units of durationScale a second
    int durationScale = 0;
    float framesPerSecond = 0;
    int64_t fileSize = 0;
    std::string codecName;
    std::string startTimecode;      ///< that the file gives its first frame; empty: none
    bool hasEvenSound = false;      ///< each second of it takes the same room, whatever is heard
    bool isCutOff = false;          ///< a film that tells of more than was copied
    SharedList<int64_t> frameTimes; ///< in units of durationScale; filled when the media is opened
    bool rebuildFrameTimes = false; ///< when the media is opened next

    // -- How it is looked at

    int lastDisplayedFrame = 0;
    int inFrame = -1, outFrame = -1; ///< the play range; -1 unset
    bool playOnlyRange = true;
    /// Surplus frames at the start, and counted back from the end; -1 unset.
    int inHandle = -1, outHandle = -1;
    float playbackRate = 1;
    bool enableFlip = false;              ///< mirrored left to right
    bool enableFlop = false;              ///< mirrored top to bottom
    float cameraPitch = 0, cameraYaw = 0; ///< the 360-degree view: the horizontal and the vertical angle
    bool notice360Dismissed = false;
    ItemRecord<AspectRatioModifiers> aspectRatioModifiers;
    ItemRecord<MovieMask> movieMask;
    ItemRecord<ZoomState> zoomState;
    ColourSettings colourSettings;
    std::string ocioLook;
    std::string ocioColourSpace = "default";

    // -- Transfer

    std::shared_ptr<FileTransferAccount> transferAccount; ///< never null
    std::shared_ptr<IDataStream> transferStream;          ///< the running or last one
    unsigned transferFileIndex = 0;                       ///< the item's file in it
    /// What follows its end has been done. Without a stream: the user has cancelled it.
    bool transferHandled = false;
    bool uploaded = false; ///< the media can be had through the account
    bool downloadAfterRegistration = false;
    bool accountHostsMedia = false;
    bool encryptedTransfer = false; ///< a downloaded file is not checked against `hash`
    bool packageExcluded = false;
    int urlTime = -1;                                      ///< when the signed link was made, in seconds
    double lastSampleSeconds = 0, lastSampleKilobytes = 0; ///< of the last progress text

    // -- Trackers

    TrackerIds trackerIds;
    int shotgunRefreshCount = 0;

    // -- Files

    void SetFullPath(const std::string& path); ///< also sets fileName
    void LoseFile();                           ///< it has gone, or will not do; its place stays known
    const std::string& GetLastPath() const;    ///< where the file is, or was last; empty: there was none
    void ComputeHash();                        ///< reads the local copy, which becomes everybody's media
    void UpdateSequenceCrc();                  ///< does nothing when it is set already
    std::string GetFullHash();                 ///< of the local copy, which is read whole the first time
    /// What the media is. Probes the file the first time and remembers the kind and the size; false when it
    /// cannot be played. For a file that is not the local copy, ask a copy of the entry.
    bool GetMediaInfo(IMediaProbe& probe, const std::string& path, MediaInfo& info);
    /// Whose disks are read for the item with that file: a sequence plays those of its members.
    std::vector<std::string> ListPlaces(const std::string& path) const;
    MediaContent GetContent() const; ///< of everybody's media
    void SetContent(const MediaContent& content);
    void SetRenderedContent(const MediaContent& content); ///< remembers what it was known by before
    void RememberFormerContent(const MediaContent& former);
    bool HadContent(const MediaContent& content) const; ///< before it was rendered again
    /// The copy that is here is everybody's.
    bool HasSharedMedia() const { return copy.IsSameAs(GetContent()); }
    /// It is another one, which the user has accepted for everybody's: a proxy, or an enciphered film.
    bool HasAcceptedCopy() const;
    void AcceptCopy(const MediaContent& content); ///< unless it is everybody's
    /// The file here is a former or a newer state of everybody's media. Nobody counts on such a copy.
    bool HasDifferingMedia() const;
    bool LacksMedia() const { return fullPathFileName.empty() || HasDifferingMedia(); }
    bool HasURL() const; ///< the media has or had a place on the internet

    bool IsArriving() const; ///< its download has ended, but a worker is still reading the file

    // -- Names and kinds

    std::string GetDisplayName() const;               ///< a sequence without its members
    std::string GetNameWithoutMediaExtension() const; ///< of the display name
    bool IsRefFile() const;                           ///< a sequence: plays several items as one
    bool IsDemoMedia() const;
    bool IsOnShotGrid() const
    {
        return trackerIds.shotgunProjectId != -1 && trackerIds.shotgunVersionId != -1;
    }
    bool IsEncryptedKind() const { return ::IsEncryptedKind(mediaKind); }
    bool IsMovie() const;
    bool IsMovieOrSequence() const;
    bool IsMovieFileForPackage() const;       ///< can get a watermark
    const char* GetColourSpaceOfFile() const; ///< that it begins with, before anybody chooses another one

    // -- Play range. It is the same for everybody, also for those whose copy is shorter.

    /// Of the copy that was announced to everybody, also when the one here is shorter or longer.
    int GetWholeFrameCount() const;
    int GetFirstPlayFrame() const;
    int GetLastPlayFrame() const;
    bool PlaysWhole() const;                       ///< no part of it was selected
    int CountWithoutHandles(int frameCount) const; ///< what a sequence plays of so many frames
    void ClampPlayRange();                         ///< to the frames that there are
    /// What it shows beside that frame of an item that it is compared with: if it is shorter, its last one.
    int GetFrameBeside(int frame) const;

    // -- Texts of lists

    int GetListStatus(MovieIndex currentMovieIndex) const; ///< 1 the current item, 2 viewed, 0 neither
    std::string GetDurationText() const;
    std::string GetTransferStatusText(); ///< each call is a sample for the speed
};

/// The `sequenceCrc` of media with that hash; empty for none.
std::string GetSequenceCrc(const std::string& hash);
